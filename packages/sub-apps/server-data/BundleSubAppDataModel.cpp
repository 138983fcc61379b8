/*
 * Searches the server's description of a sub-app for resources and turns them into download lists.
 * Lookups go by language and segment name or by full key, with a plain scan for few segments and a
 * map, built on first use, for many. The download methods share one path: log the request, fill in
 * the device's language, let SubAppDataModelHelper compare versions and choose the files, then log
 * the result. A negative version result ends that path with an empty list.
 */
#include "sub-apps/server-data/BundleSubAppDataModel.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/text/Version.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SubAppDataModelHelper.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"

namespace App::Main {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Nimbo::SubAppSys::SegmentKeyInfo;
using rt::EqualsIgnoringCase;

namespace {

// Up to 10 segment resources are scanned one by one; from 11 on they are grouped in a map.
constexpr size_t kSegmentsForMap = 11;

std::string DeviceLanguage() { return ZQV::Sys::GetInfo()->GetLanguage(); }

// Among several matches the first in the list wins. No match gives null.
template <class F>
rt::Ref<KeyResourceModel> FindFirst(const Resources& resources, F matches) {
  auto found = std::find_if(resources.begin(), resources.end(), matches);
  return found == resources.end() ? nullptr : *found;
}
rt::Ref<KeyResourceModel> FindKey(const Resources& resources, const std::string& key) {
  return FindFirst(resources, [&](const auto& resource) { return EqualsIgnoringCase(resource->Key, key); });
}

}  // namespace

// Both texts must parse, since the update checker later parses them without testing first.
bool SubAppModel::HasSoundVersions() const {
  return rt::Version::TryParse(VersionCode) && rt::Version::TryParse(LowestMainVersion);
}

bool SubAppModel::HasTag(const std::string& tag) const {
  return std::find(Tags.begin(), Tags.end(), tag) != Tags.end();
}

// Returns null for a short list, which tells the caller to scan instead. The map is built once and
// then kept, so SegmentResources has to be complete before the first lookup.
const SubAppModel::SegmentMap* SubAppModel::UseMap() const {
  if (!_segmentMap) {
    if (SegmentResources.size() < kSegmentsForMap) return nullptr;
    _segmentMap.emplace();
    for (const auto& resource : SegmentResources)
      (*_segmentMap)[std::string(resource->GetKeyInfo().GetSegmentName())].push_back(resource);
  }
  return &*_segmentMap;
}

rt::Ref<KeyResourceModel> SubAppModel::GetResource(const std::string& language, const std::string& segmentName) const {
  // These two names stand for fixed resources and win over the segment name, which is then
  // ignored.
  if (language == "default") return DefaultResource;
  if (language == "code") return CodeResource;
  // Without a segment name the request is for a language package.
  if (rt::IsBlank(segmentName)) return FindKey(LangResources, language);
  if (const SegmentMap* map = UseMap()) {
    auto group = map->find(segmentName);
    if (group == map->end()) return nullptr;
    // The group already settles the segment name, so only the language is left to compare.
    return FindFirst(group->second, [&](const auto& resource) {
      return EqualsIgnoringCase(SegmentKeyInfo::GetPiece(resource->Key, SegmentKeyInfo::PieceType::Language), language);
    });
  }
  return FindFirst(SegmentResources,
                   [&](const auto& resource) { return CheckKeyMatches(language, segmentName, resource->Key); });
}

rt::Ref<KeyResourceModel> SubAppModel::GetResourceByFullName(const std::string& key) const {
  if (key == "default") return DefaultResource;
  if (key == "code") return CodeResource;
  size_t dollar = key.find('$');
  // A key without a dollar sign, or with one at its very start, names no segment and is looked up
  // among the language packages, such as "en".
  if (dollar == std::string::npos || dollar == 0) return FindKey(LangResources, key);
  const SegmentMap* map = UseMap();
  if (!map) return FindKey(SegmentResources, key);
  auto group = map->find(std::string(SegmentKeyInfo::GetPiece(key, SegmentKeyInfo::PieceType::SegmentName)));
  // The segment name only narrows the search; the full key still has to match within the group.
  return group == map->end() ? nullptr : FindKey(group->second, key);
}

bool SubAppModel::Offers(const std::string& key, const std::string& hash) const {
  // A key that the server does not list gives null here and so counts as not offered.
  auto resource = GetResourceByFullName(key);
  return resource && EqualsIgnoringCase(resource->FileHash, hash);
}

// Can return several resources for one segment: on a device set to "en" both the "default" and the
// "en" ones are kept and other languages are left out. Both ways keep the order of
// SegmentResources.
Resources SubAppModel::GetSegmentResource(const std::string& segmentName) const {
  Resources result;
  if (const SegmentMap* map = UseMap()) {
    auto group = map->find(segmentName);
    if (group == map->end()) return result;
    std::copy_if(group->second.begin(), group->second.end(), std::back_inserter(result), CheckSegmentLanguage);
    return result;
  }
  for (const auto& resource : SegmentResources) {
    SegmentKeyInfo info = resource->GetKeyInfo();
    // Resources with an empty key info are passed over before their parts are compared.
    if (!info.IsEmpty() && CheckSegmentLanguage(resource) && EqualsIgnoringCase(info.GetSegmentName(), segmentName))
      result.push_back(resource);
  }
  return result;
}

bool SubAppModel::CheckKeyMatches(const std::string& language, const std::string& segmentName, const std::string& key) {
  return EqualsIgnoringCase(SegmentKeyInfo::GetPiece(key, SegmentKeyInfo::PieceType::Language), language) &&
         EqualsIgnoringCase(SegmentKeyInfo::GetPiece(key, SegmentKeyInfo::PieceType::SegmentName), segmentName);
}
bool SubAppModel::CheckSegmentLanguage(const rt::Ref<KeyResourceModel>& resource) {
  SegmentKeyInfo info = resource->GetKeyInfo();
  return EqualsIgnoringCase(info.GetLanguage(), "default") || EqualsIgnoringCase(info.GetLanguage(), DeviceLanguage());
}
bool SubAppModel::IsValidResource(const rt::Ref<KeyResourceModel>& resource) {
  // The null check comes first, so a missing resource is simply not valid.
  return resource && resource->FileSize > 0 && !resource->FileHash.empty() && !resource->DownloadUrls.empty();
}

int64_t SubAppModel::GetSizeTotal() const {
  // The code resource counts only when there is no default one. With 300 for default, 100 for code
  // and 50 for the language the total is 350; without a default it is 150. Segments are not
  // included.
  const auto& base = DefaultResource ? DefaultResource : CodeResource;
  auto language = FindKey(LangResources, DeviceLanguage());
  return (base ? base->FileSize : 0) + (language ? language->FileSize : 0);
}
int64_t SubAppModel::GetSegmentSizeTotal(const std::string& segmentName) const {
  int64_t total = 0;
  // Adds up what the device would use: 40 for "default" and 10 for its own language give 50.
  for (const auto& resource : GetSegmentResource(segmentName)) total += resource->FileSize;
  return total;
}

Resources SubAppModel::GetDownloadFiles(std::string language, const Data& data, bool includeAllSegments) {
  LogRequest("GetDownloadFiles", data);
  if (language.empty()) language = DeviceLanguage();
  rt::Ref<SubAppModel> self(this);
  // The result is also handed to the helper below, so it is kept and not just tested for its sign.
  int version = SubAppDataModelHelper::CheckServerDataVersionResult(self, data);
  if (version < 0) return {};
  return LogResult("GetDownloadFiles",
                   SubAppDataModelHelper::GetDownloadFiles(self, data, language, includeAllSegments, version));
}
// The parameters are taken by value because the coroutine may be suspended while the caller's own
// variables go away.
rt::Task<Resources> SubAppModel::GetDownloadFilesSafe(std::string language, Data data, bool includeAllSegments,
                                                      rt::CancelToken token) {
  LogRequest("GetDownloadFiles", data);
  if (language.empty()) language = DeviceLanguage();
  // This reference keeps the model alive across the wait below.
  rt::Ref<SubAppModel> self(this);
  int version = SubAppDataModelHelper::CheckServerDataVersionResult(self, data);
  if (version < 0) co_return Resources();
  Resources files =
      co_await SubAppDataModelHelper::GetDownloadFilesAsync(self, data, language, includeAllSegments, version, token);
  co_return LogResult("GetDownloadFiles", std::move(files));
}

// Names are matched in their short form here, whereas the update checker asks the helper for full
// names.
Resources SubAppModel::GetSegmentFiles(const Names& segmentNames, const Data& data, std::string language) {
  LogRequest("GetSegmentFiles", data);
  if (rt::IsBlank(language)) language = DeviceLanguage();
  rt::Ref<SubAppModel> self(this);
  // Only the sign matters here, as the choice of segment files does not take the version result.
  if (SubAppDataModelHelper::CheckServerDataVersionResult(self, data) < 0) return {};
  return LogResult("GetSegmentFiles", SubAppDataModelHelper::GetSegmentDownloadFiles(self, data, segmentNames, language,
                                                                                     SegmentNameMatchMode::ShortName));
}
rt::Task<Resources> SubAppModel::GetSegmentFilesSafe(Names segmentNames, Data data, std::string language,
                                                     rt::CancelToken token) {
  LogRequest("GetSegmentFiles", data);
  if (rt::IsBlank(language)) language = DeviceLanguage();
  // Holds the model until the helper has finished, even if the caller lets go of it.
  rt::Ref<SubAppModel> self(this);
  if (SubAppDataModelHelper::CheckServerDataVersionResult(self, data) < 0) co_return Resources();
  Resources files = co_await SubAppDataModelHelper::GetSegmentDownloadFilesAsync(
      self, data, segmentNames, language, SegmentNameMatchMode::ShortName, token);
  co_return LogResult("GetSegmentFiles", std::move(files));
}

void SubAppModel::LogRequest(const char* caller, const Data& data) {
  // The text is built in a callback, so the costly serializing is left to TryLog to ask for. A
  // null record is written as "null".
  BundleSubAppDataModel::GetLogger()->TryLog(ZQV::LogLevel::Info, [&]() -> rt::Box {
    std::string hashes = data ? KSJson::Serialize(data->GetIntegrityFileHashes()) : "null";
    return std::string(caller) + " Self: " + KSJson::Serialize(rt::Ref<SubAppModel>(this)) + "\n" + caller +
           " IntegrityFileHashes: " + hashes;
  });
}
// Hands the list back unchanged, so that callers can log and return in one step.
Resources SubAppModel::LogResult(const char* caller, Resources result) {
  BundleSubAppDataModel::GetLogger()->TryLog(
      ZQV::LogLevel::Info, [&]() -> rt::Box { return std::string(caller) + " Result: " + KSJson::Serialize(result); });
  return result;
}

// Ids are compared exactly, case included. The first match wins, and an unknown id gives null.
rt::Ref<SubAppModel> BundleSubAppDataModel::Find(const std::string& appId) const {
  for (const auto& subApp : SubApps)
    if (subApp->Id == appId) return subApp;
  return nullptr;
}

const rt::Ref<ZQV::ILogger>& BundleSubAppDataModel::GetLogger() {
  // Created at the first request and then kept for all later ones.
  if (!_logger) _logger = ZQV::Log::GetLogger("BundleSubAppDataModel", ZQV::LogLevel::Error);
  return _logger;
}

// The segment map is not registered, since it can be rebuilt from SegmentResources.
RT_CLASS(SubAppModel, RT_FIELD(Guid), RT_FIELD(Id), RT_FIELD(Name), RT_FIELD(CoverImageUrl), RT_FIELD(Entry),
         RT_FIELD(VersionCode), RT_FIELD(LowestMainVersion), RT_FIELD(DefaultResource), RT_FIELD(CodeResource),
         RT_FIELD(StructFileUrls), RT_FIELD(LangResources), RT_FIELD(SegmentResources), RT_FIELD(SegmentResMD5),
         RT_FIELD(ExtraData), RT_FIELD(Tags));
RT_CLASS(BundleSubAppDataModel, RT_FIELD(SubApps), RT_FIELD(MainVersion));

}  // namespace App::Main
