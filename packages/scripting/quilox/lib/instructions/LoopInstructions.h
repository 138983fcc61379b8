#pragma once
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/logics/InstructionStackCore.h"
#include "scripting/quilox/lib/logics/TimebasedCore.h"

namespace Quillfox::Lib {

// Plays a time line of instructions, its body, for as long as all its passes take. A body without duration is played
// once, whatever its number of loops; an endless one is played in every tick until the unit stops. The body's
// instructions are ended and disposed with the loop.
class BasicLoopInstruction : public CompositeInstruction, public ITimebasedInstruction {
  RT_OBJECT(BasicLoopInstruction)
  rt::Ref<IntRef> loopIndex = VRef::Basic::Int(0);  // Receives the number of the body's pass after every tick.

  const rt::Ref<InstructionStackCore>& GetCore() const { return _core; }
  bool GetUseUnscaledDeltaTime() const override { return _useUnscaledDeltaTime; }
  void SetUseUnscaledDeltaTime(bool value) override { _useUnscaledDeltaTime = value; }
  bool GetIsReverse() const override { return _isReverse; }
  void SetIsReverse(bool value) override { _isReverse = value; }
  float GetNormalizedTime() const override;
  float GetDuration() const override { return _core->fullDuration; }
  EvalResult Evaluate(float currentTime) override { return _timeCore.EvaluateAt(*this, currentTime); }
  using CompositeInstruction::Evaluate;
  void OnValidate() override { _core->OnValidate(); }

 protected:
  BasicLoopInstruction() = default;
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void BeforeReInitialize(ReInitializeOptions options) override;
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession& time) override;
  void OnEnd() override;
  void OnDispose() override;
  // Moves the body to that time, counted through all passes.
  virtual void PlayBody(float fullTime) {}

 private:
  rt::Ref<InstructionStackCore> _core = rt::New<InstructionStackCore>();
  TimebasedCore _timeCore{*this};
  bool _useUnscaledDeltaTime = false;
  bool _isReverse = false;
  bool _coreIsReInitialized = false;
};

class IN_ListForLoop : public BasicLoopInstruction {
  RT_OBJECT(IN_ListForLoop)
 protected:
  void PlayBody(float fullTime) override;
};

// Plays each tick's slice of the body once for every item of the list. A body that changes the list is an error.
class IN_ListForeachLoop : public BasicLoopInstruction {
  RT_OBJECT(IN_ListForeachLoop)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<VariableReferenceBase> item;  // Receives each item before the body is played for it.

 protected:
  void PlayBody(float fullTime) override;
};

}  // namespace Quillfox::Lib
