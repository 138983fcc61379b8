#include "engine/core/text/Text.h"
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/variables/LogicUnitRef.h"
#include "scripting/quilox/variables/VRef.h"

// One unit watches and drives another, or itself. Without a unit these fail. A unit that is started has taken its first
// tick when the instruction ends.
namespace Quillfox::Lib {

class IN_CheckLogicState : public ConditionBehavior {
  RT_OBJECT(IN_CheckLogicState)
  rt::Ref<LogicUnitRef> logicUnit;
  LogicUnitState targetState = LogicUnitState::Created;
  rt::Ref<BoolRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<IBasicLogicUnit> unit = logicUnit->GetValue();
    return Fields::Answer(result, unit && unit->GetState() == targetState);
  }
};
RT_CLASS(IN_CheckLogicState, RT_BASES(ConditionBehavior), RT_FIELD(logicUnit), RT_FIELD(targetState), OUTPUT(result));

// Never ends by itself.
class IN_ForeverRunning : public BasicInstruction {
  RT_OBJECT(IN_ForeverRunning)
  EvalResult OnEvaluate(const TimeSession&) override { return EvalResult::Running; }
};
RT_CLASS(IN_ForeverRunning, RT_BASES(BasicInstruction));

// Runs, pauses or stops a unit. One that was never initialised is an error.
class IN_LogicUnitAction : public BasicInstruction {
  RT_OBJECT(IN_LogicUnitAction)
  enum class Action { Run, Pause, Stop };
  RT_NESTED_ENUM(Action, Run, Pause, Stop)
  rt::Ref<LogicUnitRef> logicUnit;
  Action action = Action::Run;
  rt::Ref<BoolRef> restartIfRunning;
  rt::Ref<BoolRef> successIfSo = VRef::Basic::Bool(true);  // The result when there is nothing to do to the unit.

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<IBasicLogicUnit> unit = logicUnit->GetValue();
    return Fields::SuccessIf(unit && (Act(*unit) || IsOn(successIfSo)));
  }

 private:
  // Returns false when there is nothing to do.
  bool Act(IBasicLogicUnit& unit) {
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
};
RT_CLASS(IN_LogicUnitAction, RT_BASES(BasicInstruction), RT_FIELD(logicUnit), RT_FIELD(action),
         BY_REFERENCE(restartIfRunning), BY_REFERENCE(successIfSo));

// The same for a unit that each run looks for anew, on the scene object in `source` or on that of a component.
class IN_LogicUnitActionObject : public CompositeInstruction {
  RT_OBJECT(IN_LogicUnitActionObject)
  rt::Ref<ObjectRef> source;
  bool useFirst = true;
  rt::Ref<StringRef> targetName;  // Unless the first unit is used, its name in any letter case.
  IN_LogicUnitAction::Action action = IN_LogicUnitAction::Action::Run;
  rt::Ref<BoolRef> restartIfRunning;
  rt::Ref<BoolRef> successIfSo = VRef::Basic::Bool(true);

  void StartComposition() override {
    _parentObjectRefType = rt::New<BasicLogicUnitRefType>();
    auto child = rt::New<IN_LogicUnitAction>();
    child->logicUnit = rt::New<LogicUnitRef>(_parentObjectRefType);
    child->action = action;
    child->restartIfRunning = restartIfRunning;
    child->successIfSo = successIfSo;
    AddInstruction(child, StageFlag::All, StageFlag::All);
  }
  void OnBegin() override { _parentObjectRefType->targetObject = rt::Cast<rt::EngineObject>(FindContainer()); }

 private:
  rt::Ref<ILogicUnitContainer> FindContainer() {
    rt::Ref<rt::SceneObject> object = Fields::SceneObjectOf(source->GetValue());
    if (!object) return nullptr;
    for (const rt::Ref<ILogicUnitContainer>& container : object->GetComponents<ILogicUnitContainer>()) {
      if (useFirst) return container;
      rt::Ref<IBasicLogicUnit> unit = container->GetLogicUnit();
      if (unit && rt::EqualsIgnoringCase(unit->GetName(), Fields::TextOf(targetName))) return container;
    }
    return nullptr;
  }
  rt::Ref<BasicLogicUnitRefType> _parentObjectRefType;
};
RT_CLASS(IN_LogicUnitActionObject, RT_BASES(CompositeInstruction), RT_FIELD(source), RT_FIELD(useFirst),
         RT_FIELD(targetName), RT_FIELD(action), BY_REFERENCE(restartIfRunning), RT_FIELD(successIfSo));

// Starts a unit that is ready. Unlike the action Run, it does not resume a paused one.
class IN_LogicUnitRun : public BasicInstruction {
  RT_OBJECT(IN_LogicUnitRun)
  rt::Ref<LogicUnitRef> logicUnit;
  rt::Ref<BoolRef> restartIfIsRunning, successIfNotRunable;

  EvalResult OnEvaluate(const TimeSession&) override {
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
};
RT_CLASS(IN_LogicUnitRun, RT_BASES(BasicInstruction), RT_FIELD(logicUnit), BY_REFERENCE(restartIfIsRunning),
         BY_REFERENCE(successIfNotRunable));

// Waits for as long as the unit is running. A pause ends the wait too.
class IN_WaitLogicUnitComplete : public BasicInstruction {
  RT_OBJECT(IN_WaitLogicUnitComplete)
  rt::Ref<LogicUnitRef> logicUnit;

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<IBasicLogicUnit> unit = logicUnit->GetValue();
    if (!unit) return EvalResult::Failed;
    return unit->GetState() == LogicUnitState::Running ? EvalResult::Running : EvalResult::Success;
  }
};
RT_CLASS(IN_WaitLogicUnitComplete, RT_BASES(BasicInstruction), RT_FIELD(logicUnit));

}  // namespace Quillfox::Lib
