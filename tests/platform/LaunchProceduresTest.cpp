#include <filesystem>

#include "app-3d/launcher/AppCleaner.h"
#include "app-3d/launcher/DevModeLaunchProcedure.h"
#include "app-3d/launcher/FrameworkLauncherDozari.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "foundation/app-starter/AppStartupSystem.h"
#include "foundation/core3d/AppCfg3D.h"
#include "scene-tools/ue-toolkit/UE.h"
#include "services/zqv/cheat/Cheat.h"
#include "stand-ins/PackStore.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"
#include "sub-apps/sub-app-system/launching/MessageNames.h"
#include "tests/platform/RunningApp.h"
#include "world/simworld/SimWorldMan.h"

namespace test {
namespace {

using Kestrum::Nimbo::UEToolkit::UE;
using Tovu::E3D::GoogleGAD::GoogleAssetDelivery;
using Tovu::E3D::GoogleGAD::GoogleAssetDeliveryModule;

// An app of its own, outside the host app, that has the hall and the pond.
class OwnAppTest : public RunningApp {
 protected:
  OwnAppTest() : RunningApp(Build::Debug) {
    rt::BuildConstants::Get() = {.isDozari = false, .is3D = true};
    rt::Device::Get().reachability = rt::NetworkReachability::None;  // our server speaks the host app's format
    Copy("hall", assets + "app-launch");
    Copy("pond", stage.GetStorage() + "/files/subapp/pond");
  }
  ~OwnAppTest() override { rt::BuildConstants::Get() = {}; }

  void Copy(const std::string& game, const std::string& folder) {
    rt::Directory::Create(folder);
    std::filesystem::copy(stage.GetInstalledGames() + "/" + game, folder, std::filesystem::copy_options::recursive);
  }
  // Starts the process of an app of that type, and returns the names of the objects that it has then.
  Lines Boot(const std::string& type = "") {
    rt::File::WriteAllText(assets + "brio.cfg",
                           "project_code = " + type + "\ncode_name = hall\nsupported_languages = en");
    stage.Start();
    loop.Step();
    return GetRoots();
  }
  void Start(const std::string& procedure) {
    stage.LoadGame("hall");
    EXPECT_TRUE(loop.RunUntil([&] { return log.Contains("GetProcedure: App.Main." + procedure); }));
    loop.Pass(0.5);
  }
  // Such an app ends with its process, so its launcher has no exit: this takes the one for games in the host app.
  // Returns the names of the objects that are left.
  Lines End() {
    loop.Run(rt::New<App::Main::FrameworkLauncherDozari>("hall")->ExitGameAsync({}));
    if (Kestrum::Nimbo::AppStarter::AppStartupSystem::IsPlaying()) loop.Run(App::Main::AppCleaner::StartAsync());
    stage.ExitGame();
    loop.Pass(2);
    return GetRoots();
  }

  const std::string assets = stage.GetStorage() + "/app/base.apk/assets/";
};

TEST_F(OwnAppTest, TheBundleAndTheStandaloneProcedureStartTheGameAndLeaveNothing) {
  const Lines roots = Boot();
  rt::BuildConstants::Get().hasAssetDelivery = true;
  Start("BundleLaunchProcedure");
  WaitFor("hall");
  rt::New<rt::PackStore>(stage.GetStorage() + "/store", stage.GetHost())->Offer("s1.slow", {{}, 100});
  GoogleAssetDelivery::AssetsInfo = {{"s1.slow", "1.0.0", "on-demand"}};
  const auto pack = GoogleAssetDelivery::StartDownload("s1.slow");
  loop.Pass(1);
  EXPECT_FALSE(pack->IsDone());
  EXPECT_EQ(End(), roots);
  EXPECT_TRUE(pack->IsDone());
  EXPECT_EQ(Count("bundle/pauseDownload"), 2u);

  rt::BuildConstants::Get().isStandalone = true;
  Start("StandaloneLaunchProcedure");
  WaitFor("hall");
  EXPECT_EQ(GoogleAssetDeliveryModule::GetModules().size(), 2u);
  EXPECT_TRUE(ZQV::Cheat::Invoke("NIMBO", "打印正在下载的子包文件"));
  Launch("pond");
  SubAppSystem::GetCurrentSubApp()->GetCaster()->Send(Kestrum::Nimbo::SubAppSys::MessageNames::Quit);
  WaitFor("hall");
  Launch("pond");
  EXPECT_TRUE(ZQV::Cheat::Invoke("NIMBO", "返回首场景") && ZQV::Scene::HasSession());
  WaitFor("pond");
  EXPECT_TRUE(ZQV::Cheat::Invoke("NIMBO", "返回单品"));
  WaitFor("hall");
  // This game leaves the end of its world to the clean-up.
  using Kestrum::Nimbo::SimWorld::SimWorldMan;
  SimWorldMan::RunSetupProcedure(nullptr, nullptr, nullptr);
  EXPECT_EQ(End(), roots);
  EXPECT_FALSE(SimWorldMan::GetRoot());
}

TEST_F(OwnAppTest, TheTestersAppStartsTheReviewGameWithItsQuestions) {
  // The pond's content plays the review game.
  const std::string folder = stage.GetStorage() + "/files/subapp/" + UE::SUBAPP_ID, catalog = folder + "/catalog.json";
  Copy("pond", folder);
  rt::File::WriteAllText(catalog, rt::Replace(rt::File::ReadAllText(catalog), R"("appId": "pond")",
                                              std::string(R"("appId": ")") + UE::SUBAPP_ID + '"'));
  const Lines roots = Boot("ue");
  Start("UELaunchProcedure");
  ASSERT_TRUE(UE::GetConfig());
  EXPECT_EQ(UE::GetConfig()->questions, Lines(3, "尚未填写ue-data.json"));
  WaitFor(UE::SUBAPP_ID);
  EXPECT_TRUE(rt::SceneObject::Find("/Frog"));
  EXPECT_EQ(End(), roots);
}

TEST_F(OwnAppTest, ADevelopersRunStartsOnTheOpenSceneWithTheProjectsSettings) {
  const Lines roots = Boot();
  rt::Application::Get().isEditor = true;
  const std::string project = App::Main::DevModeLaunchProcedure::ProjectFolder = stage.GetStorage() + "/project";
  Start("DevModeLaunchProcedure");
  loop.Pass(1);
  EXPECT_TRUE(SubAppSystem::GetLoadedSubApps().empty());
  End();

  rt::SceneManager::SetActiveScene(rt::SceneManager::CreateScene("Workbench"));
  Start("DevModeLaunchProcedure");
  loop.Step();
  EXPECT_TRUE(log.Contains("子包配置文件不存在") && !App::Main::DevModeSubAppLoader::NoSceneSwitching);
  End();
  log.Clear();

  const std::string folder = project + "/Assets/Hotfix/~Config/";
  rt::Directory::Create(folder);
  rt::File::WriteAllText(folder + "app.settings.json",
                         R"({"entries":[{"label":"Hall","resKey":"scenes/hall.scene"}]})");
  rt::File::WriteAllText(folder + "launchOptions.json", R"({"who":"all"})");
  rt::File::WriteAllText(folder + "launchOptions.dev.json", R"({"who":"me"})");
  rt::SceneManager::SetActiveScene(rt::SceneManager::CreateScene("Workbench"));
  Start("DevModeLaunchProcedure");
  ASSERT_TRUE(loop.RunUntil([&] { return log.Contains("当前场景未配置Addressable资源路径"); }));
  EXPECT_EQ(rt::SceneManager::GetActiveScene()->GetName(), "Workbench");
  EXPECT_EQ(SubAppSystem::GetCurrentSubApp()->GetLaunchArgs()->Options->at("who")->AsString(), "me");
  EXPECT_EQ(ZQV::Scene::GetGoBackManager()->GetCurrent()->GetSceneName(), "scenes/hall.scene");
  loop.Pass(1);
  EXPECT_EQ(End(), roots);
}

}  // namespace
}  // namespace test
