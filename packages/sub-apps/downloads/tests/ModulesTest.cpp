#include "sub-apps/downloads/asset-delivery/GoogleAssetDelivery.h"
#include "sub-apps/downloads/modules/DownloadModulePool.h"
#include "sub-apps/downloads/modules/SubAppSegmentsDownloader.h"
#include "sub-apps/downloads/tests/ContentServer.h"
#include "sub-apps/server-data/SegmentsDownloadUtil.h"
#include "sub-apps/server-data/SubAppResServerDataService.h"

namespace downloads_test {
using App::Main::DownloadModulePool;
using App::Main::SubAppDataService;
using rt::New;
using rt::Ref;
using Tovu::E3D::GoogleGAD::GoogleAssetDelivery;

class ModulesTest : public test::ContentServer {
 protected:
  ~ModulesTest() override { GoogleAssetDelivery::Store = nullptr; }

  // A segment with one file. Call it before Publish(), and Offer() when the server's data is there.
  void MakeSegment(const std::string& name) {
    auto bytes = New<rt::MemoryStream>();
    rt::ZipWriter zip(bytes);
    zip.Add("segments/" + name + "/song.txt", rt::ByteView(name));
    zip.Finish();
    std::string archive(bytes->GetBytes().begin(), bytes->GetBytes().end());
    std::string key = "default[s$" + name + "]", url = "/" + name + ".zip";
    files.Answer(url, {.body = archive});
    segments.push_back(
        New<App::Main::KeyResourceModel>(key, Md5(archive), int64_t(archive.size()), std::vector{files.GetUrl(url)}));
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
  EXPECT_FALSE(Exists("subapp/hall/segments/intro"));

  auto entry = queue->AddDownload(DownloadOptions::ForSegments("hall", {"intro"}, Mode::Manual), false);
  ASSERT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
  EXPECT_EQ(Text("subapp/hall/segments/intro/song.txt"), "intro");
  EXPECT_TRUE(SubAppManUtil::ReadIntegrityHashData(Data("subapp/hall"))->contains("default[s$intro]"));
  EXPECT_TRUE(data->CheckPlayable("intro", true, true));
  EXPECT_FALSE(data->CheckPlayable("night", true, true));
  EXPECT_FALSE(Exists("subapp/hall/segments/intro/unsafe.mk"));

  SubAppDataService::Current->GetData("hall")->Tags = {App::Main::SegmentsDownloadUtil::TAG_SPECIAL_SEGMENTS};
  Folder().Write("data/subapp/hall/launchOptions.json",
                 R"({"subAppBaseSegments":["night",""],"otherBaseSegments":"x"})");
  entry = queue->AddDownload(DownloadOptions::ForSubApp("hall", false, Mode::Manual, {}, {}, Policy::Minimal), false);
  ASSERT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
  EXPECT_TRUE(data->CheckPlayable("night", true, true));
  EXPECT_NE(GetRecords().back().find("MainPart,ExtraSegments"), std::string::npos) << GetRecords().back();

  entry = queue->AddDownload(DownloadOptions::ForSegments("hall", {"none"}, Mode::Manual), false);
  EXPECT_FALSE(Finish(entry));

  // In another language than the device's it cannot be played yet, and has been delivered all the same.
  SubAppMan::Delete("hall");
  entry = queue->AddDownload(DownloadOptions::ForSubApp("hall", false, Mode::Manual, {}, "zh", Policy::Minimal), false);
  EXPECT_TRUE(Finish(entry)) << rt::ToText(entry->GetException());
}

TEST_F(ModulesTest, TheResourceServerBringsContentButNoCode) {
  using ResServer = App::Main::SubAppResServerDataService;
  const std::string usual = std::exchange(ResServer::BaseUrl, files.GetUrl("/"));
  Install("subapp/hall");
  StartApp();
  App::Main::SubAppDataHelper::ForceUseX4();
  const std::string folder = "/subapp/hall/android/1.0.0/", content = Zip("en", "1.0.0");
  files.Answer(folder + "x4_default[s$song].zip", {.body = content});
  auto bytes = New<rt::MemoryStream>();
  rt::ZipWriter zip(bytes);
  zip.Add("trick.dll.bytes", rt::ByteView(content));
  zip.Finish();
  const std::string trick(bytes->GetBytes().begin(), bytes->GetBytes().end());
  files.Answer(folder + "x4_default[s$trick].zip", {.body = trick});
  files.Answer(
      folder + "app.struct.json",
      {.body = R"({"presetFileHashKeys":["x4_default[s$song]","x4_default[s$trick]"],"presetFileHashValues":[")" +
               Md5(content) + "\",\"" + Md5(trick) + "\"]}"});
  // Without presets of its own the installed game would miss no segment.
  Folder().Write("data/subapp/hall/integrity.dat", R"({"default":"A0","default[s$song]":"!","default[s$trick]":"!"})");
  auto fetch = [&](const std::string& segment) {
    loop.Run(New<App::Main::SubAppResServerSegmentsDownloader>("hall", std::vector{segment}, "")->StartDownload({}, {}),
             20000);
  };
  fetch("song");
  EXPECT_EQ(Text("subapp/hall/res/en_catalog.json"), Content("res/en_catalog.json", "1.0.0"));
  EXPECT_THROW(fetch("trick"), ZQV::DL::DownloadErrorException);
  EXPECT_FALSE(files.GetRequests(folder + "x4_default[s$trick].zip").empty());
  EXPECT_FALSE(Exists("subapp/hall/trick.dll.bytes"));
  ResServer::BaseUrl = usual;
}

// A store whose packs arrive in four frames.
struct Store : rt::Object, Tovu::E3D::GoogleGAD::IAssetPackStore {
  RT_LOCAL_OBJECT(Store)
  struct Pack : rt::Object, Tovu::E3D::GoogleGAD::IAssetPackDownload {
    RT_LOCAL_OBJECT(Pack)
    explicit Pack(std::string* reason) : reason(reason) {}
    bool IsDone() const override { return ++frames > 4; }
    int64_t GetTotalSize() const override { return 5 << 20; }
    float GetProgress() const override { return float(frames) / 4; }
    std::exception_ptr GetException() const override { return nullptr; }
    void AddMoreInfo(const std::string&, const rt::Box& value) override { *reason = value.ToString(); }
    void Dispose() override {}
    mutable int frames = 0;
    std::string* const reason;
  };
  bool CanDownload(const std::string&) override { return true; }
  bool IsInstallDownload(const std::string&) override { return false; }
  std::string GetVersion(const std::string&) override { return version; }
  Ref<Tovu::E3D::GoogleGAD::IAssetPackDownload> StartDownload(const std::string&, const rt::CancelToken&) override {
    return New<Pack>(&reason);
  }
  std::string version = "1.0.0", reason;
};

TEST_F(ModulesTest, TheStoreHelpsWhereTheServerFails) {
  auto store = New<Store>();
  GoogleAssetDelivery::Store = store;
  Publish({"hall"}, "1.0.0");
  StartApp();
  // Nobody waits for the server's data.
  EXPECT_TRUE(Finish(Add("hall")));
  EXPECT_EQ(store->reason, "noServerData");
  EXPECT_TRUE(files.GetRequests().empty());

  ASSERT_TRUE(loop.Run(SubAppDataService::Current->RequestAsync(), 20000));
  files.Misbehave("*", {.status = 500});
  EXPECT_TRUE(Finish(Add("hall")));
  EXPECT_EQ(store->reason, "HttpError");
  EXPECT_NE(GetRecords().back().find("GADWrapper"), std::string::npos);

  store->reason.clear();
  store->version = "0.9";
  EXPECT_FALSE(Finish(Add("hall")));
  EXPECT_EQ(store->reason, "");
}

TEST_F(ModulesTest, ThePoolSharesDownloadsAndUnpacksForEachFolder) {
  Start();
  files.Answer("/a.zip", {.body = "content"});
  std::string url = files.GetUrl("/a.zip"), file = Folder() / "cache/a.zip";
  auto pool = DownloadModulePool::GetIns();
  auto options = New<ZQV::DL::ComplexDownloadOptions>(true);
  auto info = pool->BeginDownload(url, file, "x", options);
  EXPECT_TRUE(pool->BeginDownload(url, Folder() / "cache/other.zip", "y", options) == info);
  ASSERT_TRUE(loop.RunUntil([&] { return info->Detail->IsDone(); }));

  Ref<rt::Object> first = New<Store>(), second = New<Store>();
  auto source = New<rt::CancelSource>();
  EXPECT_TRUE(info->BeginHandle("x", first, source->GetToken()));
  EXPECT_FALSE(info->BeginHandle("x", second, {}));
  auto wait = info->WaitForChance("x", {});
  EXPECT_FALSE(wait.IsCompleted());
  source->Cancel();
  loop.Run(wait);
  EXPECT_TRUE(info->BeginHandle("x", second, {}));
  info->EndHandle("x", first);
  EXPECT_FALSE(info->IsHandledProperly("x"));
  info->EndHandle("x", second);
  EXPECT_TRUE(info->IsHandledProperly("x") && !info->IsHandledProperly("y"));
  EXPECT_TRUE(rt::File::Exists(file));  // still wanted for the other folder
  EXPECT_TRUE(info->BeginHandle("y", first, {}));
  info->GiveUpHandle("y", first);
  EXPECT_TRUE(info->BeginHandle("y", second, {}));

  pool->EndDownload(info);
  EXPECT_TRUE(rt::File::Exists(file));
  pool->EndDownload(url);
  EXPECT_FALSE(rt::File::Exists(file));
  pool->EndDownload(url);
}

}  // namespace downloads_test
