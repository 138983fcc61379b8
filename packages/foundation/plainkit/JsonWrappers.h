#pragma once
#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/OrderedMap.h"

namespace Plainkit {

// Gives what a wrapper holds to code that does not know its types.
class IRawWrapper : public rt::Interface {
 public:
  RT_INTERFACE(IRawWrapper)
  virtual rt::Box GetRaw() const = 0;
  // Takes a list of exactly the wrapper's type, or none; anything else throws InvalidCastException.
  virtual void SetRaw(const rt::Box& value) = 0;
};

// A list as a JSON object with the one member "values".
template <class T>
class ArrayWrapper : public rt::Object, public IRawWrapper {
 public:
  std::vector<T> values;

  static rt::Ref<ArrayWrapper> FromArray(std::vector<T> values) {
    auto wrapper = rt::New<ArrayWrapper>();
    wrapper->values = std::move(values);
    return wrapper;
  }
  // Copies the items of whatever can be walked, such as a ReadOnlyList.
  template <class List>
  static rt::Ref<ArrayWrapper> FromList(const List& list) {
    auto wrapper = rt::New<ArrayWrapper>();
    for (const auto& item : list) wrapper->values.push_back(item);
    return wrapper;
  }
  const std::vector<T>& ToList() const { return values; }

  rt::Box GetRaw() const override { return values; }
  void SetRaw(const rt::Box& value) override {
    values = value.IsEmpty() ? std::vector<T>() : value.Get<std::vector<T>>();
  }
  RT_TEMPLATE_OBJECT(ArrayWrapper, RT_BASES(IRawWrapper), RT_FIELD(values))
};

// A dictionary with keys of any type as a JSON object with the one member "entries", a list of {"key", "value"}.
template <class TKey, class TValue>
class DictWrapper : public rt::Object, public IRawWrapper {
 public:
  struct Entry {
    TKey key{};
    TValue value{};
    RT_TEMPLATE_RECORD(Entry, RT_FIELD(key), RT_FIELD(value))
  };
  std::vector<Entry> entries;

  static rt::Ref<DictWrapper> FromDictionary(const rt::OrderedMap<TKey, TValue>& dictionary) {
    auto wrapper = rt::New<DictWrapper>();
    for (auto& [key, value] : dictionary) wrapper->entries.push_back({key, value});
    return wrapper;
  }
  // ArgumentException for a key that is there twice.
  rt::OrderedMap<TKey, TValue> ToDictionary() const {
    rt::OrderedMap<TKey, TValue> dictionary;
    for (const Entry& entry : entries) {
      if (!dictionary.insert(entry.key, entry.value)) throw rt::ArgumentException("a key is there twice", "key");
    }
    return dictionary;
  }

  rt::Box GetRaw() const override { return entries; }
  void SetRaw(const rt::Box& value) override {
    entries = value.IsEmpty() ? std::vector<Entry>() : value.Get<std::vector<Entry>>();
  }
  RT_TEMPLATE_OBJECT(DictWrapper, RT_BASES(IRawWrapper), RT_FIELD(entries))
};

}  // namespace Plainkit
