#pragma once
#include "sub-apps/sub-app-system/launching/LaunchServices.h"

namespace App::Main {

// Makes a sub-app's assets known by their addresses before its code runs, and releases them when it goes.
class BundlePreloadingResLoader : public rt::Object, public Kestrum::Nimbo::SubAppSys::ISubAppResPreloader {
  RT_OBJECT(BundlePreloadingResLoader)
  using SubApp = rt::Ref<Kestrum::Nimbo::SubAppSys::SubApp>;
  rt::Task<> Preload(SubApp subApp) override { return TryPreload(std::move(subApp)); }
  // Errors are only logged.
  rt::Task<> UnloadAll(SubApp subApp) override;

  static rt::Task<> TryPreload(SubApp subApp);
  // Loads the catalog of the device's language and, where one is needed, the catalog of the fallback language.
  static rt::Task<> TryLoadLanguageCatalogs(SubApp subApp);
  static rt::Task<> TryUnloadAll(SubApp subApp);
};

}  // namespace App::Main
