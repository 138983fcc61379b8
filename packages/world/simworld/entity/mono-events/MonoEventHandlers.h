#pragma once
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "engine/scene/Behaviour.h"
#include "foundation/plainkit/SimpleEvent.h"

// Hidden components that hand the engine's calls to an object on to listeners. MonoEventsExtensions adds them where
// they are needed.
namespace Kestrum::Nimbo::SimWorld::MonoEvents {

class MonoEventHandler : public rt::Behaviour {
  RT_OBJECT(MonoEventHandler)
 public:
  // Takes all listeners away. The component stays where it is.
  void UnHandleAll();

 protected:
  void OnCreated() override;
  void Rest(bool forGood) override;
  template <class... A>
  rt::Ref<Plainkit::SimpleEventOf<A...>> MakeEvent() {
    auto event = rt::New<Plainkit::SimpleEventOf<A...>>();
    _clearings.push_back({event, &Plainkit::SimpleEventOf<A...>::RemoveAllListeners});
    return event;
  }

 private:
  std::vector<rt::Action<>> _clearings;
};

// Declares an event of a handler, with its getter, and the engine's call that triggers it. What follows in the class is
// public.
#define SW_EVENT(Receiver, Name, ...)                                                        \
 private:                                                                                    \
  const rt::Ref<Plainkit::SimpleEventOf<__VA_ARGS__>> _##Name = MakeEvent<__VA_ARGS__>();    \
                                                                                             \
 public:                                                                                     \
  const rt::Ref<Plainkit::SimpleEventOf<__VA_ARGS__>>& Get##Name() const { return _##Name; } \
  void Receiver override
#define SW_CALL(Receiver, Name) \
  SW_EVENT(Receiver(), Name) { _##Name->Trigger(); }
#define SW_CONTACT(Receiver, Name, Data) \
  SW_EVENT(Receiver(const rt::Ref<Data>& data), Name, rt::Ref<Data>) { _##Name->Trigger(data); }

class MonoEventUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventUpdate)
  SW_CALL(OnFrame, UpdateEvent)
};

class MonoEventFixedUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventFixedUpdate)
  SW_CALL(OnPhysicsStep, FixedUpdateEvent)
};

class MonoEventLateUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventLateUpdate)
  SW_CALL(OnLateFrame, LateUpdateEvent)
};

class MonoEventOnEnableDisable : public MonoEventHandler {
  RT_OBJECT(MonoEventOnEnableDisable)
  SW_CALL(OnEnabled, OnEnableEvent)
  SW_CALL(OnDisabled, OnDisableEvent)
};

// The app was paused (true) or goes on (false).
class MonoEventOnPause : public MonoEventHandler {
  RT_OBJECT(MonoEventOnPause)
  SW_EVENT(OnPaused(bool paused), OnPauseEvent, bool) { _OnPauseEvent->Trigger(paused); }
};

class MonoEventPhysicsCollision : public MonoEventHandler, public rt::CollisionReceiver {
  RT_OBJECT(MonoEventPhysicsCollision)
  SW_CONTACT(OnCollisionEnter, OnCollisionEnterEvent, rt::Collision)
  SW_CONTACT(OnCollisionStay, OnCollisionStayEvent, rt::Collision)
  SW_CONTACT(OnCollisionExit, OnCollisionExitEvent, rt::Collision)
};

class MonoEventPhysicsCollision2D : public MonoEventHandler, public rt::CollisionReceiver2D {
  RT_OBJECT(MonoEventPhysicsCollision2D)
  SW_CONTACT(OnCollisionEnter, OnCollisionEnter2DEvent, rt::Collision2D)
  SW_CONTACT(OnCollisionStay, OnCollisionStay2DEvent, rt::Collision2D)
  SW_CONTACT(OnCollisionExit, OnCollisionExit2DEvent, rt::Collision2D)
};

class MonoEventPhysicsTrigger : public MonoEventHandler, public rt::TriggerReceiver {
  RT_OBJECT(MonoEventPhysicsTrigger)
  SW_CONTACT(OnTriggerEnter, OnTriggerEnterEvent, rt::Collider)
  SW_CONTACT(OnTriggerStay, OnTriggerStayEvent, rt::Collider)
  SW_CONTACT(OnTriggerExit, OnTriggerExitEvent, rt::Collider)
};

class MonoEventPhysicsTrigger2D : public MonoEventHandler, public rt::TriggerReceiver2D {
  RT_OBJECT(MonoEventPhysicsTrigger2D)
  SW_CONTACT(OnTriggerEnter, OnTriggerEnter2DEvent, rt::Collider2D)
  SW_CONTACT(OnTriggerStay, OnTriggerStay2DEvent, rt::Collider2D)
  SW_CONTACT(OnTriggerExit, OnTriggerExit2DEvent, rt::Collider2D)
};

#undef SW_CONTACT
#undef SW_CALL
#undef SW_EVENT

}  // namespace Kestrum::Nimbo::SimWorld::MonoEvents
