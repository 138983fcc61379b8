#include "foundation/core3d/CoreToken.h"
#include "foundation/ks-brio/Destroyable.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/dl/http/ComplexDownloadDetail.h"
#include "services/zqv/dl/tests/ServedFile.h"
#include "tests/support/BadServers.h"

namespace http_client_download_test {
using ::Kestrum::Zaziv::Core3D::CoreToken;
using rt::New;
using rt::Ref;
using ZQV::DL;
using Detail = ZQV::Impl::DL::ComplexDownloadDetail;

class HttpClientDownloadTest : public test::ServedFile {
 protected:
  void SetUp() override {
    CoreToken::Initialize();
    ZQV::Bootstrapper::ClearEverything();
    ZQV::Impl::ModuleSteps::AddStarts();
    ASSERT_TRUE(DL::CheckInit());
  }
  void TearDown() override { ZQV::Impl::Cleaner::Execute(); }

  Ref<DL::ComplexDownloadOptions> Checked(int parts = 1) {
    return New<DL::ComplexDownloadOptions>("md5", md5, true, parts);
  }
  Ref<Detail> Start(Ref<DL::ComplexDownloadOptions> options) {
    auto detail = New<Detail>(url, path, options);
    detail->Start().Forget();
    return detail;
  }
  // Gives the message of the error, or "done".
  std::string Finish(const Ref<Detail>& detail) {
    EXPECT_TRUE(loop.RunUntil([&] { return detail->IsDone(); }, 10000));
    return detail->GetException() ? rt::MessageOf(detail->GetException()) : "done";
  }
  std::string Download(Ref<DL::ComplexDownloadOptions> options) { return Finish(Start(options)); }
};

TEST_F(HttpClientDownloadTest, PartsAreAskedForResumedAndJoined) {
  int traffic = 0;
  rt::Action<int> count = [&](int bytes) { traffic += bytes; };
  DL::GetStatistics()->GetOnDataTraffic().Add(count);
  Serve({.resetAfter = 100'000});
  auto options = Checked(3);
  EXPECT_EQ(Download(options), "[InternalError] 下载的文件不完整");
  EXPECT_EQ(GetRanges(), (Texts{"bytes=0-333333", "bytes=333334-666667", "bytes=666668-999999"}));
  EXPECT_EQ(server.GetRequests().back().headers.Get("If-Range"), options->OutputInfo.ETag);
  EXPECT_EQ(GetNames(), (Texts{"big.0", "big.1", "big.2", "big.head"}));
  EXPECT_GT(traffic, 0);

  Serve();
  EXPECT_EQ(Download(Checked(2)), "done");
  EXPECT_TRUE(HasArrived());
  EXPECT_EQ(traffic, 1'000'000) << "no byte comes twice";
  DL::GetStatistics()->GetOnDataTraffic().Remove(count);
}

TEST_F(HttpClientDownloadTest, AStoppedDownloadIsResumedAndCheckedWhole) {
  Serve({.stallAfter = 300'000});
  auto detail = Start(Checked());
  float progress = 0;
  std::vector<bool> ends;
  auto owner = New<::Kestrum::Brio::SimpleDestroyable>();
  detail->SetCallbacks(
      owner, [&](float value) { progress = value; }, [&](bool success) { ends.push_back(success); });
  EXPECT_FALSE(detail->Start());
  ASSERT_TRUE(RunUntil([&] { return progress == 0.3f; }));
  detail->Stop();
  EXPECT_EQ(detail->GetStatus(), DL::DownloadStatus::Stopped);
  EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));

  Serve();
  EXPECT_EQ(Download(Checked()), "done");
  EXPECT_EQ(GetRanges(), Texts{"bytes=300000-999999"});
  EXPECT_TRUE(HasArrived());
  EXPECT_EQ(ends, std::vector{false});
  EXPECT_EQ(Finish(detail), "[Cancelled] 下载被主动取消");
}

TEST_F(HttpClientDownloadTest, AWholeAnswerToARangeBringsTheFileAfresh) {
  Serve({.resetAfter = 300'000});
  EXPECT_TRUE(Download(Checked()).starts_with("[HttpError]"));
  ASSERT_GT(SizeOnDisk(), 0);
  Serve({.withoutRanges = true});
  EXPECT_EQ(Download(Checked()), "done");
  EXPECT_TRUE(HasArrived());

  rt::File::Delete(path);
  Serve({.withoutRanges = true});
  EXPECT_EQ(Download(Checked(3)), "done");
  EXPECT_TRUE(HasArrived());
}

TEST_F(HttpClientDownloadTest, TheProbeDecides) {
  server.Misbehave("/big", {.status = 404});
  auto missing = Start(nullptr);
  EXPECT_EQ(Finish(missing), "[HttpError] 无法从服务器获取到正确的资源");
  EXPECT_EQ(missing->GetHttpCode(), 404);

  server.Misbehave("/big", {.withoutRanges = true});
  EXPECT_EQ(Download(Checked()), "[OptionNotSupported] 服务端不支持断点续传和多线程下载功能");
  EXPECT_EQ(GetNames(), Texts{});
  EXPECT_EQ(Download(nullptr), "done");
  EXPECT_EQ(GetRanges(), Texts{"all"});

  server.Misbehave("/big", {.contentLength = -1, .withoutRanges = true});
  EXPECT_EQ(Download(nullptr), "[InternalError] 下载的文件不完整");
}

TEST_F(HttpClientDownloadTest, VersionsAreToldApartByTagDateOrSize) {
  const char* date = "Wed, 01 Jan 2020 00:00:00 GMT";
  for (auto [headers, validator] :
       std::vector<std::pair<rt::HttpHeaders, std::string>>{{{{"ETag", "W/\"a\""}, {"Last-Modified", date}}, "\"a\""},
                                                            {{{"Last-Modified", date}}, "1577836800"},
                                                            {{}, "3"}}) {
    // Only answers of status 200 get a tag from the server.
    server.Answer("/big", rt::LocalAnswer{203, "abc", headers});
    auto options = New<DL::ComplexDownloadOptions>();
    Download(options);
    EXPECT_EQ(options->OutputInfo.ETag, validator);
  }
}

TEST_F(HttpClientDownloadTest, AFileInPlaceIsKeptUnlessABetterOneHasArrived) {
  folder.Write("client/big", content);
  EXPECT_EQ(Download(Checked()), "done");
  EXPECT_EQ(GetRanges(), Texts{});
  for (int parts : {1, 3}) {
    EXPECT_EQ(Download(New<DL::ComplexDownloadOptions>("md5", "0", true, parts)), "[ChecksumMismatch] 校验码验证失败");
    EXPECT_TRUE(HasArrived());
  }
}

TEST_F(HttpClientDownloadTest, NoBadServerIsTakenForSuccessOrSpoilsTheNextAttempt) {
  CutTo(3000);
  for (const test::BadServer& bad : test::BadServers(content)) {
    for (int parts : {1, 3}) {
      SCOPED_TRACE(bad.what + std::to_string(parts));
      folder.Write("client/big", "the old one");
      bad.Serve(server, "/big", content);
      bool isSilent = std::string_view(bad.what).starts_with("silent");
      DL::defaultRequestTimeout = isSilent ? 0.1f : 30;
      EXPECT_NE(Download(New<DL::ComplexDownloadOptions>(parts)), "done");
      EXPECT_EQ(rt::File::ReadAllText(path), "the old one");
      DL::defaultRequestTimeout = 30;
      Serve();
      EXPECT_EQ(Download(Checked(parts)), "done");
      EXPECT_TRUE(HasArrived());
    }
  }
}

TEST_F(HttpClientDownloadTest, SilenceAndTheAppsExitEndAllRequests) {
  Serve({.stallAfter = 1000});
  auto silent = Start(Checked(3));
  ASSERT_TRUE(RunUntil([&] { return silent->GetProgress() > 0.0029f; }));
  loop.Pass(31);
  EXPECT_EQ(Finish(silent), "[Timeout] 下载超时");

  Serve({.stallAfter = 1000});
  auto running = Start(Checked(3));
  ASSERT_TRUE(RunUntil([&] { return running->GetProgress() > 0.0059f; }));
  CoreToken::ClearEverything();
  EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
  EXPECT_NE(Finish(running), "done");
}

}  // namespace http_client_download_test
