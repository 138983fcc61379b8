/*
 * Lets four tasks ask for the same named turn and records the order in which they get it.
 */
#include "engine/tasks/Delay.h"
#include "engine/tasks/Turn.h"
#include "tests/support/TestLoop.h"

namespace tasks_test {
using namespace rt;

Task<> Write(std::string* order, char name, CancelToken token = {}) {
  const Turn turn = co_await Turn::Take("folder", token);
  *order += name;
  // The turn is held across this frame, so a name is written twice in a row unless somebody else
  // got in between.
  co_await NextFrame();
  *order += name;
}

TEST(Turn, ComesInTheOrderOfAskingAlsoWhenSomebodyGivesUp) {
  TestLoop loop;
  std::string order;
  Ref<CancelSource> second = New<CancelSource>();
  const Task<> a = Write(&order, 'a'), b = Write(&order, 'b', second->GetToken()), c = Write(&order, 'c'),
               d = Write(&order, 'd');
  EXPECT_TRUE(Turn::TryTake("another"));
  EXPECT_FALSE(Turn::TryTake("folder"));
  // The second task is still waiting, so it leaves the queue without having written; the others
  // keep their order.
  second->Cancel();
  EXPECT_EQ(b.GetStatus(), TaskStatus::Cancelled);
  EXPECT_EQ(order, "a");
  loop.Run(d);
  EXPECT_EQ(order, "aaccdd");
  EXPECT_TRUE(Turn::TryTake("folder"));
}

}  // namespace tasks_test
