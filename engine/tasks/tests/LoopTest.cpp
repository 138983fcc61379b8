#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/FullFrameRate.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace tasks_test {
using namespace rt;

TEST(Delay, EachClockHasItsOwnPace) {
  TestLoop loop;
  Time::SetTimeScale(0.5f);
  struct Case {
    Task<> task;
    int frames;  // of a tenth of a second
  } cases[] = {
      {Delay(1, Clock::Scaled), 20},
      {Delay(1, Clock::Unscaled), 10},
      {Delay(1, Clock::Real), 10},
      {Delay(3, Clock::Frames), 3},
      {NextFrame(), 1},
      {Delay(0, Clock::Scaled), 1},
      {Delay(-1, Clock::Real), 1},
      {EndOfFrame(), 1},
  };
  for (int frame = 0; frame <= 20; ++frame) {
    if (frame > 0) loop.Step(0.1);
    for (size_t i = 0; i < std::size(cases); ++i) {
      EXPECT_EQ(cases[i].task.IsCompleted(), frame >= cases[i].frames) << "case " << i << ", frame " << frame;
    }
  }
  Time::SetTimeScale(0);
  Task<> still = Delay(0.1, Clock::Scaled);
  loop.Pass(5);
  EXPECT_FALSE(still.IsCompleted());
  Time::SetTimeScale(1);
  loop.Step(0.2);
  EXPECT_TRUE(still.IsCompleted());
}

Task<> Mark(std::string* order, LoopPoint point, std::string mark) {
  while (true) {
    co_await NextTurn(point);
    *order += mark;
  }
}

TEST(MainLoop, RunsItsPhasesInOrderAndCanBeEdited) {
  TestLoop loop;
  LogCapture log;
  std::string order;
  auto step = [&order](const char* name) { return LoopStep{name, [&order, name] { order += name; }}; };
  MainLoop::AddFirst(MainLoop::kEarlyUpdate, step("<"));
  MainLoop::AddBefore(MainLoop::kUpdate, MainLoop::kRoutines, step("u"));
  MainLoop::AddLast(MainLoop::kLateUpdate, {"fails", [] { throw IOException("x"); }});
  MainLoop::AddLast(MainLoop::kLateUpdate, step("l"));
  MainLoop::AddLast(MainLoop::kPhysicsUpdate, step("p"));
  MainLoop::AddBefore(MainLoop::kPostLateUpdate, MainLoop::kEndOfFrame, step("r"));
  MainLoop::AddLast(MainLoop::kPostLateUpdate, step(">"));
  for (auto [point, mark] : {std::pair(LoopPoint::Update, "1"),
                             {LoopPoint::Routines, "2"},
                             {LoopPoint::LastUpdate, "3"},
                             {LoopPoint::EndOfFrame, "4"}}) {
    Mark(&order, point, mark).Forget();
  }
  loop.Step(0.05);
  EXPECT_EQ(order, "<pp1u23lr4>");
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);

  order.clear();
  auto saved = MainLoop::GetPhases();
  MainLoop::Remove(MainLoop::kUpdate, "u");
  MainLoop::SetPhases({MainLoop::GetPhases()[2]});
  loop.Step(0);
  EXPECT_EQ(order, "123");
  MainLoop::SetPhases(saved);
  loop.Step(0);
  EXPECT_EQ(order, "123<1u23lr4>");
  EXPECT_THROW(MainLoop::AddLast("Never", step("x")), ArgumentException);
  EXPECT_THROW(MainLoop::AddBefore(MainLoop::kUpdate, "Never", step("x")), ArgumentException);
}

TEST(Time, LimitsAndScalesFrames) {
  TestLoop loop;
  std::vector<float> steps;
  MainLoop::AddLast(MainLoop::kPhysicsUpdate, {"test", [&] { steps.push_back(Time::GetDeltaTime()); }});
  Time::SetTimeScale(2);
  Time::SetMaximumDeltaTime(0.1f);
  Time::SetPhysicsStep(0.05f);
  loop.Step(3);
  EXPECT_FLOAT_EQ(Time::GetDeltaTime(), 0.2f);
  EXPECT_FLOAT_EQ(Time::GetUnscaledDeltaTime(), 3);
  EXPECT_NEAR(Time::GetTime(), 0.2, 1e-6);
  EXPECT_EQ(steps, std::vector<float>(4, 0.05f));
  Time::MarkSceneLoaded();
  Time::SetCaptureFrameRate(50);
  loop.Step(9);
  EXPECT_FLOAT_EQ(Time::GetDeltaTime(), 0.04f);
  EXPECT_NEAR(Time::GetTimeSinceSceneLoad(), 0.04, 1e-6);
  EXPECT_EQ(Time::GetFrameCount(), 2);
  EXPECT_THROW(Time::SetTimeScale(-1), ArgumentOutOfRangeException);
  EXPECT_THROW(Time::SetPhysicsStep(0), ArgumentOutOfRangeException);
}

TEST(Time, KeepsToTheTargetFrameRate) {
  MainLoop::Reset();
  Time::SetTargetFrameRate(100);
  double start = Time::GetRealTime();
  for (int i = 0; i < 6; ++i) MainLoop::RunFrame();
  EXPECT_GE(Time::GetRealTime() - start, 0.05);
  MainLoop::Reset();
}

TEST(Time, GoesAtTheFullRateWhileSomebodyWaits) {
  MainLoop::Reset();
  Time::SetTargetFrameRate(2);
  auto measure = [](int frames) {
    const double start = Time::GetRealTime();
    for (int i = 0; i < frames; ++i) MainLoop::RunFrame();
    return Time::GetRealTime() - start;
  };
  {
    const FullFrameRate loading;
    { const FullFrameRate alsoLoading; }
    EXPECT_LT(measure(3), 1.4);
  }
  EXPECT_GT(measure(2), 0.49);  // the first may have begun long ago
  MainLoop::Reset();
}

TEST(MainLoop, RunsLoadHooksOnce) {
  TestLoop loop;
  std::string calls;
  MainLoop::AddLoadHook([&] { calls += "a"; });
  EXPECT_EQ(calls, "");
  MainLoop::RunLoadHooks();
  MainLoop::AddLoadHook([&] { calls += "b"; });
  MainLoop::RunLoadHooks();
  EXPECT_EQ(calls, "ab");
}

}  // namespace tasks_test
