#pragma once
#include "scripting/quilox/lib/logics/TimelineInstruction.h"

namespace Quillfox::Lib {

// Plays a time line of instructions, its body, for as long as all its passes take. A body without duration is played
// once, whatever its number of loops; an endless one is played in every tick until the unit stops.
class BasicLoopInstruction : public TimelineInstruction<CompositeInstruction> {
  RT_OBJECT(BasicLoopInstruction)
  rt::Ref<IntRef> loopIndex = VRef::Basic::Int(0);  // Receives the number of the body's pass after every tick.

 protected:
  BasicLoopInstruction() = default;
  EvalResult OnEvaluate(const TimeSession& time) override;
  void PlayTo(float) override {}
};

class IN_ListForLoop : public BasicLoopInstruction {
  RT_OBJECT(IN_ListForLoop)
 protected:
  void PlayTo(float fullTime) override;
};

// Plays each tick's slice of the body once for every item of the list. A body that changes the list is an error.
class IN_ListForeachLoop : public BasicLoopInstruction {
  RT_OBJECT(IN_ListForeachLoop)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<VariableReferenceBase> item;  // Receives each item before the body is played for it.

 protected:
  void PlayTo(float fullTime) override;
};

}  // namespace Quillfox::Lib
