#include "services-2d/app-data/CacheModule.h"

#include <filesystem>

#include "engine/core/Describe.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Path.h"
#include "engine/tasks/Turn.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/internal/ModuleFiles.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::App {

RT_CLASS(CacheModule);

using rt::Path::Combine;
using SubAppSys::SubAppVersionInfo;
using Files = SubAppManageUtil;

namespace {

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<BuildInModule>(); }

Files::VersionInfo Overlay(const std::string& baseRoot, const Files::VersionInfo& waiting) {
  Files::VersionInfo base = Files::TryReadData(baseRoot);
  if (!base) base = SubAppVersionInfo::CreateUnReadyVersionInfo();
  if (!waiting) return base;
  auto take = [](std::string& field, const std::string& value, const char* none) {
    if (!value.empty() && value != none) field = value;
  };
  take(base->VersionCode, waiting->VersionCode, "0.0.0");
  take(base->Revision, waiting->Revision, "-1");
  take(base->LowestMainVersion, waiting->LowestMainVersion, "0.0.0");
  base->ForceValid = waiting->ForceValid;
  base->IsBuildInModule = waiting->IsBuildInModule;
  for (const auto& part : waiting->KeyHashs) base->SetMD5(part.Key, part.FileHash);
  return base;
}

// Takes the parts that are about to be overwritten out of the folder's record.
void Disclaim(const std::string& root, const SubAppVersionInfo& waiting) {
  if (!Files::IsValidVersion(root, false)) return;
  auto record = ModuleFiles::UnlessDamaged([&] { return Files::LoadSubAppVersionInfo(root, false); });
  if (!record) return;
  for (const auto& part : waiting.KeyHashs)
    std::erase_if(record->KeyHashs, [&](const auto& own) { return own.Key == part.Key; });
  Files::SaveData(root, record);
}

// Puts the file at `to` as well: as a second name of the same bytes, where the file system allows that.
void Place(const std::string& from, const std::string& to) {
  rt::Directory::Create(rt::Path::GetDirectoryName(to));
  std::error_code error;
  if (std::filesystem::equivalent(from, to, error)) return;
  rt::FileReplacement next(to);
  std::filesystem::create_hard_link(from, next.GetPath(), error);
  if (error) rt::File::Copy(from, next.GetPath());
  next.Commit();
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

CacheModule::VersionInfo CacheModule::GetMergeBundlesSubAppDat() const {
  return Overlay(BuildInModulesCtrl::GetResourceRoot(SubappID), ReadWaiting());
}

bool CacheModule::CheckCache2UpdateVersion() const {
  VersionInfo waiting = ReadWaiting();
  return waiting && !waiting->KeyHashs.empty();
}

rt::Task<> CacheModule::CheckCopyFromCacheAssetsAsync() {
  if (CheckCache2UpdateVersion()) co_await TryCopyFromCacheAssetsFolderTask();
}

rt::Task<> CacheModule::TryCopyFromCacheAssetsFolderTask() {
  co_await ModuleFiles::JoinOrStart(GetTempResourceRoot(), [this] { return Merge(); });
}

rt::Task<> CacheModule::Merge() {
  const std::string from = GetTempResourceRoot(), to = GetDstResourceRoot();
  const auto turn = rt::Turn::TryTake(to);
  const VersionInfo waiting = turn ? ReadWaiting() : nullptr;
  if (!waiting) co_return;
  const auto module = BuildInModulesCtrl::GetBuildInModule(SubappID);
  if (module && module->GetUseStreamingAssetsPath() && !waiting->IsForceUpdate()) {
    // Some parts alone need the rest to lie under them.
    co_await module->CheckCopyFromStreamingAssets(true, false, true);
    if (module->GetUseStreamingAssetsPath())
      throw rt::IOException("The update waits, since its module cannot be copied out of the package: " + SubappID);
  }
  Disclaim(to, *waiting);
  co_await ModuleFiles::ForEachFile(from, false,
                                    [&](const std::string& file) { Place(Combine(from, file), Combine(to, file)); });

  const VersionInfo merged = Overlay(to, waiting);
  merged->IsBuildInModule = false;
  merged->IsDownloadDone = 1;
  Files::SaveData(to, merged);
  if (module) module->SetUseStreamingAssetsPath(false);
  // The record goes first: what is left of the folder is no update any more.
  rt::File::Delete(Combine(from, Files::FILE_NAME_VERSION));
  rt::Directory::Delete(from);
  Logger()->Info("CopyFromStreamingAssetsFolderTask: " + from + " to " + to);
}

}  // namespace Kestrum::App
