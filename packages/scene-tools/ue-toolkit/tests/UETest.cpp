/*
 * Runs the toolkit against a real scene manager, save regions and overlay, with a test loop that
 * moves time on. Each test starts in the test mode through the app type "ue", and the first
 * switches it off to see that nothing is recorded. The overlay test is one long sequence in which
 * each step builds on the records and scenes left by those before it, so its steps can't be
 * reordered.
 */
#include "engine/assets/Resources.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Text.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/union/DizerUzevudu.h"
#include "scene-tools/ue-toolkit/Statistics.h"
#include "scene-tools/ue-toolkit/UE.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::UEToolkit {
namespace {

using rt::SceneManager;
using Zaziv::Core3D::AppCfg3D;
using Type = Statistics::DisplayType;

// The members below are built before SetUp and destroyed after TearDown, so loop, folders and log
// capture are there during the clean-up as well.
class UETest : public testing::Test {
 protected:
  void SetUp() override {
    Zaziv::DizerUzevudu::InitNativeHandler();
    Zaziv::Core3D::CoreObject::Initialize();
    ZQV::Impl::ModuleSteps::AddStarts();
    AppCfg3D::Default = rt::New<AppCfg3D>();
    AppCfg3D::Default->appType = "ue";
  }
  void TearDown() override { ZQV::Impl::Cleaner::Execute(); }
  // GetIns creates the overlay when there is none, so a test that asks whether one exists must not
  // call this first.
  static std::string Shown() { return StatisticsDisplay::GetIns()->GetComponentInChildren<rt::Text>()->GetText(); }

  rt::TestLoop loop;
  test::TempAppFolders folders;
  rt::LogCapture log;
};

TEST_F(UETest, OutsideTheModeNothingHappens) {
  AppCfg3D::Default->appType = "world";
  UE::Startup(Config{"late"});
  Statistics::Count("A");
  EXPECT_FALSE(UE::GetConfig() || StatisticsDisplay::GetHasIns() || !Statistics::GetData().empty());
  // Turning the mode on afterwards doesn't bring the start back: "later" is ignored, and the
  // fallback title appears.
  AppCfg3D::Default->appType = "ue";
  UE::Startup(Config{"later"});
  EXPECT_EQ(UE::GetConfig()->title, "资源加载失败") << "only the first start counts";
}

TEST_F(UETest, TheQuestionnaireComesFromJson) {
  // Blank text and JSON that breaks off both give none.
  EXPECT_FALSE(Config::LoadFromJson(" ") || Config::LoadFromJson("{\"title\""));
  UE::Startup(Config::LoadFromJson(R"({"title":"How was it?","questions":["a","b"],"other":1})"));
  EXPECT_EQ(UE::GetConfig()->questions, (std::vector<std::string>{"a", "b"}));
  EXPECT_TRUE(StatisticsDisplay::GetHasIns());
  const SubAppSys::SubAppEntryData entries[] = {{"", "a_ue.engine"}, {"", "b.engine"}};
  EXPECT_EQ(UEUtil::GetNormalSceneResKey(entries), "b.engine");
  // The span covers the first entry alone, which belongs to the mode, so no key is left to return.
  EXPECT_FALSE(UEUtil::GetNormalSceneResKey({entries, 1}));
}

// Each app gets the same launch arguments, so the test can prepare the next launch through them
// and read afterwards which entry was chosen.
struct ReviewLoader : rt::Object, SubAppSys::ISubAppLoader {
  RT_LOCAL_OBJECT(ReviewLoader, SubAppSys::ISubAppLoader)
  rt::Ref<SubAppSys::SubApp> LoadApp(const std::string& appId, SubAppSys::SubAppLaunchMode mode) override {
    args->AppId = appId;
    return rt::New<SubAppSys::SubApp>(appId, mode, args);
  }
  rt::Ref<SubAppSys::SubAppLaunchArgs> args = rt::New<SubAppSys::SubAppLaunchArgs>();
};

TEST_F(UETest, TheReviewGameIsEnteredByItsLastEntry) {
  auto loader = rt::New<ReviewLoader>();
  SubAppSys::SubAppSystem::SetSubAppLoader(loader);
  // No setting has been given yet, so the launch throws inside the task, and the test finds the
  // message in the log.
  UE::GoToReviewScene();
  loop.Step();
  EXPECT_TRUE(log.Contains("s997.module-user-experience has no entry"));
  loader->args->NoSceneSwitching = true;
  loader->args->AppSetting = Zaziv::Core3D::AppSetting{.entries = {{"", "entrance"}, {"", "questions"}}};
  UE::GoToReviewScene();
  loop.Pass(2);
  EXPECT_EQ(loader->args->EntryResKey, "questions");
  // The failed launch counts as well, because the play is counted before the sub-app is created.
  EXPECT_EQ(Statistics::GetData().at(0).count, 2);
}

TEST_F(UETest, TheOverlayListsTheRecordsOfTheScene) {
  auto first = SceneManager::CreateScene("S1"), second = SceneManager::CreateScene("S2");
  SceneManager::SetActiveScene(first);
  Statistics::Keyword("A");
  EXPECT_EQ(Shown(), "A");
  Statistics::Count("A");
  // Keyword after Count must leave the count at 1.
  Statistics::Keyword("A");
  Statistics::Count("B", Type::Any, true);
  // This record is filed under the entrance scene, so it is saved but missing from the list of S1.
  UE::DoEnd();
  EXPECT_EQ(Shown(), "A: 1\nB: 1");
  SceneManager::SetActiveScene(second);
  // The redraw waits for a time of 1. At 0.9 the list of S1 is still shown, and at 1.2 it has been
  // replaced.
  loop.Pass(0.9);
  EXPECT_EQ(Shown(), "A: 1\nB: 1");
  loop.Pass(0.3);
  EXPECT_EQ(Shown(), "B: 1");
  // The custom name makes the entrance scene's records visible, while A stays hidden because it
  // belongs to S1. B is still there, since a change of the active scene deletes nothing.
  Statistics::SetCustomSceneName(Statistics::ENTRANCE_SCENE_NAME);
  UE::DoEnd();
  EXPECT_EQ(Shown(), "B: 1\n完成次数: 2");

  rt::Screen::Get().width = 320;
  rt::Screen::Get().height = 180;
  auto& device = rt::GraphicsDevice::Get();
  rt::New<rt::SceneObject>()->AddComponent<rt::Camera>();
  // The unload deletes B, which was marked, and forgets the custom name. A and the finish counter
  // remain, which makes two records.
  SceneManager::UnloadSceneAsync(first);
  // This is shorter than the redraw delay, so the old text is still on screen when the pixels are
  // read.
  loop.Pass(0.05);
  auto isRed = [](rt::Color32 pixel) { return pixel.r > pixel.b + 40; };
  EXPECT_GT(std::ranges::count_if(device.ReadPixels(rt::TargetId::CameraTarget()).pixels, isRed), 10);
  EXPECT_EQ(Statistics::GetData().size(), 2u);
  EXPECT_EQ(Statistics::GetCurrentSceneName(), "S2");

  Statistics::Count("D");
  Statistics::Count("E", Type::Any, true);
  // E is deleted with the unload, and D is filed under S2, which is no longer the current scene,
  // so the list comes out empty.
  SceneManager::UnloadSceneAsync(second);
  loop.Pass(1.2);
  EXPECT_EQ(Shown(), "") << "when a scene goes, so does its list";

  // The second copy destroys itself on creation, so the reference to it turns empty while the
  // first overlay lives on.
  auto twin = rt::Copy(rt::Resources::Load<rt::SceneObject>("UEToolkit/Display"));
  loop.Step(0.1);
  EXPECT_TRUE(!twin && StatisticsDisplay::GetHasIns());
  EXPECT_TRUE(log.Contains("Singleton \"Kestrum.Nimbo.UEToolkit.StatisticsDisplay\" present!"));
}

}  // namespace
}  // namespace Kestrum::Nimbo::UEToolkit
