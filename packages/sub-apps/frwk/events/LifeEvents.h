/*
 * Passes the engine's calls for frames, lifetime, pause and drawing on to listeners, with one
 * component class for each concern. FRWK_EVENT makes an event together with its component and
 * notes in the base how to clear it; an override then does no more than trigger that event. The
 * base is built first, so its list of clearings is ready by then.
 */
#pragma once
#include "sub-apps/frwk/events/MonoEventHandler.h"

// Frames, and what happens to the object and the app.
namespace Ferrowick::MonoEvents {

class MonoEventStart : public MonoEventHandler {
  // FRWK_EVENT ends in a private section, so the getter is public while the override is reached
  // through the base class.
  RT_OBJECT(MonoEventStart)
  FRWK_EVENT(SimpleEvent, StartEvent)
  void OnStarted() override { _StartEvent->Trigger(); }
};

class MonoEventUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventUpdate)
  FRWK_EVENT(SimpleEvent, UpdateEvent)
  void OnFrame() override { _UpdateEvent->Trigger(); }
};

class MonoEventFixedUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventFixedUpdate)
  FRWK_EVENT(SimpleEvent, FixedUpdateEvent)
  void OnPhysicsStep() override { _FixedUpdateEvent->Trigger(); }
};

class MonoEventLateUpdate : public MonoEventHandler {
  RT_OBJECT(MonoEventLateUpdate)
  FRWK_EVENT(SimpleEvent, LateUpdateEvent)
  void OnLateFrame() override { _LateUpdateEvent->Trigger(); }
};

class MonoEventOnDestroy : public MonoEventHandler {
  RT_OBJECT(MonoEventOnDestroy)
  FRWK_EVENT(SimpleEvent, OnDestroyEvent)
  void OnDestroyed() override {
    // Listeners must hear of the end before they are removed.
    _OnDestroyEvent->Trigger();
    // This override replaces that of MonoEventHandler, which would have done the clearing.
    UnHandleAll();
  }
};

class MonoEventOnEnableDisable : public MonoEventHandler {
  RT_OBJECT(MonoEventOnEnableDisable)
  FRWK_EVENT(SimpleEvent, OnEnableEvent)
  FRWK_EVENT(SimpleEvent, OnDisableEvent)
  void OnEnabled() override { _OnEnableEvent->Trigger(); }
  void OnDisabled() override { _OnDisableEvent->Trigger(); }
};

// The app was paused (true) or goes on (false).
class MonoEventOnPause : public MonoEventHandler {
  RT_OBJECT(MonoEventOnPause)
  FRWK_EVENT(SimpleEvent1, OnPauseEvent)
  void OnPaused(bool paused) override { _OnPauseEvent->Trigger(paused); }
};

class MonoEventOnGUI : public MonoEventHandler {
  RT_OBJECT(MonoEventOnGUI)
  FRWK_EVENT(SimpleEvent, OnGUIEvent)
  void OnImmediateGui() override { _OnGUIEvent->Trigger(); }
};

// Editors send these messages while they draw their marks for an object.
class MonoEventOnDrawGizmos : public MonoEventHandler {
  // The two methods below override nothing; messages find them by name.
  RT_OBJECT(MonoEventOnDrawGizmos)
  FRWK_EVENT(SimpleEvent, OnDrawGizmosEvent)
  FRWK_EVENT(SimpleEvent, OnDrawGizmosSelectedEvent)
  void OnDrawGizmos() { _OnDrawGizmosEvent->Trigger(); }
  void OnDrawGizmosSelected() { _OnDrawGizmosSelectedEvent->Trigger(); }
};

}  // namespace Ferrowick::MonoEvents
