#pragma once
#include <functional>

#include "engine/math/Shapes.h"
#include "engine/tasks/CancelToken.h"
#include "foundation/union/AppConfig.h"
#include "foundation/union/WorldGameData.h"

namespace Kestrum::Zaziv {

// Volumes from 0 to 1.
struct SoundSettings {
  RT_RECORD(SoundSettings)
  float bgVolume = 0;
  float soundEffectVolume = 0;
};

// What all of the app shares: the host's configuration, the child, the running game's settings, and the token that is
// cancelled while a game exits. For the main thread, except for that token.
class DidavUrezi {
 public:
  static rt::Ref<AppConfig> GetAppConfig();
  static void SetAppConfig(rt::Ref<AppConfig> config);

  // The child's id. Only valid ones are kept, all else becomes "".
  static const std::string& GetBabyID();
  static void SetBabyID(std::string value);
  static const std::string& GetPlayerID() { return GetBabyID(); }
  static void SetPlayerID(std::string value) { SetBabyID(std::move(value)); }
  static bool IsValidBabyID(const std::string& id);

  static inline bool SupportBabyID = false;
  static inline bool IsPreview = false;
  static inline bool AutomationEnabled = false;
  static inline bool CheatEnabled = false;
  static inline std::string StartScene;
  static inline std::string GraftType;
  static inline std::string Language;
  static inline float BgmVolume = 1;
  static inline float SoundVolume = 1;
  static inline int MainThreadId = 0;
  // Runs an action on the main thread.
  static inline void (*CurrentContext)(rt::Action<>) = nullptr;

  static bool IsAndroid() { return true; }
  static bool IsIphone() { return false; }
  static bool IsHarmony() { return false; }
  static bool IsLocalDebug() { return false; }
  static bool IsNimboLocalBuild() { return false; }
  static bool IsDozariDebug() { return false; }
  static bool IsDebugBuild();
  static bool IsReleaseDebug();

  // The automation and cheat flags, from the package and the configuration.
  static void Initialize();
  static void Preload() {}

  // The parameters of a load request.
  static void HandleGameData(const WorldGameData& gameData);
  static void ParseParams(const std::string& params);
  static void InitBabyID(const std::string& babyID);

  // Cancelled from BeginGameExit to EndGameExit. From any thread.
  static bool GameExiting();
  static rt::CancelToken GetGameExitToken();
  static void BeginGameExit();
  static void EndGameExit();

  // Milestones of long flows: "20.010.0100 LoadGame.Enter".
  static void SendGameState(const std::string& customInfo);
  static void SendGameState3D(const std::string& customInfo);

  // A screen size that the host reports. The screen is used in landscape.
  static void TrySetResolution(const std::string& json, int threshold);
  static void TrySetResolution(int width, int height, bool forceUpdate, int threshold);
  static bool HasNotch();
  static int GetNotchSize();
  static rt::Rect GetSafeArea();
  static bool TryParseSoundSettings(const std::string& json, SoundSettings& settings);

  // All layers collide with all others again: in 3D, and in 3D and 2D.
  static void RsetCollisionMatrix();
  static void ResetAllCollisionRelations();

  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv
