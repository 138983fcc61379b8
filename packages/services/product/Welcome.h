#pragma once
#include "engine/core/Enum.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::Product {

// Tells the host app when the child comes to the home page between games and leaves it, and when the overlay that the
// host draws there may be shown. Nothing is told before the game has started, and no overlay is shown elsewhere.
class Welcome {
 public:
  enum class InitializeState : int32_t { NotInitialized = 0, Initializing = 1, Initialized = 2 };
  RT_NESTED_ENUM(InitializeState, NotInitialized, Initializing, Initialized)

  // These end when it was told, or when a later call of the same kind or a leave came before.
  static rt::Task<> EnterSceneAsync();
  static rt::Task<> EnterAsync();
  // These four do nothing in the editor.
  static void EnterScene();
  static void Enter();
  static void Leave();
  static void LeaveScene();
  // Does nothing any more, except for saying so.
  static void Skip();

  static inline bool SceneEntered = false;
  static inline bool IsShown = false;  // the overlay
  static inline InitializeState InitState = InitializeState::NotInitialized;

  // Ends all waits; the host is told nothing.
  static void ClearEverything();

 private:
  static rt::Ref<rt::CancelSource> _overlayTokenSrc;
  static rt::Ref<rt::CancelSource> _sceneTokenSrc;
};

}  // namespace Kestrum::Nimbo::Product
