/*
 * Checks small SimFS helpers against worked cases: interval lists, sorted lists, a bit allocator,
 * entry lengths, pools and buffers. The interval test runs each table row on a fresh list and
 * compares the intervals and the callbacks as one text. The bitmap and pool tests instead keep one
 * object through a chain of calls, so an expectation there rests on the state that the lines
 * before it left; moving or dropping a call shifts the numbers that follow.
 */
#include "saving/simfs/internal/Bitmap.h"
#include "saving/simfs/internal/Pooling.h"
#include "saving/simfs/internal/SimUtil.h"
#include "saving/simfs/tests/Support.h"

namespace SimFS {
namespace {

TEST(SimFSTools, RangesMergeAndSplit) {
  // After the list as it ends up: "-" for each interval that went, "+" for each that came.
  const struct {
    std::vector<SimpleRange> before;
    char operation;
    SimpleRange range;
    // The returned code as a number. In these rows AddRange gives 0 for a separate interval, 1 for
    // a merge with a neighbour or the boundary, and 2 for an overlap, which changes nothing.
    // RemoveRange gives 0 where nothing matches, 1 for a whole interval, 2 for a trimmed one and 3
    // for a split.
    int result;
    std::string_view after;
    // An interval that touches the boundary is absorbed by it: with 10 to 15 listed and the
    // boundary at 20, adding 15 to 20 removes the listed interval and pulls the boundary down to
    // 10.
    int boundary = 100, boundaryAfter = 100;
  } cases[] = {
      {{}, '+', {10, 5}, 0, "(10,5)+10,5"},
      {{{10, 5}}, '+', {15, 5}, 1, "(10,10)-10,5+10,10"},
      {{{10, 10}}, '+', {5, 5}, 1, "(5,15)-10,10+5,15"},
      {{{10, 10}, {25, 5}}, '+', {20, 5}, 1, "(10,20)-10,10-25,5+10,20"},
      {{{10, 10}}, '+', {12, 2}, 2, "(10,10)"},
      {{{10, 10}}, '+', {10, 3}, 2, "(10,10)"},
      {{{10, 10}}, '+', {8, 5}, 2, "(10,10)"},
      {{{10, 5}}, '+', {15, 5}, 1, "-10,5", 20, 10},
      {{}, '+', {18, 2}, 1, "", 20, 18},
      {{{10, 10}}, '-', {10, 10}, 1, "-10,10"},
      {{{10, 10}}, '-', {10, 3}, 2, "(13,7)-10,10+13,7"},
      {{{10, 10}}, '-', {12, 3}, 3, "(10,2)(15,5)-10,10+10,2+15,5"},
      {{{10, 10}}, '-', {12, 8}, 2, "(10,2)-10,10+10,2"},
      {{{10, 10}}, '-', {5, 2}, 0, "(10,10)"},
  };
  // A copy, because AddRange moves the boundary it is given and the table is const.
  for (auto test : cases) {
    RangeList list;
    std::string calls, text;
    for (SimpleRange range : test.before) list.AddRange(range);
    // Set after the list is filled, so that the setup's own calls stay out of the text.
    list.SetCallbacks([&](int s, int n) { calls += fmt::format("-{},{}", s, n); },
                      [&](int s, int n) { calls += fmt::format("+{},{}", s, n); });
    EXPECT_EQ(test.operation == '+' ? int(list.AddRange(test.range, test.boundary)) : int(list.RemoveRange(test.range)),
              test.result);
    for (SimpleRange range : list) text += fmt::format("({},{})", range.start, range.length);
    EXPECT_EQ(text + calls, test.after);
    EXPECT_EQ(test.boundary, test.boundaryAfter);
  }
  RangeList list;
  int boundary = 20;
  EXPECT_MESSAGE(list.AddRange({18, 5}, boundary), "the range: 18~23 is outside the boundary");
  list.AddRange({10, 10});
  list.AddRange({25, 5});
  EXPECT_MESSAGE(list.RemoveRange({10, 15}), "cross range remove is not supported");
  EXPECT_EQ(list.IndexOf(SimpleRange{10, 4}), -1);
  // No interval starts at 12, so the result is the complement of the index where one would go: 1,
  // between 10 and 25.
  EXPECT_EQ(list.IndexOf(12), ~1);
}

TEST(SimFSTools, SortedListsTellSameOrderFromEqual) {
  using ByTens = decltype([](int x, int y) { return x / 10 - y / 10; });
  using enum SortedListPolicy;
  // 11, 12 and 13 have the same order, as 11 / 10 - 13 / 10 is 0, so the policy alone decides
  // whether a new one goes behind or before the others.
  for (auto [policy, expected] : {std::pair{OnLast, "5 11 12 13 25 "}, {OnFirst, "5 13 12 11 25 "}}) {
    SortedList<int, ByTens> list;
    list.InsertPolicyOnSameOrder = policy;
    for (int x : {25, 11, 5, 12, 13}) list.Add(x);
    std::string text;
    for (int x : list) text += fmt::format("{} ", x);
    EXPECT_EQ(text, expected);
    // 14 is not in the list but has the order of the items at 1 to 3, and the policy picks the end
    // of that run. Contains goes by order too, while Remove wants an equal item.
    EXPECT_EQ(list.IndexOf(14, false, OnFirst), 1);
    EXPECT_EQ(list.IndexOf(14, false, OnLast), 3);
    EXPECT_TRUE(list.Contains(14));
    EXPECT_FALSE(list.Remove(14));
    EXPECT_TRUE(list.Remove(11) && list.Remove(13));
    EXPECT_THROW(for (int x : list) list.Add(x), rt::InvalidOperationException);
  }
}

TEST(SimFSTools, BitmapsTakeTheBestFitAndSpareTheLastBit) {
  Pooling pooling({});
  // Four bytes make 32 bits, but bit 31 is held back: 31 bits fit, and one more does not.
  Bitmap bitmap(4, pooling.IntListPool);
  EXPECT_EQ(bitmap.Allocate(31), 0);
  EXPECT_EQ(bitmap.Allocate(1), -1);
  bitmap.Free(1, 3);
  bitmap.Free(6, 4);
  bitmap.Free(10, 4);
  // The holes are 1 to 3 and, merged from two frees, 6 to 13. Five bits fit just the second and
  // leave 11 to 13; the next call then finds two holes of three and takes the later.
  EXPECT_EQ(bitmap.Allocate(5), 6);
  EXPECT_EQ(bitmap.Allocate(3), 11);
  EXPECT_MESSAGE(bitmap.Free(2, 1), "[WrongBit]the bit at: 2 is already been set to 0");
  bitmap.Free(25, 6);
  // Bits 25 to 31 are the free tail by now. Freeing there is an argument out of range, unlike
  // freeing in a hole, which reports the wrong bit.
  EXPECT_THROW(bitmap.Free(25, 1), rt::ArgumentOutOfRangeException);
  bitmap.Free(14, 9);
  // Bits 14 to 22 are free. Asked for ten, the call takes eight, 14 to 21, and bit 22 stays a hole
  // in the pictures below.
  EXPECT_EQ(bitmap.ExpandAllocationAtBest(14, 10), 8);
  EXPECT_EQ(bitmap.ToString(), "*---************\n******-**-------");
  EXPECT_EQ(bitmap.FragmentsToString(), "*+++************\n******+**+++++++\n\nfnfi: 25");
  EXPECT_EQ(Bitmap(bitmap.GetBytes(), pooling.IntListPool).FragmentsToString(), bitmap.FragmentsToString());
  // 3 + 1 + 7, with the held-back bit 31 included.
  EXPECT_EQ(bitmap.GetFreeBits(), 11);
}

TEST(SimFSTools, SlotLengths) {
  // Up to 100 these are the next power of two plus 7: 5 gives 8 + 7 and 100 gives 128 + 7. 224
  // gives 224 + 7, and 225 already gets 255.
  for (auto [name, slot] : {std::pair{1, 8},
                            {2, 9},
                            {3, 11},
                            {5, 15},
                            {16, 23},
                            {17, 39},
                            {33, 71},
                            {64, 71},
                            {100, 135},
                            {224, 231},
                            {225, 255},
                            {255, 255}})
    EXPECT_EQ(DirectoryEntryData::GetEntryLength(name), slot);
  EXPECT_THROW(DirectoryEntryData::GetEntryLength(256), rt::ArgumentOutOfRangeException);
}

TEST(SimFSTools, PoolsAndBuffers) {
  std::vector<int> disposed;
  CrudeObjectPool<int> pool([] { return 0; }, {}, {}, [&](int& item) { disposed.push_back(item); }, 3);
  // The pool is empty and its factory makes 0, which counts as null here.
  EXPECT_THROW(pool.Get(), rt::ArgumentNullException);
  // With room for three, 4 is disposed at once. The smaller capacity then drops 3, Get hands out
  // 2, and Clear disposes the 1 that is left.
  for (int item : {1, 2, 3, 4}) pool.Return(item);
  pool.SetMaxCapacity(2);
  EXPECT_EQ(pool.Get(), 2);
  pool.Clear();
  EXPECT_EQ(disposed, (std::vector{4, 3, 1}));

  Pooling pooling({});
  pooling.UpdateBlockSize(256);
  // A request above the limit is cut down to it, not refused.
  EXPECT_EQ(pooling.RentBuffer(100'000).GetLength(), 2048);
  pooling.SetMaxBufferSize(500);
  EXPECT_EQ(pooling.GetMaxBufferSize(), 1024);
  BufferHolder<uint8_t> holder = pooling.RentBuffer(100, true);
  EXPECT_EQ(holder.GetLength(), 100);
  EXPECT_THROW(holder.Slice(std::ssize(holder.GetRaw()), 0), rt::ArgumentOutOfRangeException);
  EXPECT_EQ(holder.Slice(5, 10).GetLength(), 10);
  // Just slicing came after the rent, yet the holder counts as disposed by now.
  EXPECT_THROW(holder.Dispose(), rt::ObjectDisposedException);

  std::array<std::string_view, 3> parts;
  // The empty part between two separators counts, but the separator at the end adds no fourth.
  EXPECT_EQ(SimFSExtensions::Split("a//b/", "/", parts), 3);
  EXPECT_EQ(parts, (std::array<std::string_view, 3>{"a", "", "b"}));
}

}  // namespace
}  // namespace SimFS
