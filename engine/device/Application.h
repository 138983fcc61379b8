#pragma once
#include <string>
#include <vector>

#include "engine/core/Enum.h"
#include "engine/core/Event.h"

namespace rt {

enum class Platform { Android, IPhone, Harmony, Desktop };
RT_ENUM(Platform, Android, IPhone, Harmony, Desktop)

// What is known of the running app, and the events of its life. The host raises these, tests do it in its place.
struct Application {
  static Application& Get();

  bool isPlaying = true;
  bool isEditor = false;
  bool isDebugBuild = false;
  bool hasIncrementalCollector = false;
  Platform platform = Platform::Android;
  std::string identifier = "com.vosset.kestrum";  // the package's name
  std::string version = "1.0.0";
  std::string engineVersion = "1.0";
  int qualityLevel = 2;
  std::vector<std::string> qualityNames = {"Low", "Medium", "High"};
  const std::string& GetQualityName() const;

  static Event<bool> onPause;  // true: goes to the background
  static Event<bool> onFocus;
  static Event<> onQuit;
  static Event<> onLowMemory;
  // The last moment to write what must outlive the app: raised when it goes to the background or quits, after all
  // others have heard of that. A phone ends an app in the background without telling it.
  static Event<> onSave;

  // Raise the event when the state changes.
  static void SetPaused(bool paused);
  static void SetFocused(bool focused);
  static bool IsPaused();
  static bool IsFocused();
  // Ends the app: raises onQuit once and saves the preferences. The host's loop then stops.
  static void Quit();
  static bool IsQuitting();
  // As after a fresh start: defaults, focused, running. Listeners stay.
  static void Reset();
};

// What was decided when the app was built. Much code lies behind the other answers, so tests can change them.
struct BuildConstants {
  static BuildConstants& Get();

  bool isAndroid = true;
  bool isDozari = true;  // runs embedded in the host app
  bool is3D = false;
  bool isStandalone = false;
  bool hasAssetDelivery = false;  // the store delivers content packs
};

}  // namespace rt
