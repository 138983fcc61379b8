#include "scripting/quilox/lib/logics/CrudeStateMachine.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/scene/content/Authored.h"

namespace Quillfox::Lib {

RT_CLASS(CSM::ICondition, RT_BASES(IRequireInitialize));
RT_CLASS(CSM::State, RT_BASES(IRequireInitialize), RT_MARK(rt::Serializable),
         RT_FIELD(_id).Hidden().With(rt::Serialized), RT_FIELD(_name).Hidden().With(rt::Serialized),
         RT_FIELD(_onEnter).Hidden().With(rt::ByReference), RT_FIELD(_onExit).Hidden().With(rt::ByReference));
RT_CLASS(CSM::ConditionInfo, RT_FIELD(fromStateId), RT_FIELD(toStateId), RT_FIELD(anyIncludeSelf),
         RT_FIELD(condition).With(rt::ByReference), RT_FIELD(transitionMethod));
RT_CLASS(CSM::CrudeStateMachineLU, RT_BASES(LogicUnitBase), RT_FIELD(_states).Hidden().With(rt::Serialized),
         RT_FIELD(_defaultStateId).Hidden().With(rt::Serialized), RT_FIELD(_conditions).Hidden().With(rt::Serialized));
RT_CLASS(CSM::CrudeStateMachine, RT_BASES(NonStandardLogicUnitContainer),
         RT_FIELD(_stateMachine).Hidden().With(rt::Serialized));
RT_CLASS(CSM::CrudeStateMachineTrigger, RT_BASES(ITrigger), RT_MARK(rt::Serializable),
         RT_FIELD(_stateId).Hidden().With(rt::Serialized), RT_FIELD(stateName));
RT_CLASS(IN_CSM_TransitionTo, RT_BASES(BasicInstruction), RT_FIELD(trigger).With(rt::ByReference));

}  // namespace Quillfox::Lib

namespace Quillfox::Lib::CSM {

void State::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  auto container = rt::Cast<ILogicUnitContainer>(ctx.EngineObject);
  if (!container) throw rt::InvalidOperationException();
  for (const auto* list : {&_onEnter, &_onExit}) {
    for (const rt::Ref<Instruction>& instruction : *list)
      InstructionExtensions::TryInitialize(instruction, container->GetLogicUnit(), ctx, onlyEssentials);
  }
}

std::optional<std::string> CrudeStateMachineLU::GetCurrentState() const {
  return _currentState ? std::optional(_currentState->GetName()) : std::nullopt;
}

std::optional<std::string> CrudeStateMachineLU::GetCurrentStateId() const {
  return _currentState ? std::optional(_currentState->GetId()) : std::nullopt;
}

void CrudeStateMachineLU::SetNextState(const std::string& key, bool byId, Method method) {
  _nextStateName = byId ? "@" + key : key;
  _transitionMethod = method;
}

void CrudeStateMachineLU::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  for (const rt::Ref<State>& state : _states) state->Initialize(ctx, onlyEssentials);
  for (const ConditionInfo& info : _conditions) info.condition->Initialize(ctx, onlyEssentials);
  SetNextStateById(_defaultStateId);
}

void CrudeStateMachineLU::OnTick(const TimeSession& session) {
  TryMakeTransition();
  RunInstructions(session);
}

rt::Ref<State> CrudeStateMachineLU::FindState(std::string_view key) const {
  bool byId = key.starts_with('@');
  for (const rt::Ref<State>& state : _states) {
    if (rt::EqualsIgnoringCase(byId ? state->GetId() : state->GetName(), key.substr(byId))) return state;
  }
  return nullptr;
}

bool CrudeStateMachineLU::IsExamined(const ConditionInfo& info) const {
  if (info.fromStateId != ConditionInfo::ANY_STATE_ID) return info.fromStateId == _currentState->GetId();
  if (info.anyIncludeSelf || info.toStateId != _currentState->GetId()) return true;
  return info.transitionMethod != Method::Weak && !_nextStates.empty() &&
         info.toStateId != _nextStates.back().state->GetId();
}

void CrudeStateMachineLU::CheckConditions() {
  auto winner =
      std::ranges::find_if(_conditions, [&](auto& info) { return IsExamined(info) && info.condition->GetResult(); });
  const int index = winner == _conditions.end() ? -1 : int(winner - _conditions.begin());
  const bool staysTrue = std::exchange(_lastWinner, index) == index;
  if (index < 0) return;
  // A condition that stays true would start the same way anew in every tick.
  bool isUnderWay = (staysTrue && GetIsTransitioning()) ||
                    std::ranges::count(_nextStates, FindState("@" + winner->toStateId), &NextState::state);
  if (isUnderWay && winner->transitionMethod != Method::Force) return;
  SetNextStateById(winner->toStateId, winner->transitionMethod);
  _transitionLogs.insert(_transitionLogs.begin(), index);
  if (_transitionLogs.size() > MAX_TRANSITION_LOGS_COUNT) _transitionLogs.pop_back();
}

void CrudeStateMachineLU::TryMakeTransition() {
  if (_currentState) CheckConditions();
  if (_nextStateName.empty()) return;
  const std::string key = std::exchange(_nextStateName, {});
  const Method method = _transitionMethod;
  rt::Ref<State> target = FindState(key);
  if (!target)
    return rt::LogError((key[0] == '@' ? "无法找到ID为: " + key.substr(1) : "无法找到名为: " + key) + "的状态");
  if (method != Method::Weak) Interrupt();

  // A transition that waits behind another leaves the state which that one enters.
  rt::Ref<State> left = _nextStates.empty() ? _currentState : _nextStates.back().state;
  size_t exits = left && method != Method::Force ? left->GetInstructionsOnExit().size() : 0;
  auto queue = [&](const rt::Ref<Instruction>& instruction, bool isExit) {
    // An error costs one transition, not all later ones.
    if (instruction->GetState() == InstructionState::ErrorEncountered) instruction->ResetState();
    _instructionsInQueue.push_back({instruction, isExit});
  };
  for (size_t i = 0; i < exits; ++i) queue(left->GetInstructionsOnExit()[i], true);
  for (const rt::Ref<Instruction>& enter : target->GetInstructionsOnEnter()) queue(enter, false);
  _nextStates.push_back({target, exits});
}

void CrudeStateMachineLU::Interrupt() {
  _nextStates.clear();
  for (const Queued& queued : std::exchange(_instructionsInQueue, {})) queued.instruction->ResetState();
}

void CrudeStateMachineLU::RunInstructions(const TimeSession& session) {
  TryActivateNextState();
  while (!_instructionsInQueue.empty() && !GetDestroyed()) {
    // The states keep their instructions, and nothing but this tick changes the queue.
    const Queued& head = _instructionsInQueue.front();
    bool isBroken = head.instruction->GetState() > InstructionState::Ended;
    if (!isBroken && head.instruction->Evaluate(session) == EvalResult::Running) return;
    if (head.isExit) --_nextStates.front().exitsLeft;
    _instructionsInQueue.pop_front();
    TryActivateNextState();
  }
}

void CrudeStateMachineLU::TryActivateNextState() {
  while (!_nextStates.empty() && _nextStates.front().exitsLeft == 0) {
    _currentState = _nextStates.front().state;
    _nextStates.pop_front();
  }
}

void CrudeStateMachineTrigger::Initialize(const InitializeContext& ctx, bool) {
  auto machine = rt::Cast<CrudeStateMachine>(ctx.EngineObject);
  if (!machine) throw rt::NotSupportedException("只有CrudeStateMachine才支持CrudeStateMachineTrigger");
  _parentLU = machine->GetStateMacheLU();
}

void CrudeStateMachineTrigger::Trigger() {
  rt::Ref<CrudeStateMachineLU> machine = _parentLU.Lock();
  if (!machine) return;
  const std::string& key = _stateId.empty() ? stateName : _stateId;
  machine->SetNextState(key, machine->HasStateId(key), ConditionInfo::Method::Weak);
  _onTriggered->Trigger();
}

}  // namespace Quillfox::Lib::CSM

Quillfox::EvalResult Quillfox::Lib::IN_CSM_TransitionTo::OnEvaluate(const TimeSession&) {
  trigger->Trigger();
  return EvalResult::Success;
}
