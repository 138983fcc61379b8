#include "scripting/quilox/lib/instructions/LoopInstructions.h"

#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(BasicLoopInstruction, RT_BASES(CompositeInstruction, ITimebasedInstruction, IMeasuredInstruction),
         RT_FIELD(loopIndex), RT_FIELD(_core).Hidden().With(rt::Serialized));
RT_CLASS(IN_ListForLoop, RT_BASES(BasicLoopInstruction));
RT_CLASS(IN_ListForeachLoop, RT_BASES(BasicLoopInstruction), BY_REFERENCE(list), BY_REFERENCE(item));

namespace {

// What the copy of a time line has for itself. It shares the variables, as the author's other instructions do.
bool IsOfTimeLine(const rt::Object* part) {
  return rt::Is<InstructionStackCore>(part) || rt::Is<InstructionStackClip>(part) || rt::Is<Instruction>(part);
}

}  // namespace

EvalResult BasicLoopInstruction::OnEvaluate(const TimeSession& time) {
  EvalResult result = TimelineInstruction::OnEvaluate(time);
  loopIndex->SetValue(_core->GetCurrentLoopCount());
  return result;
}

void BasicLoopInstruction::OnBegin() {
  _core->passNumber = loopIndex;
  TimelineInstruction::OnBegin();
}

void IN_ListForeachLoop::BeforeReInitialize(ReInitializeOptions options) {
  BasicLoopInstruction::BeforeReInitialize(options);
  _lines.clear();
}

void IN_ListForeachLoop::OnBegin() {
  _nextItem = 0;
  BasicLoopInstruction::OnBegin();
}

// How long the body takes may depend on the item. A time line around the loop asks before its turn: others may still
// read the variable by then, so it gets its value back.
void IN_ListForeachLoop::MeasureLines(float room) {
  BasicLoopInstruction::MeasureLines(room);
  _duration = _core->fullDuration;
  const auto takesTime = [](const auto& clip) { return rt::Is<ITimebasedInstruction>(clip->instruction); };
  const bool isThere = VariableReferenceExtensions::CheckValid(list) && VariableReferenceExtensions::CheckValid(item);
  if (!isThere || std::ranges::none_of(_core->clips, takesTime)) return;
  const rt::Ref<UntypedList> items = Fields::ListIn(list);
  if (!items || items->GetCount() == 0) return;
  const rt::Box present = item->GetRawValue();
  _duration = 0;
  for (int i = 0; i < items->GetCount(); ++i) {
    item->SetRawValue(items->GetRaw(i));
    _core->UpdateData(room);
    _duration = std::max(_duration, _core->fullDuration);
  }
  if (GetState() != InstructionState::Evaluating) {
    item->SetRawValue(present);
  } else if (_duration > 0) {
    ArrangeLines(*items);
    for (const Line& line : _lines) {
      item->SetRawValue(line.item);
      line.body->UpdateData(room);
    }
  }
}

std::vector<rt::Ref<InstructionStackCore>> IN_ListForeachLoop::GetLines() const {
  if (_lines.empty()) return {_core};
  std::vector<rt::Ref<InstructionStackCore>> lines;
  for (const Line& line : _lines) lines.push_back(line.body);
  return lines;
}

rt::Ref<InstructionStackCore> IN_ListForeachLoop::MakeCopy() const {
  auto copy = rt::Cast<InstructionStackCore>(CopyWith(*_core, IsOfTimeLine));
  rt::Ref<IBasicLogicUnit> unit = GetRootLogicUnit();
  copy->passNumber = loopIndex;
  copy->Initialize(unit, {unit ? unit->GetRootObject() : nullptr, GetErrorCollector()}, false);
  copy->Run(_timeCore.GetStep().room);
  copy->SetCurrentFullTime(_core->GetCurrentFullTime());
  copy->SetCurrentLoopCount(_core->GetCurrentLoopCount());
  return copy;
}

void IN_ListForeachLoop::ArrangeLines(UntypedList& items) {
  std::vector<rt::Box> wanted;
  for (int i = 0; i < items.GetCount(); ++i) wanted.push_back(items.GetRaw(i));
  auto isOf = [](const Line& line, const rt::Box& item) { return line.body && SameValue(line.item, item); };
  if (std::ranges::equal(_lines, wanted, isOf)) return;
  std::vector<Line> before = std::exchange(_lines, {});
  const bool isFree = before.empty();
  for (const rt::Box& each : wanted) {
    auto own = std::ranges::find_if(before, [&](const Line& line) { return isOf(line, each); });
    if (own != before.end()) {
      _lines.push_back(std::exchange(*own, {}));
      continue;
    }
    item->SetRawValue(each);
    _lines.push_back({each, isFree && _lines.empty() ? _core : MakeCopy()});
    _duration = std::max(_duration, _lines.back().body->fullDuration);
  }
  for (const Line& gone : before) {
    if (gone.body) gone.body->Stop(StopPolicy::DoNothing, 0);
  }
  if (!_lines.empty()) _core = _lines[0].body;
}

bool IN_ListForeachLoop::PlayTo(float fullTime) {
  rt::Ref<UntypedList> items = Fields::ListIn(list);
  if (!items) return true;
  const bool takesTime = GetDuration() > 0;
  // All set out before the first one plays: it may pause the unit, and has moved on when the others have their turn.
  if (takesTime) ArrangeLines(*items);
  uint32_t version = items->GetVersion();
  const int next = std::exchange(_nextItem, 0);
  for (int i = _timeCore.GetStep().isJump ? 0 : next; i < items->GetCount(); ++i) {
    item->SetRawValue(items->GetRaw(i));
    rt::Ref<InstructionStackCore> body = takesTime ? _lines[i].body : _core;
    if (takesTime && body->fullDuration <= 0 && body->IsOver()) continue;
    if (!Play(*body, fullTime, false)) {
      _nextItem = i;
      return false;
    }
    // The body has met an error, or has stopped or destroyed the unit.
    if (GetState() != InstructionState::Evaluating) return true;
    items->CheckVersion(version);
    // What takes no time is over, and begins anew for the next item.
    if (!takesTime && i + 1 < items->GetCount()) {
      _core->Run();
      Begin(*_core);
    }
  }
  return true;
}

}  // namespace Quillfox::Lib
