/*
 * Answers whether a sub-app is installed and whether it needs an update, from the local record,
 * the server's data and the files on disk. RefreshInfo has to come first: it keeps a weak
 * reference to the record and fetches the server's data, which is dropped if it is older than the
 * local version. Questions about a policy return one answer. Those about segments edit the
 * caller's answers in place and leave an entry alone where they have nothing to add.
 */
#include "sub-apps/server-data/AppMainSubAppInstallUpdateChecker.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/text/Version.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SegmentsDownloadUtil.h"
#include "sub-apps/server-data/SubAppDataModelHelper.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;
using ::Kestrum::Zaziv::PackageReader::PathHelper;

namespace {

// Files in folders below do not count.
bool HoldsFiles(const std::string& folder) { return !ZQV::FiDi::GetFiles(folder).empty(); }

rt::Version VersionOf(const SubAppModel::Data& data) {
  return rt::Version::Parse(data->GetVersionInfo()->GetVersion());
}

// An empty list gives true, which is why NeedsUpdate rules out an empty list before it asks.
bool AreAll(const std::vector<bool>& answers) {
  return std::all_of(answers.begin(), answers.end(), [](bool answer) { return answer; });
}

}  // namespace

void AppMainSubAppInstallUpdateChecker::RefreshInfo(const SubAppModel::Data& data, RefreshFlag) {
  // Stored before the server's data arrives, since UpdateData compares that data with this record.
  _data = data;
  if (SubAppDataService::Current && SubAppDataService::Current->HasData())
    UpdateData(SubAppDataService::Current->GetData(data->GetAppId()));
}

void AppMainSubAppInstallUpdateChecker::UpdateData(rt::Ref<SubAppModel> dataModel) {
  _dataModel = std::move(dataModel);
  CheckServerData();
}

void AppMainSubAppInstallUpdateChecker::CheckServerData() {
  auto data = _data.Lock();
  if (!_dataModel || !data || !data->GetExists()) return;
  rt::Version local = VersionOf(data), server = rt::Version::Parse(_dataModel->VersionCode);
  // Equal versions keep the data. With 1.2.0 installed and 1.1.0 on the server the data is
  // dropped, and NeedsUpdate for a policy then answers false.
  if (local <= server) return;
  SubAppMan::GetLogger()->Error(
      rt::Format("子包：{0}的服务器数据版本：{1} 低于本地子包版本：{2}，不再参考服务器子包数据", data->GetAppId(),
                 server.ToText(), local.ToText()));
  _dataModel = nullptr;
}

std::vector<std::string> AppMainSubAppInstallUpdateChecker::GetPolicySegments(Policy policy) const {
  // The record is used without a check, so callers make sure first that it is alive and hold it
  // during the call.
  return SegmentsDownloadUtil::GetPolicySegmentsComplex(_data.Lock()->GetAppId(), policy, false);
}

bool AppMainSubAppInstallUpdateChecker::IsInstalled(Policy policy, CheckAccuracy accuracy) {
  auto data = _data.Lock();
  // Low accuracy skips the look at the disk. Otherwise the record must be alive and its writable
  // folder must hold at least one file directly.
  if (accuracy != CheckAccuracy::Low && (!data || !HoldsFiles(data->GetWritableFolder()))) return false;
  if (policy == Policy::None || policy == Policy::All) return true;
  // A missing record gets this far only at low accuracy and then counts as installed. So does a
  // sub-app with this tag, whatever its segments.
  if (!data || (_dataModel && _dataModel->HasTag(SegmentsDownloadUtil::TAG_SPECIAL_SEGMENTS))) return true;
  auto segments = GetPolicySegments(policy);
  return segments.empty() || AreAll(data->CheckIsInstalled(segments, accuracy, false));
}

// Only answers that come in as true are examined, and they can only turn false. The answers must
// be at least as many as the segments. Low accuracy leaves them untouched.
void AppMainSubAppInstallUpdateChecker::IsInstalled(std::span<const std::string> segments, std::span<bool> answers,
                                                    CheckAccuracy accuracy) {
  auto data = _data.Lock();
  if (!data || !data->GetExists() || accuracy == CheckAccuracy::Low) return;
  auto structure = data->GetStructInfo();
  // A segment that comes with the package needs no folder of its own.
  auto hasFiles = [&](const std::string& key, const std::string& subDirectory) {
    return data->IsCurrentInPackage(key) || HoldsFiles(PathHelper::Combine({data->GetWritableFolder(), subDirectory}));
  };
  for (size_t i = 0; i < segments.size(); ++i) {
    const std::string& name = segments[i];
    if (!answers[i] || structure->IsEmbeddedResource(name)) continue;
    bool isComplete =
        hasFiles(SubAppManUtil::BuildSegmentIdentifier(name), SubAppManUtil::GetSegmentSubDirectory(name));
    if (SubAppManUtil::CheckSegmentSupportsLang(structure, name)) {
      std::string languageFolder = SubAppManUtil::GetSegmentSubDirectory(name, std::nullopt);
      SubAppMan::GetLogger()->Info("lang path: " + PathHelper::Combine({data->GetWritableFolder(), languageFolder}));
      const std::string key = SubAppManUtil::BuildSegmentIdentifier(name, ZQV::Sys::GetInfo()->GetLanguage());
      // Indonesian has an older code, by which catalogs and videos are found too.
      const std::string olderFolder = rt::Replace(languageFolder, "res#lang_id/", "res#lang_in/");
      // Where the folder is not the Indonesian one, the replacement changes nothing and the second
      // look repeats the first.
      isComplete = isComplete && (hasFiles(key, languageFolder) || hasFiles(key, olderFolder));
    }
    if (isComplete) continue;
    data->DeleteSegment(name);
    answers[i] = false;
  }
}

bool AppMainSubAppInstallUpdateChecker::NeedsUpdate(Policy policy, CheckAccuracy accuracy) {
  auto data = _data.Lock();
  if (!data) return false;
  const std::string& appId = data->GetAppId();
  if (!_dataModel) {
    SubAppMan::GetLogger()->Info("NeedsUpdate(" + appId + ") 没有子包后台数据,或子包后台数据的版本号过低");
    return false;
  }
  rt::Version main = VersionOf(SubAppMan::GetDefaultSubAppData());
  rt::Version lowestMain = rt::Version::Parse(_dataModel->LowestMainVersion);
  // With a main app at 1.4 and a lowest version of 1.5 the update is held back, even if files are
  // waiting.
  if (main < lowestMain) {
    SubAppMan::GetLogger()->Info(
        rt::Format("{0}({1}) 本地主体子包版本小于服务端最低版本(local: {2}, server: {3})，不能更新子包", "NeedsUpdate",
                   appId, main.ToText(), lowestMain.ToText()));
    return false;
  }
  // A different version alone is not enough: there must also be files to download for the device's
  // language.
  if (rt::Version::Parse(_dataModel->VersionCode) != VersionOf(data))
    return !_dataModel->GetDownloadFiles(ZQV::Sys::GetInfo()->GetLanguage(), data, false).empty();
  if (policy == Policy::None || policy == Policy::All) return false;
  // At equal versions only tagged data can still call for an update, by way of the policy's
  // segments.
  if (!_dataModel->HasTag(SegmentsDownloadUtil::TAG_SPECIAL_SEGMENTS)) return false;
  auto segments = GetPolicySegments(policy);
  return !segments.empty() && AreAll(data->CheckNeedsUpdate(segments, accuracy, false));
}

void AppMainSubAppInstallUpdateChecker::NeedsUpdate(std::span<const std::string> segments, std::span<bool> answers,
                                                    CheckAccuracy) {
  auto data = _data.Lock();
  if (!data) return;
  for (size_t i = 0; i < segments.size(); ++i) {
    std::string key = SubAppManUtil::BuildSegmentIdentifier(segments[i]);
    // The files to download decide when there is server data, or when nothing is installed. This
    // path sets answers to true and never to false.
    if (_dataModel || !data->GetExists()) {
      Resources files = SubAppDataModelHelper::GetSegmentDownloadFiles(
          _dataModel, data, key, ZQV::Sys::GetInfo()->GetLanguage(), SegmentNameMatchMode::FullName);
      if (files.empty()) continue;
      answers[i] = true;
      std::string keys;
      for (const auto& file : files) keys += file->Key;
      SubAppMan::GetLogger()->Info("NeedsUpdate(" + data->GetAppId() + ", " + segments[i] + ") 需要更新的资源为：" +
                                   keys);
      continue;
    }
    // Without server data, an installed sub-app is measured against its own structure: the
    // recorded hash must match the one embedded there.
    auto structure = data->GetStructInfo();
    const auto& hashes = data->GetIntegrityFileHashes();
    auto recorded = hashes.find(key);
    std::string hash = recorded == hashes.end() ? std::string() : recorded->second;
    bool isKnown = !hash.empty() && hash != HASH_CODE_UNKNOWN;
    bool isInPackage = data->IsCurrentInPackage(key) || structure->IsEmbeddedResource(key);
    // A segment in the package whose hash is missing or "?" keeps its answer, as there is nothing
    // to compare. One outside the package is compared even then.
    if (isKnown || !isInPackage) answers[i] = !structure->CheckEmbeddedHashMatches(key, hash);
  }
}

RT_CLASS(AppMainSubAppInstallUpdateChecker, RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppInstallUpdateChecker));

}  // namespace App::Main
