#pragma once
#include <optional>

#include "engine/core/OrderedMap.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/server-data/ResourceModel.h"

namespace Kestrum::Nimbo::SubAppSys {
class SubAppManagementData;
}

namespace App::Main {

// What the server says about one sub-app: its version, and the archives that its content comes in. Letter case does not
// count in look-ups, except where it says so.
class SubAppModel : public rt::Object {
  RT_OBJECT(SubAppModel)
  using Data = rt::Ref<::Kestrum::Nimbo::SubAppSys::SubAppManagementData>;
  using Names = std::vector<std::string>;

  std::string Guid;  // the server's own id
  std::string Id;    // the app id
  std::string Name;
  std::string CoverImageUrl;
  std::string Entry;
  std::string VersionCode = "0.0.0";
  std::string LowestMainVersion = "0.0.0";  // of the main sub-app, for this version to run
  rt::Ref<KeyResourceModel> DefaultResource;
  rt::Ref<KeyResourceModel> CodeResource;
  std::vector<std::string> StructFileUrls;
  Resources LangResources;
  Resources SegmentResources;
  std::string SegmentResMD5;  // of the list that the segments come from
  std::optional<std::string> ExtraData;
  std::vector<std::string> Tags;

  // Whether both version texts can be compared.
  bool HasSoundVersions() const;
  bool HasTag(const std::string& tag) const;

  // The language may be "default" or "code", exactly so. None when there is no such archive.
  rt::Ref<KeyResourceModel> GetResource(const std::string& language, const std::string& segmentName) const;
  rt::Ref<KeyResourceModel> GetResourceByFullName(const std::string& key) const;
  // Whether the part is there with this hash.
  bool Offers(const std::string& key, const std::string& hash) const;
  // A segment's archives for all languages and for the device's own. With more than ten segments letter case counts.
  Resources GetSegmentResource(const std::string& segmentName) const;
  static bool CheckKeyMatches(const std::string& language, const std::string& segmentName, const std::string& key);
  static bool CheckSegmentLanguage(const rt::Ref<KeyResourceModel>& resource);
  static bool IsValidResource(const rt::Ref<KeyResourceModel>& resource);

  // These return sizes in bytes, for the device's language.
  int64_t GetSizeTotal() const;
  int64_t GetSegmentSizeTotal(const std::string& segmentName) const;

  // What has to be downloaded: for the sub-app itself, or for segments of it. Without a language it is the device's.
  // None when the server has an older version than the one installed. The Safe forms first wait until nothing is being
  // unpacked there.
  Resources GetDownloadFiles(std::string language, const Data& data, bool includeAllSegments);
  rt::Task<Resources> GetDownloadFilesSafe(std::string language, Data data, bool includeAllSegments,
                                           rt::CancelToken token = {});
  Resources GetSegmentFiles(const Names& segmentNames, const Data& data, std::string language = {});
  rt::Task<Resources> GetSegmentFilesSafe(Names segmentNames, Data data, std::string language = {},
                                          rt::CancelToken token = {});

 private:
  using SegmentMap = rt::OrderedMap<std::string, Resources>;
  // Returns the resources by segment name, building the map at first use. Returns null while the segments are few
  // enough to be searched one by one.
  const SegmentMap* UseMap() const;
  void LogRequest(const char* caller, const Data& data);
  static Resources LogResult(const char* caller, Resources result);

  mutable std::optional<SegmentMap> _segmentMap;
};

// All sub-apps that the server offers, as they are kept on disk.
class BundleSubAppDataModel : public rt::Object {
  RT_OBJECT(BundleSubAppDataModel)
  std::vector<rt::Ref<SubAppModel>> SubApps;
  std::string MainVersion;  // of the main sub-app that was installed when the data came

  rt::Ref<SubAppModel> Find(const std::string& appId) const;

  // Says what is downloaded and why, at the level Info. It can be set in the debug console.
  static const rt::Ref<ZQV::ILogger>& GetLogger();
  static void ClearEverything() { _logger = nullptr; }

 private:
  static inline rt::Ref<ZQV::ILogger> _logger;
};

}  // namespace App::Main
