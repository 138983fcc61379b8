#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"
#include "world/simworld/Fwd.h"

// What scripts do to the world's entities. An instruction fails where `entity` is no living entity.
namespace Kestrum::Nimbo::SimWorld {

// Emits a common event of the entity, which its reactions may answer before the instruction ends.
class IN_EmitSignal : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_EmitSignal)
  rt::Ref<::Quillfox::ComponentRef> entity;
  rt::Ref<::Quillfox::StringRef> eventName;  // a blank one fails

 protected:
  ::Quillfox::EvalResult OnEvaluate(const ::Quillfox::TimeSession& time) override;
};

class IN_SwitchState : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_SwitchState)
  rt::Ref<::Quillfox::ComponentRef> entity;
  std::string targetState = "Settle";

 protected:
  ::Quillfox::EvalResult OnEvaluate(const ::Quillfox::TimeSession& time) override;
};

// Destroys an entity, given as such or by its object or a component of that. It fails where there is none.
class IN_DestroySWEntity : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_DestroySWEntity)
  rt::Ref<::Quillfox::ObjectRef> target;
  rt::Ref<::Quillfox::BoolRef> alsoWipeData = ::Quillfox::VRef::Basic::Bool(true);

 protected:
  ::Quillfox::EvalResult OnEvaluate(const ::Quillfox::TimeSession& time) override;
};

}  // namespace Kestrum::Nimbo::SimWorld

namespace Kestrum::Nimbo::SimWorld::Instructions {

// Holds a place in scripts and always succeeds: it starts no craft, since it names no workflow. The action
// TriggerCraftActionConf does.
class IN_TryCraft : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_TryCraft)
  rt::Ref<::Quillfox::ComponentRef> entity;
};

}  // namespace Kestrum::Nimbo::SimWorld::Instructions
