#pragma once
#include "engine/scene/SceneObject.h"
#include "foundation/union/NativeMessage.h"

namespace Kestrum::Nimbo::Product {

// Opens the link over which the host app calls back, and answers what it asks of every game.
class ProductGlobal {
 public:
  // Survives scene loads; there from Initialize to ClearEverything.
  static inline rt::Ref<rt::SceneObject> RootSceneObject;

  static void Initialize();
  // Its handlers are weak ones: whoever drops those of a game calls this to have them back.
  static void AnswerHost();
  static void ClearEverything();

 private:
  // The host's pause screen was left: with "exit" the game goes on without any sound.
  static void OnGamePauseExit(const Zaziv::NativeMessage& message);
  static void OnWillPauseGame(const Zaziv::NativeMessage& message);
};

}  // namespace Kestrum::Nimbo::Product
