#include "sub-apps/upkeep/MainSubAppCtrl.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Version.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/downloads/modules/SubAppMainPartDownloader.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::ZQV::FiDi;

namespace {

// A backup that is being made, or deleted.
constexpr const char* partialBackup = "app-launch.old.tmp";

SubAppMan::Data GetMainData() { return SubAppMan::GetData(AppCfg3D::Default->GetAppId(), true); }

// The file that tells the version comes last. Fails with the first file that cannot be copied.
void CopyFolder(const std::string& from, const std::string& to, const char* leftOut = "") {
  std::vector<std::string> files = rt::Directory::GetFiles(from, "*", rt::Directory::Search::AllBelow);
  std::ranges::partition(
      files, [](const std::string& file) { return rt::Path::GetFileName(file) != SubAppVersionInfo::FILE_NAME; });
  rt::Directory::Create(to);
  for (const std::string& file : files) {
    if (rt::Path::GetFileName(file) == leftOut) continue;
    std::string target = rt::Path::Combine(to, file.substr(from.size() + 1));
    rt::Directory::Create(rt::Path::GetDirectoryName(target));
    rt::File::Copy(file, target, true);
  }
  // What is done next counts on the copy.
  rt::Directory::Flush(to);
}

void ReplaceFolder(const std::string& folder, const std::string& by) {
  rt::Directory::Delete(folder);
  rt::Directory::Move(by, folder);
}

}  // namespace

// Downloads what is new of the main sub-app into a folder beside it, and records there what it is. The running one
// stays as it is.
class MainSubAppUpgrader : public SubAppMainPartDownloader {
  RT_OBJECT(MainSubAppUpgrader)
  MainSubAppUpgrader(const Data& data, rt::Ref<SubAppModel> model, std::string targetDirectory)
      : SubAppMainPartDownloader(data->GetAppId(), false, "") {
    _managementData = data;
    _subAppModel = std::move(model);
    _targetDir = std::move(targetDirectory);
  }

 protected:
  // There is nothing to replace.
  rt::Task<> UnpackAll(std::vector<OpenedArchive> archives, Resources files, Progress progress,
                       rt::CancelToken token) override {
    return SubAppFilesDownloadModuleCommon::UnpackAll(std::move(archives), std::move(files), progress, token);
  }
  rt::Task<> RemoveIntegrityFiles(rt::CancelToken token) override {
    co_await WaitForOthers(token);
    // An update that waits there would mix with this one.
    _integrityHashes.clear();
    rt::File::Delete(rt::Path::Combine(_targetDir, SubAppManUtil::HASH_FILE));
    rt::Directory::Delete(_targetDir);
  }
  rt::Task<> WriteIntegrityFiles(rt::CancelToken) override {
    SaveStructFile(_targetDir);
    SubAppManUtil::SaveIntegrityHashData(_integrityHashes, _targetDir);
    rt::File::Delete(rt::Path::Combine(_targetDir, SubAppDataHelper::CACHE_FILE_NAME));
    co_return;
  }
  void RemoveIntegrityForKey(const KeyFilePair&) override {}
  void SaveIntegrityForKey(const KeyFilePair& file) override { _integrityHashes[file.key] = file.hash; }

 private:
  SubAppManUtil::FileHashes _integrityHashes;
};
RT_CLASS(MainSubAppUpgrader, RT_BASES(SubAppMainPartDownloader));

std::string MainSubAppCtrl::ResourceRootFromPersistantData(const std::string& folderName) {
  return rt::Path::Combine(SubAppMan::GetRootDataFolder(), folderName);
}

void MainSubAppCtrl::Log(const std::string& text) {
  if (!_logger) _logger = ::ZQV::Log::GetLogger("MainSubAppCtrl");
  _logger->Info(text);
}

void MainSubAppCtrl::ClearEverything() {
  Updated = false;
  _isDownloading = false;
  SubAppDataService::LatestData = nullptr;
  _logger = nullptr;
}

rt::Task<> MainSubAppCtrl::Initialize() {
  if (::Kestrum::Zaziv::DidavUrezi::CheatEnabled)
    if (auto group = ::ZQV::Cheat::GetGroup(::ZQV::Cheat::GROUP_NIMBO))
      group->AddCheat(::ZQV::Cheat::Entry::Button("清理主包", &MainSubAppCtrl::DeleteAllFolders));
  if (AppCfg3D::IsDozari()) {
    rt::LogWarning("[3D] 融合模式不支持主体子包自动更新");
    co_return;
  }
  if (AppCfg3D::Default->IsMain()) co_await TryCopyFromUpdateFolder();
}

void MainSubAppCtrl::DeleteAllFolders() {
  for (const char* name : {FOLDER_NAME, UPDATE_FOLDER_NAME, BACKUP_FOLDER_NAME})
    FiDi::DeleteDirectory(ResourceRootFromPersistantData(name));
  ::ZQV::Log::Info("主体子包清理完毕！建议重启app！");
}

rt::Task<> MainSubAppCtrl::CheckUpdateFromServer(bool force) {
  // Nobody would ever apply it.
  if (AppCfg3D::IsDozari()) co_return;
  Log("开始检测主体子包更新");
  auto latest = SubAppDataService::LatestData;
  if (!latest) {
    Log("默认子包最新数据不存在，放弃更新");
    co_return;
  }
  std::string current = SubAppMan::GetDefaultSubAppData()->GetVersionInfo()->GetVersion();
  if (rt::Version::Parse(latest->VersionCode) <= rt::Version::Parse(current)) {
    Log(force ? "忽略版本号强制更新"
              : rt::Format("目标版本{0}不大于当前版本{1}，放弃更新。", latest->VersionCode, current));
    if (!force) co_return;
  }
  if (!::ZQV::Sys::GetInfo()->HasFreeDiskSpace()) {
    Log("设备空间不足，放弃更新");
    co_return;
  }
  auto upgrader =
      rt::New<MainSubAppUpgrader>(GetMainData(), latest, ResourceRootFromPersistantData(UPDATE_FOLDER_NAME));
  // Two at a time would take each other's archives.
  if (std::exchange(_isDownloading, true)) co_return;
  rt::Task<> download = upgrader->StartDownload({}, {});
  co_await download.End();
  _isDownloading = false;
  if (download.GetStatus() == rt::TaskStatus::Faulted)
    ::ZQV::Log::Error(::ZQV::LoggedError{download.GetError()});
  else if (download.GetStatus() == rt::TaskStatus::Done)
    Log(upgrader->GetFileDownloaded() < 1 ? "主体子包更新失败：没有下载任何文件" : "主体子包更新成功!");
}

// The last start did not get to the end of its update: all is as it was before, and the update can be tried again.
rt::Task<> MainSubAppCtrl::RestoreBackup() {
  std::string live = ResourceRootFromPersistantData(FOLDER_NAME);
  std::string backup = ResourceRootFromPersistantData(BACKUP_FOLDER_NAME);
  FiDi::DeleteDirectory(ResourceRootFromPersistantData(partialBackup));
  if (!rt::Directory::Exists(backup)) co_return;
  co_await rt::RunOnWorker([=] { ReplaceFolder(live, backup); });
  GetMainData()->RefreshInfo();
  // The package may have brought a newer one meanwhile.
  SubAppMan::CreatePartialSubApp(AppCfg3D::Default->GetAppId());
}

std::string MainSubAppCtrl::FindMissingFile(const FileHashes& update) {
  std::vector<std::string> names;
  if (update.contains("code"))
    names = {"app.settings.json", "app.struct.json", SubAppVersionInfo::FILE_NAME, "hotfix.dll.bytes"};
  if (update.contains("default")) names.push_back("catalog.json");
  std::string folder = ResourceRootFromPersistantData(UPDATE_FOLDER_NAME);
  for (const std::string& name : names)
    if (!FiDi::FileExists(rt::Path::Combine(folder, name))) return name;
  return "";
}

rt::Task<> MainSubAppCtrl::TryCopyFromUpdateFolder() {
  co_await RestoreBackup();
  if (!::ZQV::Sys::GetInfo()->HasFreeDiskSpace()) {
    ::ZQV::Log::Error("disk is almost full");
    co_return;
  }
  std::string live = ResourceRootFromPersistantData(FOLDER_NAME);
  std::string folder = ResourceRootFromPersistantData(UPDATE_FOLDER_NAME);
  if (!rt::Directory::Exists(folder)) {
    Log("线上更新包不存在，忽略。");
    co_return;
  }
  FileHashes update = SubAppManUtil::ReadIntegrityHashData(folder).value_or(FileHashes());
  std::string missing = FindMissingFile(update);
  if (update.empty()) {
    Log("没有更新到任何数据，忽略");
  } else if (!missing.empty()) {
    Log("线上更新的包体内容不完整,缺少" + missing + "，忽略。");
  } else if (!SubAppManUtil::LoadVersion(folder)->GreaterThan(SubAppManUtil::LoadVersion(live), true)) {
    ::ZQV::Log::Error("线上更新的包体版本低于(或等于)当前版本！");
  } else {
    rt::Task<> copy = CopyUpdate(update);
    co_await copy.End();
    if (copy.GetError()) {
      rt::LogException(copy.GetError());
      co_await RestoreBackup();
      // The update stays for another try, unless the fault is its own.
      if (!rt::IsError<rt::InvalidDataException>(copy.GetError())) co_return;
    } else {
      ::ZQV::Log::Info("主体子包线上更新完毕");
      Updated = true;
    }
  }
  FiDi::TryDeleteDirectory(folder);
}

rt::Task<> MainSubAppCtrl::CopyUpdate(FileHashes update) {
  std::string live = ResourceRootFromPersistantData(FOLDER_NAME);
  std::string folder = ResourceRootFromPersistantData(UPDATE_FOLDER_NAME);
  std::string backup = ResourceRootFromPersistantData(BACKUP_FOLDER_NAME);
  std::string partial = ResourceRootFromPersistantData(partialBackup);
  co_await rt::RunOnWorker([=] {
    rt::Directory::Create(live);
    CopyFolder(live, partial);
    rt::Directory::Move(partial, backup);
    CopyFolder(folder, live, SubAppManUtil::HASH_FILE);
  });
  // As a normal one it would lack the files that stay in the package.
  if (auto structure = SubAppManUtil::ReadStructureInfo(live)) {
    structure->MakePartial();
    SubAppManUtil::SaveStructureInfo(structure, live);
  }
  SubAppMan::Data data = GetMainData();
  data->RefreshInfo();
  if (!data->GetExists() || SubAppManUtil::LoadVersion(folder)->GreaterThan(data->GetVersionInfo(), true))
    throw rt::InvalidDataException("更新后的主体子包不可用");
  for (const auto& [key, hash] : update) data->GetIntegrityFileHashes()[key] = hash;
  data->SaveFileHashes();
  SubAppMan::CreatePartialSubApp(data->GetAppId());
  // From here on the update holds.
  rt::Directory::Move(backup, partial);
  FiDi::TryDeleteDirectory(partial);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &MainSubAppCtrl::ClearEverything);

}  // namespace App::Main
