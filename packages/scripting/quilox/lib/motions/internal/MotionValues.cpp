#include "scripting/quilox/lib/motions/internal/MotionValues.h"

#include "engine/scene/Transform.h"

namespace Quillfox::Lib {
namespace {

template <class T>
VariableRef<T>* As(const rt::Ref<VariableReferenceBase>& variable) {
  bool isOfType = !variable.IsNull() && &variable->GetType() == &VariableRef<T>::StaticType();
  return isOfType ? static_cast<VariableRef<T>*>(variable.Get()) : nullptr;
}

template <class T>
Channels ToChannels(const T& value) {
  Channels channels{};
  std::memcpy(channels.data(), &value, sizeof value);
  return channels;
}

}  // namespace

float Eased(const IEaseEvaluator& ease, float from, float to, float t) {
  float value = ease.Evaluate(from, to, t);
  if (std::isnan(value)) value = ease.Evaluate(from, to, rt::Clamp01(t));
  bool hasArrived = t == 1 && std::abs(value - to) <= 1e-6f * std::max(std::abs(from), std::abs(to));
  return hasArrived ? to : value;
}

rt::Quaternion Turned(rt::Quaternion from, rt::Quaternion to, float share) {
  rt::Vector4 start = std::bit_cast<rt::Vector4>(from), end = std::bit_cast<rt::Vector4>(to);
  rt::Vector4 blend = start * (1 - share) + end * (rt::Dot(from, to) < 0 ? -share : share);
  return std::bit_cast<rt::Quaternion>(blend).Normalized();
}

rt::Ref<rt::Transform> RequireTransform(const rt::Ref<TransformRef>& variable) {
  if (rt::Ref<rt::Transform> transform = variable->GetValue()) return transform;
  throw rt::NullReferenceException("the variable \"" + variable->GetName() + "\" holds no transform");
}

void InitializeAs(const char* name, const rt::Ref<VariableReferenceBase>& variable, const InitializeContext& ctx,
                  bool onlyEssentials) {
  if (variable) variable->Initialize(ctx.WithName(name), onlyEssentials);
}

void InitializeEnds(IN_MotionBase::Method method, const rt::Ref<VariableReferenceBase>& from,
                    const rt::Ref<VariableReferenceBase>& to, const InitializeContext& ctx, bool onlyEssentials) {
  if (method == IN_MotionBase::Method::FromTo) InitializeAs("from", from, ctx, onlyEssentials);
  if (method != IN_MotionBase::Method::AlongCurve) InitializeAs("to", to, ctx, onlyEssentials);
}

int VectorSizeOf(const rt::Ref<VariableReferenceBase>& variable) {
  return As<rt::Vector3>(variable) ? 3 : As<rt::Vector2>(variable) ? 2 : As<rt::Vector4>(variable) ? 4 : 0;
}

Channels ReadChannels(const rt::Ref<VariableReferenceBase>& variable) {
  if (auto* typed = As<rt::Vector3>(variable)) return ToChannels(typed->GetValue());
  if (auto* typed = As<rt::Vector2>(variable)) return ToChannels(typed->GetValue());
  if (auto* typed = As<rt::Vector4>(variable)) return ToChannels(typed->GetValue());
  if (auto* typed = As<rt::Color>(variable)) return ToChannels(typed->GetValue());
  ThrowUnsupported(variable);
}

void WriteChannels(const rt::Ref<VariableReferenceBase>& variable, const Channels& values) {
  auto [x, y, z, w] = RequireFinite(values);
  if (auto* typed = As<rt::Vector3>(variable)) return typed->SetValue({x, y, z});
  if (auto* typed = As<rt::Vector2>(variable)) return typed->SetValue({x, y});
  if (auto* typed = As<rt::Vector4>(variable)) return typed->SetValue({x, y, z, w});
  if (auto* typed = As<rt::Color>(variable)) return typed->SetValue({x, y, z, w});
  ThrowUnsupported(variable);
}

void ThrowUnsupported(const rt::Ref<VariableReferenceBase>& variable) {
  throw rt::NotSupportedException("不支持的变量类型:" +
                                  std::string(variable ? variable->GetType().GetFullName() : "NULL"));
}

}  // namespace Quillfox::Lib
