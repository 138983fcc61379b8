/*
 * Runs launches, switches, closes and exits of small packaged sub-apps through SubAppInfo, and
 * checks the active scene, what is loaded and which statuses the host was sent. The fixture packs
 * four modules into temporary folders, writes their entries.json and installs Launcher as the
 * loader and preloader of SubAppSystem. Each test calls Launch() to bring up the garden, starts a
 * switch, and steps the loop until the scene and Info::IsModuleSwich tell that it is over.
 * SubAppInfo, Info and the managers are reached through statics, so a test that launches several
 * times closes its modules before the next turn.
 */
#include <map>

#include "engine/assets/Assets.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/RawImage.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/SubAppTransition.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AssertLoader.h"
#include "services-2d/assets/CatalogKit.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "services-2d/sub-app-store/BundleSubAppManager.h"
#include "stand-ins/GameFiles.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Modules::SubAppSys {
namespace {

using Addressable::CatalogKit;
using App::BuildInModulesCtrl;
using App::Info;
using EventListener::CustomEventListener;
using Framework::Luas::LuaManager;
using System = ::Kestrum::SubAppSys::SubAppSystem;
using ::Kestrum::SubAppSys::SubApp;
using Mode = ::Kestrum::SubAppSys::SubAppLaunchMode;

// Loads sub-apps as the launcher does: from their folders, each with its catalog.
class Launcher : public rt::Object,
                 public ::Kestrum::SubAppSys::ISubAppLoader,
                 public ::Kestrum::SubAppSys::ISubAppResPreloader {
  RT_LOCAL_OBJECT(Launcher, ::Kestrum::SubAppSys::ISubAppLoader, ::Kestrum::SubAppSys::ISubAppResPreloader)
  bool IsAsyncLoader() const override { return false; }
  rt::Ref<SubApp> Load(const std::string& id, Mode mode) override {
    // A launch by key differs from one by path just in who names the folder: here the manager
    // does.
    return LoadByPath(id, System::GetManager()->GetSubAppResourceRoot(id), mode);
  }
  rt::Ref<SubApp> LoadByPath(const std::string& id, const std::string& path, Mode mode) override {
    const auto entry = SubAppInfo::GetEntryByPath(path);
    // A folder without an entry gives null and no exception, so the caller has to tell a missing
    // module from a loaded one.
    if (!entry) return nullptr;
    auto args = rt::New<::Kestrum::SubAppSys::SubAppLaunchArgs>();
    auto data = rt::New<::Kestrum::SubAppSys::SubAppEntryData>();
    // Both dereferences need an entry with a text "resKey". Each entries.json that the fixture
    // writes has one.
    data->resKey = *entry->AsDictionary()->at("resKey")->AsString();
    // Preload() reads this root again to find the catalog, so it must be the folder and not the
    // id.
    args->SetResourceRoot(path);
    args->SetEntries({data});
    return rt::New<SubApp>(id, mode, args, nullptr);
  }
  // IsAsyncLoader() answers false, so the two asynchronous loads have nothing to give.
  rt::Task<rt::Ref<SubApp>> LoadAsync(std::string, Mode) override { co_return nullptr; }
  rt::Task<rt::Ref<SubApp>> LoadAsyncByPath(std::string, std::string, Mode) override { co_return nullptr; }
  rt::Task<> Preload(rt::Ref<SubApp> subApp) override {
    // Thrown inside the coroutine, so the error goes into the task and reaches whoever awaits it.
    if (error) std::rethrow_exception(error);
    // The catalog is registered under the id of the sub-app. UnloadAll() removes it by the same
    // id, so the two must agree.
    co_await CatalogKit::LoadCatalogAsync(subApp->GetLaunchArgs()->GetResourceRoot() + "/catalog_ab.json",
                                          subApp->GetId());
  }
  rt::Task<> UnloadAll(rt::Ref<SubApp> subApp) override {
    CatalogKit::RemoveCatalog(subApp->GetId());
    co_return;
  }
  // While this is set, preloading fails with it. A test sets it back to null to let later switches
  // through.
  std::exception_ptr error;
};

class SwitchTest : public testing::Test {
 protected:
  // The garden lies below data/Worlds and is launched by its path. Barn and pond lie below
  // data/E2dApp and are launched by their ids.
  SwitchTest() {
    rt::HostApp::Set(host);
    Pack("garden", "data/Worlds/garden", {{"Day.scene", "object Sun\n"}});
    Pack("barn", "data/E2dApp/barn", {{"Night.scene", "object Moon\n"}, {"Stable.scene", "object Horse\n"}});
    Pack("pond", "data/E2dApp/pond", {{"Dusk.scene", "object Frog\n"}});
    Pack("Cards", "data/E2dApp/Cards", {{"card.txt", "card"}});
    app.Write("data/E2dApp/pond/entries.json", R"([{"resKey":"Dusk.scene"}])");
    app.Write("data/E2dApp/barn/entries.json", R"([{"resKey":"Night.scene","options":{"Modules":["Cards"]}}])");
    // "Cards" stands in the garden's UnModules but also in barn's Modules, so its catalog must
    // outlast a switch to barn. "pond" is named by UnModules alone and has to go.
    app.Write("data/Worlds/garden/entries.json",
              R"([{"resKey":"Day.scene","options":{"Modules":["Common","Cards"],"WorldBuildInModules":["Tools"],
                   "UnModules":["Cards","pond"],"PackageCode":"G1"}}])");
    app.Write("data/Worlds/garden/app.version.json", R"({"VersionCode":"1.2.3"})");
    app.Write("data/E2dApp/Cards/res#lang_fr/a.txt", "");
    // The scene that a switch with a transition passes through. The first test waits for its name
    // and looks in its RawImage for the capture of the scene before.
    app.Write("scenes/_ModuleSwitch.scene", R"(
object Canvas
  RectTransform
  Canvas
  Kestrum.Modules.SubAppSys.SubAppTransition
  object Image
    RectTransform
    RawImage
)");
    rt::SceneManager::AddProvider(rt::New<rt::FolderScenes>(app / "scenes"));
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    App::SubAppManageUtil::CheckInit();
    CatalogKit::Initialize();
    Addressable::AssertLoader::GetInstance();
    // One Launcher fills both roles, so a test can make preloading fail through launcher->error.
    System::Configure([this](System::IOCShell& shell) {
      shell = {launcher, launcher, rt::New<App::BundleSubAppManager>()};
    });
    Framework::App::Global::isBundle = true;
    // Appends each id with a space, so the order of the events can be compared as one text: barn,
    // then garden, gives "barn garden ".
    CustomEventListener::AddEventListener(
        "ON_ENTER_SUBMODULE", [this](const std::optional<std::string>& id) { entered += *id + " "; }, false);
  }
  // The body runs before the members are destroyed, so `host` still exists when the global
  // reference to it is cleared.
  ~SwitchTest() override {
    rt::SceneManager::Reset();
    rt::Assets::TearDown();
    rt::HostApp::Set(nullptr);
  }

  void Pack(const std::string& id, const std::string& to,
            const std::vector<std::pair<std::string, std::string>>& files) {
    // The tool runs once for each folder, since it is slow to start.
    static std::map<std::string, rt::GameFiles> packed;
    // Each test has fresh folders, so the stored bytes are written out again. The key is the
    // target alone: a second call with the same target and other files would still get the first
    // pack.
    if (packed.contains(to)) return rt::WriteFiles(packed[to], app / to);
    for (auto& [name, text] : files) app.Write("content/" + id + "/" + name, text);
    const std::string folder = app / to;
    // A failed assertion leaves just this function, before anything is stored, so the next test
    // tries the tool again.
    ASSERT_TRUE(PackModule(id, app / ("content/" + id), folder));
    // Names are kept relative to the folder, since the next test's folder lies elsewhere: the
    // folder's path and the separator after it are cut off. The constructor writes entries.json
    // after packing, so it isn't among these.
    for (auto& path : rt::Directory::GetFiles(folder, "*", rt::Directory::Search::AllBelow))
      packed[to].push_back({path.substr(folder.size() + 1), rt::File::ReadAllBytes(path)});
  }
  // Puts a script straight into the loader's cache, under the full asset name:
  // "MainGame/barn/LuaScripts/ModuleInit" becomes
  // "Assets/MainGame/barn/LuaScripts/ModuleInit.lua.bytes". It has to be there before the switch
  // that runs it.
  static void PutScript(const std::string& path, const std::string& text) {
    Addressable::AysncLoaderManger::GetInstance()->AddLuaCache(
        "Assets/" + path + ".lua.bytes", rt::New<rt::TextAsset>(rt::Bytes(text.begin(), text.end())));
  }
  // The launch as a host would send it. The key of the module comes out as "garden", without the
  // "e2dWorld-" of the ident.
  rt::Ref<App::LoadGameData> Garden() {
    auto data = rt::New<App::LoadGameData>();
    data->ident = "e2dWorld-garden";
    data->subpkgPath = app / "data/Worlds/garden";
    data->language = "fr";
    data->packageType = "1";
    data->pkgPaths = {{"Cards", app / "data/E2dApp/Cards", ""}};
    return data;
  }
  // The three steps build on each other: the world's data, then the module, then its scene. The
  // switch counts as running from the second step until the third has ended. A failed assertion
  // here ends Launch() but not the test that called it.
  void Launch() {
    const auto data = Garden();
    ASSERT_TRUE(loop.Run(SubAppInfo::UpdateWorldInfos(data)));
    ASSERT_TRUE(loop.Run(SubAppInfo::LoadModuleNoTransitionAsync(data->ident, data->subpkgPath)));
    EXPECT_TRUE(Info::IsModuleSwich);
    ASSERT_TRUE(loop.Run(SubAppInfo::PreEnterModuleScene()));
  }
  static std::string Scene() { return rt::SceneManager::GetActiveScene()->GetName(); }
  // The name alone isn't enough: the flag must be down too, so that the checks after it see a
  // finished switch.
  bool RunUntilScene(const std::string& name) {
    return loop.RunUntil([&] { return Scene() == name && !Info::IsModuleSwich; });
  }

  // Declared first and so destroyed last, which lets it still take what the other members log as
  // they go.
  rt::LogCapture log;
  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  rt::Ref<Launcher> launcher = rt::New<Launcher>();
  // The launch itself adds nothing here; switches do. After Launch() it is still empty.
  std::string entered;
};

// Goes from the garden to barn in a new Lua environment, back to the garden by path, and then
// closes everything.
TEST_F(SwitchTest, AWorldGameIsLaunchedAndSwitchesItsModules) {
  Launch();
  EXPECT_EQ(Scene(), "Day");
  EXPECT_FALSE(Info::IsModuleSwich);
  EXPECT_EQ(SubAppInfo::CurrentModuleKey, "garden");
  // "1.2.3" is from app.version.json, "G1" from the PackageCode of the entry and "fr" from the
  // launch data.
  EXPECT_EQ(Info::VersionCode + Info::GetPackageCode() + Info::Lang, "1.2.3G1fr");
  // Garden() gives a folder for "Cards" in pkgPaths, and that one is used. "Tools" has none there,
  // so it is looked for below the garden's own BuildInResources.
  EXPECT_EQ(BuildInModulesCtrl::GetBuildInModule("Cards")->GetResourceRoot(), app / "data/E2dApp/Cards");
  EXPECT_EQ(BuildInModulesCtrl::GetBuildInModule("Tools")->GetResourceRoot(),
            app / "data/Worlds/garden/BuildInResources/E2dApp/Tools");

  PutScript("GameEngine/Framework/LuaScripts/GameBase",
            "GameBase = {} function GameBase.Start() end "
            "function GameBase.Dispose() ended = true end");
  // Taken before the switch, because afterwards the manager would hand out the new environment and
  // the old one could not be checked.
  const auto lua = LuaManager::GetInstance()->GetLuaEnvInstance();
  SubAppInfo::LoadModuleReLuaEnvAsync("barn", "", true);
  ASSERT_TRUE(loop.RunUntil([] { return Scene() == "_ModuleSwitch"; }));
  // The transition scene is active by now, but its picture is looked for one step later.
  loop.Step();
  const auto image = rt::SceneManager::FindComponent<rt::RawImage>();
  const auto capture = rt::Cast<rt::Texture2D>(image->GetMaterial()->GetMainTexture());
  ASSERT_TRUE(capture);
  // The image holds the capture now, and the static field has let go of it.
  EXPECT_FALSE(SubAppInfo::ScreenTexture2D);
  ASSERT_TRUE(RunUntilScene("Night"));
  EXPECT_TRUE(lua->IsDisposed());
  // The test still holds a reference, so false here means that the texture itself was destroyed,
  // not merely released by the image.
  EXPECT_FALSE(capture);
  EXPECT_EQ(entered, "barn ");
  // Barn was launched by key, so no path follows the comma.
  EXPECT_EQ(SubAppInfo::CurrentModuleKey + "," + SubAppInfo::CurrentModulePath, "barn,");
  EXPECT_FALSE(System::GetSubApp("garden"));
  EXPECT_FALSE(CatalogKit::HasCatelog("garden"));

  // Back to the folder, at a scene that the script names, and without a capture.
  SubAppInfo::LoadModuleAsyncByPath("garden", app / "data/Worlds/garden", "", false);
  ASSERT_TRUE(RunUntilScene("Day"));
  EXPECT_EQ(SubAppInfo::CurrentModulePath, app / "data/Worlds/garden");
  loop.Run(SubAppInfo::CloseModuleAsync(true));
  EXPECT_TRUE(System::GetLoadedSubApps().empty());
  EXPECT_FALSE(BuildInModulesCtrl::GetBuildInModule("Cards"));
  // Neither the first launch nor the close sends the event, so just the two switches are listed.
  EXPECT_EQ(entered, "barn garden ");
}

TEST_F(SwitchTest, AModuleIsSwitchedInTheSameLuaEnvironment) {
  PutScript("MainGame/barn/LuaScripts/ModuleInit", "loadedModule = 'barn'");
  Launch();
  std::string options;
  // A copy of the real functions, to be put back below. The replacement refers to the local
  // `options`, so it must not stay in the static after this test.
  const SubAppInfo::Neighbours real = SubAppInfo::GetNeighbours();
  SubAppInfo::GetNeighbours().loadAssetMaps = [&](const SubAppInfo::Json& json) {
    options = json->ToString();
    return rt::Task<>::Completed();
  };
  const auto lua = LuaManager::GetInstance()->GetLuaEnvInstance();
  // Loaded by hand, so that the switch has a catalog of pond to remove.
  loop.Run(CatalogKit::LoadCatalogAsync(app / "data/E2dApp/pond/catalog_ab.json", "pond"));
  SubAppInfo::LoadModuleAsync("barn", "Stable.scene", {}, {});
  ASSERT_TRUE(RunUntilScene("Stable"));
  loop.Step();
  SubAppInfo::GetNeighbours() = real;
  // `lua` was taken before the switch. That barn's script left its global there shows that the
  // environment was kept.
  EXPECT_EQ(lua->GetGlobals()->Get<std::string>("loadedModule"), "barn");
  // These are the options of barn's entry, the module being entered, and not the garden's.
  EXPECT_EQ(options, R"({"Modules":["Cards"]})");
  EXPECT_TRUE(CatalogKit::HasCatelog("Cards") && CatalogKit::HasCatelog("barn"));
  EXPECT_FALSE(CatalogKit::HasCatelog("pond")) << "the garden's entry says that it goes with the garden";
  EXPECT_EQ(entered, "barn ");
  // The folder of the game before must not be what the next close looks for.
  loop.Run(SubAppInfo::CloseModuleAsync(false));
  EXPECT_TRUE(System::GetLoadedSubApps().empty());
}

TEST_F(SwitchTest, AGameWithASpokenTitleIsIntroduced) {
  app.Write("scenes/ScienceOpen.scene", "object Title\n");
  app.Write("title.mp3", "");
  Launch();
  const auto transform = rt::New<rt::SceneObject>("target")->GetTransform();
  // The transitions keep this transform while scenes come and go below them, so its object must
  // outlive each load.
  rt::SceneManager::KeepAcrossLoads(transform->GetSceneObject());
  // Sets by hand the static fields that describe the next module, then starts the transition
  // directly. A folder selects loading by path, and no folder selects loading by key.
  auto start = [&](const rt::Ref<ModuleTransition>& transition, const char* module, const char* folder) {
    SubAppInfo::NextModuleKey = module;
    SubAppInfo::SubAppLoadMode = *folder ? SubAppLoadMode::Path : SubAppLoadMode::Key;
    SubAppInfo::NextModulePath = app / folder;
    SubAppInfo::EntryScene = "";
    transition->OnPreprocess();
  };
  start(rt::New<SingleTransition>(transform), "barn", "");
  ASSERT_TRUE(RunUntilScene("Night"));
  EXPECT_EQ(entered + SubAppInfo::CurrentModulePath, "barn ");

  const auto science = rt::New<ScienceTransition>(transform);
  Framework::App::LaunchedGame::titleAudioPath = app / "title.mp3";
  start(science, "garden", "data/Worlds/garden");
  ASSERT_TRUE(RunUntilScene("ScienceOpen"));
  // The garden's scene is chosen already but is not entered while the title plays. OnPostprocess()
  // ends the introduction and lets it in.
  EXPECT_EQ(SubAppInfo::EntryScene, "Day.scene");
  science->OnPostprocess();
  ASSERT_TRUE(RunUntilScene("Day"));

  // With this package type, entering the scene leads to the introduction too, where type "1" in
  // Launch() went straight to Day.
  Info::LoadGameData->packageType = "2";
  EXPECT_TRUE(loop.Run(SubAppInfo::PreEnterModuleScene()));
  EXPECT_EQ(Scene(), "ScienceOpen");
  // With the title's path cleared, the same transition reaches Night without a call of
  // OnPostprocess().
  Framework::App::LaunchedGame::titleAudioPath = "";
  start(science, "barn", "");
  EXPECT_TRUE(RunUntilScene("Night"));
}

TEST_F(SwitchTest, AFailureIsToldAndTheNextSwitchWorks) {
  Launch();
  launcher->error = std::make_exception_ptr(rt::IOException("no room"));
  // Three causes: preloading throws, no module has the name, and the module lacks the scene. The
  // first needs launcher->error, which is cleared after its turn so that the other two fail by
  // themselves.
  const std::pair<const char*, const char*> cases[] = {{"barn", ""}, {"nobody", ""}, {"barn", "Missing.scene"}};
  for (const auto& [module, scene] : cases) {
    SCOPED_TRACE(std::string(module) + scene);
    host->ClearCalls();
    SubAppInfo::LoadModuleReLuaEnvAsync(module, scene, false);
    EXPECT_TRUE(loop.RunUntil([] { return !Info::IsModuleSwich; }));
    // Calls are cleared at the top of each turn, so this also checks that a failure is told
    // exactly once.
    EXPECT_EQ(host->GetStatuses(), std::vector<std::string>{"404"});
    EXPECT_EQ(entered, "");
    launcher->error = nullptr;
  }
  SubAppInfo::LoadModuleReLuaEnvAsync("barn", "", false);
  EXPECT_TRUE(RunUntilScene("Night"));
  host->ClearCalls();
  SubAppInfo::LoadModuleAsync("nobody", "", {}, {});
  // Waits for the status itself, the one sign of failure that this way of switching is checked
  // for.
  EXPECT_TRUE(loop.RunUntil([&] { return !host->GetStatuses().empty(); }));
  EXPECT_EQ(host->GetStatuses(), std::vector<std::string>{"404"});

  // Awaited directly, the same failures come back as false and don't leave the switch marked as
  // running.
  EXPECT_FALSE(loop.Run(SubAppInfo::LoadModuleNoTransitionAsync("nobody")));
  EXPECT_FALSE(Info::IsModuleSwich);
  SubAppInfo::EntryScene = "Missing.scene";
  EXPECT_FALSE(loop.Run(SubAppInfo::PreEnterModuleScene()));
}

TEST_F(SwitchTest, AListenersMistakeDoesNotUndoASwitch) {
  Launch();
  CustomEventListener::AddEventListener(
      "ON_ENTER_SUBMODULE", [](const std::optional<std::string>&) { throw rt::InvalidOperationException("oops"); },
      false);
  // The order matters: the first turn goes from the garden to barn, the second from barn to pond.
  for (const bool hasTransition : {false, true}) {
    if (hasTransition) {
      SubAppInfo::LoadModuleReLuaEnvAsync("pond", "", false);
    } else {
      SubAppInfo::LoadModuleAsync("barn", "", {}, {});
    }
    ASSERT_TRUE(RunUntilScene(hasTransition ? "Dusk" : "Night"));
    loop.Step();
    EXPECT_TRUE(log.Contains("oops"));
    EXPECT_TRUE(host->GetStatuses().empty());
    // Without this, the second turn would pass on the message of the first.
    log.Clear();
  }
}

// A child taps twice.
TEST_F(SwitchTest, TheSecondOfTwoSwitchesIsNoFailure) {
  // The lowest bit picks the kind of switch, and the rest the steps between the two taps: turn 7
  // is a switch with a transition and 3 steps. Both kinds are tried with 0 to 7 steps.
  for (int turn = 0; turn < 16; ++turn) {
    SCOPED_TRACE(turn);
    Launch();
    host->ClearCalls();
    auto go = [&] {
      if (turn % 2) {
        SubAppInfo::LoadModuleReLuaEnvAsync("barn", "", true);
      } else {
        SubAppInfo::LoadModuleAsync("barn", "", {}, {});
      }
    };
    go();
    for (int i = 0; i < turn / 2; ++i) loop.StepWithWorkers();
    go();
    // A fixed count and not a wait for Night, so that whatever the second tap started has time to
    // show.
    for (int i = 0; i < 40; ++i) loop.StepWithWorkers();
    EXPECT_EQ(Scene(), "Night");
    EXPECT_FALSE(Info::IsModuleSwich);
    EXPECT_EQ(System::GetLoadedSubApps().size(), 1u);
    EXPECT_TRUE(host->GetStatuses().empty());
    // The next turn launches again and expects to find nothing loaded.
    loop.Run(SubAppInfo::CloseModuleAsync(true));
  }
}

// Two doors, one after the other.
TEST_F(SwitchTest, ASwitchBeginsWhenTheOneBeforeHasEnded) {
  auto go = [](const char* module, bool hasTransition) {
    if (hasTransition) {
      SubAppInfo::LoadModuleReLuaEnvAsync(module, "", false);
    } else {
      SubAppInfo::LoadModuleAsync(module, "", {}, {});
    }
  };
  // Bit 0 gives the first switch a transition, bit 1 the second, and turn / 4 is the number of
  // steps between. Turn 13 has a transition first and none after, 3 steps apart.
  for (int turn = 0; turn < 16; ++turn) {
    SCOPED_TRACE(turn);
    Launch();
    host->ClearCalls();
    entered.clear();
    go("barn", turn & 1);
    for (int i = 0; i < turn / 4; ++i) loop.StepWithWorkers();
    go("pond", turn & 2);
    // Both names in this order show that the second switch was neither dropped nor let in before
    // the first had ended.
    EXPECT_TRUE(loop.RunUntil([&] { return entered == "barn pond "; })) << entered;
    loop.StepWithWorkers();
    EXPECT_EQ(Scene(), "Dusk");
    EXPECT_FALSE(Info::IsModuleSwich);
    EXPECT_EQ(System::GetLoadedSubApps().size(), 1u);
    EXPECT_TRUE(host->GetStatuses().empty());
    loop.Run(SubAppInfo::CloseModuleAsync(true));
  }
}

TEST_F(SwitchTest, AGameThatExitsStartsNoOtherModule) {
  // Tries an exit after 0 to 11 steps of a switch, each without and with a transition.
  for (int turn = 0; turn < 24; ++turn) {
    const int frames = turn / 2;
    const bool hasTransition = turn % 2;
    SCOPED_TRACE(testing::Message() << frames << " " << hasTransition);
    Launch();
    host->ClearCalls();
    if (hasTransition) {
      SubAppInfo::LoadModuleReLuaEnvAsync("barn", "", true);
    } else {
      SubAppInfo::LoadModuleAsync("barn", "", {}, {});
    }
    for (int i = 0; i < frames; ++i) loop.StepWithWorkers();
    Zaziv::DidavUrezi::BeginGameExit();
    loop.Run(SubAppInfo::CloseModuleAsync(true));
    rt::SceneManager::LoadScene("__Empty__");
    // Gives the interrupted switch time to go on while the game is exiting. It must not put Night
    // over the empty scene.
    for (int i = 0; i < 20; ++i) loop.StepWithWorkers();
    Zaziv::DidavUrezi::EndGameExit();
    loop.Run(SubAppInfo::CloseModuleAsync(true));
    EXPECT_EQ(Scene(), "__Empty__");
    EXPECT_TRUE(System::GetLoadedSubApps().empty());
    // A switch that an exit cuts short is no failure, so the host hears nothing of it.
    EXPECT_TRUE(host->GetStatuses().empty());
  }
}

}  // namespace
}  // namespace Kestrum::Modules::SubAppSys
