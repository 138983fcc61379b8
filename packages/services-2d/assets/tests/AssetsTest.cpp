#include <filesystem>
#include <map>

#include "engine/assets/Assets.h"
#include "engine/assets/CatalogContent.h"
#include "engine/core/DescribeCalls.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/files/ScriptFiles.h"
#include "engine/graphics/Image.h"
#include "engine/graphics/Sprite.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/scene/SceneManager.h"
#include "engine/text/Json.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/assets/CatalogKit.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "stand-ins/GameFiles.h"
#include "stand-ins/LocalServer.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace module_assets_test {
using namespace Kestrum::Modules::Addressable;
using Manager = AddressablesManager;
using Texts = std::vector<std::string>;
using rt::TextAsset;

const std::string kScript = "Assets/garden/a.lua.bytes", kShared = "Assets/Common/b.lua.bytes";

// The module "Common" lies in the package, and "garden" on the disk.
class ModuleAssetsTest : public testing::Test {
 protected:
  ModuleAssetsTest() {
    const rt::Bytes png = rt::EncodePng({2, 2, std::vector<rt::Color32>(4)});
    Pack("Common", "app/base.apk/assets/E2dApp/Common",
         {{"rules.txt", "common rules"}, {"hello.txt", "common"}, {kShared, "b"}});
    Pack("garden", "data/garden",
         {{"hello.txt", "hello"},
          {"seed.txt", "seed"},
          {"modules_x/old.txt", "old"},
          {"lamp.png", {png.begin(), png.end()}},
          {"Tip.template", "object Tip\n"},
          {"Day.scene", "object Sun\n"},
          {"Night.scene", "object Moon\n"},
          {kScript, "a"},
          {"res#lang_fr/hello.txt", "salut"},
          {"res#lang_fr/bye.txt", "adieu"},
          {"res#lang_de/hello.txt", "hallo"}});
    Kestrum::Zaziv::DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
    Kestrum::Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    Kestrum::App::SubAppManageUtil::CheckInit();
    CatalogKit::Initialize();
    AssertLoader::GetInstance();
    loop.Run(CatalogKit::LoadCatalogForLua(
        Kestrum::App::SubAppManageUtil::StreamingAssetDataPath + "/E2dApp/Common/catalog_ab.json", "Common", false));
    loop.Run(CatalogKit::LoadCatalogAsync(garden, "garden"));
  }
  ~ModuleAssetsTest() override {
    rt::SceneManager::Reset();
    rt::Assets::TearDown();
  }

  void Pack(const std::string& id, const std::string& to,
            const std::vector<std::pair<std::string, std::string>>& files) {
    // The tool runs once for each folder, since it is slow to start.
    static std::map<std::string, rt::GameFiles> packed;
    if (packed.contains(to)) return rt::WriteFiles(packed[to], app / to);
    for (auto& [name, text] : files) app.Write("content/" + to + "/" + name, text);
    const std::string folder = app / to;
    ASSERT_TRUE(PackModule(id, app / ("content/" + to), folder));
    for (auto& path : rt::Directory::GetFiles(folder, "*", rt::Directory::Search::AllBelow))
      packed[to].push_back({path.substr(folder.size() + 1), rt::File::ReadAllBytes(path)});
  }
  static std::string Text(const std::string& key, LoadType type = LoadType::Follow) {
    auto text = rt::Cast<TextAsset>(Manager::LoadAsset(key, TextAsset::StaticType(), type));
    return text ? text->GetText() : "none";
  }
  static std::string Loaded() {
    return rt::Join(
        " ", Manager::GetAssertManager()->GetAssetsToUnload([](const rt::Ref<AddressableAsset>&) { return true; }, ""));
  }
  void Finish(const rt::Ref<rt::AsyncOperation>& operation) { loop.Run(operation->GetTask()); }
  rt::Ref<AysncLoaderManger> StartQueue() {
    auto queue = AysncLoaderManger::GetInstance();
    queue->Initialize().MoveNext();
    return queue;
  }

  rt::LogCapture log;
  test::TempAppFolders app;
  rt::TestLoop loop;
  const std::string garden = app / "data/garden/catalog_ab.json";
};

TEST_F(ModuleAssetsTest, AssetsComeByAddressAndGoWithTheirCatalog) {
  EXPECT_EQ(Text("rules.txt") + "," + Text("hello.txt") + "," + Text("seed.txt", LoadType::Manual),
            "common rules,hello,seed");
  EXPECT_EQ(Text("bye.txt_fr", LoadType::Global), "adieu");
  auto hello = Manager::LoadAssetAsync<TextAsset>("hello.txt");
  EXPECT_TRUE(hello->IsDone()) << "it is the same handle";
  auto loading = Manager::LoadAssetAsync<TextAsset>(kScript);

  AssertLoader::UnloadAssertCatalogID("garden");
  EXPECT_FALSE(hello->IsValid());
  EXPECT_EQ(Loaded(), "rules.txt seed.txt bye.txt_fr " + kScript);
  Manager::UnloadManualAssets();
  EXPECT_EQ(Loaded(), "rules.txt bye.txt_fr " + kScript);
  Manager::UnloadAllAsset();
  Finish(loading);
  EXPECT_FALSE(loading->GetResult());

  EXPECT_TRUE(CatalogKit::RemoveCatalog("garden"));
  EXPECT_FALSE(CatalogKit::RemoveCatalog("garden") || Manager::IsAssetBundleExist("seed.txt"));
  EXPECT_EQ(Text("hello.txt") + "," + Text("seed.txt"), "common,none");
  loop.Run(CatalogKit::LoadCatalogAsync("file://" + garden, "garden"));
  EXPECT_EQ(Text("seed.txt"), "seed") << "a failed load is not kept";
}

TEST_F(ModuleAssetsTest, AnAddressMeansTheLatestModulesAssetWhateverWasLoadedBefore) {
  EXPECT_EQ(Text("hello.txt", LoadType::Manual), "hello");
  CatalogKit::RemoveCatalog("garden");
  EXPECT_EQ(Text("hello.txt", LoadType::Manual), "common");
  loop.Run(CatalogKit::LoadCatalogAsync(garden, "garden"));
  EXPECT_EQ(Text("hello.txt"), "hello");
}

TEST_F(ModuleAssetsTest, AnotherTypeReplacesTheEntry) {
  auto sprite = Manager::LoadAssetAsync<rt::Sprite>("lamp.png");
  Finish(sprite);
  EXPECT_EQ(Manager::LoadAsset("lamp.png", rt::Scene::StaticType()), sprite->GetResult<rt::EngineObject>());
  EXPECT_TRUE(rt::Is<rt::Texture2D>(Manager::LoadAsset("lamp.png", rt::Texture2D::StaticType())));
  EXPECT_FALSE(sprite->IsValid());
  EXPECT_EQ(Loaded(), "lamp.png");
}

TEST_F(ModuleAssetsTest, KeysAndLabelsAreMerged) {
  using enum rt::MergeMode;
  for (auto [keys, mode, expected] : std::vector<std::tuple<Texts, rt::MergeMode, std::string>>{
           {{"hello.txt", "Locale-fr"}, Intersection, "salut"},
           {{"bye.txt", "Locale-de"}, Intersection, ""},
           {{"Locale-fr", "bye.txt", "seed.txt", "lamp.png"}, Union, "adieu salut seed"},
           {{"nothing", "seed.txt", "rules.txt"}, UseFirst, "seed"}}) {
    for (bool waits : {true, false}) {
      Texts heard, given;
      auto hear = [&](rt::Ref<rt::EngineObject> asset) { heard.push_back(rt::Cast<TextAsset>(asset)->GetText()); };
      if (!waits) Finish(Manager::LoadAssetsAsync<TextAsset>(keys, hear, mode));
      for (auto& asset : Manager::LoadAssets(keys, hear, TextAsset::StaticType(), mode))
        given.push_back(rt::Cast<TextAsset>(asset)->GetText());
      EXPECT_EQ(rt::Join(" ", given), expected);
      EXPECT_EQ(heard, given);
      Manager::UnLoadAsset(keys[0]);
      EXPECT_EQ(Loaded(), rt::Join(",", keys));
      Manager::ClearUp();
    }
  }
  auto unloadAll = [](rt::Ref<rt::EngineObject>) { Manager::UnloadAllAsset(); };
  EXPECT_TRUE(Manager::LoadAssets({"Locale-fr"}, unloadAll, TextAsset::StaticType()).empty());
  rt::File::Delete(app / "data/garden/res#lang_de/main.bundle");
  EXPECT_TRUE(Manager::LoadAssets({"hello.txt"}, nullptr, TextAsset::StaticType()).empty());
}

TEST_F(ModuleAssetsTest, FollowingAssetsBelongToTheSceneThatLastAskedForThem) {
  Text("hello.txt");
  Finish(Manager::LoadSceneAsync("Day.scene"));
  Text("seed.txt");
  Text("rules.txt", LoadType::Global);
  Manager::UnloadFollowSceneAssets();
  EXPECT_EQ(Loaded(), "hello.txt seed.txt rules.txt");
  Finish(Manager::LoadSceneAsync("Night.scene"));
  EXPECT_FALSE(AssertLoader::IsNotAwaked);
  EXPECT_EQ(AssertLoader::ActiveScenePath, "night.scene");
  Text("seed.txt");
  Manager::UnloadFollowSceneAssets();
  EXPECT_EQ(Loaded(), "seed.txt rules.txt");
  Manager::LoadSceneAsync("Nigth.scene");
  EXPECT_TRUE(log.Contains("There is no Scene at the address Nigth.scene"));
}

TEST_F(ModuleAssetsTest, AnIdHasOneCatalogWhateverOverlapsOrFails) {
  EXPECT_FALSE(loop.Run(CatalogKit::LoadCatalog(garden, "garden")));
  EXPECT_TRUE(log.Contains("添加重复的SubAppId: garden"));
  CatalogKit::RemoveCatalog("garden");
  const std::string damaged = app.Write("data/damaged.json", "{\"format\":1");
  EXPECT_THROW(loop.Run(CatalogKit::LoadCatalog(damaged, "garden")), rt::Exception);
  EXPECT_FALSE(loop.Run(CatalogKit::LoadCatalogForLua(damaged, "garden")));

  auto first = CatalogKit::LoadCatalogForLua(garden, "garden"),
       second = CatalogKit::LoadCatalogForLua(garden, "garden");
  EXPECT_EQ(loop.Run(first), loop.Run(second));
  CatalogKit::RemoveCatalog("garden");
  auto late = CatalogKit::LoadCatalogForLua(garden, "garden");
  EXPECT_TRUE(loop.Run(CatalogKit::LoadCatalog(garden, "garden")));
  EXPECT_THROW(loop.Run(late), rt::ArgumentException);
  CatalogKit::RemoveCatalog("garden");
  auto forgotten = CatalogKit::LoadCatalogForLua(garden, "garden");
  CatalogKit::ClearEverything();
  EXPECT_FALSE(loop.Run(forgotten));
  auto leftBehind = CatalogKit::LoadCatalogForLua(garden, "garden");
  Kestrum::Zaziv::DidavUrezi::BeginGameExit();
  Kestrum::Zaziv::DidavUrezi::EndGameExit();
  EXPECT_FALSE(loop.Run(leftBehind)) << "the next game may have another garden";
  EXPECT_EQ(rt::Assets::GetCatalogs().size(), 1u) << "only that of Common";
  EXPECT_TRUE(loop.Run(CatalogKit::LoadCatalogForLua(garden, "garden")));
}

TEST_F(ModuleAssetsTest, OlderModulesFindBundlesInTheFramework) {
  auto pathOf = [](const std::string& address) {
    return AddressablesIdTransformer::Transform(rt::Assets::Find(address, "")->GetDependencies().back());
  };
  EXPECT_EQ(pathOf("modules_x/old.txt"), app / "data/garden/modules_x.bundle");
  Kestrum::App::AppConfig::GetApp()->AddProperty("allowLegacyCode", std::string("true"));
  rt::Assets::SetIdTransform(nullptr);
  CatalogKit::Initialize();
  EXPECT_TRUE(log.Contains("InternalIdTransformFunc被复写"));
  Pack("Framework", "data/framework", {{"frame.txt", ""}});
  Pack("Common", "data/common", {{"rules.txt", ""}, {kShared, ""}});
  for (const char* id : {"Common", "garden"}) CatalogKit::RemoveCatalog(id);
  for (const std::string id : {"Framework", "Common", "garden"})
    loop.Run(CatalogKit::LoadCatalog(app / ("data/" + rt::ToLower(id) + "/catalog_ab.json"), id));
  EXPECT_EQ(pathOf("modules_x/old.txt"), app / "data/framework/modules_x.bundle");
  EXPECT_EQ(pathOf("seed.txt"), app / "data/garden/main.bundle");
  EXPECT_EQ(pathOf("rules.txt"), app / "data/common/main.bundle");
  for (const char* name : {"data/common/main.bundle", "data/common/Assets.bundle"}) rt::File::Delete(app / name);
  EXPECT_EQ(pathOf("rules.txt"), app / "data/framework/main.bundle");
  EXPECT_EQ(pathOf(kShared), app / "data/common/Assets.bundle");
}

TEST_F(ModuleAssetsTest, TheQueueReleasesOnlyItsOwnLoads) {
  auto queue = StartQueue();
  auto managed = Manager::LoadAssetAsync<TextAsset>("seed.txt");
  queue->LoadAssetAsync("hello.txt", TextAsset::StaticType())->Dispose();
  auto loaders = queue->LoadAssetsAsync({"seed.txt", "nothing"}, TextAsset::StaticType());
  ASSERT_TRUE(loop.RunUntil([&] { return !queue->GetIsProsessRunning() && managed->IsDone(); }));
  EXPECT_EQ(rt::Cast<AddressablesAsyncLoader>(loaders[0])->Sequence, 1);
  EXPECT_EQ(loaders[0]->asset, managed->GetResult<rt::EngineObject>());
  EXPECT_TRUE(loaders[1]->IsDone() && !loaders[1]->asset && log.Contains("Load asset:nothing error: Failed"));
  EXPECT_FALSE(queue->Cleanup().MoveNext());
  EXPECT_TRUE(managed->IsValid());
  // Nobody keeps the bundle open any more, so the asset is made anew.
  Manager::ClearUp();
  EXPECT_NE(Manager::LoadAsset("seed.txt", TextAsset::StaticType()), loaders[0]->asset);
}

TEST_F(ModuleAssetsTest, ScriptsEnterTheCacheWhenTheirLoaderIsDone) {
  auto queue = StartQueue();
  EXPECT_THROW(queue->LoadLuaAsync({kScript, kScript + "\r"}), rt::ArgumentException);
  auto loader = queue->LoadLuaAsync({kScript + "\r", kShared, "Assets/missing", "seed.txt"});
  queue->ReleaseLuas();
  EXPECT_TRUE(log.Contains("正在预加载Lua..不能进行销毁.."));
  ASSERT_TRUE(loop.RunUntil([&] { return loader->IsDone(); }));
  EXPECT_EQ(queue->GetLuaCache(kScript)->GetText(), "a");
  EXPECT_TRUE(queue->IsAssetLoaded("Assets/missing") && queue->IsAssetLoaded("seed.txt"));
  EXPECT_FALSE(queue->GetLuaCache("Assets/missing") || queue->GetLuaCache("seed.txt"));
  EXPECT_FALSE(queue->AddLuaCache(kScript, rt::New<TextAsset>(rt::Bytes())));
  queue->AddIgnoreModules("Common");
  queue->ReleaseNonIgnoredLuaAssets();
  EXPECT_TRUE(queue->IsAssetLoaded(kShared) && !queue->IsAssetLoaded(kScript));
  queue->ReleaseLuas();
  EXPECT_FALSE(queue->IsAssetLoaded(kShared));
}

TEST_F(ModuleAssetsTest, FiveWebRequestsRunAtOnce) {
  rt::LocalServer server(app / "data/garden");
  server.Answer("/hello", {.body = "hello"});
  server.Misbehave("/stall", {.delay = 60});
  auto queue = StartQueue();
  std::vector<rt::Ref<ResourceWebRequester>> stalled;
  for (int i = 0; i < 5; ++i) stalled.push_back(queue->DownloadWebResourceAsync(server.GetUrl("/stall")));
  auto text = queue->DownloadWebResourceAsync(server.GetUrl("/hello"));
  auto bundle = queue->DownloadWebResourceAsync(server.GetUrl("/main.bundle"));
  auto missing = queue->DownloadWebResourceAsync(server.GetUrl("/missing"));
  loop.Pass(0.1);
  EXPECT_EQ(stalled[4]->GetError(), std::nullopt);
  EXPECT_EQ(text->GetError(), " error") << "it has not started";
  for (auto& requester : stalled) requester->Dispose();
  ASSERT_TRUE(loop.RunUntil([&] { return text->IsDone() && bundle->IsDone() && missing->IsDone(); }));
  EXPECT_EQ(text->GetText(), "hello");
  EXPECT_TRUE(missing->GetError() && !missing->GetAssetbundle());
  EXPECT_EQ(bundle->GetAssetbundle()->LoadAsset<TextAsset>("seed.txt")->GetText(), "seed");
  bundle->GetAssetbundle()->Unload(true);
}

TEST_F(ModuleAssetsTest, ScriptsRunRequestersOfTheirOwn) {
  rt::LocalServer server(app / "data/garden");
  server.Answer("/hello", {.body = "hello"});
  const auto lua = rt::New<rt::LuaEnvironment>();
  lua->DoString(R"(
    requester = Kestrum.Modules.Addressable.ResourceWebRequester.Get()
    requester:Init('greeting', ..., rt.DownloadBuffer())
    requester:Start())",
                "test", nullptr, {server.GetUrl("/hello")});
  const auto ask = [&] { return lua->DoString("requester:Update() return requester.text").at(0).ToString(); };
  EXPECT_TRUE(loop.RunUntil([&] { return ask() == "hello"; }));

  lua->GetGlobals()->Set("bundle", StartQueue()->DownloadWebResourceAsync(server.GetUrl("/main.bundle")));
  EXPECT_TRUE(loop.RunUntil([&] { return lua->DoString("return bundle.isDone").at(0).Get<bool>(); }));
  EXPECT_EQ(lua->DoString(R"(
    local assets = bundle.assetbundle
    local text = assets:LoadAsset('seed.txt', rt.TextAsset).text
    assets:Unload(true)
    return text)")
                .at(0)
                .ToString(),
            "seed");
  lua->Dispose();
}

TEST_F(ModuleAssetsTest, ScriptsReadNoFilesOfOthers) {
  app.Write("database/key.txt", "secret");
  app.Write("data/own #1.txt", "own");
  app.Write("app/base.apk/assets/packed.txt", "packed");
  std::filesystem::create_directory_symlink(app / "database", app / "data/link");
  rt::ScriptFiles::SetGiven({""});
  auto queue = StartQueue();
  for (const auto& [address, expected] :
       std::map<std::string, std::string>{{"file://" + app / "data/own %231.txt", "own"},
                                          {"jar:file://" + app / "app/base.apk!/assets/packed.txt", "packed"},
                                          {"file://" + app / "database/key.txt", ""},
                                          {"FILE:" + app / "database/key.txt", ""},
                                          {"file://" + app / "data/../database/key.txt", ""},
                                          {"file://" + app / "data/link/key.txt", ""},
                                          {"jar:file://" + app / "database!/key.txt", ""},
                                          {"jar:file://" + app / "data!/link/key.txt", ""},
                                          {"jar:file://", ""}}) {
    auto request = queue->DownloadWebResourceAsync(address);
    ASSERT_TRUE(loop.RunUntil([&] { return request->IsDone(); }));
    EXPECT_EQ(request->GetText(), expected) << address;
    EXPECT_EQ(request->GetError().has_value(), expected.empty()) << address;
  }

  // The same by a catalog of one's own, in which a folder stands for a bundle.
  int number = 0;
  for (const std::string& folder : Texts{"#own%#/inner", "#own%#./inner", "#own%#/../database", "#own%#/../../database",
                                         "file://" + app / "database", app / "database", "/../../database"}) {
    const std::string id = "own" + std::to_string(++number), name = "key" + id;
    app.Write("data/" + id + "/inner/key.txt", "inner");
    rt::CatalogContent catalog{.format = 1, .appId = rt::CatalogContent::kModulesApp, .id = id};
    catalog.bundles = {{.name = "b.bundle", .path = rt::Replace(folder, "%", std::to_string(number))}};
    catalog.assets = {{.name = name, .types = {"rt.TextAsset"}, .bundle = "b.bundle", .nameInBundle = "key.txt"}};
    loop.Run(CatalogKit::LoadCatalogForLua(app.Write("data/" + id + "/catalog.json", rt::ToJson(catalog)), id, false));
    EXPECT_EQ(Text(name), number == 1 ? "inner" : "none") << folder;
    // That of another app could name any folder.
    catalog.appId = "spy";
    const std::string path = app.Write("data/" + id + "/spy.json", rt::ToJson(catalog));
    for (bool async : {false, true})
      EXPECT_THROW(loop.Run(CatalogKit::LoadCatalogForLua(path, id + "spy", async)), rt::UnauthorizedAccessException);
  }
}

TEST_F(ModuleAssetsTest, ScriptsCallItByNameWithoutTheDefaultArguments) {
  auto call = [](const rt::Type& type, void* self, std::string_view name, std::vector<rt::Box> arguments) {
    for (const rt::Member& member : type.GetOwnMembers()) {
      if (member.name && member.name == name && member.parameterCount == arguments.size())
        return member.invoke(self, arguments);
    }
    throw rt::KeyNotFoundException(std::string(name));
  };
  const std::vector<rt::Box> arguments{"seed.txt", rt::TypeRef(TextAsset::StaticType())};
  EXPECT_EQ(call(Manager::StaticType(), nullptr, "LoadAsset", arguments).Get<rt::Ref<TextAsset>>()->GetText(), "seed");
  auto manager = Manager::GetAssertManager();
  EXPECT_TRUE(call(manager->GetType(), manager.Get(), "LoadAssetByNum", arguments).Is<TextAsset>());
  call(manager->GetType(), manager.Get(), "UnLoadAsset", {"seed.txt"});
  EXPECT_EQ(Loaded(), "");
}

TEST_F(ModuleAssetsTest, ScriptsLoadSeveralAssetsTogether) {
  const auto lua = rt::New<rt::LuaEnvironment>();
  // The second time nobody is called for each of them.
  const auto texts = lua->DoString(R"(
    local load = Kestrum.Modules.Addressable.AddressablesManager.LoadAssetsAsync
    local called, handle = 0
    for _ = 1, 2 do
      handle = load({'Locale-fr', 'seed.txt'}, function() called = called + 1 end, rt.TextAsset, rt.MergeMode.Union)
      handle:WaitForCompletion()
    end
    return called .. handle.Result.assets[2].text)");
  EXPECT_EQ(texts.at(0).ToString(), "3seed");
  lua->Dispose();
}

}  // namespace module_assets_test
