#include "engine/physics/Physics2D.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/physics/PhysicsWorld2D.h"
#include "engine/physics/SolidSet.h"

RT_CLASS(rt::Collider2D, RT_BASES(rt::Component), RT_FIELD(isTrigger), RT_GETTER(AttachedBody).As("attachedBody"));
RT_CLASS(rt::BoxCollider2D, RT_BASES(rt::Collider2D), RT_FIELD(offset), RT_FIELD(size));
RT_CLASS(rt::CircleCollider2D, RT_BASES(rt::Collider2D), RT_FIELD(offset), RT_FIELD(radius));
RT_CLASS(rt::EdgeCollider2D, RT_BASES(rt::Collider2D), RT_FIELD(offset), RT_FIELD(points));
RT_CLASS(rt::RigidBody2D, RT_BASES(rt::Component), RT_FIELD(kind), RT_FIELD(gravityScale), RT_FIELD(velocity).Hidden(),
         RT_FIELD(angularVelocity).Hidden());
RT_CLASS(rt::ContactPoint2D, RT_FIELD(point), RT_FIELD(normal));
RT_CLASS(rt::Collision2D, RT_FIELD(collider), RT_FIELD(body), RT_FIELD(object), RT_FIELD(contacts));
RT_CLASS(rt::CollisionReceiver2D);
RT_CLASS(rt::TriggerReceiver2D);

namespace rt {

Ref<RigidBody2D> Collider2D::GetAttachedBody() const { return FindAttachedBody<RigidBody2D>(*this); }

void Collider2D::Enter() { PhysicsWorld2D::Get().Add(*this); }
void Collider2D::Leave() { PhysicsWorld2D::Get().Remove(*this); }
void Collider2D::OnParentChanged() { PhysicsWorld2D::Get().Move(*this); }
void RigidBody2D::Enter() { PhysicsWorld2D::Get().Add(*this); }
void RigidBody2D::Leave() { PhysicsWorld2D::Get().Remove(*this); }

Vector2 Physics2D::GetGravity() { return PhysicsWorld2D::Get().gravity; }
void Physics2D::SetGravity(Vector2 gravity) {
  if (!PhysicsLimits::IsWithin(gravity, PhysicsLimits::kRate)) throw ArgumentOutOfRangeException("gravity");
  PhysicsWorld2D::Get().gravity = gravity;
}
LayerPairs& Physics2D::GetLayerPairs() { return PhysicsWorld2D::Get().layers; }

static const StateReset reset([] {
  Physics2D::SetGravity({0, -9.81f});
  Physics2D::GetLayerPairs() = {};
});

}  // namespace rt
