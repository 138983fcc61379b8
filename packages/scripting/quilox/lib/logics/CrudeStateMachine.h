#pragma once
#include <deque>

#include "scripting/quilox/lib/logics/SelfRunningContainer.h"

// A small authored state machine. A transition is one queue of instructions, run one after another across ticks: the
// old state's exit instructions, then the new one's enter instructions. The new state is current as soon as the exit
// instructions are over.
namespace Quillfox::Lib::CSM {

class ICondition : public virtual IRequireInitialize {
  RT_INTERFACE(ICondition)
  virtual bool GetResult() = 0;
};

class State : public rt::Object, public virtual IRequireInitialize {
  RT_OBJECT(State)
  const std::string& GetId() const { return _id; }
  const std::string& GetName() const { return _name; }
  const std::vector<rt::Ref<Instruction>>& GetInstructionsOnEnter() const { return _onEnter; }
  const std::vector<rt::Ref<Instruction>>& GetInstructionsOnExit() const { return _onExit; }
  // The context's engine object is the container of the machine.
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;

 private:
  std::string _id = Util::GenerateId();
  std::string _name;
  std::vector<rt::Ref<Instruction>> _onEnter, _onExit;
};

// An authored transition.
struct ConditionInfo {
  RT_RECORD(ConditionInfo)
  static constexpr std::string_view ANY_STATE_ID = "*ANY*";
  // A Weak transition waits for the running one, a Strong one interrupts it, and Force also skips the exit
  // instructions.
  enum class Method { Weak, Strong, Force };
  RT_NESTED_ENUM(Method, Weak, Strong, Force)

  std::string fromStateId;
  std::string toStateId;
  // A transition from any state may then also lead from its target to itself, again and again while the condition stays
  // true.
  bool anyIncludeSelf = false;
  rt::Ref<ICondition> condition;
  Method transitionMethod = Method::Weak;
};

class CrudeStateMachineLU : public LogicUnitBase {
  RT_OBJECT(CrudeStateMachineLU)
  using Method = ConditionInfo::Method;
  static constexpr size_t MAX_TRANSITION_LOGS_COUNT = 5;

  bool GetIsTransitioning() const { return !_instructionsInQueue.empty(); }
  // Return the name and the id of the current state, or none before the first one is entered.
  std::optional<std::string> GetCurrentState() const;
  std::optional<std::string> GetCurrentStateId() const;
  // Returns the places in the list of the last conditions that fired, the newest first.
  const std::vector<int>& GetTransitionLogs() const { return _transitionLogs; }
  bool HasStateId(const std::string& id) const { return bool(FindState("@" + id)); }

  // Request a state for the next tick, in place of any earlier request. Case does not matter.
  void SetNextState(const std::string& stateName, Method method = Method::Weak) {
    SetNextState(stateName, false, method);
  }
  void SetNextStateById(const std::string& stateId, Method method = Method::Weak) {
    SetNextState(stateId, true, method);
  }
  void SetNextState(const std::string& key, bool byId, Method method);

  void OnValidate() override {}

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnTick(const TimeSession& session) override;
  // An instruction with an error counts as ended, and the transition goes on.
  bool StopsOnError() const override { return false; }

 private:
  struct Queued {
    rt::Ref<Instruction> instruction;
    bool isExit;
  };
  // A state that becomes current once so many more exit instructions are over.
  struct NextState {
    rt::Ref<State> state;
    size_t exitsLeft;
  };

  rt::Ref<State> FindState(std::string_view key) const;
  bool IsExamined(const ConditionInfo& info) const;
  void CheckConditions();
  void TryMakeTransition();
  void Interrupt();
  void RunInstructions(const TimeSession& session);
  void TryActivateNextState();

  std::vector<rt::Ref<State>> _states;
  std::string _defaultStateId;
  std::vector<ConditionInfo> _conditions;

  rt::Ref<State> _currentState;
  std::deque<NextState> _nextStates;
  std::deque<Queued> _instructionsInQueue;
  // The request: a state's name, "@" and a state's id, or nothing.
  std::string _nextStateName;
  Method _transitionMethod = Method::Weak;
  std::vector<int> _transitionLogs;
  int _lastWinner = -1;  // the place of the condition that was true in the last tick
};

class CrudeStateMachine : public SelfRunningContainer {
  RT_OBJECT(CrudeStateMachine)
  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return _stateMachine; }
  const rt::Ref<CrudeStateMachineLU>& GetStateMacheLU() const { return _stateMachine; }

 private:
  rt::Ref<CrudeStateMachineLU> _stateMachine = rt::New<CrudeStateMachineLU>();
};

// Requests a state of the machine that it stands in, and tells its listeners.
class CrudeStateMachineTrigger : public rt::Object, public ITrigger {
  RT_OBJECT(CrudeStateMachineTrigger)
  // The name that authoring tools show beside `_stateId`. It counts where that is left out.
  std::string stateName;

  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  rt::Ref<Plainkit::SimpleEvent> GetOnTriggered() const override { return _onTriggered; }
  void Trigger() override;

 private:
  // The id of a state or, where no state has that id, its name.
  std::string _stateId;
  rt::Ref<Plainkit::SimpleEvent> _onTriggered = rt::New<Plainkit::SimpleEvent>();
  rt::WeakRef<CrudeStateMachineLU> _parentLU;
};

}  // namespace Quillfox::Lib::CSM

namespace Quillfox::Lib {

// Fires its trigger, and so must stand in a state machine.
class IN_CSM_TransitionTo : public BasicInstruction {
  RT_OBJECT(IN_CSM_TransitionTo)
  rt::Ref<CSM::CrudeStateMachineTrigger> trigger;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
