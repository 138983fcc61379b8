#pragma once
#include <compare>
#include <string>

#include "engine/core/text/Digits.h"
#include "engine/core/text/Number.h"

namespace rt {

// An exact decimal number of up to 28 digits: what amounts are read, kept, compared and written as. It does no sums.
class Decimal {
 public:
  RT_RECORD(Decimal)
  Decimal() = default;
  template <class T>
    requires std::is_integral_v<T>
  Decimal(T value) : Decimal(Digits::OfInteger(value < 0 ? 0 - static_cast<uint64_t>(value) : value, value < 0)) {}
  // A float counts with its first 7 digits, a double with its first 15. OverflowException beyond 28 digits.
  explicit Decimal(float value);
  explicit Decimal(double value);
  explicit Decimal(Digits digits);

  static std::optional<Decimal> TryParse(std::string_view text);
  static Decimal Parse(std::string_view text);

  double ToDouble() const;
  Digits ToDigits() const;
  std::string ToText(std::string_view format = {}) const;

  bool operator==(const Decimal&) const = default;
  std::strong_ordering operator<=>(const Decimal& other) const;

 private:
  // The digits as one whole number of 96 bits, and how many of them lie after the point. Never a zero at the end.
  uint64_t _low = 0;
  uint32_t _high = 0;
  uint8_t _places = 0;
  bool _negative = false;
};

}  // namespace rt
