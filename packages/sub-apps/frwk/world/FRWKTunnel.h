#pragma once
#include "engine/core/Object.h"

namespace Ferrowick {

class SScene;

// The scene in which things are made that are not told where: the running sub-scene, else the world's current scene.
class FRWKTunnel {
 public:
  static rt::Ref<SScene> GetCurrentScene();
};

}  // namespace Ferrowick
