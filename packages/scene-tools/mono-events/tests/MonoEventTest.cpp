/*
 * Tests the listener lists by letters: listeners append theirs to one string, which then shows who
 * was called, in what order and in which invoke. Most tests let one listener change the list in
 * the middle of an invoke and then invoke again, so that the part before the space shows the
 * effect at once and the part after it the effect afterwards. The last two tests turn to arguments
 * and answers.
 */
#include "scene-tools/mono-events/MonoEvent.h"

#include <gtest/gtest.h>

#include "tests/support/Allocations.h"
#include "tests/support/LogCapture.h"

namespace Tovu::E3D::Events {
namespace {

// The listeners a, b, c and d note their letters. The first three listen from the start, b under a token.
struct MonoEventTest : testing::Test {
  MonoEventTest() {
    list->Add(a);
    list->Add(b, source->GetToken());
    list->Add(c);
  }
  rt::Action<> Letter(char letter) {
    return [this, letter] {
      heard += letter;
      // The action is swapped for an empty one before it runs. A nested invoke that calls the same
      // listener again therefore does not repeat it.
      if (letter == meddler) std::exchange(meddle, [] {})();
    };
  }
  // Invokes twice; the listener of that letter does something at its first call.
  std::string Play(char letter = 0, std::function<void()> act = {}) {
    // With letter 0 no listener matches, so nothing interferes.
    meddler = letter;
    meddle = act;
    list->Invoke();
    heard += ' ';
    list->Invoke();
    return std::exchange(heard, {});
  }

  rt::LogCapture log;
  rt::Ref<MonoEvent0> list = rt::New<MonoEvent0>();
  rt::Ref<rt::CancelSource> source = rt::New<rt::CancelSource>();
  const rt::Action<> a = Letter('a'), b = Letter('b'), c = Letter('c'), d = Letter('d');
  std::string heard;
  char meddler = 0;
  std::function<void()> meddle;
};

TEST_F(MonoEventTest, ADelegateListensOnceUnderItsFirstToken) {
  EXPECT_FALSE(list->Add(b));
  EXPECT_FALSE(list->Add(nullptr));
  EXPECT_FALSE(list->Add(d, rt::CancelToken::Cancelled()));
  EXPECT_FALSE(list->Remove(d));
  EXPECT_EQ(Play(), "abc abc");
  // Adding b again without a token did not free it from the first one, so this still removes it.
  // Added once more, it goes to the end.
  source->Cancel();
  EXPECT_EQ(Play(), "ac ac");
  EXPECT_TRUE(list->Add(b));
  EXPECT_EQ(Play(), "acb acb");
}

TEST_F(MonoEventTest, ACancelledEntryKeepsItsPlaceUntilAnInvokeMeetsIt) {
  source->Cancel();
  // No invoke has yet removed the cancelled b, so it is renewed between a and c.
  EXPECT_TRUE(list->Add(b));
  EXPECT_EQ(Play(), "abc abc");
}

TEST_F(MonoEventTest, ChangesWaitForTheEndOfTheOutermostInvoke) {
  auto change = [&] {
    EXPECT_TRUE(list->Remove(c));
    EXPECT_FALSE(list->Remove(c));
    EXPECT_TRUE(list->Add(d));
    EXPECT_FALSE(list->Add(d));
    EXPECT_TRUE(list->Remove(a));
    EXPECT_TRUE(list->Add(a));
    list->Invoke();
  };
  // The first a makes its changes and invokes again: the inner round still hears abc, and the
  // outer goes on with bc. Only then is c gone, and a stands behind d because it was removed and
  // added anew.
  EXPECT_EQ(Play('a', change), "aabcbc bda");
}

TEST_F(MonoEventTest, ACancellationCountsAtOnceAndSparesANewerRegistration) {
  auto renew = [&] {
    source->Cancel();
    EXPECT_TRUE(list->Add(b));
    auto brief = rt::New<rt::CancelSource>();
    EXPECT_TRUE(list->Add(d, brief->GetToken()));
    brief->Cancel();
    EXPECT_FALSE(list->Remove(d));
  };
  // The cancelled b is skipped at once, yet its new registration survives the clean-up and keeps
  // the old place. The cancelled d never gets in.
  EXPECT_EQ(Play('a', renew), "ac abc");
}

TEST_F(MonoEventTest, AListenerThatCancelsItselfIsGoneAfterTheInvoke) {
  list->Add(d);
  meddler = 'b';
  meddle = [&] { source->Cancel(); };
  list->Invoke();
  EXPECT_EQ(heard, "abcd");
  EXPECT_FALSE(list->Remove(b));
}

TEST_F(MonoEventTest, ClearingStopsEveryInvokeAndDropsWhatWaits) {
  auto clear = [&] {
    EXPECT_TRUE(list->Add(d));
    list->Clear();
    // Until the outermost invoke has ended, a cleared list takes no new listeners.
    EXPECT_FALSE(list->Add(Letter('e')));
    EXPECT_FALSE(list->Remove(a));
    list->Invoke();
  };
  EXPECT_EQ(Play('b', clear), "ab ");
  EXPECT_TRUE(list->Add(c));
  EXPECT_EQ(Play(), "c c");
}

TEST_F(MonoEventTest, AListenerMayDropTheListAndThrow) {
  auto wreck = [&] {
    list = rt::New<MonoEvent0>();
    throw rt::Exception("spoilt");
  };
  // The running invoke goes on to b and c although the fixture has let go of its list; the second
  // invoke meets the new, empty one.
  EXPECT_EQ(Play('a', wreck), "abc ");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
}

TEST_F(MonoEventTest, WhatEndsWithAListenerMayUseTheList) {
  auto holding = [&] {
    // A shared_ptr calls its deleter even for a null pointer, so the list is changed at the moment
    // when the last copy of this listener goes.
    return rt::Action<>(
        [held = std::shared_ptr<void>(nullptr, [&](void*) { list->Add(Letter('e')), list->Remove(a); })] {});
  };
  list->Add(holding(), source->GetToken());
  list->Add(d);
  EXPECT_EQ(Play('a', [&] { source->Cancel(); }), "acd cde");
  list->Add(holding());
  // No invoke is running, so the e that is added while the listeners are being released stays in
  // the list.
  list->Clear();
  EXPECT_EQ(Play(), "e e");
}

TEST_F(MonoEventTest, TheDepthEndsAt255) {
  int calls = 0;
  list->Clear();
  list->Add([&] { ++calls, list->Invoke(); });
  list->Invoke();
  EXPECT_EQ(calls, 255);
  EXPECT_TRUE(log.Contains("MonoEvent invoke depth overflow. Max depth is 255."));
  list->Clear();
  // Adding after Clear works only when no invoke is counted as running, so this shows that the
  // depth has returned to zero.
  EXPECT_TRUE(list->Add(a));
}

TEST_F(MonoEventTest, ArgumentsTravelWithoutAllocation) {
  auto four = rt::New<MonoEvent4<int, std::string, bool, float>>();
  size_t sum = 0;
  four->Add([&](int n, const std::string& text, bool flag, float x) { sum += n + text.size() + flag + size_t(x); });
  const std::string text(100, 'x');
  const int64_t before = test_support::CountAllocations();
  four->Invoke(1000, text, true, 10);
  EXPECT_EQ(test_support::CountAllocations(), before);
  // 1000 + 100 characters + 1 for true + 10 = 1111.
  EXPECT_EQ(sum, 1111u);

  list->Invoke([](const rt::Action<>& listener) { listener(), listener(); });
  EXPECT_EQ(heard, "aabbcc");
  EXPECT_THROW(list->Invoke(nullptr), rt::ArgumentNullException);
}

TEST_F(MonoEventTest, TheLastAnswerWinsUnlessOneIsRejected) {
  struct Owner : rt::Object {
    RT_LOCAL_OBJECT(Owner)
    int Answer(int, int) { return -1; }
  };
  auto ask = rt::New<MonoFunc2<int, int, int>>();
  EXPECT_EQ(ask->Invoke(5, 3, 7), 7);
  ask->Add([](int, int) -> int { throw rt::Exception("spoilt"); });
  // The owner is gone as soon as this line ends, so its -1 is never given. Like the listener that
  // throws, it leaves the default 7 standing.
  ask->Add({rt::WeakRef(rt::New<Owner>()), &Owner::Answer});
  EXPECT_EQ(ask->Invoke(5, 3, 7), 7);
  ask->Add([](int x, int y) { return x + y; });
  ask->Add([](int x, int y) { return x - y; });
  ask->Add([](int x, int y) { return x * y; });
  EXPECT_EQ(ask->Invoke(5, 3, 0), 15);
  // The sum 8 is accepted and the difference 2 is rejected, which ends the round with 2 before the
  // product 15.
  EXPECT_EQ(ask->Invoke(5, 3, 0, [](int answer) { return answer > 2; }), 2);
  // An exception from the check reaches the caller, unlike one from a listener. That Add works
  // after the Clear shows that the invoke was still properly ended.
  EXPECT_THROW(ask->Invoke(5, 3, 0, [](int) -> bool { throw rt::IOException(); }), rt::IOException);
  ask->Clear();
  EXPECT_TRUE(ask->Add([](int, int) { return 1; }));
}

}  // namespace
}  // namespace Tovu::E3D::Events
