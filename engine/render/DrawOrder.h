#pragma once
#include <array>
#include <cstdint>

namespace rt {

class Camera;
class SceneObject;

// Tells which of several flat objects on one plane covers the others in the camera's picture: the one with the greatest
// order, as the first renderer on each has it. One that draws nothing lies behind all others of its sorting layer and
// order.
class DrawOrder {
 public:
  DrawOrder(const SceneObject& object, const Camera& camera);
  auto operator<=>(const DrawOrder&) const = default;

 private:
  std::array<int64_t, 5> _key;  // by which a RendererList sorts what is transparent
};

}  // namespace rt
