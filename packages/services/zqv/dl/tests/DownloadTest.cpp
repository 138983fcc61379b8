#include <random>
#include <thread>

#include "engine/audio/AudioClip.h"
#include "engine/audio/tests/WavBytes.h"
#include "engine/core/Log.h"
#include "engine/crypto/Hash.h"
#include "engine/device/Application.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/ks-brio/Destroyable.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/natives/RouteAsync.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/dl/common/DownloadTokens.h"
#include "services/zqv/dl/internal/HttpDownloader.h"
#include "services/zqv/dl/internal/WebRequestDownloader.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/BadServers.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

namespace download_test {
using namespace ZQV;
using ErrorType = DL::ErrorType;
using Detail = rt::Ref<DL::IDownloadDetail>;
using rt::LocalFault;
using rt::New;
using rt::Ref;

std::string RandomText(size_t size, uint32_t seed) {
  std::mt19937 random(seed);
  std::string text(size, '\0');
  for (char& c : text) c = static_cast<char>(random());
  return text;
}

std::string Md5(const std::string& text) { return rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, text)); }

class DownloadTest : public testing::Test {
 protected:
  void SetUp() override {
    rt::HostApp::Set(host);
    ::Kestrum::Zaziv::Core3D::CoreToken::Initialize();
    Bootstrapper::ClearEverything();
    Impl::ModuleSteps::AddStarts();
    ASSERT_TRUE(DL::CheckInit());
    DL::GetStatistics()->GetOnDataTraffic().Add(countTraffic);
    // The first event of a download comes between the question for the file and its transfer.
    DL::GetManager()->GetOnProgress()->AddListener([this](Detail) {
      if (auto act = std::exchange(beforeTransfer, nullptr)) act();
    });
    server.emplace(folder / "server");
  }
  void TearDown() override {
    server.reset();
    DL::GetStatistics()->GetOnDataTraffic().Remove(countTraffic);
    Impl::Cleaner::Execute();
    rt::HostApp::Set(nullptr);
  }

  void Serve(const std::string& name, const std::string& content) { folder.Write("server/" + name, content); }
  Ref<DL::ComplexDownloadOptions> Checked(const std::string& content, int threadCount = 1) {
    return New<DL::ComplexDownloadOptions>("md5", Md5(content), true, threadCount);
  }
  Detail Start(Ref<DL::ComplexDownloadOptions> options = nullptr) {
    return DL::DownloadFile(server->GetUrl("/big?version=1"), path, std::move(options));
  }
  // The fault is that of the transfer alone.
  Detail Start(LocalFault fault, Ref<DL::ComplexDownloadOptions> options = nullptr, int times = 1) {
    beforeTransfer = [this, fault, times] { server->Misbehave("/big", fault, times); };
    return Start(std::move(options));
  }
  Detail Finish(const Detail& detail) {
    EXPECT_TRUE(loop.RunUntil([&] { return detail->IsDone(); }, 10000));
    server->Behave();
    return detail;
  }
  static std::optional<ErrorType> ErrorOf(const Detail& detail) {
    std::optional<ErrorType> type;
    rt::WithError<DL::DownloadErrorException>(detail->GetException(), [&](auto& e) { type = e.GetErrorType(); });
    EXPECT_EQ(type.has_value(), detail->GetException() != nullptr) << rt::ToText(detail->GetException());
    return type;
  }
  int64_t SizeOnDisk() { return rt::File::Exists(path) ? rt::File::GetSize(path) : 0; }
  std::vector<std::string> Ranges() {
    std::vector<std::string> ranges;
    for (auto& request : server->GetRequests("/big")) {
      if (request.method == "GET") ranges.push_back(request.headers.Get("Range").value_or("all"));
    }
    std::ranges::sort(ranges);
    return ranges;
  }
  // What the host has heard of downloads, once there are so many.
  std::vector<Ref<::Kestrum::Brio::KSJsonDictionary>> Records(size_t count) {
    for (int i = 0; i < 300 && host->GetCalls("analysis/qastelRecordEvent").size() < count; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    std::vector<Ref<::Kestrum::Brio::KSJsonDictionary>> records;
    for (const std::string& call : host->GetCalls("analysis/qastelRecordEvent"))
      records.push_back(::Kestrum::Brio::KSJson::Deserialize(call)->AsDictionary()->at("customMap")->AsDictionary());
    return records;
  }

  rt::LogCapture log;
  rt::TestLoop loop;
  test::TempFolder folder;
  std::string path = folder / "client/big";
  std::optional<test::HttpServer> server;
  Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
  std::function<void()> beforeTransfer;
  int64_t traffic = 0;
  rt::Action<int> countTraffic = [this](int count) { traffic += count; };
};

TEST_F(DownloadTest, GoesOnWhereItStoodAfterEveryKindOfFailure) {
  std::string content = RandomText(4'000'000, 1);
  Serve("big", content);
  host->Answer("custom/getDns", "10.0.0.1");

  auto cut = Finish(Start({.resetAfter = 1'000'000}, Checked(content)));
  EXPECT_EQ(ErrorOf(cut), ErrorType::NetworkError);
  EXPECT_EQ(cut->GetStatus(), DL::DownloadStatus::Failed);
  int64_t afterCut = SizeOnDisk();
  EXPECT_GT(afterCut, 0);
  EXPECT_EQ(traffic, afterCut);

  EXPECT_EQ(ErrorOf(Finish(Start({.status = 503}, Checked(content)))), ErrorType::HttpError);
  EXPECT_EQ(SizeOnDisk(), afterCut);

  auto silent = Start({.stallAfter = 1'500'000}, Checked(content));
  EXPECT_TRUE(loop.RunUntil([&] { return SizeOnDisk() == afterCut + 1'500'000; }));
  // The silence counts from when the main thread has heard of the last bytes.
  EXPECT_TRUE(loop.RunUntil([&] { return traffic == afterCut + 1'500'000; }));
  loop.Pass(29);
  EXPECT_FALSE(silent->IsDone());
  loop.Pass(2);
  EXPECT_EQ(ErrorOf(Finish(silent)), ErrorType::Timeout);

  server->ForgetRequests();
  auto last = Finish(Start({.bytesPerSecond = 20'000'000}, Checked(content)));
  EXPECT_EQ(ErrorOf(last), std::nullopt);
  EXPECT_EQ(last->GetProgress(), 1);
  EXPECT_EQ(Ranges(), std::vector{fmt::format("bytes={}-3999999", afterCut + 1'500'000)});
  EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(content));
  EXPECT_EQ(rt::Directory::GetFiles(folder / "client").size(), 1u);
  EXPECT_EQ(traffic, 4'000'000);

  auto records = Records(4);
  ASSERT_EQ(records.size(), 4u);
  auto& record = *records.back();
  EXPECT_EQ(record.at("url")->AsString(), server->GetUrl("/big"));
  EXPECT_EQ(record.at("code")->AsInt(), 200);
  EXPECT_EQ(record.at("dns")->AsString(), "10.0.0.1");
  EXPECT_EQ(record.at("type")->AsString(), "res");
  EXPECT_NEAR(record.at("size")->AsInt(), 2'500'000 - afterCut, 4);
}

TEST_F(DownloadTest, NeverMixesTwoVersionsOfAFile) {
  std::string first = RandomText(1'000'000, 1), second = RandomText(1'000'000, 2), longer = RandomText(1'200'000, 3);
  struct Case {
    const char* what;
    std::string later;       // what the server has in the end
    bool changesAfterProbe;  // else before
    LocalFault fault;
  };
  for (int threads : {1, 3}) {
    for (const Case& c : std::vector<Case>{{"changed meanwhile", second, false, {}},
                                           {"changed after the probe", second, true, {}},
                                           {"longer after the probe", longer, true, {}},
                                           {"ranges ignored", first, false, {.withoutRanges = true}}}) {
      SCOPED_TRACE(std::string(c.what) + (threads > 1 ? ", in parts" : ""));
      rt::Directory::Delete(folder / "client");
      Serve("big", first);
      auto options = [&] { return New<DL::ComplexDownloadOptions>(threads); };
      EXPECT_TRUE(ErrorOf(Finish(Start({.resetAfter = 200'000}, options(), threads))));

      if (!c.changesAfterProbe) Serve("big", c.later);
      beforeTransfer = [&] {
        if (c.changesAfterProbe) Serve("big", c.later);
        if (c.fault.withoutRanges) server->Misbehave("/big", c.fault);
      };
      EXPECT_EQ(ErrorOf(Finish(Start(options()))), std::nullopt);
      EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(c.later));
      EXPECT_EQ(rt::Directory::GetFiles(folder / "client").size(), 1u);
    }
  }
}

TEST_F(DownloadTest, NoBadServerIsTakenForSuccessOrCostsTheOlderFile) {
  struct ShortTimeout {
    float usual = std::exchange(DL::defaultRequestTimeout, 0.15f);
    ~ShortTimeout() { DL::defaultRequestTimeout = usual; }
  } shortTimeout;
  const std::string content = RandomText(30'000, 1), url = server->GetUrl("/big");
  for (const test::BadServer& bad : test::BadServers(content)) {
    SCOPED_TRACE(bad.what);
    for (const std::string& older : {std::string("an old one"), RandomText(30'000, 2)}) {
      for (int threads : {1, 3}) {
        rt::Directory::Delete(folder / "client");
        folder.Write("client/big", older);
        bad.Serve(*server, "/big", content);
        auto download = Start(New<DL::ComplexDownloadOptions>(threads));
        // The loop's clock counts the silence of these.
        EXPECT_TRUE(loop.RunUntil([&] { return loop.Step(0.002), download->IsDone(); }));
        EXPECT_TRUE(ErrorOf(download));
        EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(older));
      }
    }
    EXPECT_TRUE(ErrorOf(Finish(DL::QueueFiles({url, url}, folder / "queue"))));
    if (bad.looksSound) continue;
    bad.Serve(*server, "/big", content);
    EXPECT_EQ(DL::GetBytes(url), std::nullopt);
    EXPECT_EQ(loop.Run(Impl::DL::HttpDownloader::GetAsync(url)), std::nullopt);
    EXPECT_TRUE(ErrorOf(Finish(DL::GetUrlDetail(url))));
  }
}

TEST_F(DownloadTest, OnlyTheFileThatWasAnnouncedIsTaken) {
  const std::string content = RandomText(30'000, 1);
  auto changeTo = [&](rt::LocalAnswer answer, LocalFault fault) {
    server->Answer("/big", {.body = content});
    beforeTransfer = [=, this] {
      server->Answer("/big", answer);
      server->Misbehave("/big", fault);
    };
    return ErrorOf(Finish(Start()));
  };
  traffic = 0;
  EXPECT_EQ(changeTo({.body = RandomText(3'000'000, 2)}, {.contentLength = -1, .withoutRanges = true}),
            ErrorType::ContentIncomplete);
  EXPECT_LE(traffic, 30'000);
  EXPECT_EQ(SizeOnDisk(), 0);
  // The hotel answers the second probe too.
  EXPECT_EQ(changeTo({.body = "<html>", .headers = {{"Content-Type", "text/html"}}}, {}), ErrorType::ContentIncomplete);
  // Its page tells neither length nor version, and breaks off: that is not the beginning of the file.
  test::BadServer{"", {200, std::string(5000, '<'), {{"ETag", ""}}}}.Serve(*server, "/big", content);
  auto broken = Start({.stallAfter = 1000, .contentLength = -1, .withoutRanges = true});
  EXPECT_TRUE(loop.RunUntil([&] { return SizeOnDisk() > 0; }));
  broken->Stop();
  Finish(broken);
  server->Answer("/big", {.body = content});
  EXPECT_EQ(ErrorOf(Finish(Start())), std::nullopt);
  EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(content));
  rt::File::Delete(path);

  // A checksum vouches for a file as it came, whatever the server says of its packing.
  server->Answer("/big", {.body = content, .headers = {{"Content-Encoding", "gzip"}}});
  EXPECT_EQ(ErrorOf(Finish(Start(Checked(content)))), std::nullopt);
  EXPECT_EQ(server->GetRequests().back().headers.Get("Accept-Encoding"), "identity");
}

TEST_F(DownloadTest, AnUpdateGoesOnBesideTheOlderFileAndLeavesNeighboursAlone) {
  const std::string content = RandomText(900'000, 1);
  Serve("big", content);
  for (bool hasOlder : {true, false}) {
    for (int threads : {1, 3}) {
      rt::Directory::Delete(folder / "client");
      for (const char* name : {"client/big.1", "client/big.20240101"}) folder.Write(name, "a neighbour");
      if (hasOlder) folder.Write("client/big", "an old one");
      EXPECT_TRUE(ErrorOf(Finish(Start({.delay = 0.05, .resetAfter = 200'000}, Checked(content, threads), threads))));
      if (hasOlder) EXPECT_EQ(rt::File::ReadAllText(path), "an old one");
      traffic = 0;
      EXPECT_EQ(ErrorOf(Finish(Start(Checked(content, threads)))), std::nullopt);
      EXPECT_LT(traffic, 900'000);
      // What is there already is not fetched again, also from a server without ranges.
      server->ForgetRequests();
      server->Misbehave("/big", {.withoutRanges = true});
      EXPECT_EQ(ErrorOf(Finish(Start(Checked(content, threads)))), std::nullopt);
      EXPECT_TRUE(Ranges().empty());
      EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(content));
      for (const char* end : {".1", ".20240101"}) EXPECT_EQ(rt::File::ReadAllText(path + end), "a neighbour");
      EXPECT_EQ(rt::Directory::GetFiles(folder / "client").size(), 3u);
    }
  }
}

TEST_F(DownloadTest, PartsResumeOneByOne) {
  std::string content = RandomText(900'000, 4);
  Serve("big", content);
  auto failed = Finish(Start({.delay = 0.1, .resetAfter = 100'000}, Checked(content, 3), 3));
  EXPECT_EQ(ErrorOf(failed), ErrorType::NetworkError);
  EXPECT_FALSE(rt::File::Exists(path));
  EXPECT_EQ(Ranges(), (std::vector<std::string>{"bytes=0-299999", "bytes=300000-599999", "bytes=600000-899999"}));
  int64_t present = 0;
  for (const char* part : {".0", ".1", ".2"}) present += rt::File::GetSize(path + part);
  EXPECT_GT(present, 100);

  traffic = 0;
  EXPECT_EQ(ErrorOf(Finish(Start(Checked(content, 2)))), std::nullopt);
  EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(content));
  EXPECT_EQ(rt::Directory::GetFiles(folder / "client").size(), 1u);
  EXPECT_LT(traffic, 900'000);

  // A file that is there and right is not transferred again, in whatever way.
  server->ForgetRequests();
  for (int threads : {1, 3}) EXPECT_EQ(ErrorOf(Finish(Start(Checked(content, threads)))), std::nullopt);
  EXPECT_TRUE(Ranges().empty());
  rt::File::WriteAllText(path, RandomText(900'000, 5));
  EXPECT_EQ(ErrorOf(Finish(Start(Checked(content, 3)))), std::nullopt);
  EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(content));
}

TEST_F(DownloadTest, WrongFilesDoNotStay) {
  std::string content = RandomText(50'000, 6), other = RandomText(50'000, 7);
  Serve("big", content);
  for (int threads : {1, 2}) {
    rt::Directory::Delete(folder / "client");
    EXPECT_EQ(ErrorOf(Finish(Start(Checked(other, threads)))), ErrorType::ChecksumMismatch);
    EXPECT_TRUE(rt::Directory::GetFiles(folder / "client").empty());
    // An older file of the same size cannot be told from the new one without a checksum.
    rt::File::WriteAllText(path, other);
    EXPECT_EQ(ErrorOf(Finish(Start(New<DL::ComplexDownloadOptions>(threads)))), std::nullopt);
    EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(content));
  }
  EXPECT_EQ(ErrorOf(Finish(Start(New<DL::ComplexDownloadOptions>("sha512", "00")))), ErrorType::ChecksumMismatch);

  // A hotel answers every address with its page.
  server->Answer("/bear.png", {.body = " <html>Please log in"});
  const std::string picture = folder / "client/bear.png";
  EXPECT_EQ(ErrorOf(Finish(DL::DownloadFile(server->GetUrl("/bear.png"), picture))), ErrorType::ChecksumMismatch);
  EXPECT_FALSE(rt::File::Exists(picture));
  // What the checksum vouches for is the file, whatever it looks like.
  const auto vouched = Checked(" <html>Please log in");
  EXPECT_EQ(ErrorOf(Finish(DL::DownloadFile(server->GetUrl("/bear.png"), picture, vouched))), std::nullopt);
}

TEST_F(DownloadTest, ServersWithoutRangesOrSize) {
  std::string content = RandomText(50'000, 8);
  Serve("big", content);
  folder.Write("client/big", "an old one");
  server->Misbehave("/big", {.withoutRanges = true});
  EXPECT_EQ(ErrorOf(Finish(Start(Checked(content, 4)))), std::nullopt);
  EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(content));
  EXPECT_EQ(Ranges(), std::vector<std::string>{"all"});
  EXPECT_TRUE(log.Contains("服务端不支持断点续传和多线程下载功能 for: " + server->GetUrl("/big?version=1")));

  server->Misbehave("/big", {.contentLength = -1});
  EXPECT_EQ(ErrorOf(Finish(Start())), ErrorType::ContentIncomplete);
  EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(content));
}

TEST_F(DownloadTest, EndsWithAnErrorThatSaysWhy) {
  rt::Time::SetTimeScale(0);  // the game shows a menu
  auto missing = Finish(Start());
  EXPECT_EQ(ErrorOf(missing), ErrorType::HttpError);
  EXPECT_EQ(missing->GetHttpCode(), 404);

  Serve("big", RandomText(1'000'000, 9));
  auto owner = New<::Kestrum::Brio::SimpleDestroyable>();
  int failures = 0;
  auto stopped = Start({.stallAfter = 0});
  stopped->SetCallbacks(owner, nullptr, [&](bool success) { failures += !success; });
  EXPECT_TRUE(loop.RunUntil([&] { return !Ranges().empty(); }));
  stopped->Stop();
  EXPECT_EQ(ErrorOf(stopped), ErrorType::Cancelled);
  EXPECT_EQ(stopped->GetStatus(), DL::DownloadStatus::Stopped);
  EXPECT_EQ(failures, 1);
  server->Behave();

  rt::Directory::Delete(folder / "client");
  folder.Write("client/big", "an old one");
  Detail unwanted;
  beforeTransfer = [&] { unwanted->Stop(); };
  unwanted = Start();
  loop.Pass(1);
  EXPECT_EQ(ErrorOf(Finish(unwanted)), ErrorType::Cancelled);
  loop.Pass(1);
  EXPECT_EQ(rt::File::ReadAllText(path), "an old one");

  auto slow = Start({.stallAfter = 200'000});
  EXPECT_TRUE(loop.RunUntil([&] { return slow->GetProgress() == 0.2f; }));
  loop.Pass(4.8);
  EXPECT_FALSE(slow->IsDone());
  loop.Pass(0.5);
  EXPECT_EQ(ErrorOf(slow), ErrorType::TooSlow);
  auto patient = New<DL::ComplexDownloadOptions>(true);
  patient->MayBeSlow = true;
  server->ForgetRequests();
  slow = Start({.stallAfter = 0}, patient);
  EXPECT_TRUE(loop.RunUntil([&] { return !Ranges().empty(); }));
  loop.Pass(15);
  EXPECT_FALSE(slow->IsDone());
  loop.Pass(20);
  EXPECT_EQ(ErrorOf(Finish(slow)), ErrorType::Timeout) << "a dead server still ends it";
  server->Behave();

  server->ForgetRequests();
  server->Misbehave("/big", {.contentLength = 50'000'000});
  auto listed = New<DL::ComplexDownloadOptions>(true);
  listed->ListedSize = 1'000'000;
  EXPECT_EQ(ErrorOf(Finish(Start(listed))), ErrorType::HttpError);
  EXPECT_TRUE(Ranges().empty());

  // Whoever hears of the end may try again at once.
  Detail again, broken = Start({.resetAfter = 0});
  broken->AddComplete([&] { again = Start(); });
  Finish(broken);
  EXPECT_NE(again, broken);
  EXPECT_EQ(ErrorOf(Finish(again)), std::nullopt);

  folder.Write("client/file", "");
  auto blocked = DL::DownloadFile(server->GetUrl("/big"), folder / "client/file/below");
  EXPECT_EQ(ErrorOf(Finish(blocked)), ErrorType::StorageIOError);
}

TEST_F(DownloadTest, TheBackgroundIsNoSilenceOfTheServer) {
  // Phones soon stop the threads of an app in the background, but not at once.
  for (bool goesOn : {true, false}) {
    std::string content = RandomText(1'000'000, goesOn);
    Serve("big", content);
    auto detail = Start({.bytesPerSecond = 2'000'000}, Checked(content));
    EXPECT_TRUE(loop.RunUntil([&] { return detail->GetProgress() > 0; }));
    rt::Application::SetPaused(true);
    while (goesOn && SizeOnDisk() < std::ssize(content)) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    rt::Time::MoveManualClock(DL::defaultRequestTimeout + 1);
    rt::Application::SetPaused(false);
    EXPECT_EQ(ErrorOf(Finish(detail)), std::nullopt);
    rt::File::Delete(path);
  }
}

TEST_F(DownloadTest, OneDownloadAtATimeWritesAFile) {
  std::string content = RandomText(3'000'000, 10), other = RandomText(200'000, 11);
  Serve("big", content);
  Serve("other", other);
  auto first = Start({.stallAfter = 2'900'000});
  EXPECT_EQ(Start(), first);
  EXPECT_TRUE(loop.RunUntil([&] { return SizeOnDisk() == 2'900'000; }));
  auto second = DL::DownloadFile(server->GetUrl("/other"), path);
  EXPECT_NE(second, first);
  EXPECT_TRUE(loop.RunUntil([&] { return log.Contains("同样路径有文件正在下载: " + path); }));
  // The second one waits longer than its own time-out and the look at its speed would allow.
  while (!first->IsDone()) loop.Step(0.1);
  EXPECT_EQ(ErrorOf(first), ErrorType::Timeout);
  EXPECT_EQ(ErrorOf(Finish(second)), std::nullopt);
  EXPECT_EQ(Md5(rt::File::ReadAllText(path)), Md5(other));
}

TEST_F(DownloadTest, QueuesAreToldAsOneDownload) {
  Serve("a/one.zip", RandomText(1'000, 12));
  Serve("two", RandomText(3'000, 13));
  auto owner = New<::Kestrum::Brio::SimpleDestroyable>();
  std::vector<float> progress;
  auto queue = DL::QueueFiles({server->GetUrl("/a/one.zip?x=/y"), {server->GetUrl("/two"), "sub/second"}},
                              folder / "queue", nullptr);
  queue->SetCallbacks(
      owner, [&](float value) { progress.push_back(value); }, nullptr);
  EXPECT_TRUE(loop.RunUntil([&] { return queue->IsDone(); }));
  EXPECT_EQ(queue->GetException(), nullptr);
  EXPECT_EQ(rt::File::GetSize(folder / "queue/one.zip"), 1'000);
  EXPECT_EQ(rt::File::GetSize(folder / "queue/sub/second"), 3'000);
  EXPECT_TRUE(std::ranges::is_sorted(progress));
  EXPECT_EQ(std::ranges::count(progress, 0.25f), 2);  // the end of the first and the start of the second
  EXPECT_EQ(progress.back(), 1);

  auto run = [&](std::vector<DL::QueueItem> items) {
    auto ended = loop.Run(DL::QueueFilesAsync(std::move(items), folder / "queue"));
    return ErrorOf(ended);
  };
  EXPECT_EQ(run({}), ErrorType::DataEmpty);
  EXPECT_EQ(run({server->GetUrl("/missing"), server->GetUrl("/two")}), ErrorType::HttpError);
  EXPECT_EQ(run({{server->GetUrl("/two"), "../outside"}}), ErrorType::InternalError);
  EXPECT_FALSE(rt::File::Exists(folder / "outside"));

  server->Misbehave("/two", {.delay = 60});
  auto stopped = DL::QueueFiles({server->GetUrl("/two")}, folder / "queue");
  stopped->Stop();
  EXPECT_EQ(ErrorOf(stopped), ErrorType::Cancelled);
  EXPECT_EQ(stopped->GetCurrentIndex(), -1);
}

TEST_F(DownloadTest, TokensTellSilenceFromCancellation) {
  using Impl::DL::DownloadTokens;
  auto parent = New<rt::CancelSource>();
  auto tokens = New<DownloadTokens>(parent->GetToken(), 1000), child = tokens->GetChild();
  loop.Pass(0.9);
  tokens->ResetTimeout();
  loop.Pass(0.9);
  EXPECT_FALSE(tokens->IsCancellationRequested());
  EXPECT_TRUE(child->IsTimedout());
  auto other = tokens->GetChild();
  parent->Cancel();
  EXPECT_TRUE(tokens->IsCancellationRequested() && other->IsCancellationRequested());
  EXPECT_FALSE(tokens->IsTimedout() || other->IsTimedout());
  tokens->Dispose();
  EXPECT_EQ(tokens->GetChild(), tokens);
  EXPECT_THROW(tokens->ThrowIfCancellationRequested(), rt::OperationCanceledException);
}

TEST_F(DownloadTest, SmallFilesComeIntoMemory) {
  Serve("hello", "hello");
  server->Answer("/bad", {.status = 400, .body = "twelve bytes"});
  std::string url = server->GetUrl("/hello"), bad = server->GetUrl("/bad");
  EXPECT_EQ(DL::GetString(url), "hello");
  EXPECT_EQ(traffic, 5);
  EXPECT_EQ(DL::GetString(bad), std::nullopt);
  EXPECT_EQ(DL::GetSize(url), 5);
  EXPECT_EQ(DL::GetSize(bad), -1);
  EXPECT_EQ(loop.Run(DL::GetSizeAsync(url)), 5);
  EXPECT_EQ(loop.Run(DL::GetSizeAsync(bad)), 0);
  EXPECT_EQ(DownloadDetailExtensions::ResultString(loop.Run(DL::GetUrlAsync(url))), "hello");
  auto failed = loop.Run(DL::GetUrlAsync(bad));
  EXPECT_EQ(ErrorOf(failed), ErrorType::HttpError);
  EXPECT_TRUE(failed->GetResultRaw().IsEmpty());

  std::string heard;
  DL::GetUrlCallback(url, [&](const Ref<DL::IDownloadDetailResult>& detail) {
    heard = DownloadDetailExtensions::ResultString(detail).value_or("");
  });
  EXPECT_TRUE(loop.RunUntil([&] { return heard == "hello"; }));
  using namespace Impl::DL;
  EXPECT_EQ(loop.Run(HttpDownloader::GetAsync(url)), (DL::Bytes{'h', 'e', 'l', 'l', 'o'}));
  EXPECT_EQ(loop.Run(HttpDownloader::GetAsync(bad)), std::nullopt);
  auto text = New<WebRequestDownloader>(url, DLType::String);
  rt::Routine routine = text->StartRoutine();
  EXPECT_TRUE(loop.RunUntil([&] { return !routine.MoveNext(); }));
  EXPECT_EQ(text->GetResultRaw(), rt::Box("hello"));
  auto picture = New<WebRequestDownloader>(url, DLType::Texture);
  EXPECT_EQ(ErrorOf(loop.Run(picture->StartAsync())), ErrorType::ContentIncomplete);

  server->Answer("/a.wav", {.body = test::WavBytes(4000)});
  Ref<rt::AudioClip> clip = loop.Run(DL::GetAudioAsync(server->GetUrl("/a.wav")));
  ASSERT_TRUE(clip);
  EXPECT_EQ(clip->GetLength(), 0.5f);
  EXPECT_FALSE(loop.Run(DL::GetAudioAsync(url)));
  bool hasFailed = false;
  DL::GetAudioCallback(url,
                       [&](const Ref<DL::IDownloadDetailResult>& detail) { hasFailed = !!detail->GetException(); });
  EXPECT_TRUE(loop.RunUntil([&] { return hasFailed; }));

  auto stopped = DL::GetUrlDetail(url);
  stopped->Stop();
  EXPECT_EQ(stopped->GetStatus(), DL::DownloadStatus::Stopped);
  loop.Pass(0.1);
  EXPECT_EQ(ErrorOf(stopped), ErrorType::Cancelled);
}

}  // namespace download_test
