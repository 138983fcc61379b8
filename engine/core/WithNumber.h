#pragma once
#include "engine/core/Type.h"

namespace rt {

// Calls `use` with the number at the place, as the number type of that kind. Returns false for every other kind; a truth
// value is no number.
//
//   WithNumber(type.GetKind(), value, [&](const auto& number) { sum += double(number); });
template <class Place, class F>
bool WithNumber(Kind kind, Place* place, F use) {
  auto useAs = [&]<class T>(std::type_identity<T>) {
    use(*static_cast<std::conditional_t<std::is_const_v<Place>, const T, T>*>(place));
    return true;
  };
  switch (kind) {
    case Kind::Char: return useAs(std::type_identity<char16_t>());
    case Kind::Int8: return useAs(std::type_identity<int8_t>());
    case Kind::UInt8: return useAs(std::type_identity<uint8_t>());
    case Kind::Int16: return useAs(std::type_identity<int16_t>());
    case Kind::UInt16: return useAs(std::type_identity<uint16_t>());
    case Kind::Int32: return useAs(std::type_identity<int32_t>());
    case Kind::UInt32: return useAs(std::type_identity<uint32_t>());
    case Kind::Int64: return useAs(std::type_identity<int64_t>());
    case Kind::UInt64: return useAs(std::type_identity<uint64_t>());
    case Kind::Float: return useAs(std::type_identity<float>());
    case Kind::Double: return useAs(std::type_identity<double>());
    default: return false;
  }
}

}  // namespace rt
