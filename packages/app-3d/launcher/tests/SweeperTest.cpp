#include "app-3d/launcher/Sweeper.h"

#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Tovu::E3D::Sweepers {
namespace {

struct Sweepers : testing::Test {
  // A step that writes its name down.
  auto Write(const char* name) {
    return [this, name] { steps += name; };
  }
  static rt::Task<> WaitAndWrite(std::string* steps) {
    co_await rt::Delay(0.5, rt::Clock::Scaled);
    *steps += "slow ";
  }
  static rt::Task<> WaitAndFail() {
    co_await rt::NextFrame();
    throw rt::InvalidOperationException("stuck later");
  }
  rt::LogCapture log;
  rt::TestLoop loop;
  std::string steps;
  rt::Ref<Sweeper> sweeper = rt::New<Sweeper>();
};

TEST_F(Sweepers, RunPhaseByPhaseWhateverFails) {
  sweeper->Final("z", Write("final "));
  sweeper->Back("slow", [this] { return WaitAndWrite(&steps); });
  sweeper->Back("after", Write("after "));
  sweeper->Middle("bad", [] { throw rt::InvalidOperationException("stuck"); });
  sweeper->Middle("badTask", &WaitAndFail);
  sweeper->Middle("good", Write("middle "));
  sweeper->Front("once", Write("never "));
  sweeper->Front("other", Write("other "));
  sweeper->Front("once", [this] {
    steps += "front ";
    sweeper->Front("late", Write("late "));
    sweeper->Middle("added", Write("added "));
  });
  sweeper->Front("none", rt::Action<>());
  rt::Task<> run = sweeper->RunAsync();
  loop.Pass(0.3);
  EXPECT_EQ(steps, "other front middle added ");
  loop.Run(run);
  EXPECT_EQ(steps, "other front middle added slow after final ");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);
  EXPECT_TRUE(log.Contains("[Sweeper] Invoking: slow, Phase: Back"));
  EXPECT_TRUE(log.Contains("[Sweeper] Complete: after, Phase: Back, Elapsed: 0.00ms"));
  EXPECT_FALSE(log.Contains("[Sweeper] Complete: bad"));

  steps.clear();
  loop.Run(sweeper->RunAsync());
  EXPECT_EQ(steps, "");
}

TEST_F(Sweepers, OrderWithinAPhaseAndItsTime) {
  std::pair<const char*, int> order[] = {{"a", -1}, {"b", 5}, {"c", -1}, {"d", 0}, {"e", -3}};
  for (auto [name, priority] : order) sweeper->Middle(name, Write(name), priority);
  sweeper->Middle("long", [] { rt::Time::MoveManualClock(0.25); }, 9);
  sweeper->Middle(
      "failed",
      [] {
        rt::Time::MoveManualClock(0.25);
        throw rt::Exception("no");
      },
      9);
  EXPECT_NEAR(double(loop.Run(sweeper->RunStageAsync(Phase::Middle))), 250, 1);
  EXPECT_EQ(steps, "acedb");
}

}  // namespace
}  // namespace Tovu::E3D::Sweepers
