#pragma once
#include "engine/physics/Collider2D.h"
#include "engine/physics/RigidBody2D.h"

namespace rt {

struct ContactPoint2D {
  RT_RECORD(ContactPoint2D)
  Vector2 point;
  Vector2 normal;  // away from the other one
};

// As Collision and its receivers, for contacts in the world of 2D physics.
class Collision2D : public Object {
  RT_OBJECT(Collision2D)
  Ref<Collider2D> collider;
  Ref<RigidBody2D> body;
  Ref<SceneObject> object;
  std::vector<ContactPoint2D> contacts;
};

class CollisionReceiver2D : public Interface {
 public:
  RT_INTERFACE(CollisionReceiver2D)
  virtual void OnCollisionEnter(const Ref<Collision2D>&) {}
  virtual void OnCollisionStay(const Ref<Collision2D>&) {}
  virtual void OnCollisionExit(const Ref<Collision2D>&) {}
};

class TriggerReceiver2D : public Interface {
 public:
  RT_INTERFACE(TriggerReceiver2D)
  virtual void OnTriggerEnter(const Ref<Collider2D>&) {}
  virtual void OnTriggerStay(const Ref<Collider2D>&) {}
  virtual void OnTriggerExit(const Ref<Collider2D>&) {}
};

}  // namespace rt
