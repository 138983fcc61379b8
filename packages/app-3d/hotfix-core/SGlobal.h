#pragma once
#include "sub-apps/frwk/world/UndeadScene.h"

namespace Ferrowick {

// Where a game's code finds its scenes.
class SGlobal {
 public:
  static rt::Ref<SScene> GetCurrentScene();
  // The running game's scene that outlives scene switches, made when it is first asked for. None, and an error in the
  // log, once the game's end has begun.
  static rt::Ref<UndeadScene> GetUndeadScene();
  // What is added to it ends with that scene. None without one.
  static rt::Ref<SObjectDieTogether> GetFinalObjectCleaner();
  // Unloads the undead scene, if there is one. The game's entry class calls this.
  static void __Destroy__();
};

}  // namespace Ferrowick
