/*
 * Lets one time line core be hosted by a unit, a component or an instruction. The unit starts the
 * core on a fresh run, advances it on each tick and stops itself once the core is over, while a
 * jump leaves it paused at the new time. The component forwards to its unit.
 */
#include "scripting/quilox/lib/logics/StackLogicUnit.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/DLog.h"

namespace Quillfox::Lib {

RT_CLASS(StackLogicUnit, RT_BASES(LogicUnitBase, IDrawGizmosSelected, ITimebasedLogicUnit),
         RT_FIELD(_core).Hidden().With(rt::Serialized));
RT_CLASS(StackLogicContainer, RT_BASES(BaseLogicContainer), RT_FIELD(_source).Hidden().With(rt::Serialized));
RT_CLASS(IN_NestedInstructionStack, RT_BASES(BasicInstruction, ITimebasedInstruction, IMeasuredInstruction),
         RT_FIELD(retrospect), RT_FIELD(_core).Hidden().With(rt::Serialized));

float StackLogicUnit::GetNormalizedTime() const {
  // Zero length would divide by zero, so it reads as 0. Time 3 of 12 gives 0.25; in an endless
  // loop the result stays 0.
  return GetFullDuration() == 0 ? 0 : GetFullCurrentTime() / GetFullDuration();
}

void StackLogicUnit::SetLoops(int value) {
  if (_core->loops->GetIsValid()) _core->loops->SetValue(value);
}

float StackLogicUnit::GetStopTime() const { return _core->stopTime->GetIsValid() ? _core->stopTime->GetValue() : 0; }

void StackLogicUnit::SetStopTime(float value) {
  if (_core->stopTime->GetIsValid()) _core->stopTime->SetValue(value);
}

void StackLogicUnit::Goto(float fullTime, bool retrospect) {
  if (!std::isfinite(fullTime)) throw rt::ArgumentException("the time is not a finite number", "fullTime");
  if (GetState() == LogicUnitState::Created || GetDestroyed()) return;
  rt::Ref self(this);
  // What has met an error cannot be put anywhere: all begins afresh.
  if (GetState() == LogicUnitState::ErrorEncountered) _core->Run();
  SetState(LogicUnitState::Paused);
  _core->Goto(fullTime, retrospect);
}

void StackLogicUnit::GotoNormalized(float normalizedTime, bool retrospect) {
  // For 0.5, three passes of 4 lead to time 6, while an endless loop of such passes leads to 2.
  float length = std::isfinite(GetFullDuration()) ? GetFullDuration() : GetPassDuration();
  Goto(length * normalizedTime, retrospect);
}

// Both ways out leave the unit Ready, but Stopped is passed through only if the core did not
// throw.
void StackLogicUnit::Stop(StopPolicy stopPolicy, float stopTime) {
  if (GetState() != LogicUnitState::Running && GetState() != LogicUnitState::Paused) return;
  rt::Ref self(this);
  try {
    _core->Stop(stopPolicy, stopTime);
    SetState(LogicUnitState::Stopped);
  } catch (...) {
    SetState(LogicUnitState::Ready);
    throw;
  }
  SetState(LogicUnitState::Ready);
}

void StackLogicUnit::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  _core->Initialize(this, ctx, onlyEssentials);
}

void StackLogicUnit::OnReInitialize(ReInitializeOptions options) {
  _core->ReInitialize(this, options);
  SetState(LogicUnitState::Ready);
}

void StackLogicUnit::OnRun() {
  // Running the core would begin afresh and lose the time that a pause or Goto left it at.
  if (!IsResuming()) _core->Run();
}

void StackLogicUnit::OnTick(const TimeSession& session) {
  _core->Tick(session);
  // The tick itself may have paused or stopped the unit, so the state is asked again before
  // stopping.
  if (IsRunning() && _core->IsOver()) Stop();
}

void StackLogicContainer::OnEnabled() {
  if (!_hasFirstValidate) _source->OnValidate();
  _hasFirstValidate = true;
  BaseLogicContainer::OnEnabled();
}

void StackLogicContainer::ResetToStart() {
  _source->Goto(0, false);
  // The next play begins afresh: the object may stand elsewhere by then.
  _source->Stop();
}

void IN_NestedInstructionStack::OnValidate() {
  // A negative count means endless: -1 becomes 1. This comes before the core's own validation,
  // which then sees the corrected count; a read-only variable is left as it is.
  if (_core->GetLoops() < 0 && !_core->loops->GetIsReadOnly()) {
    _core->loops->SetValue(1);
    DLog::LogError("嵌套动效栈不支持无限循环！已自动设置成1。");
  }
  _core->OnValidate();
}

}  // namespace Quillfox::Lib
