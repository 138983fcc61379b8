/*
 * Builds, reads, copies and edits the version record of a sub-app. Reading fills one struct that
 * has the keys of both JSON layouts, picks the layout by whether `revision` has a value, and
 * passes the result through the constructor, which replaces empty texts. The hashes of the parts
 * are a plain list that is searched from the front.
 */
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"

#include "engine/core/Describe.h"
#include "engine/text/Json.h"

namespace Kestrum::SubAppSys {

RT_CLASS(SubAppVersionInfo::KeyHash, RT_FIELD(Key), RT_FIELD(FileHash));
RT_CLASS(SubAppVersionInfo, RT_FIELD(VersionCode), RT_FIELD(LowestMainVersion), RT_FIELD(DimensionID),
         RT_FIELD(Revision), RT_FIELD(IsBuildInModule), RT_FIELD(IsDownloadDone), RT_FIELD(KeyHashs),
         RT_FIELD(ForceValid), RT_METHOD(GetMD5), RT_METHOD(IsForceUpdate), RT_METHOD(IsForceValid));

namespace {

// The keys of both layouts.
struct StoredVersion {
  std::string revision, version;
  std::string Revision, VersionCode, LowestMainVersion;
  bool IsBuildInModule = false;
  // Stands when the text lacks the key, so such a record counts as complete.
  int IsDownloadDone = 1;
  std::vector<SubAppVersionInfo::KeyHash> KeyHashs;
  RT_TEMPLATE_RECORD(StoredVersion, RT_FIELD(revision), RT_FIELD(version), RT_FIELD(Revision), RT_FIELD(VersionCode),
                     RT_FIELD(LowestMainVersion), RT_FIELD(IsBuildInModule), RT_FIELD(IsDownloadDone),
                     RT_FIELD(KeyHashs))
};

}  // namespace

// DimensionID and KeyHashs are no parameters and start out empty; whoever needs them sets them
// afterwards, as Copy does. The default constructor bypasses these replacements and leaves the
// texts empty.
SubAppVersionInfo::SubAppVersionInfo(const std::string& versionCode, const std::string& lowestMainVersion,
                                     const std::string& revision, bool isBuildInModule, int isDownloadDone,
                                     int forceValid)
    : VersionCode(versionCode.empty() ? EmptyVersion : versionCode),
      LowestMainVersion(lowestMainVersion.empty() ? EmptyVersion : lowestMainVersion),
      Revision(revision.empty() ? "-1" : revision),
      IsBuildInModule(isBuildInModule),
      IsDownloadDone(isDownloadDone),
      ForceValid(forceValid) {}

rt::Ref<SubAppVersionInfo> SubAppVersionInfo::CreateUnReadyVersionInfo() {
  auto info = rt::New<SubAppVersionInfo>();
  info->IsDownloadDone = 0;
  return info;
}

rt::Ref<SubAppVersionInfo> SubAppVersionInfo::Copy() const {
  // Goes through the constructor, so the empty texts of a default record come out as "0.0.0" and
  // "-1" in its copy.
  auto copy =
      rt::New<SubAppVersionInfo>(VersionCode, LowestMainVersion, Revision, IsBuildInModule, IsDownloadDone, ForceValid);
  copy->DimensionID = DimensionID;
  copy->KeyHashs = KeyHashs;
  return copy;
}

rt::Ref<SubAppVersionInfo> SubAppVersionInfo::FromJson(std::string_view text) {
  auto info = FromJsonWithDownloadState(text);
  info->IsDownloadDone = 1;
  return info;
}

rt::Ref<SubAppVersionInfo> SubAppVersionInfo::FromJsonWithDownloadState(std::string_view text) {
  // Such a record has empty versions, while the text "{}" would give "0.0.0".
  if (text.empty()) return rt::New<SubAppVersionInfo>();
  auto stored = rt::FromJson<StoredVersion>(text);
  // Only `revision` decides. With "version":"2.1.0", "VersionCode":"1.0.0" and a `revision` of "7"
  // the version is 2.1.0; without `revision` it is 1.0.0, and `version` is ignored.
  const bool isNewer = !stored.revision.empty();
  auto info = rt::New<SubAppVersionInfo>(isNewer ? stored.version : stored.VersionCode, stored.LowestMainVersion,
                                         isNewer ? stored.revision : stored.Revision, stored.IsBuildInModule,
                                         stored.IsDownloadDone, -1);
  info->KeyHashs = std::move(stored.KeyHashs);
  return info;
}

std::string SubAppVersionInfo::GetMD5(const std::string& key) const {
  auto found = std::ranges::find(KeyHashs, key, &KeyHash::Key);
  return found == KeyHashs.end() ? "" : found->FileHash;
}

bool SubAppVersionInfo::SetMD5(const std::string& key, const std::string& md5) {
  auto found = std::ranges::find(KeyHashs, key, &KeyHash::Key);
  if (found == KeyHashs.end()) {
    KeyHashs.push_back({key, md5});
    return false;
  }
  // Changes the first entry with this key, the same one that GetMD5 reads.
  found->FileHash = md5;
  return true;
}

bool SubAppVersionInfo::IsForceUpdate() const { return std::ranges::count(KeyHashs, "base", &KeyHash::Key) > 0; }

}  // namespace Kestrum::SubAppSys
