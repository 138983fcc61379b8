#include "world/simworld/automations/WorldInstructions.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IN_EmitSignal, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(entity), RT_FIELD(eventName));
RT_CLASS(IN_DestroySWEntity, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(target), RT_FIELD(alsoWipeData));
RT_CLASS(IN_SwitchState, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(entity), RT_FIELD(targetState));
RT_CLASS(Instructions::IN_TryCraft, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(entity));

using ::Quillfox::EvalResult;

namespace {

rt::Ref<SWEntity> EntityIn(const rt::Ref<::Quillfox::ComponentRef>& variable) {
  return variable ? rt::Cast<SWEntity>(variable->GetValue()) : nullptr;
}

}  // namespace

EvalResult IN_EmitSignal::OnEvaluate(const ::Quillfox::TimeSession&) {
  rt::Ref<SWEntity> target = EntityIn(entity);
  RecordText name = eventName ? eventName->GetValue() : std::nullopt;
  if (!target || rt::IsBlank(OrEmpty(name))) return EvalResult::Failed;
  EntitySignalHelper::Emit(target, *name);
  return EvalResult::Success;
}

EvalResult IN_SwitchState::OnEvaluate(const ::Quillfox::TimeSession&) {
  rt::Ref<SWEntity> target = EntityIn(entity);
  if (!target) return EvalResult::Failed;
  EntityStateExtensions::GotoState(target, targetState);
  return EvalResult::Success;
}

EvalResult IN_DestroySWEntity::OnEvaluate(const ::Quillfox::TimeSession&) {
  const rt::Ref<rt::EngineObject> value = target ? target->GetValue() : nullptr;
  rt::Ref<SWEntity> entity = rt::Cast<SWEntity>(value);
  if (!entity) {
    const auto component = rt::Cast<rt::Component>(value);
    const rt::Ref<rt::SceneObject> object = component ? component->GetSceneObject() : rt::Cast<rt::SceneObject>(value);
    if (object) entity = object->GetComponent<SWEntity>();
  }
  if (!entity) return EvalResult::Failed;
  entity->Destroy(alsoWipeData->GetValue());
  return EvalResult::Success;
}

}  // namespace Kestrum::Nimbo::SimWorld
