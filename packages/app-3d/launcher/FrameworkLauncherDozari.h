#pragma once
#include "app-3d/launcher/FrameworkLauncher3D.h"

namespace App::Main {

// Runs a 3D game inside the host app. The load starts the app's services and goes on with the first launch by itself,
// which waits for the host's start message. The exit ends the game and all services.
class FrameworkLauncherDozari : public FrameworkLauncher3D {
  RT_OBJECT(FrameworkLauncherDozari)
  using FrameworkLauncher3D::FrameworkLauncher3D;
  rt::Task<> PreloadAsync() override;
  rt::Task<> LoadGameAsync(NativeMessage message, rt::CancelToken token) override;
  // A step that fails is logged, and the others run all the same: the next game must find nothing of this one.
  rt::Task<> ExitGameAsync(NativeMessage message) override;

 private:
  rt::Task<> _startup = rt::Task<>::Completed();
};

}  // namespace App::Main
