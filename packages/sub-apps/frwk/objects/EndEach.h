#pragma once
#include <vector>

#include "engine/core/Object.h"

namespace Ferrowick {

// Calls `end` for each item in order, although the calls may add to the list and remove from it. After a removal the
// walk begins again, so a second call for an item has to do nothing.
template <class T, class F>
void EndEach(const std::vector<rt::Ref<T>>& list, F end) {
  for (size_t i = 0; i < list.size();) {
    const rt::Ref<T> item = list[i];
    end(*item);
    i = i < list.size() && list[i] == item ? i + 1 : 0;
  }
}

}  // namespace Ferrowick
