#pragma once
#include <span>

#include "scripting/quilox/core/Instruction.h"

namespace Quillfox {

// The stages of an instruction's life. They can be combined. The composite itself never asks for Begin.
enum class StageFlag {
  None = 0,
  Initialize = 1,
  Begin = 2,
  Evaluate = 4,
  End = 8,
  Reset = 16,
  Prewarm = 32,
  All = 255
};
RT_ENUM(StageFlag, None, Initialize, Begin, Evaluate, End, Reset, Prewarm, All)
constexpr StageFlag operator|(StageFlag a, StageFlag b) { return StageFlag(int(a) | int(b)); }
constexpr StageFlag operator&(StageFlag a, StageFlag b) { return StageFlag(int(a) & int(b)); }
constexpr StageFlag operator~(StageFlag a) { return StageFlag(~int(a) & int(StageFlag::All)); }

struct CompositeData {
  StageFlag stageFlags;            // The child takes part in these stages.
  StageFlag afterInvokationFlags;  // In these it comes after its parent, in all others before.
  rt::Ref<Instruction> instruction;
};

// An instruction that is built from others, which it makes in code and which run around its own steps:
//
//   void StartComposition() override {
//     _indexOf = rt::New<IN_ListIndexOf>();
//     AddInstruction(_indexOf, StageFlag::All, StageFlag::None);
//   }
class CompositeInstruction : public Instruction {
  RT_OBJECT(CompositeInstruction)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void Prewarm() override;
  // Evaluates the children each time, whatever their state: one that has ended begins again.
  EvalResult Evaluate(const TimeSession& time) final;
  void End() final;
  void ResetState() final;
  // Returns Success when the own step and all evaluated children have succeeded, and Failed when one of them failed.
  virtual EvalResult DeterminEvalResult(EvalResult result);

 protected:
  CompositeInstruction() = default;
  void BeforeReInitialize(ReInitializeOptions options) override;
  // When true, the composite's result is that of its own step alone.
  virtual bool GetDontRespectChildrenFailure() const { return false; }
  // Adds the children. It is called by the first initialisation, and again by a forced one.
  virtual void StartComposition() {}
  virtual void BeforeBegin() {}
  virtual void BeforeEvaluate() {}
  virtual void AfterEvaluate(EvalResult& result) {}
  // Derived classes may call this when a child has failed; the composite itself does not.
  virtual void OnChildInstructionFailed(rt::Ref<Instruction> child) {}

  // Throws ArgumentException for a child that it has already.
  void AddInstruction(rt::Ref<Instruction> instr, StageFlag stageFlags, StageFlag afterInvokationFlags);
  void ChangeStageFlags(const rt::Ref<Instruction>& instr, StageFlag stageFlags);
  void ChangeAfterInvokationFlags(const rt::Ref<Instruction>& instr, StageFlag afterInvokationFlags);
  // Notes the list of the children, if an evaluation walks it.
  void NoteChildList(TickMemory& memory) const;

 private:
  CompositeData* Find(const rt::Ref<Instruction>& instr);
  template <class Child, class Own>
  void RunStage(StageFlag stage, Child childStep, Own ownStep);

  std::vector<CompositeData> _instructions;
  StageFlag _childStages = StageFlag::None;  // in all others no child takes part, and the list is not read
  bool _compositeComplete = false;
};

// An instruction that holds a list of children and disposes them with itself. How they run is up to the derived class.
class NestingInstruction : public Instruction {
  RT_OBJECT(NestingInstruction)
  std::span<const rt::Ref<Instruction>> GetChildren() const { return _instructions; }
  rt::Ref<NestingInstruction> GetParent() const { return _parent.Lock(); }
  void __SetParent__(const rt::Ref<NestingInstruction>& parent) { _parent = parent; }

 protected:
  void AfterDispose() override;

  static constexpr rt::TypeFn _instrType = &rt::TypeOf<Instruction>;
  std::vector<rt::Ref<Instruction>> _instructions;

 private:
  rt::WeakRef<NestingInstruction> _parent;
};

}  // namespace Quillfox
