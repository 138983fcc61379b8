#pragma once
#include "sub-apps/frwk/events/MonoEvents.h"
#include "sub-apps/frwk/events/UIProxies.h"

// Listens to the engine's calls to a scene object without a component of one's own:
//
//   SceneObjectExtensions::HandleOnTriggerEnterEvent(door, {this, &Guard::OnEnter});     void OnEnter(rt::Box other)
//
// For absent objects nothing happens.
class SceneObjectExtensions {
  using Object = rt::Ref<rt::SceneObject>;
#define FRWK_HANDLE(Operation, Handler, Event, ...)                                          \
  static void Handle##Operation(const Object& sceneObject, rt::Action<__VA_ARGS__> action) { \
    if (!sceneObject) return;                                                                \
    auto handler = sceneObject->GetOrAddComponent<Ferrowick::MonoEvents::Handler>();         \
    handler->Get##Event()->AddListener(std::move(action));                                   \
  }
#define FRWK_LISTEN(Operation, Handler, Event, ...)                                                     \
  FRWK_HANDLE(Operation, Handler, Event, __VA_ARGS__)                                                   \
  static void UnHandle##Operation(const Object& sceneObject, const rt::Action<__VA_ARGS__>& action) {   \
    auto handler = sceneObject ? sceneObject->GetComponent<Ferrowick::MonoEvents::Handler>() : nullptr; \
    if (handler) handler->Get##Event()->RemoveListener(action);                                         \
  }

 public:
  // Which event of which component each operation is about.
  FRWK_LISTEN(StartEvent, MonoEventStart, StartEvent)
  FRWK_LISTEN(UpdateEvent, MonoEventUpdate, UpdateEvent)
  static void UnHandUpdateEvent(const Object& sceneObject, const rt::Action<>& action) {
    UnHandleUpdateEvent(sceneObject, action);
  }
  FRWK_LISTEN(FixedUpdateEvent, MonoEventFixedUpdate, FixedUpdateEvent)
  FRWK_LISTEN(LateUpdateEvent, MonoEventLateUpdate, LateUpdateEvent)
  FRWK_LISTEN(OnDestroyEvent, MonoEventOnDestroy, OnDestroyEvent)
  FRWK_LISTEN(OnEnableEvent, MonoEventOnEnableDisable, OnEnableEvent)
  FRWK_LISTEN(OnDisableEvent, MonoEventOnEnableDisable, OnDisableEvent)
  FRWK_LISTEN(ApplicationPauseEvent, MonoEventOnPause, OnPauseEvent, rt::Box)

  FRWK_LISTEN(OnCollisionEnterEvent, MonoEventPhysicsCollisionEnter, OnCollisionEnterEvent, rt::Box)
  FRWK_LISTEN(OnCollisionStayEvent, MonoEventPhysicsCollisionStay, OnCollisionStayEvent, rt::Box)
  FRWK_LISTEN(OnCollisionExitEvent, MonoEventPhysicsCollisionExit, OnCollisionExitEvent, rt::Box)
  FRWK_LISTEN(OnTriggerEnterEvent, MonoEventPhysicsTriggerEnter, OnTriggerEnterEvent, rt::Box)
  FRWK_LISTEN(OnTriggerStayEvent, MonoEventPhysicsTriggerStay, OnTriggerStayEvent, rt::Box)
  FRWK_LISTEN(OnTriggerExitEvent, MonoEventPhysicsTriggerExit, OnTriggerExitEvent, rt::Box)
  FRWK_LISTEN(OnCollisionEnter2D, MonoEventPhysicsCollisionEnter2D, OnCollisionEnter2DEvent, rt::Box)
  FRWK_LISTEN(OnCollisionStay2D, MonoEventPhysicsCollisionStay2D, OnCollisionStay2DEvent, rt::Box)
  FRWK_LISTEN(OnCollisionExit2D, MonoEventPhysicsCollisionExit2D, OnCollisionExit2DEvent, rt::Box)
  // These listeners leave with all others, or through the event of the handler itself.
  FRWK_HANDLE(OnTriggerEnter2D, MonoEventPhysicsTriggerEnter2D, OnTriggerEnter2DEvent, rt::Box)
  FRWK_HANDLE(OnTriggerStay2D, MonoEventPhysicsTriggerStay2D, OnTriggerStay2DEvent, rt::Box)
  FRWK_HANDLE(OnTriggerExit2D, MonoEventPhysicsTriggerExit2D, OnTriggerExit2DEvent, rt::Box)
  FRWK_LISTEN(OnParticleCollision, MonoEventParticleCollisionEvent, OnParticleCollisionEvent, rt::Box)

  FRWK_LISTEN(OnBecameVisibleEvent, MonoEventOnBecameVisibleInvisible, OnBecameVisibleEvent)
  FRWK_LISTEN(OnBecameInvisibleEvent, MonoEventOnBecameVisibleInvisible, OnBecameInvisibleEvent)
  FRWK_LISTEN(OnWillRenderObjectEvent, MonoEventOnWillRenderObject, OnWillRenderObjectEvent)
  FRWK_LISTEN(OnPreCullEvent, MonoEventOnPreCull, PreCullEvent)
  FRWK_LISTEN(OnPreRenderEvent, MonoEventOnPreRender, PreRenderEvent)
  FRWK_LISTEN(OnDrawGizmosEvent, MonoEventOnDrawGizmos, OnDrawGizmosEvent)
  FRWK_LISTEN(OnDrawGizmosSelectedEvent, MonoEventOnDrawGizmos, OnDrawGizmosSelectedEvent)
  FRWK_LISTEN(OnGUI, MonoEventOnGUI, OnGUIEvent)
  // The handlers of these events get the pointer's event data.
  FRWK_LISTEN(OnBeginDrag, MonoEventDrag, OnBeginDragEvent, rt::Box)
  FRWK_LISTEN(OnDrag, MonoEventDrag, OnDragEvent, rt::Box)
  FRWK_LISTEN(OnEndDrag, MonoEventDrag, OnEndDragEvent, rt::Box)
#undef FRWK_LISTEN
#undef FRWK_HANDLE

  static void UnHandleAllMonoEvents(const Object& sceneObject);

  // Events of the UI, see sub-apps/frwk/events/UIProxies.h. These are not among the "mono events".
  using UIEventHandleData = Ferrowick::UIProxies::UIEventHandleData;
  using UIEvents = Ferrowick::UIProxies::UIEventHandleManager;
  static void HandleUIEvents(const Object& sceneObject, std::span<const UIEventHandleData> datas) {
    UIEvents::RegisterHandlers(sceneObject, datas);
  }
  static void HandleUIEvent(const Object& sceneObject, const UIEventHandleData& data) {
    UIEvents::RegisterHandler(sceneObject, data);
  }
  static void UnHandleUIEvents(const Object& sceneObject, std::span<const UIEventHandleData> datas) {
    UIEvents::UnRegisterHandlers(sceneObject, datas);
  }
  static void UnHandleUIEvent(const Object& sceneObject, const UIEventHandleData& data) {
    UIEvents::UnRegisterHandler(sceneObject, data);
  }
};

namespace Ferrowick {

class SEntity;

class SceneObjectExtensions {
 public:
  // The entity that is bound to a scene object.
  static rt::Ref<SEntity> EntityRef(const rt::Ref<rt::SceneObject>& sceneObject);
  static void EntityRef(const rt::Ref<rt::SceneObject>& sceneObject, const rt::Ref<SEntity>& entity);
};

// For tools that show data beside a scene object. They do nothing by themselves.
class VisualInspector : public rt::Component {
  RT_OBJECT(VisualInspector)
};
class InspectorExtension {
 public:
  static void BindInspector(const rt::Box& data, const rt::Ref<rt::SceneObject>& sceneObject) {}
};

}  // namespace Ferrowick
