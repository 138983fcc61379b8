#pragma once
#include <cstdint>
#include <memory>
#include <string_view>

namespace rt {

enum class JsonKind : uint8_t {
  Missing,  // nothing that could be read; only lenient readers leave it
  Null,
  False,
  True,
  Integer,
  Unsigned,  // beyond the largest signed integer
  Real,
  Text,
  Array,
  Object,
};

// One value of a read document. It lies in one row with all others, its items and members right behind it, and lives as
// long as the document.
//
//   auto document = rt::JsonDocument::Parse(text);
//   for (const rt::JsonValue& app : document->GetRoot()["apps"].Items()) Start(app["id"].AsText(),
//   app["order"].AsInteger());
class JsonValue {
 public:
  JsonKind GetKind() const { return _kind; }
  bool IsNull() const { return _kind <= JsonKind::Null; }
  bool IsArray() const { return _kind == JsonKind::Array; }
  bool IsObject() const { return _kind == JsonKind::Object; }
  bool IsText() const { return _kind == JsonKind::Text; }
  bool IsNumber() const { return _kind >= JsonKind::Integer && _kind <= JsonKind::Real; }

  // The fallback stands for a value of another kind. Numbers convert to each other; what does not fit becomes the
  // limit.
  bool AsBool(bool fallback = false) const;
  int64_t AsInteger(int64_t fallback = 0) const;
  double AsReal(double fallback = 0) const;
  std::string_view AsText(std::string_view fallback = {}) const {
    return IsText() ? std::string_view(_text, _length) : fallback;
  }
  uint64_t GetUnsigned() const { return static_cast<uint64_t>(_integer); }

  // Items of an array or members of an object; 0 for others.
  size_t GetSize() const { return _kind >= JsonKind::Array ? _length : 0; }
  // The member of that name, or null. Where a text repeats a key, its last value counts.
  const JsonValue* Find(std::string_view key) const;
  // A null value where there is no such member.
  const JsonValue& operator[](std::string_view key) const;

  struct ItemIterator {
    const JsonValue* at;
    const JsonValue& operator*() const { return *at; }
    ItemIterator& operator++() {
      at = at->Next();
      return *this;
    }
    bool operator==(const ItemIterator&) const = default;
  };
  struct Member {
    std::string_view key;
    const JsonValue& value;
  };
  struct MemberIterator {
    const JsonValue* at;
    Member operator*() const { return {at->AsText(), at[1]}; }
    MemberIterator& operator++() {
      at = at[1].Next();
      return *this;
    }
    bool operator==(const MemberIterator&) const = default;
  };
  template <class Iterator>
  struct Range {
    Iterator first, last;
    Iterator begin() const { return first; }
    Iterator end() const { return last; }
  };
  // These return the items of an array and the members of an object. The range is empty for a value of another kind.
  Range<ItemIterator> Items() const { return {{this + 1}, {IsArray() ? Next() : this + 1}}; }
  Range<MemberIterator> Members() const { return {{this + 1}, {IsObject() ? Next() : this + 1}}; }

 private:
  friend class JsonReader;
  const JsonValue* Next() const { return this + (_kind >= JsonKind::Array ? _span : 1); }

  JsonKind _kind;
  uint32_t _length;  // bytes of a text, items or members of a container
  union {
    int64_t _integer;
    double _real;
    const char* _text;
    uint64_t _span;  // how many places a container takes with all that it holds
  };
};

// The values of one text, and the text itself, which they point into.
class JsonDocument {
 public:
  // Reads JSON, and throws a FormatException that tells where for anything else. It tolerates only what has one obvious
  // value: leading zeros ("012"), a point with digits on one side ("1.", ".5"), and raw control characters in a text.
  static std::shared_ptr<const JsonDocument> Parse(std::string_view text);
  const JsonValue& GetRoot() const { return _values.get()[0]; }

 private:
  friend class JsonReader;
  struct Free {
    void operator()(void* memory) const { std::free(memory); }
  };
  std::unique_ptr<char[], Free> _text;
  std::unique_ptr<JsonValue[], Free> _values;
};

}  // namespace rt
