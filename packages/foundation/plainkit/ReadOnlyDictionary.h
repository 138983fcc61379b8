#pragma once
#include <concepts>

#include "engine/core/OrderedMap.h"
#include "foundation/plainkit/LiveRange.h"

namespace Plainkit {

// What can be read like a dictionary, whatever lies behind it.
template <class T, class TKey, class TValue>
concept IReadOnlyDictionary = requires(const T& dict, const TKey& key) {
  dict.GetKeys();
  dict.GetValues();
  { dict[key] } -> std::convertible_to<TValue>;
  { dict.GetCount() } -> std::convertible_to<size_t>;
  { dict.ContainsKey(key) } -> std::same_as<bool>;
  { dict.TryGetValue(key) } -> std::convertible_to<const TValue*>;
  dict.begin();
  dict.end();
};

// Shows a map of somebody else, who must keep it as long. A view made by default has no map and cannot be read.
//
//   for (auto& [id, entity] : entities) ...
template <class TKey, class TValue>
class ReadOnlyDictionary {
 public:
  using Dictionary = rt::OrderedMap<TKey, TValue>;
  ReadOnlyDictionary() = default;
  explicit ReadOnlyDictionary(const Dictionary& dict) : _dict(&dict) {}

  bool IsValid() const { return _dict; }
  auto GetKeys() const { return LiveRange<Dictionary, &Dictionary::value_type::first>(GetDictionary()); }
  auto GetValues() const { return LiveRange<Dictionary, &Dictionary::value_type::second>(GetDictionary()); }
  const TValue& operator[](const TKey& key) const {
    if (const TValue* value = TryGetValue(key)) return *value;
    throw rt::KeyNotFoundException("the key is not in the dictionary");
  }
  size_t GetCount() const { return GetDictionary().size(); }
  bool ContainsKey(const TKey& key) const { return TryGetValue(key); }
  // Returns the key's value, or null when the key is missing.
  const TValue* TryGetValue(const TKey& key) const {
    auto found = GetDictionary().find(key);
    return found == _dict->end() ? nullptr : &found->second;
  }
  TValue GetValueOrDefault(const TKey& key, TValue defaultValue) const {
    const TValue* value = TryGetValue(key);
    return value ? *value : std::move(defaultValue);
  }
  auto begin() const { return LiveRange<Dictionary>(GetDictionary()).begin(); }
  auto end() const { return LiveRange<Dictionary>(GetDictionary()).end(); }

 private:
  const Dictionary& GetDictionary() const {
    if (!_dict) throw rt::NullReferenceException();
    return *_dict;
  }
  const Dictionary* _dict = nullptr;
};

// A map that can be walked and nothing else.
template <class TKey, class TValue>
using DictionaryEnumerable = LiveRange<rt::OrderedMap<TKey, TValue>>;

}  // namespace Plainkit
