#pragma once
#include "foundation/union/WorldGameData.h"
#include "foundation/union/launcher/IFrameworkLauncher.h"

namespace App::Launcher {

// The door to the 3D app. The frame launcher finds it by its name when the host loads a 3D game.
class LauncherEntrance {
 public:
  RT_RECORD(LauncherEntrance)
  // Settles which game really runs and where it lies. FormatException for a redirection that is no JSON.
  static rt::Ref<::Kestrum::Zaziv::Launcher::IFrameworkLauncher> GetLauncher(
      std::optional<::Kestrum::Zaziv::WorldGameData> parameters);
};

}  // namespace App::Launcher
