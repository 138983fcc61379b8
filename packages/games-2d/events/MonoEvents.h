#pragma once
#include "engine/mouse/MouseListener.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "engine/scene/EditorHooks.h"
#include "engine/scene/Relay.h"
#include "games-2d/events/SimpleEvent.h"

// Components that hand the engine's calls on to listeners. SceneObjectExtension adds them where somebody listens; all
// but MonoEventOnMouse, which is added by hand. The listeners go with the component.
namespace Kestrum::Framework::Events::MonoEvents {

// A listener that comes after the start is never called.
class MonoEventStart : public rt::Relay {
  RT_OBJECT(MonoEventStart)
  RT_RELAY(SimpleEvent, StartEvent, OnStarted)
};

class MonoEventUpdate : public rt::Relay {
  RT_OBJECT(MonoEventUpdate)
  RT_RELAY(SimpleEvent, UpdateEvent, OnFrame)
};

class MonoEventFixedUpdate : public rt::Relay {
  RT_OBJECT(MonoEventFixedUpdate)
  RT_RELAY(SimpleEvent, FixedUpdateEvent, OnPhysicsStep)
};

class MonoEventLateUpdate : public rt::Relay {
  RT_OBJECT(MonoEventLateUpdate)
  RT_RELAY(SimpleEvent, LateUpdateEvent, OnLateFrame)
};

class MonoEventOnEnableDisable : public rt::Relay {
  RT_OBJECT(MonoEventOnEnableDisable)
  RT_RELAY(SimpleEvent, OnEnableEvent, OnEnabled)
  RT_RELAY(SimpleEvent, OnDisableEvent, OnDisabled)
};

class MonoEventOnDestroy : public rt::Relay {
  RT_OBJECT(MonoEventOnDestroy)
  RT_RELAY(SimpleEvent, OnDestroyEvent, OnDestroyed)
};

// Gives true when the app goes to the background, and false when it comes back.
class MonoEventOnPause : public rt::Relay {
  RT_OBJECT(MonoEventOnPause)
  RT_RELAY(SimpleEvent1, OnPauseEvent, OnPaused, bool)
};

// These four give the collision, or the other collider. The stay events come with every physics step.
RT_CONTACT_RELAY(MonoEventPhysicsCollision, rt::Relay, SimpleEvent1, rt::CollisionReceiver, OnCollision, rt::Collision)
RT_CONTACT_RELAY(MonoEventPhysicsCollision2D, rt::Relay, SimpleEvent1, rt::CollisionReceiver2D, OnCollision,
                 rt::Collision2D, 2D)
RT_CONTACT_RELAY(MonoEventPhysicsTrigger, rt::Relay, SimpleEvent1, rt::TriggerReceiver, OnTrigger, rt::Collider)
RT_CONTACT_RELAY(MonoEventPhysicsTrigger2D, rt::Relay, SimpleEvent1, rt::TriggerReceiver2D, OnTrigger, rt::Collider2D,
                 2D)

class MonoEventOnDrawGizmos : public rt::Relay, public rt::IEditorHooks {
  RT_OBJECT(MonoEventOnDrawGizmos)
  RT_RELAY(SimpleEvent, OnDrawGizmosEvent, OnDrawGizmos)
  RT_RELAY(SimpleEvent, OnDrawGizmosSelectedEvent, OnDrawGizmosSelected)
};

class MonoEventOnMouse : public rt::RelayOf<rt::MouseListener> {
  RT_OBJECT(MonoEventOnMouse)
  RT_RELAY(SimpleEvent, OnMouseDownEvent, OnMouseDown)
  RT_RELAY(SimpleEvent, OnMouseDragEvent, OnMouseDrag)
  RT_RELAY(SimpleEvent, OnMouseEnterEvent, OnMouseEnter)
  RT_RELAY(SimpleEvent, OnMouseExitEvent, OnMouseExit)
  RT_RELAY(SimpleEvent, OnMouseOverEvent, OnMouseOver)
  RT_RELAY(SimpleEvent, OnMouseUpEvent, OnMouseUp)
  RT_RELAY(SimpleEvent, OnMouseUpAsButtonEvent, OnMouseUpAsButton)
};

}  // namespace Kestrum::Framework::Events::MonoEvents
