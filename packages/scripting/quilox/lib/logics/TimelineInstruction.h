#pragma once
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/logics/InstructionStackCore.h"
#include "scripting/quilox/lib/logics/TimebasedCore.h"

namespace Quillfox::Lib {

// An instruction that plays a time line of its own, on top of a plain or a composite one. Its clips are ended and
// disposed with it. A derived class describes the field `_core`.
template <class Base>
class TimelineInstruction : public Base, public ITimebasedInstruction {
  RT_LOCAL_OBJECT(TimelineInstruction, Base, ITimebasedInstruction)
  const rt::Ref<InstructionStackCore>& GetCore() const { return _core; }
  // Returns the number of passes, with 1 for an endless loop.
  int GetLoops() const;
  bool GetUseUnscaledDeltaTime() const override { return _useUnscaledDeltaTime; }
  void SetUseUnscaledDeltaTime(bool value) override { _useUnscaledDeltaTime = value; }
  bool GetIsReverse() const override { return _isReverse; }
  void SetIsReverse(bool value) override { _isReverse = value; }
  float GetNormalizedTime() const override;
  float GetDuration() const override { return _core->fullDuration; }
  EvalResult Evaluate(float currentTime) override { return _timeCore.EvaluateAt(*this, currentTime); }
  using Base::Evaluate;
  void OnValidate() override { _core->OnValidate(); }

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void BeforeReInitialize(ReInitializeOptions options) override;
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession& time) override;
  void OnEnd() override { _core->Stop(StopPolicy::DoNothing, 0); }
  void OnDispose() override;
  // Moves the time line to that time, counted through all passes.
  virtual void PlayTo(float fullTime) = 0;

  rt::Ref<InstructionStackCore> _core = rt::New<InstructionStackCore>();
  TimebasedCore _timeCore{*this};

 private:
  bool _useUnscaledDeltaTime = false;
  bool _isReverse = false;
  bool _coreIsReInitialized = false;
};
extern template class TimelineInstruction<BasicInstruction>;
extern template class TimelineInstruction<CompositeInstruction>;

}  // namespace Quillfox::Lib
