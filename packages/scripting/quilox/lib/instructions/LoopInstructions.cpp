#include "scripting/quilox/lib/instructions/LoopInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

LIB_CLASS(BasicLoopInstruction, CompositeInstruction, RT_BASES(Quillfox::ITimebasedInstruction), RT_FIELD(loopIndex),
          RT_FIELD(_core).Hidden().With(rt::Serialized));
LIB_CLASS(IN_ListForLoop, BasicLoopInstruction);
LIB_CLASS(IN_ListForeachLoop, BasicLoopInstruction, BY_REFERENCE(list), BY_REFERENCE(item));

namespace Quillfox::Lib {

EvalResult BasicLoopInstruction::OnEvaluate(const TimeSession& time) {
  EvalResult result = TimelineInstruction::OnEvaluate(time);
  loopIndex->SetValue(_core->GetCurrentLoopCount());
  return result;
}

void IN_ListForLoop::PlayTo(float fullTime) { GetCore()->FullProcessClips(fullTime, false, false); }

void IN_ListForeachLoop::PlayTo(float fullTime) {
  rt::Ref<UntypedList> items = Fields::ListIn(list);
  if (!items) return;
  rt::Ref<InstructionStackCore> body = GetCore();
  float startTime = body->GetCurrentFullTime();
  int startPass = body->GetCurrentLoopCount();
  uint32_t version = items->GetVersion();
  for (int i = 0; i < items->GetCount(); ++i) {
    item->SetRawValue(items->GetRaw(i));
    body->SetCurrentFullTime(startTime);
    body->SetCurrentLoopCount(startPass);
    body->FullProcessClips(fullTime, true, false);
    // The body has met an error, or has stopped or destroyed the unit.
    if (GetState() != InstructionState::Evaluating) return;
    items->CheckVersion(version);
  }
}

}  // namespace Quillfox::Lib
