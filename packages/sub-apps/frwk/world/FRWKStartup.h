#pragma once
#include "engine/scene/SceneObject.h"

namespace Ferrowick {

class FRWKCoroutine;
class FRWKTime;

// Starts the runtime, once per run of the app, and ends it.
class FRWKStartup {
 public:
  static void Run();
  // Restores the state before Run(), which may then be called again.
  static void ClearEverything();

  // The object that carries the root of the time tree, survives scene loads and is called "{FRWK Root}".
  static const rt::Ref<rt::SceneObject>& GetRootGO() { return _rootGO; }
  static const rt::Ref<FRWKTime>& GetRootTime() { return _rootTime; }
  static const rt::Ref<FRWKCoroutine>& GetRootCoroutine() { return _rootCoroutine; }

 private:
  static inline bool _startupComplete = false;
  static rt::Ref<rt::SceneObject> _rootGO;
  static rt::Ref<FRWKTime> _rootTime;
  static rt::Ref<FRWKCoroutine> _rootCoroutine;
};

// What the runtime was built for.
class FRWKMacro {
 public:
  static constexpr bool IsEditor = false;
  static constexpr bool IsAndroid = true;
  static constexpr bool IsIOS = false;
};

class FRWKCleaner {
 public:
  // Leaves nothing of the last game in the runtime's static state.
  static void ClearEverything();
};

}  // namespace Ferrowick
