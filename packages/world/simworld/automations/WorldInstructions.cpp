#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/slots/SlotConf.h"

// What scripts do to the world's entities. An instruction fails where `entity` is no living entity.
namespace Kestrum::Nimbo::SimWorld {

using ::Quillfox::EvalResult;
using ::Quillfox::TimeSession;

namespace {

rt::Ref<SWEntity> EntityIn(const rt::Ref<::Quillfox::ComponentRef>& variable) {
  return variable ? rt::Cast<SWEntity>(variable->GetValue()) : nullptr;
}

// Tells whether it lies in a slot that gives it no place and lets it roll.
bool IsInPit(const rt::Ref<SWEntity>& entity) {
  const rt::Ref<Slots::ISlotIOConf> slot = EntityMoves::FindSlot(entity);
  return slot && slot->GetStateOnPlaced() == EntityStates::Drop &&
         !Has(slot->GetResetPolicyOnPlaced(), ResetTransformPolicy::Position);
}

}  // namespace

// Emits a common event of the entity, which its reactions may answer before the instruction ends.
class IN_EmitSignal : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_EmitSignal)
  rt::Ref<::Quillfox::ComponentRef> entity;
  rt::Ref<::Quillfox::StringRef> eventName;  // a blank one fails

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<SWEntity> target = EntityIn(entity);
    RecordText name = eventName ? eventName->GetValue() : std::nullopt;
    if (!target || rt::IsBlank(OrEmpty(name))) return EvalResult::Failed;
    EntitySignalHelper::Emit(target, *name);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_EmitSignal, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(entity), RT_FIELD(eventName));

// Who is to drop or fall leaves its slot first, but not a pit, which lets its marbles roll where they are.
class IN_SwitchState : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_SwitchState)
  rt::Ref<::Quillfox::ComponentRef> entity;
  std::string targetState = "Settle";

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<SWEntity> target = EntityIn(entity);
    if (!target) return EvalResult::Failed;
    const bool falls = targetState == EntityStates::Drop || targetState == EntityStates::Fall;
    if (falls && EntityMoves::IsHeld(target) && !IsInPit(target))
      EntityRelationship::RemoveFromParent(target, EntityExtensions::GetStage(target), true);
    EntityStateExtensions::GotoState(target, targetState);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_SwitchState, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(entity), RT_FIELD(targetState));

// Destroys an entity, given as such or by its object or a component of that. It fails where there is none.
class IN_DestroySWEntity : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_DestroySWEntity)
  rt::Ref<::Quillfox::ObjectRef> target;
  rt::Ref<::Quillfox::BoolRef> alsoWipeData = ::Quillfox::VRef::Basic::Bool(true);

  EvalResult OnEvaluate(const TimeSession&) override {
    const rt::Ref<rt::EngineObject> value = target ? target->GetValue() : nullptr;
    rt::Ref<SWEntity> entity = rt::Cast<SWEntity>(value);
    if (!entity) {
      const auto component = rt::Cast<rt::Component>(value);
      const rt::Ref<rt::SceneObject> object =
          component ? component->GetSceneObject() : rt::Cast<rt::SceneObject>(value);
      if (object) entity = object->GetComponent<SWEntity>();
    }
    if (!entity) return EvalResult::Failed;
    entity->Destroy(alsoWipeData->GetValue());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_DestroySWEntity, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(target), RT_FIELD(alsoWipeData));

}  // namespace Kestrum::Nimbo::SimWorld

namespace Kestrum::Nimbo::SimWorld::Instructions {

// Holds a place in scripts and always succeeds: it starts no craft, since it names no workflow. The action
// TriggerCraftActionConf does.
class IN_TryCraft : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_TryCraft)
  rt::Ref<::Quillfox::ComponentRef> entity;
};
RT_CLASS(IN_TryCraft, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(entity));

}  // namespace Kestrum::Nimbo::SimWorld::Instructions
