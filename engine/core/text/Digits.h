#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace rt {

// A number as its decimal digits: 0.DIGITS times ten to the power of `point`. Zero has no digits.
struct Digits {
  bool negative = false;
  std::string digits;
  int point = 0;

  static Digits OfInteger(uint64_t magnitude, bool negative);
  // The fewest digits that read back to the same number. The value is finite.
  static Digits OfReal(double value);
  static Digits OfReal(float value);
  // The exact value rounded to so many places after the point.
  static Digits OfReal(double value, int places);

  // From text, in a NumberStyle.
  static std::optional<Digits> Parse(std::string_view text, int style);

  // Halves go away from zero.
  void RoundToPlaces(int places) { RoundToCount(point + places); }
  void RoundToCount(int count);
  // "1234.50", or "1,234.50" with groups.
  std::string ToFixed(int places, bool groups = false) const;
  void Trim();
};

}  // namespace rt
