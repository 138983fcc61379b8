/*
 * Turns calls of the engine into events, with one component class for each group of related calls,
 * so that an object carries only the relays that were asked for. RT_RELAY ties an event to the
 * engine call that raises it. MonoEventsExtensions reaches the event through a getter named after
 * it, such as GetUpdateEvent.
 */
#pragma once
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "engine/scene/Relay.h"
#include "foundation/plainkit/SimpleEvent.h"

// Hidden components that hand the engine's calls to an object on to listeners. MonoEventsExtensions adds them where
// they are needed.
namespace Kestrum::Nimbo::SimWorld::MonoEvents {

using Plainkit::SimpleEventOf;

// The common base lets UnHandleAllMonoEvents find relays of different classes with one query.
class MonoEventHandler : public rt::Relay {
  RT_OBJECT(MonoEventHandler)
 protected:
  void OnCreated() override;
};

class MonoEventUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventUpdate)
  RT_RELAY(SimpleEventOf<>, UpdateEvent, OnFrame)
};

class MonoEventFixedUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventFixedUpdate)
  RT_RELAY(SimpleEventOf<>, FixedUpdateEvent, OnPhysicsStep)
};

class MonoEventLateUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventLateUpdate)
  RT_RELAY(SimpleEventOf<>, LateUpdateEvent, OnLateFrame)
};

class MonoEventOnEnableDisable : public MonoEventHandler {
  RT_OBJECT(MonoEventOnEnableDisable)
  RT_RELAY(SimpleEventOf<>, OnEnableEvent, OnEnabled)
  RT_RELAY(SimpleEventOf<>, OnDisableEvent, OnDisabled)
};

// The app was paused (true) or goes on (false).
class MonoEventOnPause : public MonoEventHandler {
  RT_OBJECT(MonoEventOnPause)
  RT_RELAY(SimpleEventOf<bool>, OnPauseEvent, OnPaused, bool)
};

// Each entry declares a whole class with events for enter, stay and exit. The closing 2D goes into
// the event names: OnCollision gives OnCollisionEnterEvent without it and OnCollisionEnter2DEvent
// with it.
RT_CONTACT_RELAY(MonoEventPhysicsCollision, MonoEventHandler, SimpleEventOf<rt::Ref<rt::Collision>>,
                 rt::CollisionReceiver, OnCollision, rt::Collision)
RT_CONTACT_RELAY(MonoEventPhysicsCollision2D, MonoEventHandler, SimpleEventOf<rt::Ref<rt::Collision2D>>,
                 rt::CollisionReceiver2D, OnCollision, rt::Collision2D, 2D)
RT_CONTACT_RELAY(MonoEventPhysicsTrigger, MonoEventHandler, SimpleEventOf<rt::Ref<rt::Collider>>, rt::TriggerReceiver,
                 OnTrigger, rt::Collider)
RT_CONTACT_RELAY(MonoEventPhysicsTrigger2D, MonoEventHandler, SimpleEventOf<rt::Ref<rt::Collider2D>>,
                 rt::TriggerReceiver2D, OnTrigger, rt::Collider2D, 2D)

}  // namespace Kestrum::Nimbo::SimWorld::MonoEvents
