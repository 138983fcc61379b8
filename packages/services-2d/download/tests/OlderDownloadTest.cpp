#include "services-2d/download/default/Bootstrapper.h"
#include "services-2d/download/default/ChecksumVerifyRegistry.h"
#include "services-2d/download/default/ComplexDownloadDetail.h"
#include "services-2d/download/default/HttpDownloader.h"
#include "services/zqv/dl/tests/ServedFile.h"
#include "tests/support/BadServers.h"

namespace older_download_test {
using namespace Kestrum::DownLoad;
using namespace Kestrum::DownLoad::Default;
using rt::New;
using rt::Ref;
using Detail = Ref<DL::IDownloadDetail>;
using Starter = Kestrum::App::Util::Bootstrapper;

const std::string kCancelled = "[Cancelled] 下载任务被主动或被动取消";
const std::string kIncomplete = "[InternalError] 下载的文件不完整";
const std::string kRefused = "[HttpError] 无法获取到目标资源";

class OlderDownloadTest : public test::ServedFile {
 protected:
  OlderDownloadTest() { Starter::AddBootstrapper("DL", New<Bootstrapper>()); }

  Ref<DL::ComplexDownloadOptions> Checked(int parts = 1) {
    return New<DL::ComplexDownloadOptions>("MD5", md5, false, parts);
  }
  Ref<ComplexDownloadDetail> Start(Ref<DL::ComplexDownloadOptions> options) {
    auto detail = rt::Cast<ComplexDownloadDetail>(DL::DownloadFile(url, path, options));
    detail->SetCallbacks([this](float value) { progress = value; }, [this](bool success) { ends.push_back(success); });
    return detail;
  }
  // Starts a download that hangs when three tenths have arrived.
  Ref<ComplexDownloadDetail> StartStalling() {
    Serve({.stallAfter = 300'000});
    auto detail = Start(Checked());
    EXPECT_TRUE(RunUntil([&] { return progress == 0.3f; }));
    return detail;
  }
  // Gives the message of the error, or "done".
  static std::string Outcome(const Detail& detail) {
    EXPECT_EQ(rt::IsError<DL::DownloadErrorException>(detail->GetException()), detail->GetException() != nullptr);
    return detail->GetException() ? rt::MessageOf(detail->GetException()) : "done";
  }
  std::string Finish(const Detail& detail) {
    EXPECT_TRUE(loop.RunUntil([&] { return detail->IsDone(); }, 10000));
    return Outcome(detail);
  }

  float progress = 0;
  std::vector<bool> ends;
};

TEST_F(OlderDownloadTest, StopRestartSuccess) {
  auto detail = StartStalling();
  detail->Stop();
  EXPECT_EQ(Outcome(detail), "[Cancelled] 下载被主动取消");
  EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
  loop.Pass(0.2);
  EXPECT_EQ(Outcome(detail), kCancelled);
  EXPECT_EQ(GetNames(), (Texts{"big", "big.head"}));

  int traffic = 0;
  DL::GetStatistics()->GetOnDataTraffic().Add([&](int bytes) { traffic += bytes; });
  Serve();
  loop.Run(detail->RestartAsync());
  EXPECT_EQ(GetRanges(), Texts{"bytes=300000-999999"});
  EXPECT_EQ(traffic, 700'000);
  EXPECT_TRUE(HasArrived());
  detail->Dispose();
  EXPECT_EQ(Outcome(detail), "done");
  EXPECT_EQ(ends, (std::vector{false, true}));
}

TEST_F(OlderDownloadTest, ARestartAtAnyStepLeavesTheNewRunAlone) {
  CutTo(3000);
  for (int parts : {1, 3}) {
    bool wasRunning = true;
    for (int steps = 0; wasRunning; ++steps) {
      SCOPED_TRACE(steps);
      rt::Directory::Delete(folder / "client");
      ends.clear();
      auto detail = Start(Checked(parts));
      for (int i = 0; i < steps; ++i) loop.StepWithWorkers();
      wasRunning = !detail->IsDone();
      loop.Run(detail->RestartAsync());
      loop.Pass(0.2);
      EXPECT_EQ(Outcome(detail), "done");
      EXPECT_EQ(ends, (std::vector{!wasRunning, true}));
      EXPECT_TRUE(HasArrived());
    }
  }
}

TEST_F(OlderDownloadTest, CancellingAllEndsOnlyWhatRuns) {
  auto detail = StartStalling();
  DownloadTokens::CancelAll();
  EXPECT_EQ(Finish(detail), kCancelled);
  EXPECT_FALSE(detail->HasTimedOut());
  Serve();
  EXPECT_EQ(Finish(Start(Checked())), "done");
}

TEST_F(OlderDownloadTest, SilenceEndsItAsCancelledAndKeepsTheBytes) {
  DL::defaultRequestTimeout = 10;
  auto detail = StartStalling();
  loop.Pass(5);
  EXPECT_FALSE(detail->IsDone());
  loop.Pass(5.1);
  EXPECT_EQ(Finish(detail), kCancelled);
  EXPECT_TRUE(detail->HasTimedOut());
  EXPECT_EQ(SizeOnDisk(), 300'000);
}

TEST_F(OlderDownloadTest, NoBadServerCostsTheOldFileOrSpoilsTheNextAttempt) {
  const std::map<std::string, std::string> expected{{"503", kRefused},
                                                    {"304", kRefused},
                                                    {"a part unasked", kRefused},
                                                    {"cut off", kIncomplete},
                                                    {"silent from the start", kCancelled},
                                                    {"silent in the body", kCancelled}};
  CutTo(3000);
  for (const test::BadServer& bad : test::BadServers(content)) {
    for (int parts : {1, 3}) {
      SCOPED_TRACE(bad.what + std::to_string(parts));
      folder.Write("client/big", "the old one");
      bad.Serve(server, "/big", content);
      DL::defaultRequestTimeout = std::string_view(bad.what).starts_with("silent") ? 0.1f : 30;
      std::string outcome = Finish(Start(New<DL::ComplexDownloadOptions>(parts)));
      EXPECT_NE(outcome, "done");
      if (expected.contains(bad.what)) EXPECT_EQ(outcome, expected.at(bad.what));
      EXPECT_EQ(rt::File::ReadAllText(path), "the old one");
      DL::defaultRequestTimeout = 30;
      Serve();
      EXPECT_EQ(Finish(Start(Checked(parts))), "done");
      EXPECT_TRUE(HasArrived());
    }
  }
}

TEST_F(OlderDownloadTest, TwoForOneDestinationTakeTurns) {
  auto first = Start(Checked()), second = Start(Checked(3));
  EXPECT_EQ(Finish(first), "done");
  EXPECT_EQ(Finish(second), "done");
  EXPECT_TRUE(HasArrived());
}

TEST_F(OlderDownloadTest, AFolderThatCannotBeMadeIsAStorageError) {
  folder.Write("client", "a file");
  EXPECT_TRUE(Finish(Start(nullptr)).starts_with("[StorageIOError]"));
}

TEST_F(OlderDownloadTest, AQueueWeighsItsFilesAndEndsAtTheFirstFailure) {
  server.Answer("/small", {.body = std::string(250'000, 's')});
  auto queue = DL::QueueFiles({{server.GetUrl("/small") + "?v=1"}, {url, "named", Checked()}}, folder / "client");
  std::vector<float> seen;
  queue->SetCallbacks([&](float value) { seen.push_back(value); }, nullptr);
  EXPECT_EQ(Finish(queue), "done");
  EXPECT_EQ(GetNames(), (Texts{"named", "small"}));
  EXPECT_TRUE(std::ranges::count(seen, 0.2f) > 0 && seen.back() == 1);

  queue = loop.Run(DL::QueueFilesAsync({{server.GetUrl("/none")}, {url}}, folder / "client"));
  EXPECT_EQ(Outcome(queue), "[HttpError] 无法从服务器获取到正确的资源");
  EXPECT_EQ(queue->GetHttpCode(), 404);
  EXPECT_EQ(Finish(DL::QueueFiles({}, folder / "client")), "[DataEmpty] 下载队列为空");
  EXPECT_TRUE(Finish(DL::QueueFiles({"http://127.0.0.1:1/a", url}, folder / "client")).starts_with("[InternalError]"));
  EXPECT_NE(Finish(DL::QueueFiles({{url, "../outside"}}, folder / "client")), "done");
  EXPECT_FALSE(rt::File::Exists(folder / "outside"));
  EXPECT_EQ(GetNames(), (Texts{"named", "small"}));
}

TEST_F(OlderDownloadTest, AStoppedQueueStopsItsItemAndStartsNoOther) {
  server.Misbehave("/big", {.stallAfter = 1000});
  auto queue = DL::QueueFiles({url, {url, "second"}}, folder / "client");
  queue->SetCallbacks(nullptr, [&](bool success) { ends.push_back(success); });
  ASSERT_TRUE(RunUntil([&] { return queue->GetProgress() > 0; }));
  queue->Stop();
  EXPECT_EQ(Outcome(queue), "[Cancelled] 下载被主动取消");
  EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
  loop.Pass(0.3);
  EXPECT_EQ(Outcome(queue), "[Cancelled] 下载被取消");
  EXPECT_EQ(queue->GetCurrentIndex(), -1);
  EXPECT_EQ(ends, std::vector{false});
  EXPECT_EQ(GetNames(), (Texts{"big", "big.head"}));
}

TEST_F(OlderDownloadTest, TheFacadeStartsOnFirstUseAndTriesAgain) {
  Starter::ClearEverything();
  EXPECT_FALSE(DL::DownloadFile(url, path));
  Starter::AddBootstrapper("DL", New<Bootstrapper>());
  EXPECT_FALSE(DL::GetBytes(url)) << "nobody has installed a simple manager";
  EXPECT_TRUE(DL::GetStatistics());

  EXPECT_TRUE(ChecksumVerifyRegistry::GetVerifier("Crc32"));
  EXPECT_FALSE(ChecksumVerifyRegistry::GetVerifier(" md5"));
  EXPECT_THROW(ChecksumVerifyRegistry::Register("MD5", rt::TypeOf<ChecksumVerifierSHA1>()),
               rt::InvalidOperationException);
  for (auto* type : {&rt::TypeOf<Bootstrapper>(), &rt::TypeOf<ZQV::Impl::DL::HashVerifier>()})
    EXPECT_THROW(ChecksumVerifyRegistry::Register("md5", *type, true), rt::NotSupportedException);
  EXPECT_EQ(Finish(Start(Checked())), "[ChecksumMismatch] 校验码验证失败") << "nothing can vouch for the file now";
}

TEST_F(OlderDownloadTest, TokensTellTheOwnerFromTheTimeOut) {
  auto parent = New<DownloadTokens>(1000);
  auto cancelled = parent->GetChild(), child = parent->GetChild();
  cancelled->Cancel();
  loop.Pass(2);
  EXPECT_FALSE(parent->IsCancellationRequested());
  child->ResetRequestTimeout();
  loop.Pass(1.1);
  EXPECT_TRUE(child->IsTimedout());
  parent->Cancel();
  EXPECT_TRUE(child->GetOperatorToken().IsCancelled());
  EXPECT_FALSE(parent->GetTimeoutToken().IsCancelled());
  parent->Dispose();
  EXPECT_THROW(parent->ResetRequestTimeout(), rt::ObjectDisposedException);
}

TEST_F(OlderDownloadTest, AnErrorPageHasNoSize) {
  server.Answer("/bad", {400, "0123456789"});
  EXPECT_EQ(loop.Run(HttpDownloader::HeadSizeAsync(server.GetUrl("/bad"))), 0);
  EXPECT_EQ(HttpDownloader::HeadSize(server.GetUrl("/bad")), -1);
  EXPECT_FALSE(loop.Run(HttpDownloader::GetAsync(server.GetUrl("/bad"))));
  EXPECT_EQ(loop.Run(HttpDownloader::HeadSizeAsync(url)), 1'000'000);
  EXPECT_EQ(HttpDownloader::Get(url)->size(), 1'000'000u);
}

}  // namespace older_download_test
