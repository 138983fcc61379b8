/*
 * Steps coroutines that yield waits, first by hand and then on a RoutineRunner whose frames a
 * TestLoop plays. The routines append marks to a string, which shows how far each came and in
 * which order they ran. Starting a routine runs it at once to its next yield; the rest comes while
 * the loop turns. The last tests stop routines, also from within, and let them throw.
 */
#include "engine/core/Log.h"
#include "engine/tasks/AsyncOperation.h"
#include "engine/tasks/RoutineRunner.h"
#include "engine/tasks/Waits.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace tasks_test {
using namespace rt;

class Load : public AsyncOperation {
  RT_LOCAL_OBJECT(Load, AsyncOperation)
  using AsyncOperation::Complete;
};

Routine Inner(std::string* text) {
  *text += "(";
  co_yield nullptr;
  *text += ")";
}
// Writes the index before each wait and a dot at the end, so two rounds read "0", "01", "01.". The
// same box is yielded in each round, so one wait object has to serve more than once.
Routine Yield(std::string* text, Box wait, int times) {
  for (int i = 0; i < times; ++i) {
    *text += std::to_string(i);
    co_yield wait;
  }
  *text += ".";
}

TEST(Routine, CanBeSteppedByAnybody) {
  std::string text;
  Routine routine = Yield(&text, WaitSeconds(0.5f), 1);
  EXPECT_EQ(text, "");
  ASSERT_TRUE(routine.MoveNext());
  Ref<WaitForSeconds> wait = Cast<WaitForSeconds>(routine.GetCurrent().GetObject());
  ASSERT_TRUE(wait);
  EXPECT_EQ(wait->GetSeconds(), 0.5f);
  EXPECT_FALSE(routine.MoveNext());
  EXPECT_FALSE(routine.MoveNext());
  EXPECT_EQ(text, "0.");
  Ref<Enumerator> dropped = Yield(&text, routine, 9);
  dropped->MoveNext();
  EXPECT_TRUE(Is<Enumerator>(dropped->GetCurrent().GetObject()));
}

TEST(Routine, WaitsForWhatItYields) {
  struct Case {
    const char* name;
    Box wait;
    std::string after[4];  // the text after the start and each frame of a tenth of a second
  };
  // A wait of 0.2 seconds ends in frame 2 and the next one would end in frame 4, so those rows get
  // no dot. The physics row passes both waits in frame 1. The condition, once true in frame 2,
  // does not hold up the second wait.
  const Case cases[] = {
      {"one frame", nullptr, {"0", "01", "01.", "01."}},
      {"any other value", 5, {"0", "01", "01.", "01."}},
      {"scaled seconds", WaitSeconds(0.2f), {"0", "0", "01", "01"}},
      {"real seconds", New<WaitForRealSeconds>(0.2f), {"0", "0", "01", "01"}},
      {"end of frame", New<WaitForEndOfFrame>(), {"0", "01", "01.", "01."}},
      {"physics step", New<WaitForPhysicsStep>(), {"0", "01.", "01.", "01."}},
      {"condition", New<WaitUntil>([] { return Time::GetFrameCount() >= 2; }), {"0", "0", "01.", "01."}},
  };
  for (const Case& each : cases) {
    TestLoop loop;
    std::string text;
    Ref<RoutineRunner> runner = New<RoutineRunner>();
    Ref<RunningRoutine> running = runner->Start(Yield(&text, each.wait, 2));
    EXPECT_EQ(text, each.after[0]) << each.name;
    for (int frame = 1; frame < 4; ++frame) {
      loop.Step(0.1);
      EXPECT_EQ(text, each.after[frame]) << each.name << ", frame " << frame;
    }
    EXPECT_EQ(running->IsDone(), text.ends_with(".")) << each.name;
    runner->StopAll();
  }
}

TEST(Routine, WaitsForOthersAndForOperations) {
  TestLoop loop;
  std::string text;
  Ref<RoutineRunner> runner = New<RoutineRunner>();
  Ref<Load> load = New<Load>();
  Ref<RunningRoutine> loading = runner->Start(Yield(&text, load, 1));
  Ref<RunningRoutine> last = runner->Start(Yield(&text, loading, 1));
  runner->Start(Yield(&text, Inner(&text), 1));
  // The yielded Inner is begun at once as well, so its bracket is there before any frame.
  EXPECT_EQ(text, "000(");
  loop.Step();
  EXPECT_EQ(text, "000().");
  load->AddCompleted([&](const Ref<AsyncOperation>& done) { text += done == load ? "!" : "?"; });
  load->Complete();
  // Added after completion, this callback is called at once. Both marks stand before the dots in
  // the text below, so the waiting routines go on when the loop turns, not inside Complete().
  load->AddCompleted([&](auto&) { text += "!"; });
  EXPECT_EQ(load->GetProgress(), 1);
  struct Awaiting {
    static Task<> Run(Ref<Load> load, Ref<RunningRoutine> last, std::string* text) {
      co_await load;
      co_await last;
      *text += "#";
    }
  };
  loop.Run(Awaiting::Run(load, last, &text));
  EXPECT_EQ(text, "000().!!..#");

  const TaskSource<int> answer;
  runner->Start(Yield(&text, answer.GetTask(), 1));
  loop.Step();
  EXPECT_TRUE(text.ends_with("0")) << text;
  answer.SetResult(7);
  loop.Step();
  EXPECT_TRUE(text.ends_with("0.")) << text;
}

TEST(Routine, CanBeStoppedAndGoOn) {
  TestLoop loop;
  std::string text;
  Ref<RoutineRunner> runner = New<RoutineRunner>();
  Routine routine = Yield(&text, nullptr, 3);
  Ref<RunningRoutine> first = runner->Start(routine);
  Task<> end = first->GetTask();
  runner->Stop(routine);
  EXPECT_EQ(end.GetStatus(), TaskStatus::Cancelled);
  EXPECT_TRUE(end.GetError());
  loop.Step();
  EXPECT_EQ(text, "0");
  // Stopping cancelled the task of the first start, but the routine kept its place, so this start
  // goes on with "1".
  runner->Start(routine);
  EXPECT_EQ(text, "01");
  struct Suicide {
    static Routine Run(RoutineRunner* runner, std::string* text) {
      co_yield nullptr;
      runner->StopAll();
      *text += "x";
      co_yield nullptr;
      *text += "y";
    }
  };
  runner->Start(Suicide::Run(runner.Get(), &text));
  loop.Step();
  loop.Step();
  // The first step adds "2" and then "x": StopAll() lets the part that is running reach its next
  // yield. After that neither "y" nor a dot can follow.
  EXPECT_EQ(text, "012x");
}

TEST(Routine, AnErrorEndsItAlone) {
  auto fail = [](int frames) -> Routine {
    for (int i = 0; i < frames; ++i) co_yield nullptr;
    throw IOException("broken");
  };
  TestLoop loop;
  LogCapture log;
  std::string text;
  Ref<RoutineRunner> runner = New<RoutineRunner>();
  runner->Start(fail(1));
  Task<> awaited = runner->Start(fail(1))->GetTask();
  runner->Start(Yield(&text, nullptr, 1));
  loop.Step();
  EXPECT_EQ(text, "0.");
  EXPECT_THROW(awaited.GetResult(), IOException);
  // Two routines failed but one error is logged: the other one's task was asked for, and
  // GetResult() throws it there.
  EXPECT_EQ(log.Lines(LogType::Exception), std::vector<std::string>{"IOException: broken"});
  // The first step fails before anybody can ask for the task.
  EXPECT_THROW(loop.Run(runner->Start(fail(0))->GetTask()), IOException);
}

TEST(Routine, MayBeStoppedWhileAnErrorEndsIt) {
  struct Failing {
    static Routine Run(Action<> first) {
      co_yield nullptr;
      first();
      throw IOException("broken");
    }
    static Routine Await(Routine inner, std::shared_ptr<void> last) { co_yield inner; }
  };
  TestLoop loop;
  LogCapture log;
  Ref<RoutineRunner> runner = New<RoutineRunner>();
  // Takes any arguments because it serves both as an action without any and as the deleter of a
  // shared_ptr, which passes the pointer. That deleter runs for a null pointer too, once the
  // routine's frame lets go of it.
  auto stop = [&](auto...) { runner->StopAll(); };
  // By what dies with the routine that waits for the failing one.
  runner->Start(Failing::Await(Failing::Run([] {}), std::shared_ptr<void>(nullptr, stop)));
  loop.Step();
  // By itself: its task is cancelled then, and the error goes to the log.
  Task<> awaited = runner->Start(Failing::Run(stop))->GetTask();
  loop.Step();
  EXPECT_THROW(awaited.GetResult(), OperationCanceledException);
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 2u);
}

}  // namespace tasks_test
