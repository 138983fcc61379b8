#pragma once
#include "app-3d/launcher/DozariLaunchProcedure.h"

namespace App::Main {

// For an app of its own, which fetches its sub-apps itself. It starts the same services as inside the host app, and
// then the first sub-app.
class BundleLaunchProcedure : public DozariLaunchProcedure {
  RT_OBJECT(BundleLaunchProcedure)
  // The sub-app that testers can enter. A build with another one sets it before start-up.
  static inline std::string TestSubAppId = "test";

  explicit BundleLaunchProcedure(std::string appId) : DozariLaunchProcedure(std::move(appId), {}, {}) {}
  void Launch() override;
  static void EnterTestSubApp();
};

}  // namespace App::Main
