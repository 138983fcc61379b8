#pragma once
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/logics/InstructionStackCore.h"
#include "scripting/quilox/lib/logics/TimebasedCore.h"

namespace Quillfox::Lib {

// An instruction that plays a time line of its own, on top of a plain or a composite one. Its clips are reset,
// prewarmed, ended and disposed with it. A derived class describes the field `_core`.
template <class Base>
class TimelineInstruction : public Base, public ITimebasedInstruction, public IMeasuredInstruction {
  RT_LOCAL_OBJECT(TimelineInstruction, Base, ITimebasedInstruction, IMeasuredInstruction)
  const rt::Ref<InstructionStackCore>& GetCore() const { return _core; }
  // Returns the number of passes, with 1 for an endless loop.
  int GetLoops() const;
  bool GetUseUnscaledDeltaTime() const override { return _timeCore.GetUseUnscaledDeltaTime(); }
  void SetUseUnscaledDeltaTime(bool value) override { _timeCore.SetUseUnscaledDeltaTime(value); }
  bool GetIsReverse() const override { return _timeCore.GetIsReverse(); }
  void SetIsReverse(bool value) override { _timeCore.SetIsReverse(value); }
  float GetNormalizedTime() const override;
  float GetDuration() const override { return _core->fullDuration; }
  EvalResult Evaluate(float currentTime) override { return _timeCore.EvaluateAt(*this, currentTime); }
  EvalResult Evaluate(const Step& step) override { return _timeCore.EvaluateAt(*this, step); }
  using Base::Evaluate;
  void OnValidate() override { _core->OnValidate(); }
  void Measure(float room) override;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void BeforeReInitialize(ReInitializeOptions options) override;
  void OnPrewarm() override;
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession& time) override;
  void OnEnd() override;
  void OnDispose() override;
  // Moves the time line to that time, counted through all passes. Returns false when the unit was paused on the way,
  // and is then called again.
  virtual bool PlayTo(float fullTime) { return Play(*_core, fullTime, false); }

  // Works out how long the time lines take.
  virtual void MeasureLines(float room);
  // Returns the time lines that begin and end with the instruction.
  virtual std::vector<rt::Ref<InstructionStackCore>> GetLines() const { return {_core}; }
  // Puts one of them to where a run begins.
  void Begin(InstructionStackCore& line) const;
  // Moves one of them. With `retrospect`, instants fire also when the owner jumps across them.
  bool Play(InstructionStackCore& line, float fullTime, bool retrospect) const {
    return line.FullProcessClips(fullTime, retrospect, _timeCore.GetStep());
  }

  rt::Ref<InstructionStackCore> _core = rt::New<InstructionStackCore>();
  TimebasedCore _timeCore{*this};

 private:
  template <class F>
  void ForEachLine(F call);

  bool _isPrepared = false;
  bool _coreIsReInitialized = false;
};
extern template class TimelineInstruction<BasicInstruction>;
extern template class TimelineInstruction<CompositeInstruction>;

}  // namespace Quillfox::Lib
