/*
 * Runs child instructions that a class composes in code around the instruction's own step, and
 * joins their results into one. The stages go through RunStage, which picks the children by their
 * flags and places them before or after the own step. Initialize has to come first, because it
 * builds the list that the later stages walk. The union of the children's flags lets a stage
 * without children skip that list. A second, simpler kind of parent only disposes the children it
 * holds.
 */
#include "scripting/quilox/core/CompositeInstruction.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/core/TickMemory.h"

namespace Quillfox {

RT_CLASS(CompositeInstruction, RT_BASES(Instruction));
RT_CLASS(NestingInstruction, RT_BASES(Instruction));

namespace {

bool Has(StageFlag flags, StageFlag stage) { return (flags & stage) != StageFlag::None; }

}  // namespace

// With child A flagged All and None, and child B flagged All and Evaluate, the stage Evaluate runs
// A, the own step, then B, while Prewarm runs A, B, then the own step. A throw from one step skips
// those that follow it.
template <class Child, class Own>
void CompositeInstruction::RunStage(StageFlag stage, Child childStep, Own ownStep) {
  if (!Has(_childStages, stage)) return ownStep();
  auto runChildren = [&](bool after) {
    // By index, and each held for its call: a step may compose the children anew.
    for (size_t i = 0; i < _instructions.size(); ++i) {
      const CompositeData& entry = _instructions[i];
      if (Has(entry.stageFlags, stage) && Has(entry.afterInvokationFlags, stage) == after)
        childStep(rt::Ref(entry.instruction));
    }
  };
  runChildren(false);
  ownStep();
  runChildren(true);
}

void CompositeInstruction::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  BeforeInitialize(ctx, onlyEssentials);
  // The mark is set only once StartComposition has returned. If that throws, the next
  // initialisation clears the half-built list and composes again, instead of adding the same
  // children on top.
  if (!_compositeComplete) {
    _instructions.clear();
    _childStages = StageFlag::None;
    StartComposition();
    _compositeComplete = true;
  }
  // A re-initialisation brings no engine object, without which newly composed children would get no collector.
  rt::Ref<IBasicLogicUnit> unit = GetRootLogicUnit();
  InitializeContext ofChildren = ctx;
  // InitializeContext::IsValid asks for both the engine object and the collector, and a child
  // takes over the collector only from a valid context.
  if (!ctx.EngineObject && unit) ofChildren.EngineObject = unit->GetRootObject();
  RunStage(
      StageFlag::Initialize,
      [&](auto child) { InstructionExtensions::TryInitialize(child, unit, ofChildren, onlyEssentials); },
      [&] { Instruction::Initialize(ctx, onlyEssentials); });
}

void CompositeInstruction::BeforeReInitialize(ReInitializeOptions options) {
  // ReInitialize calls this hook before RuntimeInitialize, so a forced one finds the mark already
  // down and composes anew, while any other keeps the present list.
  if (options.Force) _compositeComplete = false;
}

void CompositeInstruction::Prewarm() {
  RunStage(
      StageFlag::Prewarm, [](auto child) { child->Prewarm(); }, [&] { Instruction::Prewarm(); });
}

EvalResult CompositeInstruction::Evaluate(const TimeSession& time) {
  // Separates a disposal during this call, which quietly gives Failed, from one before it, which
  // is left to the state check of Instruction::Evaluate.
  bool wasDisposed = GetState() == InstructionState::Disposed;
  try {
    if (GetState() == InstructionState::Ready || GetState() == InstructionState::Ended) BeforeBegin();
    BeforeEvaluate();
    EvalResult result;
    RunStage(
        StageFlag::Evaluate, [&](auto child) { child->Evaluate(time); },
        [&] {
          // A child may have had the unit, and with it this instruction, disposed: that is no fault of the script.
          bool isDisposed = GetState() == InstructionState::Disposed;
          result = isDisposed && !wasDisposed ? EvalResult::Failed : Instruction::Evaluate(time);
        });
    // The hook may change the own result before the children's results are joined to it. An error
    // recorded up to here still overrides both.
    AfterEvaluate(result);
    return GetState() == InstructionState::ErrorEncountered ? EvalResult::Failed : DeterminEvalResult(result);
  } catch (...) {
    EncounterError(std::current_exception());
    return EvalResult::Failed;
  }
}

// Failed outweighs Running, and Running outweighs Success, whatever the order of the children. An
// own Success with stored child results Running and Success gives Running; a third child with
// Failed turns that into Failed.
EvalResult CompositeInstruction::DeterminEvalResult(EvalResult result) {
  if (!Has(_childStages, StageFlag::Evaluate)) return result;
  if (result == EvalResult::Failed || GetDontRespectChildrenFailure()) return result;
  for (const CompositeData& entry : _instructions) {
    if (!Has(entry.stageFlags, StageFlag::Evaluate)) continue;
    EvalResult ofChild = entry.instruction->GetEvalResult();
    if (ofChild == EvalResult::Failed) return ofChild;
    if (ofChild == EvalResult::Running) result = ofChild;
  }
  return result;
}

// TakeStep also gets here when the own step finishes, so children flagged End that are still
// running are ended at that moment. For children that are not evaluating, Instruction::End does
// nothing.
void CompositeInstruction::End() {
  RunStage(
      StageFlag::End, [](auto child) { child->End(); }, [&] { Instruction::End(); });
}

void CompositeInstruction::ResetState() {
  RunStage(
      StageFlag::Reset, [](auto child) { child->ResetState(); }, [&] { Instruction::ResetState(); });
}

// The pointer leads into the vector, so it is good only until the list next changes.
CompositeData* CompositeInstruction::Find(const rt::Ref<Instruction>& instr) {
  auto found = std::ranges::find(_instructions, instr, &CompositeData::instruction);
  return found == _instructions.end() ? nullptr : &*found;
}

void CompositeInstruction::AddInstruction(rt::Ref<Instruction> instr, StageFlag stageFlags,
                                          StageFlag afterInvokationFlags) {
  if (Find(instr)) throw rt::ArgumentException("重复添加instrcution");
  _instructions.push_back({stageFlags, afterInvokationFlags, std::move(instr)});
  _childStages = _childStages | stageFlags;
}

void CompositeInstruction::ChangeStageFlags(const rt::Ref<Instruction>& instr, StageFlag stageFlags) {
  if (CompositeData* entry = Find(instr)) entry->stageFlags = stageFlags;
  // The union only grows. Narrowing the sole child from All to Evaluate leaves it at All until the
  // next composition, and the other stages then walk the list without finding a child.
  _childStages = _childStages | stageFlags;
}

void CompositeInstruction::ChangeAfterInvokationFlags(const rt::Ref<Instruction>& instr,
                                                      StageFlag afterInvokationFlags) {
  if (CompositeData* entry = Find(instr)) entry->afterInvokationFlags = afterInvokationFlags;
}

void CompositeInstruction::NoteChildList(TickMemory& memory) const {
  memory.Add(_childStages);
  if (!Has(_childStages, StageFlag::Evaluate)) return;
  memory.Add(_instructions);
  for (const CompositeData& entry : _instructions) memory.Add(entry);
}

void NestingInstruction::AfterDispose() {
  // The list is emptied before the first child is disposed, so code that runs during the disposal
  // no longer finds children here.
  for (const rt::Ref<Instruction>& child : std::exchange(_instructions, {})) child->Dispose();
}

}  // namespace Quillfox
