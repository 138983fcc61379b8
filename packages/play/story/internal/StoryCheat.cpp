/*
 * Draws two tester buttons and acts on a press in the same GUI call. One clears the music and
 * moves the film near its end, if fast forward is on; the other unlocks the story and its progress
 * bar.
 */
#include "play/story/internal/StoryCheat.h"

#include "engine/core/Describe.h"
#include "engine/device/Screen.h"
#include "engine/ui/Gui.h"
#include "play/story/StoryBgmManager.h"
#include "play/story/StoryModel.h"
#include "play/story/StoryVideoPlayerManager.h"
#include "play/story/VideoPlayerManager.h"

namespace Kestrum::Nimbo::Story {

void StoryCheat::OnImmediateGui() {
  const int width = rt::Screen::Get().width, height = rt::Screen::Get().height;
  // On 1920 by 1200 pixels each button is 160 by 150, with tops at 400 and 800.
  auto isPressed = [&](const char* label, int top) {
    return rt::Gui::Button({float(width - width / 12), float(top), float(width / 12), float(height / 8)}, label);
  };
  if (isPressed("快进", height / 2 - height / 6) && StoryVideoPlayerManager::GetIns()->IsFastForward()) {
    StoryBgmManager::GetIns()->ClearBgm();
    VideoPlayerManager::GetIns()->SetToEnd();
  }
  if (!isPressed("全解锁", height / 2 + height / 6)) return;
  // Set before the search, so it holds also without controls in the scene.
  StoryModel::HasUnlock = true;
  const auto controls = rt::SceneManager::FindComponent<StoryVideoPlayerUI>();
  if (!controls || !controls->GetStoryProgressBar()) return;
  controls->GetStoryProgressBar()->Unlock();
  controls->GetStoryProgressBar()->GetSceneObject()->SetActive(true);
}

RT_CLASS(StoryCheat, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Nimbo::Story
