#pragma once
#include <array>
#include <compare>
#include <optional>
#include <string>

#include "engine/core/Type.h"

namespace rt {

// An identifier that no other has, made from 122 random bits.
class Guid {
 public:
  RT_RECORD(Guid)
  Guid() = default;  // all zero
  static Guid New();
  // Takes both forms of ToText, and the first one in braces.
  static Guid Parse(std::string_view text);
  static std::optional<Guid> TryParse(std::string_view text);

  // "0f8fad5b-d9cb-469f-a165-70867728950e", or by "N" its 32 digits alone. FormatException for other formats.
  std::string ToText(std::string_view format = {}) const;
  // In the order of its digits.
  const std::array<uint8_t, 16>& GetBytes() const { return _bytes; }
  auto operator<=>(const Guid&) const = default;

 private:
  std::array<uint8_t, 16> _bytes{};
};

}  // namespace rt

template <>
struct std::hash<rt::Guid> {
  size_t operator()(const rt::Guid& guid) const {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(guid.GetBytes().data()), 16});
  }
};
