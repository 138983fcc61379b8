#include "engine/core/text/Digits.h"

#include <charconv>

#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace rt {

static void Strip(Digits& d) {
  size_t zeros = std::min(d.digits.find_first_not_of('0'), d.digits.size());
  d.digits.erase(0, zeros);
  d.point -= static_cast<int>(zeros);
  d.Trim();
}

void Digits::Trim() {
  digits.resize(digits.find_last_not_of('0') + 1);
  if (digits.empty()) point = 0;
}

Digits Digits::OfInteger(uint64_t magnitude, bool negative) {
  Digits result{negative, std::to_string(magnitude), 0};
  result.point = static_cast<int>(result.digits.size());
  result.Trim();
  return result;
}

template <class T>
static Digits Shortest(T value) {
  char text[40];
  char* end = std::to_chars(text, text + sizeof text, std::abs(value), std::chars_format::scientific).ptr;
  char* e = std::find(text, end, 'e');
  int exponent = 0;
  std::from_chars(e[1] == '+' ? e + 2 : e + 1, end, exponent);
  Digits result{std::signbit(value), std::string(1, text[0]), exponent + 1};
  if (e > text + 2) result.digits.append(text + 2, e);
  result.Trim();
  return result;
}
Digits Digits::OfReal(double value) { return Shortest(value); }
Digits Digits::OfReal(float value) { return Shortest(value); }

Digits Digits::OfReal(double value, int places) {
  const double magnitude = std::abs(value);
  // Only a value without more than places + 1 binary places can lie in the middle, and to_chars takes that to the even
  // digit. So many decimal places write it exactly, and it is rounded here.
  const double shifted = std::ldexp(magnitude, places + 1);
  const int written = places + (shifted == std::floor(shifted));
  std::string text(400 + written, '\0');
  char* end = std::to_chars(text.data(), text.data() + text.size(), magnitude, std::chars_format::fixed, written).ptr;
  text.resize(end - text.data());
  size_t point = std::min(text.find('.'), text.size());
  Digits result{std::signbit(value), std::move(text), static_cast<int>(point)};
  if (point < result.digits.size()) result.digits.erase(point, 1);
  Strip(result);
  result.RoundToPlaces(places);
  return result;
}

std::optional<Digits> Digits::Parse(std::string_view text, int style) {
  Digits d;
  if (style & kBlanks) text = rt::Trim(text);
  size_t i = 0;
  auto at = [&](size_t k) { return k < text.size() ? text[k] : '\0'; };
  auto isDigit = [&](size_t k) { return at(k) >= '0' && at(k) <= '9'; };
  if (style & kSign && (at(0) == '-' || at(0) == '+')) d.negative = text[i++] == '-';
  bool any = false, point = false;
  for (;; ++i) {
    if (isDigit(i)) {
      any = true;
      if (!d.digits.empty() || text[i] != '0') {
        d.digits += text[i];
        if (!point) ++d.point;
      } else if (point) {
        --d.point;
      }
    } else if (at(i) == '.' && style & kPoint && !point) {
      point = true;
    } else if (!(at(i) == ',' && style & kThousands && any && !point)) {
      break;
    }
  }
  if (!any) return std::nullopt;
  if ((at(i) == 'e' || at(i) == 'E') && style & kExponent) {
    size_t from = i + 1 + (at(i + 1) == '+' || at(i + 1) == '-');
    if (isDigit(from)) {
      int exponent = 0;
      for (i = from; isDigit(i); ++i) exponent = std::min(exponent * 10 + (text[i] - '0'), 100000);
      d.point += text[from - 1] == '-' ? -exponent : exponent;
    }
  }
  d.Trim();
  return i == text.size() ? std::optional(std::move(d)) : std::nullopt;
}

void Digits::RoundToCount(int count) {
  if (count >= static_cast<int>(digits.size())) return;
  bool up = count >= 0 && digits[count] >= '5';
  digits.resize(std::max(count, 0));
  if (up) {
    int i = count - 1;
    while (i >= 0 && digits[i] == '9') digits[i--] = '0';
    if (i >= 0)
      ++digits[i];
    else
      digits.insert(0, 1, '1'), ++point;
  }
  Trim();
}

std::string Digits::ToFixed(int places, bool groups) const {
  std::string text = negative && !digits.empty() ? "-" : "";
  auto digit = [&](int i) { return i >= 0 && i < static_cast<int>(digits.size()) ? digits[i] : '0'; };
  if (point <= 0) text += '0';
  for (int i = 0; i < point; ++i) {
    if (groups && i > 0 && (point - i) % 3 == 0) text += ',';
    text += digit(i);
  }
  if (places > 0) text += '.';
  for (int i = 0; i < places; ++i) text += digit(point + i);
  return text;
}

}  // namespace rt
