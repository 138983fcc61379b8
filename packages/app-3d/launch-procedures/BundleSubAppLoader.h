#pragma once
#include "sub-apps/sub-app-system/launching/SubApp.h"

namespace App::Main {

// Makes the SubApp of an installed sub-app, by the settings, entries and launch options in its folder.
class BundleSubAppLoader : public rt::Object, public Kestrum::Nimbo::SubAppSys::ISubAppLoader {
  RT_OBJECT(BundleSubAppLoader)
  using SubApp = Kestrum::Nimbo::SubAppSys::SubApp;
  using SubAppLaunchMode = Kestrum::Nimbo::SubAppSys::SubAppLaunchMode;
  rt::Ref<SubApp> LoadApp(const std::string& appId, SubAppLaunchMode mode) override;
  // Makes a sub-app from the settings in its folder. Returns null when the folder has none that can be read, or
  // holds a mixture of two versions.
  static rt::Ref<SubApp> LoadSubApp(const std::string& appId, SubAppLaunchMode mode);
};

}  // namespace App::Main
