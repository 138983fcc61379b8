#pragma once
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"

namespace rt {

struct ContactPoint {
  RT_RECORD(ContactPoint)
  Vector3 point;
  Vector3 normal;  // away from the other one
};

// What one side of a contact is told of the other.
class Collision : public Object {
  RT_OBJECT(Collision)
  Ref<Collider> collider;
  Ref<RigidBody> body;                 // none when the other one stands still
  Ref<SceneObject> object;             // the body's, else the collider's
  std::vector<ContactPoint> contacts;  // none at the end of a contact
};

// Implemented by components that want to hear of contacts. They are told on both objects, and on those of their bodies,
// in every physics step: when it begins, while it lasts and when it ends; the other one may be destroyed by then.
class CollisionReceiver : public Interface {
 public:
  RT_INTERFACE(CollisionReceiver)
  virtual void OnCollisionEnter(const Ref<Collision>&) {}
  virtual void OnCollisionStay(const Ref<Collision>&) {}
  virtual void OnCollisionExit(const Ref<Collision>&) {}
};

// The same where one of the two is a trigger. At least one must belong to a body.
class TriggerReceiver : public Interface {
 public:
  RT_INTERFACE(TriggerReceiver)
  virtual void OnTriggerEnter(const Ref<Collider>&) {}
  virtual void OnTriggerStay(const Ref<Collider>&) {}
  virtual void OnTriggerExit(const Ref<Collider>&) {}
};

}  // namespace rt
