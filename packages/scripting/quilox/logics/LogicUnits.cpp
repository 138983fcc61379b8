/*
 * Plays instructions as the content of a logic unit: a list in sequence or side by side, or a
 * single one. A fresh run resets them, each tick evaluates those that are not over, and a finished
 * pass goes to EndPass, which stops the unit or loops it. Since an instruction may restart the
 * unit or replace the instructions while it is evaluated, ticks compare run counts and keep
 * replaced instructions alive.
 */
#include "scripting/quilox/logics/LogicUnits.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/TickMemory.h"

namespace Quillfox {

RT_CLASS(SimpleLogicUnit, RT_BASES(LogicUnitBase, IDrawGizmosSelected), RT_FIELD(loop), RT_FIELD(playMode),
         RT_FIELD(stopOnFailed), RT_FIELD(_instructions).Hidden().With(rt::ByReference));
RT_CLASS(OneLineInstrLogicUnit, RT_BASES(LogicUnitBase, IDrawGizmosSelected), RT_FIELD(loop),
         RT_FIELD(instruction).With(rt::ByReference));
RT_CLASS(PassiveLogicUnit, RT_BASES(LogicUnitBase, IDrawGizmosSelected),
         RT_FIELD(_instructions).Hidden().With(rt::ByReference));

namespace {

// By index, and each held for its call, which may change the list.
template <class F>
void ForEach(const std::vector<rt::Ref<Instruction>>& instructions, F call) {
  for (size_t i = 0; i < instructions.size(); ++i) call(rt::Ref(instructions[i]));
}

void DrawGizmos(const rt::Ref<Instruction>& instruction) {
  if (auto drawing = rt::Cast<IDrawGizmosSelected>(instruction)) drawing->OnDrawGizmosSelected();
}

}  // namespace

// Does not initialise the instruction; OnInitialize does that for what the list holds by then.
void SimpleLogicUnit::AddInstruction(rt::Ref<Instruction> instruction) {
  if (std::ranges::count(_instructions, instruction)) throw rt::ArgumentException("重复添加instruction");
  _instructions.push_back(std::move(instruction));
}

void SimpleLogicUnit::SetInstructions(std::vector<rt::Ref<Instruction>> instructions) {
  if (GetDestroyed()) return;
  // The parameter now holds the old instructions. Outside a tick they are let go on return; inside
  // one, EvaluateInstructions may still be in a call on one of them, so they move to _retired.
  // Several replacements in one tick add up there.
  _instructions.swap(instructions);
  if (!IsTicking()) return;
  _retired.insert(_retired.end(), instructions.begin(), instructions.end());
  _hasRetired = true;
}

void SimpleLogicUnit::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  ForEach(_instructions, [&](auto instruction) {
    InstructionExtensions::TryInitialize(instruction, this, ctx, onlyEssentials);
    auto timed = rt::Cast<ITimebasedInstruction>(instruction);
    // One duration above zero settles it for good: 0 and 0 leave the flag true, 0 and 1.5 clear
    // it. OnTick then lets a loop begin its next pass without waiting for another tick.
    if (_noTimedInstrs && timed && timed->GetDuration() > 0) _noTimedInstrs = false;
  });
}

void SimpleLogicUnit::OnReInitialize(ReInitializeOptions options) {
  ForEach(_instructions, [&](auto instruction) { instruction->ReInitialize(options); });
}

void SimpleLogicUnit::OnRun() {
  // A resumed unit keeps the progress of its instructions and of the pass.
  if (IsResuming()) return;
  _passHasBegun = false;
  ForEach(_instructions, [&](auto instruction) {
    instruction->ResetState();
    // ResetState may have led to the disposal of the unit.
    if (!GetDestroyed()) instruction->Prewarm();
  });
}

void SimpleLogicUnit::OnTick(const TimeSession& session) {
  bool tookSeveralTicks = std::exchange(_passHasBegun, true);
  // A pass that fits into one tick would never let that tick end if the next one began in it.
  if (EvaluateInstructions(session)) EndPass(loop, tookSeveralTicks && !_noTimedInstrs);
  // Only here is no evaluation using them any more. If the tick throws, they stay until a later
  // one gets this far.
  if (_hasRetired) {
    _hasRetired = false;
    _retired = {};
  }
}

// Returns whether the pass is over.
inline bool SimpleLogicUnit::EvaluateInstructions(const TimeSession& session) {
  // With A over, B running and C untouched, Sequence skips A, evaluates B and returns, so C waits;
  // otherwise C is evaluated too, and B alone keeps the pass open. An empty list is over at once.
  uint32_t run = GetRunCount();
  bool allEnded = true;
  for (size_t i = 0; i < _instructions.size(); ++i) {
    Instruction& instruction = *_instructions[i];
    if (instruction.IsOver()) continue;
    // Comes after the check for finished instructions: if the last open one ends and pauses the
    // unit, the pass still counts as over, and EndPass decides what follows.
    if (!IsRunning()) return false;
    EvalResult result = instruction.Evaluate(session);
    // The instruction has started the unit afresh, so its result belongs to the old run. Returning
    // true would make EndPass stop the new one. A pause and resume leaves the count alone.
    if (run != GetRunCount()) return false;
    if (result == EvalResult::Failed && stopOnFailed) {
      Stop();
      // False keeps EndPass out, so even a looping unit stays stopped.
      return false;
    }
    if (result == EvalResult::Running && playMode == PlayMode::Sequence) return false;
    allEnded = allEnded && instruction.IsOver();
  }
  return allEnded;
}

void SimpleLogicUnit::OnValidate() {
  ForEach(_instructions, [](auto instruction) { instruction->OnValidate(); });
}

void SimpleLogicUnit::OnDrawGizmosSelected() { ForEach(_instructions, DrawGizmos); }

// Follows the path of EvaluateInstructions: finished instructions are passed over, and a sequence
// ends at its first open one, as the next tick probably will.
void SimpleLogicUnit::NoteTickMemory(TickMemory& memory) const {
  LogicUnitBase::NoteTickMemory(memory);
  if (!IsRunning()) return;
  memory.Add(playMode, _instructions, _hasRetired);
  for (const rt::Ref<Instruction>& instruction : _instructions) {
    if (!instruction || instruction->IsOver()) continue;
    memory.Add(instruction);
    instruction->NoteTickMemory(memory);
    if (playMode == PlayMode::Sequence) return;
  }
}

void SimpleLogicUnit::OnDispose() {
  ForEach(_instructions, [](auto instruction) {
    if (instruction) instruction->Dispose();
  });
  // Goes through SetInstructions because the disposal may come from an instruction that is being
  // evaluated.
  SetInstructions({});
}

void OneLineInstrLogicUnit::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (instruction) InstructionExtensions::TryInitialize(instruction, this, ctx, onlyEssentials);
}

void OneLineInstrLogicUnit::OnRun() {
  if (!IsResuming()) rt::Ref(instruction)->ResetState();
}

void OneLineInstrLogicUnit::OnTick(const TimeSession& session) {
  // Evaluate may replace the member, so the rest of the tick works on this reference.
  rt::Ref held = instruction;
  uint32_t run = GetRunCount();
  // Read before Evaluate changes it. An instruction that ends in its first tick gives false here,
  // so a loop evaluates it again in the next tick and not endlessly in this one.
  bool tookSeveralTicks = held->GetState() == InstructionState::Evaluating;
  held->Evaluate(session);
  if (held->IsOver() && run == GetRunCount()) EndPass(loop, tookSeveralTicks);
}

void OneLineInstrLogicUnit::OnDrawGizmosSelected() { DrawGizmos(instruction); }

void OneLineInstrLogicUnit::NoteTickMemory(TickMemory& memory) const {
  LogicUnitBase::NoteTickMemory(memory);
  if (!IsRunning() || !instruction) return;
  memory.Add(instruction);
  instruction->NoteTickMemory(memory);
}

void PassiveLogicUnit::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  // Initialize is called directly, so the first instruction that throws leaves those after it
  // uninitialised, and the exception reaches LogicUnitBase::Initialize.
  ForEach(_instructions, [&](auto instruction) { instruction->Initialize(ctx, onlyEssentials); });
}

void PassiveLogicUnit::OnReInitialize(ReInitializeOptions options) {
  ForEach(_instructions, [&](auto instruction) { instruction->ReInitialize(options); });
}

void PassiveLogicUnit::OnValidate() {
  ForEach(_instructions, [](auto instruction) { instruction->OnValidate(); });
}

void PassiveLogicUnit::OnDrawGizmosSelected() { ForEach(_instructions, DrawGizmos); }

}  // namespace Quillfox
