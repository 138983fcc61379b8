#pragma once
#include "services-2d/sub-app-launch/ISubAppServices.h"

namespace Kestrum::Framework::Launcher {

using SubAppRef = rt::Ref<SubAppSys::SubApp>;
using SubAppSys::SubAppLaunchMode;

// Makes a sub-app of the folder that holds it: of its "entries.json", without which there is none, and of its
// "app.version.json". The asynchronous forms throw.
class BundleSubAppLoader : public rt::Object, public SubAppSys::ISubAppLoader {
  RT_OBJECT(BundleSubAppLoader)
  bool IsAsyncLoader() const override { return false; }
  // Looks in the folder of the built-in module of that id, or else in that of the installed sub-app.
  SubAppRef Load(const std::string& id, SubAppLaunchMode mode) override;
  SubAppRef LoadByPath(const std::string& id, const std::string& path, SubAppLaunchMode mode) override;
  rt::Task<SubAppRef> LoadAsync(std::string id, SubAppLaunchMode mode) override;
  rt::Task<SubAppRef> LoadAsyncByPath(std::string id, std::string path, SubAppLaunchMode mode) override;
};

// Makes the sub-app "__dev__" of the entries in a developer's working folder, and all others as above.
class DevModeSubAppLoader : public BundleSubAppLoader {
  RT_OBJECT(DevModeSubAppLoader)
  static inline bool noSceneSwitching = false;

  SubAppRef Load(const std::string& id, SubAppLaunchMode mode) override;
  // Here the path "__dev__" stands for the working folder. Also sets whether games come as bundles.
  SubAppRef LoadByPath(const std::string& id, const std::string& path, SubAppLaunchMode mode) override;
  rt::Task<SubAppRef> LoadAsync(std::string id, SubAppLaunchMode mode) override;
  rt::Task<SubAppRef> LoadAsyncByPath(std::string id, std::string path, SubAppLaunchMode mode) override;
};

}  // namespace Kestrum::Framework::Launcher
