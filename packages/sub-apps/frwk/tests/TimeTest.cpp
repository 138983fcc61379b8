/*
 * Checks when the handlers of a time tree are called and how long routines wait. TimeTree keeps an
 * instructed root and passes seconds to it by hand, so each expected count follows from the
 * numbers given to Run. Routines takes a node below the runtime's root with a runner on it, and
 * moves both through the app's loop. Handlers and routines write into the shared list calls, which
 * Take reads and empties, so that each expectation sees just what came since the last one.
 */
#include <cmath>

#include "engine/tasks/Waits.h"
#include "sub-apps/frwk/tests/Runtime.h"
#include "sub-apps/frwk/time/Coro.h"
#include "tests/support/LogCapture.h"

namespace frwk_tests {

// A root that is run by hand.
class TimeTree : public testing::Test {
 protected:
  rt::LogCapture log;
  Ref<Kestrum::Brio::SimpleDestroyable> owner = New<Kestrum::Brio::SimpleDestroyable>();
  Ref<FRWKTime> root = New<FRWKTime>(nullptr, OperateMode::Instructed);
  int count = 0;

  // Drops lines that an earlier test may have left in the shared list.
  void SetUp() override { Take(); }
  void TearDown() override { root->Dispose(); }
  void Run(float t, OperateType type = OperateType::Frame) { root->Operate(type, t); }
  rt::Action<> Count() {
    return [this] { ++count; };
  }
};

TEST_F(TimeTree, IntervalsCatchUpWithWhatHasPassed) {
  std::vector<int> numbers;
  root->AddInterval(owner, [&](int number) { numbers.push_back(number); }, 0.5f);
  // Calls fall due at 0.5, 1.0 and 1.5, and 0.1 s is left over. With 0.39 that makes 0.49, still
  // too little; 0.02 more makes 0.51 and brings the fourth call.
  Run(1.6f);
  EXPECT_EQ(numbers, (std::vector{1, 2, 3}));
  Run(0.39f);
  EXPECT_EQ(numbers.size(), 3u);
  Run(0.02f);
  EXPECT_EQ(numbers.size(), 4u);
}

TEST_F(TimeTree, IntervalsOweWhatIsTooMuchForOneFrame) {
  root->AddInterval(owner, Count(), 0.01f);
  // 500 calls are due after 5 s, but one run makes 100 at most. The rest stays owed, so even a run
  // of no length brings 100 more.
  Run(5);
  EXPECT_EQ(count, 100);
  Run(0);
  EXPECT_EQ(count, 200);
  EXPECT_THROW(root->AddInterval(owner, Count(), 0.009f), rt::ArgumentOutOfRangeException);
}

TEST_F(TimeTree, IntervalsThatAreGivenUpInALongFrameAreOver) {
  Ref<ITimeHandler> handler;
  const rt::Action<> acts[] = {[&] { root->Remove(handler); }, [&] { root->RemoveAll(owner); },
                               [&] { handler->Pause(); }, [&] { handler->Stop(); }};
  for (const rt::Action<>& act : acts) {
    count = 0;
    rt::Action<> secondEnds = [&] {
      if (++count == 2) act();
    };
    handler = root->AddInterval(owner, secondEnds, 1);
    Run(0);
    // Five calls are due in this run. The second one gives the handler up, so the other three must
    // not come.
    Run(5);
    EXPECT_EQ(count, 2) << &act - acts;
    // Starting again must not bring the three lost calls back, and half a second is too short for
    // a new one.
    handler->Start();
    Run(0.5f);
    EXPECT_EQ(count, 2) << &act - acts << ", and owes nothing";
    root->RemoveAll(owner);
  }
}

TEST_F(TimeTree, AFailingHandlerStopsNeitherItselfNorTheOthers) {
  root->AddInterval(
      owner,
      [&] {
        ++count;
        throw rt::Exception("interval");
      },
      1);
  root->AddFrameLoop(owner, [](float) { throw rt::Exception("loop"); });
  int later = 0;
  // This loop sits in a child node, so it also shows that failures in the parent's handlers do not
  // keep the children from running.
  root->GetTime(owner)->AddFrameLoop(owner, [&](float) { ++later; });
  Run(1);
  Run(1);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(later, 2);
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 4u);
}

TEST_F(TimeTree, ChildrenLiveInScaledTime) {
  Ref<FRWKTime> scene = root->GetTime(owner);
  Ref<FRWKTime> area = scene->GetTime(owner);
  float passed = 0;
  area->AddFrameLoop(owner, [&](float t) { passed += t; });
  scene->SetTimeScale(0.5f);
  area->SetTimeScale(0.5f);
  area->AddTimeout(owner, Count(), 1);
  // Scales multiply on the way down: 3 * 0.5 * 0.5 = 0.75 s reach the area, too little for the
  // timeout of 1 s.
  Run(3);
  EXPECT_FLOAT_EQ(passed, 0.75f);
  EXPECT_EQ(count, 0);
  scene->SetTimeScale(0);  // handlers are called, without time
  Run(9);
  EXPECT_FLOAT_EQ(passed, 0.75f);
  scene->SetTimeScale(1);
  // The area still runs at half speed and gets 0.25 s. With the 0.75 from before this completes
  // the timeout.
  Run(0.5f);
  EXPECT_EQ(count, 1);

  // Three calls are refused with one error each: a scale that is not finite, a scale for an
  // instructed node, and Operate on an attached one. Both scales stay 1.
  scene->SetTimeScale(NAN);
  root->SetTimeScale(2);
  scene->Operate(OperateType::Frame, 1);
  EXPECT_EQ(scene->GetTimeScale(), 1);
  EXPECT_EQ(root->GetTimeScale(), 1);
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 3u);
}

TEST_F(TimeTree, HandlersVanishWithTheirOwner) {
  Ref<FRWKTime> scene = root->GetTime(owner);
  scene->AddInterval(owner, Count(), 1);
  root->AddFrameLoop(owner, [&](float) { ++count; });
  root->AddTimeout(nullptr, Count(), 0);  // nobody's
  // The interval and the loop each count once. The timeout without an owner is dropped uncalled,
  // after the one error that is logged for it.
  Run(1);
  EXPECT_EQ(count, 2);
  owner->Dispose();
  // The weak reference shows that the tree lets the node go once its owner is destroyed, not
  // merely that it stops calling the handlers.
  rt::WeakRef<FRWKTime> gone(scene);
  scene = nullptr;
  Run(1);
  Run(1);
  EXPECT_EQ(count, 2);
  EXPECT_FALSE(gone.IsAlive());
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);
}

// The lamp holds its handler and its node, while the callback is bound to the lamp. Unless both
// let go of their side when the owner ends, the lamp would never be freed. With the root disposed
// beforehand no run cleans up, so the handler and node have to let go as they are handed out.
TEST_F(TimeTree, AnOwnerMayKeepItsHandlerAndItsTime) {
  class Lamp : public SObjectInternal {
    RT_LOCAL_OBJECT(Lamp, SObjectInternal)
    Ref<ITimeHandler> blink;
    Ref<FRWKTime> time;
    void Blink() {}
  };
  for (bool isRootOver : {false, true}) {
    if (isRootOver) root->Dispose();
    auto lamp = New<Lamp>();
    lamp->blink = root->AddInterval(lamp, {lamp, &Lamp::Blink}, 1);
    lamp->time = root->GetTime(lamp);
    lamp->Dispose();
    rt::WeakRef<Lamp> gone(lamp);
    lamp = nullptr;
    Run(1);
    Run(1);
    EXPECT_FALSE(gone.IsAlive()) << isRootOver;
  }
}

TEST_F(TimeTree, ATimeOutIsCalledOnceWhateverItsTime) {
  // Times that are zero, negative or not a number count as already over. Each timeout is called
  // once and then leaves, which makes 3 calls and not 9.
  for (float time : {0.0f, -1.0f, NAN}) root->AddTimeout(owner, Count(), time);
  for (int i = 0; i < 3; ++i) Run(0.1f);
  EXPECT_EQ(count, 3);
}

TEST_F(TimeTree, StoppedAndPausedHandlers) {
  Ref<ITimeHandler> paused = root->AddTimeout(owner, Count(), 1);
  Ref<ITimeHandler> stopped = root->AddTimeout(owner, Count(), 1);
  Ref<ITimeHandler> neverStarted = root->AddTimeout(owner, Count(), 0, false);
  paused->Pause();
  stopped->Stop();
  Run(5);
  Run(5);
  EXPECT_EQ(count, 0);
  neverStarted->Start();  // it has left: it was complete from the start
  paused->Start();
  Run(1);
  EXPECT_EQ(count, 1);
  // The last argument asks for a call at the start, so the count rises without any run.
  root->AddInterval(owner, Count(), 1, true, true);
  EXPECT_EQ(count, 2);
}

TEST_F(TimeTree, ListsMayChangeWhileTheyAreWalked) {
  Ref<ITimeHandler> second;
  root->AddFrameLoop(owner, [&](float) {
    if (count++ > 0) return;
    // A removal during a walk takes effect when the walk is over, so "second" is still called in
    // this run. The loop added here joins the same run, after it.
    root->Remove(second);
    root->AddFrameLoop(owner, [&](float) { calls.push_back("new"); });
  });
  second = root->AddFrameLoop(owner, [](float) { calls.push_back("second"); });
  Run(1);
  EXPECT_EQ(Take(), (Lines{"second", "new"}));
  Run(1);
  EXPECT_EQ(Take(), (Lines{"new"}));
}

TEST_F(TimeTree, ATimeOutThatArmsItselfDoesNotHangASlowFrame) {
  // The limit only keeps a failing test from hanging.
  float delay = 0.1f;
  rt::Action<> again = [&] {
    if (++count < 1000) root->AddTimeout(owner, again, delay);
  };
  root->AddTimeout(owner, again, delay);
  // The timeout fires and arms another for 0.1 s. That one gets nothing of the 0.25 s already
  // under way, so it waits for the next run.
  Run(0.25f);
  EXPECT_EQ(count, 1);
  Run(0.25f);
  EXPECT_EQ(count, 2);
  // Without a delay it still comes in the same run, but not for ever.
  delay = 0;
  // The waiting timeout fires in the first round and arms one without delay, which fires in the
  // next round, and so on until the 16 rounds of a run are used up.
  Run(0.25f);
  EXPECT_EQ(count, 2 + 16);
}

TEST_F(TimeTree, ChecksEndWithSuccessOrInTime) {
  bool isOpen = false;
  auto complete = [] { calls.push_back("complete"); };
  auto timeout = [] { calls.push_back("timeout"); };
  root->Check(
      owner, owner, [&](const Ref<rt::Object>& target) { return target == owner && isOpen; }, complete, timeout);
  // A checker that throws counts as not fulfilled, so this check goes on until its limit of 2 s.
  root->Check(
      owner, owner, [](const Ref<rt::Object>&) -> bool { throw rt::Exception("broken"); }, complete, timeout, 2);
  Run(1);
  EXPECT_EQ(Take(), Lines{});
  isOpen = true;
  Run(1);
  EXPECT_EQ(Take(), (Lines{"complete", "timeout"}));
  Run(100);
  EXPECT_EQ(Take(), Lines{});
  root->Check(
      owner, owner, [](const Ref<rt::Object>&) { return true; }, complete, timeout, 1);
  // Success and the limit of 1 s fall into the same run, and success wins.
  Run(1);
  EXPECT_EQ(Take(), Lines{"complete"});
  EXPECT_THROW(root->Check(
                   owner, nullptr, [](const Ref<rt::Object>&) { return true; }, complete, timeout),
               rt::ArgumentNullException);
}

TEST_F(TimeTree, OtherPhasesAreRunWhenSomebodyWaitsForThem) {
  Ref<FRWKTime> child = root->GetTime(owner);
  EXPECT_FALSE(root->GetFixedUpdateEnabled());
  Ref<ITimeHandler> loop = child->AddFixedFrameLoop(owner, [&](float) { ++count; });
  EXPECT_TRUE(root->GetFixedUpdateEnabled());
  EXPECT_FALSE(root->GetLateUpdateEnabled());
  Run(1);
  EXPECT_EQ(count, 0);
  Run(1, OperateType::FixedFrame);
  EXPECT_EQ(count, 1);
  child->Remove(loop);
  // Removing the loop does not clear the phase at once; the next run, of whatever phase, collects
  // anew which phases are needed.
  Run(1);
  EXPECT_FALSE(root->GetFixedUpdateEnabled());
}

// Routines

rt::Routine Steps(rt::Box wait) {
  calls.push_back("first");
  co_yield wait;
  calls.push_back("second");
}

rt::Routine Outer() {
  co_yield Steps(nullptr);
  calls.push_back("outer");
}

// Disposes its own runner in its first step. The line after the yield would show that the runner
// still stepped it.
rt::Routine Ending(Ref<FRWKCoroutine> runner) {
  runner->Dispose();
  calls.push_back("end");
  co_yield nullptr;
  calls.push_back("never");
}

class Routines : public Runtime {
 protected:
  Ref<FRWKTime> time = Root()->GetTime(owner);
  Ref<FRWKCoroutine> runner = time->GetCoroutineManager();
  // Seconds until the second step, in tenths.
  int Measure(rt::Box wait) {
    runner->Add(owner, Steps(std::move(wait)));
    // A new routine lets one run pass and takes its first step in the second, hence two frames
    // before the count begins.
    loop.Step(0.1);
    loop.Step(0.1);
    EXPECT_EQ(Take(), (Lines{"first"}));
    for (int frames = 1; frames < 100; ++frames) {
      loop.Step(0.1);
      if (!Take().empty()) return frames;
    }
    runner->RemoveAll(owner);
    // No second step came within 99 frames, which stands for a wait that does not end.
    return -1;
  }
  Routines() { rt::Time::SetMaximumDeltaTime(10); }
};

TEST_F(Routines, WaitInTheTimeOfTheirNode) {
  time->SetTimeScale(0.5f);
  // At half speed the node needs 2 s, or 20 frames of a tenth, for a wait of 1 s. Rounding may
  // shift the end by a frame, so the tolerance is 1.
  EXPECT_NEAR(Measure(Coro::Wait(1)), 20, 1);
  EXPECT_NEAR(Measure(Coro::WaitEngineTime(1)), 10, 1);
  time->SetTimeScale(0);
  rt::Time::SetTimeScale(0.5f);
  EXPECT_NEAR(Measure(Coro::WaitEngineTime(1)), 20, 1);
  EXPECT_NEAR(Measure(Coro::WaitEngineUnscaledTime(1)), 10, 1);
  EXPECT_EQ(Measure(Coro::Wait(0.1f)), -1);
  time->SetTimeScale(1);
  EXPECT_EQ(Measure(nullptr), 1);
  EXPECT_EQ(Measure(Coro::Wait(0)), 1);
}

TEST_F(Routines, WaitForEachOther) {
  runner->Add(owner, Outer());
  loop.Step();
  loop.Step();  // yields the inner one
  EXPECT_EQ(Take(), Lines{});
  // The inner routine takes its first step while the outer one's wait is processed. In the next
  // frame it ends, and the outer one goes on in that same frame.
  loop.Step();
  EXPECT_EQ(Take(), (Lines{"first"}));
  loop.Step();
  EXPECT_EQ(Take(), (Lines{"second", "outer"}));
}

TEST_F(Routines, EndWithTheirOwnerOrWhenRemoved) {
  auto other = New<Kestrum::Brio::SimpleDestroyable>();
  runner->Remove(runner->Add(owner, Steps(nullptr)));
  runner->Add(other, Steps(nullptr));
  loop.Step();
  loop.Step();
  EXPECT_EQ(Take(), (Lines{"first"}));
  other->Dispose();
  runner->Add(owner, Steps(nullptr));
  runner->RemoveAll(owner);
  // Nobody's routine is reported with the one error counted below, and never takes a step.
  runner->Add(nullptr, Steps(nullptr));
  loop.Pass(1);
  EXPECT_EQ(Take(), Lines{});
  EXPECT_EQ(Errors().size(), 1u);
  EXPECT_THROW(runner->Add(owner, nullptr), rt::ArgumentNullException);
}

TEST_F(Routines, RefuseTheEnginesTimedWaitAndGoOn) {
  // The refused wait is logged as an exception and leaves the routine without a wait, so its
  // second step comes in the next frame, like that of its neighbour.
  runner->Add(owner, Steps(rt::WaitSeconds(5)));
  runner->Add(owner, Steps(nullptr));
  loop.Step();
  loop.Step();
  EXPECT_EQ(Take(), (Lines{"first", "first"}));
  EXPECT_TRUE(log.Contains("NotSupportedException"));
  loop.Step();
  EXPECT_EQ(Take(), (Lines{"second", "second"}));
}

TEST_F(Routines, MayEndTheirOwnRunner) {
  runner->Add(owner, Ending(runner));
  // Stands behind the routine that ends the runner, and must not get a step any more.
  runner->Add(owner, Steps(nullptr));
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Lines{"end"}));
}

TEST_F(Routines, MayWaitForOneThatEndsTheirRunner) {
  struct Inner {
    static rt::Routine End(Ref<FRWKCoroutine> runner) {
      runner->Dispose();
      co_return;
    }
  };
  // The runner ends while it processes the inner routine's step, so the outer one must not be
  // stepped afterwards, although its wait is over.
  runner->Add(owner, Steps(Inner::End(runner)));
  loop.Pass(0.1);
  EXPECT_EQ(Take(), (Lines{"first"}));
}

}  // namespace frwk_tests
