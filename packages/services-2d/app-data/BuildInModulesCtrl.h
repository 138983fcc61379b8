#pragma once
#include "services-2d/app-data/BuildInModule.h"

namespace Kestrum::App {

// The built-in modules of the running app by their ids, in the order of their adding; and where all modules lie.
class BuildInModulesCtrl {
 public:
  // Registers these modules and those that the configuration lists, and lets each decide which of its copies it uses.
  // Only the first call since ClearEverything does anything.
  static rt::Task<> Initialize(std::vector<std::string> buildInModuleIds = {"Main", "Framework", "Common"});
  // The modules stay until the next Initialize.
  static void ClearEverything();

  // Checks one module after the other, and copies those out that are marked for it. The first error ends it.
  static rt::Task<> CheckCopyFromStreamingAssets(bool isCheck, bool isRevision);

  static rt::Ref<IBuildInModule> GetBuildInModule(const std::string& subAppId);
  static bool TryGetBuildInModule(const std::string& supAppId, rt::Ref<IBuildInModule>& module);
  // Whether there is such a module and no update has been installed over it.
  static bool IsBuildInModule(const std::string& supAppId);

  // Returns the folder from which any sub-app or module is served, built in or not. An id without a built-in module
  // that is no plain folder name throws here and below.
  static std::string GetResourceRoot(const std::string& subAppId);
  // Returns its folder on the disk, into which updates are merged.
  static std::string GetInstallRoot(const std::string& subAppId);

  // The first module of an id stays.
  static void AddBuildInModule(rt::Ref<IBuildInModule> buildInModule);
  static void RemoveBuildInModule(rt::Ref<IBuildInModule> buildInModule);
  static void ReMoveBuildInModuleByType(EModuleType eModuleType);
};

}  // namespace Kestrum::App
