/*
 * Checks the read-only views over arrays, lists and ordered maps. The views refer to a collection
 * that lives elsewhere, so the tests change it behind their back and look at what they show, what
 * they throw without one, and how they react to a change in mid-loop.
 */
#include "foundation/plainkit/ReadOnlyArray.h"
#include "foundation/plainkit/ReadOnlyDictionary.h"
#include "foundation/plainkit/ReadOnlyList.h"
#include "tests/support/Allocations.h"

namespace plainkit_test {
using namespace Plainkit;

static_assert(IReadOnlyDictionary<ReadOnlyDictionary<std::string, int>, std::string, int>);

TEST(Views, ShowTheLivingCollectionWithoutAllocating) {
  std::vector<int> list = {1, 2, 3};
  rt::OrderedMap<std::string, int> map = {{"b", 10}, {"a", 20}};
  ReadOnlyArray<int> array(list);
  ReadOnlyList<int> view(list);
  ReadOnlyDictionary<std::string, int> dict(map);
  // Written after the views were made: a view that had copied its elements would still sum the old
  // 1 and 10.
  list[0] = 4;
  map["b"] = 30;

  // Taken after the collections are filled, as those allocate themselves.
  int64_t before = test_support::CountAllocations();
  int sum = 0;
  for (int x : array) sum += x;
  for (int x : view) sum += x;
  for (auto& [key, value] : dict) sum += value;
  for (auto& [key, value] : DictionaryEnumerable<std::string, int>(map)) sum += value;
  for (int value : dict.GetValues()) sum += value;
  for (const std::string& key : dict.GetKeys()) sum += key[0] == 'a';
  EXPECT_EQ(test_support::CountAllocations(), before);
  // The list gives 4 + 2 + 3 = 9 in two loops, the map 30 + 20 = 50 in three, and one key begins
  // with 'a': 169.
  EXPECT_EQ(sum, 9 + 9 + 3 * 50 + 1);

  EXPECT_EQ(array[1] + view[2], 5);
  EXPECT_EQ(dict["a"], 20);
  EXPECT_EQ(dict.GetValueOrDefault("a", 5), 20);
  EXPECT_EQ(dict.GetValueOrDefault("c", 5), 5);
  EXPECT_FALSE(dict.ContainsKey("c"));
  EXPECT_THROW(dict["c"], rt::KeyNotFoundException);
  EXPECT_THROW(array[3], rt::IndexOutOfRangeException);
  // The same bad index has a different exception type in a list view than in an array view.
  EXPECT_THROW(view[3], rt::ArgumentOutOfRangeException);
}

TEST(Views, WithoutACollectionSaySo) {
  EXPECT_FALSE(ReadOnlyArray<int>().IsValid());
  // An empty span still counts as a collection; only the default view has none.
  EXPECT_TRUE(ReadOnlyArray<int>(std::span<const int>()).IsValid());
  // Looping over the default array view is allowed and yields nothing, although its GetCount
  // throws.
  for (int x : ReadOnlyArray<int>()) ADD_FAILURE() << x;
  EXPECT_THROW(ReadOnlyArray<int>().GetCount(), rt::NullReferenceException);
  EXPECT_THROW(ReadOnlyList<int>().GetCount(), rt::NullReferenceException);
  // The extra parentheses keep the comma of the template arguments from splitting the macro's
  // argument.
  EXPECT_THROW((ReadOnlyDictionary<int, int>()[1]), rt::NullReferenceException);
  EXPECT_THROW((ReadOnlyDictionary<int, int>().begin()), rt::NullReferenceException);
}

TEST(Views, NoticeChangesDuringAWalk) {
  std::vector<int> list = {1, 2};
  rt::OrderedMap<int, int> map = {{1, 1}, {2, 2}};
  EXPECT_THROW(for (int x : ReadOnlyList<int>(list)) list.push_back(x), rt::InvalidOperationException);
  // A lambda for the same reason: the comma in the loop's type would split the macro's argument.
  auto removeAll = [&] {
    // The int is a copy, so erase does not work with a reference into the entry it removes.
    for (auto& entry : ReadOnlyDictionary<int, int>(map)) map.erase(int(entry.first));
  };
  EXPECT_THROW(removeAll(), rt::InvalidOperationException);
}

}  // namespace plainkit_test
