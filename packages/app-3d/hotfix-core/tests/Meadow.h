/*
 * Prepares the app and the built game "meadow" in temporary folders, for tests that play it or use
 * its content. The constructor sets the configuration, the data service and the loader, and then
 * installs the game without starting it. Launch() starts it and waits until its first scene is
 * there; Leave() takes the scenes and then the game away. Options for a launch go into the loader
 * before Launch() is called.
 */
#pragma once
#include <filesystem>

#include "app-3d/hotfix-core/AppCore.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/union/DizerUzevudu.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/tests/LauncherParts.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace hotfix_core_test {

using namespace launch_test;
using ::App::Main::SubAppDataService;
using Hotfix::Core::AppCore;
using Hotfix::Core::HotfixStatus;
using Kestrum::Zaziv::DizerUzevudu;
using Kestrum::Zaziv::Core3D::CoreToken;

// Counts how often it is asked.
struct DataService : rt::Object, ::App::Main::ISubAppDataService {
  RT_LOCAL_OBJECT(DataService, ::App::Main::ISubAppDataService)
  bool HasData() override { return true; }
  bool HasServerData() override { return true; }
  bool IsPresetData() override { return false; }
  // Not counted, unlike the two asynchronous forms, of which the first calls the second.
  void Request() override {}
  rt::Task<bool> RequestAsync() override { return RequestAsync({}); }
  rt::Task<bool> RequestAsync(rt::CancelToken) override {
    ++requests;
    co_return true;
  }
  // Gives no model although HasData() says yes, so a game under test must start without one.
  Ref<::App::Main::SubAppModel> GetData(const std::string&) override { return nullptr; }
  void Terminate() override {}
  int requests = 0;
};

struct MeadowLoader : AppLoader {
  RT_LOCAL_OBJECT(MeadowLoader, AppLoader)
  Ref<SubApp> LoadApp(const std::string& appId, SubAppLaunchMode mode) override {
    // The base class makes the launch arguments, so the options can be added only after its call.
    // They apply to each later launch until a test changes them.
    Ref<SubApp> subApp = AppLoader::LoadApp(appId, mode);
    for (const auto& [name, value] : options)
      (*subApp->GetLaunchArgs()->Options)[name] = New<Kestrum::Brio::KSJsonObject>(value);
    return subApp;
  }
  std::map<std::string, rt::Box> options;
};

// The game "meadow" on disk, and everything that the app brings up for it.
class Meadow : public testing::Test {
 protected:
  rt::TestLoop loop;
  rt::LogCapture log;
  // The order of the fields matters: app takes the path of folders, and host refers into app. They
  // are destroyed the other way round.
  test::TempAppFolders folders;
  launch_test::App app{folders.GetPath()};
  const Ref<rt::ScriptedHost>& host = app.host;
  Ref<MeadowLoader> loader = New<MeadowLoader>();
  Ref<DataService> dataService = New<DataService>();

  Meadow() {
    host->Answer("util/getSDAvailableSizeByte", "1000000000");
    auto config = New<Kestrum::Zaziv::AppConfig>();
    // The tests expect the French texts, such as "Panier" for the title of the basket.
    config->language = DidavUrezi::Language = "fr";
    DidavUrezi::SetAppConfig(config);
    AppCfg3D::InitWithAppId("eworld.main");
    CoreToken::Initialize();
    DizerUzevudu::InitNativeHandler();
    SubAppDataService::SetInstance(dataService);
    SubAppSystem::SetSubAppLoader(loader);
    loader->scenes = {{"meadow", {"Field.scene"}}};

    app.Install("meadow", ReadGame("meadow"), {});
    // Lays the built files over the installed ones, hence overwrite_existing.
    std::filesystem::copy(GetBuiltGames() + "/meadow", folders / "meadow",
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
    SubAppMan::RelationSubPaths["meadow"] = folders / "meadow";
  }
  void Launch() {
    // Forgets the calls and lines of an earlier run, so that a test finds only those of this
    // launch.
    host->ClearCalls();
    log.Clear();
    SubAppSystem::Launch("meadow");
    // A failed ASSERT leaves only this method; the test that called it goes on.
    ASSERT_TRUE(loop.RunUntil([] {
      return SubAppSystem::GetCurrentSubApp() &&
             SubAppSystem::GetCurrentSubApp()->GetState() == SubApp::StateValue::Running;
    }));
    // The game can be running while the switch to its scene is still under way, so this is awaited
    // as well.
    EXPECT_TRUE(loop.RunUntil([] { return !ZQV::Scene::HasSession(); }));
  }
  void Leave() {
    Ferrowick::SWorld::UnloadAllScenes();
    // Runs the loop until the unloading has ended. There must be a current game, so this follows a
    // Launch() that succeeded.
    loop.Run(SubAppSystem::GetCurrentSubApp()->UnloadAsync());
  }
  Lines GetWindows(const std::string& layer) {
    Lines names;
    auto container = rt::SceneObject::Find("/UI_Root/Container/" + layer);
    // Lists the direct children in their sibling order, masks among them.
    for (const Ref<rt::Transform>& child : container->GetTransform()->GetChildren()) names.push_back(child->GetName());
    return names;
  }
};

}  // namespace hotfix_core_test
