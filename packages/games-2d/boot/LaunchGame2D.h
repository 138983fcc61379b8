#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "engine/tween/Tween.h"
#include "services-2d/log/DefaultLogFactory.h"

namespace Kestrum::App {

// Starts up the 2D framework for one game.
class LaunchGame2DWarp : public rt::Object {
  RT_OBJECT(LaunchGame2DWarp)
  static inline bool IsLaunchDone = false;  // the launch has begun in this run

  LaunchGame2DWarp();
  // Prepares the engine and the host's link, and has the product launch the framework. Ends when that is launched.
  rt::Task<> PreLaunch(std::string);
  // Launches the framework, once in a run.
  void Launch();
  static void ClearEverything();

 private:
  void SetEngineConfigs();
  void InitializeLogging();
  void InitializeCrashReport();
  static void OnCrashReportMessageReceived(int type, const std::string& message);
  void InitializeTweens();
  rt::Task<> LaunchGameAsync();
  void SetReadConfigs();

  const rt::Ref<Log::ILog> _log;
};

// The start and the end of the 2D framework, by whose names the launcher finds them. All static state is afterwards as
// it was before the game; only the catalogs of the default modules stay.
class LaunchGame2D {
 public:
  RT_RECORD(LaunchGame2D)
  static rt::Task<> OnStartSystemAsync() { return rt::New<LaunchGame2DWarp>()->PreLaunch(""); }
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

// Enters the start-up of the 2D services.
class BootstrapStarter {
 public:
  static void Execute();
  static void ClearEverything();
};

// Old scenes have these two. They do nothing.
class InitializationLoader : public rt::Behaviour {
  RT_OBJECT(InitializationLoader)
  rt::Ease defaultEaseType = rt::Ease::Linear;
};
class EditorColdStartup : public InitializationLoader {
  RT_OBJECT(EditorColdStartup)
};

}  // namespace Kestrum::App
