#include "games/storybook/StoryScene.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Describe.h"
#include "engine/scene/content/Copy.h"

namespace Storybook {

using Kestrum::Nimbo::Story::StoryVideoPlayerManager;

rt::Ref<StoryVideoPlayerManager> StoryScene::AddPlayer() {
  const auto model = Hotfix::Core::AppCore::GetRes()->Load<rt::SceneObject>("storybook/player.template");
  return rt::Copy(model->GetResult<rt::SceneObject>())->GetComponent<StoryVideoPlayerManager>();
}

RT_CLASS(StoryScene, RT_BASES(Hotfix::Core::HotfixScene));

}  // namespace Storybook
