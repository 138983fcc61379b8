/*
 * Checks tasks from their start to their end: who is resumed and when, where errors go that nobody
 * looks at, how WhenAll and WhenAny combine outcomes, and how work on other threads returns to the
 * main one. Give makes a task that ends after a chosen number of frames, and Note writes down when
 * it begins and what it receives. A TestLoop plays the frames, and live object counts show that
 * nothing stays behind.
 */
#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/WhenAll.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace tasks_test {
using namespace rt;

using Texts = std::vector<std::string>;

// With no frames to wait for, the task is over before the call returns. A negative value makes it
// fail, but only after its frames have passed.
Task<int> Give(int value, int frames) {
  for (int i = 0; i < frames; ++i) co_await NextFrame();
  if (value < 0) throw InvalidDataException("bad " + std::to_string(value));
  co_return value;
}
Task<> Note(Texts* texts, std::string name, Task<int> task) {
  texts->push_back(name + " begins");
  int value = co_await task;
  texts->push_back(name + " got " + std::to_string(value));
}

// What would be gone when a task goes on does not compile as a parameter; its own object does.
static_assert(detail::areSafeParameters<Object&, std::string, const char*, Task<int>>);
static_assert(!detail::areSafeParameters<const std::string&>);
static_assert(!detail::areSafeParameters<Object&, std::string_view>);
static_assert(!detail::areSafeParameters<int, std::span<int>>);
// An Object& passes in the first place alone, where a member coroutine has its own object; further
// back it is refused like any other reference.
static_assert(!detail::areSafeParameters<int, Object&>);

TEST(Task, StartsAtOnceAndServesAllWhoAwaitItInOrder) {
  TestLoop loop;
  EXPECT_EQ(Give(3, 0).GetStatus(), TaskStatus::Done);
  Texts texts;
  Task<int> task = Give(5, 2);
  EXPECT_THROW(task.GetResult(), InvalidOperationException);
  Task<> all = WhenAll(Note(&texts, "a", task), Note(&texts, "b", task));
  EXPECT_EQ(texts, (Texts{"a begins", "b begins"}));
  loop.Step();
  EXPECT_EQ(task.GetStatus(), TaskStatus::Pending);
  loop.Step();
  EXPECT_EQ(texts, (Texts{"a begins", "b begins", "a got 5", "b got 5"}));
  EXPECT_EQ(all.GetStatus(), TaskStatus::Done);
}

TEST(Task, LongChainsNeedNoStack) {
  auto add = [](Task<int> inner) -> Task<int> { co_return 1 + co_await inner; };
  TaskSource<int> first;
  Task<int> last = first.GetTask();
  for (int i = 0; i < 200'000; ++i) last = add(last);
  // Each of the 200,000 tasks waits for the one before it, so this one call ends them all.
  // Resuming each inside the other would nest that deep and overflow the stack.
  first.SetResult(0);
  EXPECT_EQ(last.GetResult(), 200'000);
}

TEST(Task, KeepsItsObjectAndPassesResultsThatCannotBeCopied) {
  class Loader : public Object {
    RT_LOCAL_OBJECT(Loader)
    Task<std::unique_ptr<int>> Load() {
      co_await NextFrame();
      co_return std::make_unique<int>(++count);
    }
    // The two loads give 1 and 2, so the sum is 3 whichever operand is evaluated first.
    Task<int> LoadTwice() { co_return *co_await Load() + *co_await Load(); }
    int count = 0;
  };
  TestLoop loop;
  loop.Step();  // what the first frame of a process makes stays
  int64_t before = Object::GetLiveCount();
  EXPECT_EQ(loop.Run(New<Loader>()->LoadTwice()), 3);
  EXPECT_EQ(Object::GetLiveCount(), before);
}

TEST(Task, CanBeToldInABox) {
  TestLoop loop;
  Box box = Give(4, 1);
  Task<> task = AsTask(box);
  ASSERT_TRUE(task);
  loop.Run(task);
  // The task from AsTask and the one in the box share their outcome: running the first gives the
  // second its result.
  EXPECT_EQ(box.Get<Task<int>>().GetResult(), 4);
  EXPECT_THROW(box.Get<Task<float>>().Forget(), InvalidCastException);
  EXPECT_FALSE(AsTask(Box(4)));
  EXPECT_FALSE(AsTask(Box()));
}

TEST(Task, ReportsErrorsThatNobodyAwaits) {
  TestLoop loop;
  LogCapture log;
  Texts seen;
  UnobservedError::Handler handler = [&](const std::exception_ptr& error) { seen.push_back(MessageOf(error)); };
  struct Cancelled {
    static Task<> Run() {
      co_await NextFrame();
      throw OperationCanceledException("gone");
    }
  };

  Give(-1, 1).Forget();
  Cancelled::Run().Forget();
  loop.Step();
  // Two forgotten tasks have failed, but the cancelled one is left out of the log by default.
  ASSERT_EQ(log.Lines().size(), 1u);
  EXPECT_EQ(log.Lines(LogType::Exception), Texts{"InvalidDataException: bad -1"});

  UnobservedError::AddHandler(handler);
  UnobservedError::SetIncludesCancellations(true);
  // This error is not reported while a handle is held, and GetResult() below counts as looking at
  // it, so letting go of it later reports nothing. The dropped task is reported as its scope
  // closes.
  Task<int> kept = Give(-2, 0);
  {
    Task<int> dropped = Give(-3, 0);
  }
  EXPECT_EQ(kept.GetStatus(), TaskStatus::Faulted);
  EXPECT_EQ(seen, Texts{"bad -3"});
  EXPECT_THROW(kept.GetResult(), InvalidDataException);
  kept = nullptr;
  Cancelled::Run().Forget();
  loop.Step();
  EXPECT_EQ(seen, (Texts{"bad -3", "gone"}));
  UnobservedError::SetIncludesCancellations(false);
  // The handler refers to the local list of texts, so it must be gone before the test returns. The
  // log still has its one line: while a handler was there, errors went to it instead.
  UnobservedError::RemoveHandler(handler);
  EXPECT_EQ(log.Lines().size(), 1u);
}

TEST(TaskSource, TheFirstOutcomeWins) {
  TaskSource<int> source;
  EXPECT_TRUE(source.TrySetResult(1));
  EXPECT_FALSE(source.TrySetCancelled());
  EXPECT_THROW(source.SetResult(2), InvalidOperationException);
  EXPECT_EQ(source.GetTask().GetResult(), 1);
}

TEST(TaskSource, LetsWaitersGoOnInsideTheCallOrAtTheNextTurn) {
  TestLoop loop;
  Texts texts;
  TaskSource<int> atOnce;
  TaskSource<int> later(Continuations::NextTurn);
  Task<> all = WhenAll(Note(&texts, "now", atOnce.GetTask()), Note(&texts, "later", later.GetTask()));
  texts.clear();
  // Set first but heard last: this source resumes its waiters at the loop's next turn, while the
  // other does so inside SetResult().
  later.SetResult(1);
  atOnce.SetResult(2);
  EXPECT_EQ(texts, Texts{"now got 2"});
  loop.Step();
  EXPECT_EQ(texts, (Texts{"now got 2", "later got 1"}));
}

TEST(TaskSource, TakesThoseWithItWhoWaitInVain) {
  int64_t before = Object::GetLiveCount();
  Texts texts;
  {
    TaskSource<int> never;
    Note(&texts, "a", never.GetTask()).Forget();
    // The waiting tasks are kept alive by the source they wait for. When it goes at the end of the
    // scope, their frames go too, without running any further.
    Task<int> outer = WhenAny(Note(&texts, "b", never.GetTask()), Task<>(never.GetTask()));
    EXPECT_GT(Object::GetLiveCount(), before);
  }
  EXPECT_EQ(texts, (Texts{"a begins", "b begins"}));
  EXPECT_EQ(Object::GetLiveCount(), before);
}

TEST(WhenAny, GivesTheFirstAndWhenAllTheFirstError) {
  TestLoop loop;
  // The second task ends first, in frame 2, so its index 1 comes back. That it failed does not
  // matter to WhenAny.
  EXPECT_EQ(loop.Run(WhenAny(Give(1, 3), Give(-1, 2), Delay(1, Clock::Scaled))), 1);
  EXPECT_EQ(loop.Run(WhenAll(std::vector{Give(1, 3), Give(2, 1)})), (std::vector{1, 2}));
  try {
    // "First" means the order of the arguments, not of time: -2 fails in frame 1 and -1 in frame
    // 3, yet -1 is thrown. An error also goes before the cancelled delay, although that was over
    // from the start.
    loop.Run(WhenAll(Delay(0.1, Clock::Scaled, CancelToken::Cancelled()), Give(-1, 3), Give(-2, 1)));
    FAIL();
  } catch (const InvalidDataException& e) {
    EXPECT_EQ(e.GetMessage(), "bad -1");
  }
  EXPECT_THROW(loop.Run(WhenAll(Give(1, 1), Delay(0.1, Clock::Scaled, CancelToken::Cancelled()))),
               OperationCanceledException);
}

TEST(Worker, RunsElsewhereAndComesBack) {
  TestLoop loop;
  struct Work {
    static Task<std::string> Run() {
      bool outside = co_await RunOnWorker([] { return !IsMainThread(); });
      bool back = IsMainThread();
      std::string error;
      try {
        co_await RunOnWorker([] { throw IOException("full"); });
      } catch (const IOException& e) {
        error = e.GetMessage();
      }
      co_return std::to_string(outside) + std::to_string(back) + std::to_string(IsMainThread()) + error;
    }
    // Begun on a worker, it goes on on the main thread from its first wait.
    static Task<bool> Hop() {
      co_await NextFrame();
      co_return IsMainThread();
    }
  };
  double start = Time::GetTime();
  EXPECT_EQ(loop.Run(Work::Run()), "111full");
  EXPECT_LT(Time::GetTime() - start, 0.2);
  // The worker returns a task, which is not unwrapped: the inner Run gives that task and the outer
  // one its answer.
  EXPECT_TRUE(loop.Run(loop.Run(RunOnWorker([] { return Work::Hop(); }))));
  EXPECT_THROW(loop.Run(RunOnWorker([] { return 1; }, CancelToken::Cancelled())), OperationCanceledException);
}

TEST(Worker, CanBeWaitedForWithoutFrames) {
  Task<int> task = RunOnWorker([] {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return 4;
  });
  // No loop exists here, so the wait blocks this thread and must not depend on a frame.
  task.Wait();
  EXPECT_EQ(task.GetResult(), 4);
}

TEST(Worker, WhatItHoldsDiesOnTheMainThread) {
  struct Witness : Object {
    RT_LOCAL_OBJECT(Witness)
    explicit Witness(bool* isFine) : isFine(isFine) {}
    // Written at each death, so a single one on a worker would turn the flag false.
    ~Witness() override { *isFine = IsMainThread(); }
    bool* isFine;
  };
  TestLoop loop;
  bool isFine = false;
  for (int i = 0; i < 20; ++i) {
    RunOnWorker([witness = New<Witness>(&isFine)] {}).Forget();
    ASSERT_TRUE(loop.RunUntil([] { return OutsideWork::GetCount() == 0; }));
    ASSERT_TRUE(isFine);
  }
}

TEST(Worker, ManyJobsThatBlockGetThreadsOfTheirOwn) {
  TestLoop loop;
  std::atomic<int> inside{0};
  std::vector<Task<>> tasks;
  for (int i = 0; i < 12; ++i) {
    tasks.push_back(RunOnWorker([&] {
      // Each job holds its thread until all twelve are inside. If some had to queue behind the
      // others, none would ever finish.
      ++inside;
      while (inside < 12) std::this_thread::yield();
    }));
  }
  loop.Run(WhenAll(tasks));
  EXPECT_EQ(inside, 12);
}

}  // namespace tasks_test
