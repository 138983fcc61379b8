#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"

namespace Kestrum::Nimbo::SimWorld {

// Destroys an entity, given as such or by its object or a component of that. It fails where there is none.
class IN_DestroySWEntity : public ::Quillfox::BasicInstruction {
  RT_OBJECT(IN_DestroySWEntity)
  rt::Ref<::Quillfox::ObjectRef> target;
  rt::Ref<::Quillfox::BoolRef> alsoWipeData = ::Quillfox::VRef::Basic::Bool(true);

 protected:
  ::Quillfox::EvalResult OnEvaluate(const ::Quillfox::TimeSession& time) override;
};

}  // namespace Kestrum::Nimbo::SimWorld
