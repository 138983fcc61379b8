#include "scripting/quilox/lib/instructions/LoopInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/lib/motions/MotionBase.h"

namespace Quillfox::Lib {

RT_CLASS(BasicLoopInstruction, RT_BASES(CompositeInstruction, ITimebasedInstruction, IMeasuredInstruction),
         RT_FIELD(loopIndex), RT_FIELD(_core).Hidden().With(rt::Serialized));
RT_CLASS(IN_ListForLoop, RT_BASES(BasicLoopInstruction));
RT_CLASS(IN_ListForeachLoop, RT_BASES(BasicLoopInstruction), BY_REFERENCE(list), BY_REFERENCE(item));

namespace {

rt::Ref<rt::Object> CopyOf(rt::Object& original);

// Replaces the time lines, clips and instructions in a field by copies. A motion's trace is of its own runs alone.
void CopyParts(const rt::Type& type, void* field) {
  const rt::ContainerOps& ops = type.GetContainer();
  if (type.GetKind() == rt::Kind::List) {
    for (size_t i = 0; i < ops.size(field); ++i) CopyParts(ops.element(), ops.at(field, i));
  } else if (type.GetKind() == rt::Kind::Ref) {
    rt::Ref<rt::Object> part = ops.get(field);
    if (rt::Is<RunTrace>(part)) ops.set(field, nullptr);
    if (rt::Is<InstructionStackCore>(part) || rt::Is<InstructionStackClip>(part) || rt::Is<Instruction>(part))
      ops.set(field, CopyOf(*part).Get());
  }
}

// Returns a copy that shares its variables with the original, as the author's other instructions do.
rt::Ref<rt::Object> CopyOf(rt::Object& original) {
  rt::Ref<rt::Object> copy = original.GetType().Make();
  for (const rt::Type::Ancestor& ancestor : original.GetType().GetAncestors()) {
    for (const rt::Member& field : ancestor.type->GetOwnMembers()) {
      if (field.kind != rt::MemberKind::Field) continue;
      void* target = field.AddressIn(rt::Type::Cast(copy.Get(), *ancestor.type));
      field.GetType().GetOps().assign(target, field.AddressIn(rt::Type::Cast(&original, *ancestor.type)));
      CopyParts(field.GetType(), target);
    }
  }
  return copy;
}

}  // namespace

EvalResult BasicLoopInstruction::OnEvaluate(const TimeSession& time) {
  EvalResult result = TimelineInstruction::OnEvaluate(time);
  loopIndex->SetValue(_core->GetCurrentLoopCount());
  return result;
}

void IN_ListForeachLoop::BeforeReInitialize(ReInitializeOptions options) {
  BasicLoopInstruction::BeforeReInitialize(options);
  _copies.clear();
  _owners.clear();
}

void IN_ListForeachLoop::OnBegin() {
  _nextItem = 0;
  if (_owners.size() > _linesInUse) {
    _owners.resize(_linesInUse);
    _copies.resize(_linesInUse - 1);
  }
  BasicLoopInstruction::OnBegin();
}

rt::Ref<InstructionStackCore> IN_ListForeachLoop::MakeCopy() {
  auto copy = rt::Cast<InstructionStackCore>(CopyOf(*_core));
  rt::Ref<IBasicLogicUnit> unit = GetRootLogicUnit();
  copy->Initialize(unit, {unit ? unit->GetRootObject() : nullptr, GetErrorCollector()}, false);
  copy->Run();
  copy->SetCurrentFullTime(_core->GetCurrentFullTime());
  copy->SetCurrentLoopCount(_core->GetCurrentLoopCount());
  return copy;
}

void IN_ListForeachLoop::ArrangeClips(UntypedList& items) {
  for (int i = 0; i < items.GetCount(); ++i) {
    const rt::Box wanted = items.GetRaw(i);
    size_t at = i;
    while (at < _owners.size() && !Fields::SameRawValue(_owners[at], wanted)) ++at;
    if (at == _owners.size()) {
      item->SetRawValue(wanted);
      if (at > 0) _copies.push_back(MakeCopy());
      _owners.push_back(wanted);
    }
    if (at == size_t(i)) continue;
    InstructionStackCore &here = *GetLine(i), &there = *GetLine(at);
    std::swap(_owners[i], _owners[at]);
    std::swap(here.clips, there.clips);
    std::swap(here.duration, there.duration);
    std::swap(here.fullDuration, there.fullDuration);
  }
  _linesInUse = std::max(items.GetCount(), 1);
}

bool IN_ListForeachLoop::PlayTo(float fullTime) {
  rt::Ref<UntypedList> items = Fields::ListIn(list);
  if (!items) return true;
  const bool takesTime = _core->fullDuration > 0;
  // All set out before the first one plays: it may pause the unit, and has moved on when the others have their turn.
  if (takesTime) ArrangeClips(*items);
  uint32_t version = items->GetVersion();
  const int next = std::exchange(_nextItem, 0);
  for (int i = IsGoto() ? 0 : next; i < items->GetCount(); ++i) {
    item->SetRawValue(items->GetRaw(i));
    rt::Ref<InstructionStackCore> body = takesTime ? GetLine(i) : _core;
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
