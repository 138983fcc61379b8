/*
 * Installs and updates sub-apps from end to end, with the real queue and downloader against the
 * loopback server. A test publishes a version, starts the app, adds an entry and runs the loop
 * until it ends, then compares the files on disk, the hash record and the requests the server has
 * seen. Updates are announced through HearOf while the app goes on running. Some tests take away
 * disk space, stall the server or keep a game open in between.
 */
#include "engine/unpacking/ArchiveUnpacker.h"
#include "sub-apps/downloads/tests/ContentServer.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace downloads_test {

using namespace Kestrum::Nimbo::SubAppSys;

class InstallTest : public test::ContentServer {
 protected:
  // Unlike StartApp this keeps the state of the running app and only replaces the data service, as
  // if news came in while it runs. A failed ASSERT here ends just this helper, not the test that
  // calls it.
  void HearOf(const std::string& version) {
    Publish({"hall"}, version);
    App::Main::SubAppDataService::SetInstance(rt::New<App::Main::BundleSubAppDataServiceV2>());
    ASSERT_TRUE(loop.Run(App::Main::SubAppDataService::Current->RequestAsync()));
  }
};

TEST_F(InstallTest, AMissingSubAppInstalls) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  ASSERT_FALSE(IsPlayable("hall"));
  auto entry = Add("hall");
  ASSERT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());

  EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
  EXPECT_TRUE(IsPlayable("hall"));
  EXPECT_EQ(entry->GetProgress(), 1);
  EXPECT_FALSE(Exists("subapp/hall/unsafe.mk"));
  auto hashes = SubAppManUtil::ReadIntegrityHashData(Data("subapp/hall"));
  ASSERT_TRUE(hashes);
  // The size comes first, as looking up a missing key with [] could add it. Three keys also mean
  // that the x2 and x4 names of the structure file don't get into the record.
  EXPECT_EQ(hashes->size(), 3u);
  for (const char* archive : {"default", "code", "en"}) EXPECT_EQ((*hashes)[archive], Md5(Zip(archive, "1.0.0")));
  ASSERT_EQ(GetRecords().size(), 1u);
  EXPECT_NE(GetRecords()[0].find("SUCCESS"), std::string::npos) << GetRecords()[0];
  EXPECT_TRUE(rt::Directory::GetFiles(rt::AppFolders::GetTemporaryCache() + "/dl_temp").empty());
  EXPECT_TRUE(queue->GetEntries().empty());

  // There is nothing left to fetch.
  files.ForgetRequests();
  auto again = Add("hall");
  EXPECT_TRUE(Finish(again));
  EXPECT_TRUE(files.GetRequests().empty());
  EXPECT_EQ(GetRecords().size(), 1u);

  // What it cannot run without comes again, whatever the hashes say.
  for (const char* lost : {"catalog.json", "hotfix.dll.bytes"}) {
    rt::File::Delete(Data("subapp/hall/") + lost);
    EXPECT_FALSE(IsPlayable("hall"));
    EXPECT_TRUE(Finish(Add("hall"))) << lost;
    EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
    EXPECT_TRUE(IsPlayable("hall"));
  }
}

// A child may tap a game before the server has told the app about it.
TEST_F(InstallTest, ARequestWaitsForTheServersDataWhateverItsSegments) {
  Publish({"hall"}, "1.0.0");
  // StartApp sets a new data service and nothing requests its data before the entry is added, so
  // the entry has to wait for it. Deleting the sub-app and the cache at the end puts the second
  // policy in the same position.
  for (Policy policy : {Policy::None, Policy::Minimal}) {
    StartApp();
    auto entry = queue->AddDownload(DownloadOptions::ForSubApp("hall", false, Mode::Manual, {}, {}, policy), false);
    EXPECT_TRUE(Finish(entry)) << int(policy) << " " << rt::ToText(entry->GetException());
    SubAppMan::Delete("hall");
    App::Main::SubAppDataService::DeleteCache();
  }
}

TEST_F(InstallTest, AManualRequestDisplacesAnAutomaticOneThatGoesOnLater) {
  Publish({"hall", "pool"}, "1.0.0");
  StartApp();
  int64_t size = int64_t(Zip("default", "1.0.0").size());
  files.Misbehave("/hall/default.zip", {.stallAfter = size / 2}, 2);  // asked for its head first
  auto hall = Add("hall");
  // Some of the archive must have arrived before the manual entry comes, or there would be nothing
  // to resume and no Range header to find at the end.
  ASSERT_TRUE(loop.RunUntil([&] { return hall->GetProgress() > 0.2f; }, 20000));
  auto pool = Add("pool", Mode::Manual);
  ASSERT_TRUE(Finish(pool)) << rt::ToText(pool->GetException());
  // The displaced entry must be neither finished nor failed, only waiting. The server has to
  // behave again before it can get past the stalled half.
  EXPECT_FALSE(hall->IsDone());
  files.Behave();
  ASSERT_TRUE(Finish(hall)) << rt::ToText(hall->GetException());
  EXPECT_TRUE(IsPlayable("hall") && IsPlayable("pool"));
  // What had arrived was not asked for again.
  EXPECT_TRUE(files.GetRequests("/hall/default.zip").back().headers.Get("Range"));
}

// The archives of the next version may lie at the same addresses, or at others.
TEST_F(InstallTest, NewsOfTheNextVersionChangesNothingForTheDownloadThatRuns) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  ASSERT_TRUE(loop.Run(App::Main::SubAppDataService::Current->RequestAsync(), 20000));
  auto entry = Add("hall");
  // The download has to be under way with the data of 1.0.0 before the list changes, or it could
  // start with the new version. AnswerList then announces 2.0.0 while the archives on the server
  // stay those of 1.0.0.
  ASSERT_TRUE(loop.RunUntil([&] { return entry->GetProgress() > 0; }, 20000));
  AnswerList({"hall"}, "2.0.0", files.GetUrl("/"));
  App::Main::SubAppDataService::SetInstance(rt::New<App::Main::BundleSubAppDataServiceV2>());
  ASSERT_TRUE(loop.Run(App::Main::SubAppDataService::Current->RequestAsync(), 20000));
  App::Main::SubAppDataService::Current->Terminate();
  EXPECT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
  EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
  EXPECT_FALSE(IsPlayable("hall")) << "it needs the update";
}

TEST_F(InstallTest, AFileThatIsFarLongerThanTheListSaysIsNotFetched) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  const int64_t length = 50'000'000;
  // The list still gives the size of the real archive, while the server now sends 50,000,000 bytes
  // at that address.
  files.Answer("/hall/default.zip", {.body = std::string(length, ' ')});
  int64_t received = 0;
  const rt::Action<int> count = [&](int bytes) { received += bytes; };
  ZQV::DL::GetStatistics()->GetOnDataTraffic().Add(count);
  EXPECT_FALSE(Finish(Add("hall")));
  // The callback refers to a local variable, so it has to be removed before the test ends. The
  // check above is an EXPECT, which lets the test get here even when it fails.
  ZQV::DL::GetStatistics()->GetOnDataTraffic().Remove(count);
  EXPECT_LT(received, length);
}

TEST_F(InstallTest, WithoutRoomForTwoEachPartIsReplacedInPlace) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  ASSERT_TRUE(Finish(Add("hall")));
  const auto whole = *SubAppManUtil::ReadIntegrityHashData(Data("subapp/hall"));
  for (const char* part : {"default", "code", "en"}) {
    SCOPED_TRACE(part);
    auto hashes = whole;
    // Without its hash just this one part counts as missing, so each round fetches and replaces a
    // single part. StartApp then makes the app begin anew with the shortened record.
    hashes.erase(part);
    SubAppManUtil::SaveIntegrityHashData(hashes, Data("subapp/hall"));
    StartApp();
    files.ForgetRequests();
    const auto entry = Add("hall");
    // Space runs out only after the entry is added, but before the loop runs it. It is given back
    // before the next round.
    phone->freeMegabytes = 0;
    EXPECT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
    phone->freeMegabytes = 1000;
    EXPECT_FALSE(files.GetRequests(std::string("/hall/") + part + ".zip").empty());
    EXPECT_TRUE(IsPlayable("hall"));
    // The replaced part must have its hash back, and the other two must not have lost theirs.
    for (const auto& [key, hash] : whole)
      EXPECT_EQ(SubAppManUtil::ReadIntegrityHashData(Data("subapp/hall"))->at(key), hash) << key;
  }
}

TEST_F(InstallTest, AnUpdateThatCouldNotBeFinishedGivesWayToTheNext) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  ASSERT_TRUE(Finish(Add("hall")));
  HearOf("2.0.0");
  // The default archive has a file at this path, as 3 % 7 is 3. A folder in its place makes the
  // update fail while it puts its files there, and removing it clears the way for version 3.0.0.
  const std::string inTheWay = Data("subapp/hall/bundles/3/3");
  rt::File::Delete(inTheWay);
  rt::Directory::Create(inTheWay);
  EXPECT_FALSE(Finish(Add("hall")));
  EXPECT_FALSE(IsPlayable("hall"));
  rt::Directory::Delete(inTheWay);
  HearOf("3.0.0");
  EXPECT_TRUE(Finish(Add("hall")));
  // A fresh start shows that the result holds on disk and not just in the memory of the running
  // app.
  StartApp();
  EXPECT_TRUE(IsPlayable("hall"));
  EXPECT_EQ(FindWrongFile("hall", "3.0.0"), "");
}

// Makes a bare SubApp from the id and mode without reading its files, which is enough for the
// system to treat the game as being played.
struct Loader : rt::Object, ISubAppLoader {
  RT_LOCAL_OBJECT(Loader, ISubAppLoader)
  rt::Ref<SubApp> LoadApp(const std::string& appId, SubAppLaunchMode mode) override {
    return rt::New<SubApp>(appId, mode, rt::New<SubAppLaunchArgs>());
  }
};

TEST_F(InstallTest, AGameThatIsPlayedKeepsItsFilesUntilItsNextStart) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  ASSERT_TRUE(Finish(Add("hall")));
  SubAppSystem::SetSubAppLoader(rt::New<Loader>());
  const auto played = SubAppSystem::CreateSubApp("hall", SubAppLaunchMode::Single);
  HearOf("2.0.0");
  // Without space for a second copy the files would have to be replaced in place, which must not
  // happen under a running game. So the entry fails and version 1.0.0 stays whole.
  const Entry withoutRoom = Add("hall");
  phone->freeMegabytes = 0;
  EXPECT_FALSE(Finish(withoutRoom));
  EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
  phone->freeMegabytes = 1000;
  // The first round fetches the update and the second finds it there already and sends no request.
  // Both succeed although the game's folder still holds 1.0.0.
  for (const bool isFirst : {true, false}) {
    files.ForgetRequests();
    EXPECT_TRUE(Finish(Add("hall")));
    EXPECT_EQ(files.GetRequests().empty(), !isFirst);
    EXPECT_EQ(FindWrongFile("hall", "1.0.0"), "");
  }
  HearOf("3.0.0");
  EXPECT_FALSE(Finish(Add("hall")));
  // The request for 3.0.0 fails while the game is open. The server goes back to 2.0.0, so that the
  // update fetched before fits again what is offered.
  HearOf("2.0.0");
  // The order matters: the game has to be unloaded before it is created again, and it is this next
  // start that brings in the files of 2.0.0.
  loop.Run(SubAppSystem::UnloadAsync(played));
  EXPECT_TRUE(SubAppSystem::CreateSubApp("hall", SubAppLaunchMode::Single));
  EXPECT_EQ(FindWrongFile("hall", "2.0.0"), "");
  EXPECT_TRUE(IsPlayable("hall"));
}

TEST_F(InstallTest, DamagedAndHostileArchivesAreRefused) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  std::string code = Zip("code", "1.0.0");
  // Changing the 1 to a 6 keeps the length, so the size still agrees with the list and only the
  // MD5 can give the change away.
  files.Answer("/hall/code.zip", {.body = rt::Replace(code, "hotfix.dll.bytes 1", "hotfix.dll.bytes 6")});
  auto entry = Add("hall");
  EXPECT_FALSE(Finish(entry));
  EXPECT_FALSE(Exists("subapp/hall/hotfix.dll.bytes"));

  // The second name leads two folders up, out of the target. The unpacker must refuse the archive
  // as soon as it is constructed, although the first name is harmless.
  Folder().Write("cache/evil.zip", test::Zip({{"a.txt", ""}, {"../../evil.txt", ""}}));
  EXPECT_THROW(rt::New<rt::ArchiveUnpacker>(rt::Archive::Open(Folder() / "cache/evil.zip"), Data("subapp/hall")),
               rt::IOException);
}

}  // namespace downloads_test
