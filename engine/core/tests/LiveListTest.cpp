#include "engine/core/LiveList.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <random>

namespace rt {
namespace {

// Visitors do whatever can be done to the list. A plain row of the same numbers tells whose turn it is.
TEST(LiveList, GivesEachItsTurnWhateverTheVisitorsDo) {
  enum State { There, Leaving, Gone };
  std::mt19937 random(GTEST_FLAG_GET(random_seed));
  LiveList<size_t> list;
  std::vector<State> states;  // by the items' values
  int depth = 0, budget = 0;
  auto leave = [&](auto matches, State state) {
    for (size_t i = 0; i < states.size(); ++i) {
      if (matches(i)) states[i] = std::max(states[i], depth > 0 ? state : Gone);
    }
  };
  std::function<void()> disturb;
  auto walk = [&] {
    ++depth;
    size_t next = 0;
    auto findNext = [&, turns = states.size()] {
      while (next < turns && states[next] == Gone) ++next;
      return next < turns ? next : SIZE_MAX;
    };
    list.ForEach([&](size_t item) {
      EXPECT_EQ(item, findNext());
      ++next;
      disturb();
      const bool stays = random() % 4 > 0;
      if (!stays) leave([&](size_t i) { return i == item; }, Gone);
      return stays;
    });
    EXPECT_EQ(findNext(), SIZE_MAX);
    if (--depth == 0) std::ranges::replace(states, Leaving, Gone);
  };
  disturb = [&] {
    if (--budget < 0) return;
    const size_t rest = random() % 3;
    auto matches = [&](size_t i) { return i % 3 == rest; };
    switch (random() % 8) {
      case 0:
        return walk();
      case 1:
        list.Remove(matches);
        return leave(matches, Gone);
      case 2:
        list.RemoveAfterWalk(matches);
        return leave(matches, Leaving);
      default:
        list.Add(states.size());
        states.push_back(There);
    }
  };
  for (int round = 0; round < 2000; ++round) {
    budget = 20;
    disturb();
    walk();
    ASSERT_FALSE(testing::Test::HasFailure()) << "round " << round;
    ASSERT_EQ(list.IsEmpty(), std::ranges::count(states, There) == 0);
  }
}

TEST(LiveList, HasSeveralRoundsAndLetsItemsDieLast) {
  LiveList<std::shared_ptr<int>> list;
  std::string seen;
  // Each but the last comes back to the list when it dies.
  std::function<std::shared_ptr<int>(int)> make = [&](int number) {
    return std::shared_ptr<int>(new int(number), [&](int* item) {
      EXPECT_FALSE(list.IsWalked());
      seen += '~' + std::to_string(*item) + ' ';
      if (*item < 5) list.Add(make(*item + 4));
      list.Remove([](const auto& each) { return *each == 6; });
      delete item;
    });
  };
  auto visit = [&](const std::shared_ptr<int>& item) {
    seen += std::to_string(*item) + ' ';
    if (*item < 3) list.Add(make(*item + 1));
    return false;
  };
  list.Add(make(1));
  list.ForEach(visit, 2);
  EXPECT_EQ(std::exchange(seen, ""), "1 2 ~1 ~2 ~6 ");
  EXPECT_THROW(list.ForEach([](auto&) -> bool { throw 1; }), int);
  EXPECT_FALSE(list.IsWalked());
  list.ForEach(visit);
  EXPECT_EQ(seen, "3 5 ~3 ~5 ");
  list.Clear();
}

}  // namespace
}  // namespace rt
