#include "scripting/quilox/logics/LogicContainers.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"

namespace Quillfox {

RT_CLASS(BaseLogicContainer, RT_BASES(ErrorCollectorOwner, ILogicUnitContainer), RT_FIELD(playOnEnable),
         RT_FIELD(playOnStart), RT_FIELD(pauseOnDisable), RT_FIELD(stopOnDisable), RT_FIELD(restartOnPlay),
         RT_FIELD(resetOnDisable), RT_METHOD(Run), RT_METHOD(Pause), RT_METHOD(Stop));
RT_CLASS(SimpleLogicContainer, RT_BASES(SimpleLogicContainerOf<SimpleLogicUnit>),
         RT_FIELD(_logicUnit).Hidden().With(rt::Serialized));
RT_CLASS(OneLineLogicContainer, RT_BASES(BaseLogicContainer), RT_FIELD(_logicUnit).Hidden().With(rt::Serialized),
         RT_METHOD(Goto));
RT_CLASS(NonStandardLogicUnitContainer, RT_BASES(ErrorCollectorOwner, ILogicUnitContainer));
RT_CLASS(QuiloxBehaviour, RT_BASES(rt::Behaviour));

void BaseLogicContainer::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  rt::Ref<IBasicLogicUnit> unit = GetLogicUnit();
  unit->Initialize({this, GetErrorCollector()}, onlyEssentials);
  // A listener of the unit's first state may have destroyed the component.
  if (!onlyEssentials && !unit->GetDestroyed()) LogicUnitMaster::Register(unit, ctx, unit->GetAllowDuplicateId());
}

void BaseLogicContainer::OnRelease() { LogicUnitMaster::Unregister(GetLogicUnit(), true); }

void BaseLogicContainer::OnEnabled() {
  if (!playOnEnable) return;
  BeginByItself();
  _started = true;
}

void BaseLogicContainer::OnStarted() {
  if (!std::exchange(_started, true) && playOnStart) BeginByItself();
}

void BaseLogicContainer::BeginByItself() {
  _isHeldBack = false;
  for (rt::Ref<rt::Transform> above = GetTransform(); above && !_isHeldBack; above = above->GetParent()) {
    auto holder = above->GetComponent<IHoldsScriptsBack>();
    _isHeldBack = holder && holder->GetHoldsScriptsBack();
  }
  if (!_isHeldBack) Run();
}

void BaseLogicContainer::LetBegin(const rt::Ref<rt::SceneObject>& object) {
  for (const auto& script : object->GetComponentsInChildren<BaseLogicContainer>())
    if (script && script->_isHeldBack) script->BeginByItself();
}

void BaseLogicContainer::OnDisabled() {
  _isHeldBack = false;
  if (pauseOnDisable) Pause();
  // What the script moves may be gone when both are destroyed. A stop may lead the time to the start without the clips,
  // which would then not be put back any more.
  if (resetOnDisable && !IsEnding()) ResetToStart();
  if (stopOnDisable) Stop();
}

// Returns the unit to which an order goes. The order settles what a script that is held back would do by itself.
rt::Ref<IBasicLogicUnit> BaseLogicContainer::TakeOrder() {
  _isHeldBack = false;
  rt::Ref<IBasicLogicUnit> unit = GetLogicUnit();
  if (!unit) DLog::LogError(GetName() + ":逻辑单元为空！", GetSceneObject().Get());
  return unit;
}

void BaseLogicContainer::Run() {
  rt::Ref<IBasicLogicUnit> unit = TakeOrder();
  if (!unit) return;
  if (unit->GetState() == LogicUnitState::Created)
    return DLog::LogError(GetName() + ": the script cannot run before its object has been active",
                          GetSceneObject().Get());
  if (restartOnPlay) unit->Stop();
  unit->Run();
}

void BaseLogicContainer::Pause() {
  rt::Ref<IBasicLogicUnit> unit = TakeOrder();
  if (unit && unit->GetState() <= LogicUnitState::Paused) unit->Pause();
}

void BaseLogicContainer::Stop() {
  if (rt::Ref<IBasicLogicUnit> unit = TakeOrder()) unit->Stop();
}

void BaseLogicContainer::Tick(const TimeSession& session) {
  if (auto unit = rt::Cast<ILogicUnit>(GetLogicUnit())) unit->Tick(session);
}

void BaseLogicContainer::Tick(float deltaTime) {
  float scale = rt::Time::GetTimeScale();
  Tick(TimeSession(scale, scale, deltaTime, deltaTime));
}

void OneLineLogicContainer::Goto(float time) {
  auto timed = rt::Cast<ITimebasedInstruction>(_logicUnit->instruction);
  if (!timed) return;
  const bool isBack = time < timed->GetNormalizedTime() * timed->GetDuration();
  timed->Evaluate(Step{.time = time, .isReverse = isBack, .isJump = true, .isReset = isBack});
}

void OneLineLogicContainer::ResetToStart() {
  rt::Ref<Instruction> instruction = _logicUnit->instruction;
  auto timed = rt::Cast<ITimebasedInstruction>(instruction);
  // One that has not played yet has moved nothing. One with an error has been reported already, and has no first frame
  // to go back to.
  if (!timed || instruction->GetState() == InstructionState::Ready || !instruction->CanEvaluate()) return;
  timed->Evaluate(Step{.isReverse = true, .isJump = true, .isReset = true});
  // The next play begins afresh: the object may stand elsewhere by then.
  if (_logicUnit->GetState() == LogicUnitState::Paused) Stop();
}

void NonStandardLogicUnitContainer::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  try {
    OnInitializeContent(ctx, onlyEssentials);
    rt::Ref<IBasicLogicUnit> unit = GetLogicUnit();
    unit->Initialize(ctx, onlyEssentials);
    if (!onlyEssentials && !unit->GetDestroyed()) LogicUnitMaster::Register(unit, ctx, false);
  } catch (...) {
    GetErrorCollector()->PushError(rt::New<ComponentError>(std::current_exception(), this));
  }
}

void NonStandardLogicUnitContainer::OnRelease() { LogicUnitMaster::Unregister(GetLogicUnit(), true); }

void QuiloxBehaviour::OnEnabled() {
  if (!std::exchange(_isInitialized, true)) OnIntialize();
  DoEnable();
}

}  // namespace Quillfox
