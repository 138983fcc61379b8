/*
 * Tests the 2D launch with a scripted host and temporary app folders, from host actions through
 * the making of sub-apps to catalogs and groups of scripts. The tests write small module folders,
 * run the tasks to their end on a test loop, and then look at shared state such as CatalogKit or
 * at the captured log. Steps within a test build on what earlier ones left in that state, so their
 * order matters.
 */
#include <filesystem>

#include "engine/core/Describe.h"
#include "engine/files/File.h"
#include "engine/scene/SceneManager.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/WorldGameData.h"
#include "foundation/union/launcher/IFrameworkLauncher.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/framework/Global.h"
#include "games-2d/launch-2d/LanncherEvent.h"
#include "games-2d/launch-2d/LaunchProcedures.h"
#include "games-2d/launch-2d/NativeMessageHandlerCtrl2D.h"
#include "games-2d/launch-2d/PreloadingResLoaders.h"
#include "games-2d/launch-2d/ResLoaderHelper.h"
#include "games-2d/launch-2d/SubAppLoaders.h"
#include "games-2d/lua/LuaScriptManager.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/luabundle/LuaScriptPathManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum {
namespace {

using E2d::Launcher::LanncherEvent;
using Framework::App::Global;
using Framework::Launcher::ResLoaderHelper;
using Modules::Addressable::CatalogKit;
using SubAppSys::SubAppLaunchMode;
using SubAppSys::SubAppSystem;

// The host is global: the constructor sets it for one test, and the destructor takes it away and
// resets the scenes. The members are all built before the constructor's body runs.
class Launcher2DTest : public testing::Test {
 protected:
  Launcher2DTest() {
    rt::HostApp::Set(host);
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    App::SubAppManageUtil::CheckInit();
  }
  ~Launcher2DTest() override {
    rt::HostApp::Set(nullptr);
    rt::SceneManager::Reset();
  }

  // False means that no handler took the action, or that the one that took it threw.
  bool Trigger(const char* action) { return loop.Run(LanncherEvent::TryTrigger("CommonAction", action, "{}")); }
  // The handler captures this fixture, so it must not be called after the test. It adds its name
  // and a blank to the record: "load" and then "any" give "load any ".
  auto Answer(const std::string& name) {
    return [this, name](std::string) {
      called += name + " ";
      return rt::Task<>::Completed();
    };
  }
  // Writes entries for the sub-app loaders and a catalog for CatalogKit. The default is a readable
  // list without entries.
  void PutModule(const std::string& folder, const std::string& entries = "[]") {
    app.Write(folder + "/entries.json", entries);
    app.Write(folder + "/catalog_ab.json", R"({"format":1,"appId":"modules","id":"main"})");
  }

  // Declared first, so it is built before the folders, the loop and the host, and destroyed after
  // them.
  rt::LogCapture log;
  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  std::string called;
};

TEST_F(Launcher2DTest, TheFirstHandlerThatTakesAnActionAnswersIt) {
  EXPECT_FALSE(Trigger("LoadGame"));
  EXPECT_FALSE(LanncherEvent::AddHandler("CommonAction", "LoadGame", nullptr));
  EXPECT_TRUE(LanncherEvent::AddHandler("CommonAction", "LoadGame", Answer("load")));
  // A second handler for the same action is refused, and the first stays.
  EXPECT_FALSE(LanncherEvent::AddHandler("CommonAction", "LoadGame", Answer("second")));
  // Without an action name the handler takes any action. It is added before the one for
  // "StartGame" and is therefore asked before it.
  EXPECT_TRUE(LanncherEvent::AddHandler("CommonAction", {}, Answer("any")));
  EXPECT_TRUE(LanncherEvent::AddHandler("CommonAction", "StartGame", Answer("never")));
  EXPECT_TRUE(Trigger("LoadGame") && Trigger("StartGame"));
  // "LoadGame" meets its own handler first, and "StartGame" the general one, so "never" is not
  // called.
  EXPECT_EQ(called, "load any ");
  EXPECT_TRUE(LanncherEvent::RemoveHandler("CommonAction", {}));
  EXPECT_FALSE(LanncherEvent::RemoveHandler("CommonAction", {}));
  EXPECT_TRUE(LanncherEvent::AddHandler("CommonAction", "ExitGame",
                                        [](std::string) -> rt::Task<> { throw rt::IOException("full"); }));
  // An exception in a handler does not reach the caller. It becomes a false result and a line in
  // the log.
  EXPECT_FALSE(Trigger("ExitGame"));
  EXPECT_TRUE(log.Contains("full"));
  LanncherEvent::ClearHandlers("CommonAction");
  EXPECT_FALSE(Trigger("LoadGame"));
}

TEST_F(Launcher2DTest, TheHostsParametersChooseWhenTheFrameworkStarts) {
  auto getLauncher = [](rt::Box gameData) {
    // Finds the entrance by its name at run time, so the test needs no header for it.
    const rt::Type* door = rt::Type::Find("Kestrum.E2d.Launcher.LauncherEntrance");
    const auto found = door->FindMember("GetLauncher", rt::MemberKind::StaticMethod);
    return found->invoke(nullptr, {&gameData, 1}).Get<rt::Ref<Zaziv::Launcher::IFrameworkLauncher>>();
  };
  // Empty game data gives the plain launcher. With WorldGameData the preload is already complete
  // when it returns.
  const auto plain = getLauncher({}), fused = getLauncher(Zaziv::WorldGameData());
  EXPECT_TRUE(fused->PreloadAsync().IsCompleted());
  // This program has no framework to start.
  if (!rt::Type::Find("Kestrum.App.LaunchGame2D"))
    EXPECT_THROW(loop.Run(plain->PreloadAsync()), rt::MissingMemberException);
  EXPECT_THROW(loop.Run(plain->LoadGameAsync({}, {})), rt::InvalidOperationException) << "nobody has loaded the game";
}

TEST_F(Launcher2DTest, MessagesThatNobodyTakesReachTheBus) {
  using Bus = Modules::EventListener::CustomEventListener;
  using E2d::Launcher::NativeMessageHandlerCtrl2D;
  // Comes before Startup, which hooks the fallback only into a receiver that exists.
  Zaziv::DizerUzevudu::InitNativeHandler();
  std::string heard;
  Bus::AddEventListener("CommonAction", "WillPauseGame",
                        [&](const std::optional<std::string>& data) { heard += *data; });
  NativeMessageHandlerCtrl2D::Startup();
  rt::ScriptedHost::SendAction("WillPauseGame", "now");
  // The bus hands on more than the bare parameter, so the test searches for it within the text.
  EXPECT_NE(heard.find(R"("params":"now")"), std::string::npos) << heard;
  NativeMessageHandlerCtrl2D::ClearEverything();
  // The listener is still on the bus for the second message, so silence shows that the fallback is
  // gone.
  heard.clear();
  rt::ScriptedHost::SendAction("WillPauseGame", "now");
  EXPECT_EQ(heard, "");
}

TEST_F(Launcher2DTest, SubAppsAreMadeOfTheirFolders) {
  rt::New<Framework::Launcher::BundleLaunchProcedure>()->BuildStartup();
  // There are two entries, so the check below also shows that InitEntry picks the first.
  PutModule("data/E2dApp/barn", R"([{"resKey":"Night.scene","options":{"Common":true}},{"resKey":"Day.scene"}])");
  app.Write("data/E2dApp/barn/app.version.json", R"({"VersionCode":"1.2.3"})");
  const auto barn = loop.Run(SubAppSystem::CreateAsync("barn", SubAppLaunchMode::Single));
  ASSERT_TRUE(barn);
  barn->InitEntry();
  EXPECT_EQ(barn->entry->resKey + barn->GetVersionInfo()->VersionCode, "Night.scene1.2.3");
  EXPECT_TRUE(barn->entry->options->AsDictionary()->at("Common")->AsBool());
  // An id without a folder gives a null sub-app and no exception.
  EXPECT_FALSE(loop.Run(SubAppSystem::CreateAsync("nobody", SubAppLaunchMode::Single)));
  // An object can be parsed, so it passes the null check in ReadFolder and fails only when it is
  // turned into a list of entries.
  PutModule("other", "{}");
  EXPECT_THROW(loop.Run(SubAppSystem::CreateAsyncByPath("x", app / "other", SubAppLaunchMode::Single)),
               rt::InvalidCastException);

  // A developer's own sub-app lies in the working folder.
  rt::New<Framework::Launcher::DevModeLaunchProcedure>()->BuildStartup();
  // The developer's folder is looked up from the current directory, so the test moves into the
  // app's folder and back again.
  const auto before = std::filesystem::current_path();
  std::filesystem::current_path(app / "");
  app.Write("Assets/MainGame/AddressableAssetsData/Config/entries.json", R"([{"resKey":"Draft.scene"}])");
  const auto draft = loop.Run(SubAppSystem::LaunchAsync("__dev__", SubAppLaunchMode::Single));
  EXPECT_EQ(draft->entry->resKey, "Draft.scene");
  // Set to the opposite first, so that the false below can only come from the load.
  Global::isBundle = true;
  EXPECT_TRUE(loop.Run(SubAppSystem::CreateAsyncByPath("draft", "__dev__", SubAppLaunchMode::Single)));
  EXPECT_FALSE(Global::isBundle);
  EXPECT_TRUE(loop.Run(SubAppSystem::CreateAsyncByPath("barn", app / "data/E2dApp/barn", SubAppLaunchMode::Single)));
  EXPECT_TRUE(Global::isBundle);
  std::filesystem::current_path(before);
  // Only this sub-app was launched. The others were merely created and need no unloading.
  loop.Run(SubAppSystem::UnloadAsync(draft));
}

TEST_F(Launcher2DTest, OnlyWhatTheNextGameNeedsIsLoaded) {
  rt::New<Framework::Launcher::BundleLaunchProcedure>()->BuildStartup();
  for (const char* id : {"game", "A", "B", "Framework"}) PutModule(std::string("data/E2dApp/") + id);
  const std::string root = app / "data/E2dApp/";
  auto launch = [&](const char* options, std::vector<std::string> updated = {}) {
    // Does what UnloadAll does with the catalog of a game that ends.
    CatalogKit::RemoveCatalog("game");
    loop.Run(ResLoaderHelper::LoadCatalogs(Brio::KSJson::Deserialize(options), {"game", root + "game"}, updated));
  };
  launch(R"({"Modules":["A","B"]})");
  // A copy, so that later launches can be compared with the catalog objects of this one.
  const auto first = CatalogKit::GetCatalogDic();
  // The game itself, A, B and Framework, which is wanted without being named.
  EXPECT_EQ(first.size(), 4u);
  launch(R"({"Modules":["B","C"],"Common":true})");
  EXPECT_FALSE(CatalogKit::HasCatelog("A"));
  // The same object as before: a module that both games want is not loaded twice.
  EXPECT_EQ(CatalogKit::GetCatalogDic().at("B"), first.at("B"));
  // C has no folder yet. That is logged, the launch goes on, and C is not retained, so a later
  // launch looks for it again.
  EXPECT_TRUE(log.Contains("cannot find file:" + root + "C/catalog_ab.json"));
  // Meanwhile it was downloaded.
  PutModule("data/E2dApp/C");
  launch(R"({"Modules":["B","C"]})");
  EXPECT_TRUE(CatalogKit::HasCatelog("C"));

  // What the scripts of a game have dropped is there again in the next one.
  const auto scripts = Tovu::LuaBundle::LuaScriptPathManager::GetInstance();
  app.Write("data/E2dApp/B/LuaScripts/Deal.lua", "deal");
  CatalogKit::RemoveCatalog("C");
  // B keeps its catalog and loses only its script folder, so the launch has to add the folder of a
  // retained module again.
  scripts->Clear();
  launch(R"({"Modules":["B","C"]})");
  EXPECT_TRUE(CatalogKit::HasCatelog("C"));
  EXPECT_TRUE(scripts->GetLuaBytes(root + "B/LuaScripts/Deal.lua"));
  // And what they have put in its place serves no other game.
  CatalogKit::RemoveCatalog("Framework");
  // The name "Framework" now leads to the game's own file, and the launch must put the module's
  // catalog back.
  loop.Run(CatalogKit::LoadCatalogForLua(root + "game/catalog_ab.json", "Framework", false));
  launch(R"({"Modules":["B","C"]})");
  EXPECT_EQ(CatalogKit::GetCatalogDic().at("Framework")->GetPath(), root + "Framework/catalog_ab.json");

  // B is updated and wanted, so it returns as a new object. A is updated but not wanted, so it
  // stays away.
  launch(R"({"Modules":["B","C"]})", {"B", "A"});
  EXPECT_TRUE(CatalogKit::HasCatelog("B"));
  EXPECT_NE(CatalogKit::GetCatalogDic().at("B"), first.at("B"));
  EXPECT_FALSE(CatalogKit::HasCatelog("A"));
}

TEST_F(Launcher2DTest, GroupsOfScriptsStayWhereAGameAsksForIt) {
  const auto scripts = Framework::Luas::LuaScriptManager::GetInstance();
  scripts->CreatLuaGroup("old", false);
  // The second argument marks the group as kept.
  scripts->CreatLuaGroup("kept", true);
  ResLoaderHelper::UpdateLuaGroupInfo(Brio::KSJson::Deserialize(R"({"DirtyAssetsMaps":["asked"]})"));
  // "old" is cleared, "kept" survives although the options do not name it, and "asked" is new.
  EXPECT_EQ(scripts->GroupIdKeys(), (std::vector<std::string>{"kept", "asked"}));
  EXPECT_TRUE(scripts->GetLuaGroup("asked")->IsKeep);
}

}  // namespace
}  // namespace Kestrum
