/*
 * Checks the download queue by itself, with transfers that end when a test says so. Add() puts an
 * entry in the queue, the queue asks the Factory for a Transfer once a slot is free, and the test
 * then raises progress or calls End() on the latest one. What happened is read from three places:
 * the ids the factory has started, the order of the entries, and the words collected by callbacks.
 * SetUp() puts the factory in place before anything is added, so no request reaches the network.
 */
#include "engine/core/Describe.h"
#include "foundation/ks-brio/Destroyable.h"
#include "sub-apps/downloads/SubAppSuperDownloadException.h"
#include "sub-apps/downloads/tests/ContentServer.h"

namespace downloads_test {
using namespace Kestrum::Nimbo::SubAppSys::SuperDownload;
using Kestrum::Nimbo::SubAppSys::SubAppDownloadMode;
using Kestrum::Nimbo::SubAppSys::SuperDownloadStrategy;
using rt::New;
using rt::Ref;
using ZQV::DL;

// A transfer that ends when the test says so.
struct Transfer : rt::Object, ISubAppSuperDownloader {
  RT_LOCAL_OBJECT(Transfer, ISubAppSuperDownloader)
  void Interrupt() override {}
  // Disposing of a transfer that has ended doesn't count as stopping it, so isStopped tells an
  // interruption from a normal end.
  void Dispose() override { isStopped = !isDone; }
  rt::Event<float>& OnProgress() override { return onProgress; }
  std::exception_ptr GetException() const override { return error; }
  void AddComplete(rt::Action<> handler) override { complete.Add(handler); }
  void RemoveComplete(const rt::Action<>& handler) override { complete.Remove(handler); }
  bool IsDone() const override { return isDone; }
  // Sets the result before raising the event, since handlers may ask for it. A handler may also
  // make the queue start the next transfer, which replaces the factory's reference to this one;
  // the local reference keeps the object alive until the event has been raised.
  void End(std::exception_ptr with = nullptr) {
    rt::Ref<Transfer> self(this);
    isDone = true;
    error = with;
    complete.Raise();
  }
  rt::Event<float> onProgress;
  rt::Event<> complete;
  bool isDone = false, isStopped = false;
  std::exception_ptr error;
};

struct Factory : rt::Object, IDownloaderFactory {
  RT_LOCAL_OBJECT(Factory, IDownloaderFactory)
  Ref<ISubAppSuperDownloader> CreateDownloader(const Ref<DownloadOptions>& options, const AnalyticsInfo&) override {
    // Retries and restarts are recorded as well, so an id stands here once for each transfer made
    // for it.
    started.push_back(options->GetAppId());
    return transfer = New<Transfer>();
  }
  std::vector<std::string> started;
  Ref<Transfer> transfer;  // the latest
};

template <class E, class... A>
std::exception_ptr Error(A... arguments) {
  return std::make_exception_ptr(E(arguments...));
}

class QueueTest : public test::ContentServer {
 protected:
  void SetUp() override {
    Start();
    DownloadMan::SetFactory(factory);
  }
  // Gives the ids in queue order and includes the entries that are running: "m b a" can mean that
  // m runs while b and a wait.
  std::string Waiting() const {
    std::vector<std::string> ids;
    for (auto& entry : queue->GetEntries()) ids.push_back(entry->GetOptions()->GetAppId());
    return rt::Join(" ", ids);
  }
  // Counts the calls by stage: "start start done".
  void Listen(const Entry& entry) {
    // An entry refuses callbacks that have neither an owner nor a token, so an empty token is set
    // first.
    entry->SetCancellationToken({})
        ->SetCallbackStarted([this](const Entry&) { heard += "start "; })
        ->SetCallbackDone([this](const Entry&) { heard += "done "; });
  }
  Ref<Factory> factory = New<Factory>();
  std::string heard;
};

TEST_F(QueueTest, TriesFailuresOfTheNetworkAgainThreeTimes) {
  using enum DL::ErrorType;
  auto failure = [](DL::ErrorType type) { return Error<DL::DownloadErrorException>(type, std::string("x")); };
  auto entry = Add("hall");
  Listen(entry);
  // Drops whatever was heard while the callbacks were set, so that the count begins with the first
  // retry.
  heard.clear();
  for (DL::ErrorType type : {Timeout, Timeout, Timeout}) {
    factory->transfer->End(failure(type));
    EXPECT_TRUE(entry->IsDownloading() && queue->IsInCharge(entry));
  }
  factory->transfer->End();
  EXPECT_TRUE(entry->IsDone() && !entry->GetException());
  // One first attempt and three retries. The fourth transfer succeeds, so the earlier failures
  // leave no exception behind.
  EXPECT_EQ(factory->started.size(), 4u);
  EXPECT_EQ(heard, "start start start done ");
  EXPECT_FALSE(queue->IsInCharge(entry));

  // The number is that of all transfers made: 4 is the first with three retries, 1 means that the
  // failure is final at once.
  for (auto [type, attempts] : {std::pair(HttpError, 4), {StorageIOError, 1}, {TooSlow, 1}, {ChecksumMismatch, 4}}) {
    SCOPED_TRACE(rt::EnumName(type));
    factory->started.clear();
    entry = Add("hall");
    while (!entry->IsDone()) factory->transfer->End(failure(type));
    EXPECT_EQ(int(factory->started.size()), attempts);
    EXPECT_TRUE(rt::IsError<DL::DownloadErrorException>(entry->GetException()));
  }
}

TEST_F(QueueTest, UrgentRequestsGoFirst) {
  auto first = Add("a");
  Add("b");
  EXPECT_EQ(Waiting(), "a b");
  auto running = factory->transfer;
  Add("m", Mode::Manual);  // takes the place of a, which waits behind b
  EXPECT_TRUE(running->isStopped);
  EXPECT_EQ(Waiting(), "m b a");
  EXPECT_TRUE(!first->IsDone() && !first->IsDownloading());
  Add("n", Mode::Manual);  // doesn't displace its like, but waits before automatic ones
  EXPECT_EQ(Waiting(), "m n b a");
  EXPECT_TRUE(Add("a", Mode::Manual) == first);  // the same entry, which has become manual
  // As a manual entry, a now passes the automatic b, but stays behind n, which was manual before
  // it.
  EXPECT_EQ(Waiting(), "m n a b");

  auto options = DownloadOptions::ForSubApp("now", false, Mode::Automatic);
  // With this strategy even an automatic request displaces the manual m, which goes behind the
  // other manual entries and stays ahead of b.
  options->DownloadStrategy = SuperDownloadStrategy::DownloadFirst;
  queue->AddDownload(options, false);
  EXPECT_EQ(Waiting(), "now n a m b");
  // Setting the tag interrupts nothing. It counts when "now" ends and the next entry is chosen: a
  // then goes before n.
  queue->SetPriorityTag("tag");
  first->GetOptions()->Tag = "tag";
  factory->transfer->End();
  EXPECT_EQ(Waiting(), "a n m b");
  while (!queue->GetEntries().empty()) factory->transfer->End();
  // a and m appear twice, as both were displaced while running and had to start again.
  EXPECT_EQ(rt::Join(" ", factory->started), "a m now a n m b");
}

TEST_F(QueueTest, PausesAndGoesOn) {
  queue->SetConcurrentDownloadNumber(2);
  auto a = Add("a"), b = Add("b"), c = Add("c");
  Listen(a);
  b->SetInterruptPolicy(InterruptPolicy::CallEventOnInterrupt);
  heard.clear();
  queue->SetIsPaused(true);
  EXPECT_EQ(Waiting(), "b a c");
  // With its policy b is told of the pause as if it had ended, but stays in the queue. a has no
  // such policy and hears nothing.
  EXPECT_TRUE(b->IsDone() && rt::IsError<App::Main::SubAppSuperDownloadException>(b->GetException()));
  EXPECT_FALSE(a->IsDone());
  Add("d");
  EXPECT_EQ(factory->started.size(), 2u);
  queue->SetIsPaused(false);
  // The first two are the starts before the pause. After it b comes before a, the order in which
  // they stood in the queue.
  EXPECT_EQ(rt::Join(" ", factory->started), "a b b a");
  EXPECT_TRUE(a->IsDownloading() && b->IsDownloading() && !c->IsDownloading());
  // Neither the pause nor the new start reaches the callbacks of a, unlike a retry after a
  // failure, which calls them again.
  EXPECT_EQ(heard, "");

  queue->CancelDownload(a);
  EXPECT_EQ(heard, "done ");
  EXPECT_TRUE(c->IsDownloading());
  queue->CancelAll();
  EXPECT_TRUE(b->IsDone() && c->IsDone() && queue->GetEntries().empty());
}

TEST_F(QueueTest, WhatIsCancelledOrDisposedHoldsNoSlot) {
  auto running = Add("a"), waiting = Add("b");
  // Cancelling b calls this while the queue is still busy with it, and it cancels a in turn. The
  // slot that a leaves must not go to b.
  waiting->SetCancellationToken({})->SetCallbackDone([&](const Entry&) { running->CancelDownload(); });
  waiting->CancelDownload();
  EXPECT_TRUE(waiting->IsDone() && !waiting->IsDownloading() && queue->GetEntries().empty());

  running = Add("a");
  rt::Cast<rt::IDisposable>(running)->Dispose();
  // There is one slot. If the disposed entry took it, b below could not start.
  queue->StartDownload(running, false);
  EXPECT_TRUE(Add("b")->IsDownloading());
}

TEST_F(QueueTest, HooksRefuseAndEndEntries) {
  using App::Main::SubAppSuperDownloadException;
  rt::Device::Get().reachability = rt::NetworkReachability::None;
  auto offline = Add("a");
  ASSERT_TRUE(offline->IsDone());
  rt::WithError<SubAppSuperDownloadException>(offline->GetException(), [](auto& e) {
    EXPECT_EQ(e.Type, SubAppSuperDownloadException::ErrorType::NetworkUnreachable);
  });
  rt::Device::Get().reachability = rt::NetworkReachability::Local;

  struct Parents : rt::Object {
    RT_LOCAL_OBJECT(Parents)
    rt::Task<std::exception_ptr> Ask(Entry, rt::CancelToken) { co_return nullptr; }
  };
  // Nothing else holds the new Parents, so the weak reference is empty by the time an entry is
  // checked.
  queue->AddDownloadableMiddleware(New<AsyncFuncDownloadableMiddleware>(
      AsyncFuncDownloadableMiddleware::Func(rt::WeakRef(New<Parents>()), &Parents::Ask)));  // gone: all may pass

  // An interruption during the check is no end: the entry goes on later.
  rt::TaskSource<std::exception_ptr> answer;
  queue->AddDownloadableMiddleware(
      New<AsyncFuncDownloadableMiddleware>([&](Entry, rt::CancelToken) { return answer.GetTask(); }));
  auto asking = Add("a");
  queue->SetIsPaused(true);
  // The check passes while the queue is paused, which must not start a transfer. Once the pause
  // ends, the entry starts exactly once.
  answer.SetResult(nullptr);
  EXPECT_TRUE(!asking->IsDone() && factory->started.empty());
  queue->SetIsPaused(false);
  EXPECT_EQ(factory->started.size(), 1u);

  // An exception returned by the handler ends the entry, and null lets it go on. The limit itself
  // still passes: 0.5 isn't greater than 0.5, but 0.6 is.
  queue->AddStageHandler(New<ActionStageHandler>(SubAppSuperDownloadStage::OnProgress, [](Entry entry) {
    return entry->GetProgress() > 0.5f ? Error<rt::TimeoutException>("enough") : nullptr;
  }));
  factory->transfer->onProgress.Raise(0.5f);
  EXPECT_TRUE(asking->IsDownloading());
  factory->transfer->onProgress.Raise(0.6f);
  EXPECT_TRUE(asking->IsDone() && rt::IsError<rt::TimeoutException>(asking->GetException()));
  EXPECT_TRUE(factory->transfer->isStopped && queue->GetEntries().empty());
}

TEST_F(QueueTest, CallbacksGoWithTheirOwner) {
  auto entry = Add("a");
  EXPECT_THROW(entry->SetCallbackDone([](const Entry&) {}), rt::InvalidOperationException);
  auto owner = New<Kestrum::Brio::SimpleDestroyable>();
  int calls = 0;
  entry->SetRefObject(owner)->SetCallbackProgress([&](const Entry&) { ++calls; });
  factory->transfer->onProgress.Raise(0.1f);
  // From here on the callback is silent: the progress of 0.2 leaves the count at 1, while the
  // entry itself goes on.
  owner->Dispose();
  factory->transfer->onProgress.Raise(0.2f);
  EXPECT_EQ(calls, 1);
  factory->transfer->End();
  // The entry has already ended, so this callback is called as soon as it is set.
  entry->SetCancellationToken({})->SetCallbackDone([&](const Entry&) { calls = 7; });
  EXPECT_EQ(calls, 7);
}

TEST_F(QueueTest, AHandlerThatThrowsAtTheEndBlocksNothing) {
  queue->AddStageHandler(New<ActionStageHandler>(
      SubAppSuperDownloadStage::OnDone, [](Entry) -> std::exception_ptr { throw rt::Exception("a handler"); }));
  Add("a");
  auto next = Add("b");
  factory->transfer->End();
  EXPECT_EQ(Waiting(), "b");
  EXPECT_TRUE(next->IsDownloading());
}

TEST_F(QueueTest, AnEntryMayBeGivenUpAtItsInterruption) {
  for (bool isPause : {true, false}) {
    SCOPED_TRACE(isPause);
    factory->started.clear();
    auto entry = Add("a");
    Add("b");
    entry->SetInterruptPolicy(InterruptPolicy::CallEventOnInterrupt);
    // Disposes of the entry from within its own callback, while the queue is still interrupting
    // it. The entry must then be gone instead of being put back among the waiting ones.
    entry->SetCancellationToken({})->SetCallbackDone(
        [](const Entry& done) { rt::Cast<Kestrum::Brio::Destroyable>(done)->Dispose(); });
    queue->SetIsPaused(isPause);
    Add("m", Mode::Manual);
    EXPECT_EQ(Waiting(), "m b");
    // During a pause m can't start, so a is the one transfer so far. Without a pause m has
    // displaced a and is the second.
    EXPECT_EQ(factory->started.size(), isPause ? 1u : 2u);
    queue->SetIsPaused(false);
    for (int i = 0; i < 2; ++i) factory->transfer->End();
    // The ids started are followed by those still waiting. "a m b" thus says that a wasn't started
    // again and that the queue is empty.
    EXPECT_EQ(rt::Join(" ", factory->started) + Waiting(), "a m b");
  }
}

}  // namespace downloads_test
