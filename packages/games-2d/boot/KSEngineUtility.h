#pragma once
#include "engine/tasks/Task.h"

namespace Kestrum::App {

// The short way from a booted framework to the module that the configuration names, without a host.
class KSEngineUtility {
 public:
  // Launches it, or what a developer works on where games do not come as bundles.
  static rt::Task<> CreatModule();
  // Loads its first scene. Nothing happens when it is not launched.
  static void OnEnterModuleScene();
  // Does both.
  static void LoadModule();
  // Makes what stays in all scenes of the 2D games, unless it is there.
  static void InstantiatePersistentManager();
};

}  // namespace Kestrum::App
