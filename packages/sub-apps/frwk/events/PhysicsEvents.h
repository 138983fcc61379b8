#pragma once
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "sub-apps/frwk/events/MonoEventHandler.h"

// Contacts, for which listeners get the engine's record of it, and triggers, for which they get the other collider.
namespace Ferrowick::MonoEvents {

class MonoEventPhysicsCollisionEnter : public MonoEventHandler, public rt::CollisionReceiver {
  RT_OBJECT(MonoEventPhysicsCollisionEnter)
  FRWK_EVENT(SimpleEvent1, OnCollisionEnterEvent)
  void OnCollisionEnter(const rt::Ref<rt::Collision>& other) override { _OnCollisionEnterEvent->Trigger(other); }
};

class MonoEventPhysicsCollisionStay : public MonoEventHandler, public rt::CollisionReceiver {
  RT_OBJECT(MonoEventPhysicsCollisionStay)
  FRWK_EVENT(SimpleEvent1, OnCollisionStayEvent)
  void OnCollisionStay(const rt::Ref<rt::Collision>& other) override { _OnCollisionStayEvent->Trigger(other); }
};

class MonoEventPhysicsCollisionExit : public MonoEventHandler, public rt::CollisionReceiver {
  RT_OBJECT(MonoEventPhysicsCollisionExit)
  FRWK_EVENT(SimpleEvent1, OnCollisionExitEvent)
  void OnCollisionExit(const rt::Ref<rt::Collision>& other) override { _OnCollisionExitEvent->Trigger(other); }
};

class MonoEventPhysicsCollision : public MonoEventHandler, public rt::CollisionReceiver {
  RT_OBJECT(MonoEventPhysicsCollision)
  FRWK_EVENT(SimpleEvent1, OnCollisionEnterEvent)
  FRWK_EVENT(SimpleEvent1, OnCollisionStayEvent)
  FRWK_EVENT(SimpleEvent1, OnCollisionExitEvent)
  void OnCollisionEnter(const rt::Ref<rt::Collision>& other) override { _OnCollisionEnterEvent->Trigger(other); }
  void OnCollisionStay(const rt::Ref<rt::Collision>& other) override { _OnCollisionStayEvent->Trigger(other); }
  void OnCollisionExit(const rt::Ref<rt::Collision>& other) override { _OnCollisionExitEvent->Trigger(other); }
};

class MonoEventPhysicsTriggerEnter : public MonoEventHandler, public rt::TriggerReceiver {
  RT_OBJECT(MonoEventPhysicsTriggerEnter)
  FRWK_EVENT(SimpleEvent1, OnTriggerEnterEvent)
  void OnTriggerEnter(const rt::Ref<rt::Collider>& other) override { _OnTriggerEnterEvent->Trigger(other); }
};

class MonoEventPhysicsTriggerStay : public MonoEventHandler, public rt::TriggerReceiver {
  RT_OBJECT(MonoEventPhysicsTriggerStay)
  FRWK_EVENT(SimpleEvent1, OnTriggerStayEvent)
  void OnTriggerStay(const rt::Ref<rt::Collider>& other) override { _OnTriggerStayEvent->Trigger(other); }
};

class MonoEventPhysicsTriggerExit : public MonoEventHandler, public rt::TriggerReceiver {
  RT_OBJECT(MonoEventPhysicsTriggerExit)
  FRWK_EVENT(SimpleEvent1, OnTriggerExitEvent)
  void OnTriggerExit(const rt::Ref<rt::Collider>& other) override { _OnTriggerExitEvent->Trigger(other); }
};

class MonoEventPhysicsTrigger : public MonoEventHandler, public rt::TriggerReceiver {
  RT_OBJECT(MonoEventPhysicsTrigger)
  FRWK_EVENT(SimpleEvent1, OnTriggerEnterEvent)
  FRWK_EVENT(SimpleEvent1, OnTriggerStayEvent)
  FRWK_EVENT(SimpleEvent1, OnTriggerExitEvent)
  void OnTriggerEnter(const rt::Ref<rt::Collider>& other) override { _OnTriggerEnterEvent->Trigger(other); }
  void OnTriggerStay(const rt::Ref<rt::Collider>& other) override { _OnTriggerStayEvent->Trigger(other); }
  void OnTriggerExit(const rt::Ref<rt::Collider>& other) override { _OnTriggerExitEvent->Trigger(other); }
};

class MonoEventPhysicsCollisionEnter2D : public MonoEventHandler, public rt::CollisionReceiver2D {
  RT_OBJECT(MonoEventPhysicsCollisionEnter2D)
  FRWK_EVENT(SimpleEvent1, OnCollisionEnter2DEvent)
  void OnCollisionEnter(const rt::Ref<rt::Collision2D>& other) override { _OnCollisionEnter2DEvent->Trigger(other); }
};

class MonoEventPhysicsCollisionStay2D : public MonoEventHandler, public rt::CollisionReceiver2D {
  RT_OBJECT(MonoEventPhysicsCollisionStay2D)
  FRWK_EVENT(SimpleEvent1, OnCollisionStay2DEvent)
  void OnCollisionStay(const rt::Ref<rt::Collision2D>& other) override { _OnCollisionStay2DEvent->Trigger(other); }
};

class MonoEventPhysicsCollisionExit2D : public MonoEventHandler, public rt::CollisionReceiver2D {
  RT_OBJECT(MonoEventPhysicsCollisionExit2D)
  FRWK_EVENT(SimpleEvent1, OnCollisionExit2DEvent)
  void OnCollisionExit(const rt::Ref<rt::Collision2D>& other) override { _OnCollisionExit2DEvent->Trigger(other); }
};

class MonoEventPhysicsCollision2D : public MonoEventHandler, public rt::CollisionReceiver2D {
  RT_OBJECT(MonoEventPhysicsCollision2D)
  FRWK_EVENT(SimpleEvent1, OnCollisionEnter2DEvent)
  FRWK_EVENT(SimpleEvent1, OnCollisionStay2DEvent)
  FRWK_EVENT(SimpleEvent1, OnCollisionExit2DEvent)
  void OnCollisionEnter(const rt::Ref<rt::Collision2D>& other) override { _OnCollisionEnter2DEvent->Trigger(other); }
  void OnCollisionStay(const rt::Ref<rt::Collision2D>& other) override { _OnCollisionStay2DEvent->Trigger(other); }
  void OnCollisionExit(const rt::Ref<rt::Collision2D>& other) override { _OnCollisionExit2DEvent->Trigger(other); }
};

class MonoEventPhysicsTriggerEnter2D : public MonoEventHandler, public rt::TriggerReceiver2D {
  RT_OBJECT(MonoEventPhysicsTriggerEnter2D)
  FRWK_EVENT(SimpleEvent1, OnTriggerEnter2DEvent)
  void OnTriggerEnter(const rt::Ref<rt::Collider2D>& other) override { _OnTriggerEnter2DEvent->Trigger(other); }
};

class MonoEventPhysicsTriggerStay2D : public MonoEventHandler, public rt::TriggerReceiver2D {
  RT_OBJECT(MonoEventPhysicsTriggerStay2D)
  FRWK_EVENT(SimpleEvent1, OnTriggerStay2DEvent)
  void OnTriggerStay(const rt::Ref<rt::Collider2D>& other) override { _OnTriggerStay2DEvent->Trigger(other); }
};

class MonoEventPhysicsTriggerExit2D : public MonoEventHandler, public rt::TriggerReceiver2D {
  RT_OBJECT(MonoEventPhysicsTriggerExit2D)
  FRWK_EVENT(SimpleEvent1, OnTriggerExit2DEvent)
  void OnTriggerExit(const rt::Ref<rt::Collider2D>& other) override { _OnTriggerExit2DEvent->Trigger(other); }
};

class MonoEventPhysicsTrigger2D : public MonoEventHandler, public rt::TriggerReceiver2D {
  RT_OBJECT(MonoEventPhysicsTrigger2D)
  FRWK_EVENT(SimpleEvent1, OnTriggerEnter2DEvent)
  FRWK_EVENT(SimpleEvent1, OnTriggerStay2DEvent)
  FRWK_EVENT(SimpleEvent1, OnTriggerExit2DEvent)
  void OnTriggerEnter(const rt::Ref<rt::Collider2D>& other) override { _OnTriggerEnter2DEvent->Trigger(other); }
  void OnTriggerStay(const rt::Ref<rt::Collider2D>& other) override { _OnTriggerStay2DEvent->Trigger(other); }
  void OnTriggerExit(const rt::Ref<rt::Collider2D>& other) override { _OnTriggerExit2DEvent->Trigger(other); }
};

}  // namespace Ferrowick::MonoEvents
