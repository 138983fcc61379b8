#include "scripting/quilox/lib/instructions/LogicUnitInstructions.h"

#include "engine/core/text/Text.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(IN_CheckLogicState, RT_BASES(ConditionBehavior), RT_FIELD(logicUnit), RT_FIELD(targetState), OUTPUT(result));
RT_CLASS(IN_ForeverRunning, RT_BASES(BasicInstruction));
RT_CLASS(IN_LogicUnitAction, RT_BASES(BasicInstruction), RT_FIELD(logicUnit), RT_FIELD(action),
         BY_REFERENCE(restartIfRunning), BY_REFERENCE(successIfSo));
RT_CLASS(IN_LogicUnitActionObject, RT_BASES(CompositeInstruction), RT_FIELD(source), RT_FIELD(useFirst),
         RT_FIELD(targetName), RT_FIELD(action), BY_REFERENCE(restartIfRunning), RT_FIELD(successIfSo));
RT_CLASS(IN_LogicUnitRun, RT_BASES(BasicInstruction), RT_FIELD(logicUnit), BY_REFERENCE(restartIfIsRunning),
         BY_REFERENCE(successIfNotRunable));
RT_CLASS(IN_WaitLogicUnitComplete, RT_BASES(BasicInstruction), RT_FIELD(logicUnit));

EvalResult IN_CheckLogicState::OnEvaluate(const TimeSession&) {
  rt::Ref<IBasicLogicUnit> unit = logicUnit->GetValue();
  return Fields::Answer(result, unit && unit->GetState() == targetState);
}

bool IN_LogicUnitAction::Act(IBasicLogicUnit& unit) {
  using enum LogicUnitState;
  LogicUnitState state = unit.GetState();
  if (state == Created) throw rt::NotSupportedException(rt::EnumName(state));
  if (state == ErrorEncountered || state == Destroyed) return false;
  switch (action) {
    case Action::Run:
      if (state == Running && !IsOn(restartIfRunning)) return false;
      if (state == Running) unit.Stop();
      unit.Run();
      return true;
    case Action::Pause:
      if (state != Running) return false;
      unit.Pause();
      return true;
    case Action::Stop:
      if (state != Running && state != Paused) return false;
      unit.Stop();
      return true;
  }
  if (state == Running) throw rt::NotSupportedException(rt::EnumName(action));
  return false;
}

EvalResult IN_LogicUnitAction::OnEvaluate(const TimeSession&) {
  rt::Ref<IBasicLogicUnit> unit = logicUnit->GetValue();
  return Fields::SuccessIf(unit && (Act(*unit) || IsOn(successIfSo)));
}

void IN_LogicUnitActionObject::StartComposition() {
  _parentObjectRefType = rt::New<BasicLogicUnitRefType>();
  auto child = rt::New<IN_LogicUnitAction>();
  child->logicUnit = rt::New<LogicUnitRef>(_parentObjectRefType);
  child->action = action;
  child->restartIfRunning = restartIfRunning;
  child->successIfSo = successIfSo;
  AddInstruction(child, StageFlag::All, StageFlag::All);
}

rt::Ref<ILogicUnitContainer> IN_LogicUnitActionObject::FindContainer() {
  rt::Ref<rt::SceneObject> object = Fields::SceneObjectOf(source->GetValue());
  if (!object) return nullptr;
  for (const rt::Ref<ILogicUnitContainer>& container : object->GetComponents<ILogicUnitContainer>()) {
    if (useFirst) return container;
    rt::Ref<IBasicLogicUnit> unit = container->GetLogicUnit();
    if (unit && rt::EqualsIgnoringCase(unit->GetName(), Fields::TextOf(targetName))) return container;
  }
  return nullptr;
}

void IN_LogicUnitActionObject::OnBegin() {
  _parentObjectRefType->targetObject = rt::Cast<rt::EngineObject>(FindContainer());
}

EvalResult IN_LogicUnitRun::OnEvaluate(const TimeSession&) {
  rt::Ref<IBasicLogicUnit> unit = logicUnit->GetValue();
  if (!unit) return EvalResult::Failed;
  if (unit->GetState() == LogicUnitState::Running) {
    if (!IsOn(restartIfIsRunning)) return EvalResult::Success;
    unit->Stop();
  } else if (unit->GetState() != LogicUnitState::Ready) {
    return Fields::SuccessIf(IsOn(successIfNotRunable));
  }
  unit->Run();
  return EvalResult::Success;
}

EvalResult IN_WaitLogicUnitComplete::OnEvaluate(const TimeSession&) {
  rt::Ref<IBasicLogicUnit> unit = logicUnit->GetValue();
  if (!unit) return EvalResult::Failed;
  return unit->GetState() == LogicUnitState::Running ? EvalResult::Running : EvalResult::Success;
}

}  // namespace Quillfox::Lib
