/*
 * Checks when waiting background jobs get their turn: by spare frame time, priority, timeout and
 * token. Frames are stepped by hand on a manual clock, and a loop step plays the frame's work by
 * moving that clock. Jobs append their names to one text, which shows both who ran and in what
 * order.
 */
#include "foundation/core3d/back-job-system/BackgroundJobs.h"

#include "tests/support/TestLoop.h"

namespace Kestrum::Zaziv::Core3D {
namespace {

struct Jobs : testing::Test {
  Jobs() {
    BackgroundJobs::Initialize(50);
    // The step reads busy anew in each frame, so RunFrames can change the load without adding
    // another step.
    rt::MainLoop::AddLast(rt::MainLoop::kUpdate, {"Work", [this] { rt::Time::MoveManualClock(busy); }});
  }

  // A job that writes its name down when its turn comes, and then takes some time.
  rt::Task<> Start(const char* name, float timeout = 0, int priority = 0, double cost = 0, bool throws = false) {
    return Run(&done, BackgroundJobs::Wait(timeout, throws, source->GetToken(), priority), name, cost);
  }
  // The name is taken by value because the coroutine may outlive the caller's text. What done
  // points to must live until the job ends.
  static rt::Task<> Run(std::string* done, rt::Ref<IBackgroundJobWaiter> waiter, std::string name, double cost) {
    co_await waiter;
    *done += name + " ";
    rt::Time::MoveManualClock(cost);
  }
  // Asks for the next turn in each.
  static rt::Task<> RunForever(int* turns, rt::CancelToken token) {
    while (true) {
      co_await BackgroundJobs::Wait(0, token);
      ++*turns;
    }
  }
  void RunFrames(int count, double secondsBusy) {
    busy = secondsBusy;
    for (int i = 0; i < count; ++i) loop.Step(0);
  }

  rt::TestLoop loop;
  double busy = 0;
  std::string done;
  rt::Ref<rt::CancelSource> source = rt::New<rt::CancelSource>();
};

TEST_F(Jobs, WaitForAFrameWithTimeToSpare) {
  RunFrames(3, 0.03);
  EXPECT_FLOAT_EQ(BackgroundJobs::GetAverageFrameTime(), 0.03f);
  Start("ad").Forget();
  RunFrames(10, 0.03);
  EXPECT_EQ(done, "");
  // The average needs a second light frame to fall below the target.
  RunFrames(1, 0.005);
  EXPECT_EQ(done, "");
  RunFrames(1, 0.005);
  EXPECT_EQ(done, "ad ");
}

TEST_F(Jobs, GoByPriorityAsFarAsTheFrameHasRoom) {
  RunFrames(20, 0.005);
  Start("low", 0, 1).Forget();
  // The work and these two jobs take 0.005 + 0.008 + 0.008 = 0.021 seconds. After the first job,
  // at 0.013, there is still room; after the second there is none, so "low" waits although it was
  // queued earliest.
  Start("first", 0, 5, 0.008).Forget();
  Start("second", 0, 5, 0.008).Forget();
  RunFrames(1, 0.005);
  EXPECT_EQ(done, "first second ");
  RunFrames(1, 0.005);
  EXPECT_EQ(done, "first second low ");
}

TEST_F(Jobs, EndWithTheirTimeOrTheirToken) {
  RunFrames(1, 0.03);
  rt::Task<> patient = Start("patient"), late = Start("late", 0.1f), strict = Start("strict", 0.1f, 0, 0, true);
  // Three frames make 0.09 seconds, just short of the timeout of 0.1; the fourth makes 0.12. Then
  // "late" runs without spare time, "strict" fails, and "patient", with timeout 0, keeps waiting.
  RunFrames(3, 0.03);
  EXPECT_EQ(done, "");
  RunFrames(1, 0.03);
  EXPECT_EQ(done, "late ");
  EXPECT_TRUE(rt::IsError<BackgroundJobTimeoutException>(strict.GetError()));
  EXPECT_FALSE(patient.IsCompleted());
  source->Cancel();
  EXPECT_EQ(patient.GetStatus(), rt::TaskStatus::Cancelled);
  // With a token that is already cancelled the job ends at once, without a frame.
  EXPECT_EQ(Start("never").GetStatus(), rt::TaskStatus::Cancelled);
}

TEST_F(Jobs, ThatNobodyKeepsStillEndWithTheirToken) {
  // Only the task is kept, not the waiter it came from.
  rt::Task<bool> queued = BackgroundJobs::Wait(0, source->GetToken())->GetTask();
  BackgroundJobs::ClearEverything();
  // Asked for after the clearing, so there is no queue to enter, yet the token must still end it.
  rt::Task<bool> neverQueued = BackgroundJobs::Wait(0, source->GetToken())->GetTask();
  source->Cancel();
  EXPECT_EQ(queued.GetStatus(), rt::TaskStatus::Cancelled);
  EXPECT_EQ(neverQueued.GetStatus(), rt::TaskStatus::Cancelled);
}

TEST_F(Jobs, ThatAlwaysWantMoreDoNotHoldTheFrame) {
  RunFrames(20, 0.005);
  int turns = 0;
  RunForever(&turns, source->GetToken()).Forget();
  // The job takes no time on the manual clock, so a limit by time alone would never end this
  // frame.
  RunFrames(1, 0.005);
  EXPECT_GT(turns, 1);
  int before = turns;
  RunFrames(1, 0.005);
  EXPECT_GT(turns, before);

  // After a restart there is one pair of steps in the loop, not two.
  size_t steps = rt::MainLoop::GetPhases()[0].steps.size();
  BackgroundJobs::ClearEverything();
  BackgroundJobs::Initialize(50);
  EXPECT_EQ(rt::MainLoop::GetPhases()[0].steps.size(), steps);
  // The endless job points to the local turns, so it has to end before the test does.
  source->Cancel();
}

}  // namespace
}  // namespace Kestrum::Zaziv::Core3D
