#pragma once
#include <memory>
#include <optional>

#include "engine/core/Box.h"
#include "engine/core/OrderedMap.h"
#include "engine/text/JsonValue.h"
#include "foundation/ksjson/KSJsonOptions.h"

namespace Kestrum::Brio {

class KSJsonObject;

// What a parsed array and a parsed object hold. Whoever asks the same value gets the same list. A member that the text
// broke off is a null reference, one that says null an object that holds none.
class KSJsonList : public rt::Object, public std::vector<rt::Ref<KSJsonObject>> {
  RT_OBJECT(KSJsonList)
  using vector::vector;
};
class KSJsonDictionary : public rt::Object, public rt::OrderedMap<std::string, rt::Ref<KSJsonObject>> {
  RT_OBJECT(KSJsonDictionary)
};

// A JSON value of any shape: parsed, or given by the caller. Parsed values are looked at only when somebody asks.
//
//   auto reply = KSJson::Deserialize(text);
//   if (auto members = reply->AsDictionary()) code = members->at("code")->AsInt();
//   auto info = reply->To<PlayerInfo>();
class KSJsonObject : public rt::Object {
  RT_OBJECT(KSJsonObject)
  // Another KSJsonObject is unwrapped first.
  explicit KSJsonObject(rt::Box obj = {}, rt::Ref<KSJsonOptions> options = nullptr);
  KSJsonObject(std::shared_ptr<const rt::JsonDocument> document, const rt::JsonValue& json,
               rt::Ref<KSJsonOptions> options);

  // For this value and all below it.
  void SetOptions(const rt::Ref<KSJsonOptions>& options);
  const rt::Ref<KSJsonOptions>& GetOptions() const { return _options; }

  // int64_t, double, bool, std::string, a KSJsonList, a KSJsonDictionary, none, or what the caller gave.
  const rt::Box& GetRaw() const;
  bool IsList() const;  // true for dictionaries as well
  bool IsDictionary() const;

  // Other kinds of values are converted; what cannot be raises a FormatException, OverflowException or
  // InvalidCastException.
  bool AsBool() const;
  int AsInt() const;
  float AsFloat() const;
  std::optional<std::string> AsString() const;

  // These return the value as a list, an array or a dictionary, or none when the value has another shape.
  rt::Ref<KSJsonList> AsList() const;
  std::optional<std::vector<rt::Ref<KSJsonObject>>> AsArray() const;
  rt::Ref<KSJsonDictionary> AsDictionary() const;

  // The typed forms convert item by item. An item that does not convert is logged and becomes the type's default; the
  // forms that take a description raise its error. Where the value must have the shape, another one raises an
  // InvalidCastException.
  std::optional<std::vector<rt::Box>> AsList(const rt::Type& t) const;
  std::vector<rt::Box> AsArray(const rt::Type& t) const;
  std::vector<rt::Box> AsArrayBetter(const rt::Type& t) const;
  rt::OrderedMap<std::string, rt::Box> AsDictionary(const rt::Type& t) const;
  rt::OrderedMap<std::string, rt::Box> AsDictionaryBetter(const rt::Type& t) const;
  template <class T>
  std::optional<std::vector<T>> AsList() const {
    return AsList() ? std::optional(AsArray<T>()) : std::nullopt;
  }
  template <class T>
  std::vector<T> AsArray() const {
    std::vector<T> result;
    for (const rt::Ref<KSJsonObject>& item : *RequireList()) result.push_back(ConvertTo<T>(item));
    return result;
  }
  template <class T>
  rt::OrderedMap<std::string, T> AsDictionary() const {
    rt::OrderedMap<std::string, T> result;
    for (const auto& [key, value] : *RequireDictionary()) result[key] = ConvertTo<T>(value);
    return result;
  }

  // A copy in plain values: OrderedMap<std::string, Box>, std::vector<Box> and scalars.
  rt::Box Unwrap() const;

  // Fills records by their public fields and properties. The first form raises what goes wrong, the second logs it and
  // gives T's default.
  rt::Box To(const rt::Type& t) const;
  template <class T>
  T To() const {
    T result{};
    return TryFill(rt::TypeOf<T>(), &result) ? std::move(result) : T{};
  }

  size_t GetHashCode() const;
  // Compact JSON.
  std::string ToString() const override;

 private:
  friend class KSJsonSource;
  template <class T>
  static T ConvertTo(const rt::Ref<KSJsonObject>& value) {
    return value.IsNull() ? T{} : value->To<T>();
  }
  bool TryFill(const rt::Type& type, void* value) const;
  rt::Ref<KSJsonList> RequireList() const;
  rt::Ref<KSJsonDictionary> RequireDictionary() const;

  // Until it is asked for, a parsed value stays in its document.
  std::shared_ptr<const rt::JsonDocument> _document;
  mutable const rt::JsonValue* _json = nullptr;
  mutable rt::Box _obj;
  rt::Ref<KSJsonOptions> _options;
};

}  // namespace Kestrum::Brio
