#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/logics/LogicUnitBase.h"

// The units of scripts that need neither a time line nor states.
namespace Quillfox {

// Plays a list of instructions, one after another or all together, until all have ended.
class SimpleLogicUnit : public LogicUnitBase, public IDrawGizmosSelected {
  RT_OBJECT(SimpleLogicUnit)
  enum class PlayMode { Sequence, Parallel };
  RT_NESTED_ENUM(PlayMode, Sequence, Parallel)

  // A loop of instructions without duration makes one pass in a tick.
  bool loop = false;
  // Without it, an instruction that fails merely counts as ended.
  bool stopOnFailed = false;
  PlayMode playMode = PlayMode::Sequence;

  // Appends it without initialising it. One that is in the list already throws ArgumentException.
  void AddInstruction(rt::Ref<Instruction> instruction);
  // Replaces the list, unless the unit is destroyed. Nothing is initialised.
  void SetInstructions(std::vector<rt::Ref<Instruction>> instructions);

  void OnValidate() override;
  void OnDrawGizmosSelected() override;
  void NoteTickMemory(TickMemory& memory) const override;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnReInitialize(ReInitializeOptions options) override;
  void OnRun() override;
  void OnTick(const TimeSession& session) override;
  void OnDispose() override;

 private:
  bool EvaluateInstructions(const TimeSession& session);

  std::vector<rt::Ref<Instruction>> _instructions;
  bool _noTimedInstrs = true;
  bool _passHasBegun = false;
  bool _hasRetired = false;
  // What was taken from the list during a tick lives until the tick is over.
  std::vector<rt::Ref<Instruction>> _retired;
};

// Runs a single instruction, which it does not dispose but lets go of at its own end.
class OneLineInstrLogicUnit : public LogicUnitBase, public IDrawGizmosSelected {
  RT_OBJECT(OneLineInstrLogicUnit)
  bool loop = false;
  rt::Ref<Instruction> instruction;

  void OnValidate() override { instruction->OnValidate(); }
  void OnDrawGizmosSelected() override;
  void NoteTickMemory(TickMemory& memory) const override;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnReInitialize(ReInitializeOptions options) override { rt::Ref(instruction)->ReInitialize(options); }
  void OnRun() override;
  void OnTick(const TimeSession& session) override;
  void OnDispose() override { instruction = nullptr; }
};

// Holds instructions for others and never evaluates them: a run stops at once.
class PassiveLogicUnit : public LogicUnitBase, public IDrawGizmosSelected {
  RT_OBJECT(PassiveLogicUnit)
  void OnValidate() override;
  void OnDrawGizmosSelected() override;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnReInitialize(ReInitializeOptions options) override;
  void OnTick(const TimeSession&) override { Stop(); }

  std::vector<rt::Ref<Instruction>> _instructions;
};

}  // namespace Quillfox
