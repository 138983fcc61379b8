/*
 * Tests the global timers by stepping a loop by hand and noting the frames in which they fire.
 * Steps are a quarter of a second unless a test says otherwise, which binary floats hold exactly,
 * so it is certain whether a limit is just reached or passed. The frame number runs on through a
 * whole test, while the notes start afresh with each run. A last test covers linked cancel
 * sources.
 */
#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "foundation/ks-brio/GlobalObject.h"
#include "foundation/ks-brio/GlobalToken.h"
#include "foundation/ks-brio/UnsafeGlobalTimer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace brio_test {
using namespace Kestrum::Brio;
using rt::New;
using rt::Ref;

class Key : public rt::Object {
  RT_LOCAL_OBJECT(Key)
};

class GlobalTimers : public testing::Test {
 protected:
  rt::TestLoop loop;
  Ref<Key> key = New<Key>();
  int frame = 0;
  std::string fired;  // the frames in which something did

  // This body runs before the members are destroyed, so the loop, the key and the string that the
  // actions write to still exist during the reset.
  ~GlobalTimers() override { rt::SceneManager::Reset(); }
  rt::Action<> Note(std::string name = "") {
    return [this, name] { fired += name + std::to_string(frame) + " "; };
  }
  std::string Run(int frames, double seconds = 0.25) {
    fired.clear();
    for (int i = 0; i < frames; ++i) {
      ++frame;
      loop.Step(seconds);
    }
    return fired;
  }
};

// With a delay, a timer added in a frame has to wait for the next, so two frames give 2 calls.
// Without one it joins the same frame, until the script stops after 16 rounds: 2 * 16 = 32.
TEST_F(GlobalTimers, ThatArmThemselvesDoNotHoldASlowFrame) {
  for (float delay : {0.1f, 0.f}) {
    int count = 0;
    rt::Action<> again = [&] {
      if (++count < 1000) UnsafeGlobalTimer::AddTimeout(key, again, delay);
    };
    UnsafeGlobalTimer::AddTimeout(key, again, delay);
    Run(2);
    EXPECT_EQ(count, delay > 0 ? 2 : 32);
    // One timer is still waiting, and its action refers to count and again, which end with this
    // pass of the loop.
    UnsafeGlobalTimer::RemoveAll(key);
  }
}

TEST_F(GlobalTimers, FireOnceTheirTimeHasPassed) {
  UnsafeGlobalTimer::AddTimeout(key, Note(), 1);
  EXPECT_EQ(Run(12), "5 ");  // the fourth frame reaches the time, but does not pass it
}

// The fifth frame comes to 1.25, fires and keeps 0.25, so the next firing is four frames later
// instead of five. The one that runs at the start has 1 counted already and passes it in the first
// frame.
TEST_F(GlobalTimers, CarryTheRestOfAnIntervalOver) {
  UnsafeGlobalTimer::AddInterval(key, Note(), 1, false);
  UnsafeGlobalTimer::AddInterval(key, Note("s"), 1, true);
  EXPECT_EQ(Run(9), "s1 5 s5 9 s9 ");
  // Raises the limit on the time of one frame, so that the step of 2.5 seconds arrives uncut. It
  // makes 0.25 + 2.5 = 2.75, which leaves 0.75: frame 11 only reaches 1, and frame 12 passes it.
  rt::Time::SetMaximumDeltaTime(10);
  EXPECT_EQ(Run(1, 2.5), "10 s10 ");  // once, however long the frame was
  EXPECT_EQ(Run(2), "12 s12 ");
}

// Only t waits for the clock. The frame loop and the timeout of 0 never ask for it, and z still
// fires just once.
TEST_F(GlobalTimers, StandStillWithTheTimeButNotTheFrames) {
  rt::Time::SetTimeScale(0);
  UnsafeGlobalTimer::AddTimeout(key, Note("t"), 0.1f);
  UnsafeGlobalTimer::AddFrameLoop(key, Note("f"));
  UnsafeGlobalTimer::AddTimeout(key, Note("z"), 0);
  EXPECT_EQ(Run(2), "f1 z1 f2 ");
}

TEST_F(GlobalTimers, MayBeAddedAndRemovedByOneAnother) {
  Ref<UnsafeGlobalTimer::ID> later;
  UnsafeGlobalTimer::AddTimeout(
      key,
      [&] {
        UnsafeGlobalTimer::Remove(later);
        UnsafeGlobalTimer::AddTimeout(key, Note("new"), 0);
      },
      0);
  // The action above holds this variable by reference, so it sees the ID although it is assigned
  // only now. It runs first and removes this loop before its turn, while the new timer still fires
  // in the same frame.
  later = UnsafeGlobalTimer::AddFrameLoop(key, Note("later"));
  EXPECT_EQ(Run(2), "new1 ");
}

TEST_F(GlobalTimers, AreRemovedByKeyAndByAction) {
  auto other = New<Key>();
  rt::Action<> a = Note("a"), b = Note("b");
  UnsafeGlobalTimer::AddFrameLoop(key, a);
  UnsafeGlobalTimer::AddFrameLoop(key, b);
  UnsafeGlobalTimer::AddFrameLoop(other, a);
  UnsafeGlobalTimer::AddFrameLoop(other, b);
  // This one has no key, so neither call of RemoveAll takes it, and it accounts for the second b1.
  // Removing by action then finds b under every key.
  UnsafeGlobalTimer::AddFrameLoop(nullptr, b);
  UnsafeGlobalTimer::RemoveAll(nullptr);
  UnsafeGlobalTimer::RemoveAll(key);
  EXPECT_EQ(Run(1), "a1 b1 b1 ");
  UnsafeGlobalTimer::Remove(b);
  EXPECT_EQ(Run(1), "a2 ");
}

// A failure ends the frame for the timers behind it, so f is first heard in frame 3, when the
// action succeeds. Only then is the timeout used up, after two logged exceptions.
TEST_F(GlobalTimers, FireAgainWhenTheyFailed) {
  rt::LogCapture log;
  UnsafeGlobalTimer::AddTimeout(
      key,
      [this] {
        Note("bad")();
        if (frame < 3) throw rt::InvalidOperationException("not yet");
      },
      0);
  UnsafeGlobalTimer::AddFrameLoop(key, Note("f"));
  EXPECT_EQ(Run(4), "bad1 bad2 bad3 f3 f4 ");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);
}

TEST_F(GlobalTimers, RefuseWhatCannotBe) {
  EXPECT_THROW(UnsafeGlobalTimer::AddTimeout(key, nullptr, 1), rt::ArgumentNullException);
  EXPECT_THROW(UnsafeGlobalTimer::AddTimeout(key, Note(), -1), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(UnsafeGlobalTimer::AddInterval(key, Note(), -1, false), rt::ArgumentOutOfRangeException);
  // Nothing may be left in the list by a call that threw.
  EXPECT_EQ(Run(1), "");
}

TEST_F(GlobalTimers, LiveBelowTheRootObjectAndEndWithIt) {
  GlobalObject::Initialize();
  auto root = GlobalObject::GetIns();
  GlobalObject::Initialize();
  EXPECT_EQ(GlobalObject::GetIns(), root);
  // The action clears everything while it is running itself. It still gets to its own note, but
  // the loop behind it does not fire, in this frame or the next.
  UnsafeGlobalTimer::AddFrameLoop(key, [this] {
    BRIO::ClearEverything();
    Note("last")();
  });
  UnsafeGlobalTimer::AddFrameLoop(key, Note("never"));
  EXPECT_TRUE(rt::SceneObject::Find("/{Kestrum.Brio}/[UnsafeGlobalTimerScript]"));
  EXPECT_EQ(Run(2), "last1 ");
  // The reference is still held, yet tests as false once its object is destroyed.
  EXPECT_FALSE(root);
  EXPECT_TRUE(GlobalObject::GetIns().IsNull());
  // Adding a timer builds the host and the root object anew.
  UnsafeGlobalTimer::AddFrameLoop(key, Note());
  EXPECT_EQ(Run(1), "3 ");
}

// Cancelling passes from a token to the source linked to it, but not back or across to the other
// token's source.
TEST(GlobalTokens, AreCancelledWithAnyOfTheirOwn) {
  auto a = New<rt::CancelSource>(), b = New<rt::CancelSource>();
  auto linked = GlobalToken::CreateSource({a->GetToken(), b->GetToken()});
  auto alone = GlobalToken::CreateSource();
  b->Cancel();
  EXPECT_TRUE(linked->IsCancelled());
  EXPECT_FALSE(a->IsCancelled());
  EXPECT_FALSE(alone->IsCancelled());
}

}  // namespace brio_test
