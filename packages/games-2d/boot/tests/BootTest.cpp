#include "engine/assets/Assets.h"
#include "engine/scene/SceneManager.h"
#include "engine/text/Json.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/audio/AudioManager.h"
#include "games-2d/boot/Automation.h"
#include "games-2d/boot/KSEngineHelper.h"
#include "games-2d/boot/KSEngineUtility.h"
#include "games-2d/boot/LaunchGame2D.h"
#include "games-2d/boot/RecommendManager.h"
#include "games-2d/boot/SceneInit.h"
#include "games-2d/boot/SubManager.h"
#include "games-2d/boot/WorldManager.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/tests/Named.h"
#include "games-2d/launch-2d/LanncherEvent.h"
#include "games-2d/launch-2d/LaunchProcedures.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/CatalogKit.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/prefs/Preferences.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "stand-ins/GameFiles.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::App {
namespace {

using Framework::App::Global;
using Framework::App::SceneInit;
using Lines = std::vector<std::string>;
using Modules::EventListener::CustomEventListener;
using Modules::SubAppSys::SubAppInfo;
using SubAppSys::SubAppSystem;

class BootTest : public testing::Test {
 protected:
  BootTest() {
    rt::HostApp::Set(host);
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    app.Write("app/base.apk/assets/E2dApp/Config/application.properties.txt", "application.moduleName=barn\n");
    Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    SubAppManageUtil::CheckInit();
    Modules::Addressable::CatalogKit::Initialize();
    rt::New<Framework::Launcher::BundleLaunchProcedure>()->BuildStartup();
    Global::isBundle = true;
    Info::IsModuleSwich = false;
    Pack("barn", "Night.scene");
    rt::SceneManager::AddProvider(rt::New<rt::FolderScenes>(app / "scenes"));
  }
  ~BootTest() override {
    rt::SceneManager::Reset();
    rt::Assets::TearDown();
    rt::HostApp::Set(nullptr);
  }

  void Pack(const std::string& id, const std::string& scene) {
    app.Write("content/" + scene, "object Moon\n");
    ASSERT_TRUE(PackModule(id, app / "content", app / ("data/E2dApp/" + id)));
    app.Write("data/E2dApp/" + id + "/entries.json", R"([{"resKey":")" + scene + "\"}]");
    app.Write("data/E2dApp/" + id + "/res/en", "");
  }
  std::string Message(const std::string& params) {
    return rt::ToJson(Zaziv::NativeMessage{"CommonAction", "LoadGame", params});
  }
  Lines TakeStatuses() {
    const Lines statuses = host->GetStatuses();
    host->ClearCalls();
    return statuses;
  }
  static std::string Scene() { return rt::SceneManager::GetActiveScene()->GetName(); }

  rt::LogCapture log;
  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
};

TEST_F(BootTest, AGameTellsTheHostHowFarItIs) {
  const auto game = SubManager::GetInstance();
  game->reset();
  int started = 0, left = 0;
  game->setStartGameCallback([&](const std::string&) { ++started; });
  game->setExitGameCallback([&](const std::string&) { ++left; });
  game->noticeStartGame();
  EXPECT_EQ(TakeStatuses(), Lines{});
  loop.Step();
  EXPECT_EQ(TakeStatuses(), Lines{"1"});
  game->StartGame("");
  game->StartGame("");
  EXPECT_EQ(started, 1);
  game->WillPauseGame("");
  Info::IsModuleSwich = true;
  game->WillPauseGame("");
  game->recordComplete();
  game->recordComplete();
  game->gameComplete();
  game->gamePause();
  EXPECT_EQ(TakeStatuses(), (Lines{"2", "2", "14", "12", "11", "10"}));

  // The back button pauses the games of the host's worlds, and ends others.
  game->clickSceneBack();
  Info::SetGameType(EGameType::Single);
  game->clickSceneBack();
  EXPECT_EQ(TakeStatuses(), (Lines{"13", "10"}));

  std::string audio;
  Modules::SubAppSys::AudioNeighbour::Get().stopAll = [&](bool music) { audio += music ? "all " : "some "; };
  app.Write("scenes/EndReward.scene", "object Chest\n");
  game->endReward = true;
  game->gameComplete();
  EXPECT_TRUE(loop.RunUntil([] { return Scene() == "EndReward"; }));
  game->ExitGame("");
  EXPECT_EQ(left, 1);
  EXPECT_EQ(audio, "all all ");
  EXPECT_EQ(TakeStatuses(), Lines{});
  Modules::SubAppSys::AudioNeighbour::Get() = {};
}

TEST_F(BootTest, AManagerSaysWhyItDoesNotLoadAGame) {
  const std::string folder = app / "data/E2dApp/barn";
  const struct {
    std::string params, error;
  } cases[] = {
      {"{}", "name empty"},
      {R"({"ident":"barn","subpkgPath":"/nowhere"})", "there is no game in /nowhere"},
      {R"({"ident":"barn","subpkgPath":")" + folder + "\"}", "the language zh is not in " + folder},
      {R"({"ident":"barn","language":"fr"})", "the language fr is not in " + folder},
      {R"({"ident":"Main","language":"fr"})", "there is no game in " + (app / "data/E2dApp/Main")},
      {"", "exception"},
  };
  for (const auto& [params, error] : cases) {
    log.Clear();
    loop.Run(SubManager::GetInstance()->LoadGame(Message(params)));
    EXPECT_TRUE(log.Contains(error)) << error;
    EXPECT_EQ(TakeStatuses(), Lines{"404"}) << error;
  }
  EXPECT_EQ(SubManager::GetInstance()->language, "fr");
  EXPECT_EQ(Prefs::Preferences::GetPreferences("_CACHE_/_CACHE_")->GetString("GLOBAL_SUBPACKAGE_NAME", ""), "Main");
  EXPECT_EQ(SubManager::GetLanguageRootPath("zht"), "res#lang_zh");

  loop.Run(SubManager::GetInstance()->LoadGame(Message(R"({"ident":"barn","language":"en","endReward":"1"})")));
  EXPECT_TRUE(loop.RunUntil([] { return Scene() == "Night"; }));
  EXPECT_TRUE(SubManager::GetInstance()->endReward);
  SubManager::GetInstance()->ExitGame("");
  EXPECT_FALSE(SubAppSystem::GetSubApp("barn"));
}

TEST_F(BootTest, ScriptsReadWhatTheLaunchSays) {
  SubManager::titleAudioPath = "title.mp3";
  const auto lua = rt::New<rt::LuaEnvironment>();
  const auto said = lua->DoString(R"(
    local game = Kestrum.App.SubManager.Instance
    return game.titleAudioPath .. ' ' .. game.language .. ' ' .. tostring(game.hasStart))");
  EXPECT_EQ(said.at(0).ToString(), "title.mp3 zh false");
}

TEST_F(BootTest, ARecommendedGameIsLoadedFromItsFolder) {
  const auto game = RecommendManager::GetInstance();
  loop.Run(game->LoadGameAsync(Message(R"({"ident":"barn"})")));
  EXPECT_EQ(TakeStatuses(), Lines{"405"});
  EXPECT_THROW(loop.Run(game->LoadGameAsync("{}")), rt::ArgumentException);
  loop.Run(game->LoadGameAsync(Message(R"({"ident":"barn","subpkgPath":")" + (app / "data/E2dApp/barn") + "\"}")));
  EXPECT_EQ(Scene(), "Night");
  EXPECT_TRUE(Global::IsRunSubRecommend);
  Lines order;
  game->setExitGameCallback([&](const std::string&) { order = TakeStatuses(); });
  game->noticeStartGame();
  game->StartGame("");
  game->gameComplete();
  game->ExitGame("");
  EXPECT_EQ(order, (Lines{"1", "2", "11", "10"}));
  EXPECT_FALSE(SubAppSystem::GetSubApp("barn"));
}

TEST_F(BootTest, ANewHelperTakesTheHostsActionsOver) {
  Zaziv::DizerUzevudu::InitNativeHandler();
  for (int i = 0; i < 2; ++i) {
    KSEngineHelper::GetInstance()->SetGameLauncher(rt::New<WorldProductEngineListener>());
    KSEngineHelper::Release();
  }
  KSEngineHelper::GetInstance()->SetGameLauncher(rt::New<WorldProductEngineListener>());
  std::string heard;
  CustomEventListener::AddEventListener("CommonAction", "StartGame", [&](const auto& data) { heard += *data; });
  EXPECT_TRUE(loop.Run(E2d::Launcher::LanncherEvent::TryTrigger("CommonAction", "StartGame", "go")));
  EXPECT_EQ(heard, "go");
  CustomEventListener::DispatchEvent("CommonAction", "WillPauseGame", "{}");
  EXPECT_EQ(TakeStatuses(), (Lines{"2", "14"}));
  EXPECT_EQ(WorldProductEngineListener::GetTestLoadGameInfo(), R"({"params":"{\"ident\":\"\",\"subpkgPath\":\"\"}"})");
  EXPECT_THROW(rt::New<BaseProductEngineListener>()->OnTestGameStatus(GameStatusValue::GameExit, ""),
               rt::NotImplementedException);
}

// The host may send "StartGame" right behind "LoadGame".
TEST_F(BootTest, AGameStartsWhenItHasLoadedAndNotWhenItWasRefused) {
  KSEngineHelper::GetInstance()->SetGameLauncher(rt::New<WorldProductEngineListener>());
  auto trigger = [](const char* action, const std::string& data = "") {
    return E2d::Launcher::LanncherEvent::TryTrigger("CommonAction", action, data);
  };
  for (const char* language : {"fr", "en"}) {
    const std::string folder = app / "data/E2dApp/barn";
    const auto load = trigger("LoadGame", Message(R"({"ident":"barn","subpkgPath":")" + folder + R"(","language":")" +
                                                  language + "\"}"));
    const auto start = trigger("StartGame");
    loop.Run(load);
    const bool isRefused = *language == 'f';
    EXPECT_EQ(start.IsCompleted(), isRefused);
    if (!isRefused) SubManager::GetInstance()->noticeStartGame();
    loop.Step();
    EXPECT_EQ(TakeStatuses(), isRefused ? Lines{"405"} : (Lines{"1", "2"}));
    loop.Run(trigger("ExitGame"));
  }
}

TEST_F(BootTest, TheConfiguredModuleIsEnteredWithoutAHost) {
  KSEngineUtility::InstantiatePersistentManager();
  const auto managers = Global::PersistentManagers;
  const auto audio = Modules::Audio::AudioManager::Instance;
  ASSERT_TRUE(audio && audio->GetTransform()->GetParent() == managers->GetTransform());
  EXPECT_TRUE(audio->GetAudioMixerGroup(Modules::Audio::AudioType::Voice));
  KSEngineUtility::InstantiatePersistentManager();
  EXPECT_TRUE(managers);
  EXPECT_EQ(Global::PersistentManagers, managers);
  KSEngineUtility::LoadModule();
  EXPECT_TRUE(loop.RunUntil([] { return Scene() == "Night"; }));
  loop.Step();
  EXPECT_TRUE(log.Contains("Initialization scene loaded successfully."));
  EXPECT_TRUE(managers);

  log.Clear();
  SubAppSystem::GetSubApp("barn")->entry->resKey = "Gone.scene";
  KSEngineUtility::OnEnterModuleScene();
  EXPECT_TRUE(loop.RunUntil([&] { return log.Contains("加载场景:Gone.scene错误"); }));
  EXPECT_FALSE(log.Contains("loaded successfully"));
}

TEST_F(BootTest, ScenesShareOneBannerAndTellOfTheFirstScene) {
  auto count = [&](const char* route) { return host->GetCalls(route).size(); };
  auto make = [] { return rt::New<rt::SceneObject>("root")->AddComponent<SceneInit>(); };
  Pack("map", "Home.scene");
  ASSERT_TRUE(loop.Run(SubAppInfo::LoadModuleNoTransitionAsync("map")));
  SubAppSystem::GetSubApp("map")->entry->resKey = "Home";
  Info::LoadGameData = rt::New<LoadGameData>();
  Info::LoadGameData->ident = "map";
  rt::SceneManager::SetActiveScene(rt::SceneManager::CreateScene("Home"));
  make()->GetSceneObject()->DestroyImmediate();
  EXPECT_EQ(count("ad/showBanner"), 0u) << "the first scene of what the host has launched";
  // The game goes on in another module.
  SubAppSystem::Unload("map");
  SubAppInfo::CurrentModuleKey = "barn";
  SubAppInfo::EntryScene = "Home";
  const auto first = make(), second = make();
  EXPECT_EQ(count("ad/showBanner"), 1u);
  CustomEventListener::DispatchEvent("BANNER_SHOW_STATE", "0");
  EXPECT_FALSE(SceneInit::isAddAd || SceneInit::hasAd);
  CustomEventListener::DispatchEvent("BANNER_SHOW_STATE", "1");
  EXPECT_TRUE(SceneInit::isAddAd && SceneInit::hasAd);
  loop.Step();
  EXPECT_EQ(count("wemedia/showDemoPackageEntrance"), 0u) << "a world game has no such entrance";
  first->GetSceneObject()->DestroyImmediate();
  EXPECT_EQ(count("ad/removeBanner"), 1u);
  second->GetSceneObject()->DestroyImmediate();
  Prefs::Preferences::GetPreferences("_CACHE_/_CACHE_")->SetString("KS_NO_ADD_MODULES", "pond,barn");
  make()->GetSceneObject()->DestroyImmediate();
  EXPECT_EQ(count("ad/showBanner"), 1u);

  Info::SetGameType(EGameType::Single);
  KSEngineUtility::LoadModule();
  EXPECT_TRUE(loop.RunUntil([] { return Scene() == "Night"; }));
  SubAppSystem::GetSubApp("barn")->entry->resKey = "Night";
  TakeStatuses();
  for (int i = 0; i < 2; ++i) {
    const auto root = make();
    loop.Step();
    root->GetSceneObject()->DestroyImmediate();
  }
  EXPECT_EQ(TakeStatuses(), (Lines{"2", "3", "6", "3"}));
}

TEST_F(BootTest, AProgramThatTestsTheAppGivesOrdersToTheGame) {
  using Modules::Automation;
  Automation::Startup();
  EXPECT_FALSE(rt::SceneObject::Find("AutomationAgent")) << "the app was not packed for it";
  Automation::Initialize(false);
  Automation::Initialize(true);
  auto send = [] { rt::ScriptedHost::Send("AutomationAgent", "Command", R"(["cards","flip","3"])"); };
  send();
  loop.Run(SubAppInfo::LoadModuleNoTransitionAsync("barn"));
  send();
  const auto lua = Framework::Luas::LuaManager::GetInstance()->GetLuaEnvInstance();
  lua->DoString("ks = {Cheat = {onCommandReceived = function(...) order = table.concat({...}, ' ') order.x() end}}",
                "x");
  send();
  EXPECT_EQ(lua->GetGlobals()->Get<std::string>("order"), "cards flip 3");
  EXPECT_TRUE(log.Contains("LUA: "));
  Automation::ClearEverything();
  EXPECT_FALSE(rt::SceneObject::Find("AutomationAgent"));
}

TEST_F(BootTest, AGameThatCannotBeUnloadedLeavesNothingBehind) {
  struct Stuck : rt::Object, SubAppSys::ISubAppResPreloader {
    RT_LOCAL_OBJECT(Stuck, rt::Object)
    rt::Task<> Preload(rt::Ref<SubAppSys::SubApp>) override { co_return; }
    rt::Task<> UnloadAll(rt::Ref<SubAppSys::SubApp>) override { throw rt::IOException("stuck"); }
  };
  loop.Run(LaunchGame2D::OnStartSystemAsync());
  loop.Run(SubAppInfo::LoadModuleNoTransitionAsync("barn"));
  SubAppSystem::Configure([](SubAppSystem::IOCShell& services) { services.subAppResPreloader = rt::New<Stuck>(); });
  loop.Run(LaunchGame2D::OnExitGameAsync());
  EXPECT_TRUE(log.Contains("stuck"));
  EXPECT_FALSE(Framework::App::Global::isInitialization || Framework::Luas::LuaManager::GetIsInit());
  EXPECT_TRUE(Modules::Addressable::CatalogKit::GetCatalogDic().empty());
}

TEST_F(BootTest, AnEmptySceneEndsTheGame) {
  loop.Run(SubAppInfo::LoadModuleNoTransitionAsync("barn"));
  const auto lua = Framework::Luas::LuaManager::GetInstance()->GetLuaEnvInstance();
  ASSERT_TRUE(lua);
  lua->DoString(R"(
    Kestrum.Modules.Native.NativeProtocol.ShowDemoPackageEntrance(0)
    for _, manager in pairs{Kestrum.App.SubManager, Kestrum.App.RecommendManager} do
      manager.Instance:setExitGameCallback(function() end)
    end)");
  bool isQuiet = false;
  const auto audio = Modules::SubAppSys::AudioNeighbour::Get();
  Modules::SubAppSys::AudioNeighbour::Get().stopAll = [&](bool music) { isQuiet = music; };
  test::Add(rt::New<rt::SceneObject>("end"), "Kestrum.Framework.App.EmptyScene");
  loop.Pass(0.2);
  EXPECT_TRUE(lua->IsDisposed());
  EXPECT_FALSE(log.Contains("still held"));
  EXPECT_TRUE(SubAppSystem::GetLoadedSubApps().empty());
  EXPECT_TRUE(Modules::Addressable::CatalogKit::GetCatalogDic().empty());
  EXPECT_EQ(host->GetCalls("wemedia/hideDemoPackageEntrance").size(), 1u) << "the next game may show it again";
  EXPECT_TRUE(isQuiet);
  Modules::SubAppSys::AudioNeighbour::Get() = audio;
  EXPECT_EQ(SubAppInfo::CurSceneName, "Empty");
}

}  // namespace
}  // namespace Kestrum::App
