/*
 * Tests the casters through the public Cast calls: changing and nested sends, queries with early,
 * late and cancelled answers, and the unloading of a module that registered handlers. The
 * fixture's handlers append to calls, so a single string shows who was called and in which order.
 * Processor leaves its latest unfinished answer in pending, for a test to complete by hand. Each
 * test starts with the module steps registered anew and ends with the cleaner.
 */
#include "engine/core/Log.h"
#include "engine/modules/ModuleLoader.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/cast/Cast.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace cast_test {
using namespace ZQV;
using ::Kestrum::Brio::KSJsonObject;
using rt::LogType;
using rt::New;
using rt::Ref;

enum class StoryEvent { SceneReady, Quit };
RT_ENUM(StoryEvent, SceneReady, Quit)

class CastTest : public testing::Test {
 protected:
  void SetUp() override {
    Bootstrapper::ClearEverything();
    Impl::ModuleSteps::AddStarts();
  }
  void TearDown() override { Impl::Cleaner::Execute(); }
  // A handler that notes its name.
  Cast::Handler Note(std::string name) {
    return [this, name] { calls += name + " "; };
  }
  rt::LogCapture log;
  rt::TestLoop loop;
  std::string calls;
};

struct Listener : rt::Object {
  RT_LOCAL_OBJECT(Listener)
  void OnQuit() { heard += "quit "; }
  void OnReady(const rt::Box& data) { heard += "ready:" + data.ToString() + " "; }
  std::string heard;
};

TEST_F(CastTest, SendsReachListenersOfTheKey) {
  EXPECT_FALSE(Cast::TrySend("Story", "Quit"));
  EXPECT_FALSE(Cast::Get("Story", false));
  Ref<Cast::ICaster> caster = Cast::Get("Story");
  EXPECT_EQ(Cast::Get("Story"), caster);

  auto listener = New<Listener>();
  // Adding everything twice must not double the calls: heard holds one quit and one ready at the
  // end.
  for (int i = 0; i < 2; ++i) {
    caster->Add(StoryEvent::Quit, {listener, &Listener::OnQuit});
    caster->Add("SceneReady", {rt::WeakRef(listener), &Listener::OnReady});
  }
  EXPECT_TRUE(Cast::TrySend("Story", "Quit", 5));
  EXPECT_TRUE(Cast::TrySend("Story", StoryEvent::SceneReady, 5));
  EXPECT_FALSE(caster->Send("Other"));
  Cast::TryRemove("Story", "Quit", {listener, &Listener::OnQuit});
  EXPECT_FALSE(caster->Send("Quit"));
  EXPECT_EQ(listener->heard, "quit ready:5 ");
  // Marking this module dead takes out its remaining handler, and the empty list goes with it.
  Cast::SetDead(Listener::StaticType().GetModule().GetHash(), true);
  EXPECT_NE(caster->AsObject().ToString().find("EventInfos: 0\n"), std::string::npos) << "a key nobody hears is kept";

  Cast::Kill(caster);
  EXPECT_FALSE(Cast::Get("Story", false));
  EXPECT_FALSE(caster->Send("SceneReady"));
}

// The first send calls once, the thrower and added, which joined during the walk; last is removed
// before its turn. The second calls the thrower and added, which makes two exceptions in all.
TEST_F(CastTest, TheListOfListenersMayChangeDuringASend) {
  auto caster = Cast::GetDefault();
  Cast::Handler last = Note("last"), added = Note("added"), once;
  once = [&] {
    calls += "once ";
    caster->Remove("key", once);
    caster->Remove("key", last);
    caster->Add("key", added);
  };
  caster->Add("key", once);
  caster->Add("key", [] { throw rt::IOException("not me"); });
  caster->Add("key", last);
  EXPECT_TRUE(caster->Send("key"));
  EXPECT_TRUE(caster->Send("key"));
  EXPECT_EQ(calls, "once added added ");
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 2u);

  calls.clear();
  // Removing the whole key ends the walked list, so second lands in a new one and waits for the
  // next send.
  caster->Add("step", [&] {
    calls += "first ";
    caster->Remove("step");
    caster->Add("step", Note("second"));
  });
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(caster->Send("step"));
  EXPECT_EQ(calls, "first second ") << "one send for each step";

  calls.clear();
  // Clearing ends this send before last is reached, and the send returns false because no listener
  // is left.
  caster->Add("all", [&] { caster->ClearAll(); });
  caster->Add("all", last);
  EXPECT_FALSE(caster->Send("all"));
  EXPECT_EQ(calls, "");
  once = nullptr;
}

TEST_F(CastTest, SendsWithinEachOtherEndAtALimit) {
  auto caster = Cast::GetDefault();
  int depth = 0;
  // Each call sends again from within. The 255th handler's own send throws, and the guard around
  // that handler logs it, so one exception appears and the outer sends finish.
  caster->Add("key", [&] {
    ++depth;
    caster->Send("key");
  });
  caster->Send("key");
  EXPECT_EQ(depth, 255);
  ASSERT_EQ(log.Lines(LogType::Exception).size(), 1u);
  EXPECT_EQ(log.Lines(LogType::Exception)[0].find("StackOverflowException"), 0u);
}

// Answers by its data: none gives a null answer, the text fail throws, and otherwise it returns
// the data at once or, when asynchronous, an open answer.
class Processor : public rt::Object, public Cast::IQueryProcessor {
  RT_LOCAL_OBJECT(Processor, Cast::IQueryProcessor)
  explicit Processor(bool isAsync) : isAsync(isAsync) {}
  bool IsAsync() const override { return isAsync; }
  Ref<Cast::Answer> Process(const Ref<KSJsonObject>& data, const rt::CancelToken&) override {
    if (!data) return nullptr;
    if (data->AsString() == "fail") throw rt::IOException("failed");
    if (isAsync) return pending = New<Cast::Answer>();
    return New<Cast::Answer>(New<Cast::AnswerResult>(true, data));
  }
  bool isAsync;
  Ref<Cast::Answer> pending;
};

TEST_F(CastTest, QueriesAreAnsweredByTheProcessorOfTheirKey) {
  auto caster = Cast::GetDefault();
  caster->AddQueryProcessor("echo", New<Processor>(false));
  EXPECT_THROW(caster->AddQueryProcessor("echo", New<Processor>(false)), rt::InvalidOperationException);
  EXPECT_THROW(caster->Query(""), rt::ArgumentNullException);

  EXPECT_EQ(caster->Query("echo", 5)->GetResult()->AsInt(), 5);
  rt::OrderedMap<std::string, int> request{{"id", 7}};
  EXPECT_EQ(caster->Query("echo", request)->GetResult()->ToString(), R"({"id":7})");

  // A key without a processor and a processor that returns null must look the same: done,
  // unsuccessful and without an exception.
  Ref<Cast::Answer> missing = caster->Query("nobody"), none = caster->Query("echo");
  for (auto& answer : {missing, none}) {
    EXPECT_TRUE(answer->IsDone() && !answer->GetSuccess() && !answer->GetException());
    EXPECT_TRUE(answer->GetResult()->GetRaw().IsEmpty());
  }
  EXPECT_TRUE(log.Contains("未注册名为nobody请求处理对象。"));
  EXPECT_TRUE(rt::IsError<rt::IOException>(caster->Query("echo", "fail")->GetException()));

  std::exception_ptr wrongKind = loop.Run(caster->QueryAsync("echo", {}, 5))->GetException();
  EXPECT_EQ(rt::MessageOf(wrongKind), "名为echo的请求为同步方法，请改用Query请求");
  caster->RemoveQueryProcessor("echo");
  EXPECT_FALSE(caster->Query("echo", 5)->GetSuccess());
}

TEST_F(CastTest, LateAnswersArriveOnceAndNotAfterACancellation) {
  auto caster = Cast::GetDefault();
  auto processor = New<Processor>(true);
  caster->AddQueryProcessor("later", processor);
  auto five = New<Cast::AnswerResult>(true, 5), six = New<Cast::AnswerResult>(true, 6);

  auto answer = caster->QueryAsync("later", {}, "x");
  EXPECT_FALSE(answer.IsCompleted());
  processor->pending->SetResult(five);
  processor->pending->SetResult(six);
  EXPECT_EQ(answer.GetResult()->GetResult()->AsInt(), 5);

  std::string heard;
  caster->QueryCallback(
      "later", [&](const Ref<Cast::Answer>& done) { heard += done->GetResult()->ToString(); }, "x");
  processor->pending->SetResult(six);
  EXPECT_EQ(heard, "6");

  auto source = New<rt::CancelSource>();
  auto cancelled = caster->QueryAsync("later", source->GetToken(), "x");
  source->Cancel();
  // The processor answers after the cancellation, which must not change the result.
  processor->pending->SetResult(five);
  // This token is cancelled before the request, so the processor is not asked at all.
  auto refused = caster->QueryAsync("later", source->GetToken(), "x");
  for (auto& task : {cancelled, refused}) {
    EXPECT_FALSE(task.GetResult()->GetSuccess());
    EXPECT_EQ(rt::MessageOf(task.GetResult()->GetException()), "名为later的请求token取消");
  }
  EXPECT_EQ(rt::MessageOf(caster->Query("later", "x")->GetException()),
            "名为later的请求为异步方法，请改用QueryAsync请求");
}

// Whoever was sent to hears nothing from the moment on when its module is marked dead, and the module can go.
TEST_F(CastTest, AGamesHandlersGoWithItsModule) {
  std::vector<uint8_t> image = ReadGame("postman");
  for (int round = 0; round < 2; ++round) {
    Ref<rt::Module> game = rt::ModuleLoader::Load(image);
    // Undoes the mark that the previous round set, since the same image is loaded again.
    Cast::SetDead(game->GetHash(), false);
    auto caster = Cast::GetDefault();
    calls.clear();
    bool ends = false;
    caster->Add("mail", [&] {
      calls += "own ";
      if (ends) Cast::SetDead(game->GetHash(), true);
    });
    caster->Add("report", [this](const rt::Box& data) { calls += data.ToString() + "; "; });
    Ref<rt::Object> entry = game->FindType("Hotfix_postman.AppBehaviour")->Make();
    rt::Type::Invoke(*entry, "Start", {});
    caster->Send("mail", 5);
    // Each mail handler sends its report before the next one runs, so calls shows the order of
    // registration, the test's own first.
    EXPECT_EQ(calls, "own method 5; function 5; lambda; ");
    EXPECT_TRUE(caster->Query("ask", 1)->GetSuccess());

    // A send that is under way skips those who die.
    calls.clear();
    ends = true;
    // The test's own handler marks the module dead while this send is walking, so the module's
    // three handlers behind it are skipped.
    caster->Send("mail", 5);
    EXPECT_EQ(calls, "own ");
    EXPECT_FALSE(caster->Query("ask", 1)->GetSuccess());

    // Lets go of the module's object before the unload, which is expected to succeed.
    entry = nullptr;
    auto report = rt::ModuleLoader::Unload(game);
    ASSERT_TRUE(report);
    EXPECT_TRUE(report->succeeded) << (report->holders.empty() ? "" : report->holders[0]);
    // The mail handler refers to game and ends of this round and must go before they do.
    caster->ClearAll();
  }
}

TEST_F(CastTest, TheResetEmptiesEverythingAndItStartsAgain) {
  auto old = Cast::GetDefault();
  old->Add("key", Note("old"));
  // The mark on 5 is there to show that the reset forgets dead modules as well.
  Cast::SetDead(5, true);
  Impl::Cleaner::Execute();
  EXPECT_FALSE(old->Send("key"));
  EXPECT_TRUE(Cast::IsAlive(5));
  EXPECT_FALSE(Cast::Get(Cast::DEFAULT_CASTER_NAME, false));
  Cast::GetDefault()->Add("key", Note("new"));
  EXPECT_TRUE(Cast::TrySend(Cast::DEFAULT_CASTER_NAME, "key"));
  EXPECT_EQ(calls, "new ");
  // With the starts cleared as well, no default caster can be had any more.
  Bootstrapper::ClearEverything();
  Impl::Cleaner::Execute();
  EXPECT_FALSE(Cast::GetDefault());
}

TEST_F(CastTest, AnAskerMayAskAgainWhenItIsAnswered) {
  auto caster = Cast::GetDefault();
  auto processor = New<Processor>(true);
  caster->AddQueryProcessor("ask", processor);
  // The callback runs inside SetResult below. Asking again there makes the processor replace
  // pending while the old answer is still completing, so the last check sees the new, open one.
  caster->QueryCallback(
      "ask", [&](const Ref<Cast::Answer>&) { caster->QueryCallback("ask", nullptr, 2); }, 1);
  processor->pending->SetResult(New<Cast::AnswerResult>(true, 1));
  EXPECT_FALSE(processor->pending->IsDone());
}

// Completes its open answer from the destructor, so it must have been asked once before it dies.
class FailingAtItsEnd : public Processor {
  RT_LOCAL_OBJECT(FailingAtItsEnd, Processor)
  FailingAtItsEnd() : Processor(true) {}
  ~FailingAtItsEnd() override { pending->SetResult(New<Cast::AnswerResult>(false, nullptr)); }
};

TEST_F(CastTest, AProcessorThatDiesMayMakeSomebodyAsk) {
  for (bool all : {true, false}) {
    auto caster = Cast::Get("Story");
    int refusals = 0;
    for (const char* key : {"a", "b", "c"}) {
      caster->AddQueryProcessor(key, New<FailingAtItsEnd>());
      auto askAll = [&](const Ref<Cast::Answer>&) {
        // Counts just the refusals without an exception. A processor still registered would refuse
        // this synchronous call with an error, so three askers times three keys give 9 only when
        // all have left the map first.
        for (const char* other : {"a", "b", "c"}) refusals += !caster->Query(other)->GetException();
      };
      caster->QueryCallback(key, askAll, 1);
    }
    all ? Cast::Kill("Story") : caster->Clear(FailingAtItsEnd::StaticType().GetModule().GetHash());
    EXPECT_EQ(refusals, 9);
  }
}

}  // namespace cast_test
