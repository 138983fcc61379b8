/*
 * Lists the archives of a sub-app that have to be downloaded, by comparing the server's model with
 * the installed data. The version comparison gives -1, 0 or 1, and that number decides in
 * CheckNeedsDownload whether an archive is judged by local records alone or by the server's hash.
 * Base, code, language and segment archives all pass through that one check. The Async forms do
 * the same work, but wait until the unsafe mark has gone from the folder before they judge the
 * archives. Without a model the lists are empty.
 */
#include "sub-apps/server-data/SubAppDataModelHelper.h"

#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Delay.h"
#include "engine/text/Version.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;
using ::Kestrum::Zaziv::PackageReader::PathHelper;

namespace {

// The waits double up to the limit: 0.05, 0.1, 0.2, 0.4, 0.8, 1.6, 3.2, 6.4, and 6.4 from then on.
constexpr double kFirstWait = 0.05;
constexpr double kLastWait = 6.4;

// The public list functions call this before they look at the model, so an empty language throws
// even where the list would be empty.
void RequireLanguage(const std::string& lang) {
  if (lang.empty()) throw rt::ArgumentNullException("lang");
}
// A '$' with something before it makes a key: "en[s$intro]" is one, "intro" and "$intro" are not.
bool IsKey(const std::string& segmentName) {
  size_t dollar = segmentName.find('$');
  return dollar != std::string::npos && dollar > 0;
}
// This is the rule of the single-segment forms. In FullName mode "intro" still counts as short,
// because it is no key; in ShortName mode even "en[s$intro]" is looked up as a short name.
bool IsShortName(const std::string& segmentName, SegmentNameMatchMode matchMode) {
  return matchMode == SegmentNameMatchMode::ShortName || !IsKey(segmentName);
}
// A segment gets a folder of that name. The server must not choose one elsewhere.
bool HasFolderName(const KeyResourceModel& resource) {
  // A key that contains '$' but gives no key info is refused, as there is no segment name whose
  // fitness for a folder could be checked.
  auto info = resource.GetKeyInfo();
  return info.IsEmpty() ? !IsKey(resource.Key) : SubAppManUtil::IsFolderName(info.GetSegmentName());
}

}  // namespace

// Reads the model without a null check, so callers rule out a missing model first. The state of
// the installation is tested before the versions are parsed, because missing data has no version
// to read. An unfinished installation counts as older than whatever the server offers.
int SubAppDataModelHelper::CheckServerDataVersionResult(const Model& model, const Data& data) {
  if (!data || !data->GetExists() || data->IsUnfinished()) return 1;
  rt::Version server = rt::Version::Parse(model->VersionCode);
  rt::Version local = rt::Version::Parse(data->GetVersionInfo()->GetVersion());
  if (server < local) {
    // A downgrade is logged and not thrown. CheckNeedsDownload then treats -1 like 0.
    SubAppMan::GetLogger()->Error(
        rt::Format("({0})子包本地版本号：{1} vs 服务端版本号：{2}，出现了版本号降级行为，请检查！",
                   "CheckServerDataVersionResult", local.ToText(), server.ToText()));
    return -1;
  }
  return server == local ? 0 : 1;
}

// Decides in stages. Without a finished installation the archive is needed. When the server's
// version is not newer, local records decide. When it is newer, the server's hash is compared with
// the package's or the recorded one, and an equal hash saves the download although the version has
// changed.
bool SubAppDataModelHelper::CheckNeedsDownload(const Model& model, const Data& data, const std::string& key,
                                               int serverDataVersionResult) {
  // IsUnfinished is asked about this key, so a single incomplete archive is fetched again even
  // when the versions are equal.
  if (!data || !data->GetExists() || data->IsUnfinished(key)) return true;
  const auto& hashes = data->GetIntegrityFileHashes();
  auto found = hashes.find(key);
  // Kept apart from the hash, since a recorded empty hash and a missing record both give an empty
  // localHash. The log line below shows "null" for the missing record.
  bool isRecorded = found != hashes.end();
  std::string localHash = isRecorded ? found->second : std::string();
  const auto& package = data->GetEmbededStructInfoFirst();
  bool liesInPackage = package->CheckIsEmbeddedResourceWithEmptyHash(key, localHash);

  // The server's hashes play no part here. If the server has 1.2.0 and 1.2.0 or 1.3.0 is
  // installed, a different hash on the server causes no download; what counts is whether the local
  // archive agrees with the package or with the installed structure info.
  if (serverDataVersionResult <= 0)
    return liesInPackage ? !data->IsCurrentInPackage(key) : !data->GetStructInfo()->CheckHashMatches(key, localHash);

  std::string caller = "CheckNeedsDownload（" + data->GetAppId() + ", " + key + ") ";
  auto resource = model->GetResourceByFullName(key);
  if (!resource) SubAppMan::GetLogger()->Info(caller + "服务器子包数据不包含当前资源的信息，请检查");
  // A newer version may lack this resource or give no hash for it. Then there is nothing to
  // compare, and the local archive stays.
  if (!resource || resource->FileHash.empty()) return false;
  // The package's preset hash is asked before the recorded one, which may be empty for an archive
  // that lies in the package.
  if (liesInPackage && package->IsPresetHash(key, resource->FileHash)) return false;
  // Letter case does not count, so "AB12" equals "ab12". An archive without a record never matches
  // and is downloaded.
  if (isRecorded && rt::EqualsIgnoringCase(resource->FileHash, localHash)) return false;
  SubAppMan::GetLogger()->Info(caller + "服务器校验码(" + rt::ToUpper(resource->FileHash) + ")与本地(" +
                               (isRecorded ? rt::ToUpper(localHash) : "null") + ")不一致");
  return true;
}

// An empty segmentName watches the sub-app's whole folder, any other name that segment's
// subfolder. There is no limit on the number of rounds: the loop goes on while the mark is there,
// and the token goes to each delay. The arguments are taken by value, since the coroutine may
// outlive the caller's variables.
rt::Task<> SubAppDataModelHelper::WaitForUnsafeMark(Data data, std::string segmentName, rt::CancelToken token) {
  if (!data) co_return;
  std::string folder = data->GetWritableFolder();
  if (!segmentName.empty()) folder = PathHelper::Combine({folder, SubAppManUtil::GetSegmentSubDirectory(segmentName)});
  for (double wait = kFirstWait; SubAppManUtil::HasUnsafeMark(folder, true); wait = std::min(wait * 2, kLastWait)) {
    ZQV::Log::Info("正在等待其他文件解压完毕,当前文件夹:" + folder);
    co_await rt::Delay(wait, rt::Clock::Unscaled, token);
  }
}

Resources SubAppDataModelHelper::GetDownloadFiles(const Model& model, const Data& data, const std::string& lang,
                                                  bool includeAllSegments) {
  RequireLanguage(lang);
  if (!model) return {};
  return GetDownloadFiles(model, data, lang, includeAllSegments, CheckServerDataVersionResult(model, data));
}
Resources SubAppDataModelHelper::GetDownloadFiles(const Model& model, const Data& data, const std::string& lang,
                                                  bool includeAllSegments, int serverDataVersionResult) {
  RequireLanguage(lang);
  Resources result;
  if (!model) return result;
  // Tells whether the resource was added, which the language loop needs. The key is passed
  // separately, because the base and code archives are checked under the fixed names "default" and
  // "code".
  auto appendIfNeeded = [&](const rt::Ref<KeyResourceModel>& resource, const std::string& key) {
    if (!SubAppModel::IsValidResource(resource)) return false;
    if (!CheckNeedsDownload(model, data, key, serverDataVersionResult)) return false;
    result.push_back(resource);
    return true;
  };
  appendIfNeeded(model->DefaultResource, "default");
  appendIfNeeded(model->CodeResource, "code");
  // The loop ends at the first entry that is added. An entry of this language that is invalid or
  // not needed lets the search go on to the next.
  for (const auto& resource : model->LangResources)
    if (resource->Key == lang && appendIfNeeded(resource, lang)) break;
  // Segment entries without a proper key, or with a name unfit for a folder, are passed over
  // silently.
  if (includeAllSegments)
    for (const auto& resource : model->SegmentResources)
      if (IsKey(resource->Key) && HasFolderName(*resource)) appendIfNeeded(resource, resource->Key);
  return result;
}

rt::Task<Resources> SubAppDataModelHelper::GetDownloadFilesAsync(Model model, Data data, std::string lang,
                                                                 bool includeAllSegments, rt::CancelToken token) {
  RequireLanguage(lang);
  if (!model) co_return Resources();
  int version = CheckServerDataVersionResult(model, data);
  co_return co_await GetDownloadFilesAsync(model, data, lang, includeAllSegments, version, token);
}
rt::Task<Resources> SubAppDataModelHelper::GetDownloadFilesAsync(Model model, Data data, std::string lang,
                                                                 bool includeAllSegments, int serverDataVersionResult,
                                                                 rt::CancelToken token) {
  RequireLanguage(lang);
  if (!model) co_return Resources();
  // An unpacking that is still going on would change the hashes and marks that the check reads, so
  // the wait comes first.
  co_await WaitForUnsafeMark(data, "", token);
  co_return GetDownloadFiles(model, data, lang, includeAllSegments, serverDataVersionResult);
}

// Adds to the caller's list, so that several names can share one. A short name may yield several
// candidates, one full name at most one. Duplicates are not filtered: a segment that is asked for
// twice is listed twice.
void SubAppDataModelHelper::AppendSegment(Resources& result, const Model& model, const Data& data,
                                          const std::string& segmentName, bool isShortName,
                                          int serverDataVersionResult) {
  Resources candidates;
  if (isShortName)
    candidates = model->GetSegmentResource(segmentName);
  else if (auto resource = model->GetResourceByFullName(segmentName))
    candidates.push_back(resource);
  // The check uses the resource's own key and not the name asked for: "intro" may have led to
  // "en[s$intro]", under which the hash is recorded.
  for (const auto& resource : candidates)
    if (HasFolderName(*resource) && CheckNeedsDownload(model, data, resource->Key, serverDataVersionResult))
      result.push_back(resource);
}

Resources SubAppDataModelHelper::GetSegmentDownloadFiles(const Model& model, const Data& data,
                                                         const Names& segmentNames, const std::string& lang,
                                                         SegmentNameMatchMode matchMode) {
  RequireLanguage(lang);
  Resources result;
  if (!model) return result;
  int version = CheckServerDataVersionResult(model, data);
  // In a list a name is short only if that mode is chosen and it is no key, so full keys may be
  // mixed in with short names.
  for (const std::string& name : segmentNames)
    AppendSegment(result, model, data, name, matchMode == SegmentNameMatchMode::ShortName && !IsKey(name), version);
  // Added in either mode and even for an empty list of names. It is always looked up as a short
  // name.
  AppendSegment(result, model, data, SubAppManUtil::COMMON_SEGMENT, true, version);
  return result;
}
rt::Task<Resources> SubAppDataModelHelper::GetSegmentDownloadFilesAsync(Model model, Data data, Names segmentNames,
                                                                        std::string lang,
                                                                        SegmentNameMatchMode matchMode,
                                                                        rt::CancelToken token) {
  RequireLanguage(lang);
  Resources result;
  if (!model) co_return result;
  int version = CheckServerDataVersionResult(model, data);
  for (const std::string& name : segmentNames) {
    // Each segment has a folder of its own, so the wait is for that one and comes right before its
    // check.
    co_await WaitForUnsafeMark(data, name, token);
    AppendSegment(result, model, data, name, matchMode == SegmentNameMatchMode::ShortName && !IsKey(name), version);
  }
  co_await WaitForUnsafeMark(data, SubAppManUtil::COMMON_SEGMENT, token);
  AppendSegment(result, model, data, SubAppManUtil::COMMON_SEGMENT, true, version);
  co_return result;
}

Resources SubAppDataModelHelper::GetSegmentDownloadFiles(const Model& model, const Data& data,
                                                         const std::string& segmentName, const std::string& lang,
                                                         SegmentNameMatchMode matchMode) {
  RequireLanguage(lang);
  Resources result;
  // The version check reads the model, so it must stay behind this test.
  if (model)
    AppendSegment(result, model, data, segmentName, IsShortName(segmentName, matchMode),
                  CheckServerDataVersionResult(model, data));
  return result;
}
rt::Task<Resources> SubAppDataModelHelper::GetSegmentDownloadFilesAsync(Model model, Data data, std::string segmentName,
                                                                        std::string lang,
                                                                        SegmentNameMatchMode matchMode,
                                                                        rt::CancelToken token) {
  RequireLanguage(lang);
  if (!model) co_return Resources();
  // Version and hashes are both read after the wait, by the plain form.
  co_await WaitForUnsafeMark(data, segmentName, token);
  co_return GetSegmentDownloadFiles(model, data, segmentName, lang, matchMode);
}

}  // namespace App::Main
