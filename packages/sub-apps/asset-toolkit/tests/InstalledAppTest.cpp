/*
 * Tests the asset toolkit against a "hall" that is entered in the registry of sub-apps, so that
 * its ids lead to files in a folder. The fixture writes a small install and the tests then look up
 * paths, fall back to a second language and load bundles through a manifest. Several tests start a
 * task, change the shared static state and only then drive the task with loop.Run, which is how an
 * unload gets to overtake a load.
 */
#include "engine/assets/AssetBundleManifest.h"
#include "engine/assets/BundleFile.h"
#include "engine/scene/content/SceneWriter.h"
#include "foundation/core3d/AppCfg3D.h"
#include "sub-apps/asset-toolkit/AssetBundleManager.h"
#include "sub-apps/asset-toolkit/AssetKit.h"
#include "sub-apps/asset-toolkit/CatalogKitIdTransformer.h"
#include "sub-apps/asset-toolkit/tests/Hall.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace asset_toolkit_test {

using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using Lines = std::vector<std::string>;

// The hall as the registry of sub-apps knows it.
class InstalledAppTest : public HallTest {
 protected:
  // The folder is registered and its files are written before CheckInit runs, so the check meets a
  // hall that already has its version file.
  void SetUp() override {
    HallTest::SetUp();
    AppCfg3D::InitWithAppId("world.main");
    SubAppMan::RelationSubPaths["hall"] = folders / "data/hall";
    for (const char* name : {"hotfix.dll.bytes", "app.settings.json", "app.struct.json"}) Write(name, "{}");
    Write("app.version.json", R"({"version":"1.0.0","revision":"1"})");
    ::Kestrum::Nimbo::SubAppSys::SubAppManUtil::CheckInit();
  }
  void TearDown() override {
    // Default is static and would otherwise carry over into tests that run later in the same
    // process.
    AppCfg3D::Default = nullptr;
    HallTest::TearDown();
  }
  // Packs one asset into a bundle and writes it into the hall's folder. Installing the same name
  // again replaces the file, which the last part of the bundle test relies on.
  void InstallBundle(const std::string& name, const std::string& asset, const std::string& type,
                     const std::string& text) {
    rt::Bytes bytes = rt::PackBundle("hall", {{asset, type, {text.begin(), text.end()}}});
    Write(name, {bytes.begin(), bytes.end()});
  }
};

TEST_F(InstalledAppTest, IdsOfCatalogsLeadToFiles) {
  using Transformer = CatalogKitIdTransformer;
  // Indonesian has an old code, "in", and a newer one, "id". The folder on disk uses the old one
  // while the ids below ask for the new one, so the transformer has to rewrite "lang_id" to
  // "lang_in".
  std::string film = Write("film.mp4", "film"), indonesian = Write("res#lang_in/a.bundle", "a");
  EXPECT_EQ(Transformer::Transform("hall", "/film.mp4"), film);
  EXPECT_EQ(Transformer::Transform("hall", "/res#lang_id/a.bundle"), indonesian);
  // Without the leading slash an id comes back as it is, although the file exists.
  EXPECT_EQ(Transformer::Transform("hall", "film.mp4"), "film.mp4");
  // When no file is found, the result is the rewritten id and not a path, and the log names it.
  EXPECT_EQ(Transformer::Transform("hall", "/res#lang_id/b.bundle"), "/res#lang_in/b.bundle");
  EXPECT_TRUE(log.Contains("无法找到资源id: /res#lang_in/b.bundle实际对应的资源文件"));
  // An unknown sub-app leaves the id untouched, while an empty name is the caller's mistake and
  // throws.
  EXPECT_EQ(Transformer::Transform("town", "/film.mp4"), "/film.mp4");
  EXPECT_TRUE(log.Contains("子包town不存在，使用原始路径: /film.mp4"));
  EXPECT_THROW(Transformer::Transform("", "/film.mp4"), rt::ArgumentException);

  LoadMainCatalog();
  auto kit = New<AssetKit>("ui", "hall"), lost = New<AssetKit>("ui", "village");
  EXPECT_EQ(kit->GetStaticAssetPath("film.mp4"), film);
  EXPECT_EQ(loop.Run(kit->GetStaticAssetPathAsync("film.mp4")), film);
  // A key that fails leaves two reports, one for the key and one for the path. An unknown sub-app
  // leaves a single one, and all of them return an empty path.
  EXPECT_EQ(kit->GetStaticAssetPath("play.mp4"), "");
  EXPECT_EQ(lost->GetStaticAssetPath("film.mp4"), "");
  EXPECT_EQ(TakeReports(), (Lines{"asset play.mp4: [GetStaticAssetPath] 无效的Key",
                                  "asset play.mp4: [GetStaticAssetPath] 无法找到正确的文件路径",
                                  "asset film.mp4: [GetStaticAssetPath] 子包village不存在"}));
  // A cancelled token wins even though this path can be found.
  EXPECT_THROW(loop.Run(kit->GetStaticAssetPathAsync("film.mp4", rt::CancelToken::Cancelled())),
               rt::OperationCanceledException);
}

TEST_F(InstalledAppTest, AnotherLanguageStandsInOnOneChannel) {
  config->channel = "A005";
  LoadMainCatalog();
  loop.Run(CatalogKit::LoadSubCatalogAsync(englishCatalog, "hall", "en"));
  SubAppMan::Data data = SubAppMan::GetData("hall", true);
  auto kit = New<AssetKit>("ui", "hall");
  // The "$" gives way to a language prefix, so "$hello.txt" becomes "fr_hello.txt". French has no
  // "moon.txt", so "$moon.txt" ends at "en_moon.txt".
  EXPECT_EQ(kit->LoadAsset<TextAsset>("$hello.txt")->GetResult<TextAsset>()->GetText(), "fr_hello.txt");
  EXPECT_FALSE(loop.Run(kit->LoadAssetAsync<TextAsset>("$none.txt"))->IsLoaded());
  EXPECT_EQ(loop.Run(kit->LoadAssetAsync<TextAsset>("$moon.txt"))->GetFullName(), "hall-en_moon.txt-rt.TextAsset");
  EXPECT_EQ(TakeReports(), Lines{}) << "it was only trying";
  EXPECT_EQ(data->GetBackLanguage(), "en");
  // Here the same missing key does leave reports, one for each language in the order they were
  // tried.
  EXPECT_FALSE(kit->LoadAsset<TextAsset>("$none.txt")->IsLoaded());
  EXPECT_EQ(TakeReports(),
            (Lines{"asset fr_none.txt: [LoadAsset] 无效的Key", "asset en_none.txt: [LoadAsset] 无效的Key"}));
  EXPECT_FALSE(kit->HasStaticAsset("$moon.txt", "hall"));
}

TEST_F(InstalledAppTest, BundlesWithoutACatalogBringWhatTheyNeed) {
  EXPECT_THROW(loop.Run(AssetBundleManager::LoadAssetAsync<TextAsset>("a.txt", "a.bundle")),
               rt::InvalidOperationException);
  SubAppMan::Data data = SubAppMan::GetData("hall", true);
  // There is no "AssetBundles" file yet. Init still completes and the failure shows in the log.
  loop.Run(AssetBundleManager::Init(data));
  EXPECT_TRUE(log.Contains("[3D] Failed to load AssetBundle0! The bundle file path is empty."));

  auto manifest = rt::DataAsset::Create<rt::AssetBundleManifest>();
  manifest->bundles.resize(1);
  manifest->bundles[0].name = "a.bundle";
  // Loading from "a.bundle" must bring in "b.bundle" first, which the log line checked below
  // confirms.
  manifest->bundles[0].dependencies = {"b.bundle"};
  InstallBundle("AssetBundles", "AssetBundleManifest", "rt.AssetBundleManifest",
                rt::SceneWriter(nullptr).WriteAsset(*manifest));
  InstallBundle("a.bundle", "a.txt", "rt.TextAsset", "first");
  InstallBundle("b.bundle", "b.txt", "rt.TextAsset", "second");
  loop.Run(AssetBundleManager::Init(data));
  auto first = AssetBundleManager::LoadAssetAsync<TextAsset>("a.txt", "a.bundle");
  // Starts while the first request for the same bundle is still pending. Both must end with one
  // shared bundle.
  auto overlapping = AssetBundleManager::LoadAssetBundleAsync("a.bundle");
  Ref<TextAsset> text = loop.Run(first);
  ASSERT_TRUE(text);
  EXPECT_EQ(text->GetText(), "first");
  EXPECT_TRUE(log.Contains("load Dependencies: b.bundle"));
  Ref<rt::AssetBundle> bundle = loop.Run(overlapping);
  EXPECT_EQ(bundle, loop.Run(AssetBundleManager::LoadAssetBundleAsync("a.bundle")));
  EXPECT_TRUE(bundle);
  // An unknown asset or bundle gives a null reference and no exception.
  EXPECT_FALSE(loop.Run(AssetBundleManager::LoadAssetAsync<TextAsset>("c.txt", "a.bundle")));
  EXPECT_FALSE(loop.Run(AssetBundleManager::LoadAssetBundleAsync("c.bundle")));

  // With false the bundle goes but the assets loaded from it stay. The next load therefore makes a
  // second object, and again differs from text.
  AssetBundleManager::Unload("a.bundle", false);
  EXPECT_FALSE(bundle);
  EXPECT_TRUE(text);
  Ref<TextAsset> again = loop.Run(AssetBundleManager::LoadAssetAsync<TextAsset>("a.txt", "a.bundle"));
  EXPECT_FALSE(again == text);
  // Cleanup destroys loaded assets too and takes the manager back to where it was before Init, so
  // the next load throws.
  AssetBundleManager::Cleanup();
  EXPECT_FALSE(again);
  EXPECT_THROW(loop.Run(AssetBundleManager::LoadAssetAsync<TextAsset>("a.txt", "a.bundle")),
               rt::InvalidOperationException);

  // A child may leave while the game loads. The next one has bundles of the same names.
  loop.Run(AssetBundleManager::Init(data));
  // This load belongs to the bundles before Cleanup. It must end with null, and neither "first"
  // nor "third" may reach its caller.
  auto late = AssetBundleManager::LoadAssetAsync<TextAsset>("a.txt", "a.bundle");
  AssetBundleManager::Cleanup();
  InstallBundle("a.bundle", "a.txt", "rt.TextAsset", "third");
  loop.Run(AssetBundleManager::Init(data));
  EXPECT_FALSE(loop.Run(late));
  EXPECT_EQ(loop.Run(AssetBundleManager::LoadAssetAsync<TextAsset>("a.txt", "a.bundle"))->GetText(), "third");
}

TEST_F(InstalledAppTest, ACatalogThatComesAfterTheUnloadIsDropped) {
  LoadMainCatalog();
  // The load has been started but is not driven to its end until the hall's catalogs are gone.
  auto late = CatalogKit::LoadSubCatalogAsync(englishCatalog, "hall", "en");
  CatalogKit::RemoveCatalog("hall");
  EXPECT_FALSE(loop.Run(late));
  LoadMainCatalog();
  // One entry is the main catalog. Two would mean that the late English one had slipped in.
  EXPECT_EQ(CatalogKit::GetCatalogDic().at("hall").size(), 1u);
}

}  // namespace asset_toolkit_test
