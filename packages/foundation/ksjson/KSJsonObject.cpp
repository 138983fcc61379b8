/*
 * Keeps one JSON value in one of two states: unread, with _json pointing into a shared document,
 * or held, with the value in _obj. GetRaw() moves it from the first state to the second, one level
 * at a time; the children it builds are unread again and share the document and the options. The
 * list and dictionary forms go through GetRaw(), the scalar ones through KSJsonSource, and
 * conversion to a described type through KSJsonConverter.
 */
#include "foundation/ksjson/KSJsonObject.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/text/Json.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/ksjson/KSJsonConverter.h"
#include "foundation/ksjson/KSJsonSource.h"

namespace Kestrum::Brio {

using rt::Box;
using rt::Kind;
using rt::Ref;
using rt::Type;

// Brings what the caller gave into the shape that GetRaw() promises. TryGet() points into _obj
// itself, so the contents move to the shared list or dictionary before _obj is replaced. The
// options of an unwrapped KSJsonObject are not taken over.
KSJsonObject::KSJsonObject(Box obj, Ref<KSJsonOptions> options) : _obj(std::move(obj)), _options(std::move(options)) {
  if (auto wrapper = rt::Cast<KSJsonObject>(_obj.GetObject())) {
    _obj = wrapper->GetRaw();
  } else if (auto* list = _obj.TryGet<std::vector<Ref<KSJsonObject>>>()) {
    auto shared = rt::New<KSJsonList>();
    shared->swap(*list);
    _obj = shared;
  } else if (auto* dictionary = _obj.TryGet<rt::OrderedMap<std::string, Ref<KSJsonObject>>>()) {
    auto shared = rt::New<KSJsonDictionary>();
    static_cast<rt::OrderedMap<std::string, Ref<KSJsonObject>>&>(*shared) = std::move(*dictionary);
    _obj = shared;
  }
}

// The value is merely pointed to, so json must belong to document, whose shared pointer keeps it
// alive.
KSJsonObject::KSJsonObject(std::shared_ptr<const rt::JsonDocument> document, const rt::JsonValue& json,
                           Ref<KSJsonOptions> options)
    : _document(std::move(document)), _json(&json), _options(std::move(options)) {}

const Box& KSJsonObject::GetRaw() const {
  // Clearing _json marks the value as held, so a second call returns the same _obj, and with it
  // the same list, as the first.
  const rt::JsonValue* json = std::exchange(_json, nullptr);
  if (!json) return _obj;
  auto wrap = [&](const rt::JsonValue& value) {
    return value.GetKind() == rt::JsonKind::Missing ? Ref<KSJsonObject>()
                                                    : rt::New<KSJsonObject>(_document, value, _options);
  };
  if (json->IsArray()) {
    auto list = rt::New<KSJsonList>();
    list->reserve(json->GetSize());
    for (const rt::JsonValue& item : json->Items()) list->push_back(wrap(item));
    _obj = list;
  } else if (json->IsObject()) {
    auto dictionary = rt::New<KSJsonDictionary>();
    for (auto [key, value] : json->Members()) (*dictionary)[std::string(key)] = wrap(value);
    _obj = dictionary;
  } else {
    _obj = rt::ToBox(*json);
  }
  return _obj;
}

void KSJsonObject::SetOptions(const Ref<KSJsonOptions>& options) {
  _options = options;
  // An unread value has no children yet; GetRaw() hands them the new _options when it builds them.
  if (_json) return;
  KSJsonSource source(this);
  if (const KSJsonList* list = source.GetList()) {
    for (const Ref<KSJsonObject>& item : *list)
      if (!item.IsNull()) item->SetOptions(options);
  } else if (const KSJsonDictionary* dictionary = source.GetDictionary()) {
    for (const auto& [key, value] : *dictionary)
      if (!value.IsNull()) value->SetOptions(options);
  } else if (IsList()) {
    // A container of another type that the caller gave. Items that are a KSJsonObject get the
    // options; others are passed over with whatever they contain.
    const rt::ContainerOps& container = _obj.GetType()->GetContainer();
    for (size_t i = 0; i < container.size(_obj.GetData()); ++i) {
      Box item(container.element(), container.at(_obj.GetData(), i));
      if (auto wrapper = rt::Cast<KSJsonObject>(item.GetObject())) wrapper->SetOptions(options);
    }
  }
}

// _obj holds nothing while the value is unread, so its type is asked for only when the value is
// neither none nor unread.
bool KSJsonObject::IsList() const {
  KSJsonSource source(this);
  return source.IsList() || source.IsDictionary() ||
         (!source.IsNone() && !_json &&
          (_obj.GetType()->GetKind() == Kind::List || _obj.GetType()->GetKind() == Kind::Map));
}
bool KSJsonObject::IsDictionary() const {
  KSJsonSource source(this);
  return source.IsDictionary() || (!source.IsNone() && !_json && _obj.GetType()->GetKind() == Kind::Map);
}

bool KSJsonObject::AsBool() const { return KSJsonSource(this).ToBool(); }
int KSJsonObject::AsInt() const { return KSJsonSource(this).ToInteger<int32_t>(); }
float KSJsonObject::AsFloat() const { return KSJsonSource(this).ToFloat(); }
std::optional<std::string> KSJsonObject::AsString() const { return KSJsonSource(this).ToText(); }

// Null for a caller's container of another type, such as a vector of int, although IsList() is
// true for it.
Ref<KSJsonList> KSJsonObject::AsList() const { return rt::Cast<KSJsonList>(GetRaw().GetObject()); }
Ref<KSJsonDictionary> KSJsonObject::AsDictionary() const { return rt::Cast<KSJsonDictionary>(GetRaw().GetObject()); }
std::optional<std::vector<Ref<KSJsonObject>>> KSJsonObject::AsArray() const {
  Ref<KSJsonList> list = AsList();
  // Copies the references: changes to the array leave the list alone, but the items are shared.
  return list ? std::optional<std::vector<Ref<KSJsonObject>>>(*list) : std::nullopt;
}

Ref<KSJsonList> KSJsonObject::RequireList() const {
  Ref<KSJsonList> list = AsList();
  if (!list) throw rt::InvalidCastException("the JSON value is no array");
  return list;
}
Ref<KSJsonDictionary> KSJsonObject::RequireDictionary() const {
  Ref<KSJsonDictionary> dictionary = AsDictionary();
  if (!dictionary) throw rt::InvalidCastException("the JSON value is no object");
  return dictionary;
}

static Box ConvertItem(const Ref<KSJsonObject>& item, const Type& t) { return item.IsNull() ? Box() : item->To(t); }

std::vector<Box> KSJsonObject::AsArray(const Type& t) const {
  std::vector<Box> result;
  // The reference that RequireList() returns may be gone before the loop ends; _obj keeps the list
  // alive.
  for (const Ref<KSJsonObject>& item : *RequireList()) result.push_back(ConvertItem(item, t));
  return result;
}
std::optional<std::vector<Box>> KSJsonObject::AsList(const Type& t) const {
  return AsList() ? std::optional(AsArray(t)) : std::nullopt;
}
rt::OrderedMap<std::string, Box> KSJsonObject::AsDictionary(const Type& t) const {
  rt::OrderedMap<std::string, Box> result;
  for (const auto& [key, value] : *RequireDictionary()) result[key] = ConvertItem(value, t);
  return result;
}
// Untyped lists and maps take any item, so what a handler would make of their type makes no difference.
std::vector<Box> KSJsonObject::AsArrayBetter(const Type& t) const { return AsArray(t); }
rt::OrderedMap<std::string, Box> KSJsonObject::AsDictionaryBetter(const Type& t) const { return AsDictionary(t); }

Box KSJsonObject::Unwrap() const { return KSJsonSource(this).Unwrap(); }

Box KSJsonObject::To(const Type& t) const { return KSJsonConverter().Make(this, t); }

// A Fill() that fails may leave value half written, so To<T>() drops it and returns a fresh T.
bool KSJsonObject::TryFill(const Type& type, void* value) const {
  try {
    KSJsonConverter().Fill(this, type, value);
    return true;
  } catch (...) {
    rt::LogException(std::current_exception());
    return false;
  }
}

// Lists, dictionaries and other objects hash by address, so the same array parsed twice gives two
// hashes. Scalars hash by their text, and an empty value gives 0.
size_t KSJsonObject::GetHashCode() const {
  const Box& raw = GetRaw();
  if (raw.GetObject()) return std::hash<const void*>()(raw.GetObject());
  return raw.IsEmpty() ? 0 : std::hash<std::string>()(raw.ToString());
}

std::string KSJsonObject::ToString() const { return KSJson::Serialize(rt::Ref(const_cast<KSJsonObject*>(this))); }

RT_CLASS(KSJsonObject);
RT_CLASS(KSJsonList);
RT_CLASS(KSJsonDictionary);

}  // namespace Kestrum::Brio
