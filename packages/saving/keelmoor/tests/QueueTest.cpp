#include "saving/keelmoor/FrameLoopAsyncIOImpl.h"
#include "tests/support/TestLoop.h"

namespace Keelmoor {

TEST(SaveQueue, MergesRepeatsKeepsOrderAndFailsTheCaller) {
  rt::TestLoop loop;
  auto queue = rt::New<FrameLoop::FrameLoopAsyncIOImpl>();
  std::string ran;
  auto add = [&](std::string operation, char mark, rt::CancelToken token = {}) {
    auto work = [&ran, mark] {
      if (mark == '!') throw rt::IOException("The disk is full.");
      ran += mark;
      return rt::Box();
    };
    auto job = rt::New<AsyncJob>(AsyncJob::Key{operation, "root", {}}, work, token);
    queue->QueueJob(job);
    return job->GetTask();
  };
  auto first = add("save", 'a');
  add("save", 'b').Forget();
  auto cancelled = add("save", 'c', rt::CancelToken::Cancelled());
  auto failed = add("delete", '!');
  loop.Run(add("save", 'd'));
  EXPECT_EQ(ran, "bd");
  EXPECT_NO_THROW(first.GetResult());
  EXPECT_THROW(cancelled.GetResult(), rt::OperationCanceledException);
  EXPECT_THROW(failed.GetResult(), rt::IOException);
  add("save", 'e').Forget();
  queue->Dispose();
  EXPECT_EQ(ran, "bde");
}

}  // namespace Keelmoor
