#pragma once
#include <utility>
#include <vector>

namespace Ferrowick {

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

}  // namespace Ferrowick
