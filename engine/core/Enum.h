#pragma once
// Names of enumeration values. Written beside the enumeration, in its namespace:
//
//   enum class LogLevel { Debug, Info };
//   RT_ENUM(LogLevel, Debug, Info)
//
// and for one inside a class: RT_NESTED_ENUM(LogLevel, Debug, Info) after it.
#include <optional>

#include "engine/core/Type.h"

#define RT_ENUM(E, ...) inline RT_ENUM_BODY(E, __VA_ARGS__)
#define RT_NESTED_ENUM(E, ...) friend RT_ENUM_BODY(E, __VA_ARGS__)
#define RT_ENUM_BODY(E, ...)                                                                       \
  const ::rt::Type& RtEnumType(E) {                                                                \
    using RtE = E;                                                                                 \
    static constexpr ::rt::EnumValue values[] = {RT_EACH(RT_ENUM_VALUE, __VA_ARGS__)};             \
    static const ::rt::Type type([] {                                                              \
      auto init = ::rt::detail::MakeInit<E>(::rt::Kind::Enum, #E);                                 \
      init.ops = ::rt::detail::MakeComparableOps<E>();                                             \
      init.container.element = &::rt::TypeOf<std::underlying_type_t<E>>;                           \
      init.values = values;                                                                        \
      return init;                                                                                 \
    }());                                                                                          \
    return type;                                                                                   \
  }
#define RT_ENUM_VALUE(x) {#x, static_cast<int64_t>(RtE::x)},

// Applies a macro to each argument, up to some 250 of them.
#define RT_EACH(M, ...) __VA_OPT__(RT_EXPAND(RT_EACH_STEP(M, __VA_ARGS__)))
#define RT_EACH_STEP(M, x, ...) M(x) __VA_OPT__(RT_EACH_AGAIN RT_PARENS(M, __VA_ARGS__))
#define RT_EACH_AGAIN() RT_EACH_STEP
#define RT_PARENS ()
#define RT_EXPAND(...) RT_EXPAND3(RT_EXPAND3(RT_EXPAND3(RT_EXPAND3(__VA_ARGS__))))
#define RT_EXPAND3(...) RT_EXPAND2(RT_EXPAND2(RT_EXPAND2(RT_EXPAND2(__VA_ARGS__))))
#define RT_EXPAND2(...) RT_EXPAND1(RT_EXPAND1(RT_EXPAND1(RT_EXPAND1(__VA_ARGS__))))
#define RT_EXPAND1(...) RT_EXPAND0(RT_EXPAND0(RT_EXPAND0(RT_EXPAND0(__VA_ARGS__))))
#define RT_EXPAND0(...) __VA_ARGS__

namespace rt {

// The name of a value, its number where it has none.
template <class E>
std::string EnumName(E value) {
  return EnumText(TypeOf<E>(), &value);
}
// From a name, or from a number in text form.
template <class E>
std::optional<E> ParseEnum(std::string_view text, bool ignoreCase = false) {
  std::optional<int64_t> value = EnumNumber(TypeOf<E>(), text, ignoreCase);
  return value ? std::optional(static_cast<E>(*value)) : std::nullopt;
}

}  // namespace rt
