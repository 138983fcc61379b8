#include "services-2d/sub-app-store/BundleSubAppManager.h"

#include "engine/core/Describe.h"
#include "engine/device/Application.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/text/Version.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/sub-app-store/data/BundleSubAppData.h"
#include "services-2d/sub-app-store/data/MissingArchives.h"
#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloader.h"

namespace Kestrum::App {

RT_CLASS(BundleSubAppManager, RT_BASES(SubAppSys::ISubAppManager));

using Files = SubAppManageUtil;

BundleSubAppManager::BundleSubAppManager()
    : _isTestMode(rt::Application::Get().isDebugBuild),
      _isNativeDebug(Info::IsDebug),
      _projectCode(AppConfig::GetApp()->GetString("project_name", "")),
      _resourceRoot(rt::Path::Combine(rt::AppFolders::GetPersistentData(), Files::SUB_APP_FOLDER_NAME)) {}

void BundleSubAppManager::SetIsTestMode(bool value) {
  if (rt::Application::Get().isDebugBuild) _isTestMode = value;
}

std::string BundleSubAppManager::GetSubAppResourceRoot(const std::string& id) {
  return BuildInModulesCtrl::GetResourceRoot(id);
}

void BundleSubAppManager::DeleteTemp(const std::string& id) {
  DeleteByPath(GetFolderOfId(Files::GetDownloadPath(), id));
}

void BundleSubAppManager::DeleteByPath(const std::string& path) {
  if (!rt::Directory::Exists(path)) return;
  // What an interruption leaves must neither pass for installed nor claim any archive.
  for (const char* name : {Files::FILE_NAME_VERSION, Files::FILE_NAME_ENTRIES}) {
    if (const std::string file = rt::Path::Combine(path, name); rt::File::Exists(file)) rt::File::Delete(file);
  }
  rt::Directory::Delete(path);
}

bool BundleSubAppManager::IsInstalledByPath(const std::string& path) {
  if (!Files::IsValid(path, false)) return false;
  // What a first installation has brought so far is no sub-app yet.
  const auto record = Files::TryReadData(path);
  return !record || record->IsDownloadDone != 0;
}

rt::Task<bool> BundleSubAppManager::NeedsUpdate(std::string id) {
  co_return IsInstalled(id) && BundleSubAppData::IsNeedUpdate(id, Files::TryReadData(GetSubAppResourceRoot(id)));
}

rt::Task<bool> BundleSubAppManager::NeedsUpdateByPath(std::string path) {
  if (!IsInstalledByPath(path)) co_return false;
  const std::string id = rt::Path::GetFileName(path.substr(0, path.find_last_not_of('/') + 1));
  co_return BundleSubAppData::IsNeedUpdate(id, Files::TryReadData(GetSubAppResourceRoot(id)));
}

bool BundleSubAppManager::CheckMD5(const std::string& id, bool isToast) {
  const auto record = ReadMergedRecord(id, GetSubAppResourceRoot(id));
  const std::string keys[] = {KeyResourceModel::kBase, Info::Lang};
  if (!record || std::ranges::any_of(keys, [&](const auto& key) { return record->GetMD5(key).empty(); })) return false;
  const auto offered = BundleSubAppData::GetSubAppData(id);
  if (offered && isToast && _isNativeDebug) {
    const auto archives = offered->GetDownloadFiles(Info::Lang, false);
    for (const std::string& key : keys) {
      if (std::ranges::none_of(archives, [&](const auto& archive) { return archive->Key == key; }))
        Modules::Native::NativeProtocol::ShowToast("后台" + key + "未上传,请及时上传");
    }
  }
  return FindMissingArchives(offered, record).empty();
}

bool BundleSubAppManager::CheckVersion(const std::string& id, bool /*isToast*/) {
  const auto record = GetSubAppVersionInfo(id);
  const auto offered = BundleSubAppData::GetSubAppData(id);
  if (!offered || offered->VersionCode.empty()) return true;
  const auto installed = record ? rt::Version::TryParse(record->VersionCode) : std::nullopt;
  return installed && *installed >= rt::Version::Parse(offered->VersionCode);
}

bool BundleSubAppManager::IsBuildInModule(const std::string& id) { return BuildInModulesCtrl::IsBuildInModule(id); }

bool BundleSubAppManager::IsForceValid(const std::string& id) {
  const auto record = GetSubAppVersionInfo(id);
  return record && record->IsForceValid();
}

Files::VersionInfo BundleSubAppManager::GetSubAppVersionInfo(const std::string& id) {
  const auto module = BuildInModulesCtrl::GetBuildInModule(id);
  if (!module || CacheModulesCtrl::IsCacheModule(id)) return ReadMergedRecord(id, GetSubAppResourceRoot(id));
  module->UpdateVersion();
  return module->GetVersion();
}

std::optional<std::string> BundleSubAppManager::LoadVersion(const std::string& id) {
  if (auto module = BuildInModulesCtrl::GetBuildInModule(id)) return module->GetVersion()->VersionCode;
  const std::string root = GetSubAppResourceRoot(id);
  return Files::TryReadData(root) ? Files::LoadVersion(root, false) : SubAppSys::SubAppVersionInfo::EmptyVersion;
}

int BundleSubAppManager::GetModuleSizeByte(const std::string& id) {
  return App::GetModuleSizeByte(id, GetSubAppResourceRoot(id));
}

rt::Ref<SubAppSys::ISubAppDownloadDetail> BundleSubAppManager::Download(const std::string& id) {
  auto downloader = rt::New<BundleSubAppDownloader>(id, GetSubAppResourceRoot(id));
  downloader->StartDownload().Forget();
  return downloader;
}

}  // namespace Kestrum::App
