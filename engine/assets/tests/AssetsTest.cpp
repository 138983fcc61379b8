#include "engine/assets/Assets.h"

#include "engine/assets/CatalogContent.h"
#include "engine/assets/Resources.h"
#include "engine/assets/TextAsset.h"
#include "engine/assets/tests/Content.h"
#include "engine/core/Describe.h"
#include "engine/files/AppFolders.h"
#include "engine/files/ZipWriter.h"
#include "engine/text/Json.h"
#include "tests/support/BusyWorkers.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/Zip.h"

namespace asset_tests {

// As a launch scene does: it loads the next one when it wakes.
class Launcher : public Behaviour {
  RT_OBJECT(Launcher)
  void OnCreated() override { SceneManager::LoadScene("__Empty__"); }
};

RT_CLASS(Launcher, RT_BASES(rt::Behaviour));

// An app "hall" with two bundles, of which one needs the other.
class AssetsTest : public ContentTest {
 protected:
  AssetsTest() {
    Open("common", "hall", {{"lamp.png", MakePng(4, 2)}})->Unload(true);
    Open("hall", "hall",
         {{"card.asset", "asset_tests.Card Card\n  title: good\n  picture: @\"lamp.png\"\n"},
          {"lamp.template", "object Lamp\n  asset_tests.Lamp\n    sprite: @\"lamp.png\"\n"},
          {"night.scene", "object Moon\n  asset_tests.Lamp\n    sprite: @\"lamp.png\"\n"},
          {"day.scene", "object Sun\n"},
          {"launch.scene", "object Launcher\n  asset_tests.Launcher\n"}})
        ->Unload(true);
    content.format = CatalogContent::kFormat;
    content.appId = "hall";
    content.id = "main";
    content.bundles = {{"common.bundle", "/common.bundle"}, {"hall.bundle", "/hall.bundle", 0, {"common.bundle"}}};
    content.assets = {{"lamp.png", {"rt.Texture2D", "rt.Sprite"}, "common.bundle"},
                      {"card.asset", {"asset_tests.Card"}, "hall.bundle"},
                      {"lamp.template", {"rt.SceneObject"}, "hall.bundle"},
                      {"night.scene", {"rt.Scene"}, "hall.bundle"},
                      {"day.scene", {"rt.Scene"}, "hall.bundle"},
                      {"launch.scene", {"rt.Scene"}, "hall.bundle"}};
    content.files = {{"film.mp4", "/video/film.mp4"}};
  }
  ~AssetsTest() override {
    Assets::TearDown();
    Assets::SetBundleLoader(nullptr);
    Assets::SetIdTransform(nullptr);
    Resources::Clear();
  }
  void LoadCatalog() {
    auto handle = Assets::LoadCatalogAsync(app.Write("catalog.json", ToJson(content, true)));
    loop.Run(handle->GetTask());
    ASSERT_EQ(handle->GetStatus(), AssetStatus::Succeeded);
    catalog = handle->GetResult<Catalog>();
    handle->Release();
  }
  template <class T>
  Ref<AssetHandle> Load(const std::string& address) {
    auto handle = Assets::LoadAsync<T>(Assets::Find<T>(address, "hall"));
    loop.Run(handle->GetTask());
    return handle;
  }
  // The bundle if it is open for somebody else.
  Ref<AssetBundle> Peek(const std::string& name) {
    auto handle = Assets::LoadBundleAsync(Assets::Find(name, "hall"));
    handle->WaitForCompletion();
    auto bundle = handle->GetResult<AssetBundle>();
    handle->Release();
    return bundle;
  }

  CatalogContent content;
  Ref<Catalog> catalog;
};

TEST_F(AssetsTest, CatalogsFindByAddress) {
  LoadCatalog();
  EXPECT_EQ(catalog->GetLocatorId(), "main");
  std::vector<std::string> keys;
  for (auto& [key, location] : catalog->GetLocations()) keys.push_back(key);
  EXPECT_EQ(keys, (std::vector<std::string>{"common.bundle", "hall.bundle", "lamp.png", "card.asset", "lamp.template",
                                            "night.scene", "day.scene", "launch.scene", "film.mp4"}));
  auto card = Assets::Find("card.asset", "hall");
  EXPECT_TRUE(card->Provides<DataAsset>());
  EXPECT_FALSE(card->Provides<Texture>());
  ASSERT_EQ(card->GetDependencies().size(), 2u);
  EXPECT_EQ(card->GetDependencies()[1]->GetInternalId(), "/hall.bundle");
  EXPECT_TRUE(Assets::Find<Sprite>("lamp.png", "hall"));
  EXPECT_FALSE(Assets::Find<Scene>("lamp.png", "hall"));
  EXPECT_EQ(Assets::Find("film.mp4", "hall")->GetInternalId(), "/video/film.mp4");

  EXPECT_FALSE(Assets::Find("card.asset", "town"));
  EXPECT_FALSE(Assets::Find("card.asset", ""));
  Assets::Start("hall");
  EXPECT_TRUE(Assets::Find("card.asset", ""));
  Assets::RemoveCatalog(catalog);
  EXPECT_FALSE(Assets::Find("card.asset", "hall"));
}

TEST_F(AssetsTest, UnsoundCatalogsAreNamed) {
  auto change = [&](auto edit) {
    CatalogContent changed = content;
    edit(changed);
    return ToJson(changed);
  };
  for (const std::string& text :
       {std::string("{"), std::string("[]"), std::string(), change([](auto& c) { c.format = 99; }),
        change([](auto& c) { c.appId = ""; }), change([](auto& c) { c.assets[0].bundle = "none.bundle"; }),
        change([](auto& c) { c.bundles[1].dependencies = {"none.bundle"}; }),
        change([](auto& c) { c.bundles[1].name = "hall"; }), change([](auto& c) { c.assets[1].name = "lamp.png"; })}) {
    LogCapture log;
    auto handle = Assets::LoadCatalogAsync(app.Write("broken.json", text));
    loop.Run(handle->GetTask());
    EXPECT_EQ(handle->GetStatus(), AssetStatus::Failed) << text;
    EXPECT_TRUE(log.Contains("broken.json")) << text;
  }
  EXPECT_TRUE(Assets::GetCatalogs().empty());
}

TEST_F(AssetsTest, CatalogsComeFromAnywhereAndTheirBundlesWithThem) {
  // As the folders of languages are named.
  content.bundles[0].path = "/res#lang_en/common%20.bundle";
  std::pair<std::string, std::string> files[] = {
      {"catalog.json", ToJson(content)},
      {"hall.bundle", TextOf(File::ReadAllBytes(app / "hall.bundle"))},
      {"res#lang_en/common%20.bundle", TextOf(File::ReadAllBytes(app / "common.bundle"))}};
  ZipWriter zip(New<FileStream>(app / "hall.apk", FileMode::Create, FileAccess::Write));
  for (auto& [name, bytes] : files) {
    app.Write("served/hall/" + name, bytes);
    zip.Add("assets/plain/" + name, ByteView(bytes), false);
    zip.Add("assets/packed/" + name, ByteView(bytes), true);
  }
  zip.Finish();
  test::HttpServer server(app / "served");

  std::string file = app / "served/hall/catalog.json", package = "jar:file://" + (app / "hall.apk") + "!/assets/";
  for (const std::string& address :
       {file, "file://" + file, package + "plain/catalog.json", package + "packed/catalog.json",
        server.GetUrl("/hall/catalog.json"), server.GetUrl("/hall/catalog.json") + "?from=a/b"}) {
    for (bool atOnce : {false, true}) {
      SCOPED_TRACE(address + (atOnce ? " at once" : ""));
      auto finish = [&](const Ref<AssetHandle>& handle) {
        atOnce ? handle->WaitForCompletion() : loop.Run(handle->GetTask());
        return handle;
      };
      ASSERT_EQ(finish(Assets::LoadCatalogAsync(address))->GetStatus(), AssetStatus::Succeeded);
      auto card = finish(Assets::LoadAsync<Card>(Assets::Find("card.asset", "hall")))->GetResult<Card>();
      ASSERT_TRUE(card);
      EXPECT_TRUE(card->picture);
      Assets::TearDown();
    }
  }
}

TEST_F(AssetsTest, CatalogsThatDoNotArrive) {
  app.Write("served/catalog.json", ToJson(content));
  test::HttpServer server(app / "served");
  std::string url = server.GetUrl("/catalog.json");
  for (auto& [fault, reason] :
       {std::pair{LocalFault{.status = 503}, "503"}, {LocalFault{.resetAfter = 20}, "receiving"}}) {
    server.Misbehave("*", fault, 1);
    LogCapture log;
    auto handle = Assets::LoadCatalogAsync(url);
    loop.Run(handle->GetTask());
    EXPECT_EQ(handle->GetStatus(), AssetStatus::Failed);
    EXPECT_TRUE(log.Contains(url));
    EXPECT_TRUE(log.Contains(reason));
  }
  // Who gives up ends the download, and hears of no failure.
  server.Misbehave("*", {.stallAfter = 20});
  LogCapture log;
  auto stalled = Assets::LoadCatalogAsync(url);
  stalled->Release();
  loop.Run(stalled->GetTask());
  EXPECT_TRUE(IsError<OperationCanceledException>(stalled->GetError()));
  EXPECT_TRUE(log.Lines().empty());
  EXPECT_TRUE(Assets::GetCatalogs().empty());
}

TEST_F(AssetsTest, AssetsBringTheirBundles) {
  LoadCatalog();
  auto handle = Load<Card>("card.asset");
  ASSERT_EQ(handle->GetStatus(), AssetStatus::Succeeded);
  auto card = handle->GetResult<Card>();
  EXPECT_EQ(card->picture->GetWidth(), 4);
  EXPECT_FALSE(handle->GetResult<Texture2D>());
  auto second = Load<Card>("card.asset");
  EXPECT_EQ(second->GetResult<Card>(), card);
  auto bundle = Peek("hall.bundle");
  auto lamp = Load<SceneObject>("lamp.template");
  auto lampObject = lamp->GetResult<SceneObject>();

  handle->Release();
  handle->Release();
  EXPECT_FALSE(handle->IsValid());
  EXPECT_FALSE(handle->GetResult<Card>());
  lamp->Release();
  EXPECT_TRUE(bundle) << "the second handle uses it";
  second->Release();
  EXPECT_FALSE(bundle);
  EXPECT_TRUE(card->picture) << "somebody holds it";
  EXPECT_FALSE(lampObject) << "templates end with their bundle";
}

TEST_F(AssetsTest, WhoCannotWaitGetsItAtOnce) {
  LoadCatalog();
  auto handle = Assets::LoadAsync<Card>(Assets::Find("card.asset", "hall"));
  int heard = 0;
  handle->AddCompleted([&](const Ref<AsyncOperation>&) { ++heard; });
  EXPECT_EQ(handle->GetStatus(), AssetStatus::Loading);
  handle->WaitForCompletion();
  EXPECT_EQ(handle->GetResult<Card>()->title, "good");
  loop.Pass(0.1);
  EXPECT_EQ(heard, 1);
}

TEST_F(AssetsTest, HandlesHoldUntilReleased) {
  LoadCatalog();
  Load<Card>("card.asset");  // nobody keeps the handle
  auto bundle = Peek("hall.bundle");
  loop.Pass(0.1);
  EXPECT_TRUE(bundle);
  auto late = Assets::LoadAsync<SceneObject>(Assets::Find("lamp.template", "hall"));
  auto catalogLate = Assets::LoadCatalogAsync(app / "catalog.json");
  Assets::TearDown();
  loop.Run(late->GetTask());
  loop.Run(catalogLate->GetTask());
  EXPECT_FALSE(bundle);
  EXPECT_FALSE(late->GetResult());
  EXPECT_TRUE(IsError<OperationCanceledException>(late->GetError()));
  EXPECT_TRUE(Assets::GetCatalogs().empty());
}

TEST_F(AssetsTest, FailuresAreInTheHandleAndMayPass) {
  LoadCatalog();
  File::Move(app / "common.bundle", app / "away");
  LogCapture log;
  auto handle = Load<Card>("card.asset");
  EXPECT_EQ(handle->GetStatus(), AssetStatus::Failed);
  EXPECT_TRUE(handle->IsValid());
  EXPECT_TRUE(handle->GetError());
  EXPECT_TRUE(log.Contains("common.bundle"));
  File::Move(app / "away", app / "common.bundle");
  EXPECT_EQ(Load<Card>("card.asset")->GetStatus(), AssetStatus::Succeeded);
  EXPECT_EQ(Assets::LoadAsync<TextAsset>(Assets::Find("film.mp4", "hall"))->GetStatus(), AssetStatus::Failed);
}

class Loader : public Object, public BundleLoader {
  RT_LOCAL_OBJECT(Loader, BundleLoader)
  Ref<AssetBundle> LoadBundle(const std::string& appId, const std::string& path, uint32_t crc) override {
    return LoadBundleAsync(appId, path, crc)->GetAssetBundle();
  }
  Ref<BundleRequest> LoadBundleAsync(const std::string& appId, const std::string& path, uint32_t crc) override {
    if (path.empty()) throw BundleLoadException(BundleFailure::NotSupported, "no path");
    asked.push_back(appId + " " + path + " " + std::to_string(crc));
    return AssetBundle::LoadAsync(path);
  }
  std::vector<std::string> asked;
};

TEST_F(AssetsTest, TheAppFindsAndOpensItsBundles) {
  content.bundles[1].crc = 7;
  for (auto& bundle : content.bundles) bundle.path = "#hall#" + bundle.path;
  LoadCatalog();
  std::string folder = app.GetPath();
  Assets::SetIdTransform([folder](const Ref<AssetLocation>& location) {
    return folder + location->GetInternalId().substr(std::strlen("#hall#"));
  });
  auto loader = New<Loader>();
  Assets::SetBundleLoader(loader);
  EXPECT_EQ(Load<Card>("card.asset")->GetStatus(), AssetStatus::Succeeded);
  EXPECT_EQ(loader->asked,
            (std::vector<std::string>{"hall " + folder + "/common.bundle 0", "hall " + folder + "/hall.bundle 7"}));

  Assets::TearDown();
  LoadCatalog();
  Assets::SetIdTransform([](const Ref<AssetLocation>&) { return std::string(); });
  auto handle = Load<Card>("card.asset");
  EXPECT_TRUE(IsError<BundleLoadException>(handle->GetError()));
}

TEST_F(AssetsTest, WhoGivesUpWaitsNoLonger) {
  LoadCatalog();
  auto loader = New<Loader>();
  Assets::SetBundleLoader(loader);
  Assets::SetIdTransform(
      [folder = app.GetPath()](const Ref<AssetLocation>& location) { return folder + location->GetInternalId(); });
  Ref<AssetHandle> wanted;
  for (bool isBundleOpen : {false, true}) {
    if (isBundleOpen) loop.Run(wanted->GetTask());
    const test::BusyWorkers busy;
    auto load = [&](const char* address) {
      return Assets::LoadAsync(Assets::Find(address, "hall"), Object::StaticType());
    };
    auto unwanted = load("card.asset");
    loop.Step();
    unwanted->Release();
    loop.Step();
    EXPECT_TRUE(IsError<OperationCanceledException>(unwanted->GetError())) << isBundleOpen;
    if (!isBundleOpen) wanted = load("lamp.template");
  }
  EXPECT_EQ(wanted->GetStatus(), AssetStatus::Succeeded);
  EXPECT_EQ(loader->asked.size(), 2u) << "each bundle is opened once";
}

TEST_F(AssetsTest, BundlesLoadWithOthersAsDependencies) {
  LoadCatalog();
  auto common = Assets::Find("common.bundle", "hall"), hall = Assets::Find("hall.bundle", "hall");
  auto both = New<AssetLocation>("hall", hall->GetInternalId(), hall->GetInternalId(), hall->GetProviderId(),
                                 hall->GetResourceTypes(), std::vector{common});
  auto handle = Assets::LoadBundleAsync(both);
  handle->WaitForCompletion();
  EXPECT_TRUE(handle->GetResult<AssetBundle>()->Contains("card.asset"));
  auto other = Peek("common.bundle");
  EXPECT_TRUE(other);
  handle->Release();
  EXPECT_FALSE(other);
}

TEST_F(AssetsTest, ScenesWaitForTheirActivation) {
  SceneManager::GetActiveScene();
  LoadCatalog();
  auto night = Assets::LoadSceneAsync(Assets::Find<Scene>("night.scene", "hall"), LoadSceneMode::Additive, false);
  loop.Run(night->GetTask());
  ASSERT_TRUE(night->GetScene());
  EXPECT_EQ(night->GetScene()->GetPath(), "night.scene");
  EXPECT_FALSE(SceneObject::Find("Moon"));
  loop.Run(night->Activate()->GetTask());
  EXPECT_TRUE(SceneObject::Find("Moon")->GetComponent<Lamp>()->sprite);

  auto bundle = Peek("hall.bundle");
  loop.Run(night->Unload()->GetTask());
  EXPECT_FALSE(SceneObject::Find("Moon"));
  EXPECT_FALSE(night->IsValid());
  EXPECT_FALSE(bundle);
  EXPECT_FALSE(night->Activate());
}

TEST_F(AssetsTest, ScenesLoadAtOnce) {
  LoadCatalog();
  auto day = Assets::LoadSceneAsync("day.scene", "hall", LoadSceneMode::Single);
  day->WaitForCompletion();
  EXPECT_TRUE(SceneObject::Find("Sun"));
  auto night = Assets::LoadSceneAsync("night.scene", "hall", LoadSceneMode::Single, false);
  night->WaitForCompletion();
  EXPECT_TRUE(SceneObject::Find("Sun")) << "the new one is not active yet";
  night->Activate();
  loop.Step();
  EXPECT_TRUE(SceneObject::Find("Moon"));
  EXPECT_FALSE(day->IsValid()) << "its scene is gone";

  // One that nobody activates keeps no other from loading.
  auto unwanted = Assets::LoadSceneAsync("day.scene", "hall", LoadSceneMode::Single, false);
  loop.Run(unwanted->GetTask());
  unwanted->Release();
  auto wanted = Assets::LoadSceneAsync("day.scene", "hall", LoadSceneMode::Single);
  loop.Run(wanted->GetTask());
  EXPECT_TRUE(SceneObject::Find("Sun"));
  EXPECT_EQ(Assets::LoadSceneAsync("none.scene", "hall", LoadSceneMode::Single)->GetStatus(), AssetStatus::Failed);

  // By its name, also when its bundle is not open.
  wanted->Unload();
  Assets::Start("hall");
  for (const char* name : {"night", "day", "night"}) {
    SceneManager::LoadScene("__Empty__");
    EXPECT_EQ(SceneManager::LoadScene(name)->GetName(), name);
  }
  EXPECT_TRUE(SceneObject::Find("Moon"));
}

TEST_F(AssetsTest, AHandleWhoseSceneIsReplacedAsItWakesReleasesItself) {
  LoadCatalog();
  auto launch = Assets::LoadSceneAsync("launch.scene", "hall", LoadSceneMode::Single);
  loop.Run(launch->GetTask());
  EXPECT_FALSE(launch->GetScene());
  EXPECT_FALSE(launch->IsValid());
  EXPECT_FALSE(Peek("hall.bundle"));
}

TEST_F(AssetsTest, ResourcesAreFoundWithoutTheirEnding) {
  app.Write("app/base.apk/assets/resources/Perf/Whitelist.json", "{}");
  app.Write("app/base.apk/assets/resources/Perf/Whitelist.png", MakePng(1, 1));
  app.Write("app/base.apk/assets/resources/Printer.template",
            "object Printer\n  asset_tests.Lamp\n    sprite: @\"Perf/Whitelist.png\"\n");
  Resources::Clear();
  EXPECT_EQ(Resources::Load<TextAsset>("Perf/Whitelist")->GetText(), "{}");
  EXPECT_TRUE(Resources::Load<Sprite>("Perf/Whitelist"));
  EXPECT_TRUE(Resources::Load<SceneObject>("Printer")->GetComponent<Lamp>()->sprite);
  EXPECT_FALSE(Resources::Load<TextAsset>("Perf"));
  Resources::AddFolder(app.Write("more/Perf/Whitelist.txt", "new").substr(0, (app / "more").size()));
  EXPECT_EQ(Resources::Load<TextAsset>("Perf/Whitelist")->GetText(), "new");
  // The content of apps may use them.
  auto bundle = Open("cards", "hall", {{"card.asset", "asset_tests.Card Card\n  picture: @\"Perf/Whitelist\"\n"}});
  EXPECT_TRUE(bundle->LoadAsset<Card>("card.asset")->picture);
}

TEST_F(AssetsTest, ResourcesOfADamagedPackageAreMissing) {
  const std::string sound = test::Zip(
      {{"assets/resources/card.asset", "asset_tests.Card Spoilt\n"}, {"assets/resources/rules.txt", "Be kind."}},
      false);
  std::string spoilt = sound;
  spoilt[spoilt.find("Spoilt")] = 's';
  auto install = [&](const std::string& name, const std::string& bytes) {
    AppFolders::Set(app.Write(name, bytes), app / "data", app / "cache");
    Resources::Clear();
  };

  LogCapture log;
  install("cut.apk", sound.substr(0, sound.size() / 2));
  EXPECT_FALSE(Resources::Load<TextAsset>("rules"));
  EXPECT_TRUE(log.Contains("cut.apk"));
  install("spoilt.apk", spoilt);
  EXPECT_FALSE(Resources::Load<Card>("card"));
  EXPECT_TRUE(log.Contains("card.asset"));
  EXPECT_TRUE(Resources::Load<TextAsset>("rules")) << "one damaged file costs only itself";
}

}  // namespace asset_tests
