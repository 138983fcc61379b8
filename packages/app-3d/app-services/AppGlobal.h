#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/core/StateReset.h"
#include "services/zqv/save/Save.h"

namespace App::Main {

// What all of the 3D app shares: its own save region, the services that it brings up beside its games, and a few things
// that games ask of it.
class AppGlobal {
 public:
  using RelationPaths = rt::OrderedMap<std::string, std::string>;

  // Both run once, until ClearEverything(): the first early in the start-up, the second when most services are there.
  static void Initialize();
  static void Startup();
  static void ClearEverything();

  // Holds the app's saved data. It is null while the app is not initialised.
  static inline rt::Ref<ZQV::Save::IRegion> DataSave;
  static bool GetEnableRuntimeInspector();
  static void SetEnableRuntimeInspector(bool value);

  // Whether the running sub-app is the one that the app was started for.
  static bool IsRootSubApp();
  // A sub-app may know better what a device can do: "perf-whitelist.json" in its folder names models. Throws for a
  // broken one.
  static void TryEvaluatePerf(const std::string& subAppId);
  // Launches a sub-app from a data folder of its own.
  static void LaunchSubApp(const std::string& appId, const std::string& customPath, RelationPaths relationPaths = {});
  // The user's. "" when the host has none to give; it is asked once.
  static std::string GetOpenID();

 private:
  static void Forget();
  static void CheckLastVersion();
  static void TryRecordBaseInfo();

  static inline bool _started = false;
  static inline bool _initialized = false;
  static inline std::optional<std::string> m_OpenID;
  static const rt::StateReset _reset;
};

}  // namespace App::Main
