#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Type.h"

namespace Kestrum::App {

// One archive on the server.
class ResourceModel : public rt::Object {
  RT_OBJECT(ResourceModel)
  std::string FileHash;  // its MD5, in either case
  int64_t FileSize = 0;
  std::vector<std::string> DownloadUrls;  // the first choice first
};

class KeyResourceModel : public ResourceModel {
  RT_OBJECT(KeyResourceModel)
  static constexpr const char* kBase = "base";
  static constexpr const char* kCode = "code";

  std::string Key;  // one of the two above, or the code of a language or a segment
};

// What the server says about the 2D sub-apps, whichever of its lists it came from. The file "server.dat" holds it.
class BundleSubAppDataModel : public rt::Object {
  RT_OBJECT(BundleSubAppDataModel)
  using Archives = std::vector<rt::Ref<KeyResourceModel>>;

  struct SubPackageFunInfo {
    RT_RECORD(SubPackageFunInfo)
    SubPackageFunInfo() {}  // written out, or std::optional below would take it for missing
    int configID = 0;
    std::string funData;  // a JSON object of switches
  };

  class SubAppModel : public rt::Object {
    RT_OBJECT(SubAppModel)
    static rt::Ref<KeyResourceModel> ResourceModel2KeyResourceModel(const rt::Ref<ResourceModel>& resourceModel,
                                                                    const std::string& key);
    // Returns the main and the code archive where they have an address, then the language's, then the segments'.
    Archives GetDownloadFiles(const std::string& lang, bool includeAllSegments) const;
    // Returns all segments, whatever the arguments.
    Archives GetSegmentFiles(const std::string& segmentName, const rt::Ref<SubAppModel>& cacheInfo) const {
      return SegmentResources;
    }

    std::string Id;
    std::optional<std::string> DimensionID;  // the archives of "1" have no folder around their files
    std::string Scene;
    std::string Name;
    std::string CoverImageUrl;
    std::string VersionCode;
    std::optional<std::string> LowestMainVersion;  // of the module "Main"
    rt::Ref<ResourceModel> DefaultResource;
    rt::Ref<ResourceModel> CodeResource;
    std::optional<BundleSubAppDataModel::SubPackageFunInfo> SubPackageFunInfo;
    Archives LangResources;
    Archives SegmentResources;
  };

  std::vector<rt::Ref<SubAppModel>> SubApps;
};

using SubAppModel = BundleSubAppDataModel::SubAppModel;

}  // namespace Kestrum::App
