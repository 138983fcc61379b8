#include "scripting/quilox/radio/RadioReceiver.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "scripting/quilox/radio/RadioEmitter.h"
#include "scripting/quilox/radio/internal/RadioPlace.h"
#include "scripting/quilox/variables/VariablesUtil.h"

namespace Quillfox::Lib {

RT_CLASS(RadioReceiverBase, RT_BASES(FieldInitializer), RT_FIELD(channelName), RT_FIELD(isRangedReceiver),
         RT_FIELD(isRangedByCanvas), RT_FIELD(transform));
RT_CLASS(RadioReceiver, RT_BASES(RadioReceiverBase));
RT_CLASS(RadioReceiverPropSync, RT_BASES(RadioReceiverBase), RT_FIELD(property).With(rt::ByReference));
RT_CLASS(RadioReceiverLogicUnitTrigger, RT_BASES(RadioReceiverBase), RT_FIELD(logicUnits));
#define DEFINE(Kind, T)                                 \
  RadioReceiver##Kind::RadioReceiver##Kind() = default; \
  RT_CLASS(RadioReceiver##Kind, RT_BASES(RadioReceiverBaseOf<T>));
QUILLFOX_COMMON_KINDS(DEFINE)

void RadioReceiverBase::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  rt::Ref<rt::SceneObject> owner;
  if (!ctx.TryGetSceneObject(owner))
    throw rt::InvalidOperationException("无法使用" + ctx.EngineObject->GetName() + "作为refObj");
  _refObj = EngineDestroyableExtensions::GetDestroyable(owner);
  FieldInitializer::Initialize(ctx, onlyEssentials);
}

void RadioReceiverBase::SetUp() {
  Text name = channelName->GetValue();
  if (!name || rt::IsBlank(*name)) throw rt::ArgumentNullException("channelName.Value");
  RadioPlace place = IsValidAndOn(isRangedReceiver) ? RadioPlace::Find(transform, isRangedByCanvas) : RadioPlace();
  SetUpReceiver(*name, _refObj, place.trans, place.canvas);
}

void RadioReceiverBase::SetUpReceiver(std::string_view channel, const rt::Ref<Plainkit::IDestroyable>& refObj,
                                      const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& canvas) {
  if (!_receiver) _receiver = rt::New<LowLevelRadioReceiver>(GetDataType());
  _receiver->SetUp(channel, refObj, trans, canvas, {rt::WeakRef(this), &RadioReceiverBase::OnReceive});
}

void RadioReceiverBase::TearDown() {
  if (auto receiver = std::exchange(_receiver, nullptr)) receiver->TearDown();
}

void RadioReceiverPropSync::SetUp() {
  TearDown();
  RadioReceiverBase::SetUp();
}

const rt::Type* RadioReceiverPropSync::GetDataType() const { return VariablesUtil::GetValueType(property->GetType()); }

void RadioReceiverPropSync::OnReceive(const rt::Box& data) {
  if (advanceDataHandler)
    advanceDataHandler(data);
  else
    rt::Ref(property)->SetRawValue(data);
}

void RadioReceiverLogicUnitTrigger::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  RadioReceiverBase::Initialize(ctx, onlyEssentials);
  for (const rt::Ref<LogicUnitRef>& unit : logicUnits) {
    if (unit) unit->Initialize(ctx, onlyEssentials);
  }
}

void RadioReceiverLogicUnitTrigger::SetUpReceiver(std::string_view channel,
                                                  const rt::Ref<Plainkit::IDestroyable>& refObj,
                                                  const rt::Ref<rt::Transform>& trans,
                                                  const rt::Ref<rt::Canvas>& canvas) {
  if (logicUnits.empty()) throw rt::NullReferenceException("logicUnits");
  RadioReceiverBase::SetUpReceiver(fmt::format("{}{}", kLogicUnitTriggerPrefix, channel), refObj, trans, canvas);
}

void RadioReceiverLogicUnitTrigger::OnReceive(const rt::Box&) {
  for (const rt::Ref<LogicUnitRef>& reference : std::vector(logicUnits)) {
    if (!VariableReferenceExtensions::CheckValid(reference)) continue;
    if (rt::Ref<IBasicLogicUnit> unit = reference->GetValue()) unit->Run();
  }
}

}  // namespace Quillfox::Lib
