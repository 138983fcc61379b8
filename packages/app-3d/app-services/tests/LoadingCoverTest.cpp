/*
 * Follows the loading cover through its life: fading in over the old scene, showing a windmill or
 * a progress bar during the wait, and fading out once the target is ready. Time moves only when a
 * test runs the loop, so the checks can fall between the steps of an animation. The cover is found
 * by the name of its canvas, and a missing canvas means that it is gone.
 */
#include "app-3d/app-services/DefaultLoadingAnimation.h"
#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Image.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/Transform.h"
#include "engine/ui/CanvasGroup.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreToken.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace App::Main {
namespace {

using Kestrum::Zaziv::Core3D::CoreObject;
using Kestrum::Zaziv::Core3D::CoreToken;

class LoadingCoverTest : public testing::Test {
 protected:
  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders folders;
  // Made before the constructor's body runs, so creating a cover may not depend on the screen size
  // or the core object set there.
  rt::Ref<DefaultLoadingAnimation> cover = rt::New<DefaultLoadingAnimation>();

  LoadingCoverTest() {
    rt::SceneManager::Reset();
    rt::Screen::Get().width = 960;
    rt::Screen::Get().height = 540;
    CoreObject::Initialize();
    CoreToken::Initialize();
  }
  // The log is checked after the scene and render loop are reset, so errors raised while taking
  // them down fail the test too.
  ~LoadingCoverTest() override {
    rt::SceneManager::Reset();
    rt::RenderLoop::Reset();
    rt::Screen::Get() = rt::Screen();
    EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>());
    EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());
  }
  static rt::Ref<rt::Transform> Find(const char* path) {
    auto canvas = rt::SceneObject::Find("Canvas");
    return canvas ? canvas->GetTransform()->Find(path) : nullptr;
  }
  // Needs a cover on the screen; unlike Find(), it does not check for the canvas.
  static float GetAlpha() { return rt::SceneObject::Find("Canvas")->GetComponent<rt::CanvasGroup>()->alpha; }
  // To be looked at: PICTURES names a folder.
  void Draw(const char* name) {
    const char* folder = std::getenv("PICTURES");
    if (!folder) return;
    rt::GraphicsDevice::Get();
    loop.Step();
    rt::WritePng(rt::GraphicsDevice::Get().ReadPixels(rt::TargetId::CameraTarget()), std::string(folder) + "/" + name);
  }
};

TEST_F(LoadingCoverTest, AWindmillTurnsWhileALongWaitGoesOn) {
  rt::Task<> hidden = cover->CurrentToLoadingPhase();
  loop.Step();
  EXPECT_LT(GetAlpha(), 0.1f);
  EXPECT_FALSE(hidden.IsCompleted());
  loop.Run(hidden);
  EXPECT_EQ(GetAlpha(), 1);
  // The sails exist from the start but are scaled to nothing until the wait has grown long.
  EXPECT_EQ(Find("Windmill/Sails")->GetLocalScale().x, 0);
  Draw("cover-short.png");

  loop.Pass(2);
  EXPECT_EQ(Find("Windmill/Sails")->GetLocalScale().x, 1);
  const float before = Find("Windmill/Sails")->GetEulerAngles().z;
  loop.Pass(0.2);
  EXPECT_NE(Find("Windmill/Sails")->GetEulerAngles().z, before);
  // The bar stays hidden until progress is told for the first time.
  EXPECT_FALSE(Find("Progress")->GetSceneObject()->GetActiveSelf());
  Draw("cover-long.png");
  cover->SetProgress(0.65f);
  EXPECT_TRUE(Find("Progress")->GetSceneObject()->GetActiveSelf());
  Draw("cover-progress.png");

  // A switch that begins now goes on under the same cover.
  loop.Run(cover->CurrentToLoadingPhase());
  EXPECT_EQ(rt::SceneManager::GetAllRoots().size(), 2u) << "the core object and one cover";
  loop.Run(cover->TargetPhaseComplete());
  loop.Pass(1);
  EXPECT_FALSE(rt::SceneObject::Find("Canvas"));
}

TEST_F(LoadingCoverTest, AShortWaitEndsWithoutIt) {
  loop.Run(cover->CurrentToLoadingPhase());
  loop.Run(cover->TargetPhaseComplete());
  // After 0.2 s the cover is fading and the windmill has still not appeared; 0.5 s later the
  // canvas is gone. Completing again without a cover must end as well.
  loop.Pass(0.2);
  EXPECT_LT(GetAlpha(), 1);
  EXPECT_EQ(Find("Windmill")->GetLocalScale().x, 0);
  loop.Pass(0.5);
  EXPECT_FALSE(rt::SceneObject::Find("Canvas"));
  loop.Run(cover->TargetPhaseComplete());
}

TEST_F(LoadingCoverTest, NobodyWaitsForACoverAfterTheExit) {
  rt::Task<> hidden = cover->CurrentToLoadingPhase();
  loop.Step();
  // The fade is still under way here. Ending the app's token has to finish the waiting task and
  // take the cover away, or whoever awaits the switch would be stuck.
  CoreToken::ClearEverything();
  loop.Run(hidden);
  EXPECT_FALSE(rt::SceneObject::Find("Canvas"));
  loop.Run(cover->TargetPhaseComplete());
}

}  // namespace
}  // namespace App::Main
