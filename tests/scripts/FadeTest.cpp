// Scripts, the audio service and the app's launcher each have a kind of ease. Here they meet.
#include <gtest/gtest.h>

#include "app-3d/launcher/ZQVLauncher.h"
#include "scripting/quilox/lib/instructions/audio/AudioOptions.h"
#include "scripting/quilox/lib/motions/Easing.h"
#include "services/zqv/EaseEvaluatorManager.h"

namespace Quillfox::Lib {

TEST(ScriptedFade, FollowsItsEases) {
  using ZQV::EaseEvaluatorManager;
  EaseEvaluatorManager::Add(rt::New<App::Main::AppEaseEvaluator>());
  auto fades = rt::New<Audio::FadeOptionsProxy>();
  fades->fadeInTime = fades->fadeOutTime = VRef::Basic::Float(1);
  fades->fadeInOption = NewEaseRef(Ease::InQuad);
  fades->fadeOutOption = NewEaseRef(Ease::InCubic);
  EXPECT_FLOAT_EQ(EaseEvaluatorManager::Evaluate(fades->GetFadeOptions()->FadeInOption, 0, 1, 0.5f), 0.25f);
  EXPECT_FLOAT_EQ(EaseEvaluatorManager::Evaluate(fades->GetFadeOptions()->FadeOutOption, 1, 0, 0.5f), 0.875f);
  fades->fadeInOption = rt::New<EaseEvalRef>();
  EXPECT_TRUE(fades->GetFadeOptions()->FadeInOption.IsEmpty());
}

}  // namespace Quillfox::Lib
