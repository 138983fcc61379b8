/*
 * Checks how a running task ends and who hears of it, for tasks ended by hand, by an awaited
 * operation and by a Quillfox instruction, then for the component that keeps tasks by name and for
 * results that carry a task. Callbacks made by Note append to one string of the fixture, so a
 * single comparison shows both which of them ran and in what order. Where a test goes on with that
 * string, it empties it first or expects the sum.
 */
#include "engine/scene/SceneManager.h"
#include "engine/tasks/TaskSource.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/ResultWithOptionTask.h"
#include "world/simworld/entity/running-tasks/RunningTaskMan.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;
using Reason = RunningTask::FinishReason;
using Policy = RunningTask::CallbackPolicy;
using AddPolicy = RunningTask::AddPolicy;

// Takes that many evaluations.
class Steps : public Quillfox::BasicInstruction {
  RT_LOCAL_OBJECT(Steps, Quillfox::BasicInstruction)
  explicit Steps(int count) : _count(count) {}

 protected:
  Quillfox::EvalResult OnEvaluate(const Quillfox::TimeSession&) override {
    // Steps(2) is Running with 1 left and Success with 0. A count of 0 or less succeeds at the
    // first evaluation, as 1 does.
    return --_count > 0 ? Quillfox::EvalResult::Running : Quillfox::EvalResult::Success;
  }

 private:
  int _count;
};

class RunningTasks : public testing::Test {
 protected:
  // Runs before the members are destroyed, so whatever the reset sets off still finds the loop,
  // the log and the string that callbacks write to.
  ~RunningTasks() override { rt::SceneManager::Reset(); }
  rt::Action<> Note(std::string text) {
    return [this, text] { heard += text; };
  }
  // Hears how the task ends.
  template <class T>
  Ref<T> Watch(Ref<T> task) {
    task->AddFinishCallback(Note("success "), Policy::OnSucess);
    task->AddFinishCallback(Note("error "), Policy::OnError);
    task->AddFinishCallback(Note("cancelled "), Policy::OnCancelled);
    return task;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  std::string heard;
};

TEST_F(RunningTasks, CallThoseWhoWaitForTheirReasonOnce) {
  const auto task = Watch(New<RunningTaskManual>("walk"));
  // Registered ahead of the next listener: if the throw got through, that one would not be heard.
  // It ends in the log instead.
  task->AddFinishCallback([] { throw rt::Exception("a listener's own trouble"); }, Policy::All);
  task->AddFinishCallback(
      [&] {
        task->Cancel();
        task->AddFinishCallback(Note("late "), Policy::All);
      },
      Policy::All);
  task->AddFinishCallback(nullptr, Policy::All);
  task->ManualFinish(Reason::ErrorEncountered);
  EXPECT_TRUE(task->GetIsFinished());
  EXPECT_EQ(heard, "error late ");
  EXPECT_TRUE(log.Contains("a listener's own trouble"));
  task->Cancel();
  // After the end the policy no longer counts: this callback asks for success, the task ended with
  // an error, and still it is called at once.
  task->AddFinishCallback(Note("at once"), Policy::OnSucess);
  EXPECT_EQ(heard, "error late at once");
}

TEST_F(RunningTasks, EndAsTheirOperationDoes) {
  struct Case {
    void (*end)(const rt::TaskSource<>&);
    const char* heard;
  };
  const Case cases[] = {{[](auto& source) { source.SetResult(); }, "success "},
                        {[](auto& source) { source.SetCancelled(); }, "cancelled "},
                        {[](auto& source) { source.SetError(rt::IOException("no way")); }, "error "}};
  for (const Case& c : cases) {
    const rt::TaskSource<> operation;
    const auto cancel = New<rt::CancelSource>();
    const rt::CancelToken token = cancel->GetToken();
    const auto task = Watch(New<RunningTaskAsync>("load", operation.GetTask(), cancel));
    EXPECT_FALSE(task->GetIsFinished());
    c.end(operation);
    EXPECT_EQ(std::exchange(heard, ""), c.heard);
    // The source is cancelled after each kind of end, success included, so whatever else hangs on
    // its token is told to stop as well.
    EXPECT_TRUE(token.IsCancelled());
  }
  EXPECT_TRUE(log.Contains("no way"));
  const rt::TaskSource<> operation;
  Watch(New<RunningTaskAsync>("load", operation.GetTask()))->Cancel();
  operation.SetResult();
  EXPECT_EQ(heard, "cancelled ");
  EXPECT_THROW(New<RunningTaskAsync>("load", rt::Task<>()), rt::ArgumentNullException);
}

TEST_F(RunningTasks, FollowAndStopInstructions) {
  using namespace Quillfox::Lib;
  const auto object = New<rt::SceneObject>("fish");
  const auto unit = InstructionsRunner::GetUnit(object);
  const auto run = unit->AddInstruction(New<Steps>(2));
  const auto stopped = unit->AddInstruction(New<Steps>(2));
  const auto task = Watch(New<RunningTaskQuilox>("swim", run));
  Watch(New<RunningTaskQuilox>("dive", stopped))->Cancel();
  EXPECT_EQ(std::exchange(heard, ""), "cancelled ");
  EXPECT_TRUE(loop.RunUntil([&] { return task->GetIsFinished(); }, 10));
  EXPECT_EQ(heard, "success ");
  EXPECT_TRUE(New<RunningTaskQuilox>("swim", run)->GetIsFinished());
}

TEST_F(RunningTasks, AreOneOfANameOnAnObject) {
  const auto object = New<rt::SceneObject>("fish");
  const auto man = object->AddComponent<RunningTaskMan>();
  const auto first = Watch(New<RunningTaskManual>("swim"));
  man->AddTask(first, AddPolicy::Empty);
  const auto refused = New<RunningTaskManual>("swim");
  man->AddTask(refused, AddPolicy::Empty);
  EXPECT_TRUE(refused->GetIsFinished());
  EXPECT_EQ(man->GetTask("swim"), first);
  const auto second = New<RunningTaskManual>("swim");
  man->AddTask(second, AddPolicy::OverrideSameName);
  EXPECT_EQ(heard, "cancelled ");
  EXPECT_EQ(man->GetTask("swim"), second);
  second->ManualFinish(Reason::Success);
  EXPECT_FALSE(man->GetTask("swim"));
  // One that is over before it comes takes no place.
  man->AddTask(second, AddPolicy::Empty);
  EXPECT_FALSE(man->GetTask("swim"));

  heard = "";
  for (const char* name : {"a", "b", "c"}) {
    const auto task = New<RunningTaskManual>(name);
    task->AddFinishCallback(Note(name), Policy::OnCancelled);
    man->AddTask(task, AddPolicy::Empty);
  }
  man->CancelTask("b");
  man->CancelTask("nobody");
  // This one begins anew whenever it is cancelled.
  rt::Action<> again = [&] {
    const auto task = New<RunningTaskManual>("again");
    task->AddFinishCallback(again, Policy::OnCancelled);
    man->AddTask(task, AddPolicy::Empty);
  };
  object->SetActive(false);
  // b was cancelled by name, a and c by the deactivation. The task that begins anew is not there
  // yet; with it, each cancelling brings the next task, which the manager has to notice and log
  // instead of going on forever.
  EXPECT_EQ(heard, "bca");
  object->SetActive(true);
  again();
  object->SetActive(false);
  EXPECT_TRUE(log.Contains("as fast as they are cancelled"));
  // The lambda reads this variable each time it runs. With null in it, a task begun from now on
  // gets a null callback, which is accepted, and the chain of new beginnings ends before the
  // object goes.
  again = nullptr;
  object->DestroyImmediate();
}

TEST_F(RunningTasks, CarryOnWhatAResultHasBegun) {
  using Result = ResultWithOptionTask<int>;
  const auto task = New<RunningTaskManual>("walk");
  const Result atOnce(1), later(2, task), failed(Ref<IError>(New<StringError>(rt::Box(404))));
  EXPECT_EQ(failed.GetError()->ToString(), "404");
  auto isOdd = [](const int& value) { return value % 2 == 1; };
  // Without a task there is nothing to wait for, so even Policy::None calls at once.
  atOnce.Then(Note("a"), Policy::None);
  later.Then(Note("b"), Policy::OnSucess);
  failed.IfThen(Note("x"), Policy::All);
  // A failed result hands 0 to the condition, so c is heard. Without a condition, as one line
  // above, nothing runs.
  failed.IfThen([](const int& value) { return value == 0; }, Note("c"), Policy::All);
  later.IfThen(isOdd, Note("x"), Policy::All);
  EXPECT_EQ(heard, "ac");
  task->ManualFinish(Reason::Success);
  EXPECT_EQ(heard, "acb");
  EXPECT_EQ(later.ToOtherType(std::string("two")).GetTask(), task);
  EXPECT_THROW(atOnce.Then(nullptr, Policy::All), rt::ArgumentNullException);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
