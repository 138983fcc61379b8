/*
 * Passes vectors and colours through one array of four floats. Reading and writing try the
 * variable types in turn with As, use the one that fits and end in ThrowUnsupported. A further
 * type needs a branch in both ReadChannels and WriteChannels.
 */
#include "scripting/quilox/variables/Channels.h"

namespace Quillfox {
namespace {

template <class T>
VariableRef<T>* As(const rt::Ref<VariableReferenceBase>& variable) {
  // Compares the type objects themselves, so a class derived from VariableRef<T> doesn't match.
  // Null gives null.
  bool isOfType = !variable.IsNull() && &variable->GetType() == &VariableRef<T>::StaticType();
  return isOfType ? static_cast<VariableRef<T>*>(variable.Get()) : nullptr;
}

template <class T>
Channels ToChannels(const T& value) {
  // The zeroes come first because a smaller value fills only the front: the Vector2 {1, 2} becomes
  // {1, 2, 0, 0}.
  Channels channels{};
  std::memcpy(channels.data(), &value, sizeof value);
  return channels;
}

}  // namespace

int VectorSizeOf(const rt::Ref<VariableReferenceBase>& variable) {
  return As<rt::Vector3>(variable) ? 3 : As<rt::Vector2>(variable) ? 2 : As<rt::Vector4>(variable) ? 4 : 0;
}

Channels ReadVector(const rt::Ref<VariableReferenceBase>& variable, const char* field) {
  // Turns away colours, which ReadChannels would accept.
  if (!VectorSizeOf(variable)) ThrowUnsupported(variable);
  return ReadChannels(variable, field);
}

Channels ReadChannels(const rt::Ref<VariableReferenceBase>& variable, const char* field) {
  if (auto* typed = As<rt::Vector3>(variable)) return ToChannels(typed->RequireValue(field));
  if (auto* typed = As<rt::Vector2>(variable)) return ToChannels(typed->RequireValue(field));
  if (auto* typed = As<rt::Vector4>(variable)) return ToChannels(typed->RequireValue(field));
  if (auto* typed = As<rt::Color>(variable)) return ToChannels(typed->RequireValue(field));
  ThrowUnsupported(variable);
}

void WriteChannels(const rt::Ref<VariableReferenceBase>& variable, const Channels& values) {
  // Surplus channels are dropped: {1, 2, 3, 4} sets a Vector2 to {1, 2}.
  auto [x, y, z, w] = values;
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

}  // namespace Quillfox
