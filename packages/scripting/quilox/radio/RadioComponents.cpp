#include "scripting/quilox/radio/RadioComponents.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"
#include "scripting/quilox/variables/LogicUnitRef.h"

namespace Quillfox::Lib {

RT_CLASS(MonoRadioEmitterBase, RT_BASES(rt::Behaviour, IDrawGizmosSelected), RT_FIELD(range),
         RT_FIELD(isRangedByCanvas), RT_FIELD(channelName), RT_FIELD(affectAxisX), RT_FIELD(affectAxisY),
         RT_FIELD(affectAxisZ));
RT_CLASS(MonoRadioEmitter, RT_BASES(MonoRadioEmitterBase), RT_FIELD(dataString), RT_FIELD(dataFloat), RT_FIELD(dataInt),
         RT_FIELD(dataBool), RT_METHOD(EmitArgument).As("Emit"), RT_METHOD(EmitNoData), RT_METHOD(EmitDataString),
         RT_METHOD(EmitDataFloat), RT_METHOD(EmitDataInt), RT_METHOD(EmitDataBool));
RT_CLASS(MonoRadioReceiver, RT_BASES(rt::Behaviour), RT_FIELD(channelName), RT_FIELD(isRangedReceiver),
         RT_FIELD(isRangedByCanvas), RT_FIELD(_dataReceivedEvent).Hidden().With(rt::Serialized));
RT_CLASS(MonoRadioEmitterPropSync, RT_BASES(ErrorCollectorOwner, IDrawGizmosSelected), RT_FIELD(radioEmitter),
         RT_FIELD(setUpOnStart), RT_METHOD(SetUp), RT_METHOD(Emit));
RT_CLASS(MonoRadioPropSync, RT_BASES(ErrorCollectorOwner), RT_FIELD(receiver), RT_FIELD(setUpOnStart), RT_METHOD(SetUp),
         RT_METHOD(TearDown));
RT_CLASS(MonoRadioPropSyncAdvance, RT_BASES(MonoRadioPropSync, IBlackboardContainer, rt::ISaveCallbacks),
         RT_FIELD(_blackboard).Hidden().With(rt::Serialized), RT_FIELD(instructions).With(rt::ByReference),
         RT_METHOD(UpdateInitValue));
RT_CLASS(MonoRadioLogicUnitTrigger, RT_BASES(ErrorCollectorOwner), RT_FIELD(receiver), RT_FIELD(triggerSelfLogicUnits));

namespace {

void CheckChannelName(std::string_view channelName) {
  if (rt::IsBlank(channelName)) throw rt::ArgumentNullException("channelName");
}

}  // namespace

void MonoRadioEmitterBase::CheckValid() const { CheckChannelName(channelName); }

void MonoRadioEmitterBase::OnCreated() {
  _trans = GetTransform();
  if (isRangedByCanvas) _canvas = GetComponentInParent<rt::Canvas>(true);
}

void MonoRadioEmitterBase::OnDrawGizmosSelected() {
  range = RadioHelper::DrawGizmos(GetTransform(), GetComponentInParent<rt::Canvas>(true), isRangedByCanvas, affectAxisX,
                                  affectAxisY, affectAxisZ, range);
}

void MonoRadioEmitter::Emit(const RadioSignal& data) {
  CheckValid();
  LowLevelRadioEmitter::Emit(channelName, data, range, RadioHelper::GetAxes(affectAxisX, affectAxisY, affectAxisZ),
                             _trans, _canvas);
}

void MonoRadioReceiver::OnCreated() {
  if (isRangedReceiver) _trans = GetTransform();
  if (isRangedReceiver && isRangedByCanvas) {
    _canvas = GetComponentInParent<rt::Canvas>(true);
    if (!_canvas) throw rt::NullReferenceException("无法找到父级Canvas");
  }
  CheckChannelName(channelName);
  _receiver = rt::New<LowLevelRadioReceiver>();
}

void MonoRadioReceiver::OnStarted() {
  if (!_receiver) return;
  _receiver->SetUp(channelName, EngineDestroyableExtensions::GetDestroyable(GetSceneObject()), _trans, _canvas,
                   {rt::WeakRef(this), &MonoRadioReceiver::OnReceive});
}

void MonoRadioReceiver::OnDestroyed() {
  if (_receiver) _receiver->TearDown();
}

void MonoRadioEmitterPropSync::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  radioEmitter->Initialize(ctx, onlyEssentials);
}

void MonoRadioEmitterPropSync::Emit() {
  if (setUpOnStart && !HasStarted())
    _emitsAtStart = true;
  else
    rt::Ref(radioEmitter)->Emit();
}

void MonoRadioEmitterPropSync::OnStarted() {
  if (setUpOnStart) SetUp();
  if (_emitsAtStart) Emit();
}

void MonoRadioPropSync::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  receiver->Initialize(ctx, onlyEssentials);
  if (setUpOnStart) SetUp();
}

void MonoRadioPropSyncAdvance::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  _logicUnit = rt::New<SimpleLogicUnit>();
  for (const rt::Ref<Instruction>& instruction : instructions) _logicUnit->AddInstruction(instruction);
  _logicUnit->Initialize(ctx, onlyEssentials);
  LogicUnitMaster::Register(_logicUnit, ctx, true);
  MonoRadioPropSync::OnInitialize(ctx, onlyEssentials);
}

void MonoRadioPropSyncAdvance::OnRelease() {
  MonoRadioPropSync::OnRelease();
  _blackboard->Dispose();
  LogicUnitMaster::Unregister(_logicUnit, true);
}

void MonoRadioPropSyncAdvance::SetUp() {
  if (!VariableReferenceExtensions::CheckValid(receiver->property))
    throw rt::InvalidOperationException("property不可用");
  receiver->advanceDataHandler = {rt::WeakRef(this), &MonoRadioPropSyncAdvance::DoHandle};
  std::exception_ptr failure;
  try {
    GenerateBlackboardVariables();
  } catch (...) {
    failure = std::current_exception();
  }
  _blackboard->Initialize({this, GetErrorCollector()}, false);
  if (failure) std::rethrow_exception(failure);
  UpdateInitValue();
  receiver->SetUp();
}

void MonoRadioPropSyncAdvance::GenerateBlackboardVariables() {
  if (!_blackboard->Has(RADIO_PROP_NAME)) _blackboard->Share(RADIO_PROP_NAME, receiver->property);
  const rt::Type& type = receiver->property->GetValueType();
  if (rt::Ref<VariableReferenceBase> authored = _blackboard->GetVariable(RADIO_INIT_NAME)) {
    if (&authored->GetValueType() == &type && _blackboard->Has(RADIO_DATA_NAME)) return;
    if (&authored->GetValueType() != &type && rt::Application::Get().isPlaying) {
      DLog::LogWarning(fmt::format("当前黑板中的数据变量的值类型为{},与预期的{}不匹配",
                                   authored->GetValueType().GetFullName(), type.GetFullName()));
    }
  }
  for (std::string_view name : {RADIO_INIT_NAME, RADIO_DATA_NAME})
    _blackboard->Share(name, VRef::Basic::CreateInstance(type));
}

void MonoRadioPropSyncAdvance::UpdateInitValue() {
  _blackboard->Set(RADIO_INIT_NAME, receiver->property->GetRawValue());
}

void MonoRadioPropSyncAdvance::DoHandle(const rt::Box& value) {
  _blackboard->Set(RADIO_DATA_NAME, value);
  if (_logicUnit) _logicUnit->Run();
}

void MonoRadioPropSyncAdvance::AfterLoad() {
  if (receiver->property) _blackboard->Share(RADIO_PROP_NAME, receiver->property);
}

void MonoRadioLogicUnitTrigger::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  receiver->Initialize(ctx, onlyEssentials);
}

void MonoRadioLogicUnitTrigger::OnStarted() {
  if (triggerSelfLogicUnits) receiver->logicUnits = FindOwnUnits();
  receiver->SetUp();
}

std::vector<rt::Ref<LogicUnitRef>> MonoRadioLogicUnitTrigger::FindOwnUnits() {
  std::vector<rt::Ref<LogicUnitRef>> units;
  for (const rt::Ref<ILogicUnitContainer>& container : GetComponents<ILogicUnitContainer>()) {
    if (!container->GetLogicUnit()) continue;
    // Not by the unit's id, which a copy of this object may share.
    auto source = rt::New<BasicLogicUnitRefType>();
    source->targetObject = rt::Cast<rt::EngineObject>(container);
    units.push_back(rt::New<LogicUnitRef>(source));
    units.back()->Initialize({this, GetErrorCollector()}, false);
  }
  return units;
}

}  // namespace Quillfox::Lib
