#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/core/Type.h"

// Numbers to and from text, always with a point and thousands commas, whatever the device's language.
namespace rt {

// Formats: none (the shortest text that reads back to the same number, "1E+20" for long ones), G and G5, D4, F2, N2
// ("1,234.50"), P1 ("12.5 %"), X8 and x, and patterns of 0 # . , % ; with quoted text ("0.###", "00"). Halves are
// rounded away from zero, judged by the exact value. A FormatException for any other format.
std::string FormatNumber(const Type& type, const void* value, std::string_view format);

template <class T>
  requires(std::is_arithmetic_v<T> && !std::is_same_v<T, bool>)
std::string ToText(T value, std::string_view format = {}) {
  return FormatNumber(TypeOf<T>(), &value, format);
}

// What a text may hold besides digits.
enum NumberStyle : int {
  kBlanks = 1,  // white space around the number
  kSign = 2,    // in front
  kPoint = 4,   // whole numbers take only zeros after it
  kExponent = 8,
  kThousands = 16,  // commas anywhere before the point: "1,5" is 15
  kInteger = kBlanks | kSign,
  kReal = kInteger | kPoint | kExponent | kThousands,
};

enum class ParseResult { Good, BadText, TooLarge };
ParseResult ParseNumber(std::string_view text, int style, const Type& type, void* result);
// The error that belongs to a failed result: a FormatException or an OverflowException, naming the text.
[[noreturn]] void ThrowParseError(ParseResult result, std::string_view text, const Type& type);

template <class T>
constexpr int kDefaultStyle = std::is_integral_v<T> ? kInteger : kReal;

// None when the text is no such number or does not fit.
template <class T>
std::optional<T> TryParse(std::string_view text, int style = kDefaultStyle<T>) {
  T value{};
  return ParseNumber(text, style, TypeOf<T>(), &value) == ParseResult::Good ? std::optional(value) : std::nullopt;
}
template <class T>
T Parse(std::string_view text, int style = kDefaultStyle<T>) {
  T value{};
  ParseResult result = ParseNumber(text, style, TypeOf<T>(), &value);
  if (result != ParseResult::Good) ThrowParseError(result, text, TypeOf<T>());
  return value;
}

}  // namespace rt
