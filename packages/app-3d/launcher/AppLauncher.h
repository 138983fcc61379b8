#pragma once
#include "sub-apps/sub-app-system/launching/SubApp.h"

namespace App::Main {

// Launches a sub-app in step with the host: it is made once the host's load is over, and shown once the host has said
// start. The host and the analytics hear how far it is.
//
//   AppLauncher::LoadSubApp("hall", {}, [](const auto& subApp) { Greet(subApp->GetAppId()); });
class AppLauncher {
 public:
  using SubApp = ::Kestrum::Nimbo::SubAppSys::SubApp;
  // It was made, and has not started; or it has started.
  using Callback = rt::Action<const rt::Ref<SubApp>&>;

  static void LoadSubApp(const std::string& appId, Callback onLoaded = {}, Callback onStarted = {});
  // The host hears of a launch that fails. One that is cancelled only leaves a line in the log.
  static void LoadSubAppWithToken(const std::string& appId, rt::CancelToken token, Callback onLoaded = {});
  // Loads and starts the sub-app, and returns it. Returns null when there is no such sub-app.
  static rt::Task<rt::Ref<SubApp>> LoadSubAppAsync(std::string appId, Callback onLoaded = {}, Callback onStarted = {});
  static void ClearEverything();
};

}  // namespace App::Main
