/*
 * Checks the modules that bring a game's files: segments by name and policy, the resource server,
 * the asset pack store as a fallback, a module of a game's own, and the pool that shares
 * transfers. The tests set up answers on a local content server, start the app, request a download
 * through the queue or run a module directly, and then compare the disk, the integrity record and
 * the reported events with what was published. Extra segments must be made before Publish() and
 * offered once the server's data has arrived. Several tests set static members of the services
 * they check.
 */
#include "engine/text/Json.h"
#include "stand-ins/PackStore.h"
#include "sub-apps/downloads/modules/BasicSubAppFilesDownloadModule.h"
#include "sub-apps/downloads/modules/DownloadModulePool.h"
#include "sub-apps/downloads/modules/SubAppSegmentsDownloader.h"
#include "sub-apps/downloads/tests/ContentServer.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"
#include "sub-apps/server-data/SegmentsDownloadUtil.h"
#include "sub-apps/server-data/SubAppResServerDataService.h"
#include "sub-apps/upkeep/GoogleAssetDeliveryModuleSubApp.h"

namespace downloads_test {
using App::Main::DownloadModulePool;
using App::Main::SubAppDataService;
using rt::New;
using rt::Ref;
using Tovu::E3D::GoogleGAD::GoogleAssetDelivery;

// A module as a game may bring it.
class OwnModule : public App::Main::BasicSubAppFilesDownloadModule {
  RT_LOCAL_OBJECT(OwnModule, App::Main::BasicSubAppFilesDownloadModule)
  OwnModule(App::Main::Resources files, std::string folder) : _files(std::move(files)), _folder(std::move(folder)) {}
  std::string GetName() const override { return "Own"; }
  float GetTotalProgressShare() const override { return 1; }
  rt::Task<bool> CheckDelivered(rt::CancelToken) override { co_return true; }
  const std::string& GetTargetDirectory() const override { return _folder; }
  // Collects a word from each of the three hooks below, in the order in which the base class calls
  // them.
  std::string steps;

 protected:
  std::string GetDownloadTempDirectory() const override { return ""; }
  rt::Task<App::Main::Resources> GetDownloadFiles(rt::CancelToken) override { co_return _files; }
  void RemoveIntegrityFiles() override { steps += "remove "; }
  void SaveCacheInfo() override { steps += "save "; }
  void WriteIntegrityFiles() override { steps += "write "; }

 private:
  const App::Main::Resources _files;
  const std::string _folder;
};

class ModulesTest : public test::ContentServer {
 protected:
  // A segment with one file. Call it before Publish(), and Offer() when the server's data is there.
  void MakeSegment(const std::string& name) {
    // For "intro" the archive holds segments/intro/song.txt with the text "intro", its key is
    // default[s$intro] and its address ends in /intro.zip.
    std::string archive = test::Zip({{"segments/" + name + "/song.txt", name}});
    std::string key = "default[s$" + name + "]", url = "/" + name + ".zip";
    files.Answer(url, {.body = archive});
    segments.push_back(
        New<App::Main::KeyResourceModel>(key, Md5(archive), int64_t(archive.size()), std::vector{files.GetUrl(url)}));
    // Lists the same archive under both prefixed keys, as pieces of JSON that start with a comma
    // and so can follow existing elements: ,"x2_default[s$intro]" and ,"x4_default[s$intro]". Keys
    // and hashes grow in step, because they are matched by position.
    for (const char* fidelity : {"x2_", "x4_"}) {
      moreKeys += ",\"" + (fidelity + key) + "\"";
      moreHashes += ",\"" + Md5(archive) + "\"";
    }
  }
  void OfferSegments() { SubAppDataService::Current->GetData("hall")->SegmentResources = segments; }

  App::Main::Resources segments;
};

TEST_F(ModulesTest, SegmentsComeByNameAndByPolicy) {
  for (const char* name : {"intro", "night"}) MakeSegment(name);
  Publish({"hall"}, "1.0.0");
  StartApp();
  ASSERT_TRUE(loop.Run(SubAppDataService::Current->RequestAsync(), 20000));
  OfferSegments();
  auto data = SubAppMan::GetData("hall", true);
  ASSERT_TRUE(Finish(Add("hall")));
  // A plain request for the game brings no segment, even though the server offers two.
  EXPECT_FALSE(Exists("subapp/hall/segments/intro"));

  auto entry = queue->AddDownload(DownloadOptions::ForSegments("hall", {"intro"}, Mode::Manual), false);
  ASSERT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
  EXPECT_EQ(Text("subapp/hall/segments/intro/song.txt"), "intro");
  // The record uses the plain key, without the x2_ or x4_ that the published lists carry.
  EXPECT_TRUE(SubAppManUtil::ReadIntegrityHashData(Data("subapp/hall"))->contains("default[s$intro]"));
  EXPECT_TRUE(data->CheckPlayable("intro", true, true));
  EXPECT_FALSE(data->CheckPlayable("night", true, true));
  EXPECT_FALSE(Exists("subapp/hall/segments/intro/unsafe.mk"));

  SubAppDataService::Current->GetData("hall")->Tags = {App::Main::SegmentsDownloadUtil::TAG_SPECIAL_SEGMENTS};
  // Names "night" as a base segment, so that with the tag above a request for the whole game
  // brings it along, without the request naming it. The empty name and the unrelated property must
  // not get in the way.
  Folder().Write("data/subapp/hall/launchOptions.json",
                 R"({"subAppBaseSegments":["night",""],"otherBaseSegments":"x"})");
  entry = queue->AddDownload(DownloadOptions::ForSubApp("hall", false, Mode::Manual, {}, {}, Policy::Minimal), false);
  ASSERT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
  EXPECT_TRUE(data->CheckPlayable("night", true, true));
  EXPECT_NE(GetRecords().back().find("MainPart,ExtraSegments"), std::string::npos) << GetRecords().back();

  // Nobody offers a segment of this name, so the request has to end as a failure instead of
  // passing with nothing done.
  entry = queue->AddDownload(DownloadOptions::ForSegments("hall", {"none"}, Mode::Manual), false);
  EXPECT_FALSE(Finish(entry));

  // In another language than the device's it cannot be played yet, and has been delivered all the same.
  SubAppMan::Delete("hall");
  entry = queue->AddDownload(DownloadOptions::ForSubApp("hall", false, Mode::Manual, {}, "zh", Policy::Minimal), false);
  EXPECT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
}

TEST_F(ModulesTest, TheResourceServerBringsContentButNoCode) {
  using ResServer = App::Main::SubAppResServerDataService;
  // BaseUrl is static and outlives this test, so the usual address is kept here and put back at
  // the end.
  const std::string usual = std::exchange(ResServer::BaseUrl, files.GetUrl("/"));
  Install("subapp/hall");
  StartApp();
  App::Main::SubAppDataHelper::ForceUseX4();
  // The text has 11 * 1048576 = 11534336 characters, which makes the segment a large file to
  // unpack.
  const std::string folder = "/subapp/hall/android/1.0.0/", text(11 << 20, 'a');
  const std::string content = test::Zip({{"song.txt", text}}, false), trick = test::Zip({{"trick.dll.bytes", "code"}});
  // Both archives lie under their x4_ keys, the ones that are asked for after ForceUseX4().
  files.Answer(folder + "x4_default[s$song].zip", {.body = content});
  files.Answer(folder + "x4_default[s$trick].zip", {.body = trick});
  files.Answer(
      folder + "app.struct.json",
      {.body = R"({"presetFileHashKeys":["x4_default[s$song]","x4_default[s$trick]"],"presetFileHashValues":[")" +
               Md5(content) + "\",\"" + Md5(trick) + "\"]}"});
  // Without presets of its own the installed game would miss no segment.
  Folder().Write("data/subapp/hall/integrity.dat", R"({"default":"A0","default[s$song]":"!","default[s$trick]":"!"})");
  // An exception in the download comes out of loop.Run(), which is how EXPECT_THROW below gets to
  // see it.
  auto fetch = [&](const std::string& segment) {
    loop.Run(New<App::Main::SubAppResServerSegmentsDownloader>("hall", std::vector{segment}, "")->StartDownload({}, {}),
             20000);
  };
  fetch("song");
  // EXPECT_EQ would print both texts of 11 MiB if they differed.
  EXPECT_TRUE(Text("subapp/hall/song.txt") == text);
  EXPECT_THROW(fetch("trick"), ZQV::DL::DownloadErrorException);
  // Shows that the archive was really asked for. The refusal therefore concerns what the server
  // sent, and the check after it shows that nothing of it reached the game's folder.
  EXPECT_FALSE(files.GetRequests(folder + "x4_default[s$trick].zip").empty());
  EXPECT_FALSE(Exists("subapp/hall/trick.dll.bytes"));
  ResServer::BaseUrl = usual;
}

// Goes through four situations with one pack in the store: no server data yet, a server that
// answers with errors, a pack of another version, and a pack without the game. The first two must
// end in a playable game, the last two in a failure.
TEST_F(ModulesTest, TheStoreHelpsWhereTheServerFails) {
  const std::string id = "s1.hall";
  Publish({id}, "1.0.0");
  auto store = New<rt::PackStore>(Folder() / "cache/store", *host);
  rt::PackStore::Pack pack{.seconds = 3};
  auto add = [&](const std::string& name, const std::string& text) {
    pack.files.push_back({name, {text.begin(), text.end()}});
  };
  for (const char* archive : {"default", "code", "en"})
    for (const std::string& file : FilesOf(archive)) add(file, Content(file, "1.0.0"));
  std::string hashes;
  // The order must be that of the first three keys below: code, x4_default, x4_en. The comma at
  // the end leads on to "I4", "I2" and "F4", which fall to the x4_ intro, the x2_ intro and the
  // x4_ far segment.
  for (const char* archive : {"code", "default", "en"}) hashes += "\"" + Md5(Zip(archive, "1.0.0")) + "\",";
  add("app.struct.json",
      R"({"languages":["en"],"embededType":1,"embededSegments":["intro"],"presetFileHashKeys":)"
      R"(["code","x4_default","x4_en","x4_default[s$intro]","x2_default[s$intro]","x4_default[s$far]"],)"
      R"("presetFileHashValues":[)" +
          hashes + R"("I4","I2","F4"]})");
  store->Offer(id, pack);
  rt::BuildConstants::Get().hasAssetDelivery = true;
  GoogleAssetDelivery::AssetsInfo = {{id, "1.0.0", "on-demand"}};
  // The copied reference keeps the store alive for as long as this function is set, even after the
  // test has ended.
  GoogleAssetDelivery::FindInstalledPack = [store](const std::string& id) { return store->GetResourceRoot(id); };
  auto module = New<App::Main::GoogleAssetDeliveryModuleSubApp>();
  // Refused are an id without a dot, one with nothing before the dot, one with no number before
  // it, and the empty id.
  for (const char* other : {"s101", ".s1", "pond.s1", ""}) EXPECT_FALSE(module->CanHandle(other)) << other;
  EXPECT_TRUE(module->CanHandle("abs3.x"));
  Tovu::E3D::GoogleGAD::GoogleAssetDeliveryModule::AddModule(module);
  // Gathers the reasons from all the calls the host has kept, so the result grows over the test:
  // "noServerData" after the first installation, "noServerDataHttpError" after the second. An
  // unchanged result means that no further fallback was reported.
  auto reasons = [&] {
    GetRecords();
    std::string all;
    for (const std::string& call : host->GetCalls("analysis/qastelRecordEvent"))
      for (const char* reason : {"noServerData", "HttpError"})
        if (call.find("NIMBO_GADDL") != std::string::npos && call.find(reason) != std::string::npos) all += reason;
    return all;
  };
  StartApp();
  // Nobody waits for the server's data.
  EXPECT_TRUE(Finish(Add(id)));
  EXPECT_EQ(reasons(), "noServerData");
  // The whole game came out of the pack, without a single request to the content server.
  EXPECT_TRUE(files.GetRequests().empty());
  EXPECT_EQ(FindWrongFile(id, "1.0.0"), "");
  // Keys are recorded without x4_. The intro segment gets I4, the hash of its x4_ key, and not I2.
  // The far segment is missing, because embededSegments names only intro.
  EXPECT_EQ(rt::ToJson(*SubAppManUtil::ReadIntegrityHashData(Data("subapp/" + id))),
            rt::ToJson(SubAppManUtil::FileHashes{{"code", Md5(Zip("code", "1.0.0"))},
                                                 {"default", Md5(Zip("default", "1.0.0"))},
                                                 {"default[s$intro]", "I4"},
                                                 {"en", Md5(Zip("en", "1.0.0"))}}));
  EXPECT_TRUE(IsPlayable(id));

  SubAppMan::Delete(id);
  // Now the server's data is known, but each transfer fails with status 500, so the store steps in
  // for another reason than before.
  ASSERT_TRUE(loop.Run(SubAppDataService::Current->RequestAsync(), 20000));
  files.Misbehave("*", {.status = 500});
  EXPECT_TRUE(Finish(Add(id)));
  EXPECT_EQ(reasons(), "noServerDataHttpError");
  EXPECT_NE(GetRecords().back().find("GADWrapper"), std::string::npos);
  EXPECT_TRUE(IsPlayable(id));

  SubAppMan::Delete(id);
  // The server offers 1.0.0, so a pack of 0.9 is no replacement. The reasons stay as they were.
  GoogleAssetDelivery::AssetsInfo[0].Version = "0.9";
  EXPECT_FALSE(Finish(Add(id)));
  EXPECT_EQ(reasons(), "noServerDataHttpError");

  GoogleAssetDelivery::AssetsInfo[0].Version = "1.0.0";
  store->Offer(id, {{{"readme.txt", {'x'}}}, 1});
  EXPECT_FALSE(Finish(Add(id))) << "this pack holds no game";
}

TEST_F(ModulesTest, AGamesOwnModuleFetchesAndUnpacksByItself) {
  Publish({"hall"}, "1.0.0");
  StartApp();
  App::Main::Resources parts;
  // "code" is listed twice on purpose: two files are counted below, and the total size is that of
  // the first two parts, so a repeated part is neither fetched nor counted again.
  for (const char* part : {"default", "code", "code"}) {
    const std::string zip = Zip(part, "1.0.0"), path = std::string("hall/") + part + ".zip";
    // No answer is set up for /lost, so the module has to go on to the second address of each
    // part.
    parts.push_back(New<App::Main::KeyResourceModel>(part, Md5(zip), int64_t(zip.size()),
                                                     std::vector{files.GetUrl("/lost"), files.GetUrl("/" + path)}));
  }
  auto module = New<OwnModule>(parts, Data("own"));
  std::vector<float> progress;
  const rt::Action<float> report = [&](float value) { progress.push_back(value); };
  loop.Run(module->StartDownload({}, report), 20000);
  // The old integrity files go before the new ones are written, and the cache info comes last.
  EXPECT_EQ(module->steps, "remove write save ");
  EXPECT_EQ(module->GetStage(), "success");
  EXPECT_EQ(module->GetFileDownloaded(), 2);
  EXPECT_EQ(module->GetSizeTotal(), parts[0]->FileSize + parts[1]->FileSize);
  // Progress must not fall back at any point, and has to begin at exactly 0 and end at exactly 1.
  EXPECT_TRUE(std::ranges::is_sorted(progress) && progress.front() == 0 && progress.back() == 1);
  for (const char* part : {"default", "code"})
    for (const std::string& file : FilesOf(part)) EXPECT_EQ(Text("own/" + file), Content(file, "1.0.0"));
  EXPECT_TRUE(rt::Directory::GetFiles(Folder() / "cache/dl_temp").empty());

  parts[1]->FileHash = "";
  EXPECT_THROW(loop.Run(New<OwnModule>(parts, Data("own"))->StartDownload({}, {}), 20000),
               ZQV::DL::DownloadErrorException)
      << "code that nobody can check";
  parts = {parts[0]};
  // Leaves /lost as the sole address, so the part can't be fetched at all.
  parts[0]->DownloadUrls.pop_back();
  module = New<OwnModule>(parts, Data("none"));
  EXPECT_THROW(loop.Run(module->StartDownload({}, {}), 20000), ZQV::DL::DownloadErrorException);
  // Joined, the two give just "downloading" if no hook has run. Any step would put its word in
  // front, so a failed download is shown to have left the integrity files alone.
  EXPECT_EQ(module->steps + module->GetStage(), "downloading");
  EXPECT_FALSE(Exists("none"));
}

// Follows one shared transfer from two requests to its end. The part in the middle is about
// claims: for each folder one owner at a time may unpack, and the others wait for their chance.
TEST_F(ModulesTest, ThePoolSharesDownloadsAndUnpacksForEachFolder) {
  Start();
  files.Answer("/a.zip", {.body = "content"});
  std::string url = files.GetUrl("/a.zip"), file = Folder() / "cache/a.zip";
  auto pool = DownloadModulePool::GetIns();
  auto options = New<ZQV::DL::ComplexDownloadOptions>(true);
  auto info = pool->BeginDownload(url, file, "x", options);
  // The same address and like options give the same transfer, although another file is asked for.
  // The content then lies in the file of the first request, cache/a.zip.
  EXPECT_TRUE(pool->BeginDownload(url, Folder() / "cache/other.zip", "y", options) == info);
  // The next version may lie at the same address.
  auto next = pool->BeginDownload(url, Folder() / "cache/next.zip", "x",
                                  New<ZQV::DL::ComplexDownloadOptions>("md5", Md5("content"), true, 1));
  EXPECT_FALSE(next == info);
  ASSERT_TRUE(loop.RunUntil([&] { return info->Detail->IsDone() && next->Detail->IsDone(); }));
  // A finished transfer still counts as in use until EndDownload() is called for it.
  EXPECT_TRUE(pool->IsInUse(Folder() / "cache/next.zip"));
  pool->EndDownload(next);
  EXPECT_FALSE(pool->IsInUse(Folder() / "cache/next.zip"));

  Ref<rt::Object> first = New<rt::CancelSource>(), second = New<rt::CancelSource>();
  auto source = New<rt::CancelSource>();
  // The token belongs to the claim. Once it is cancelled below, the first owner loses the folder,
  // the waiting task completes and the second owner can claim it.
  EXPECT_TRUE(info->BeginHandle("x", first, source->GetToken()));
  EXPECT_FALSE(info->BeginHandle("x", second, {}));
  auto wait = info->WaitForChance("x", {});
  EXPECT_FALSE(wait.IsCompleted());
  source->Cancel();
  loop.Run(wait);
  EXPECT_TRUE(info->BeginHandle("x", second, {}));
  // The first owner has lost its claim by now, so its report must not mark the folder as handled.
  // The same call by the second owner does.
  info->EndHandle("x", first);
  EXPECT_FALSE(info->IsHandledProperly("x"));
  info->EndHandle("x", second);
  EXPECT_TRUE(info->IsHandledProperly("x") && !info->IsHandledProperly("y"));
  EXPECT_TRUE(rt::File::Exists(file));  // still wanted for the other folder
  EXPECT_TRUE(info->BeginHandle("y", first, {}));
  // Giving up frees the folder at once for the next owner.
  info->GiveUpHandle("y", first);
  EXPECT_TRUE(info->BeginHandle("y", second, {}));

  // This address was begun twice, for x and for y. After one end the file is still there, and the
  // second removes it. A further end finds nothing left and must pass quietly.
  pool->EndDownload(info);
  EXPECT_TRUE(rt::File::Exists(file));
  pool->EndDownload(url);
  EXPECT_FALSE(rt::File::Exists(file));
  pool->EndDownload(url);
}

}  // namespace downloads_test
