#pragma once
#include <type_traits>
#include <utility>

namespace Ferrowick {

// For maps of any kind.
class DictionaryExtensions {
  template <class Map>
  using Key = std::remove_cvref_t<decltype(std::declval<Map&>().begin()->first)>;
  template <class Map>
  using Value = std::remove_cvref_t<decltype(std::declval<Map&>().begin()->second)>;

 public:
  // A missing key is added with the default value.
  template <class Map>
  static Value<Map> Get(Map& map, const Key<Map>& key, const Value<Map>& defaultValue = {}) {
    if (!map.contains(key)) map[key] = defaultValue;
    return map[key];
  }
  template <class Map>
  static void Set(Map& map, const Key<Map>& key, const Value<Map>& value) {
    map[key] = value;
  }
};

}  // namespace Ferrowick
