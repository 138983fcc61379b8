#pragma once
#include "scripting/quilox/lib/logics/TimelineInstruction.h"
#include "scripting/quilox/logics/LogicContainers.h"

// The three hosts of a time line of instructions: a unit, its component, and an instruction.
namespace Quillfox::Lib {

// Plays its time line tick by tick, and stops itself at the end of the last pass.
class StackLogicUnit : public LogicUnitBase, public IDrawGizmosSelected, public ITimebasedLogicUnit {
  RT_OBJECT(StackLogicUnit)
  const rt::Ref<InstructionStackCore>& GetCore() const { return _core; }
  // Returns the length of one pass. GetDuration and GetFullDuration return that of all, which may be infinite.
  float GetPassDuration() const { return _core->duration; }
  float GetDuration() const override { return _core->fullDuration; }
  float GetFullDuration() const { return _core->fullDuration; }
  int GetLoopCount() const { return _core->GetCurrentLoopCount(); }
  float GetFullCurrentTime() const { return _core->GetCurrentFullTime(); }
  float GetNormalizedTime() const override;

  bool GetUseUnscaledTime() const { return _core->useUnscaledTime; }
  void SetUseUnscaledTime(bool value) { _core->useUnscaledTime = value; }
  bool GetReversePlay() const { return _core->reversePlay; }
  void SetReversePlay(bool value) { _core->reversePlay = value; }
  LoopMode GetLoopMode() const { return _core->loopMode; }
  void SetLoopMode(LoopMode value) { _core->loopMode = value; }
  StopPolicy GetStopPolicy() const { return _core->stopPolicy; }
  void SetStopPolicy(StopPolicy value) { _core->stopPolicy = value; }
  // While their variables are not valid, these read as 1 and 0 and ignore what is set.
  int GetLoops() const { return _core->GetLoops(); }
  void SetLoops(int value);
  float GetStopTime() const;
  void SetStopTime(float value);

  // Pauses the unit at that time, from where Run goes on. Ignored before the unit is initialised. Throws
  // ArgumentException for a time that is not finite.
  void Goto(float fullTime, bool retrospect) override;
  // Goes to that share of all passes, or, in an endless loop, of the first.
  void GotoNormalized(float normalizedTime, bool retrospect) override;
  // Unlike the plain Stop, these play the clips on the way to where the policy leads, if the unit is running.
  void Stop(float stopTime) { Stop(StopPolicy::ToStopTime, stopTime); }
  void Stop(StopPolicy stopPolicy, float stopTime);
  using LogicUnitBase::Stop;

  void OnValidate() override { _core->OnValidate(); }
  void OnDrawGizmosSelected() override { _core->OnDrawGizmosSelected(); }

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnReInitialize(ReInitializeOptions options) override;
  void OnRun() override;
  void OnStop() override { _core->Stop(_core->stopPolicy, GetStopTime()); }
  void OnTick(const TimeSession& session) override;
  // Lets go of the instructions, which may refer to the component that owns the unit, but does not dispose them: a sound
  // that one of them is loading is still played.
  void OnDispose() override { _core->clips.clear(); }

 private:
  rt::Ref<InstructionStackCore> _core = rt::New<InstructionStackCore>();
};

// Places its clips when it is first enabled.
class StackLogicContainer : public BaseLogicContainer {
  RT_OBJECT(StackLogicContainer)
  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return _source; }
  void Goto(float fullTime, bool retrospect) { _source->Goto(fullTime, retrospect); }
  void Stop(float stopTime) { _source->Stop(stopTime); }
  void Stop(StopPolicy stopPolicy, float stopTime) { _source->Stop(stopPolicy, stopTime); }
  using BaseLogicContainer::Stop;

 protected:
  void OnEnabled() override;
  void ResetToStart() override;

 private:
  rt::Ref<StackLogicUnit> _source = rt::New<StackLogicUnit>();
  bool _hasFirstValidate = false;
};

// A whole time line as one time-based instruction: a clip of another time line, or a step of any unit.
class IN_NestedInstructionStack : public TimelineInstruction<BasicInstruction> {
  RT_OBJECT(IN_NestedInstructionStack)
  // Says whether its instants fire when its owner jumps across them while the unit is not running.
  rt::Ref<BoolRef> retrospect = VRef::Basic::Bool(false);

  // An endless loop is corrected to one pass, with an error in the log.
  void OnValidate() override;

 protected:
  bool PlayTo(float fullTime) override { return Play(*_core, fullTime, retrospect->GetValue()); }
};

}  // namespace Quillfox::Lib
