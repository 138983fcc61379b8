#pragma once
#include "scripting/quilox/variables/Map.h"
#include "scripting/quilox/variables/VariableReferenceBase.h"

namespace Quillfox {
namespace detail {

template <class T, class... Others>
concept OneOf = (std::same_as<T, Others> || ...);
template <class T>
using ElementOf = typename ValueTraits<T>::Element;
template <class T>
concept Single = std::same_as<T, ElementOf<T>>;
template <class T>
concept Vector = OneOf<T, rt::Vector2, rt::Vector3, rt::Vector4>;
// These kinds start without a source.
template <class T>
concept Curve = OneOf<ElementOf<T>, rt::Ref<IEaseEvaluator>, rt::Ref<rt::Gradient>>;
template <class T>
concept Sized = !Single<T> && !std::same_as<ElementOf<T>, rt::Ref<rt::Gradient>>;

template <class From, class To>
concept Converts = (std::same_as<From, To> && !Curve<From>) || (OneOf<From, int, float> && OneOf<To, int, float>) ||
                   (Vector<From> && Vector<To>) || (std::same_as<From, rt::Color> && std::same_as<To, rt::Color32>);

template <class To, class From>
To Convert(From value) {
  if constexpr (std::same_as<From, To>) {
    return value;
  } else if constexpr (Vector<From>) {
    To result;
    std::memcpy(static_cast<void*>(&result), &value, std::min(sizeof result, sizeof value));
    return result;
  } else if constexpr (std::same_as<From, rt::Color>) {
    return value.To32();
  } else if constexpr (std::same_as<From, float>) {
    return rt::ToInt(value);
  } else {
    return To(value);
  }
}

template <class T>
using VariableRefBase = std::conditional_t<Sized<T>, SizedVariableReference<T>, VariableReferenceBaseOf<T>>;

}  // namespace detail

// The variable of one value type: IntRef, Vector3ListRef and all the others that ValueKinds.h names.
//
//   rt::Ref<FloatRef> speed = VRef::Basic::Float(2.5f);
//   speed->SetValue(speed->GetValue() * 2);
//   float now = *speed;
template <class T>
class VariableRef final : public detail::VariableRefBase<T> {
  RT_OBJECT(VariableRef)
  // Starts on a new constant source; easing evaluators and gradients on none.
  VariableRef();
  // With a source that is known to be of this value type, the reference reads and writes before it is initialised.
  template <std::derived_from<IReferenceType> Source>
  explicit VariableRef(rt::Ref<Source> refType)
      : VariableRef(std::move(refType), std::derived_from<Source, IReferenceTypeOf<T>>) {}
  // Makes a read-only constant.
  template <std::same_as<int> Int>
  requires std::same_as<T, Int>
  explicit VariableRef(Int value) : VariableRef(rt::New<BasicRefType<Int>>(value, true)) {}

  // Reads the value, also as another number, as a vector of another length, or as a colour in bytes.
  template <class To>
  requires detail::Converts<T, To>
  explicit(std::same_as<T, float>&& std::same_as<To, int>) operator To() {
    return detail::Convert<To>(this->GetValue());
  }

 private:
  VariableRef(rt::Ref<IReferenceType> refType, bool isTyped);
};

// Reads an optional flag: a missing one is off.
inline bool IsOn(const rt::Ref<BoolRef>& flag) { return !flag.IsNull() && flag->GetValue(); }

}  // namespace Quillfox
