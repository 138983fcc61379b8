#pragma once
#include "services-2d/sub-app-store/data/BundleSubAppDataModel.h"

// The two lists of the package-data server, member by member as it writes them.
namespace Kestrum::App {

struct FileUrl {
  RT_RECORD(FileUrl)
  std::string fileUrl;
};
using FileUrls = std::optional<std::vector<FileUrl>>;
using SubPackageFunInfo = BundleSubAppDataModel::SubPackageFunInfo;

struct LangFileData {
  RT_RECORD(LangFileData)
  std::string lang;
  std::string fileMD5;
  int64_t fileSize = 0;
  FileUrls fileUrlData;
};

struct SegmentFileData {
  RT_RECORD(SegmentFileData)
  std::string ancillaryCode;
  std::string fileMD5;
  int64_t fileSize = 0;
  FileUrls fileUrlData;
};

struct SubPackageFileData {
  RT_RECORD(SubPackageFileData)
  std::string subPackageVerCode;
  std::optional<std::string> minGEVerCode;  // the lowest version of the main module
  std::optional<std::string> dimensionID;
  std::string fileMD5;
  int64_t fileSize = 0;
  FileUrls fileUrlData;
  std::string codeFileMD5;
  int64_t codeFileSize = 0;
  FileUrls codeFileUrlData;
};

struct SubPackageData {
  RT_RECORD(SubPackageData)
  std::string packageIdent;
  std::string packageScence;
  std::string name;
  std::string coverUrl;
  std::optional<SubPackageFileData> subPackageFileInfo;
  std::optional<std::vector<LangFileData>> subPackageLangFileData;
  std::optional<std::vector<SegmentFileData>> subPackageAncillaryFileData;
  std::optional<SubPackageFunInfo> subPackageFunInfo;
};

// The matrix list.
struct BundleSubAppResponseData {
  RT_RECORD(BundleSubAppResponseData)
  // Returns null when any list, or the file information of any sub-app, is missing.
  rt::Ref<BundleSubAppDataModel> ToDataModel() const;

  std::string packageName;
  std::optional<std::vector<SubPackageData>> subPackageData;
};

namespace General {

using App::FileUrl;
using App::SubPackageFunInfo;
using PyLangFileData = LangFileData;

struct PypackageFileInfo {
  RT_RECORD(PypackageFileInfo)
  std::string verID;
  std::optional<std::string> dimensionID;
  std::string fileMD5;
  int64_t fileSize = 0;
  FileUrls fileUrlData;
};

struct PyFileData {
  RT_RECORD(PyFileData)
  std::optional<PyLangFileData> langFileInfo;
  std::optional<PypackageFileInfo> packageFileInfo;
};

struct PySubPackageData {
  RT_RECORD(PySubPackageData)
  std::string packageIdent;
  std::string packageScence;
  std::string title;
  std::string appIconDefaultUrl;
  std::optional<PyFileData> fileData;
  std::optional<SubPackageFunInfo> subPackageFunInfo;
};

// The product list.
struct GeneralBundleSubAppResponseData {
  RT_RECORD(GeneralBundleSubAppResponseData)
  // Makes "1.2.3" of "10203". What is no whole number stays as it is.
  static std::string ConvertVersionCode(const std::string& verID);
  // Returns null when the list is missing. All else may be.
  rt::Ref<BundleSubAppDataModel> ToDataModel() const;

  std::optional<std::vector<PySubPackageData>> packageDataList;
};

}  // namespace General
}  // namespace Kestrum::App
