#pragma once
#include <memory>
#include <string_view>

#include "engine/text/JsonValue.h"

namespace rt {

// What the grammars of JSON in this program share: the document's own copy of the text, in which texts are unescaped in
// place, the row of values, and the reading of texts and numbers. A grammar derives from it and walks `_at` to `_end`;
// behind the end stands a quote, so that a scan need not look where it is.
class JsonReader {
 protected:
  // Deeper documents are refused, before they exhaust the stack here or in whoever walks them.
  static constexpr int kMaxDepth = 1000;

  explicit JsonReader(std::string_view text);
  std::shared_ptr<const JsonDocument> Finish();

  void Add(JsonKind kind) { Append()._kind = kind; }
  void AddReal(double value);
  // Where a container begins; Close tells how much it holds, Drop puts one Missing in its place.
  size_t Open(JsonKind kind) {
    Add(kind);
    return _size - 1;
  }
  void Close(size_t place, size_t length) {
    _values[place]._length = static_cast<uint32_t>(length);
    _values[place]._span = _size - place;
  }
  // The same for an object whose keys passed through `Note`: of members with equal keys the first keeps its place and
  // the last its value.
  struct Keys {
    size_t count = 0;
    uint64_t seen = 0;
    bool mayRepeat = false;
  };
  void Note(Keys& keys) {
    const JsonValue& key = _values[_size - 1];
    // The first eight bytes, without what lies behind a shorter key, and the last one.
    uint64_t mark = 0;
    if (key._length) {
      std::memcpy(&mark, key._text, 8);
      if (key._length < 8) mark <<= 64 - 8 * key._length;
      mark += key._length + key._text[key._length - 1];
    }
    mark = uint64_t{1} << (mark * 0x9E3779B97F4A7C15 >> 58);
    keys.mayRepeat |= (keys.seen & mark) != 0;
    keys.seen |= mark;
    ++keys.count;
  }
  void Close(size_t place, const Keys& keys) {
    Close(place, keys.count);
    if (keys.mayRepeat) DropRepeats(place);
  }
  void Drop(size_t place) {
    _size = place;
    Add(JsonKind::Missing);
  }

  enum class TextEnd { Closed, Open, BadEscape, BadUnicode };
  // From behind the opening quote to behind the closing one. `lenient` drops escapes that JSON does not know.
  TextEnd ReadText(bool lenient) {
    char* start = _at;
    char* stop = FindQuoteOrEscape(start);
    if (*stop == '"' && stop < _end) [[likely]] {
      AddText(start, stop);
      _at = stop + 1;
      return TextEnd::Closed;
    }
    return ReadEscapedText(stop, lenient);
  }

  struct NumberShape {
    bool hasDigits = false, hasPoint = false, hasExponent = false, tooLarge = false;
  };
  // Sign, digits, point and exponent as far as they go. Without point and exponent it becomes an integer.
  NumberShape ReadNumber();

  char* _at;
  char* _end;

 private:
  JsonValue& Append() {
    if (_size == _capacity) [[unlikely]]
      Resize(_capacity * 2);
    return _values[_size++];
  }
  void AddText(const char* from, const char* to) {
    JsonValue& value = Append();
    value._kind = JsonKind::Text;
    value._length = static_cast<uint32_t>(to - from);
    value._text = from;
  }
  static char* FindQuoteOrEscape(char* at);
  TextEnd ReadEscapedText(char* firstEscape, bool lenient);
  void Resize(size_t capacity);
  void DropRepeats(size_t place);

  std::shared_ptr<JsonDocument> _document;
  JsonValue* _values = nullptr;
  size_t _size = 0, _capacity = 0;
};

inline char* JsonReader::FindQuoteOrEscape(char* at) {
  // Eight bytes at a time: a byte equal to the wanted one becomes zero, and a zero byte borrows into its top bit.
  constexpr uint64_t kOnes = 0x0101010101010101, kTops = kOnes << 7;
  for (;; at += 8) {
    uint64_t bytes;
    std::memcpy(&bytes, at, 8);
    uint64_t quote = bytes ^ kOnes * '"', escape = bytes ^ kOnes * '\\';
    uint64_t found = (((quote - kOnes) & ~quote) | ((escape - kOnes) & ~escape)) & kTops;
    if (found) return at + std::countr_zero(found) / 8;
  }
}

}  // namespace rt
