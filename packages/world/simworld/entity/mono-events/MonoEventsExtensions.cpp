/*
 * Adds and removes listeners for the engine's calls to a scene object, by way of hidden relay
 * components. Each entry of the list below becomes a pair of methods. The first finds the relay or
 * adds it, then adds the listener; the second only looks for the relay, so that removing a
 * listener creates nothing. A relay stays on the object when its last listener is gone, and the
 * next listener uses it again.
 */
#include "world/simworld/entity/mono-events/MonoEventsExtensions.h"

#include "world/simworld/entity/mono-events/MonoEventHandlers.h"

namespace Kestrum::Nimbo::SimWorld {

using namespace MonoEvents;

// Which event of which component each pair of operations is about.
#define SW_LISTEN(Operation, Handler, Event, ...)                                                                    \
  void MonoEventsExtensions::Handle##Operation(const Object& sceneObject, rt::Action<__VA_ARGS__> action) {          \
    if (sceneObject) sceneObject->GetOrAddComponent<Handler>()->Get##Event()->AddListener(std::move(action));        \
  }                                                                                                                  \
  void MonoEventsExtensions::UnHandle##Operation(const Object& sceneObject, const rt::Action<__VA_ARGS__>& action) { \
    const rt::Ref<Handler> handler = sceneObject ? sceneObject->GetComponent<Handler>() : nullptr;                   \
    if (handler) handler->Get##Event()->RemoveListener(action);                                                      \
  }

// An entry names the operation, the component, the event and what the listener gets. The first one
// defines HandleUpdateEvent and UnHandleUpdateEvent, which work on GetUpdateEvent of
// MonoEventUpdate. Operations and argument types must agree with the list in the header, or the
// definitions match no declaration. The 2D operations lack the word Event that their events have.
SW_LISTEN(UpdateEvent, MonoEventUpdate, UpdateEvent)
SW_LISTEN(FixedUpdateEvent, MonoEventFixedUpdate, FixedUpdateEvent)
SW_LISTEN(LateUpdateEvent, MonoEventLateUpdate, LateUpdateEvent)
SW_LISTEN(OnEnableEvent, MonoEventOnEnableDisable, OnEnableEvent)
SW_LISTEN(OnDisableEvent, MonoEventOnEnableDisable, OnDisableEvent)
SW_LISTEN(ApplicationPauseEvent, MonoEventOnPause, OnPauseEvent, bool)
SW_LISTEN(OnCollisionEnterEvent, MonoEventPhysicsCollision, OnCollisionEnterEvent, rt::Ref<rt::Collision>)
SW_LISTEN(OnCollisionStayEvent, MonoEventPhysicsCollision, OnCollisionStayEvent, rt::Ref<rt::Collision>)
SW_LISTEN(OnCollisionExitEvent, MonoEventPhysicsCollision, OnCollisionExitEvent, rt::Ref<rt::Collision>)
SW_LISTEN(OnTriggerEnterEvent, MonoEventPhysicsTrigger, OnTriggerEnterEvent, rt::Ref<rt::Collider>)
SW_LISTEN(OnTriggerStayEvent, MonoEventPhysicsTrigger, OnTriggerStayEvent, rt::Ref<rt::Collider>)
SW_LISTEN(OnTriggerExitEvent, MonoEventPhysicsTrigger, OnTriggerExitEvent, rt::Ref<rt::Collider>)
SW_LISTEN(OnCollisionEnter2D, MonoEventPhysicsCollision2D, OnCollisionEnter2DEvent, rt::Ref<rt::Collision2D>)
SW_LISTEN(OnCollisionStay2D, MonoEventPhysicsCollision2D, OnCollisionStay2DEvent, rt::Ref<rt::Collision2D>)
SW_LISTEN(OnCollisionExit2D, MonoEventPhysicsCollision2D, OnCollisionExit2DEvent, rt::Ref<rt::Collision2D>)
SW_LISTEN(OnTriggerEnter2D, MonoEventPhysicsTrigger2D, OnTriggerEnter2DEvent, rt::Ref<rt::Collider2D>)
SW_LISTEN(OnTriggerStay2D, MonoEventPhysicsTrigger2D, OnTriggerStay2DEvent, rt::Ref<rt::Collider2D>)
SW_LISTEN(OnTriggerExit2D, MonoEventPhysicsTrigger2D, OnTriggerExit2DEvent, rt::Ref<rt::Collider2D>)

void MonoEventsExtensions::UnHandleAllMonoEvents(const Object& sceneObject) {
  if (!sceneObject) return;
  // This drops the listeners of other callers too. To take off a single one, use its UnHandle
  // method with an equal action.
  for (const rt::Ref<MonoEventHandler>& handler : sceneObject->GetComponents<MonoEventHandler>())
    handler->UnHandleAll();
}

}  // namespace Kestrum::Nimbo::SimWorld
