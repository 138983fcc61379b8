#include "sub-apps/frwk/events/SceneObjectExtensions.h"

#include "engine/core/Describe.h"
#include "sub-apps/frwk/events/MonoEvents.h"
#include "sub-apps/frwk/events/UIProxies.h"
#include "sub-apps/frwk/world/SEntity.h"
#include "sub-apps/frwk/world/SEntityRef.h"

using namespace Ferrowick::MonoEvents;

// Which event of which component each pair of operations is about.
#define FRWK_HANDLE(Operation, Handler, Event, ...)                                                           \
  void SceneObjectExtensions::Handle##Operation(const Object& sceneObject, rt::Action<__VA_ARGS__> action) {  \
    if (sceneObject) sceneObject->GetOrAddComponent<Handler>()->Get##Event()->AddListener(std::move(action)); \
  }
#define FRWK_LISTEN(Operation, Handler, Event, ...)                                                                   \
  FRWK_HANDLE(Operation, Handler, Event, __VA_ARGS__)                                                                 \
  void SceneObjectExtensions::UnHandle##Operation(const Object& sceneObject, const rt::Action<__VA_ARGS__>& action) { \
    auto handler = sceneObject ? sceneObject->GetComponent<Handler>() : nullptr;                                      \
    if (handler) handler->Get##Event()->RemoveListener(action);                                                       \
  }

FRWK_LISTEN(StartEvent, MonoEventStart, StartEvent)
FRWK_LISTEN(UpdateEvent, MonoEventUpdate, UpdateEvent)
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
FRWK_LISTEN(OnBeginDrag, MonoEventDrag, OnBeginDragEvent, rt::Box)
FRWK_LISTEN(OnDrag, MonoEventDrag, OnDragEvent, rt::Box)
FRWK_LISTEN(OnEndDrag, MonoEventDrag, OnEndDragEvent, rt::Box)

void SceneObjectExtensions::UnHandleAllMonoEvents(const Object& sceneObject) {
  if (!sceneObject) return;
  for (auto& handler : sceneObject->GetComponents<MonoEventHandler>()) handler->UnHandleAll();
}

using Ferrowick::UIProxies::UIEventHandleManager;

void SceneObjectExtensions::HandleUIEvents(const Object& sceneObject, std::span<const UIEventHandleData> datas) {
  UIEventHandleManager::RegisterHandlers(sceneObject, datas);
}
void SceneObjectExtensions::HandleUIEvent(const Object& sceneObject, const UIEventHandleData& data) {
  UIEventHandleManager::RegisterHandler(sceneObject, data);
}
void SceneObjectExtensions::UnHandleUIEvents(const Object& sceneObject, std::span<const UIEventHandleData> datas) {
  UIEventHandleManager::UnRegisterHandlers(sceneObject, datas);
}
void SceneObjectExtensions::UnHandleUIEvent(const Object& sceneObject, const UIEventHandleData& data) {
  UIEventHandleManager::UnRegisterHandler(sceneObject, data);
}

namespace Ferrowick {

rt::Ref<SEntity> SceneObjectExtensions::EntityRef(const rt::Ref<rt::SceneObject>& sceneObject) {
  auto link = sceneObject ? sceneObject->GetComponent<SEntityRef>() : nullptr;
  return link ? rt::Cast<SEntity>(link->GetTarget()) : nullptr;
}

void SceneObjectExtensions::EntityRef(const rt::Ref<rt::SceneObject>& sceneObject, const rt::Ref<SEntity>& entity) {
  if (!sceneObject) return;
  auto link = sceneObject->GetComponent<SEntityRef>();
  if (!link && !entity.IsNull()) link = sceneObject->AddComponent<SEntityRef>();
  if (link) link->__SetInstance__(entity);
}

RT_CLASS(VisualInspector, RT_BASES(rt::Component));

}  // namespace Ferrowick
