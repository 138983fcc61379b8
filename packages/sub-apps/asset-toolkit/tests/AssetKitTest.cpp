#include "sub-apps/asset-toolkit/AssetKit.h"

#include "sub-apps/asset-toolkit/tests/Hall.h"

namespace asset_toolkit_test {

using Lines = std::vector<std::string>;

class AssetKitTest : public HallTest {
 protected:
  void SetUp() override {
    HallTest::SetUp();
    LoadMainCatalog();
    kit = New<AssetKit>("ui", "hall");
    logger = ZQV::Log::GetLogger("AssetKitetKit");
    logger->SetLogLevel(ZQV::LogLevel::Info);
  }
  void TearDown() override {
    kit->ClearUp();
    HallTest::TearDown();
  }
  Ref<AssetKit> kit;
  Ref<ZQV::ILogger> logger;
};

TEST_F(AssetKitTest, FollowersEndWithTheirSceneAndOthersStay) {
  LoadScene("day.scene");
  auto song = loop.Run(kit->LoadAssetAsync<TextAsset>("song.txt"));
  auto kept = kit->LoadAsset<TextAsset>("song-two.txt", LoadType::Manual);
  EXPECT_EQ(song->GetResult<TextAsset>()->GetText(), "song.txt");
  EXPECT_EQ(song->GetFullName(), "hall-song.txt-rt.TextAsset");
  EXPECT_EQ(kit->LoadAsset<TextAsset>("song.txt"), song);

  LoadScene("night.scene");
  EXPECT_TRUE(song->IsReleased());
  EXPECT_FALSE(song->IsLoaded());
  EXPECT_FALSE(song->GetResult());
  EXPECT_TRUE(log.Contains("调用无效的资源: hall-song.txt-rt.TextAsset"));
  EXPECT_TRUE(kept->IsLoaded());
  EXPECT_EQ(kept->GetResult<TextAsset>()->GetText(), "song-two.txt");

  auto again = kit->LoadAsset<TextAsset>("song.txt");
  EXPECT_FALSE(again == song);
  song->Dispose();
  EXPECT_TRUE(again->IsLoaded()) << "the old record is no longer the kit's";
  auto bundle = Peek("hall.bundle");
  again->Dispose();
  EXPECT_TRUE(bundle);
  kit->UnloadManualAssets("town");
  EXPECT_TRUE(kept->IsLoaded());
  kit->UnloadManualAssets("hall");
  EXPECT_FALSE(bundle);
}

TEST_F(AssetKitTest, WhoAsksToKeepAnAssetKeepsIt) {
  auto song = kit->LoadAsset<TextAsset>("song.txt");
  log.Clear();
  kit->LoadAsset<TextAsset>("song.txt", LoadType::Manual);
  EXPECT_EQ(song->GetLoadType(), LoadType::Manual);
  kit->LoadAsset<TextAsset>("song.txt", LoadType::Follow);
  EXPECT_EQ(song->GetLoadType(), LoadType::Manual);
  kit->UnloadFollowSceneAssets();
  EXPECT_TRUE(song->IsLoaded());

  auto other = kit->LoadAsset<TextAsset>("song-two.txt");
  kit->UnloadAsset<TextAsset>("song.txt", "hall");
  EXPECT_FALSE(song->IsLoaded());
  EXPECT_TRUE(other->IsLoaded());
  kit->UnloadAsset("song-two.txt", "hall");
  EXPECT_FALSE(other->IsLoaded());
}

TEST_F(AssetKitTest, OverlappingLoadsOfOneAssetLeaveNothingOpen) {
  for (bool unloadMeanwhile : {false, true}) {
    auto first = kit->LoadAssetAsync<TextAsset>("song.txt", {}, LoadType::Manual);
    auto second = kit->LoadAssetAsync<TextAsset>("song.txt");
    auto now = kit->LoadAsset<TextAsset>("song.txt");
    Ref<rt::AssetBundle> bundle = Peek("hall.bundle");
    if (unloadMeanwhile) kit->UnloadAll();
    auto a = loop.Run(first), b = loop.Run(second);
    if (unloadMeanwhile) {
      EXPECT_FALSE(a->IsLoaded() || b->IsLoaded() || now->IsLoaded());
      EXPECT_TRUE(a->GetException());
      EXPECT_TRUE(log.Contains("[LoadAssetAsync] 异步记录中未找到，直接释放： hall-song.txt-rt.TextAsset"));
    } else {
      EXPECT_EQ(a, b);
      EXPECT_EQ(a, now);
      EXPECT_EQ(a->GetLoadType(), LoadType::Manual) << "the first wanted to keep it";
      EXPECT_TRUE(a->GetResult());
      EXPECT_TRUE(bundle);
      a->Release();
    }
    EXPECT_FALSE(bundle);
  }
}

TEST_F(AssetKitTest, TheEndOfAGameCallsOffItsLoadsWithoutAnError) {
  const auto song = kit->LoadAssetAsync<TextAsset>("song.txt");
  const auto scene = kit->LoadSceneAsync("day.scene", false, true);
  rt::Assets::TearDown();
  EXPECT_FALSE(loop.Run(song)->IsLoaded());
  EXPECT_THROW(loop.Run(scene), rt::OperationCanceledException);
  EXPECT_FALSE(log.Contains("加载"));
  loop.StepWithWorkers();
}

TEST_F(AssetKitTest, ACancelledLoadIsReleased) {
  auto source = New<rt::CancelSource>();
  auto load = kit->LoadAssetAsync<TextAsset>("song.txt", source->GetToken());
  Ref<rt::AssetBundle> bundle = Peek("hall.bundle");
  EXPECT_TRUE(bundle);
  source->Cancel();
  EXPECT_THROW(loop.Run(load), rt::OperationCanceledException);
  EXPECT_FALSE(bundle);
  EXPECT_FALSE(kit->LoadAsset<TextAsset>("none.txt")->IsLoaded());
}

TEST_F(AssetKitTest, FailuresAreRecordsAndReported) {
  auto missing = kit->LoadAsset<TextAsset>("none.txt");
  EXPECT_EQ(missing->GetFullName(), "none.txt");
  EXPECT_FALSE(missing->IsDone());
  EXPECT_TRUE(missing->IsReleased());
  EXPECT_EQ(rt::MessageOf(missing->GetException()), "无效的Key: hall-none.txt-rt.TextAsset");
  missing->Dispose();
  EXPECT_EQ(TakeReports(), Lines{"asset none.txt: [LoadAsset] 无效的Key"});
  EXPECT_TRUE(log.Contains("[LoadAsset] 无效的Key, appId: hall, address：none.txt"));

  auto later = loop.Run(kit->LoadAssetAsync<TextAsset>("none.txt"));
  EXPECT_EQ(later->GetFullName(), "hall-none.txt-rt.TextAsset");
  EXPECT_EQ(rt::MessageOf(later->GetException()), "invalid address: hall-none.txt-rt.TextAsset");
  EXPECT_FALSE(kit->LoadAsset<rt::Scene>("song.txt")->GetException());
  EXPECT_EQ(TakeReports(), (Lines{"asset none.txt: [LoadAssetAsync] invalid address",
                                  "asset song.txt: [LoadAsset] 不支持加载类型: rt.Scene"}));

  for (auto empty : {kit->LoadAsset<TextAsset>(" "), loop.Run(kit->LoadAssetAsync<TextAsset>(""))})
    EXPECT_TRUE(rt::IsError<rt::ArgumentNullException>(empty->GetException()));
  EXPECT_EQ(TakeReports(), Lines{});
}

TEST_F(AssetKitTest, AMissingFileIsAnErrorOfTheLoad) {
  rt::CatalogContent content = Describe("lost", "lost.bundle", {"lost.txt"});
  ASSERT_TRUE(loop.Run(CatalogKit::LoadSubCatalogAsync(Write("lost.json", rt::ToJson(content)), "hall", "lost")));
  auto lost = loop.Run(kit->LoadAssetAsync<TextAsset>("lost.txt"));
  EXPECT_TRUE(lost->GetException());
  kit->LoadAsset<TextAsset>("lost.txt");
  Lines reports = TakeReports();
  ASSERT_EQ(reports.size(), 2u);
  EXPECT_TRUE(reports[0].starts_with("asset lost.txt: [LoadAssetAsync] 加载lost.txt失败 (")) << reports[0];
  EXPECT_TRUE(reports[1].starts_with("asset lost.txt: [LoadAsset] 加载lost.txt失败 (")) << reports[1];
  EXPECT_FALSE(kit->PreloadBundles(CatalogKit::GetAssetBundleLocations("hall", "lost")));
  EXPECT_EQ(TakeReports().size(), 1u);
}

TEST_F(AssetKitTest, ADollarStandsForTheLanguage) {
  EXPECT_TRUE(kit->HasAsset<TextAsset>("$hello.txt", "hall"));
  EXPECT_FALSE(kit->HasAsset<rt::Scene>("$hello.txt", "hall"));
  EXPECT_EQ(kit->LoadAsset<TextAsset>("$hello.txt")->GetResult<TextAsset>()->GetText(), "fr_hello.txt");
  EXPECT_FALSE(loop.Run(kit->LoadAssetAsync<TextAsset>("$song.txt"))->IsLoaded());
  EXPECT_EQ(TakeReports(), Lines{"asset fr_song.txt: [LoadAssetAsync] invalid address"});
}

TEST_F(AssetKitTest, ScenesWaitForTheirActivation) {
  LoadScene("day.scene");
  auto scene = loop.Run(kit->LoadSceneAsync("night.scene", false));
  ASSERT_TRUE(scene->IsLoaded());
  EXPECT_EQ(scene->GetAssetName(), scene->GetScene()->GetPath());
  EXPECT_EQ(rt::SceneManager::GetActiveScene()->GetName(), "day");
  loop.Run(scene->ActivateAsync());
  EXPECT_EQ(rt::SceneManager::GetActiveScene(), scene->GetScene());

  auto second = kit->LoadScene("day.scene", true, true);
  EXPECT_EQ(rt::SceneManager::GetScenes().size(), 2u);
  kit->UnloadAll();
  EXPECT_TRUE(second->IsLoaded());
  second->Dispose();
  second->Dispose();
  loop.Step();
  loop.Step();
  EXPECT_EQ(rt::SceneManager::GetScenes().size(), 1u);
  EXPECT_THROW(second->GetScene(), rt::InvalidOperationException);

  auto missing = loop.Run(kit->LoadSceneAsync("noon.scene"));
  missing->Activate();
  loop.Run(missing->ActivateAsync());
  EXPECT_THROW(missing->GetResult(), rt::InvalidOperationException);
  EXPECT_EQ(rt::MessageOf(missing->GetException()), "无效的Key: noon.scene");
  EXPECT_TRUE(log.Contains("加载错误，创建空的SceneAsset. appId: hall, address: noon.scene"));
}

TEST_F(AssetKitTest, PreloadedBundlesStayOpen) {
  EXPECT_FALSE(kit->PreloadBundles({}));
  EXPECT_TRUE(loop.Run(kit->PreloadBundlesAsync(CatalogKit::GetAssetBundleLocations("hall"))));
  Ref<rt::AssetBundle> bundle = Peek("hall.bundle");
  kit->LoadAsset<TextAsset>("song.txt");
  kit->UnloadAll();
  EXPECT_TRUE(bundle);
}

TEST_F(AssetKitTest, AClearedKitLoadsNothing) {
  auto kept = kit->LoadAsset<TextAsset>("song.txt", LoadType::Manual);
  kit->ClearUp();
  EXPECT_FALSE(kept->IsLoaded());
  try {
    kit->LoadAsset<TextAsset>("song.txt");
    FAIL();
  } catch (const AssetKitDestoryedException& e) {
    EXPECT_EQ(e.GetMessage(), "The instance ui has been destroyed.");
  }
  EXPECT_THROW(loop.Run(kit->LoadAssetAsync<TextAsset>("song.txt")), rt::OperationCanceledException);
  EXPECT_THROW(kit->HasAsset<TextAsset>("song.txt", "hall"), AssetKitDestoryedException);
  EXPECT_THROW(loop.Run(kit->LoadSceneAsync("day.scene")), AssetKitDestoryedException);
  kit->UnloadAll();
}

}  // namespace asset_toolkit_test
