#pragma once
#include <limits>
#include <optional>
#include <variant>

#include "engine/physics/Collision.h"
#include "engine/physics/LayerPairs.h"

namespace rt {

struct RayHit {
  RT_RECORD(RayHit)
  Ref<Collider> collider;
  Ref<Transform> transform;  // of the collider's body, if it has one
  Vector3 point, normal;
  float distance = 0;
  // Where on a mesh the hit lies. Boxes and spheres have no triangles, and leave these as they are. Triangles
  // count through all sub-meshes. The last two are of the second channel, or of the first where there is no second.
  int triangleIndex = -1;
  Vector2 textureCoord, textureCoord2, lightmapCoord;
};

// Bodies that are moved along a ray to find what they would meet. A capsule's ends lie as far from the ray's origin as
// their centres do here; without ends it is a sphere.
struct SweptCapsule {
  float radius = 0;
  Vector3 end1, end2;
};
struct SweptBox {
  Vector3 halfExtent;
  Quaternion rotation = Quaternion::Identity();
};
using SweptShape = std::variant<SweptCapsule, SweptBox>;

// The 3D physics of all loaded scenes. The main loop steps it after the behaviours' physics steps.
class Physics {
 public:
  static constexpr float kEndless = std::numeric_limits<float>::infinity();
  static constexpr uint32_t kDefaultRayLayers = ~(1u << 2);

  static Vector3 GetGravity();
  static void SetGravity(Vector3 gravity);  // ArgumentOutOfRangeException beyond the PhysicsLimits
  static LayerPairs& GetLayerPairs();

  // Everything along the ray, triggers too, in no order. A collider that the ray begins in is not hit.
  static std::vector<RayHit> RaycastAll(const Ray& ray, float maxDistance = kEndless,
                                        uint32_t layers = kDefaultRayLayers);
  // Refills `hits` with at most `limit` of them, which need not be the nearest, and uses the room that it has.
  static void RaycastInto(std::vector<RayHit>& hits, size_t limit, const Ray& ray, float maxDistance = kEndless,
                          uint32_t layers = kDefaultRayLayers);
  // The nearest of them all.
  static std::optional<RayHit> Raycast(const Ray& ray, float maxDistance = kEndless,
                                       uint32_t layers = kDefaultRayLayers);

  // The same for all that a body meets on its way along the ray. Where it overlaps a collider at the start, the distance
  // is 0, the point the ray's origin, and the normal points back along the ray.
  static void SweepInto(std::vector<RayHit>& hits, size_t limit, const SweptShape& shape, const Ray& ray,
                        float maxDistance = kEndless, uint32_t layers = kDefaultRayLayers);
  static std::optional<RayHit> Sweep(const SweptShape& shape, const Ray& ray, float maxDistance = kEndless,
                                     uint32_t layers = kDefaultRayLayers);

  // Refills `found` with at most `limit` of the colliders that reach into the sphere, and uses the room that it has.
  static void OverlapSphereInto(std::vector<Ref<Collider>>& found, size_t limit, Vector3 center, float radius,
                                uint32_t layers = ~0u);
  // The same for what reaches into a collider, or is no further from it than `gap`. It is not among them itself, and a
  // mesh counts as its hull.
  static void OverlapColliderInto(std::vector<Ref<Collider>>& found, size_t limit, const Ref<Collider>& region,
                                  float gap = 0, uint32_t layers = ~0u);
};

}  // namespace rt
