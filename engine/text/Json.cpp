#include "engine/text/Json.h"

#include <ranges>

#include "engine/core/Exception.h"
#include "engine/core/WithNumber.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/text/JsonWriter.h"

namespace rt {
namespace {

bool IsWritten(const Member& line) { return line.kind == MemberKind::Field && !line.hidden && !line.readOnly; }

class RecordWriter {
 public:
  RecordWriter(JsonWriter& out, bool indented) : _out(out), _indented(indented) {}

  void Write(const Type& type, const void* value) {
    const ContainerOps& container = type.GetContainer();
    if (_out.Number(type.GetKind(), value)) return;
    switch (type.GetKind()) {
      case Kind::Char:
        return _out.Text(ToUtf8({static_cast<const char16_t*>(value), 1}));
      case Kind::String:
        return _out.Text(*static_cast<const std::string*>(value));
      case Kind::Enum:
        return Write(container.element(), value);
      case Kind::Record:
      case Kind::Object:
        return WriteFields(type, value);
      case Kind::Optional:
        if (const void* inner = container.at(const_cast<void*>(value), 0)) return Write(container.element(), inner);
        return _out.Raw("null");
      case Kind::Box: {
        const Box& box = *static_cast<const Box*>(value);
        if (Object* object = box.GetObject()) return WriteObject(*object);
        return box.IsEmpty() ? _out.Raw("null") : Write(*box.GetType(), box.GetData());
      }
      case Kind::Ref:
        if (Object* object = container.get(value)) return WriteObject(*object);
        return _out.Raw("null");
      case Kind::List:
        Open('[');
        for (size_t i = 0, size = container.size(value); i < size; ++i) {
          Separate(i == 0);
          Write(container.element(), container.at(const_cast<void*>(value), i));
        }
        return Close(']', container.size(value) == 0);
      case Kind::Map:
        Open('{');
        for (size_t i = 0, size = container.size(value); i < size; ++i) {
          Separate(i == 0);
          WriteKey(Box(container.key(), container.keyAt(value, i)).ToString());
          Write(container.element(), container.at(const_cast<void*>(value), i));
        }
        return Close('}', container.size(value) == 0);
      default:
        return _out.Raw("null");
    }
  }

 private:
  void WriteObject(Object& object) { WriteFields(object.GetType(), Type::Cast(&object, object.GetType())); }

  void WriteFields(const Type& type, const void* value) {
    Open('{');
    bool isFirst = true;
    // Those of the first base come first.
    for (const Type::Ancestor& ancestor : std::views::reverse(type.GetAncestors())) {
      void* self = type.Adjust(const_cast<void*>(value), *ancestor.type);
      for (const Member& line : ancestor.type->GetOwnMembers()) {
        if (!IsWritten(line)) continue;
        Separate(std::exchange(isFirst, false));
        WriteKey(line.name);
        Write(line.GetType(), line.AddressIn(self));
      }
    }
    Close('}', isFirst);
  }

  void WriteKey(std::string_view name) {
    _out.Text(name);
    _out.Raw(_indented ? ": " : ":");
  }
  void Open(char bracket) {
    if (++_depth > 1000) throw InvalidOperationException("the record is nested too deeply or contains itself");
    _out.Raw(bracket);
  }
  void Separate(bool isFirst) {
    if (!isFirst) _out.Raw(',');
    BreakLine();
  }
  void Close(char bracket, bool isEmpty) {
    --_depth;
    if (!isEmpty) BreakLine();
    _out.Raw(bracket);
  }
  void BreakLine() {
    if (!_indented) return;
    _out.Raw('\n');
    for (int i = 0; i < _depth; ++i) _out.Raw("    ");
  }

  JsonWriter& _out;
  bool _indented;
  int _depth = 0;
};

template <class T>
void StoreNumber(const JsonValue& json, T& value) {
  if (!json.IsNumber()) return;
  if constexpr (std::is_floating_point_v<T>)
    value = static_cast<T>(json.AsReal());
  else if (json.GetKind() == JsonKind::Unsigned && std::is_same_v<T, uint64_t>)
    value = static_cast<T>(json.GetUnsigned());
  else
    value = static_cast<T>(
        std::clamp<__int128>(json.AsInteger(), std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

// Finds fields by name. The keys of a text mostly come in the order of the fields, so it looks behind the last one
// first.
class FieldFinder {
 public:
  FieldFinder(const Type& type, void* value)
      : _type(type), _value(value), _ancestors(type.GetAncestors()), _ancestor(_ancestors.size()) {}

  // The field and its place in memory.
  std::pair<const Member*, void*> Find(std::string_view name) {
    for (size_t looked = 0; looked <= _ancestors.size(); ++looked) {
      if (_ancestor < _ancestors.size()) {
        auto lines = _ancestors[_ancestor].type->GetOwnMembers();
        while (_line < lines.size()) {
          const Member& line = lines[_line++];
          if (IsWritten(line) && name == line.name)
            return {&line, line.AddressIn(_type.Adjust(_value, *_ancestors[_ancestor].type))};
        }
      }
      _line = 0;
      _ancestor = _ancestor == 0 || _ancestor >= _ancestors.size() ? _ancestors.size() - 1 : _ancestor - 1;
    }
    return {};
  }

 private:
  const Type& _type;
  void* _value;
  std::span<const Type::Ancestor> _ancestors;
  size_t _ancestor, _line = 0;
};

void FillFields(const JsonValue& json, const Type& type, void* value) {
  FieldFinder finder(type, value);
  for (auto [key, member] : json.Members()) {
    auto [field, place] = finder.Find(key);
    if (field) FillFromJson(member, field->GetType(), place);
  }
}

void FillMap(const JsonValue& json, const Type& type, void* value) {
  const ContainerOps& map = type.GetContainer();
  const Type& keyType = map.key();
  map.resize(value, 0);
  for (auto [key, member] : json.Members()) {
    void* place = nullptr;
    if (keyType.GetKind() == Kind::String) {
      std::string text(key);
      place = map.insert(value, &text);
    } else if (keyType.IsInteger()) {
      int64_t number = 0;
      if (ParseNumber(key, kInteger, keyType, &number) == ParseResult::Good) place = map.insert(value, &number);
    } else if (keyType.GetKind() == Kind::Enum) {
      std::optional<int64_t> number = EnumNumber(keyType, key, false);
      if (number) place = map.insert(value, &*number);
    }
    if (place) FillFromJson(member, map.element(), place);
  }
}

}  // namespace

std::string ToJson(const Type& type, const void* value, bool indented) {
  JsonWriter out;
  RecordWriter(out, indented).Write(type, value);
  return std::string(out.GetText());
}

void FillFromJson(std::string_view text, const Type& type, void* value) {
  FillFromJson(JsonDocument::Parse(text)->GetRoot(), type, value);
}

void FillFromJson(const JsonValue& json, const Type& type, void* value) {
  const ContainerOps& container = type.GetContainer();
  switch (type.GetKind()) {
    case Kind::Bool:
      *static_cast<bool*>(value) = json.AsBool(*static_cast<bool*>(value));
      break;
    case Kind::Char:
      if (std::u16string units = ToUtf16(json.AsText()); units.size() == 1) *static_cast<char16_t*>(value) = units[0];
      break;
    case Kind::String:
      if (json.IsText() || json.IsNull()) *static_cast<std::string*>(value) = json.AsText();
      break;
    case Kind::Enum:
      if (json.IsNumber()) return FillFromJson(json, container.element(), value);
      if (std::optional<int64_t> number = EnumNumber(type, json.AsText(), false))
        std::memcpy(value, &*number, type.GetSize());
      break;
    case Kind::Record:
    case Kind::Object:
      return FillFields(json, type, value);
    case Kind::Optional:
      container.resize(value, !json.IsNull());
      if (!json.IsNull()) FillFromJson(json, container.element(), container.at(value, 0));
      break;
    case Kind::Box:
      *static_cast<Box*>(value) = ToBox(json);
      break;
    case Kind::Ref:
      if (json.IsNull()) container.set(value, nullptr);
      if (json.IsObject()) {
        Ref<Object> object = container.element().Make();
        FillFields(json, object->GetType(), Type::Cast(object.Get(), object->GetType()));
        container.set(value, object.Get());
      }
      break;
    case Kind::List: {
      if (!json.IsArray() && !json.IsNull()) break;
      if (container.resize) {
        container.resize(value, 0);
        container.resize(value, json.GetSize());
      }
      size_t i = 0, size = container.size(value);
      for (const JsonValue& item : json.Items()) {
        if (i < size) FillFromJson(item, container.element(), container.at(value, i++));
      }
      break;
    }
    case Kind::Map:
      if (json.IsObject() || json.IsNull()) FillMap(json, type, value);
      break;
    default:
      WithNumber(type.GetKind(), value, [&](auto& number) { StoreNumber(json, number); });
  }
}

Box ToBox(const JsonValue& json) {
  switch (json.GetKind()) {
    case JsonKind::False:
      return false;
    case JsonKind::True:
      return true;
    case JsonKind::Integer:
      return json.AsInteger();
    case JsonKind::Unsigned:
      return json.GetUnsigned();
    case JsonKind::Real:
      return json.AsReal();
    case JsonKind::Text:
      return json.AsText();
    case JsonKind::Array: {
      std::vector<Box> items;
      items.reserve(json.GetSize());
      for (const JsonValue& item : json.Items()) items.push_back(ToBox(item));
      return Box(std::move(items));
    }
    case JsonKind::Object: {
      OrderedMap<std::string, Box> members;
      for (auto [key, member] : json.Members()) members[std::string(key)] = ToBox(member);
      return Box(std::move(members));
    }
    default:
      return {};
  }
}

}  // namespace rt
