#include "scripting/quilox/lib/randomizers/ValueMapper.h"

#include "engine/core/Describe.h"
#include "engine/device/Application.h"
#include "scripting/quilox/core/Attributes.h"

#define ENTRY(TResult, TEnd)                                                                                \
  RT_BASES(ValueMapEntryOf<TResult, TEnd>), RT_FIELD(result).With(rt::ByReference).With(WritableAttribute), \
      RT_FIELD(min).With(rt::ByReference), RT_FIELD(max).With(rt::ByReference)

namespace Quillfox::Lib {

RT_CLASS(ValueMapEntry, RT_BASES(IRequireInitialize), RT_MARK(rt::Serializable), RT_FIELD(source).With(rt::ByReference),
         RT_FIELD(customRange), RT_FIELD(rangeMin), RT_FIELD(rangeMax), RT_FIELD(activePolling));
RT_CLASS(ValueMapEntryBasic, ENTRY(VariableReferenceBase, VariableReferenceBase));
RT_CLASS(ValueMapEntryEase, ENTRY(FloatRef, EaseEvalRef));
RT_CLASS(ValueMapEntryGradient, ENTRY(ColorRef, GradientRef));
RT_CLASS(ValueMapper, RT_BASES(ErrorCollectorOwner), RT_FIELD(_entries).Hidden().With(rt::Serialized),
         RT_FIELD(_easeEntries).Hidden().With(rt::Serialized),
         RT_FIELD(_gradientEntries).Hidden().With(rt::Serialized));

namespace {

std::exception_ptr Invalid(std::string message) {
  return std::make_exception_ptr(VariableInvalidException(std::move(message)));
}

// Returns a number from 0 to 1 whatever it is given.
float PlaceInRange(float value, float lo, float hi) {
  if (lo == hi) return value >= hi ? 1 : 0;
  float limited = value < lo ? lo : value > hi ? hi : value;
  float t = (limited - lo) / (hi - lo);
  return t > 0 ? std::min(t, 1.f) : 0;
}

template <class T>
T Blend(T min, T max, float t) {
  return rt::Lerp(min, max, t);
}
int Blend(int min, int max, float t) { return rt::ToInt(rt::Lerp(float(min), float(max), t)); }
rt::Quaternion Blend(rt::Quaternion min, rt::Quaternion max, float t) { return rt::Slerp(min, max, t); }

}  // namespace

void ValueMapEntry::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  rt::Ref self(this);
  if (ctx.IsValid()) _errCol = ctx.ErrorCollector;
  if (!OnInitialize(ctx, onlyEssentials) || onlyEssentials) return;
  _isActive = true;
  OnActivePollingValueChanged(activePolling->GetValue());
  OnSourceValueChanged(source->GetValue());
}

bool ValueMapEntry::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (!InitializeRequired(source, "source", "尚未初始化", ctx, onlyEssentials)) return false;
  if (!InitializeRequired(GetResult(), "result", "尚未初始化", ctx, onlyEssentials)) return false;
  try {
    GetResult()->CheckWritable();
  } catch (const VariableInvalidException&) {
    Report(std::current_exception(), "result", GetResult());
    return false;
  }
  customRange->Initialize(ctx.WithName("customRange"), onlyEssentials);
  if (customRange->GetValue()) {
    rangeMin->Initialize(ctx.WithName("rangeMin"), onlyEssentials);
    rangeMax->Initialize(ctx.WithName("rangeMax"), onlyEssentials);
  }
  activePolling->Initialize(ctx.WithName("activePolling"), onlyEssentials);
  return InitializeFields(ctx, onlyEssentials);
}

bool ValueMapEntry::InitializeRequired(const rt::Ref<VariableReferenceBase>& variable, const std::string& field,
                                       const char* complaint, const InitializeContext& ctx, bool onlyEssentials) {
  if (variable)
    variable->Initialize(ctx.WithName(field), onlyEssentials);
  else
    Report(Invalid(field + complaint), field, nullptr);
  return bool(variable);
}

void ValueMapEntry::Report(std::exception_ptr ex, const std::string& field,
                           const rt::Ref<VariableReferenceBase>& variable) {
  if (_errCol) _errCol->PushError(rt::New<VarRefError>(std::move(ex), field, variable));
}

void ValueMapEntry::OnActivePollingValueChanged(bool newVal) {
  if (!rt::Application::Get().isPlaying) return;
  rt::Action<> listener{rt::WeakRef(this), &ValueMapEntry::CheckValueChanges};
  source->RemoveSourceListener(listener);
  if (!newVal) source->AddSourceListener(listener);
}

void ValueMapEntry::CheckValueChanges() {
  // What has lost its source keeps the last value.
  if (!_isActive || !source->GetIsValid()) return;
  float value = source->GetValue();
  if (!SameValue(value, _oldValue)) OnSourceValueChanged(value);
}

void ValueMapEntry::OnSourceValueChanged(float val) {
  rt::Ref self(this);
  _oldValue = val;
  MapValue(customRange->GetValue() ? PlaceInRange(val, rangeMin->GetValue(), rangeMax->GetValue())
                                   : PlaceInRange(val, 0, 1));
}

bool ValueMapEntryBasic::InitializeFields(const InitializeContext& ctx, bool onlyEssentials) {
  if (!ValueMapEntryOf::InitializeFields(ctx, onlyEssentials)) return false;
  if (&min->GetValueType() != &result->GetValueType())
    Report(Invalid("result类型和min类型不匹配"), "min", min);
  else if (&max->GetValueType() != &result->GetValueType())
    Report(Invalid("result类型和max类型不匹配"), "result", result);
  else
    return true;
  return false;
}

template <class T>
bool ValueMapEntryBasic::TryMap(float t) {
  auto typed = rt::Cast<VariableRef<T>>(result);
  if (!typed) return false;
  typed->SetValue(Blend(rt::Cast<VariableRef<T>>(min)->GetValue(), rt::Cast<VariableRef<T>>(max)->GetValue(), t));
  return true;
}

void ValueMapEntryBasic::MapValue(float t) {
  if (TryMap<float>(t) || TryMap<int>(t) || TryMap<rt::Vector2>(t) || TryMap<rt::Vector3>(t) ||
      TryMap<rt::Vector4>(t) || TryMap<rt::Quaternion>(t) || TryMap<rt::Color>(t))
    return;
  std::string_view kind = result ? result->GetType().GetFullName() : "null";
  rt::NotSupportedException refusal(fmt::format("result的类型：{}不是受支持的类型", kind));
  Report(std::make_exception_ptr(refusal), "result", result);
}

void ValueMapEntryEase::MapValue(float t) {
  result->SetValue(Blend(min->GetValue()->Evaluate(t), max->GetValue()->Evaluate(t), t));
}

void ValueMapEntryGradient::MapValue(float t) {
  result->SetValue(Blend(min->GetValue()->Evaluate(t), max->GetValue()->Evaluate(t), t));
}

template <class F>
void ValueMapper::ForEachEntry(F visit) {
  for (const auto& entry : _entries) visit(*entry);
  for (const auto& entry : _easeEntries) visit(*entry);
  for (const auto& entry : _gradientEntries) visit(*entry);
}

void ValueMapper::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  ForEachEntry([&](ValueMapEntry& entry) { entry.Initialize(ctx, onlyEssentials); });
}

void ValueMapper::OnFrame() {
  ForEachEntry([](ValueMapEntry& entry) {
    if (entry.activePolling->GetValue()) entry.CheckValueChanges();
  });
}

}  // namespace Quillfox::Lib
