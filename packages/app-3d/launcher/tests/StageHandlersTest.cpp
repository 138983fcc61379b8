#include "app-3d/launcher/StageHandlers.h"

#include "app-3d/launch-procedures/BundlePreloadingResLoader.h"
#include "engine/assets/Assets.h"
#include "engine/audio/AudioListener.h"
#include "sub-apps/sub-app-system/tests/Launcher.h"

namespace launch_test {

TEST_F(Launches, BesideAnotherGameLeaveItItsContentAndItsVolume) {
  ::App::Main::AddStageHandlers();
  SubAppSystem::SubAppResPreloader = New<::App::Main::BundlePreloadingResLoader>();
  Launch("cove");
  rt::AudioListener::SetVolume(0.25f);
  Launch("mill", SubAppLaunchMode::Multiple);
  EXPECT_EQ(rt::AudioListener::GetVolume(), 0.25f);
  EXPECT_TRUE(rt::Assets::Find("Cave.scene", "cove"));
  loop.Run(SubAppSystem::UnloadAsync("mill"));
  EXPECT_TRUE(rt::Assets::Find("Cave.scene", "cove") && !rt::Assets::Find("Cave.scene", "mill"));
  loop.Run(SubAppSystem::UnloadAsync("cove"));
  EXPECT_TRUE(rt::Assets::GetCatalogs().empty());
}

}  // namespace launch_test
