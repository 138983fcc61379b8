#pragma once
#include "scripting/quilox/core/CompositeInstruction.h"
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

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Never ends by itself.
class IN_ForeverRunning : public BasicInstruction {
  RT_OBJECT(IN_ForeverRunning)
 protected:
  EvalResult OnEvaluate(const TimeSession&) override { return EvalResult::Running; }
};

// Runs, pauses or stops a unit. One that was never initialised is an error.
class IN_LogicUnitAction : public BasicInstruction {
  RT_OBJECT(IN_LogicUnitAction)
  enum class Action { Run, Pause, Stop };
  RT_NESTED_ENUM(Action, Run, Pause, Stop)
  rt::Ref<LogicUnitRef> logicUnit;
  Action action = Action::Run;
  rt::Ref<BoolRef> restartIfRunning;
  rt::Ref<BoolRef> successIfSo = VRef::Basic::Bool(true);  // The result when there is nothing to do to the unit.

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  // Returns false when there is nothing to do.
  bool Act(IBasicLogicUnit& unit);
};

// The same for a unit that each run looks for anew, on the scene object in `source` or on that of a component.
class IN_LogicUnitActionObject : public CompositeInstruction {
  RT_OBJECT(IN_LogicUnitActionObject)
  rt::Ref<ObjectRef> source;
  bool useFirst = true;
  rt::Ref<StringRef> targetName;  // Unless the first unit is used, its name in any letter case.
  IN_LogicUnitAction::Action action = IN_LogicUnitAction::Action::Run;
  rt::Ref<BoolRef> restartIfRunning;
  rt::Ref<BoolRef> successIfSo = VRef::Basic::Bool(true);

 protected:
  void StartComposition() override;
  void OnBegin() override;

 private:
  rt::Ref<ILogicUnitContainer> FindContainer();
  rt::Ref<BasicLogicUnitRefType> _parentObjectRefType;
};

// Starts a unit that is ready. Unlike the action Run, it does not resume a paused one.
class IN_LogicUnitRun : public BasicInstruction {
  RT_OBJECT(IN_LogicUnitRun)
  rt::Ref<LogicUnitRef> logicUnit;
  rt::Ref<BoolRef> restartIfIsRunning, successIfNotRunable;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Waits for as long as the unit is running. A pause ends the wait too.
class IN_WaitLogicUnitComplete : public BasicInstruction {
  RT_OBJECT(IN_WaitLogicUnitComplete)
  rt::Ref<LogicUnitRef> logicUnit;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
