/*
 * Runs two small sub-apps through the app's own loaders and checks what their Back and Quit
 * messages lead to: another scene, a status for the host, or nothing. The fixture writes the
 * folders and installs the loaders, a test launches sub-apps and tags scenes, and Say sends a
 * message and waits for the switch to end. Where statuses are counted, the host's earlier calls
 * are cleared first.
 */
#include "app-3d/launch-procedures/AppSceneLoader.h"
#include "app-3d/launch-procedures/BundleCastingHandler.h"
#include "app-3d/launch-procedures/BundlePreloadingResLoader.h"
#include "app-3d/launch-procedures/BundleSubAppLoader.h"
#include "app-3d/launch-procedures/GoBackManagers.h"
#include "engine/device/Application.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/union/ProductUtils.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/launching/MessageNames.h"
#include "sub-apps/sub-app-system/tests/Launcher.h"

namespace App::Main {
namespace {

using namespace launch_test;
using Kestrum::Zaziv::ProductUtils;
using ZQV::Scene;

// Sub-apps that run ask the app to take them back, or out.
class BackAndQuitTest : public Launches {
 protected:
  // Here mill is described by settings and launch options, while cove has its settings deleted and
  // falls back on entries.json.
  BackAndQuitTest() {
    Kestrum::Zaziv::Core3D::CoreToken::Initialize();
    DidavUrezi::SetAppConfig(New<Kestrum::Zaziv::AppConfig>());
    folders.Write("mill/app.settings.json", R"({"entries":[{"label":"Wheel","resKey":"Wheel.scene"}]})");
    folders.Write("mill/launchOptions.json", R"({"level":7})");
    rt::File::Delete(folders / "cove/app.settings.json");
    folders.Write("cove/entries.json", R"([{"label":"Beach","resKey":"Beach.scene"}])");
    SubAppSystem::SetSubAppLoader(New<BundleSubAppLoader>());
    SubAppSystem::SubAppResPreloader = New<BundlePreloadingResLoader>();
    SubAppSystem::SubAppCastingHandler = New<BundleCastingHandler>();
    Scene::SetInstance(Ref<Scene::ISceneLoader>(New<AppSceneLoader>()));
    Scene::SetInstance(Ref<Scene::ISceneGoBackManager>(New<BundleGoBackManager>()));
  }
  ~BackAndQuitTest() override {
    // The sub-apps leave while the test's build constants and product type still hold. Both are
    // global and would otherwise reach the next test.
    Leave();
    rt::BuildConstants::Get() = {};
    ProductUtils::Type = ProductUtils::KSType::unknown;
  }
  // A message may start a scene switch, so this runs the loop until no session is left, and then
  // one pass more.
  void Say(MessageNames message, const rt::Box& data = {}) {
    SubAppSystem::GetCurrentSubApp()->GetCaster()->Send(message, data);
    EXPECT_TRUE(loop.RunUntil([] { return !Scene::HasSession(); }));
    loop.Pass(1);
  }
  static std::string GetPlace() {
    return SubAppSystem::GetCurrentSubApp()->GetAppId() + " " + Scene::GetGoBackManager()->GetCurrent()->GetSceneName();
  }
  void Enter(const std::string& scene, Scene::Tag tag) {
    loop.Run(Scene::DirectSwitchAsync(SubAppSystem::GetCurrentSubApp()->GetAppId(), scene, tag));
  }
};

TEST_F(BackAndQuitTest, InsideTheHostAppTheHostDecides) {
  Launch("mill");
  EXPECT_TRUE(log.Contains("mill starts as mill at level 7"));
  app.host->ClearCalls();
  ProductUtils::Type = ProductUtils::KSType::ks_science;
  Say(MessageNames::Quit);
  Say(MessageNames::Quit);
  EXPECT_EQ(app.host->GetStatuses(), (Lines{"13", "13"})) << "a game that pauses may ask again";
  // The graft type keeps a ks_world quit at 13. Once it is cleared the next quit gives 10 and the
  // last one adds nothing, so five quits leave four statuses.
  ProductUtils::Type = ProductUtils::KSType::ks_world;
  DidavUrezi::GraftType = "GRAFT_VYR";
  Say(MessageNames::Quit);
  DidavUrezi::GraftType.clear();
  Say(MessageNames::Quit);
  Say(MessageNames::Quit);
  EXPECT_EQ(app.host->GetStatuses(), (Lines{"13", "13", "13", "10"})) << "one that exits may not";
}

TEST_F(BackAndQuitTest, BackLeadsToTheModuleBefore) {
  Launch("cove");
  Scene::TagCurrentScene(Scene::Tag::Module);
  // Beach carries the Module tag and Cave does not, so Beach is where Back has to stop.
  Enter("Cave.scene", Scene::Tag::Normal);
  EXPECT_EQ(GetPlace(), "cove Cave.scene");
  app.host->ClearCalls();
  Say(MessageNames::Back);
  EXPECT_EQ(GetPlace(), "cove Beach.scene");
  EXPECT_EQ(app.host->GetStatuses(), Lines());
}

TEST_F(BackAndQuitTest, BackIntoAnotherSubAppIsAQuit) {
  Launch("mill");
  // The tagged scene belongs to mill, so Back from cove would cross into another sub-app and ends
  // as status 10 instead.
  Scene::TagCurrentScene(Scene::Tag::Module);
  Launch("cove");
  app.host->ClearCalls();
  Say(MessageNames::Back);
  EXPECT_EQ(app.host->GetStatuses(), Lines{"10"});
}

TEST_F(BackAndQuitTest, AnAppOfItsOwnGoesBackToTheSubAppBefore) {
  Launch("mill");
  Launch("cove");
  Enter("Cave.scene", Scene::Tag::Normal);
  rt::BuildConstants::Get().isDozari = false;
  Say(MessageNames::Quit);
  // Beach and Cave both belong to cove and are passed over in one go, after which cove is no
  // longer loaded.
  EXPECT_EQ(GetPlace(), "mill Wheel.scene");
  EXPECT_EQ(GetLoaded(), Lines{"mill"});
}

// It leaves the game while a scene loads, and the services end before that has failed.
TEST_F(BackAndQuitTest, ALateFailureIsLoggedAsWhatItIs) {
  Launch("mill");
  // The missing file makes the load fail. Log and services are cleared before the loop runs on, so
  // the failure has to be reported without them.
  rt::File::Delete(folders / "mill/scenes.bundle/Wheel.scene");
  const auto load = New<AppSceneLoader>()->Load("mill", "Wheel.scene", rt::LoadSceneMode::Single);
  log.Clear();
  ZQV::Log::ClearEverything();
  ZQV::Bootstrapper::ClearEverything();
  EXPECT_TRUE(loop.RunUntil([&] { return load.IsCompleted(); }));
  EXPECT_TRUE(log.Contains("加载失败： Wheel.scene")) << testing::PrintToString(log.Lines());
  EXPECT_FALSE(log.Contains("没有初始化"));
}

TEST_F(BackAndQuitTest, NothingHappensDuringASceneSwitch) {
  Launch("mill");
  app.host->ClearCalls();
  // The open session stands for a switch in progress. Say would wait for its end, so the messages
  // are sent directly and the loop runs a single pass.
  auto session = Scene::GetOrCreateSession("mill", "Wheel.scene");
  for (auto message : {MessageNames::Back, MessageNames::Quit})
    SubAppSystem::GetCurrentSubApp()->GetCaster()->Send(message);
  loop.Pass(1);
  session->Dispose();
  EXPECT_EQ(app.host->GetStatuses(), Lines());
  EXPECT_EQ(GetPlace(), "mill Wheel.scene");
}

}  // namespace
}  // namespace App::Main
