#include "engine/text/JsonReader.h"

#include <charconv>

#include "engine/core/Exception.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/text/Text.h"

namespace rt {

JsonReader::JsonReader(std::string_view text) : _document(std::make_shared<JsonDocument>()) {
  if (text.size() >= UINT32_MAX) throw NotSupportedException("the JSON text is larger than 4 GB");
  // Room for the quote and for the last eight bytes to be looked at.
  char* copy = static_cast<char*>(std::malloc(text.size() + 16));
  if (!copy) throw std::bad_alloc();
  _document->_text.reset(copy);
  if (!text.empty()) std::memcpy(copy, text.data(), text.size());
  std::memset(copy + text.size(), '"', 16);
  _at = copy;
  _end = copy + text.size();
  _capacity = std::max<size_t>(text.size() / 16, 16);
  _values = static_cast<JsonValue*>(std::malloc(_capacity * sizeof(JsonValue)));
  if (!_values) throw std::bad_alloc();
  _document->_values.reset(_values);
}

void JsonReader::Resize(size_t capacity) {
  void* memory = std::realloc(static_cast<void*>(_values), capacity * sizeof(JsonValue));
  if (!memory) throw std::bad_alloc();
  static_cast<void>(_document->_values.release());
  _document->_values.reset(_values = static_cast<JsonValue*>(memory));
  _capacity = capacity;
}

std::shared_ptr<const JsonDocument> JsonReader::Finish() {
  Resize(_size);
  return std::move(_document);
}

// Whether two keys of an object are equal. A few are compared as they lie.
static bool HasRepeats(const JsonValue& object) {
  std::array<std::string_view, 24> few;
  if (object.GetSize() > few.size()) {
    std::unordered_set<std::string_view> keys;
    for (JsonValue::Member member : object.Members()) {
      if (!keys.insert(member.key).second) return true;
    }
    return false;
  }
  size_t count = 0;
  for (JsonValue::Member member : object.Members()) {
    for (size_t i = 0; i < count; ++i) {
      if (few[i] == member.key) return true;
    }
    few[count++] = member.key;
  }
  return false;
}

void JsonReader::DropRepeats(size_t place) {
  if (!HasRepeats(_values[place])) return;
  OrderedMap<std::string_view, const JsonValue*> last;
  for (const JsonValue *key = _values + place + 1, *end = _values + _size; key < end; key = key[1].Next())
    last[key->AsText()] = key;
  std::vector<JsonValue> kept;
  for (auto& [text, key] : last) kept.insert(kept.end(), key, key[1].Next());
  std::copy(kept.begin(), kept.end(), _values + place + 1);
  _size = place + 1 + kept.size();
  Close(place, last.size());
}

void JsonReader::AddReal(double value) {
  JsonValue& real = Append();
  real._kind = JsonKind::Real;
  real._real = value;
}

// Four hexadecimal digits, or -1.
static int HexUnit(const char* at, const char* end) {
  if (end - at < 4) return -1;
  int unit = 0;
  auto [stop, error] = std::from_chars(at, at + 4, unit, 16);
  return error == std::errc() && stop == at + 4 && *at != '-' ? unit : -1;
}

// Writes one 16-bit unit behind `out`; a second half joins the first one that it follows.
static char* WriteUnit(const char* start, char* out, int unit) {
  const size_t before = std::min<size_t>(out - start, 3);
  std::string character(out - before, before);
  AppendUnit(character, static_cast<char16_t>(unit));
  return std::ranges::copy(character, out - before).out;
}

JsonReader::TextEnd JsonReader::ReadEscapedText(char* at, bool lenient) {
  static constexpr std::string_view kNames = "\"\\/bfnrt", kValues = "\"\\/\b\f\n\r\t";
  char* start = _at;
  // No escape is shorter than what it stands for, so the text shrinks where it lies.
  char* out = at;
  while (at < _end && *at == '\\') {
    char letter = ++at < _end ? *at : '\0';
    if (at < _end) ++at;
    if (const size_t known = kNames.find(letter); known != kNames.npos) {
      *out++ = kValues[known];
    } else if (letter == 'u') {
      int unit = HexUnit(at, _end);
      if (unit < 0) {
        _at = at;
        return TextEnd::BadUnicode;
      }
      out = WriteUnit(start, out, unit);
      at += 4;
    } else if (lenient) {
      // A dropped character may have more bytes than one.
      while (at < _end && (*at & 0xC0) == 0x80) ++at;
    } else {
      _at = at;
      return TextEnd::BadEscape;
    }
    char* next = std::min(FindQuoteOrEscape(at), _end);
    std::memmove(out, at, next - at);
    out += next - at;
    at = next;
  }
  bool closed = at < _end;
  AddText(start, out);
  _at = at + closed;
  return closed ? TextEnd::Closed : TextEnd::Open;
}

JsonReader::NumberShape JsonReader::ReadNumber() {
  static constexpr double kPowers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                       1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
  NumberShape shape;
  const char* start = _at;
  char* at = _at;
  bool negative = *at == '-';
  at += negative;
  uint64_t digits = 0;
  auto isDigit = [&] { return static_cast<unsigned char>(*at - '0') < 10; };
  const char* first = at;
  while (*at == '0') ++at;
  const char* counted = at;
  for (; isDigit(); ++at) digits = digits * 10 + (*at - '0');
  shape.hasDigits = at > first;
  int64_t length = at - counted;
  int64_t exponent = 0;
  if (*at == '.') {
    shape.hasPoint = true;
    const char* point = ++at;
    if (!digits)
      while (*at == '0') ++at;
    const char* fraction = at;
    for (; isDigit(); ++at) digits = digits * 10 + (*at - '0');
    shape.hasDigits |= at > point;
    length += at - fraction;
    exponent = point - at;
  }
  if ((*at | 32) == 'e' && shape.hasDigits) {
    char* mark = at++;
    bool down = *at == '-';
    if (down || *at == '+') ++at;
    if (isDigit()) {
      shape.hasExponent = true;
      int64_t power = 0;
      for (; isDigit(); ++at) power = std::min<int64_t>(power * 10 + (*at - '0'), 1'000'000);
      exponent += down ? -power : power;
    } else {
      at = mark;
    }
  }
  _at = at;
  if (!shape.hasDigits) return shape;

  // Nineteen digits always fit; a twentieth may.
  bool exact = length <= 19 || (length == 20 && *counted == '1' && digits >= 10'000'000'000'000'000'000u);
  if (!shape.hasPoint && !shape.hasExponent && exact && (!negative || digits <= uint64_t{1} << 63)) {
    JsonValue& value = Append();
    value._kind = negative || digits <= INT64_MAX ? JsonKind::Integer : JsonKind::Unsigned;
    value._integer = static_cast<int64_t>(negative ? 0 - digits : digits);
    shape.tooLarge = value._kind == JsonKind::Unsigned;
    return shape;
  }
  shape.tooLarge = !shape.hasPoint && !shape.hasExponent;
  double real = 0;
  if (length <= 19 && digits <= uint64_t{1} << 53 && exponent >= -22 && exponent <= 22) {
    // Both are exact, so the one rounding of this step is right.
    real = exponent < 0 ? static_cast<double>(digits) / kPowers[-exponent]
                        : static_cast<double>(digits) * kPowers[exponent];
  } else if (std::from_chars(start + negative, at, real).ec != std::errc()) {
    real = exponent + length > 0 ? INFINITY : 0;
  }
  AddReal(negative ? -real : real);
  return shape;
}

}  // namespace rt
