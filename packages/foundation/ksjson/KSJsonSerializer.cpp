/*
 * Writes any described value as JSON text. Serialize() makes one Writer, which chooses by the kind
 * of the type and calls itself for items and members; the text comes out compact and is indented
 * afterwards if the options ask for it. Records and objects end up in WriteMembers(), except for a
 * few engine types and the JSON wrappers, which have forms of their own. Two static caches,
 * valueTypes and DefaultValues(), outlive the calls and are keyed by the address of a type, so
 * their entries must go before such a type does.
 */
#include "foundation/ksjson/KSJsonSerializer.h"

#include <unordered_set>

#include "engine/core/Exception.h"
#include "engine/core/Module.h"
#include "engine/core/text/Decimal.h"
#include "engine/core/text/Text.h"
#include "engine/math/Color.h"
#include "engine/math/Quaternion.h"
#include "engine/math/Shapes.h"
#include "engine/text/DateTime.h"
#include "engine/text/Guid.h"
#include "engine/text/JsonWriter.h"
#include "foundation/ksjson/KSJsonConversionContext.h"
#include "foundation/ksjson/KSJsonException.h"
#include "foundation/ksjson/KSJsonFormatter.h"
#include "foundation/ksjson/KSJsonParser.h"
#include "foundation/ksjson/KSJsonSource.h"

namespace Kestrum::Brio {
namespace {

using rt::Box;
using rt::JsonKind;
using rt::JsonWriter;
using rt::Kind;
using rt::Type;

// Three places after the point. The product is exact in a double, so it is rounded once.
void WriteRounded(JsonWriter& out, float value) {
  double scaled = std::round(static_cast<double>(value) * 1000);
  // Written as a negated comparison so that NaN comes in here too. Finite values too large for the
  // integer path are formatted as text.
  if (!(std::abs(scaled) < 1e15)) return std::isfinite(value) ? out.Raw(rt::ToText(value, "F3")) : out.Real(value);
  // The sign is written apart because the division would lose it: -0.5 gives -500, then a minus, 0
  // and .500. With -0.0001 the product rounds to zero, so the result is 0.000 without a minus.
  int64_t number = static_cast<int64_t>(scaled), magnitude = std::abs(number);
  if (number < 0) out.Raw('-');
  out.Integer(magnitude / 1000);
  int rest = static_cast<int>(magnitude % 1000);
  // Leading zeros are kept: a rest of 5 becomes .005.
  const char places[] = {'.', static_cast<char>('0' + rest / 100), static_cast<char>('0' + rest / 10 % 10),
                         static_cast<char>('0' + rest % 10)};
  out.Raw({places, 4});
}

// The engine's vectors, colours and areas, which are written as they are described, whatever the options say.
std::unordered_set<const Type*> valueTypes;

bool IsValueType(const Type& type) {
  // Filled on first use and again after Clear().
  if (valueTypes.empty()) {
    auto add = []<class... T>() { (valueTypes.insert(&rt::TypeOf<T>()), ...); };
    add.operator()<rt::Vector2, rt::Vector3, rt::Vector4, rt::Vector2Int, rt::Vector3Int, rt::Rect, rt::RectInt,
                   rt::Quaternion, rt::Color, rt::Color32, rt::Bounds, rt::BoundsInt>();
  }
  return valueTypes.contains(&type);
}

void WriteParts(JsonWriter& out, const Type& type, const void* value) {
  char before = '{';
  for (const rt::Member& part : type.GetOwnMembers()) {
    // Bounds tell their whole size instead.
    if (part.name == std::string_view("extents")) continue;
    const void* place = part.AddressIn(const_cast<void*>(value));
    // A property has no address, so its value is read into a box, which must live as long as place
    // is used.
    const Box read = place ? Box() : part.Get(value);
    if (!place) place = read.GetData();
    out.Raw(before);
    out.Raw('"');
    out.Raw(part.name);
    out.Raw("\":");
    before = ',';
    const Kind kind = part.GetType().GetKind();
    // Quaternions keep their full precision; the other floats are rounded to three places. A part
    // that is no number, such as a vector within an area, is written by the same method.
    if (kind == Kind::Float && &type != &rt::Quaternion::StaticType())
      WriteRounded(out, *static_cast<const float*>(place));
    else if (!out.Number(kind, place))
      WriteParts(out, part.GetType(), place);
  }
  out.Raw('}');
}

// By value; records without a comparison of their own field by field.
bool AreEqual(const Type& type, const void* a, const void* b) {
  // What has neither a comparison nor fields counts as unequal, so that it is written rather than
  // left out as a default.
  if (type.GetOps().equals) return type.GetOps().equals(a, b);
  if (type.GetKind() != Kind::Record) return false;
  for (const Type::Ancestor& ancestor : type.GetAncestors()) {
    // Each ancestor may lie at another address within the value, and its members are found from
    // there.
    void *selfA = type.Adjust(const_cast<void*>(a), *ancestor.type),
         *selfB = type.Adjust(const_cast<void*>(b), *ancestor.type);
    for (const rt::Member& line : ancestor.type->GetOwnMembers()) {
      if (line.kind == rt::MemberKind::Field && !AreEqual(line.GetType(), line.AddressIn(selfA), line.AddressIn(selfB)))
        return false;
    }
  }
  return true;
}

// Serves one call of Serialize() and gathers the whole text in _out. The options are borrowed and
// may be null, which means the defaults.
class Writer {
 public:
  explicit Writer(const KSJsonOptions* options) : _options(options) {}
  std::string_view GetText() const { return _out.GetText(); }

  void Write(const Type& type, const void* value) {
    const rt::ContainerOps& container = type.GetContainer();
    // Numeric kinds are finished here; the switch sees what Number() did not take.
    if (_out.Number(type.GetKind(), value)) return;
    switch (type.GetKind()) {
      case Kind::Char:
        return WriteText(rt::ToUtf8({static_cast<const char16_t*>(value), 1}));
      case Kind::String:
        return WriteText(*static_cast<const std::string*>(value));
      case Kind::Enum:
        return _out.Integer(static_cast<int32_t>(rt::EnumNumber(type, value)));
      case Kind::Record:
        return WriteRecord(type, value);
      case Kind::Ref:
      case Kind::WeakRef: {
        // Held, since a weak reference gives an object that may go at any time.
        rt::Ref<rt::Object> object = container.get(value);
        return WriteObject(object.Get());
      }
      case Kind::Optional: {
        // An optional without a value has no address for item 0.
        const void* inner = container.at(const_cast<void*>(value), 0);
        return inner ? Write(container.element(), inner) : _out.Raw("null");
      }
      case Kind::Box:
        return WriteBox(*static_cast<const Box*>(value));
      case Kind::List:
        return Enclose('[', ']', [&] {
          for (size_t i = 0, size = container.size(value); i < size; ++i) {
            if (i) _out.Raw(',');
            Write(container.element(), container.at(const_cast<void*>(value), i));
          }
        });
      case Kind::Map:
        return Enclose('{', '}', [&] {
          for (size_t i = 0, size = container.size(value); i < size; ++i) {
            if (i) _out.Raw(',');
            const void* key = container.keyAt(value, i);
            // JSON keys must be texts, so other keys are written in their text form: the number 5
            // becomes "5".
            if (container.key().GetKind() == Kind::String)
              WriteText(*static_cast<const std::string*>(key));
            else
              WriteText(Box(container.key(), key).ToString());
            _out.Raw(':');
            Write(container.element(), container.at(const_cast<void*>(value), i));
          }
        });
      default:
        throw rt::NotSupportedException(std::string(type.GetFullName()) + " cannot be written as JSON");
    }
  }

 private:
  // Without options, characters beyond ASCII are escaped.
  void WriteText(std::string_view text) { _out.Text(text, !_options || !_options->disableUnicodeString); }

  template <class F>
  void Enclose(char open, char close, F&& write) {
    // Nothing records which objects were visited, so this limit is what ends a value that contains
    // itself. Level 1000 still passes. After the exception _depth is not restored, but the Writer
    // is given up with the call.
    if (++_depth > 1000) throw rt::InvalidOperationException("the value is nested too deeply or contains itself");
    _out.Raw(open);
    write();
    _out.Raw(close);
    --_depth;
  }

  void WriteBox(const Box& box) {
    if (box.IsEmpty()) return _out.Raw("null");
    // An object is written by its own type, which may be derived from the one the box or reference
    // was declared with.
    if (rt::Object* object = box.GetObject()) return WriteObject(object);
    Write(*box.GetType(), box.GetData());
  }

  void WriteObject(rt::Object* object) {
    if (!object) return _out.Raw("null");
    const Type& type = object->GetType();
    if (&type == &KSJsonObject::StaticType()) {
      // A value still unread is written straight from its document, without building lists and
      // boxes for it first.
      KSJsonSource source(static_cast<KSJsonObject*>(object));
      return source.GetJson() ? WriteJson(*source.GetJson()) : WriteBox(*source.GetHeld());
    }
    // The vector is a second base class beside Object, so the pointer has to be cast down to
    // KSJsonList before it can be cast to the vector.
    if (&type == &KSJsonList::StaticType())
      return Write(rt::TypeOf<std::vector<rt::Ref<KSJsonObject>>>(),
                   static_cast<std::vector<rt::Ref<KSJsonObject>>*>(static_cast<KSJsonList*>(object)));
    if (&type == &KSJsonDictionary::StaticType())
      return Write(
          rt::TypeOf<rt::OrderedMap<std::string, rt::Ref<KSJsonObject>>>(),
          static_cast<rt::OrderedMap<std::string, rt::Ref<KSJsonObject>>*>(static_cast<KSJsonDictionary*>(object)));
    // The box is made by a function, so WriteMembers() can do without it when there are no
    // handlers.
    WriteMembers(type, Type::Cast(object, type), [&] { return Box(rt::Ref(object)); });
  }

  void WriteJson(const rt::JsonValue& json) {
    switch (json.GetKind()) {
      // A member that the text broke off is written like one that says null.
      case JsonKind::Missing:
      case JsonKind::Null:
        return _out.Raw("null");
      case JsonKind::False:
        return _out.Raw("false");
      case JsonKind::True:
        return _out.Raw("true");
      case JsonKind::Integer:
        return _out.Integer(json.AsInteger());
      case JsonKind::Unsigned:
        return _out.Unsigned(json.GetUnsigned());
      case JsonKind::Real:
        return _out.Real(json.AsReal());
      case JsonKind::Text:
        return WriteText(json.AsText());
      case JsonKind::Array:
        return Enclose('[', ']', [&] {
          bool isFirst = true;
          for (const rt::JsonValue& item : json.Items()) {
            // The comma goes before each item but the first, as the items come without an index.
            if (!std::exchange(isFirst, false)) _out.Raw(',');
            WriteJson(item);
          }
        });
      case JsonKind::Object:
        return Enclose('{', '}', [&] {
          bool isFirst = true;
          for (auto [key, value] : json.Members()) {
            if (!std::exchange(isFirst, false)) _out.Raw(',');
            WriteText(key);
            _out.Raw(':');
            WriteJson(value);
          }
        });
    }
  }

  // The types with a form of their own must be caught before WriteMembers(), which would write
  // them member by member as an object.
  void WriteRecord(const Type& type, const void* value) {
    if (&type == &rt::DateTime::StaticType()) return WriteDateTime(*static_cast<const rt::DateTime*>(value));
    if (&type == &rt::TimeSpan::StaticType())
      return _out.Raw(rt::ToText(static_cast<const rt::TimeSpan*>(value)->GetTotalMilliseconds()));
    if (&type == &rt::Guid::StaticType()) return WriteText(static_cast<const rt::Guid*>(value)->ToText());
    // Goes through a double, so digits beyond its precision are lost.
    if (&type == &rt::Decimal::StaticType()) return _out.Real(static_cast<const rt::Decimal*>(value)->ToDouble());
    if (IsValueType(type)) return WriteParts(_out, type, value);
    WriteMembers(type, value, [&] { return Box(type, value); });
  }

  void WriteDateTime(const rt::DateTime& time) {
    using Format = KSJsonOptions::DateTimeFormat;
    // A custom pattern wins over datetimeFormat. Without one, the two Unix formats give a bare
    // number and return early: 12 seconds are written as 12 or 12000. The others set a pattern and
    // are written as quoted text below.
    std::string_view pattern = _options ? std::string_view(_options->customDatetimeFromatString) : std::string_view();
    Format format = _options ? _options->datetimeFormat : Format::Unix;
    if (pattern.empty()) {
      if (format == Format::RFC1123)
        pattern = "r";
      else if (format == Format::Sortable)
        pattern = "s";
      else if (format == Format::Universal)
        pattern = "u";
      else
        return _out.Integer(time.ToUnixSeconds() * (format == Format::UnixMilliseconds ? 1000 : 1));
    }
    _out.Raw('"');
    _out.Raw(time.ToText(pattern));
    _out.Raw('"');
  }

  // `box` makes a copy for handlers, which mostly aren't there.
  template <class F>
  void WriteMembers(const Type& ownType, const void* value, F&& box) {
    // Describes the members to write. A handler may replace it by another type, and self must then
    // point to that part of the value.
    const Type* type = &ownType;
    void* self = const_cast<void*>(value);
    if (!KSJsonSerializer::SerializeHandlers.empty()) {
      Box boxed = box();
      if (auto* handler = FindHandler(KSJsonSerializer::SerializeHandlers, boxed))
        type = &handler->GetSerializeType(boxed);
      // Moves the original pointer, not the boxed copy, so the members are read from the value
      // itself. Null means that the handler named a type this one does not have as a base.
      self = ownType.Adjust(self, *type);
      if (!self)
        throw rt::InvalidCastException(std::string(ownType.GetFullName()) + " is no " +
                                       std::string(type->GetFullName()));
    }
    const KSJsonConversionContext::TypeCache& cache = _context.GetTypeCache(*type);
    Enclose('{', '}', [&] {
      bool isFirst = true;
      for (const KSJsonConversionContext::MemberInfo& info : cache.members) {
        // Anonymous types are written in full: neither marks, ignored names nor the rule on
        // default values apply to them.
        if (!cache.isAnonymous && IsIgnored(info)) continue;
        // Inherited members are found from the address of the base class that declares them.
        void* owner = info.owner == type ? self : type->Adjust(self, *info.owner);
        const void* place = info.member->AddressIn(owner);
        Box read;
        // Read once and used for both the check on defaults and the output, so the getter runs a
        // single time.
        if (!place) read = ReadProperty(info, owner);
        if (!cache.isAnonymous && _options && _options->dontSerializeDefaultValues &&
            (place ? IsDefaultField(*info.type, place) : IsDefaultProperty(*info.type, read)))
          continue;
        // Decided after the checks above, so that a member left out leaves no stray comma.
        if (!std::exchange(isFirst, false)) _out.Raw(',');
        WriteText(info.name);
        _out.Raw(':');
        if (place)
          Write(*info.type, place);
        else
          WriteBox(read);
      }
    });
  }

  static Box ReadProperty(const KSJsonConversionContext::MemberInfo& info, void* owner) {
    // Whatever a getter raises reaches the caller as a KSJsonSerializeException that carries the
    // first exception.
    try {
      return info.member->Get(owner);
    } catch (...) {
      throw KSJsonSerializeException(std::current_exception());
    }
  }

  bool IsIgnored(const KSJsonConversionContext::MemberInfo& info) const {
    // fastMode passes over the marks on members, but the names listed in the options still count.
    if (info.isIgnored && !(_options && _options->fastMode)) return true;
    return _options && !_options->ignoredNames.empty() &&
           std::ranges::find(_options->ignoredNames, info.name) != _options->ignoredNames.end();
  }

  // A text, list or map that nobody set is empty here.
  static bool IsDefaultField(const Type& type, const void* place) {
    const rt::ContainerOps& container = type.GetContainer();
    switch (type.GetKind()) {
      case Kind::String:
        return static_cast<const std::string*>(place)->empty();
      case Kind::Box:
        return static_cast<const Box*>(place)->IsEmpty();
      case Kind::Ref:
      case Kind::WeakRef:
        // True as well for a weak reference whose object is gone.
        return !container.get(place);
      case Kind::List:
        // An array of fixed size has its items even when nobody set them, so it is compared with
        // its default value below.
        if (container.fixedSize) break;
        [[fallthrough]];
      case Kind::Map:
      case Kind::Optional:
        return container.size(place) == 0;
      default:
        break;
    }
    // The default may be empty or of another type, for instance when a handler made it. The member
    // then counts as set and is written.
    Box initial = KSJsonSerializer::GetDefaultValue(type);
    return initial.GetType() == &type && AreEqual(type, place, initial.GetData());
  }
  // Properties of value types are always written.
  static bool IsDefaultProperty(const Type& type, const Box& value) {
    // An int property that holds 0 is therefore written, while an int field that holds 0 is left
    // out.
    if (value.IsEmpty()) return true;
    bool isReference = type.GetKind() == Kind::String || type.GetKind() == Kind::List || type.GetKind() == Kind::Map;
    return isReference && IsDefaultField(type, value.GetData());
  }

  const KSJsonOptions* _options;
  KSJsonConversionContext _context;
  JsonWriter _out;
  int _depth = 0;
};

// Made on first use. Keeps one default value for each type that GetDefaultValue() had to build
// itself.
std::unordered_map<const Type*, Box>& DefaultValues() {
  static std::unordered_map<const Type*, Box> values;
  return values;
}

}  // namespace

// The type must describe what obj points to, since the data is read through it unchecked.
std::string KSJsonSerializer::Serialize(const Type& type, const void* obj, const rt::Ref<KSJsonOptions>& options) {
  Writer writer(options.Get());
  writer.Write(type, obj);
  // The formatter works on a view of the writer's text, so the writer must still exist here.
  if (options && options->formatJson) return KSJsonFormatter(writer.GetText(), *options).Format();
  return std::string(writer.GetText());
}

// Leaves the default values alone; those go through the two methods at the end.
void KSJsonSerializer::Clear() { valueTypes.clear(); }

// Kinds that can be empty have an empty box as their default. Numbers, enums, records and arrays
// of fixed size get a real value.
Box KSJsonSerializer::GetDefaultValue(const Type& type) {
  switch (type.GetKind()) {
    case Kind::String:
    case Kind::Map:
    case Kind::Ref:
    case Kind::WeakRef:
    case Kind::Object:
    case Kind::Optional:
    case Kind::Box:
      return {};
    case Kind::List:
      if (!type.GetContainer().fixedSize) return {};
      break;
    default:
      break;
  }
  auto& values = DefaultValues();
  if (auto known = values.find(&type); known != values.end()) return known->second;
  // What a handler makes is not kept, so it is asked again on the next call.
  if (auto* handler = FindHandler(KSJsonParser::DeserializeHandlers, type)) return handler->Instantiate(type);
  return values[&type] = Box::Of(type);
}

// Drops the default values of the types whose module bears exactly this name.
void KSJsonSerializer::RemoveCachedTypes(std::string_view assemblyName) {
  CheckRemoveCachedTypes([&](const Type& type) { return type.GetModule().GetFullName() == assemblyName; });
}
// Removed values are built again when GetDefaultValue() next needs them, so a predicate that
// matches too much costs time but changes no result.
void KSJsonSerializer::CheckRemoveCachedTypes(const std::function<bool(const Type&)>& predicate) {
  std::erase_if(DefaultValues(), [&](const auto& entry) { return predicate(*entry.first); });
}

}  // namespace Kestrum::Brio
