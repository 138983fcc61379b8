#pragma once
#include <algorithm>
#include <type_traits>

namespace rt {

// How many threads help the calling one in parallel loops.
int GetHelperCount();

namespace detail {
using ParallelBody = void (*)(void* body, int begin, int end, int worker);
void RunParallel(int count, int batchSize, ParallelBody call, void* body);
}  // namespace detail

// Calls the body for each index from 0 to count - 1, in batches of neighbours that threads take one after another, and
// returns when all are done. The second argument, where the body takes one, tells the threads apart that work on this
// loop: 0 for the calling one, always below 128. When a body fails, the rest of its batch is left out; the others are
// still done, then the loop throws the first error. A body may run loops itself.
//
//   ParallelFor(bones.size(), 16, [&](int i) { bones[i] = Solve(i); });
template <class F>
void ParallelFor(int count, int batchSize, F&& body) {
  auto run = [](void* body, int begin, int end, int worker) {
    auto& function = *static_cast<std::remove_reference_t<F>*>(body);
    for (int i = begin; i < end; ++i) {
      if constexpr (std::is_invocable_v<F&, int, int>)
        function(i, worker);
      else
        function(i);
    }
  };
  detail::RunParallel(count, std::max(batchSize, 1), run, const_cast<void*>(static_cast<const void*>(&body)));
}

}  // namespace rt
