#pragma once
#include "sub-apps/server-data/BundleSubAppDataModel.h"

namespace App::Main {

// A server that files lie on. Addresses of files are relative to it.
struct FileDomainUrl {
  RT_RECORD(FileDomainUrl)
  int32_t cloudID = 0;
  std::string domainPathUrl;
};
using FileDomains = rt::OrderedMap<int32_t, std::string>;
FileDomains MapFileDomains(const std::vector<FileDomainUrl>& fileDomainList);

struct FileUrl {
  RT_RECORD(FileUrl)
  int32_t cloudID = 0;
  std::string fileUrl;
};

struct LangFileData {
  RT_RECORD(LangFileData)
  std::string lang;
  std::string fileMD5;
  int64_t fileSize = 0;
  std::vector<FileUrl> fileUrlData;
};

struct SegmentFileData {
  RT_RECORD(SegmentFileData)
  std::string ancillaryCode;  // the segment's key
  std::string fileMD5;
  int64_t fileSize = 0;
  std::vector<FileUrl> fileUrlData;
};

struct SubPackageFileData {
  RT_RECORD(SubPackageFileData)
  std::string dataID;
  std::string subPackageFileDataID;
  std::string subPackageVerCode;
  std::string minGEVerCode;  // lowest version of the main sub-app
  std::string fileMD5;
  int64_t fileSize = 0;
  std::vector<FileUrl> fileUrlData;
  std::string codeFileMD5;
  int64_t codeFileSize = 0;
  std::vector<FileUrl> codeFileUrlData;
  std::vector<FileUrl> configFileData;
  int32_t ancillaryFileCount = 0;
  std::string ancillaryFileMd5Value;       // of the document that lists the segments; "" without any
  std::vector<FileUrl> ancillaryFileData;  // where it lies, the best server first
};

struct SubPackageExtraData {
  RT_RECORD(SubPackageExtraData)
  std::string configID;
  std::optional<std::string> funData;
};

struct SubPackageData {
  RT_RECORD(SubPackageData)
  std::string subPackageID;
  std::string packageIdent;  // the app id
  std::string packageScence;
  std::string name;
  std::string coverUrl;
  std::string clientTag;  // with commas between
  SubPackageFileData subPackageFileInfo;
  std::vector<LangFileData> subPackageLangFileData;
  std::vector<SegmentFileData> subPackageAncillaryFileData;
  std::optional<SubPackageExtraData> subPackageFunInfo;

  rt::Ref<SubAppModel> ToSubAppModel() const;
  // Returns a copy with full addresses in place of relative ones. Files on unknown servers get no address.
  SubPackageData Resolve(const std::vector<std::string>& picDomainList, const FileDomains& domains) const;
};

// The server's answer about all sub-apps.
class BundleSubAppResponseData : public rt::Object {
  RT_OBJECT(BundleSubAppResponseData)
  std::string packageID;
  std::string packageName;
  std::vector<SubPackageData> subPackageData;
  std::vector<std::string> picDomainList;  // covers lie on the first
  std::vector<FileDomainUrl> fileDomainList;

  rt::Ref<BundleSubAppDataModel> ToDataModel() const;
  static std::vector<FileUrl> UpdateFileUrlData(std::vector<FileUrl> urls, const FileDomains& domains);
};

// The answer about one version of one sub-app.
class VersionedBundleSubAppResponseData : public rt::Object {
  RT_OBJECT(VersionedBundleSubAppResponseData)
  std::vector<std::string> picDomainList;
  std::vector<FileDomainUrl> fileDomainList;
  SubPackageData packageData;

  rt::Ref<SubAppModel> ToDataModel() const;
};

// The document that lists a sub-app's segments.
struct BundleSegmentFilesResponseDataV2 {
  RT_RECORD(BundleSegmentFilesResponseDataV2)
  std::string dataID;
  int32_t ancillaryFileCount = 0;
  std::vector<SegmentFileData> subPackageAncillaryFileData;
};

// Its earlier form.
struct BundleSegmentFilesResponseData {
  RT_RECORD(BundleSegmentFilesResponseData)
  std::vector<FileDomainUrl> fileDomainList;
  std::string dataID;
  int32_t ancillaryFileCount = 0;
  std::string ancillaryFileMd5Value;
  std::vector<SegmentFileData> subPackageAncillaryFileData;
};

}  // namespace App::Main
