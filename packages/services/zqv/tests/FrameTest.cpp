#include "engine/core/Event.h"
#include "engine/core/Log.h"
#include "foundation/core3d/SecureAction.h"
#include "foundation/ks-brio/Destroyable.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/EaseEvaluatorManager.h"
#include "services/zqv/IYieldableAndAwaitable.h"
#include "services/zqv/InitUtil.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/NimboHotfixException.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace zqv_test {
using namespace ZQV;
using rt::LogType;
using rt::New;
using rt::Ref;
using Lines = std::vector<std::string>;

class StartTest : public testing::Test {
 protected:
  void SetUp() override { Bootstrapper::ClearEverything(); }
  rt::LogCapture log;
  bool initialized = false;
};

TEST_F(StartTest, RunsOnFirstUseAndIsTriedAgainAfterAFailure) {
  EXPECT_FALSE(InitUtil::CheckInit(initialized, "Post"));
  EXPECT_EQ(log.Lines(), Lines{"没有初始化，无法执行启动器: Post"});
  log.Clear();

  Bootstrapper::Add("Other", [] {});
  EXPECT_FALSE(InitUtil::CheckInit(initialized, "Post"));
  EXPECT_EQ(log.Lines(), Lines{"[3D] ZQV. Bootstrapper 失败: 无法找到名为Post的bootstrapper!"});
  log.Clear();

  int runs = 0;
  Bootstrapper::Add("Post", [&] {
    if (++runs == 1) throw rt::IOException("no post today");
  });
  EXPECT_FALSE(InitUtil::CheckInit(initialized, "Post"));
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);
  log.Clear();
  EXPECT_TRUE(InitUtil::CheckInit(initialized, "Post"));
  EXPECT_TRUE(InitUtil::CheckInit(initialized, "Post"));
  EXPECT_EQ(runs, 2);
  EXPECT_EQ(log.Lines(), (Lines{"[3D] ZQV. Bootstrapper Execute: Post", "[3D] ZQV. Bootstrapper Success: Post"}));
}

TEST_F(StartTest, TakesTheNewestActionOfAName) {
  std::string runs;
  Bootstrapper::Add("Post", [&] { runs += "old "; });
  Bootstrapper::Add("Post", [&] { runs += "new "; });
  EXPECT_EQ(log.Lines(LogType::Warning), Lines{"重复添加启动器：Post"});
  EXPECT_TRUE(Bootstrapper::Execute("Post"));
  EXPECT_TRUE(Bootstrapper::Execute("Post"));
  EXPECT_EQ(runs, "new new ");
}

std::string cleaned;

TEST_F(StartTest, AFailingStepDoesNotStopTheReset) {
  Impl::ModuleSteps cast(
      "Cast", [] {}, [] { cleaned += "Cast "; });
  Impl::ModuleSteps log_(
      "Log", [] {},
      [] {
        cleaned += "Log ";
        throw rt::IOException("stuck");
      });
  Impl::ModuleSteps cheat(
      "Cheat", [] {}, [] { cleaned += "Cheat "; });
  cleaned.clear();
  EaseEvaluatorManager::Add(nullptr);
  Impl::Cleaner::Execute();
  EXPECT_EQ(cleaned, "Log Cast Cheat ");
  EXPECT_TRUE(EaseEvaluatorManager::GetEaseEvaluators().empty());
  Lines lines = log.Lines();
  EXPECT_EQ(lines[0], "[Sweeper] ZQV: Log");
  EXPECT_EQ(lines[1].find("IOException: stuck"), 0u);
  EXPECT_EQ(lines[2].find("[Sweeper] ZQV: Log, Elapsed: "), 0u);
  EXPECT_EQ(lines.back().find("[Sweeper] ZQV Cleaner Elapsed: 0."), 0u);
}

class Operation : public rt::Object, public IYieldableAndAwaitable {
  RT_LOCAL_OBJECT(Operation, IYieldableAndAwaitable)
  void AddComplete(rt::Action<> handler) override { _complete.Add(std::move(handler)); }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }
  bool IsDone() const override { return _done; }
  void Finish() {
    _done = true;
    _complete.Raise();
  }

 private:
  bool _done = false;
  rt::Event<> _complete;
};
class Failing : public Operation, public IYieldableAndAwaitableVoidResult {
  RT_LOCAL_OBJECT(Failing, Operation, IYieldableAndAwaitableVoidResult)
  void GetResult() override { throw rt::IOException("failed"); }
};
class Counting : public Operation, public IYieldableAndAwaitableResult {
  RT_LOCAL_OBJECT(Counting, Operation, IYieldableAndAwaitableResult)
  rt::Box GetResult() override { return 5; }
};
// Another thread ends it while somebody begins to wait.
class EndingMeanwhile : public Counting {
  RT_LOCAL_OBJECT(EndingMeanwhile, Counting)
  void AddComplete(rt::Action<> handler) override {
    Finish();
    Counting::AddComplete(std::move(handler));
  }
};

rt::Task<rt::Box> AwaitIt(Ref<Operation> operation) { co_return co_await operation; }

TEST(Awaiting, EndsWithTheOperationAndItsResult) {
  rt::TestLoop loop;
  auto counting = New<Counting>();
  rt::Task<rt::Box> first = AwaitIt(counting), second = AwaitIt(counting);
  EXPECT_FALSE(first.IsCompleted());
  counting->Finish();
  EXPECT_EQ(first.GetResult(), rt::Box(5));
  EXPECT_EQ(second.GetResult(), rt::Box(5));
  EXPECT_EQ(AwaitIt(counting).GetResult(), rt::Box(5));
  EXPECT_TRUE(AwaitIt(nullptr).GetResult().IsEmpty());
  EXPECT_EQ(AwaitIt(New<EndingMeanwhile>()).GetResult(), rt::Box(5));

  auto failing = New<Failing>();
  rt::Task<rt::Box> failed = AwaitIt(failing);
  failing->Finish();
  EXPECT_THROW(failed.GetResult(), rt::IOException);
}

rt::Routine YieldBoth(Ref<Operation> operation, rt::Task<> task, std::string* steps) {
  co_yield IYieldableAndAwaitableExtensions::Yield(operation);
  *steps += "operation ";
  co_yield New<TaskYielder>(task);
  *steps += "task ";
  co_yield New<TaskYielder>(rt::Task<>());
  *steps += "none ";
}

TEST(Yielding, WaitsForOperationsAndForTasksThatFail) {
  auto operation = New<Operation>();
  rt::TaskSource<> source;
  std::string steps;
  rt::Routine routine = YieldBoth(operation, source.GetTask(), &steps);
  auto step = [&] {
    return routine.MoveNext() && rt::Cast<rt::CustomWait>(routine.GetCurrent().GetObject())->MoveNext();
  };
  EXPECT_TRUE(step());
  operation->Finish();
  EXPECT_FALSE(rt::Cast<rt::CustomWait>(routine.GetCurrent().GetObject())->MoveNext());
  EXPECT_TRUE(step());
  source.SetError(rt::IOException("lost"));
  EXPECT_FALSE(rt::Cast<rt::CustomWait>(routine.GetCurrent().GetObject())->MoveNext());
  EXPECT_FALSE(step());
  EXPECT_FALSE(routine.MoveNext());
  EXPECT_EQ(steps, "operation task none ");
  EXPECT_THROW(source.GetTask().GetResult(), rt::IOException);
}

TEST(CompleteCallbacks, GoDeadWithTheirOwner) {
  auto operation = New<Operation>();
  auto gone = New<::Kestrum::Brio::SimpleDestroyable>(), alive = New<::Kestrum::Brio::SimpleDestroyable>();
  std::string calls;
  auto add = [&](const Ref<::Kestrum::Brio::IDestroyable>& owner, std::string name) {
    IYieldableAndAwaitableExtensions::AddCompleteCallback(
        operation, owner, rt::Action<Ref<Operation>>([&calls, name, &operation](Ref<Operation> done) {
          calls += name + (done == operation ? "! " : "? ");
        }));
  };
  add(gone, "gone");
  add(alive, "alive");
  gone->Dispose();
  operation->Finish();
  add(alive, "late");
  EXPECT_EQ(calls, "alive! late! ");
}

TEST(CompleteCallbacks, GoDeadWithTheirModule) {
  using Callback = ::Kestrum::Zaziv::Core3D::SecureAction<Ref<Operation>>;
  rt::LogCapture log;
  auto operation = New<Operation>();
  std::string calls;
  Ref<Callback> callbacks[] = {Callback::Create([&](Ref<Operation>) { calls += "gone "; }),
                               Callback::Create([](Ref<Operation>) { throw rt::IOException("not me"); }),
                               Callback::Create([&](Ref<Operation>) { calls += "alive "; })};
  for (auto& callback : callbacks) IYieldableAndAwaitableExtensions::AddCompleteCallback(operation, callback);
  callbacks[0]->Dispose();
  operation->Finish();
  EXPECT_EQ(calls, "alive ");
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);
}

struct Evaluator : rt::Object, IEaseEvaluator {
  RT_LOCAL_OBJECT(Evaluator, IEaseEvaluator)
  Evaluator(int ease, float result) : ease(ease), result(result) {}
  bool CanEvaluate(const rt::Box& value) const override { return value == rt::Box(ease); }
  float Evaluate(const rt::Box&, float, float, float t) const override {
    if (result < 0) throw rt::ArgumentException("no such curve");
    return result + t;
  }
  int ease;
  float result;
};

TEST(Easing, AsksEvaluatorsInOrderAndIsLinearWithout) {
  rt::LogCapture log;
  EXPECT_EQ(EaseEvaluatorManager::Evaluate(1, 10, 20, 0.5f), 15);
  for (auto [ease, result] : {std::pair(1, -1.0f), {1, 100.0f}, {1, 200.0f}, {2, -1.0f}})
    EaseEvaluatorManager::Add(New<Evaluator>(ease, result));
  EXPECT_EQ(EaseEvaluatorManager::Evaluate(1, 10, 20, 7), 101);
  EXPECT_EQ(EaseEvaluatorManager::Evaluate(2, 10, 20, 0.5f), 15);
  EXPECT_EQ(EaseEvaluatorManager::Evaluate(3, 10, 20, -1), 10);
  EXPECT_EQ(EaseEvaluatorManager::Evaluate({}, 10, 20, 0.5f), 15);
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 2u);
  EaseEvaluatorManager::ClearEverything();
}

TEST(HotfixException, TellsOfTheOriginalError) {
  ::Kestrum::Nimbo::NimboHotfixException error(std::make_exception_ptr(rt::ArgumentException("bad", "x")));
  EXPECT_EQ(error.GetMessage(), "ArgumentException: bad");
  EXPECT_TRUE(rt::IsError<rt::ArgumentException>(error.GetOriginException()));
}

}  // namespace zqv_test
