#pragma once
#include <compare>
#include <cstdint>

namespace rt {

class Camera;
class SceneObject;

// Tells which of several flat objects on one plane covers the others in the camera's picture: the one with the greatest
// order, as the first renderer on each has it. One that draws nothing lies behind all others of its sorting layer and
// order.
struct DrawOrder {
  DrawOrder(const SceneObject& object, const Camera& camera);
  auto operator<=>(const DrawOrder&) const = default;

  int layer = 0, order = 0;
  int queue = 0;
  int64_t nearness = 0;
  int material = 0;
  int place = -1;  // among the renderers that are active
};

}  // namespace rt
