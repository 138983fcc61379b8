/*
 * Tests the parts that turn objects and keys into save paths, and the pool for reusable objects,
 * mostly at their limits. Paths are built by pushing segments, and errors are compared as texts
 * through FailureOf. The key test goes through every short string of awkward characters instead of
 * a few chosen ones.
 */
#include "saving/keelmoor/tests/Room.h"

namespace Keelmoor::Test {
namespace {

constexpr auto kProperty = PathBuilder::Type::Property, kItem = PathBuilder::Type::Collection;

TEST(SavePaths, PushPopAndCopy) {
  PathBuilder path, larger(2048), smaller(512);
  // The kind of the new segment picks the separator before it, '/' for an item and '.' for a
  // property; the first segment gets none.
  path.Push("a", kItem).Push("bb", kItem).Push("c", kProperty).CopyTo(larger);
  EXPECT_EQ(larger.AsSpan(), "a/bb.c");
  EXPECT_TRUE(path == larger && path.GetHashCode() == larger.GetHashCode());
  // Negative indexes count from the end: of a, bb and c, -2 is bb.
  EXPECT_EQ(larger.GetSegmentString(-2), "bb");
  EXPECT_EQ(FailureOf([&] { path.GetSegmentSpan(3); }), "ArgumentOutOfRangeException: segmentIndex");
  EXPECT_EQ(FailureOf([&] { path.CopyTo(larger); }), "ArgumentException: target PathBuilder is not empty, cannot copy");
  EXPECT_EQ(FailureOf([&] { path.CopyTo(smaller); }), "ArgumentException: target PathBuilder.MaxLength is shorter");

  PathBuilder::Type type;
  // `popped` is a view and no copy, so it is pushed back before anything else is written to the
  // path.
  std::string_view popped = path.Pop().PopAsSpan(&type);
  EXPECT_EQ(path.Push(popped, type).AsSpan(), "a/bb");
  EXPECT_EQ(FailureOf([&] { path.Pop().Pop().Pop(); }), "InvalidOperationException: no more segments");
}

TEST(SavePaths, TheCapacityCountsUnitsAndAFailedPushChangesNothing) {
  PathBuilder path(4);
  EXPECT_THROW(path.Push("abcde", kProperty), rt::ArgumentException);
  // The first push takes two of the four units and stays. A separator and "ab" would make five.
  EXPECT_THROW(path.Push("世界", kProperty).Push("ab", kProperty), rt::ArgumentException);
  // A separator and one more character fill the path to exactly four, so the last push has no room
  // even for its separator.
  EXPECT_THROW(path.Push("门", kProperty).Push("a", kProperty), rt::IndexOutOfRangeException);
  EXPECT_EQ(path.AsSpan(), "世界.门");
}

TEST(SavePaths, ParentsInACircleAreRefused) {
  auto a = rt::New<Room>(), b = rt::New<Room>();
  a->SetParent(b);
  b->SetParent(a);
  PathBuilder path;
  // A climb from either room would never reach a root.
  EXPECT_THROW(KmHelper::GetSavePathAsSpan(a, path), rt::StackOverflowException);
}

TEST(SavePaths, EveryKeyHasAnIdOfItsOwnWithoutSeparators) {
  auto converter = KmIdConverter::GetConverter<std::string>();
  Texts keys{""};
  // Lengthens each key by each of the seven characters until the first key of length 4 comes up,
  // which gives 2801 keys. Among them are "%2F" and "%25", which look like escapes already.
  for (size_t i = 0; keys[i].size() < 4; ++i) {
    for (char c : std::string("./%25EF")) keys.push_back(keys[i] + c);
  }
  for (const std::string& key : keys) {
    std::string id = converter->IdOf(key);
    ASSERT_EQ(id.find_first_of("./"), std::string::npos);
    ASSERT_EQ(converter->KeyOf(id), key);
  }
  // A percent sign that starts no escape is kept, as are spaces and characters beyond ASCII.
  EXPECT_EQ(converter->IdOf("100% 门"), "100% 门");
  EXPECT_EQ(KmIdConverter::GetConverter<int>()->KeyOf("-5"), -5);
  EXPECT_THROW(KmIdConverter::GetConverter<int>()->KeyOf("4x"), rt::FormatException);
}

TEST(SavePools, KeepTheirMaximumAndTakeAScopeBackOnce) {
  int made = 0, returned = 0;
  auto pool = rt::New<DefaultImpl::DefaultObjectPool<int>>([&] { return std::make_unique<int>(++made); },
                                                           [&](int&) { ++returned; }, 10);
  for (int count : {12, 11}) {
    std::vector<IObjectPool<int>::UsingScope> scopes;
    for (int i = 0; i < count; ++i) scopes.push_back(pool->GetScope());
    // Ends one scope early; its destructor must not return the object a second time.
    scopes[0].Dispose();
  }
  // The first round makes 12 objects and the pool keeps 10, so the second round of 11 makes one
  // more. Each scope returns once: 12 + 11 = 23.
  EXPECT_EQ(made, 13);
  EXPECT_EQ(returned, 23);
}

}  // namespace
}  // namespace Keelmoor::Test
