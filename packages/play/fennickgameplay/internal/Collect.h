#pragma once
#include <functional>
#include <vector>

namespace Kestrum::GamePlay {

// Returns what a function or a member gives for each item.
template <class Items, class Get>
auto Collect(const Items& items, Get get) {
  std::vector<std::decay_t<std::invoke_result_t<Get, const typename Items::value_type&>>> result;
  result.reserve(items.size());
  for (const auto& item : items) result.push_back(std::invoke(get, item));
  return result;
}

}  // namespace Kestrum::GamePlay
