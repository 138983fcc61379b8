#include "engine/tasks/Delay.h"
#include "engine/tasks/RoutineRunner.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Waits.h"
#include "tests/support/TestLoop.h"

namespace tasks_test {
using namespace rt;

Task<int> Later(int value) {
  co_await NextFrame();
  co_return value;
}

TEST(Task, RunsToItsFirstRealWait) {
  TestLoop loop;
  EXPECT_EQ(loop.Run(Later(4)), 4);
}

}  // namespace tasks_test
