/*
 * Turns JSON text into a document in one recursive pass and hands out its root, wrapped or as
 * plain values. ReadValue() picks the reader for a token, and ReadObject() and ReadArray() call it
 * again for what they contain. All of them share the position _at, so each must leave it just
 * behind what it has read. A container that breaks off or meets an unknown word is dropped, while
 * a value that cannot start with the given token raises an exception.
 */
#include "foundation/ksjson/KSJsonParser.h"

#include "engine/core/text/Text.h"
#include "engine/text/Json.h"
#include "engine/text/JsonReader.h"
#include "foundation/ksjson/KSJsonException.h"

namespace Kestrum::Brio {
namespace {

using rt::JsonKind;
using TOKEN = KSJsonParser::TOKEN;

// Indexed by the number of a TOKEN, so the order must match the enum.
constexpr const char* kTokenNames[] = {"NONE",  "CURLY_OPEN", "CURLY_CLOSE", "SQUARED_OPEN", "SQUARED_CLOSE", "COLON",
                                       "COMMA", "STRING",     "NUMBER",      "TRUE",         "FALSE",         "NULL"};

class Reader : public rt::JsonReader {
 public:
  explicit Reader(std::string_view text) : JsonReader(text) {}
  std::shared_ptr<const rt::JsonDocument> Read() {
    // Only the first value is read. An empty text raises in SkipBlanks(), one of mere blanks in
    // ReadValue(), which gets NONE.
    ReadValue(NextToken(), 0);
    return Finish();
  }

 private:
  // How many bytes of white space stand here.
  size_t BlankLength() const {
    unsigned char c = *_at;
    if (c <= ' ') return c == ' ' || (c >= 9 && c <= 13);
    if (c < 0x80) return 0;
    const char* next = _at;
    // The length is how far NextCharacter() moved next; _at itself stays where it is.
    return rt::IsWhiteSpace(rt::NextCharacter(next, _end)) ? next - _at : 0;
  }
  bool IsAtWordBreak() const {
    return _at >= _end || KSJsonParser::WORD_BREAK.find(*_at) != std::string_view::npos || BlankLength() > 0;
  }
  bool IsAtNumber() const { return *_at == '-' || (*_at >= '0' && *_at <= '9'); }
  std::string_view ReadWord() {
    const char* start = _at;
    while (!IsAtWordBreak()) ++_at;
    return {start, _at};
  }

  // A text that breaks off in white space only lacks its last tokens; one that breaks off elsewhere is an error.
  void SkipBlanks() {
    if (_at < _end && *_at > ' ' && *_at < 0x7f) return;
    // After "[1," the text ends without a blank and this throws. After "[1, " the loop below has
    // set _endsInBlanks, so later calls at the end pass and NextToken() gives NONE.
    if (_at >= _end && !_endsInBlanks) throw KSJsonDeserializeException();
    while (size_t length = _at < _end ? BlankLength() : 0) {
      _at += length;
      _endsInBlanks = _at >= _end;
    }
  }

  // Braces and brackets that open, colons, quotes and numbers are left in place for the caller to
  // step over or read. Closing ones, commas and words are consumed.
  TOKEN NextToken() {
    SkipBlanks();
    if (_at >= _end) return TOKEN::NONE;
    switch (*_at) {
      case '{':
        return TOKEN::CURLY_OPEN;
      case '[':
        return TOKEN::SQUARED_OPEN;
      case ':':
        return TOKEN::COLON;
      case '"':
        return TOKEN::STRING;
      case '}':
        ++_at;
        return TOKEN::CURLY_CLOSE;
      case ']':
        ++_at;
        return TOKEN::SQUARED_CLOSE;
      case ',':
        ++_at;
        return TOKEN::COMMA;
      default:
        if (IsAtNumber()) return TOKEN::NUMBER;
    }
    std::string_view word = ReadWord();
    // Case counts. An unknown word gives NONE just like the end of the text, so "[1, nul]" drops
    // the whole array.
    return word == "false" ? TOKEN::FALSE : word == "true" ? TOKEN::TRUE : word == "null" ? TOKEN::NULL_ : TOKEN::NONE;
  }

  bool IsAt(char c) const { return *_at == c && _at < _end; }

  // The most frequent values are known by their first character and need no token.
  bool ReadPlainValue() {
    // Returns false without moving, so the caller can ask NextToken() from the same place.
    if (IsAt('"'))
      ReadString();
    else if (IsAtNumber())
      ReadNumberWord();
    else
      return false;
    return true;
  }

  void ReadValue(TOKEN token, int depth) {
    switch (token) {
      case TOKEN::CURLY_OPEN:
        return ReadObject(depth);
      case TOKEN::SQUARED_OPEN:
        return ReadArray(depth);
      case TOKEN::STRING:
        return ReadString();
      case TOKEN::NUMBER:
        return ReadNumberWord();
      case TOKEN::TRUE:
        return Add(JsonKind::True);
      case TOKEN::FALSE:
        return Add(JsonKind::False);
      case TOKEN::NULL_:
        return Add(JsonKind::Null);
      default:
        // Reached for "{"a":}" with CURLY_CLOSE, or for "[:]" with COLON.
        throw KSJsonDeserializeException(std::string("无法解析token:") + kTokenNames[static_cast<int>(token)]);
    }
  }

  // Whatever stands here counts as the opening quote.
  void ReadString() {
    if (_at < _end) {
      const char* next = _at + 1;
      // Anything but a quote is skipped as a whole character, so that one of several bytes is not
      // split.
      if (*_at != '"') rt::NextCharacter(next = _at, _end);
      _at += next - _at;
    }
    if (ReadText(true) == TextEnd::BadUnicode)
      throw rt::FormatException("a \\u escape in the JSON text lacks its four hexadecimal digits");
  }

  void ReadNumberWord() {
    // Kept so that the message can show the whole word: "12ab" stops at the a, goes back and is
    // reported in full.
    char* start = _at;
    if (ReadNumber().hasDigits && IsAtWordBreak()) return;
    _at = start;
    throw KSJsonDeserializeException("无法解析数字：" + std::string(ReadWord()));
  }

  void CheckDepth(int depth) {
    if (depth >= kMaxDepth) throw rt::InvalidOperationException("the JSON text is nested too deeply");
  }

  void ReadObject(int depth) {
    CheckDepth(depth);
    size_t place = Open(JsonKind::Object);
    Keys keys;
    // Steps over the brace that NextToken() left in place. Commas are merely skipped, so "{,"a":1
    // "b":2}" has both members.
    for (++_at;;) {
      SkipBlanks();
      if (!IsAt('"')) {
        TOKEN token = NextToken();
        if (token == TOKEN::COMMA) continue;
        if (token == TOKEN::CURLY_CLOSE) return Close(place, keys);
        if (token == TOKEN::NONE) return Drop(place);
      }
      ReadString();
      Note(keys);
      SkipBlanks();
      // A key without a colon drops the object. The colon itself is not consumed by NextToken(),
      // hence the step below.
      if (!IsAt(':') && NextToken() != TOKEN::COLON) return Drop(place);
      ++_at;
      SkipBlanks();
      if (!ReadPlainValue()) ReadValue(NextToken(), depth + 1);
    }
  }

  void ReadArray(int depth) {
    CheckDepth(depth);
    size_t place = Open(JsonKind::Array), count = 0;
    for (++_at;;) {
      SkipBlanks();
      if (!ReadPlainValue()) {
        TOKEN token = NextToken();
        if (token == TOKEN::COMMA) continue;
        if (token == TOKEN::SQUARED_CLOSE) return Close(place, count);
        // The container around this one reads on from here: in "[[1, nul], 2]" the first bracket
        // that closes ends the outer array, with one item.
        if (token == TOKEN::NONE) return Drop(place);
        ReadValue(token, depth + 1);
      }
      ++count;
    }
  }

  bool _endsInBlanks = false;
};

}  // namespace

rt::Ref<KSJsonObject> KSJsonParser::ParseWrapped(std::string_view jsonString, const rt::Ref<KSJsonOptions>& options) {
  auto document = Reader(jsonString).Read();
  // The reference stays valid below, since moving the shared pointer does not move the document. A
  // text that says null is not Missing and gets a wrapper.
  const rt::JsonValue& root = document->GetRoot();
  if (root.GetKind() == JsonKind::Missing) return nullptr;
  return rt::New<KSJsonObject>(std::move(document), root, options);
}

rt::Box KSJsonParser::Parse(std::string_view jsonString, bool noWrapper, const rt::Ref<KSJsonOptions>& options) {
  // The temporary document lasts until ToBox() has read the root. The options play no part here.
  if (noWrapper) return rt::ToBox(Reader(jsonString).Read()->GetRoot());
  return ParseWrapped(jsonString, options);
}

}  // namespace Kestrum::Brio
