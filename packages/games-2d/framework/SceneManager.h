#pragma once
#include "engine/core/ThreadSafeEvent.h"

namespace Kestrum::Framework::App {

// Tells the 2D framework of the changes between a game's scenes. The games' scripts announce them:
//
//   SceneManager::onExitTransitionStart.Add({rt::WeakRef(this), &Module::OnExitTransitionStart});
class SceneManager {
 public:
  RT_RECORD(SceneManager)
  // Subscribers stay until they unsubscribe.
  static inline rt::ThreadSafeEvent<> onEnterTransitionFinish;
  static inline rt::ThreadSafeEvent<> onExitTransitionStart;
  static void OnEnterTransitionFinish() { onEnterTransitionFinish.Raise(); }
  static void OnExitTransitionStart() { onExitTransitionStart.Raise(); }

  // On for as long as nothing moves on the screen: loading may then take all the time that it wants.
  static void EnableLoadingSettings(bool isEnable);
};

}  // namespace Kestrum::Framework::App
