/*
 * Defines components that turn calls of the engine into events for listeners. An engine call
 * reaches a relay through a virtual function or a message, and the relay triggers the matching
 * event, with the argument if it is a SimpleEvent1. Relays of one call are generated from two
 * lists of rows, which MonoEvents.cpp goes through again to register the classes. Those with
 * several events, a state or methods called by name are written out or made by a macro of their
 * own.
 */
#pragma once
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "engine/render/RenderContext.h"
#include "engine/render/Renderer.h"
#include "engine/scene/ParticleListener.h"
#include "engine/scene/Relay.h"
#include "engine/ui/events/Handlers.h"
#include "foundation/ks-brio/SimpleEvent.h"

// Components that hand the engine's calls to an object on to listeners. SceneObjectExtensions adds them where needed.
namespace Ferrowick::MonoEvents {

// Adds no behaviour to its base. It also serves where the engine's argument is dropped, as in
// MonoEventOnWillRenderObject.
class SimpleEvent : public Kestrum::Brio::SimpleEvent {
 public:
  RT_LOCAL_OBJECT(SimpleEvent)
};
// Its listeners get the engine's argument boxed.
class SimpleEvent1 : public Kestrum::Brio::SimpleEvent1 {
 public:
  RT_LOCAL_OBJECT(SimpleEvent1)
};

// Adds nothing to rt::Relay but a common type for the relays of this namespace; the macros for
// contacts name it as their base too.
class MonoEventHandler : public rt::Relay {
  RT_OBJECT(MonoEventHandler)
};

// Each row holds the class, its event and the engine's call, in this order. The list must stay
// defined after this header, since MonoEvents.cpp applies it once more.
#define FRWK_MONO_EVENTS(X)                                \
  X(MonoEventStart, StartEvent, OnStarted)                 \
  X(MonoEventUpdate, UpdateEvent, OnFrame)                 \
  X(MonoEventFixedUpdate, FixedUpdateEvent, OnPhysicsStep) \
  X(MonoEventLateUpdate, LateUpdateEvent, OnLateFrame)     \
  X(MonoEventOnDestroy, OnDestroyEvent, OnDestroyed)       \
  X(MonoEventOnGUI, OnGUIEvent, OnImmediateGui)
// The row of MonoEventUpdate becomes a class of that name with RT_RELAY(SimpleEvent, UpdateEvent,
// OnFrame) in it. No parameter type is passed on, so this fits just those calls that have no
// argument.
#define ONE_CALL(Class, Event, Call)      \
  class Class : public MonoEventHandler { \
    RT_OBJECT(Class)                      \
    RT_RELAY(SimpleEvent, Event, Call)    \
  };
FRWK_MONO_EVENTS(ONE_CALL)
#undef ONE_CALL

class MonoEventOnEnableDisable : public MonoEventHandler {
  // Two events do not fit into a row of the list, so this class is written out and needs its own
  // RT_CLASS line.
  RT_OBJECT(MonoEventOnEnableDisable)
  RT_RELAY(SimpleEvent, OnEnableEvent, OnEnabled)
  RT_RELAY(SimpleEvent, OnDisableEvent, OnDisabled)
};

// The app was paused (true) or goes on (false).
class MonoEventOnPause : public MonoEventHandler {
  // The last argument is the parameter type of OnPaused; an event that hands on a value has to be
  // a SimpleEvent1.
  RT_OBJECT(MonoEventOnPause)
  RT_RELAY(SimpleEvent1, OnPauseEvent, OnPaused, bool)
};

// Editors send these messages while they draw their marks for an object.
class MonoEventOnDrawGizmos : public MonoEventHandler {
  // There is no virtual call to override here, so the events are declared alone and the methods
  // trigger them by hand. Their names must stay the same as those given to RT_METHOD in
  // MonoEvents.cpp.
  RT_OBJECT(MonoEventOnDrawGizmos)
  RT_RELAY_LIST(SimpleEvent, OnDrawGizmosEvent)
  RT_RELAY_LIST(SimpleEvent, OnDrawGizmosSelectedEvent)
  void OnDrawGizmos() { _OnDrawGizmosEvent->Trigger(); }
  void OnDrawGizmosSelected() { _OnDrawGizmosSelectedEvent->Trigger(); }
};

// One engine call with a flag is split into two events, which is why OnVisible is written by hand.
class MonoEventOnBecameVisibleInvisible : public MonoEventHandler, public rt::IRendererListener {
  RT_OBJECT(MonoEventOnBecameVisibleInvisible)
  bool IsVisible = false;
  RT_RELAY_LIST(SimpleEvent, OnBecameVisibleEvent)
  RT_RELAY_LIST(SimpleEvent, OnBecameInvisibleEvent)
  void OnVisible(bool visible) override {
    // Stored before the event goes out, so that a listener reading IsVisible sees the new state.
    // Until the first call it is false.
    IsVisible = visible;
    (visible ? _OnBecameVisibleEvent : _OnBecameInvisibleEvent)->Trigger();
  }
};

// The camera is not handed on: listeners learn that the object is about to be rendered, but not by
// which camera.
class MonoEventOnWillRenderObject : public MonoEventHandler, public rt::IRendererListener {
  RT_OBJECT(MonoEventOnWillRenderObject)
  RT_RELAY_LIST(SimpleEvent, OnWillRenderObjectEvent)
  void OnWillRender(const rt::Ref<rt::Camera>&) override { _OnWillRenderObjectEvent->Trigger(); }
};

// This and the next stand on a camera's object.
class MonoEventOnPreCull : public MonoEventHandler, public rt::ICameraListener {
  // The call belongs to the camera listener interface, so that interface has to stand among the
  // bases here and in RT_BASES.
  RT_OBJECT(MonoEventOnPreCull)
  RT_RELAY(SimpleEvent, PreCullEvent, OnPreCull)
};

class MonoEventOnPreRender : public MonoEventHandler, public rt::ICameraListener {
  RT_OBJECT(MonoEventOnPreRender)
  RT_RELAY(SimpleEvent, PreRenderEvent, OnPreRender)
};

// Drags that the UI's event system delivers to the object. Listeners get the pointer's event data.
class MonoEventDrag : public MonoEventHandler,
                      public rt::IBeginDragHandler,
                      public rt::IDragHandler,
                      public rt::IEndDragHandler {
  // The parameter type has to repeat the handler's own, const and reference included, as a
  // function with another signature would not override it.
  RT_OBJECT(MonoEventDrag)
  RT_RELAY(SimpleEvent1, OnBeginDragEvent, OnBeginDrag, const rt::Ref<rt::PointerEventData>&)
  RT_RELAY(SimpleEvent1, OnDragEvent, OnDrag, const rt::Ref<rt::PointerEventData>&)
  RT_RELAY(SimpleEvent1, OnEndDragEvent, OnEndDrag, const rt::Ref<rt::PointerEventData>&)
};

// Of contacts listeners get the engine's record, of triggers the other collider, and of particles the other scene
// object. For each kind of contact there is a relay of all three moments, and one of each.
#define ALL_MOMENTS(Class, Receiver, Call, Data, ...) \
  RT_CONTACT_RELAY(Class, MonoEventHandler, SimpleEvent1, rt::Receiver, Call, rt::Data, __VA_ARGS__)
// Builds a relay for a single moment. The macro itself puts rt:: before the receiver and the data,
// so rows write Collision and not rt::Collision. For particles the data is SceneObject, which
// makes that row fit the same pattern.
#define ONE_MOMENT(Class, Receiver, Event, Call, Data)            \
  class Class : public MonoEventHandler, public rt::Receiver {    \
    RT_OBJECT(Class)                                              \
    RT_RELAY(SimpleEvent1, Event, Call, const rt::Ref<rt::Data>&) \
  };

// These four stand outside the list of rows, so each has its own RT_CLASS line in MonoEvents.cpp,
// and a fifth would need one too. The 2D pair passes an extra 2D on to RT_CONTACT_RELAY. In the
// rows below, 2D is part of the class and event names but not of the engine's call:
// OnCollisionEnter2DEvent belongs to OnCollisionEnter.
ALL_MOMENTS(MonoEventPhysicsCollision, CollisionReceiver, OnCollision, Collision)
ALL_MOMENTS(MonoEventPhysicsTrigger, TriggerReceiver, OnTrigger, Collider)
ALL_MOMENTS(MonoEventPhysicsCollision2D, CollisionReceiver2D, OnCollision, Collision2D, 2D)
ALL_MOMENTS(MonoEventPhysicsTrigger2D, TriggerReceiver2D, OnTrigger, Collider2D, 2D)
#define FRWK_CONTACT_EVENTS(X)                                                                                     \
  X(MonoEventParticleCollisionEvent, IParticleListener, OnParticleCollisionEvent, OnParticleHit, SceneObject)      \
  X(MonoEventPhysicsCollisionEnter, CollisionReceiver, OnCollisionEnterEvent, OnCollisionEnter, Collision)         \
  X(MonoEventPhysicsCollisionStay, CollisionReceiver, OnCollisionStayEvent, OnCollisionStay, Collision)            \
  X(MonoEventPhysicsCollisionExit, CollisionReceiver, OnCollisionExitEvent, OnCollisionExit, Collision)            \
  X(MonoEventPhysicsTriggerEnter, TriggerReceiver, OnTriggerEnterEvent, OnTriggerEnter, Collider)                  \
  X(MonoEventPhysicsTriggerStay, TriggerReceiver, OnTriggerStayEvent, OnTriggerStay, Collider)                     \
  X(MonoEventPhysicsTriggerExit, TriggerReceiver, OnTriggerExitEvent, OnTriggerExit, Collider)                     \
  X(MonoEventPhysicsCollisionEnter2D, CollisionReceiver2D, OnCollisionEnter2DEvent, OnCollisionEnter, Collision2D) \
  X(MonoEventPhysicsCollisionStay2D, CollisionReceiver2D, OnCollisionStay2DEvent, OnCollisionStay, Collision2D)    \
  X(MonoEventPhysicsCollisionExit2D, CollisionReceiver2D, OnCollisionExit2DEvent, OnCollisionExit, Collision2D)    \
  X(MonoEventPhysicsTriggerEnter2D, TriggerReceiver2D, OnTriggerEnter2DEvent, OnTriggerEnter, Collider2D)          \
  X(MonoEventPhysicsTriggerStay2D, TriggerReceiver2D, OnTriggerStay2DEvent, OnTriggerStay, Collider2D)             \
  X(MonoEventPhysicsTriggerExit2D, TriggerReceiver2D, OnTriggerExit2DEvent, OnTriggerExit, Collider2D)
FRWK_CONTACT_EVENTS(ONE_MOMENT)
#undef ALL_MOMENTS
#undef ONE_MOMENT

}  // namespace Ferrowick::MonoEvents
