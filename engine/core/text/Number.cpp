#include "engine/core/text/Number.h"

#include <charconv>

#include "engine/core/Exception.h"
#include "engine/core/WithNumber.h"
#include "engine/core/text/Decimal.h"
#include "engine/core/text/Digits.h"
#include "engine/core/text/Text.h"

namespace rt {
namespace {

// A number of any kind, taken apart.
struct Value {
  const Type& type;
  const void* data;
  bool isInteger;
  bool negative = false;
  uint64_t magnitude = 0;  // of integers
  double real = 0;         // of floats

  Value(const Type& type, const void* data) : type(type), data(data), isInteger(type.IsInteger()) {
    WithNumber(type.GetKind(), data, [this]<class T>(const T& value) {
      if constexpr (std::is_floating_point_v<T>) {
        real = value;
      } else {
        negative = value < 0;
        magnitude = negative ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value);
      }
    });
  }

  bool IsDecimal() const { return type.GetKind() == Kind::Record; }
  Digits Shortest() const {
    if (IsDecimal()) return static_cast<const Decimal*>(data)->ToDigits();
    if (isInteger) return Digits::OfInteger(magnitude, negative);
    return type.GetKind() == Kind::Float ? Digits::OfReal(static_cast<float>(real)) : Digits::OfReal(real);
  }
  Digits Rounded(int places) const {
    if (!isInteger && !IsDecimal()) return Digits::OfReal(real, places);
    Digits result = Shortest();
    result.RoundToPlaces(places);
    return result;
  }
};

std::string General(const Digits& d, int longest) {
  std::string sign = d.negative ? "-" : "";
  if (d.digits.empty()) return sign + "0";
  if (d.point <= longest && d.point > -4) return d.ToFixed(std::max(0, static_cast<int>(d.digits.size()) - d.point));
  std::string text = sign + d.digits[0];
  if (d.digits.size() > 1) text += "." + d.digits.substr(1);
  int exponent = d.point - 1;
  return text + (exponent < 0 ? "E-" : "E+") + (std::abs(exponent) < 10 ? "0" : "") +
         std::to_string(std::abs(exponent));
}

std::string Hexadecimal(const Value& value, int length, bool upper) {
  uint64_t bits = value.negative ? 0 - value.magnitude : value.magnitude;
  if (value.type.GetSize() < 8) bits &= (uint64_t{1} << value.type.GetSize() * 8) - 1;
  std::string text;
  for (; bits || text.empty(); bits >>= 4) text += (upper ? "0123456789ABCDEF" : "0123456789abcdef")[bits & 15];
  if (static_cast<int>(text.size()) < length) text.append(length - text.size(), '0');
  std::ranges::reverse(text);
  return text;
}

// One section of a pattern: what stands for digits, and the literal text between.
struct Pattern {
  struct Piece {
    char kind;  // '0', '#', '.' or 't' for text
    std::string text;
  };
  std::vector<Piece> pieces;
  int before = 0, after = 0;  // digit places
  int forcedBefore = 0, forcedAfter = 0;
  bool groups = false, percent = false;

  explicit Pattern(std::string_view format) {
    bool point = false;
    auto literal = [&](std::string_view text) { pieces.push_back({'t', std::string(text)}); };
    for (size_t i = 0; i < format.size(); ++i) {
      char c = format[i];
      if (c == '0' || c == '#') {
        pieces.push_back({c, {}});
        if (point) {
          ++after;
          if (c == '0') forcedAfter = after;
        } else {
          ++before;
          if (c == '0' || forcedBefore) ++forcedBefore;
        }
      } else if (c == '.') {
        if (!point) pieces.push_back({'.', {}});
        point = true;
      } else if (c == ',') {
        groups = groups || (before > 0 && !point);
      } else if (c == '\'' || c == '"') {
        size_t end = std::min(format.find(c, i + 1), format.size());
        literal(format.substr(i + 1, end - i - 1));
        i = end;
      } else if (c == '\\' && i + 1 < format.size()) {
        literal(format.substr(++i, 1));
      } else {
        percent = percent || c == '%';
        literal(format.substr(i, 1));
      }
    }
  }

  std::string Apply(Digits d) const {
    std::string text = d.negative && !d.digits.empty() ? "-" : "";
    int whole = std::max(d.point, 0);
    int used = static_cast<int>(d.digits.size()) - d.point;
    int places = std::max(forcedAfter, std::min(after, used));
    int length = std::max(whole, forcedBefore);
    auto digit = [&](int i) { return i >= 0 && i < static_cast<int>(d.digits.size()) ? d.digits[i] : '0'; };
    int position = before, place = 0;
    auto write = [&](int fromRight) {
      text += digit(d.point - fromRight);
      if (groups && fromRight > 1 && (fromRight - 1) % 3 == 0) text += ',';
    };
    for (const Piece& piece : pieces) {
      if (piece.kind == 't')
        text += piece.text;
      else if (piece.kind == '.') {
        if (before == 0)
          for (int i = length; i > 0; --i) write(i);
        if (places > 0) text += '.';
      } else if (position > 0) {
        // The first place takes all digits that have none of their own.
        if (position == before)
          for (int i = length; i > before; --i) write(i);
        if (position <= length) write(position);
        --position;
      } else if (place++ < places) {
        text += digit(d.point + place - 1);
      }
    }
    return text;
  }
};

std::string ByPattern(const Value& value, std::string_view format) {
  std::vector<std::string> sections;
  std::string current;
  char quote = 0;
  for (size_t i = 0; i < format.size(); ++i) {
    char c = format[i];
    if (quote ? c == quote : c == '\'' || c == '"') quote = quote ? 0 : c;
    if (c == ';' && !quote) {
      sections.push_back(std::exchange(current, {}));
      continue;
    }
    current += c;
    if (c == '\\' && i + 1 < format.size()) current += format[++i];
  }
  sections.push_back(current);

  Digits digits = value.Shortest();
  if (digits.digits.size() > 15 && !value.isInteger && !value.IsDecimal()) digits.RoundToCount(15);
  auto apply = [&](size_t section, bool dropSign) {
    Pattern pattern(sections[section]);
    Digits shown = digits;
    if (pattern.percent && !shown.digits.empty()) shown.point += 2;
    shown.RoundToPlaces(pattern.after);
    shown.negative = shown.negative && !dropSign;
    return std::pair(pattern.Apply(shown), shown.digits.empty());
  };
  bool ownNegative = digits.negative && sections.size() > 1 && !sections[1].empty();
  auto [text, isZero] = apply(ownNegative ? 1 : 0, ownNegative);
  return isZero && sections.size() > 2 ? apply(2, true).first : text;
}

}  // namespace

std::string FormatNumber(const Type& type, const void* data, std::string_view format) {
  Value value(type, data);
  if (!value.isInteger && !std::isfinite(value.real))
    return std::isnan(value.real) ? "NaN" : value.real > 0 ? "Infinity" : "-Infinity";

  bool standard =
      format.empty() || (std::isalpha(static_cast<unsigned char>(format[0])) &&
                         std::ranges::all_of(format.substr(1), [](char c) { return c >= '0' && c <= '9'; }));
  if (!standard) return ByPattern(value, format);
  int precision = -1;
  if (format.size() > 1 &&
      (std::from_chars(format.data() + 1, format.data() + format.size(), precision).ec != std::errc() ||
       precision > 1000))
    throw FormatException("Format specifier was invalid: " + std::string(format));
  char letter = format.empty() ? 'G' : static_cast<char>(std::toupper(format[0]));
  int places = precision < 0 ? 2 : precision;
  switch (letter) {
    case 'G': {
      Digits digits = value.Shortest();
      if (precision > 0) digits.RoundToCount(precision);
      if (precision <= 0 && value.IsDecimal()) return static_cast<const Decimal*>(data)->ToText();
      return General(digits, precision > 0 ? precision : value.isInteger ? 20 : type.GetKind() == Kind::Float ? 7 : 15);
    }
    case 'F':
      return value.Rounded(places).ToFixed(places);
    case 'N':
      return value.Rounded(places).ToFixed(places, true);
    case 'P': {
      Digits digits = value.Rounded(places + 2);
      if (!digits.digits.empty()) digits.point += 2;
      return digits.ToFixed(places, true) + " %";
    }
    case 'D':
      if (!value.isInteger) break;
      {
        std::string text = std::to_string(value.magnitude);
        if (static_cast<int>(text.size()) < precision) text.insert(0, precision - text.size(), '0');
        return value.negative ? "-" + text : text;
      }
    case 'X':
      if (value.isInteger) return Hexadecimal(value, precision, format[0] == 'X');
  }
  throw FormatException("Format specifier was invalid: " + std::string(format));
}

namespace {

template <class T>
ParseResult StoreInteger(const Digits& d, T& result) {
  if (d.point < static_cast<int>(d.digits.size())) return ParseResult::BadText;
  if (d.point > 20) return ParseResult::TooLarge;
  unsigned __int128 magnitude = 0;
  for (int i = 0; i < d.point; ++i)
    magnitude = magnitude * 10 + (i < static_cast<int>(d.digits.size()) ? d.digits[i] - '0' : 0);
  auto limit = static_cast<unsigned __int128>(std::numeric_limits<T>::max()) + (std::is_signed_v<T> && d.negative);
  if (magnitude > limit || (std::is_unsigned_v<T> && d.negative && magnitude)) return ParseResult::TooLarge;
  uint64_t bits = static_cast<uint64_t>(magnitude);
  result = static_cast<T>(d.negative ? 0 - bits : bits);
  return ParseResult::Good;
}

template <class T>
ParseResult StoreReal(std::string_view text, const std::optional<Digits>& digits, int style, T& result) {
  T value = 0;
  if (!digits) {
    text = style & kBlanks ? Trim(text) : text;
    bool negative = text.starts_with('-');
    std::string_view word = text.substr(negative || text.starts_with('+') ? 1 : 0);
    if (EqualsIgnoringCase(word, "NaN"))
      value = std::numeric_limits<T>::quiet_NaN();
    else if (EqualsIgnoringCase(word, "Infinity"))
      value = negative ? -INFINITY : INFINITY;
    else
      return ParseResult::BadText;
  } else if (const Digits& d = *digits; !d.digits.empty()) {
    std::string plain = "0." + d.digits + "e" + std::to_string(d.point);
    auto [end, error] = std::from_chars(plain.data(), plain.data() + plain.size(), value);
    if (error != std::errc()) value = d.point > 0 ? INFINITY : 0;
    if (d.negative) value = -value;
  } else if (d.negative) {
    value = T(-0.0);
  }
  result = value;
  return ParseResult::Good;
}

}  // namespace

ParseResult ParseNumber(std::string_view text, int style, const Type& type, void* result) {
  const std::optional<Digits> digits = Digits::Parse(text, style);
  ParseResult parsed = ParseResult::BadText;
  WithNumber(type.GetKind(), result, [&]<class T>(T& number) {
    if constexpr (std::is_floating_point_v<T>) parsed = StoreReal(text, digits, style, number);
    else if (digits && !std::is_same_v<T, char16_t>) parsed = StoreInteger(*digits, number);
  });
  return parsed;
}

void ThrowParseError(ParseResult result, std::string_view text, const Type& type) {
  std::string quoted = "\"" + std::string(text.substr(0, 100)) + "\"";
  if (result == ParseResult::TooLarge)
    throw OverflowException(quoted + " does not fit in " + std::string(type.GetName()));
  throw FormatException(quoted + " is not a number");
}

}  // namespace rt
