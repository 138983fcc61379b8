#include "services-2d/app-data/CacheModule.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/files/File.h"
#include "engine/files/FolderReplacement.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/tasks/Turn.h"
#include "engine/text/Version.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/internal/ModuleFiles.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/util/KSFileUtility.h"

namespace Kestrum::App {

RT_CLASS(CacheModule);

using rt::Path::Combine;
using SubAppSys::SubAppVersionInfo;
using Files = SubAppManageUtil;

namespace {

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<BuildInModule>(); }

// An update of some parts may have no version of its own.
bool IsOlder(const SubAppVersionInfo& update, const SubAppVersionInfo& current) {
  const auto its = rt::Version::TryParse(update.VersionCode), now = rt::Version::TryParse(current.VersionCode);
  return its && now && *its < *now && update.VersionCode != SubAppVersionInfo::EmptyVersion;
}

bool BringsAllOf(const SubAppVersionInfo& update, const SubAppVersionInfo& current) {
  auto isBrought = [&](const auto& part) { return !update.GetMD5(part.Key).empty(); };
  return !current.KeyHashs.empty() && std::ranges::all_of(current.KeyHashs, isBrought);
}

// Returns a record of its own, in which the update is laid over the current one.
Files::VersionInfo Overlay(const Files::VersionInfo& current, const Files::VersionInfo& update) {
  Files::VersionInfo merged = current ? current->Copy() : SubAppVersionInfo::CreateUnReadyVersionInfo();
  if (!update) return merged;
  auto take = [](std::string& field, const std::string& value, const char* none) {
    if (!value.empty() && value != none) field = value;
  };
  take(merged->VersionCode, update->VersionCode, SubAppVersionInfo::EmptyVersion);
  take(merged->Revision, update->Revision, "-1");
  take(merged->LowestMainVersion, update->LowestMainVersion, SubAppVersionInfo::EmptyVersion);
  merged->ForceValid = update->ForceValid;
  merged->IsBuildInModule = update->IsBuildInModule;
  for (const auto& part : update->KeyHashs) merged->SetMD5(part.Key, part.FileHash);
  return merged;
}

}  // namespace

std::string CacheModule::GetDstResourceRoot() const { return BuildInModulesCtrl::GetInstallRoot(SubappID); }

std::string CacheModule::GetTempResourceRoot() const {
  const std::string root = Files::GetSubAppCachePath();
  return FolderName.empty() ? root : rt::Path::CombineInside(root, FolderName);
}

CacheModule::VersionInfo CacheModule::ReadWaiting() const {
  VersionInfo waiting;
  // One that cannot be read now goes on waiting, and stands in nobody's way.
  rt::Guarded([&] { waiting = Files::TryReadData(GetTempResourceRoot()); });
  return waiting && waiting->IsDownloadDone != 0 ? waiting : nullptr;
}

bool CacheModule::IsOutdated(const VersionInfo& update) const {
  const std::string served = BuildInModulesCtrl::GetResourceRoot(SubappID);
  const VersionInfo current = Files::IsStreamingAssetPath(served) ? Files::TryReadData(served) : nullptr;
  return update && current && IsOlder(*update, *current);
}

CacheModule::VersionInfo CacheModule::GetMergeBundlesSubAppDat() const {
  const VersionInfo update = ReadWaiting();
  return Overlay(Files::TryReadData(BuildInModulesCtrl::GetResourceRoot(SubappID)),
                 IsOutdated(update) ? nullptr : update);
}

bool CacheModule::CheckCache2UpdateVersion() const {
  VersionInfo waiting = ReadWaiting();
  return waiting && !waiting->KeyHashs.empty();
}

rt::Task<> CacheModule::CheckCopyFromCacheAssetsAsync() {
  if (CheckCache2UpdateVersion()) co_await TryCopyFromCacheAssetsFolderTask();
}

rt::Task<> CacheModule::TryCopyFromCacheAssetsFolderTask() {
  co_await ModuleFiles::JoinOrStart(GetTempResourceRoot(), [this] { return MergeUnlessTaken(); });
}

rt::Task<> CacheModule::MergeUnlessTaken() {
  const auto turn = rt::Turn::TryTake(GetDstResourceRoot());
  if (!turn) co_return;
  if (IsOutdated(ReadWaiting())) co_return DeleteWaiting();
  co_await Merge();
}

rt::Task<> CacheModule::Merge() {
  return ModuleFiles::StartAlone(GetDstResourceRoot(), [this] { return MergeNow(); });
}

rt::Task<> CacheModule::MergeNow() {
  const VersionInfo update = ReadWaiting();
  if (!update) co_return;
  const std::string from = GetTempResourceRoot(), to = GetDstResourceRoot();
  const std::string served = BuildInModulesCtrl::GetResourceRoot(SubappID);
  const VersionInfo current = Files::TryReadData(served);
  rt::FolderReplacement next(to);
  auto fill = [&](const std::string& folder, bool isPackaged) {
    return ModuleFiles::ForEachFile(folder, isPackaged, [&next, folder, isPackaged](const std::string& file) {
      const std::string source = Combine(folder, file), target = Combine(next.GetPath(), file);
      if (rt::File::Exists(target) || rt::ScriptFiles::IsCode(file)) return;  // 2D games have no code
      if (isPackaged || !next.Link(source, file))
        Util::KSFileUtility::CopyOrMoveFile(source, target, true, false).GetResult();
    });
  };
  co_await fill(from, false);
  const bool isPackaged = Files::IsStreamingAssetPath(served);
  const bool needsOthers = !current || !BringsAllOf(*update, *current);
  if (needsOthers && Files::DirectoryExists(served, isPackaged)) co_await fill(served, isPackaged);

  const VersionInfo merged = Overlay(current, update);
  merged->IsBuildInModule = false;
  merged->IsDownloadDone = 1;
  Files::SaveData(next.GetPath(), merged);
  next.Commit();
  if (const auto module = BuildInModulesCtrl::GetBuildInModule(SubappID)) module->SetUseStreamingAssetsPath(false);
  auto& ids = CacheModulesCtrl::CacheModuleIDs;
  if (std::ranges::count(ids, SubappID) == 0) ids.push_back(SubappID);
  DeleteWaiting();
  Logger()->Info("CopyFromStreamingAssetsFolderTask: " + from + " to " + to);
}

void CacheModule::DeleteWaiting() const {
  // The record goes first: what is left of the folder is no update any more.
  rt::File::Delete(Combine(GetTempResourceRoot(), Files::FILE_NAME_VERSION));
  rt::Directory::Delete(GetTempResourceRoot());
}

}  // namespace Kestrum::App
