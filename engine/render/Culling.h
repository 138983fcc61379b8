#pragma once
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"

namespace rt {

// The space that a camera sees, as six planes that face inwards.
class Frustum {
 public:
  explicit Frustum(const Matrix4x4& viewProjection);
  bool Touches(const Bounds& bounds) const;
  bool Touches(Vector3 center, float radius) const;

 private:
  std::array<Plane, 6> _planes;
};

struct VisibleLight {
  Ref<Light> light;
  LightType type;
  Color finalColor;  // with the intensity
  float range, spotAngle;
  Matrix4x4 localToWorld;
};

// What a camera has to draw.
struct CullingResults {
  Ref<Camera> camera;
  std::vector<Ref<Renderer>> renderers;
  // Directional ones first, then by how much light reaches the camera.
  std::vector<VisibleLight> lights;
};

// By the camera's mask and frustum alone; nobody is told.
CullingResults Cull(const Ref<Camera>& camera);

}  // namespace rt
