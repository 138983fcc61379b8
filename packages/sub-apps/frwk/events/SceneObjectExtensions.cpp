#include "sub-apps/frwk/events/SceneObjectExtensions.h"

#include "engine/core/Describe.h"
#include "sub-apps/frwk/world/SEntity.h"
#include "sub-apps/frwk/world/SEntityRef.h"

void SceneObjectExtensions::UnHandleAllMonoEvents(const Object& sceneObject) {
  if (!sceneObject) return;
  for (auto& handler : sceneObject->GetComponents<Ferrowick::MonoEvents::MonoEventHandler>()) handler->UnHandleAll();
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
