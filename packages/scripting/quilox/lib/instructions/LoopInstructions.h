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
};

class IN_ListForLoop : public BasicLoopInstruction {
  RT_OBJECT(IN_ListForLoop)
};

// Plays each tick's slice of the body once for every item of the list. In a body that takes time, each item has clips
// of its own, which share their variables and go with the item wherever it stands in the list by then. A body that
// changes the list is an error.
class IN_ListForeachLoop : public BasicLoopInstruction {
  RT_OBJECT(IN_ListForeachLoop)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<VariableReferenceBase> item;  // Receives each item before the body is played for it.

 protected:
  void BeforeReInitialize(ReInitializeOptions options) override;
  void OnBegin() override;
  bool PlayTo(float fullTime) override;

 private:
  rt::Ref<InstructionStackCore> MakeCopy();
  void ArrangeClips(UntypedList& items);
  const rt::Ref<InstructionStackCore>& GetLine(size_t index) const { return index == 0 ? _core : _copies[index - 1]; }

  std::vector<rt::Box> _owners;  // the item of each time line; behind the list's own stand those that have left it
  size_t _linesInUse = 1;
  int _nextItem = 0;  // where a pause of the unit has interrupted the last walk
};

}  // namespace Quillfox::Lib
