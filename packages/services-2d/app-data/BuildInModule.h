#pragma once
#include "engine/core/Enum.h"
#include "engine/tasks/Task.h"
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"

namespace Kestrum::App {

enum class EModuleType : int32_t { BuildInModule, CacheModule, WorldBuildInModule };
RT_ENUM(EModuleType, BuildInModule, CacheModule, WorldBuildInModule)

// A sub-app that ships in the application package. It is served from there, or from a persistent copy over which
// updates are installed.
class IBuildInModule : public rt::Interface {
 public:
  RT_INTERFACE(IBuildInModule)
  using VersionInfo = rt::Ref<SubAppSys::SubAppVersionInfo>;

  virtual std::string GetSubappID() const = 0;
  virtual void SetSubappID(std::string value) = 0;
  // Returns its folder relative to both roots, such as "E2dApp/Main".
  virtual std::string GetFolderName() const = 0;
  virtual void SetFolderName(std::string value) = 0;
  virtual EModuleType GetModuleType() const = 0;
  virtual void SetModuleType(EModuleType value) = 0;
  // Whether the package's copy is in use, as it is at first.
  virtual bool GetUseStreamingAssetsPath() const = 0;
  virtual void SetUseStreamingAssetsPath(bool value) = 0;
  // Returns the folder of the copy in use.
  virtual std::string GetResourceRoot() const = 0;
  // Whether the check at launch may copy it out of the package.
  virtual bool GetIsLaunchCopy() const = 0;
  virtual void SetIsLaunchCopy(bool value) = 0;
  // Returns the record of the copy in use, or an empty built-in one when that has none.
  virtual VersionInfo GetVersion() = 0;

  // Uses the package's copy unless the persistent one is newer, and returns whether it does.
  virtual bool CheckUseSteam() = 0;
  // Whether the persistent copy can be used. One of the package's version can only with `isRevision`, and when the
  // revisions are the same too.
  virtual bool CheckPer2SteamVersion(bool isRevision) = 0;
  // Uses the persistent copy when `isCheck` finds it usable, or when `isCopy` has just made it.
  virtual rt::Task<> CheckCopyFromStreamingAssets(bool isCheck, bool isRevision, bool isCopy) = 0;
  // Copies it out, and gives whether the package's copy must stay in use: true after a failure, which is logged.
  virtual rt::Task<bool> CopyFromStreamingAssets() = 0;
  // Copies it over the persistent copy, which has no version record until all files are there.
  virtual rt::Task<> TryCopyFromStreamingAssetsFolderTask() = 0;
};

class BuildInModule : public rt::Object, public IBuildInModule {
  RT_OBJECT(BuildInModule)
  BuildInModule() = default;
  BuildInModule(std::string subappID, std::string folderName)
      : _subappID(std::move(subappID)), _folderName(std::move(folderName)) {}

  std::string GetSubappID() const override { return _subappID; }
  void SetSubappID(std::string value) override { _subappID = std::move(value); }
  std::string GetFolderName() const override { return _folderName; }
  void SetFolderName(std::string value) override { _folderName = std::move(value); }
  EModuleType GetModuleType() const override { return _moduleType; }
  void SetModuleType(EModuleType value) override { _moduleType = value; }
  bool GetUseStreamingAssetsPath() const override { return _useStreamingAssets; }
  void SetUseStreamingAssetsPath(bool value) override;
  std::string GetResourceRoot() const override;
  bool GetIsLaunchCopy() const override { return _isLaunchCopy; }
  void SetIsLaunchCopy(bool value) override { _isLaunchCopy = value; }
  VersionInfo GetVersion() override;

  bool CheckUseSteam() override;
  bool CheckPer2SteamVersion(bool isRevision) override;
  rt::Task<> CheckCopyFromStreamingAssets(bool isCheck, bool isRevision, bool isCopy) override;
  rt::Task<bool> CopyFromStreamingAssets() override;
  rt::Task<> TryCopyFromStreamingAssetsFolderTask() override;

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
