#pragma once
#include <string>
#include <vector>

#include "engine/core/Object.h"

namespace rt {
class LuaEnvironment;
class SceneObject;
}  // namespace rt
namespace GameEngine::Framework::Scripts {
class ErrorLogger;
}
namespace Kestrum::Framework::Launcher {
class BasicLaunchProcedure;
}
namespace Kestrum::Log {
class LogImpl;
}

namespace Kestrum::Framework::App {

// What higher packages set and lower ones read. SubAppInfo, LuaManager, SubManager and SceneInit derive from these, in
// this order, and so have the members as their own.
struct RunningModule {
  static inline std::string CurrentModuleKey;  // the id of the module that runs, empty for none
};
struct RunningLua {
  static inline rt::Ref<rt::LuaEnvironment> LuaEnvInstance;  // the scripts of the running game, if it has any
};
struct LaunchedGame {
  static inline std::string titleAudioPath;  // the file that says the game's title, if it has one
  static inline bool hasStart = false;       // the game began with the scene that introduces it
};
struct ShownBanner {
  static inline bool hasAd = false;  // the host shows a banner over the top of the screen
};

// What all of the 2D framework shares. The boot fills it in, and the exit of a game clears it. Main thread only.
class Global {
 public:
  // The volumes that the host has set for its games, 1 for full.
  struct AudioSettings {
    RT_RECORD(AudioSettings)
    float bgVolume = 1;
    float soundEffectVolume = 1;
  };

  static rt::Ref<::Kestrum::Log::LogImpl> Log;
  static inline rt::Ref<::Kestrum::Framework::Launcher::BasicLaunchProcedure> LaunchProcedure;
  static inline bool isBundle = false;          // games come as bundles, not as the folders of a developer
  static inline bool isInitialization = false;  // the framework was launched and has not ended since
  // Whoever wants a crash log makes its writer and puts it here. Game statuses are then written there too.
  static inline rt::Ref<::GameEngine::Framework::Scripts::ErrorLogger> ErrorLogger;
  static AudioSettings AudioConfig;
  static inline bool IsSpaceManagementEnabled = false;  // unused modules may be deleted to make room
  static inline bool IsRunSubRecommend = false;         // a recommended game has run
  static inline rt::Ref<rt::SceneObject> PersistentManagers;

  // Puts everything back except the volumes and the crash log, and destroys the persistent managers.
  static void ClearEverything();
};

}  // namespace Kestrum::Framework::App
