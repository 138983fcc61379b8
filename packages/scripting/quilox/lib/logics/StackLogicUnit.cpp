#include "scripting/quilox/lib/logics/StackLogicUnit.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/DLog.h"

RT_CLASS(Quillfox::Lib::StackLogicUnit,
         RT_BASES(Quillfox::LogicUnitBase, Quillfox::IDrawGizmosSelected, Quillfox::ITimebasedLogicUnit),
         RT_FIELD(_core).Hidden().With(rt::Serialized));
RT_CLASS(Quillfox::Lib::StackLogicContainer, RT_BASES(Quillfox::BaseLogicContainer),
         RT_FIELD(_source).Hidden().With(rt::Serialized));
RT_CLASS(Quillfox::Lib::IN_NestedInstructionStack,
         RT_BASES(Quillfox::BasicInstruction, Quillfox::ITimebasedInstruction), RT_FIELD(retrospect),
         RT_FIELD(_core).Hidden().With(rt::Serialized));

namespace Quillfox::Lib {

float StackLogicUnit::GetNormalizedTime() const {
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
  if (GetState() == LogicUnitState::Created || GetDestroyed()) return;
  rt::Ref self(this);
  SetState(LogicUnitState::Paused);
  _core->Goto(fullTime, retrospect);
}

void StackLogicUnit::GotoNormalized(float normalizedTime, bool retrospect) {
  // The start of an endless loop is a time too, although infinity times 0 is not.
  Goto(normalizedTime == 0 ? 0 : GetFullDuration() * normalizedTime, retrospect);
}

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
  if (!IsResuming()) _core->Run(this);
}

void StackLogicUnit::OnTick(const TimeSession& session) {
  _core->Tick(session);
  if (GetFullCurrentTime() < GetFullDuration()) return;
  // Time does not pass on a time line without clips, so it has no passes to wait for.
  if (GetLoopMode() == LoopMode::Once || _core->clips.empty() || GetLoopCount() >= GetLoops()) Stop();
}

void StackLogicContainer::OnEnabled() {
  if (!_hasFirstValidate) _source->OnValidate();
  _hasFirstValidate = true;
  BaseLogicContainer::OnEnabled();
}

void StackLogicContainer::OnDisabled() {
  BaseLogicContainer::OnDisabled();
  if (resetOnDisable) _source->Goto(0, false);
}

void IN_NestedInstructionStack::OnValidate() {
  if (_core->GetLoops() < 0 && !_core->loops->GetIsReadOnly()) {
    _core->loops->SetValue(1);
    DLog::LogError("嵌套动效栈不支持无限循环！已自动设置成1。");
  }
  _core->OnValidate();
}

void IN_NestedInstructionStack::PlayTo(float fullTime) {
  // A unit that is scrubbed is not running, and no clip would follow a move that is not a goto.
  rt::Ref<IBasicLogicUnit> unit = GetRootLogicUnit();
  bool isGoto = _timeCore.GetIsSpecifyingTime() && unit && unit->GetState() != LogicUnitState::Running;
  _core->FullProcessClips(fullTime, retrospect->GetValue(), isGoto);
}

}  // namespace Quillfox::Lib
