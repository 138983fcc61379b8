#include "engine/core/Log.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace tasks_test {
using namespace rt;

TEST(CancelToken, TellsItsSourceAndCallsBack) {
  CancelToken none;
  EXPECT_FALSE(none.CanBeCancelled() || none.IsCancelled());
  Ref<CancelSource> source = New<CancelSource>();
  CancelToken token = source->GetToken();
  EXPECT_EQ(token, source->GetToken());
  EXPECT_FALSE(token == New<CancelSource>()->GetToken());
  EXPECT_NO_THROW(token.ThrowIfCancelled());

  std::string calls;
  token.Register([&] { calls += "a"; });
  CancelRegistration second;
  token.Register([&] { second.Unregister(); });
  second = token.Register([&] { calls += "b"; });
  token.Register([&] { throw IOException("x"); });
  token.Register([&] { calls += token.IsCancelled() ? "c" : "?"; });
  token.Register([&] { throw FormatException("y"); });
  try {
    source->Cancel();
    FAIL();
  } catch (const AggregateException& e) {
    ASSERT_EQ(e.GetInners().size(), 2u);
    EXPECT_TRUE(IsError<FormatException>(e.GetInners()[1]));
  }
  EXPECT_EQ(calls, "ac");
  token.Register([&] { calls += "d"; });
  source->Cancel();
  EXPECT_EQ(calls, "acd");
  try {
    token.ThrowIfCancelled();
    FAIL();
  } catch (const OperationCanceledException& e) {
    EXPECT_EQ(e.GetToken(), token);
  }
}

TEST(CancelSource, MayLoseItsLastReferenceInACallback) {
  Ref<CancelSource> source = New<CancelSource>();
  int calls = 0;
  for (int i = 0; i < 2; ++i) {
    source->GetToken().Register([&] {
      source = nullptr;
      ++calls;
    });
  }
  source->Cancel();
  EXPECT_EQ(calls, 2);
}

TEST(CancelSource, RefusesUseAfterDisposal) {
  Ref<CancelSource> source = New<CancelSource>();
  CancelToken token = source->GetToken();
  token.Register([] { FAIL(); });
  source->Dispose();
  source->Dispose();
  EXPECT_THROW(source->GetToken(), ObjectDisposedException);
  EXPECT_THROW(source->Cancel(), ObjectDisposedException);
  EXPECT_THROW(source->CancelAfter(1), ObjectDisposedException);
  EXPECT_FALSE(token.IsCancelled());
}

TEST(CancelSource, FollowsLinkedTokens) {
  Ref<CancelSource> app = New<CancelSource>();
  Ref<CancelSource> own = New<CancelSource>();
  Ref<CancelSource> linked = CancelSource::Linked({app->GetToken(), CancelToken(), own->GetToken()});
  Ref<CancelSource> disposed = CancelSource::Linked({app->GetToken()});
  CancelToken token = disposed->GetToken();
  disposed->Dispose();
  {
    Ref<CancelSource> dropped = CancelSource::Linked({app->GetToken()});
  }
  own->Cancel();
  EXPECT_TRUE(linked->IsCancelled());
  EXPECT_FALSE(app->IsCancelled());
  app->Cancel();
  EXPECT_FALSE(token.IsCancelled());
  EXPECT_TRUE(CancelSource::Linked({app->GetToken()})->IsCancelled());
}

TEST(CancelSource, CancelsAfterRealTime) {
  TestLoop loop;
  LogCapture log;
  Time::SetTimeScale(0);
  Ref<CancelSource> source = New<CancelSource>();
  CancelToken token = source->GetToken();
  token.Register([] { throw IOException("late"); });
  source->CancelAfter(0.5);
  loop.Step(0.4);
  source->CancelAfter(0.5);
  loop.Step(0.4);
  EXPECT_FALSE(token.IsCancelled());
  loop.Step(0.1);
  EXPECT_TRUE(token.IsCancelled());
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);

  Ref<CancelSource> spared = New<CancelSource>();
  spared->CancelAfter(0.1);
  spared->CancelAfter(-1);
  loop.Step(1);
  EXPECT_FALSE(spared->IsCancelled());

  // The first of three that are due in one frame takes the time of the others away.
  Ref<CancelSource> first = New<CancelSource>(), disposed = New<CancelSource>();
  first->GetToken().Register([&] {
    disposed->Dispose();
    spared->CancelAfter(5);
  });
  for (auto& each : {first, disposed, spared}) each->CancelAfter(0.1);
  log.Clear();
  loop.Step(1);
  EXPECT_FALSE(spared->IsCancelled());
  EXPECT_TRUE(log.Lines().empty());
  spared->Dispose();
}

TEST(CancelToken, EndsWaits) {
  TestLoop loop;
  Ref<CancelSource> source = New<CancelSource>();
  Task<> waiting = Delay(10, Clock::Real, source->GetToken());
  loop.Step();
  source->Cancel();
  EXPECT_FALSE(waiting.IsCompleted());
  loop.Step();
  EXPECT_EQ(waiting.GetStatus(), TaskStatus::Cancelled);
  EXPECT_TRUE(WithError<OperationCanceledException>(
      waiting.GetError(), [&](auto& error) { EXPECT_EQ(error.GetToken(), source->GetToken()); }));
  Task<> late = NextFrame(source->GetToken());
  EXPECT_EQ(late.GetStatus(), TaskStatus::Cancelled);
  EXPECT_THROW(late.GetResult(), OperationCanceledException);
}

}  // namespace tasks_test
