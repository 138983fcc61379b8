#pragma once

namespace rt {

class SceneObject;

// Tells the physics which objects have moved, so that it need not ask thousands that rest.
class AwaitedMoves {
 public:
  // Has `onMove` called once, when the object's placement in the world may have changed, or its layer.
  static void Await(const SceneObject& object);
  static inline void (*onMove)(const SceneObject& object) = nullptr;
};

}  // namespace rt
