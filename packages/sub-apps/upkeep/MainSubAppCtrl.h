#pragma once
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace App::Main {

// Keeps the main sub-app up to date: a newer one is downloaded into a folder beside it while the app runs, and takes
// its place at the next start. Killed at any moment, that leaves the old one or the new one.
//
//   co_await MainSubAppCtrl::Initialize();    once, after the registry of sub-apps
//   MainSubAppCtrl::CheckUpdate();            when the server's data has come
class MainSubAppCtrl {
 public:
  static constexpr const char* FOLDER_NAME = "app-launch";
  static constexpr const char* UPDATE_FOLDER_NAME = "app-launch.new";
  // The main sub-app as it was, while an update is copied. Always complete.
  static constexpr const char* BACKUP_FOLDER_NAME = "app-launch.old";

  // An update has taken its place in this run.
  static inline bool Updated = false;

  static rt::Task<> Initialize();
  static void CheckUpdate() { CheckUpdateFromServer(false).Forget(); }
  // Whatever the versions are.
  static void ForceCheckUpdate() { CheckUpdateFromServer(true).Forget(); }
  static rt::Task<> CheckUpdateFromServer(bool force);
  static rt::Task<> TryCopyFromUpdateFolder();
  static std::string ResourceRootFromPersistantData(const std::string& folderName);
  static void ClearEverything();

 private:
  using FileHashes = ::Kestrum::Nimbo::SubAppSys::SubAppManUtil::FileHashes;

  static void Log(const std::string& text);
  static void DeleteAllFolders();
  static rt::Task<> RestoreBackup();
  // Returns the name of the first required file that the update folder lacks, or an empty string when it has them all.
  static std::string FindMissingFile(const FileHashes& update);
  static rt::Task<> CopyUpdate(FileHashes update);

  static inline rt::Ref<::ZQV::ILogger> _logger;
  static inline bool _isDownloading = false;
};

}  // namespace App::Main
