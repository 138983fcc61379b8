#pragma once
#include <utility>
#include <vector>

namespace rt {

// Takes what matches out of a list and gives it back. What ends when that goes finds the list whole.
template <class T, class F>
std::vector<T> TakeOut(std::vector<T>& list, F matches) {
  std::vector<T> out;
  auto kept = list.begin();
  for (T& item : list) {
    if (matches(std::as_const(item))) {
      out.push_back(std::move(item));
    } else {
      if (&*kept != &item) *kept = std::move(item);
      ++kept;
    }
  }
  list.erase(kept, list.end());
  return out;
}

// The same for one entry of a map. It gives an empty value when there is none.
template <class Map, class Key>
auto TakeOutKey(Map& map, const Key& key) {
  typename Map::value_type::second_type out{};
  if (auto found = map.find(key); found != map.end()) {
    out = std::move(found->second);
    map.erase(found);
  }
  return out;
}

}  // namespace rt
