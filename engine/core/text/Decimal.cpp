#include "engine/core/text/Decimal.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

static Digits FirstDigits(Digits digits, int count) {
  digits.RoundToCount(count);
  return digits;
}
template <class T>
static T CheckFinite(T value) {
  if (!std::isfinite(value)) throw OverflowException("the value does not fit in Decimal");
  return value;
}
Decimal::Decimal(float value) : Decimal(FirstDigits(Digits::OfReal(CheckFinite(value)), 7)) {}
Decimal::Decimal(double value) : Decimal(FirstDigits(Digits::OfReal(CheckFinite(value)), 15)) {}

Decimal::Decimal(Digits d) {
  d.RoundToCount(28);
  d.RoundToPlaces(28);
  if (d.point > 28) throw OverflowException("the value does not fit in Decimal");
  if (d.digits.empty()) return;
  int length = std::max<int>(d.digits.size(), d.point);
  unsigned __int128 number = 0;
  for (int i = 0; i < length; ++i)
    number = number * 10 + (i < static_cast<int>(d.digits.size()) ? d.digits[i] - '0' : 0);
  _low = static_cast<uint64_t>(number);
  _high = static_cast<uint32_t>(number >> 64);
  _places = static_cast<uint8_t>(length - d.point);
  _negative = d.negative;
}

std::optional<Decimal> Decimal::TryParse(std::string_view text) {
  std::optional<Digits> digits = Digits::Parse(text, kReal);
  return digits && digits->point <= 28 ? std::optional(Decimal(std::move(*digits))) : std::nullopt;
}
Decimal Decimal::Parse(std::string_view text) {
  if (std::optional<Decimal> value = TryParse(text)) return *value;
  ThrowParseError(Digits::Parse(text, kReal) ? ParseResult::TooLarge : ParseResult::BadText, text, StaticType());
}

Digits Decimal::ToDigits() const {
  Digits result;
  result.negative = _negative;
  unsigned __int128 number = static_cast<unsigned __int128>(_high) << 64 | _low;
  for (; number; number /= 10) result.digits += static_cast<char>('0' + static_cast<int>(number % 10));
  std::ranges::reverse(result.digits);
  result.point = static_cast<int>(result.digits.size()) - _places;
  result.Trim();
  return result;
}

double Decimal::ToDouble() const { return rt::Parse<double>(ToText()); }

std::string Decimal::ToText(std::string_view format) const {
  if (!format.empty()) return FormatNumber(StaticType(), this, format);
  return ToDigits().ToFixed(_places);
}

std::strong_ordering Decimal::operator<=>(const Decimal& other) const {
  if (_negative != other._negative) return other._negative <=> _negative;
  Digits a = ToDigits(), b = other.ToDigits();
  auto order = a.digits.empty() || b.digits.empty() ? !a.digits.empty() <=> !b.digits.empty()
               : a.point != b.point                 ? a.point <=> b.point
                                                    : a.digits <=> b.digits;
  return _negative ? 0 <=> order : order;
}

RT_CLASS(Decimal, RT_FIELD(_low).Hidden(), RT_FIELD(_high).Hidden(), RT_FIELD(_places).Hidden(),
         RT_FIELD(_negative).Hidden());

}  // namespace rt
