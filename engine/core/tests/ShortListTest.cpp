#include "engine/core/ShortList.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace rt {
namespace {

// The same changes as to a vector, within its own room and beyond.
TEST(ShortList, HoldsWhatAVectorWouldHold) {
  std::mt19937 random(GTEST_FLAG_GET(random_seed));
  for (int round = 0; round < 50; ++round) {
    ShortList<std::shared_ptr<int>, 3> list;
    std::vector<std::shared_ptr<int>> expected;
    for (int step = 0; step < 40; ++step) {
      const size_t at = expected.empty() ? 0 : random() % expected.size();
      if (const int action = int(random() % 12); action < 7 || expected.empty()) {
        expected.push_back(std::make_shared<int>(step));
        list.Add(expected.back());
      } else if (action < 10) {
        list.Remove(list[at]);
        expected.erase(expected.begin() + ptrdiff_t(at));
      } else {
        list.Shorten(at);
        expected.resize(at);
      }
      ASSERT_EQ(std::vector(list.begin(), list.end()), expected);
      for (const auto& item : expected) ASSERT_EQ(item.use_count(), 2);
    }
  }
}

// What leaves may look through the list while it dies.
TEST(ShortList, IsWholeWhenItsItemsDie) {
  ShortList<std::shared_ptr<int>, 3> list;
  std::vector<size_t> seen;
  for (int i = 0; i < 5; ++i) {
    list.Add({new int(i), [&](int* gone) {
                for (const auto& item : list) EXPECT_TRUE(item && *item != *gone);
                seen.push_back(list.GetSize());
                delete gone;
              }});
  }
  list.Remove(list[1]);
  list.Shorten(2);
  EXPECT_EQ(seen, (std::vector<size_t>{4, 2, 2}));
  list.Clear();
}

}  // namespace
}  // namespace rt
