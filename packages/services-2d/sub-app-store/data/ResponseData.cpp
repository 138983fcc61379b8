#include "services-2d/sub-app-store/data/ResponseData.h"

#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "engine/core/text/Number.h"

#define FILE_FIELDS RT_FIELD(fileMD5), RT_FIELD(fileSize), RT_FIELD(fileUrlData)

namespace Kestrum::App {

RT_CLASS(FileUrl, RT_FIELD(fileUrl));
RT_CLASS(LangFileData, RT_FIELD(lang), FILE_FIELDS);
RT_CLASS(SegmentFileData, RT_FIELD(ancillaryCode), FILE_FIELDS);
RT_CLASS(SubPackageFileData, RT_FIELD(subPackageVerCode), RT_FIELD(minGEVerCode), RT_FIELD(dimensionID), FILE_FIELDS,
         RT_FIELD(codeFileMD5), RT_FIELD(codeFileSize), RT_FIELD(codeFileUrlData));
RT_CLASS(SubPackageData, RT_FIELD(packageIdent), RT_FIELD(packageScence), RT_FIELD(name), RT_FIELD(coverUrl),
         RT_FIELD(subPackageFileInfo), RT_FIELD(subPackageLangFileData), RT_FIELD(subPackageAncillaryFileData),
         RT_FIELD(subPackageFunInfo));
RT_CLASS(BundleSubAppResponseData, RT_FIELD(packageName), RT_FIELD(subPackageData));
RT_CLASS(Kestrum::App::General::PypackageFileInfo, RT_FIELD(verID), RT_FIELD(dimensionID), FILE_FIELDS);
RT_CLASS(General::PyFileData, RT_FIELD(langFileInfo), RT_FIELD(packageFileInfo));
RT_CLASS(General::PySubPackageData, RT_FIELD(packageIdent), RT_FIELD(packageScence), RT_FIELD(title),
         RT_FIELD(appIconDefaultUrl), RT_FIELD(fileData), RT_FIELD(subPackageFunInfo));
RT_CLASS(Kestrum::App::General::GeneralBundleSubAppResponseData, RT_FIELD(packageDataList));

namespace {

rt::Ref<ResourceModel> ToResource(const std::string& hash, int64_t size, const FileUrls& urls) {
  auto resource = rt::New<ResourceModel>();
  resource->FileHash = hash;
  resource->FileSize = size;
  for (const FileUrl& url : urls.value_or(std::vector<FileUrl>())) resource->DownloadUrls.push_back(url.fileUrl);
  return resource;
}

rt::Ref<ResourceModel> ToResource(const auto& file) {
  return ToResource(file.fileMD5, file.fileSize, file.fileUrlData);
}

rt::Ref<KeyResourceModel> ToKeyed(const auto& file, const std::string& key) {
  return SubAppModel::ResourceModel2KeyResourceModel(ToResource(file), key);
}

bool IsComplete(const SubPackageData& data) {
  auto allHaveAddresses = [](const auto& files) {
    return files && std::ranges::all_of(*files, [](const auto& file) { return file.fileUrlData.has_value(); });
  };
  const auto& main = data.subPackageFileInfo;
  return main && main->fileUrlData && main->codeFileUrlData && allHaveAddresses(data.subPackageLangFileData) &&
         allHaveAddresses(data.subPackageAncillaryFileData);
}

rt::Ref<SubAppModel> ToModel(const SubPackageData& data) {
  const SubPackageFileData& main = *data.subPackageFileInfo;
  auto app = rt::New<SubAppModel>();
  app->Id = data.packageIdent;
  app->Name = data.name;
  app->CoverImageUrl = data.coverUrl;
  app->Scene = data.packageScence;
  app->SubPackageFunInfo = data.subPackageFunInfo;
  app->VersionCode = main.subPackageVerCode;
  app->LowestMainVersion = main.minGEVerCode;
  app->DimensionID = main.dimensionID;
  app->DefaultResource = ToResource(main);
  app->CodeResource = ToResource(main.codeFileMD5, main.codeFileSize, main.codeFileUrlData);
  for (const auto& file : *data.subPackageLangFileData) app->LangResources.push_back(ToKeyed(file, file.lang));
  for (const auto& file : *data.subPackageAncillaryFileData)
    app->SegmentResources.push_back(ToKeyed(file, file.ancillaryCode));
  return app;
}

rt::Ref<SubAppModel> ToModel(const General::PySubPackageData& data) {
  auto app = rt::New<SubAppModel>();
  app->Id = data.packageIdent;
  app->Name = data.title;
  app->CoverImageUrl = data.appIconDefaultUrl;
  app->Scene = data.packageScence;
  app->SubPackageFunInfo = data.subPackageFunInfo;
  app->VersionCode = "1.0.0";
  const auto [language, main] = data.fileData.value_or(General::PyFileData());
  if (language) app->LangResources.push_back(ToKeyed(*language, language->lang));
  if (!main) return app;
  app->VersionCode = General::GeneralBundleSubAppResponseData::ConvertVersionCode(main->verID);
  app->DimensionID = main->dimensionID;
  app->DefaultResource = ToResource(*main);
  return app;
}

rt::Ref<BundleSubAppDataModel> ToModels(const auto& list) {
  auto model = rt::New<BundleSubAppDataModel>();
  for (const auto& data : list) model->SubApps.push_back(ToModel(data));
  return model;
}

}  // namespace

rt::Ref<BundleSubAppDataModel> BundleSubAppResponseData::ToDataModel() const {
  return subPackageData && std::ranges::all_of(*subPackageData, IsComplete) ? ToModels(*subPackageData) : nullptr;
}

rt::Ref<BundleSubAppDataModel> General::GeneralBundleSubAppResponseData::ToDataModel() const {
  return packageDataList ? ToModels(*packageDataList) : nullptr;
}

std::string General::GeneralBundleSubAppResponseData::ConvertVersionCode(const std::string& verID) {
  const std::optional<int64_t> number = rt::TryParse<int64_t>(verID);
  return number ? fmt::format("{}.{}.{}", *number / 10000, *number % 10000 / 100, *number % 100) : verID;
}

}  // namespace Kestrum::App
