#include "engine/core/Exception.h"
#include "engine/tasks/ParallelFor.h"
#include "engine/tasks/Pools.h"
#include "tests/support/Allocations.h"

namespace tasks_test {
using namespace rt;

TEST(ParallelFor, VisitsEveryIndexOnceInWholeBatches) {
  for (auto [count, batch] : {std::pair(0, 4), {1, 4}, {4, 4}, {1003, 10}, {5000, 1}, {7, -1}}) {
    std::vector<int> workerOf(count, -1);
    ParallelFor(count, batch, [&](int i, int worker) { workerOf[i] = workerOf[i] == -1 ? worker : -2; });
    batch = std::max(batch, 1);
    for (int i = 0; i < count; ++i) {
      ASSERT_TRUE(workerOf[i] >= 0 && workerOf[i] < 128) << i;
      ASSERT_EQ(workerOf[i], workerOf[i / batch * batch]) << i;
    }
  }
}

TEST(ParallelFor, HasSeveralThreadsAndLetsThemRunLoopsThemselves) {
  std::atomic<int> inside{0}, sum{0};
  ParallelFor(2, 1, [&](int) {
    ++inside;
    while (inside < 2) std::this_thread::yield();
    ParallelFor(100, 7, [&](int i) { sum += i; });
  });
  EXPECT_EQ(sum, 2 * 4950);
}

TEST(ParallelFor, ThrowsTheFirstErrorAtTheEnd) {
  std::atomic<int> done{0};
  auto body = [&](int i) {
    ++done;
    if (i == 40) throw IOException("x");
  };
  EXPECT_THROW(ParallelFor(100, 1, body), IOException);
  EXPECT_EQ(done, 100);
  EXPECT_THROW(ParallelFor(41, 100, body), IOException);
}

TEST(Pools, GiveWhatWasReturned) {
  auto use = [](int value) {
    PooledList<int> list;
    EXPECT_TRUE(list->empty());
    list->assign(100, value);
    std::vector<int> array = ArrayPool<int>::Rent(20);
    const int left = std::exchange(array.at(19), value);
    ArrayPool<int>::Return(std::move(array));
    return left;
  };
  use(7);
  int64_t before = test_support::CountAllocations();
  EXPECT_EQ(use(8), 7);
  EXPECT_EQ(test_support::CountAllocations(), before);
}

}  // namespace tasks_test
