/*
 * Registers the 3D physics types and holds the parts of them that need no simulation. Colliders
 * describe themselves through GetShape in their object's space, and GetBounds scales and turns
 * that into a box along the world's axes. The single-hit queries run the list queries on a pooled
 * list and pick from it. Forces are only added up in the body's own fields here.
 */
#include "engine/physics/Physics.h"

#include <cmath>

#include "engine/physics/SolidSet.h"
#include "engine/scene/content/AuthoredProperty.h"
#include "engine/tasks/Pools.h"

namespace rt {

RT_CLASS(Collider, RT_BASES(Component), RT_AUTHORED(isTrigger, IsTrigger), RT_GETTER(Bounds).As("bounds"),
         RT_GETTER(AttachedBody).As("attachedBody"));
RT_CLASS(BoxCollider, RT_BASES(Collider), RT_AUTHORED(center, Center), RT_AUTHORED(size, Size));
RT_CLASS(SphereCollider, RT_BASES(Collider), RT_AUTHORED(center, Center), RT_AUTHORED(radius, Radius));
RT_CLASS(CapsuleCollider, RT_BASES(Collider), RT_AUTHORED(center, Center), RT_AUTHORED(radius, Radius),
         RT_AUTHORED(height, Height), RT_AUTHORED(direction, Direction));
RT_CLASS(RigidBody, RT_BASES(Component), RT_FIELD(mass), RT_FIELD(useGravity), RT_FIELD(isKinematic),
         RT_FIELD(velocity).Hidden(), RT_FIELD(angularVelocity).Hidden());
RT_CLASS(ContactPoint, RT_FIELD(point), RT_FIELD(normal));
RT_CLASS(Collision, RT_FIELD(collider), RT_FIELD(body), RT_FIELD(object), RT_FIELD(contacts));
RT_CLASS(CollisionReceiver);
RT_CLASS(TriggerReceiver);
RT_CLASS(RayHit, RT_FIELD(collider), RT_FIELD(transform), RT_FIELD(point), RT_FIELD(normal), RT_FIELD(distance),
         RT_FIELD(triangleIndex), RT_FIELD(textureCoord), RT_FIELD(textureCoord2), RT_FIELD(lightmapCoord));

namespace {
std::optional<RayHit> TakeNearest(std::vector<RayHit>& hits) {
  // An empty list gives its end, which must not be read. Moving the hit out is fine, since the
  // callers' lists are scratch.
  auto nearest = std::ranges::min_element(hits, {}, &RayHit::distance);
  if (nearest == hits.end()) return {};
  return std::move(*nearest);
}
}  // namespace

Bounds Collider::GetBounds() const {
  ColliderShape shape = GetShape();
  const Transform& transform = *GetTransform();
  Vector3 scale = transform.GetLossyScale();
  Vector3 half = Vector3{shape.size.x * scale.x, shape.size.y * scale.y, shape.size.z * scale.z} / 2;
  auto absolute = [](Vector3 v) { return Vector3{std::abs(v.x), std::abs(v.y), std::abs(v.z)}; };
  // A mirrored object has a negative scale, but half sizes must not be negative.
  half = absolute(half);
  if (shape.kind == ColliderShape::Kind::Sphere) {
    // A sphere stays round under uneven scale: a radius of 0.5 at scale (1, 3, 1) reaches 1.5 in
    // every direction.
    half = Vector3::One() * std::max({half.x, half.y, half.z});
  } else {
    float round = 0;
    if (shape.kind == ColliderShape::Kind::Capsule) {
      // Only the rod turns with the object. The rounding reaches equally far in all directions, so
      // it is added after the turn.
      CapsuleParts parts(half);
      round = parts.radius;
      half = parts.rod;
    }
    // Sums how far each turned half axis reaches along the world's axes. Half sizes (1, 0.5, 0.5)
    // turned by 45 degrees about z reach 0.71 + 0.35, about 1.06, in x and y.
    half = absolute(transform.GetRight()) * half.x + absolute(transform.GetUp()) * half.y +
           absolute(transform.GetForward()) * half.z + Vector3::One() * round;
  }
  return {transform.TransformPoint(shape.center), half};
}

Ref<RigidBody> Collider::GetAttachedBody() const { return FindAttachedBody<RigidBody>(*this); }

ColliderShape CapsuleCollider::GetShape() const {
  Vector3 size = Vector3::One() * (_radius * 2);
  // Any direction other than 0 or 2 means y.
  float& length = _direction == 0 ? size.x : _direction == 2 ? size.z : size.y;
  // The height includes the round ends, so it can't be less than the diameter. Radius 0.5 and
  // height 2 give (1, 2, 1); height 0.3 gives (1, 1, 1), a ball.
  length = std::max(length, _height);
  return {ColliderShape::Kind::Capsule, _center, size};
}

void RigidBody::WakeUp() {
  // On an inactive body this also drops a request made earlier.
  _isToWake = IsActiveAndEnabled();
  _isSleeping = false;
}

void RigidBody::AddForce(Vector3 force, ForceMode mode) {
  bool dependsOnMass = mode == ForceMode::Force || mode == ForceMode::Impulse;
  bool isAtOnce = mode == ForceMode::Impulse || mode == ForceMode::VelocityChange;
  // Comes before the early return, so a wrong mode throws even on a body that takes no forces.
  if (!dependsOnMass && !isAtOnce && mode != ForceMode::Acceleration) throw ArgumentOutOfRangeException("mode");
  if (isKinematic || !IsActiveAndEnabled()) return;
  // The floor keeps a mass of 0 from dividing by zero: a force of 1 then changes the rate by
  // 10000.
  Vector3 change = dependsOnMass ? force / std::max(mass, PhysicsLimits::kSmallestMass) : force;
  // Tests the change after the division, and fails for NaN too. Nothing has been added yet when it
  // throws.
  if (!PhysicsLimits::IsWithin(change, PhysicsLimits::kRate)) throw ArgumentOutOfRangeException("force");
  (isAtOnce ? velocity : _acceleration) += change;
}

std::vector<RayHit> Physics::RaycastAll(const Ray& ray, float maxDistance, uint32_t layers) {
  std::vector<RayHit> hits;
  RaycastInto(hits, SIZE_MAX, ray, maxDistance, layers);
  return hits;
}
std::optional<RayHit> Physics::Raycast(const Ray& ray, float maxDistance, uint32_t layers) {
  PooledList<RayHit> hits;
  // Takes all hits, because a limited list need not contain the nearest.
  RaycastInto(*hits, SIZE_MAX, ray, maxDistance, layers);
  return TakeNearest(*hits);
}

std::optional<RayHit> Physics::Sweep(const SweptShape& shape, const Ray& ray, float maxDistance, uint32_t layers) {
  PooledList<RayHit> hits;
  SweepInto(*hits, SIZE_MAX, shape, ray, maxDistance, layers);
  return TakeNearest(*hits);
}

}  // namespace rt
