#include "services-2d/sub-app-store/data/BundleSubAppDataModel.h"

#include "engine/core/Describe.h"

namespace Kestrum::App {

RT_CLASS(ResourceModel, RT_FIELD(FileHash), RT_FIELD(FileSize), RT_FIELD(DownloadUrls));
RT_CLASS(KeyResourceModel, RT_BASES(ResourceModel), RT_FIELD(Key));
RT_CLASS(BundleSubAppDataModel::SubPackageFunInfo, RT_FIELD(configID), RT_FIELD(funData));
RT_CLASS(BundleSubAppDataModel::SubAppModel, RT_FIELD(Id), RT_FIELD(DimensionID), RT_FIELD(Scene), RT_FIELD(Name),
         RT_FIELD(CoverImageUrl), RT_FIELD(VersionCode), RT_FIELD(LowestMainVersion), RT_FIELD(DefaultResource),
         RT_FIELD(CodeResource), RT_FIELD(SubPackageFunInfo), RT_FIELD(LangResources), RT_FIELD(SegmentResources),
         RT_METHOD(GetDownloadFiles));
RT_CLASS(BundleSubAppDataModel, RT_FIELD(SubApps));

rt::Ref<KeyResourceModel> SubAppModel::ResourceModel2KeyResourceModel(const rt::Ref<ResourceModel>& resourceModel,
                                                                      const std::string& key) {
  auto keyed = rt::New<KeyResourceModel>();
  keyed->Key = key;
  keyed->FileHash = resourceModel->FileHash;
  keyed->FileSize = resourceModel->FileSize;
  keyed->DownloadUrls = resourceModel->DownloadUrls;
  return keyed;
}

BundleSubAppDataModel::Archives SubAppModel::GetDownloadFiles(const std::string& lang, bool includeAllSegments) const {
  Archives files;
  auto add = [&](const rt::Ref<ResourceModel>& resource, const char* key) {
    if (resource && !resource->DownloadUrls.empty()) files.push_back(ResourceModel2KeyResourceModel(resource, key));
  };
  add(DefaultResource, KeyResourceModel::kBase);
  add(CodeResource, KeyResourceModel::kCode);
  for (const auto& language : LangResources) {
    if (language && language->Key == lang) files.push_back(language);
  }
  if (includeAllSegments) files.insert(files.end(), SegmentResources.begin(), SegmentResources.end());
  return files;
}

}  // namespace Kestrum::App
