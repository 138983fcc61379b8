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

  // Tells whether the box lies within its range. A spot light counts as shining all around.
  bool Reaches(const Bounds& bounds) const;
};

struct CullingParameters {
  static constexpr int kStereo = 16, kShadowCasters = 64;
  // Returns none for a camera that can see nothing: one without pixels or depth, or one that is destroyed.
  static std::optional<CullingParameters> Of(const Ref<Camera>& camera);

  Ref<Camera> camera;
  uint32_t cullingMask = UINT32_MAX;
  float shadowDistance = 0;
  int maximumVisibleLights = -1;  // negative: all
  int options = 0;
};

struct ShadowCaster {
  Ref<Renderer> renderer;
  Bounds bounds;
};

// What a camera has to draw.
struct CullingResults {
  Ref<Camera> camera;
  std::vector<Ref<Renderer>> renderers;
  // Directional ones first, then by how much light reaches the camera.
  std::vector<VisibleLight> lights;
  // The number by which objects know each of these lights, at first its own place. One with -1 is left out for them.
  std::vector<int> lightIndexMap;
  // All that may cast a shadow, seen or not; empty unless that was asked for and a light casts shadows.
  std::vector<ShadowCaster> shadowCasters;
  float shadowDistance = 0;

  // Lets go of everything and keeps the memory.
  void Clear();
};

// By the camera's mask and frustum alone; nobody is told.
CullingResults Cull(const Ref<Camera>& camera);
void Cull(const CullingParameters& parameters, CullingResults& results);

// What a pipeline tells the engine about its way to draw.
struct PipelineSwitches {
  static PipelineSwitches& Get();
  // Lights' colours are made linear before they are multiplied by the intensity.
  bool lightsUseLinearIntensity = false;
  // The device sends only the values that changed between two draws, so this asks for what it always does.
  bool batchesDraws = false;
};

}  // namespace rt
