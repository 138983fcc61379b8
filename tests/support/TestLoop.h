#pragma once
#include <gtest/gtest.h>

#include "engine/files/ScriptFiles.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Task.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"

namespace rt {

// Runs frames in tests, with clocks that stand still between them. Worker threads are real: Run() waits for them
// without letting time pass.
//
//   TestLoop loop;
//   EXPECT_EQ(loop.Run(LoadAsync("a")), 5);    frames of 1/60 s until it ends; throws what the task threw
//   loop.Step(0.1);                            one frame
//   loop.Pass(2.5);                            frames of 1/60 s for so long
class TestLoop {
 public:
  // Clocks, settings and phases begin afresh.
  TestLoop() {
    Time::UseManualClock(true);
    MainLoop::Reset();
  }
  // Work that is still going on elsewhere ends first, so that the next test finds none.
  ~TestLoop() {
    EXPECT_TRUE(RunUntil([] { return OutsideWork::GetCount() == 0; }));
    Time::UseManualClock(false);
    MainLoop::Reset();
  }
  TestLoop(const TestLoop&) = delete;

  void Step(double seconds = kFrame) {
    Time::MoveManualClock(seconds);
    MainLoop::RunFrame();
  }
  void Pass(double seconds) {
    for (double end = Time::GetRealTime() + seconds; Time::GetRealTime() < end - Time::kTolerance;) {
      Step(std::min(kFrame, end - Time::GetRealTime()));
    }
  }

  // Runs frames until the condition holds. Returns false when it does not come true within that many.
  template <class F>
  requires std::is_invocable_r_v<bool, F&>
  [[nodiscard]] bool RunUntil(F&& isOver, int frames = 1000) {
    // Half a minute of real time for work outside the main thread is taken for a hang.
    for (int waits = 0; !isOver();) {
      bool posted = OutsideWork::GetCount() == 0 || detail::WaitForPost(0.01);
      if (posted && frames-- == 0) return false;
      if (!posted && ++waits == 3000) return false;
      Step(posted ? kFrame : 0);
    }
    return true;
  }
  // One step, in which time stands still while workers are busy and have nothing to tell.
  void StepWithWorkers() {
    EXPECT_TRUE(RunUntil([over = false]() mutable { return std::exchange(over, true); }));
  }
  // Runs frames until the task ends, and returns its result or throws its error.
  template <class T>
  T Run(const Task<T>& task, int frames = 1000) {
    if (!RunUntil([&] { return task.IsCompleted(); }, frames)) throw TimeoutException("the task did not end");
    return task.GetResult();
  }

 private:
  static constexpr double kFrame = 1.0 / 60;
  // Between frames a test is the host app, which has files of its own.
  const ScriptFiles::OwnWork _hostsWork;
};

}  // namespace rt
