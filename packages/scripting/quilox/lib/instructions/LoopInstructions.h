#pragma once
#include "scripting/quilox/lib/logics/TimelineInstruction.h"

namespace Quillfox::Lib {

// Plays a time line of instructions, its body, for as long as all its passes take. A body without duration is played
// once, whatever its number of loops; an endless one is played in every tick until the unit stops.
class BasicLoopInstruction : public TimelineInstruction<CompositeInstruction> {
  RT_OBJECT(BasicLoopInstruction)
  // Receives the number of each pass before it plays, and after every tick how many have been played.
  rt::Ref<IntRef> loopIndex = VRef::Basic::Int(0);

 protected:
  BasicLoopInstruction() = default;
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession& time) override;
};

class IN_ListForLoop : public BasicLoopInstruction {
  RT_OBJECT(IN_ListForLoop)
};

// Plays each tick's slice of the body once for every item of the list. A body that takes time is copied for each item,
// shares its variables with the others, and ends when the item leaves the list. A body that changes the list is an
// error.
//
// In a time line the loop gets the time that its body takes when the line starts, by the value that `item` has then.
// Where the items take times of their own, put an IN_Wait of the longest time beside the loop.
class IN_ListForeachLoop : public BasicLoopInstruction {
  RT_OBJECT(IN_ListForeachLoop)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<VariableReferenceBase> item;  // Receives each item before the body is played for it.
  // That of the item for which the body takes longest.
  float GetDuration() const override;

 protected:
  void BeforeReInitialize(ReInitializeOptions options) override;
  void OnBegin() override;
  void MeasureLines() override;
  std::vector<rt::Ref<InstructionStackCore>> GetLines() const override;
  bool PlayTo(float fullTime) override;

 private:
  struct Line {
    rt::Box item;
    rt::Ref<InstructionStackCore> body;
  };
  rt::Ref<InstructionStackCore> MakeCopy() const;
  // Gives each item its time line, in the order of the list. The first one's is `_core`.
  void ArrangeLines(UntypedList& items);

  std::vector<Line> _lines;  // of the last tick
  int _nextItem = 0;  // where a pause of the unit has interrupted the last walk
};

}  // namespace Quillfox::Lib
