#pragma once
#include "engine/core/Type.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace Kestrum::App {

// The start and the end of the 2D framework, by whose names the launcher finds them. All static state is afterwards as
// it was before the game; only the catalogs of the default modules stay.
class LaunchGame2D {
 public:
  RT_RECORD(LaunchGame2D)
  static rt::Task<> OnStartSystemAsync();
  // Unloads the game, while its scene is there.
  static rt::Task<> OnPreExitGameAsync();
  static rt::Task<> OnExitGameAsync();
  static void ClearEverything();

  // Unloads the game, ends its scripts, and releases what it has loaded; the framework stays. `next` is cancelled when
  // another game begins meanwhile, whose things are left alone.
  static rt::Task<> EndGameAsync(rt::CancelToken next = {});

 private:
  static rt::Task<> CleanUpAsync();
  // Forgets the catalogs of all but the default modules.
  static void ResetCatalogKit();
  static std::string GenerateUserId();
};

}  // namespace Kestrum::App
