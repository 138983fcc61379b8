#pragma once
#include "services-2d/sub-app-launch/ISubAppServices.h"
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"

namespace Kestrum::App {

// The store of 2D sub-apps. Every answer comes from the disk, the registries of modules and the server's data as they
// are at the time of the call. An id that is no plain folder name throws; a damaged version record counts as none.
class BundleSubAppManager : public rt::Object, public SubAppSys::ISubAppManager {
  RT_OBJECT(BundleSubAppManager)
  BundleSubAppManager();

  std::string GetProjectCode() override { return _projectCode; }
  std::string GetResourceRoot() override { return _resourceRoot; }
  bool GetIsTestMode() override { return _isTestMode; }
  // Only a debug build takes the value.
  void SetIsTestMode(bool value) override;
  std::string GetSubAppResourceRoot(const std::string& id) override;

  void Delete(const std::string& id) override { DeleteByPath(GetSubAppResourceRoot(id)); }
  // Deletes what was downloaded and not unpacked.
  void DeleteTemp(const std::string& id) override;
  void DeleteByPath(const std::string& path) override;

  // A module that is served from the package does not count as installed.
  bool IsInstalled(const std::string& id) override { return IsInstalledByPath(GetSubAppResourceRoot(id)); }
  bool IsInstalledByPath(const std::string& path) override;
  // Both give false for what is not installed. The second takes the path's last name for an id, and reads that one's
  // record.
  rt::Task<bool> NeedsUpdate(std::string id) override;
  rt::Task<bool> NeedsUpdateByPath(std::string path) override;
  // Tells whether the main archive, the language's and all else that the server lists are there with its hashes.
  bool CheckMD5(const std::string& id, bool isToast) override;
  // Tells whether the version is at least the server's. That is true when the server has none.
  bool CheckVersion(const std::string& id, bool isToast) override;
  bool IsBuildInModule(const std::string& id) override;
  bool IsForceValid(const std::string& id) override;
  // Returns the record with a waiting update laid over it, or null when there is none.
  rt::Ref<SubAppSys::SubAppVersionInfo> GetSubAppVersionInfo(const std::string& id);
  std::optional<std::string> LoadVersion(const std::string& id) override;

  // Returns the number of bytes that are still to be downloaded.
  int GetModuleSizeByte(const std::string& id) override;
  // Starts to download them, and returns at once.
  rt::Ref<SubAppSys::ISubAppDownloadDetail> Download(const std::string& id) override;

 private:
  bool _isTestMode;
  const bool _isNativeDebug;
  const std::string _projectCode;
  const std::string _resourceRoot;
};

}  // namespace Kestrum::App
