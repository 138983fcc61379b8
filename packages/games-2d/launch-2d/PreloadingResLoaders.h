#pragma once
#include "engine/assets/Catalog.h"
#include "services-2d/sub-app-launch/ISubAppServices.h"

namespace Kestrum::Framework::Launcher {

// Prepares a 2D game before its entry scene: its catalogs, its scripts and a new Lua environment, in which it then
// runs.
class BundlePreloadingResLoader : public rt::Object, public SubAppSys::ISubAppResPreloader {
  RT_OBJECT(BundlePreloadingResLoader)
  // Without a catalog nothing is loaded, and the launch goes on.
  rt::Task<> Preload(rt::Ref<SubAppSys::SubApp> subApp) override;
  rt::Task<> UnloadAll(rt::Ref<SubAppSys::SubApp> subApp) override;
};

// What a developer works on needs no preparation; all else is as above.
class DevModePreloadingResLoader : public BundlePreloadingResLoader {
  RT_OBJECT(DevModePreloadingResLoader)
  rt::Task<> Preload(rt::Ref<SubAppSys::SubApp> subApp) override;
  // The first time all catalogs go.
  rt::Task<> UnloadAll(rt::Ref<SubAppSys::SubApp> subApp) override;
  static void ClearEverything();

 private:
  rt::Ref<rt::Catalog> _resLocator;
};

}  // namespace Kestrum::Framework::Launcher
