/*
 * Installs a published sub-app while the loading cover shows the progress, from hiding the old
 * scene to the cover's removal. The test loop drives both: each check of its condition copies the
 * installation's progress to the cover and notes how full the bar is.
 */
#include "app-3d/app-services/DefaultLoadingAnimation.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Image.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Transform.h"
#include "engine/ui/UIImage.h"
#include "foundation/core3d/CoreToken.h"
#include "sub-apps/downloads/tests/ContentServer.h"

namespace App::Main {
namespace {

class InstallCoverTest : public test::ContentServer {
 protected:
  InstallCoverTest() { Kestrum::Zaziv::Core3D::CoreToken::Initialize(); }
  ~InstallCoverTest() override {
    rt::RenderLoop::Reset();
    rt::Screen::Get() = rt::Screen();
  }
};

TEST_F(InstallCoverTest, TheCoverShowsHowFarAnInstallationIs) {
  rt::Screen::Get().width = 960;
  rt::Screen::Get().height = 540;
  Publish({"hall"}, "1.0.0");
  StartApp();
  auto cover = rt::New<DefaultLoadingAnimation>();
  loop.Run(cover->CurrentToLoadingPhase());
  auto entry = Add("hall");
  // Holds each different fill once, in rising order. More than two of them prove that the bar also
  // stood between empty and full, and the last is the greatest.
  std::set<float> shown;
  auto bar = rt::SceneObject::Find("Canvas")->GetTransform()->Find("Progress/Fill")->GetComponent<rt::UIImage>();
  const char* folder = std::getenv("PICTURES");
  ASSERT_TRUE(loop.RunUntil(
      [&] {
        cover->SetProgress(entry->GetProgress());
        shown.insert(bar->GetFillAmount());
        if (folder && entry->GetProgress() > 0.3f && entry->GetProgress() < 1) {
          rt::GraphicsDevice::Get();
          loop.Pass(1.5);
          rt::WritePng(rt::GraphicsDevice::Get().ReadPixels(rt::TargetId::CameraTarget()),
                       std::string(folder) + "/installing.png");
          // The picture is taken once. Returning false has the condition run again, so progress
          // made during the 1.5 s reaches the bar before the end is accepted.
          folder = nullptr;
          return false;
        }
        return entry->IsDone();
      },
      20000));
  EXPECT_TRUE(IsPlayable("hall"));
  EXPECT_GT(shown.size(), 2u);
  EXPECT_EQ(*shown.rbegin(), 1);
  loop.Run(cover->TargetPhaseComplete());
  loop.Pass(1);
  EXPECT_FALSE(rt::SceneObject::Find("Canvas"));
}

}  // namespace
}  // namespace App::Main
