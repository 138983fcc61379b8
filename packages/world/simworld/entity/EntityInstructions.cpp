/*
 * Evaluates an instruction that destroys an entity. The target is tried as the entity itself
 * first, and then as a component or scene object whose object carries one.
 */
#include "world/simworld/entity/EntityInstructions.h"

#include "engine/core/Describe.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IN_DestroySWEntity, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(target), RT_FIELD(alsoWipeData));

::Quillfox::EvalResult IN_DestroySWEntity::OnEvaluate(const ::Quillfox::TimeSession&) {
  const rt::Ref<rt::EngineObject> value = target ? target->GetValue() : nullptr;
  rt::Ref<SWEntity> entity = rt::Cast<SWEntity>(value);
  if (!entity) {
    const auto component = rt::Cast<rt::Component>(value);
    // A component leads to its object; a value that is no component may be the object itself.
    const rt::Ref<rt::SceneObject> object = component ? component->GetSceneObject() : rt::Cast<rt::SceneObject>(value);
    if (object) entity = object->GetComponent<SWEntity>();
  }
  if (!entity) return ::Quillfox::EvalResult::Failed;
  entity->Destroy(alsoWipeData->GetValue());
  return ::Quillfox::EvalResult::Success;
}

}  // namespace Kestrum::Nimbo::SimWorld
