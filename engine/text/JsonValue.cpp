#include "engine/text/JsonValue.h"

#include "engine/core/Exception.h"
#include "engine/text/JsonReader.h"

namespace rt {

bool JsonValue::AsBool(bool fallback) const {
  return _kind == JsonKind::True || (_kind != JsonKind::False && fallback);
}

int64_t JsonValue::AsInteger(int64_t fallback) const {
  if (_kind == JsonKind::Integer) return _integer;
  if (_kind == JsonKind::Unsigned) return INT64_MAX;
  if (_kind != JsonKind::Real || std::isnan(_real)) return fallback;
  return _real >= 0x1p63 ? INT64_MAX : _real < -0x1p63 ? INT64_MIN : static_cast<int64_t>(_real);
}

double JsonValue::AsReal(double fallback) const {
  if (_kind == JsonKind::Integer) return static_cast<double>(_integer);
  if (_kind == JsonKind::Unsigned) return static_cast<double>(GetUnsigned());
  return _kind == JsonKind::Real ? _real : fallback;
}

const JsonValue* JsonValue::Find(std::string_view key) const {
  for (Member member : Members()) {
    if (member.key == key) return &member.value;
  }
  return nullptr;
}

const JsonValue& JsonValue::operator[](std::string_view key) const {
  static const auto null = JsonDocument::Parse("null");
  const JsonValue* found = Find(key);
  return found ? *found : null->GetRoot();
}

namespace {

class StrictReader : public JsonReader {
 public:
  explicit StrictReader(std::string_view text) : JsonReader(text), _text(text) {}

  std::shared_ptr<const JsonDocument> Read() {
    SkipBlanks();
    ReadValue(0);
    SkipBlanks();
    if (_at < _end) Fail("the end");
    return Finish();
  }

 private:
  void SkipBlanks() {
    while (*_at == ' ' || *_at == '\n' || *_at == '\r' || *_at == '\t') ++_at;
  }
  [[noreturn]] void Fail(const char* expected) {
    std::string_view before = _text.substr(0, std::min<size_t>(_text.size() - (_end - _at), _text.size()));
    size_t line = std::ranges::count(before, '\n') + 1, column = before.size() - (before.rfind('\n') + 1) + 1;
    throw FormatException(fmt::format("no valid JSON: {} is missing at line {}, column {}", expected, line, column));
  }
  void Expect(char c, const char* name) {
    if (*_at != c || _at == _end) Fail(name);
    ++_at;
  }
  void ReadWord(std::string_view word, JsonKind kind) {
    if (static_cast<size_t>(_end - _at) < word.size() || std::string_view(_at, word.size()) != word) Fail("a value");
    _at += word.size();
    Add(kind);
  }
  void ReadString() {
    Expect('"', "a quote");
    if (ReadText(false) != TextEnd::Closed) Fail("the end of a text or a known escape");
  }

  void ReadValue(int depth) {
    switch (*_at) {
      case '{':
        return ReadObject(depth);
      case '[':
        return ReadArray(depth);
      case '"':
        return ReadString();
      case 't':
        return ReadWord("true", JsonKind::True);
      case 'f':
        return ReadWord("false", JsonKind::False);
      case 'n':
        return ReadWord("null", JsonKind::Null);
      default:
        if (!ReadNumber().hasDigits) Fail("a value");
    }
  }
  void ReadArray(int depth) {
    if (depth == kMaxDepth) Fail("an end to the nesting");
    size_t place = Open(JsonKind::Array), count = 0;
    ++_at;
    SkipBlanks();
    if (*_at != ']') {
      for (;; ++_at) {
        SkipBlanks();
        ReadValue(depth + 1);
        ++count;
        SkipBlanks();
        if (*_at != ',') break;
      }
    }
    Expect(']', "\",\" or \"]\"");
    Close(place, count);
  }
  void ReadObject(int depth) {
    if (depth == kMaxDepth) Fail("an end to the nesting");
    size_t place = Open(JsonKind::Object);
    Keys keys;
    ++_at;
    SkipBlanks();
    if (*_at != '}') {
      for (;; ++_at) {
        SkipBlanks();
        ReadString();
        Note(keys);
        SkipBlanks();
        Expect(':', "\":\"");
        SkipBlanks();
        ReadValue(depth + 1);
        SkipBlanks();
        if (*_at != ',') break;
      }
    }
    Expect('}', "\",\" or \"}\"");
    Close(place, keys);
  }

  std::string_view _text;
};

}  // namespace

std::shared_ptr<const JsonDocument> JsonDocument::Parse(std::string_view text) { return StrictReader(text).Read(); }

}  // namespace rt
