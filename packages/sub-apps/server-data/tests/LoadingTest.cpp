/*
 * Follows the server's data from request to disk and checks what happens when a step fails. API
 * answers come from `replies` and what was sent is found in `asked`, while lists of segments come
 * from a local HTTP server. A newly made service plays the next start of the app, as it takes up
 * what an earlier one has kept on disk. The later tests put a stub in place of the service and
 * watch how the loop behind StartService repeats, waits and stops. Time and tasks only move on
 * when a test runs the fixture's loop.
 */
#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "services/zqv/request/KSServerDataRequest.h"
#include "sub-apps/server-data/BundleSubAppDataServiceV2.h"
#include "sub-apps/server-data/tests/ServerDataFixture.h"

namespace server_data_test {
using namespace App::Main;
using rt::New;
using rt::Ref;
using Urls = std::vector<std::string>;

// Plays a server with two mirrors. AnswerList has to be called again after `segments` changes, as
// the hash is worked out from its text at that moment.
class LoadingTest : public test::ServerDataFixture {
 protected:
  // "SERVER" stands for the address of the first mirror, the second is below it.
  std::string Fill(const std::string& text) {
    std::string hash = rt::ToUpper(rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, segments)));
    return rt::Replace(rt::Replace(text, "SERVER", files.GetUrl("/")), "LISTHASH", hash);
  }
  // world.main has 3.13.0 in the list but 3.12.50 in the version data, so a test can tell which
  // answer was used. cloudID 7 has no domain.
  void AnswerList() {
    replies["GetMatrixSubPackageDataList"] = Fill(R"({
      "fileDomainList": [{"cloudID":1,"domainPathUrl":"SERVER"}, {"cloudID":2,"domainPathUrl":"SERVERb/"}],
      "subPackageData": [
        {"subPackageID":"g0","packageIdent":"world.main","subPackageFileInfo":{"subPackageVerCode":"3.13.0"}},
        {"subPackageID":"g1","packageIdent":"plain","subPackageFileInfo":{"subPackageVerCode":"1.0.0"}},
        {"subPackageID":"g2","packageIdent":"hall","name":"大厅","subPackageFileInfo":{"subPackageVerCode":"1.0.0",
          "ancillaryFileMd5Value":"LISTHASH","ancillaryFileData":[{"cloudID":7,"fileUrl":"hall.json"},
            {"cloudID":1,"fileUrl":"hall.json"},{"cloudID":2,"fileUrl":"hall.json"}]}}]})");
    replies["GetMatrixSubPackageVerData"] =
        R"({"packageData":{"subPackageID":"g0","packageIdent":"world.main","subPackageFileInfo":{"subPackageVerCode":"3.12.50"}}})";
  }
  // Only the second mirror gets the list, so a load has to get past the failure of the first.
  void ServeSegments() { files.Answer("/b/hall.json", {.body = segments}); }

  std::string segments = R"({"subPackageAncillaryFileData":[{"ancillaryCode":"default[s$intro]",
      "fileMD5":"5E","fileSize":9,"fileUrlData":[{"cloudID":7,"fileUrl":"i.zip"},{"cloudID":2,"fileUrl":"i.zip"},
                                                 {"cloudID":1,"fileUrl":"i.zip"}]}]})";
  test::HttpServer files;
};

TEST_F(LoadingTest, GoesOnFromTheStepThatFailedAndKeepsWhatCame) {
  Package({{"app-launch", "3.12.57"}});
  Start();
  auto service = New<BundleSubAppDataServiceV2>();
  EXPECT_FALSE(service->HasData());
  EXPECT_FALSE(loop.Run(service->RequestAsync()));
  // Giving up before any success drops the progress made, unlike the Terminate after a success at
  // the end.
  service->Terminate();
  EXPECT_FALSE(service->HasServerData()) << "it was given up, and the next request asks anew";
  asked.clear();

  AnswerList();
  EXPECT_FALSE(loop.Run(service->RequestAsync()));  // no mirror has the segments
  // The version data was not asked for, because the step with the segments comes before it and
  // failed.
  ASSERT_EQ(asked.size(), 1u);
  EXPECT_TRUE(asked[0].first.ends_with("/MatrixPackage/GetMatrixSubPackageDataList"));
  EXPECT_EQ(asked[0].second, R"({"PackageCode":"com.vosset.kestrum","DimensionID":"2","ZuRezara3RVerCode":"3.12.50",)"
                             R"("ResourceTypeCode":"X4","Lang":"en"})");

  ServeSegments();
  EXPECT_TRUE(loop.Run(service->RequestAsync()));
  // The second attempt adds one question only: the list of sub-apps is kept from the first and the
  // work resumes at the segments.
  ASSERT_EQ(asked.size(), 2u);
  EXPECT_TRUE(asked[1].second.ends_with(R"("SubPackageID":"g0","PackageVerCode":"3.12.50"})")) << asked[1].second;
  // GetData shows the version from the version data, while LatestData keeps the one from the list.
  EXPECT_EQ(service->GetData("world.main")->VersionCode, "3.12.50");
  EXPECT_EQ(SubAppDataService::LatestData->VersionCode, "3.13.0");
  auto intro = service->GetData("hall")->GetResourceByFullName("default[s$intro]");
  ASSERT_TRUE(intro);
  // The first mirror leads although the segment list names it last, and the entry for cloudID 7 is
  // gone.
  EXPECT_EQ(intro->DownloadUrls, (Urls{Fill("SERVERi.zip"), Fill("SERVERb/i.zip")}));

  // The next start has the data at once, and loads no list of segments that is still the same.
  files.ForgetRequests();
  // It has its data right after construction, from what the first service saved.
  auto next = New<BundleSubAppDataServiceV2>();
  ASSERT_TRUE(next->HasData() && !next->IsPresetData());
  EXPECT_TRUE(loop.Run(next->RequestAsync()));
  EXPECT_EQ(next->GetData("hall")->SegmentResources.size(), 1u);
  // The hash in the answer still matches the kept list, so no mirror is asked.
  EXPECT_TRUE(files.GetRequests().empty());

  next->Terminate();
  asked.clear();
  // After a success Terminate keeps the data, and a further request succeeds without asking the
  // server.
  EXPECT_TRUE(next->HasServerData() && loop.Run(next->RequestAsync()));
  EXPECT_TRUE(asked.empty());
}

TEST_F(LoadingTest, OnlyTheListOfSegmentsThatTheServerVouchesForCounts) {
  Start();
  AnswerList();
  // The last one is well-formed and differs in a single file hash, so only the MD5 of the whole
  // text gives it away.
  for (const std::string& forged : {std::string("{}"), std::string("<html>"), rt::Replace(segments, "5E", "66")}) {
    SCOPED_TRACE(forged);
    // Segments kept in the round before would make the download needless and hide the forged text.
    SubAppDataService::DeleteCache();
    for (const char* mirror : {"/hall.json", "/b/hall.json"}) files.Answer(mirror, {.body = forged});
    auto service = New<BundleSubAppDataServiceV2>();
    EXPECT_FALSE(loop.Run(service->RequestAsync()));
    // Nothing is saved until the steps are through.
    EXPECT_FALSE(Exists("subapp/server.dat"));
    // The first mirror still sends the forged text, so it has to be rejected and the second one
    // tried.
    ServeSegments();
    ASSERT_TRUE(loop.Run(service->RequestAsync()));
    ASSERT_EQ(service->GetData("hall")->SegmentResources.size(), 1u);
    EXPECT_EQ(service->GetData("hall")->SegmentResources[0]->FileHash, "5E");
  }
}

TEST_F(LoadingTest, EmptyAnswersReplaceNothing) {
  Start();
  ServeSegments();
  AnswerList();
  ASSERT_TRUE(loop.Run(New<BundleSubAppDataServiceV2>()->RequestAsync()));
  for (const char* api : {"GetMatrixSubPackageVerData", "GetMatrixSubPackageDataList"}) {
    SCOPED_TRACE(api);
    AnswerList();
    // One answer at a time is empty, the other was just restored by AnswerList.
    replies[api] = "{}";
    auto service = New<BundleSubAppDataServiceV2>();
    auto request = service->RequestAsync();
    // Run would throw the error of a failed request. Here it may fail or succeed, as long as the
    // data survives.
    ASSERT_TRUE(loop.RunUntil([&] { return request.IsCompleted(); }));
    request.GetError();
    // The first has its data in memory, the new one reads it from disk, so an empty answer must
    // spoil neither.
    for (const auto& each : {service, New<BundleSubAppDataServiceV2>()}) {
      ASSERT_TRUE(each->GetData("world.main") && each->GetData("hall"));
      EXPECT_EQ(each->GetData("world.main")->VersionCode, "3.12.50");
    }
  }
}

TEST_F(LoadingTest, OneRequestAtATimeAndNoneWithoutNetwork) {
  Start();
  AnswerList();
  ServeSegments();
  auto service = New<BundleSubAppDataServiceV2>();
  rt::Device::Get().reachability = rt::NetworkReachability::None;
  // Without network the request fails before anything is sent.
  EXPECT_FALSE(loop.Run(service->RequestAsync()));
  EXPECT_TRUE(asked.empty());
  rt::Device::Get().reachability = rt::NetworkReachability::Carrier;
  auto first = service->RequestAsync();
  // A second request is refused, not queued, and the first finishes undisturbed.
  EXPECT_THROW(loop.Run(service->RequestAsync()), rt::NotSupportedException);
  EXPECT_TRUE(loop.Run(first));
}

TEST_F(LoadingTest, WhatWasKeptIsUsedUnlessItIsOutdated) {
  const std::string preset = R"({"SubApps":[{"Id":"preset"}],"MainVersion":""})";
  // Another language or a main version that is empty or below 1.2.0 makes way for the preset. A
  // cache with the hall alone passes with 1.0.0. Text or versions that cannot be read leave no
  // data at all, not even the preset.
  struct {
    const char *cached, *lastLanguage, *expected;
    bool isPreset;
  } cases[] = {
      {R"({"SubApps":[{"Id":"world.main"}],"MainVersion":"1.2.0"})", "en", "world.main", false},
      {R"({"SubApps":[{"Id":"world.main"}],"MainVersion":"1.2.0"})", "zh", "preset", true},
      {R"({"SubApps":[{"Id":"world.main"}],"MainVersion":"1.1.9"})", "en", "preset", true},
      {R"({"SubApps":[{"Id":"world.main"}],"MainVersion":""})", "en", "preset", true},
      {R"({"SubApps":[{"Id":"hall"}],"MainVersion":"1.0.0"})", "en", "hall", false},
      {"", "en", "", false},
      {"{", "en", "", false},
      {R"({"SubApps":[{"Id":"world.main","VersionCode":"1.0.0-beta"}],"MainVersion":"1.2.0"})", "en", "", false},
      {R"({"SubApps":[{"Id":"world.main"}],"MainVersion":"1.0.99999999999"})", "en", "", false},
      {R"({"SubApps":[null]})", "en", "", false},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(std::string(c.cached) + c.lastLanguage);
    EmptyDisk();
    Start();
    // Both files have to be written before the service is made, as it has its data from the start.
    Folder().Write("data/app-launch/server-data-preset-android-en.json", preset);
    Folder().Write("data/subapp/server.dat", c.cached);
    phone->lastLanguage = c.lastLanguage;
    auto service = New<BundleSubAppDataServiceV2>();
    EXPECT_EQ(service->HasData(), *c.expected != 0);
    EXPECT_EQ(service->IsPresetData(), c.isPreset);
    if (*c.expected) EXPECT_TRUE(service->GetData(c.expected));
  }
}

TEST_F(LoadingTest, TheServerGoesByTheMode) {
  using Kestrum::Nimbo::Product::KSServerDataRequest;
  // The index is the server mode: 0 goes to the test host, 1 and 2 to production.
  const std::string hosts[] = {SubAppDataHelper::TestHost, SubAppDataHelper::ProductionHost,
                               SubAppDataHelper::ProductionHost};
  for (int mode : {0, 1, 2}) {
    KSServerDataRequest::SetServerMode(mode);
    EXPECT_EQ(SubAppDataHelper::GetServerUrl(), "https://" + hosts[mode] + ".kestrum.example/");
  }
  rt::BuildConstants::Get().isDozari = true;
  EXPECT_EQ(SubAppDataHelper::GetAppId(), "com.kestrum.vosset.union");
}

// Answers as it is told.
struct Source : rt::Object, ISubAppDataService {
  RT_LOCAL_OBJECT(Source, ISubAppDataService)
  bool HasData() override { return false; }
  bool HasServerData() override { return terminated > 0; }
  bool IsPresetData() override { return false; }
  void Request() override {}
  rt::Task<bool> RequestAsync() override { return RequestAsync(rt::CancelToken()); }
  // Every second attempt throws and the others return false until there were more than `failures`,
  // so the loop has to cope with both kinds of failure. With 2, the third attempt succeeds.
  rt::Task<bool> RequestAsync(rt::CancelToken) override {
    times.push_back(rt::Time::GetRealTime());
    if (times.size() % 2 == 0) throw rt::IOException("broken");
    co_return times.size() > failures;
  }
  Ref<SubAppModel> GetData(const std::string&) override { return nullptr; }
  void Terminate() override { ++terminated; }
  std::vector<double> times;
  size_t failures = 100;
  int terminated = 0;
};

// Puts the stub in place and notes in `stops` each end of the loop, with whether there was data.
class RequestLoopTest : public test::ServerDataFixture {
 protected:
  RequestLoopTest() {
    SubAppDataService::SetInstance(source);
    SubAppDataService::OnServiceStopped.Add([this](bool hasData) { stops.push_back(hasData); });
  }
  Ref<Source> source = New<Source>();
  std::vector<bool> stops;
};

TEST_F(RequestLoopTest, GivesUpAfterFiveAttemptsFurtherAndFurtherApart) {
  SubAppDataService::StartService();
  // A second start while the loop runs must not add attempts.
  SubAppDataService::StartService();
  loop.Pass(60);
  ASSERT_EQ(source->times.size(), 5u);
  // The waits are 5, 10, 15 and 20 seconds, 50 together, which fits into the 60 that pass.
  for (int i = 1; i < 5; ++i) EXPECT_NEAR(source->times[i] - source->times[i - 1], 5 * i, 0.1);
  EXPECT_EQ(stops, std::vector<bool>{false});
  EXPECT_EQ(source->terminated, 1);
}

TEST_F(RequestLoopTest, WaitsForTheNetworkWithoutCounting) {
  rt::Device::Get().reachability = rt::NetworkReachability::None;
  source->failures = 2;
  SubAppDataService::StartService();
  loop.Pass(100);
  // Without network there is neither an attempt nor a stop, so the whole count is left for later.
  EXPECT_TRUE(source->times.empty() && stops.empty());
  rt::Device::Get().reachability = rt::NetworkReachability::Local;
  loop.Pass(40);
  // One attempt returns false, one throws and the third succeeds, which ends the loop.
  EXPECT_EQ(source->times.size(), 3u);
  EXPECT_EQ(stops, std::vector<bool>{true});
}

TEST_F(RequestLoopTest, EndsSilentlyWithTheAppAndCanBeginAgain) {
  SubAppDataService::StartService();
  loop.Pass(1);
  SubAppDataService::ClearEverything();
  // Clearing removes the instance as well, so a new one has to be set before the next start.
  EXPECT_THROW(SubAppDataService::StartService(), rt::NullReferenceException);
  auto next = New<Source>();
  next->failures = 0;
  SubAppDataService::SetInstance(next);
  SubAppDataService::StartService();
  loop.Pass(60);
  EXPECT_EQ(source->times.size(), 1u);
  // The old source is simply left: no further attempt and no Terminate.
  EXPECT_EQ(source->terminated, 0);
  EXPECT_EQ(next->terminated, 1);
  // The listener went with the rest, so even the success of the new source is not noted.
  EXPECT_TRUE(stops.empty());
}

TEST_F(RequestLoopTest, OnlyTheRootSubAppStartsItInA3DApp) {
  rt::BuildConstants::Get().is3D = true;
  bool isRoot = false;
  // Asked at each start, so the changed answer counts without setting the function again.
  SubAppDataService::IsRootSubApp = [&] { return isRoot; };
  SubAppDataService::StartService();
  EXPECT_TRUE(source->times.empty());
  isRoot = true;
  SubAppDataService::StartService();
  // No time has passed: the first attempt is made within StartService.
  EXPECT_EQ(source->times.size(), 1u);
  // The function refers to a local variable and must not outlive this test.
  SubAppDataService::IsRootSubApp = nullptr;
}

}  // namespace server_data_test
