#pragma once
#include "engine/mouse/MouseListener.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "engine/scene/EditorHooks.h"
#include "games-2d/events/SimpleEvent.h"

// Components that hand the engine's calls on to listeners. SceneObjectExtension adds them where somebody listens; all
// but MonoEventOnMouse, which is added by hand. The listeners go with the component.
namespace Kestrum::Framework::Events::MonoEvents {

// A listener that comes after the start is never called.
class MonoEventStart : public rt::Behaviour {
  RT_OBJECT(MonoEventStart)
  SimpleEvent StartEvent;

 protected:
  void OnStarted() override { StartEvent.Trigger(); }
  void OnDestroyed() override { StartEvent.RemoveAllListeners(); }
};

class MonoEventUpdate : public rt::Behaviour {
  RT_OBJECT(MonoEventUpdate)
  SimpleEvent UpdateEvent;

 protected:
  void OnFrame() override { UpdateEvent.Trigger(); }
  void OnDestroyed() override { UpdateEvent.RemoveAllListeners(); }
};

class MonoEventFixedUpdate : public rt::Behaviour {
  RT_OBJECT(MonoEventFixedUpdate)
  SimpleEvent FixedUpdateEvent;

 protected:
  void OnPhysicsStep() override { FixedUpdateEvent.Trigger(); }
  void OnDestroyed() override { FixedUpdateEvent.RemoveAllListeners(); }
};

class MonoEventLateUpdate : public rt::Behaviour {
  RT_OBJECT(MonoEventLateUpdate)
  SimpleEvent LateUpdateEvent;

 protected:
  void OnLateFrame() override { LateUpdateEvent.Trigger(); }
  void OnDestroyed() override { LateUpdateEvent.RemoveAllListeners(); }
};

class MonoEventOnEnableDisable : public rt::Behaviour {
  RT_OBJECT(MonoEventOnEnableDisable)
  SimpleEvent OnEnableEvent, OnDisableEvent;

 protected:
  void OnEnabled() override { OnEnableEvent.Trigger(); }
  void OnDisabled() override { OnDisableEvent.Trigger(); }
  void OnDestroyed() override;
};

class MonoEventOnDestroy : public rt::Behaviour {
  RT_OBJECT(MonoEventOnDestroy)
  SimpleEvent OnDestroyEvent;

 protected:
  void OnDestroyed() override;
};

// Gives true when the app goes to the background, and false when it comes back.
class MonoEventOnPause : public rt::Behaviour {
  RT_OBJECT(MonoEventOnPause)
  SimpleEvent1 OnPauseEvent;

 protected:
  void OnPaused(bool paused) override { OnPauseEvent.Trigger(paused); }
  void OnDestroyed() override { OnPauseEvent.RemoveAllListeners(); }
};

// The next four give the collision, or the other collider. The stay events come with every physics step.
class MonoEventPhysicsCollision : public rt::Behaviour, public rt::CollisionReceiver {
  RT_OBJECT(MonoEventPhysicsCollision)
  SimpleEvent1 OnCollisionEnterEvent, OnCollisionStayEvent, OnCollisionExitEvent;
  void OnCollisionEnter(const rt::Ref<rt::Collision>& other) override { OnCollisionEnterEvent.Trigger(other); }
  void OnCollisionStay(const rt::Ref<rt::Collision>& other) override { OnCollisionStayEvent.Trigger(other); }
  void OnCollisionExit(const rt::Ref<rt::Collision>& other) override { OnCollisionExitEvent.Trigger(other); }

 protected:
  void OnDestroyed() override;
};

class MonoEventPhysicsCollision2D : public rt::Behaviour, public rt::CollisionReceiver2D {
  RT_OBJECT(MonoEventPhysicsCollision2D)
  SimpleEvent1 OnCollisionEnter2DEvent, OnCollisionStay2DEvent, OnCollisionExit2DEvent;
  void OnCollisionEnter(const rt::Ref<rt::Collision2D>& other) override { OnCollisionEnter2DEvent.Trigger(other); }
  void OnCollisionStay(const rt::Ref<rt::Collision2D>& other) override { OnCollisionStay2DEvent.Trigger(other); }
  void OnCollisionExit(const rt::Ref<rt::Collision2D>& other) override { OnCollisionExit2DEvent.Trigger(other); }

 protected:
  void OnDestroyed() override;
};

class MonoEventPhysicsTrigger : public rt::Behaviour, public rt::TriggerReceiver {
  RT_OBJECT(MonoEventPhysicsTrigger)
  SimpleEvent1 OnTriggerEnterEvent, OnTriggerStayEvent, OnTriggerExitEvent;
  void OnTriggerEnter(const rt::Ref<rt::Collider>& other) override { OnTriggerEnterEvent.Trigger(other); }
  void OnTriggerStay(const rt::Ref<rt::Collider>& other) override { OnTriggerStayEvent.Trigger(other); }
  void OnTriggerExit(const rt::Ref<rt::Collider>& other) override { OnTriggerExitEvent.Trigger(other); }

 protected:
  void OnDestroyed() override;
};

class MonoEventPhysicsTrigger2D : public rt::Behaviour, public rt::TriggerReceiver2D {
  RT_OBJECT(MonoEventPhysicsTrigger2D)
  SimpleEvent1 OnTriggerEnter2DEvent, OnTriggerStay2DEvent, OnTriggerExit2DEvent;
  void OnTriggerEnter(const rt::Ref<rt::Collider2D>& other) override { OnTriggerEnter2DEvent.Trigger(other); }
  void OnTriggerStay(const rt::Ref<rt::Collider2D>& other) override { OnTriggerStay2DEvent.Trigger(other); }
  void OnTriggerExit(const rt::Ref<rt::Collider2D>& other) override { OnTriggerExit2DEvent.Trigger(other); }

 protected:
  void OnDestroyed() override;
};

class MonoEventOnDrawGizmos : public rt::Behaviour, public rt::IEditorHooks {
  RT_OBJECT(MonoEventOnDrawGizmos)
  SimpleEvent OnDrawGizmosEvent, OnDrawGizmosSelectedEvent;
  void OnDrawGizmos() override { OnDrawGizmosEvent.Trigger(); }
  void OnDrawGizmosSelected() override { OnDrawGizmosSelectedEvent.Trigger(); }

 protected:
  void OnDestroyed() override;
};

class MonoEventOnMouse : public rt::MouseListener {
  RT_OBJECT(MonoEventOnMouse)
  SimpleEvent OnMouseDownEvent, OnMouseDragEvent, OnMouseEnterEvent, OnMouseExitEvent, OnMouseOverEvent, OnMouseUpEvent,
      OnMouseUpAsButtonEvent;

 protected:
  void OnMouseDown() override { OnMouseDownEvent.Trigger(); }
  void OnMouseDrag() override { OnMouseDragEvent.Trigger(); }
  void OnMouseEnter() override { OnMouseEnterEvent.Trigger(); }
  void OnMouseExit() override { OnMouseExitEvent.Trigger(); }
  void OnMouseOver() override { OnMouseOverEvent.Trigger(); }
  void OnMouseUp() override { OnMouseUpEvent.Trigger(); }
  void OnMouseUpAsButton() override { OnMouseUpAsButtonEvent.Trigger(); }
  void OnDestroyed() override;
};

}  // namespace Kestrum::Framework::Events::MonoEvents
