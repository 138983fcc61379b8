#pragma once
#include "engine/core/Enum.h"
#include "engine/tasks/Task.h"
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"

namespace Kestrum::App {

enum class EModuleType : int32_t { BuildInModule, CacheModule, WorldBuildInModule };
RT_ENUM(EModuleType, BuildInModule, CacheModule, WorldBuildInModule)

// A sub-app that ships in the application package. It is served from there, or from a persistent copy over which
// updates are installed.
class BuildInModule : public rt::Object {
  RT_OBJECT(BuildInModule)
  using VersionInfo = rt::Ref<SubAppSys::SubAppVersionInfo>;

  BuildInModule() = default;
  BuildInModule(std::string subappID, std::string folderName)
      : _subappID(std::move(subappID)), _folderName(std::move(folderName)) {}

  const std::string& GetSubappID() const { return _subappID; }
  void SetSubappID(std::string value) { _subappID = std::move(value); }
  // Returns its folder relative to both roots, such as "E2dApp/Main".
  const std::string& GetFolderName() const { return _folderName; }
  void SetFolderName(std::string value) { _folderName = std::move(value); }
  EModuleType GetModuleType() const { return _moduleType; }
  void SetModuleType(EModuleType value) { _moduleType = value; }
  // Whether the package's copy is in use, as it is at first.
  bool GetUseStreamingAssetsPath() const { return _useStreamingAssets; }
  void SetUseStreamingAssetsPath(bool value);
  // Returns the folder of the copy in use.
  std::string GetResourceRoot() const;
  // Whether the check at launch may copy it out of the package.
  bool GetIsLaunchCopy() const { return _isLaunchCopy; }
  void SetIsLaunchCopy(bool value) { _isLaunchCopy = value; }
  // Returns the record of the copy in use, or an empty built-in one when that has none.
  VersionInfo GetVersion();

  // Uses the package's copy unless the persistent one is newer, and returns whether it does.
  bool CheckUseSteam();
  // Whether the persistent copy can be used. One of the package's version can only with `isRevision`, and when the
  // revisions are the same too.
  bool CheckPer2SteamVersion(bool isRevision);
  // Uses the persistent copy when `isCheck` finds it usable, or when `isCopy` has just made it.
  rt::Task<> CheckCopyFromStreamingAssets(bool isCheck, bool isRevision, bool isCopy);
  // Copies it out, and gives whether the package's copy must stay in use: true after a failure, which is logged.
  rt::Task<bool> CopyFromStreamingAssets();
  // Copies it over the persistent copy, which has no version record until all files are there.
  rt::Task<> TryCopyFromStreamingAssetsFolderTask();

  virtual std::string ResourceRootFromStreamingAssets() const;
  // An empty name stands for its own folder.
  virtual std::string ResourceRootFromPersistantData(const std::string& folderName = "") const;
  std::string GetPersistantRoot() const { return ResourceRootFromPersistantData(); }
  std::string GetUpdateFolderName() const { return _folderName + ".new"; }
  std::string GetBackupFolderName() const { return _folderName + ".old"; }
  // Returns the path of the record in use, and whether it lies in the package.
  std::pair<std::string, bool> GetVersionFilePath() const;
  // Reads the record of the persistent copy anew.
  void UpdateVersion();

 private:
  static bool CompareVersions(const VersionInfo& persistent, const VersionInfo& packaged, bool isRevision);
  bool CheckLanguageFiles() const;

  EModuleType _moduleType = EModuleType::BuildInModule;
  std::string _subappID;
  std::string _folderName;
  bool _useStreamingAssets = true;
  bool _isLaunchCopy = false;
  VersionInfo m_version;
};

using IBuildInModule = BuildInModule;

// A built-in module of a world game, whose two roots may be replaced.
class WorldBuildInModule : public BuildInModule {
  RT_OBJECT(WorldBuildInModule)
  WorldBuildInModule() { SetModuleType(EModuleType::WorldBuildInModule); }
  std::string ResourceRootFromStreamingAssets() const override;
  std::string ResourceRootFromPersistantData(const std::string& folderName = "") const override;

  std::string ResourceRootersistantDataReplace;
  std::string ResourceRootStreamingAssetsReplace;
};

}  // namespace Kestrum::App
