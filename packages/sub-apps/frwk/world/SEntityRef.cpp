/*
 * Ties an entity's life to its scene object: destroying the component disposes the entity, unless
 * BreakRef has emptied the link before.
 */
#include "sub-apps/frwk/world/SEntityRef.h"

#include "engine/core/Describe.h"

namespace Ferrowick {

void SEntityRef::BreakRef(const rt::Ref<rt::SceneObject>& go, bool destroyRefScriptImmediately) {
  for (auto& link : go->GetComponentsInChildren<SEntityRef>()) {
    if (destroyRefScriptImmediately)
      link->DestroyImmediate();
    else
      link->_target = nullptr;
  }
}

void SEntityRef::OnDestroyed() {
  // Emptied before the disposal, so a nested call finds nothing left to dispose.
  rt::Ref<ISObject> target = std::exchange(_target, nullptr);
  if (!target.IsNull() && !target->GetDestroyed()) target->Dispose();
}

RT_CLASS(SEntityRef, RT_BASES(rt::Component));

}  // namespace Ferrowick
