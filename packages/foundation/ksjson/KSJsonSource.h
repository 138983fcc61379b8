#pragma once
#include "engine/core/text/Decimal.h"
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Brio {

// A value on its way to be converted or written: still in its document, or held by a wrapper or the caller.
class KSJsonSource {
 public:
  KSJsonSource() = default;  // not even none
  KSJsonSource(const KSJsonObject* wrapper);

  const KSJsonOptions* GetOptions() const { return _options ? _options->Get() : nullptr; }
  const rt::JsonValue* GetJson() const { return _json; }
  const rt::Box* GetHeld() const { return _held; }

  bool IsPresent() const { return _json || _held; }
  bool IsNone() const { return _json ? _json->IsNull() : !_held || _held->IsEmpty(); }
  // What the reader makes of arrays and objects, as opposed to a caller's own containers.
  const KSJsonList* GetList() const;
  const KSJsonDictionary* GetDictionary() const;
  bool IsList() const { return _json ? _json->IsArray() : GetList() != nullptr; }
  bool IsDictionary() const { return _json ? _json->IsObject() : GetDictionary() != nullptr; }
  size_t GetSize() const;

  template <class F>
  void ForEachItem(F&& use) const {
    if (_json) {
      size_t index = 0;
      for (const rt::JsonValue& item : _json->Items()) use(KSJsonSource(*this, item, nullptr, index++));
    } else {
      for (const rt::Ref<KSJsonObject>& item : *GetList()) use(KSJsonSource(item.Get()));
    }
  }
  template <class F>
  void ForEachMember(F&& use) const {
    if (_json) {
      for (auto [key, value] : _json->Members()) use(key, KSJsonSource(*this, value, key.data(), key.size()));
    } else {
      for (const auto& [key, value] : *GetDictionary()) use(std::string_view(key), KSJsonSource(value.Get()));
    }
  }

  // The held value as a box of its own. Containers are the shared ones of their wrapper.
  rt::Box ToHeld() const;
  // As plain values all the way down.
  rt::Box Unwrap() const;

  // General conversion. Each raises an error for what does not convert.
  bool ToBool() const;
  template <class T>
  T ToInteger() const;
  double ToReal() const;
  float ToFloat() const;
  rt::Decimal ToDecimal() const;
  char16_t ToCharacter() const;
  std::optional<std::string> ToText() const;

 private:
  KSJsonSource(const KSJsonSource& parent, const rt::JsonValue& json, const char* key, size_t place)
      : _json(&json), _options(parent._options), _parent(&parent), _key(key), _place(place) {}
  // The wrapper that stands for this value. Asking for it makes those on the way to it.
  const KSJsonObject& GetWrapper() const;
  struct Scalar;
  Scalar ToScalar() const;

  const rt::JsonValue* _json = nullptr;
  const rt::Box* _held = nullptr;
  const rt::Ref<KSJsonOptions>* _options = nullptr;
  // A value of a document comes from a wrapper, or lies in a parent, which outlives it. There `_place` is its index, or
  // the length of its key.
  const KSJsonObject* _wrapper = nullptr;
  const KSJsonSource* _parent = nullptr;
  const char* _key = nullptr;
  size_t _place = 0;
};

}  // namespace Kestrum::Brio
