#include "scripting/quilox/radio/RadioEmitter.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/radio/internal/RadioPlace.h"
#include "scripting/quilox/variables/VariablesUtil.h"

namespace Quillfox::Lib {

RT_CLASS(RadioEmitterBase, RT_BASES(FieldInitializer), RT_FIELD(channel), RT_FIELD(range), RT_FIELD(isRangedByCanvas),
         RT_FIELD(affectAxisX), RT_FIELD(affectAxisY), RT_FIELD(affectAxisZ), RT_FIELD(transform));
RT_CLASS(RadioEmitter, RT_BASES(RadioEmitterBase));
RT_CLASS(RadioEmitterPropSync, RT_BASES(RadioEmitterBase), RT_FIELD(property).With(rt::ByReference),
         RT_FIELD(emitOnPropertyChanged));
RT_CLASS(RadioEmitterLogicUnitTrigger, RT_BASES(RadioEmitterBase));
RT_CLASS(RadioDataArray, RT_FIELD(items));

void RadioEmitterBase::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  FieldInitializer::Initialize(ctx, onlyEssentials);
  _isInitialized = true;
}

void RadioEmitterBase::SetUp() {
  if (range->GetValue() >= 0) FindPlace();
  _isSetUp = true;
}

void RadioEmitterBase::FindPlace() {
  RadioPlace place = RadioPlace::Find(transform, isRangedByCanvas);
  _trans = place.trans;
  _canvas = place.canvas;
}

void RadioEmitterBase::DrawGizmos() {
  if (!VariableReferenceExtensions::CheckValid(range) || !VariableReferenceExtensions::CheckValid(transform)) return;
  rt::Ref<rt::Transform> origin = transform->GetValue();
  if (!origin) return;
  RadioHelper::DrawGizmos(origin, origin->GetComponentInParent<rt::Canvas>(true), IsValidAndOn(isRangedByCanvas),
                          IsValidAndOn(affectAxisX), IsValidAndOn(affectAxisY), IsValidAndOn(affectAxisZ),
                          range->GetValue());
}

bool RadioEmitterBase::CheckReady(bool isReady) {
  if (!isReady) DLog::LogError("RadioEmitter尚未初始化！");
  return isReady;
}

void RadioEmitterBase::Send(const RadioSignal& data, std::string_view channelPrefix) {
  Text name = channel->GetValue();
  if (!name) throw rt::NullReferenceException("channel");
  if (!_trans && range->GetValue() >= 0) FindPlace();
  LowLevelRadioEmitter::Emit(
      name->insert(0, channelPrefix), data, range->GetValue(),
      RadioHelper::GetAxes(IsValidAndOn(affectAxisX), IsValidAndOn(affectAxisY), IsValidAndOn(affectAxisZ)), _trans,
      _canvas);
}

void RadioEmitter::SetUp() {
  if (CheckReady(IsInitialized())) RadioEmitterBase::SetUp();
}

void RadioEmitter::Emit(const RadioSignal& data) {
  if (CheckReady(IsInitialized())) Send(data);
}

void RadioEmitterPropSync::SetUp() {
  if (!property) throw rt::NullReferenceException("property");
  RadioEmitterBase::SetUp();
  TearDown();
  if (IsValidAndOn(emitOnPropertyChanged))
    property->AddSourceListener({rt::WeakRef(this), &RadioEmitterPropSync::OnPropertyChanged});
}

void RadioEmitterPropSync::TearDown() {
  if (property) property->RemoveSourceListener({rt::WeakRef(this), &RadioEmitterPropSync::OnPropertyChanged});
}

void RadioEmitterPropSync::OnPropertyChanged() {
  if (_isEmitting) return;
  struct End {
    bool& isEmitting;
    ~End() { isEmitting = false; }
  } end{_isEmitting = true};
  Emit();
}

void RadioEmitterPropSync::Emit() {
  if (!CheckReady(GetIsSetUp())) return;
  const rt::Type* type = VariablesUtil::GetValueType(property->GetType());
  rt::Box value = property->GetRawValue();
  // A variable that cannot be read gives its type's default.
  bool canBeAbsent = !type || type->GetKind() == rt::Kind::Object || type->GetKind() == rt::Kind::String;
  if (value.IsEmpty() && !canBeAbsent) value = rt::Box::Of(*type);
  Send({std::move(value), type});
}

void RadioEmitterLogicUnitTrigger::Emit() {
  if (CheckReady(IsInitialized())) Send({}, kLogicUnitTriggerPrefix);
}

}  // namespace Quillfox::Lib
