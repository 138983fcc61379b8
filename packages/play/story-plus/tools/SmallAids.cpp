#include "play/story-plus/tools/SmallAids.h"

#include "engine/audio/AudioListener.h"
#include "engine/core/Describe.h"
#include "engine/device/Screen.h"
#include "engine/ui/Gui.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

void MaskAudioListence::OnStarted() {
  if (rt::SceneManager::FindComponents<rt::AudioListener>().size() > 1) GetSceneObject()->SetActive(false);
}

void MaskStoryCheat::OnImmediateGui() {
  if (!Story::StoryModel::IsDebug()) return;
  const int width = rt::Screen::Get().width, height = rt::Screen::Get().height;
  if (!rt::Gui::Button({float(width - width / 12), float(height / 2), float(width / 12), float(height / 8)},
                       "一键解锁"))
    return;
  const auto& segments = MaskStoryManager::GetIns()->InteractiveParameters;
  for (const auto& segment : segments) {
    if (segment->HasScene()) segment->InteractivePersistence = true;
    MaskUIStoryManager::GetIns()->InitSlideSet(segments);
  }
}

RT_CLASS(MaskAudioListence, RT_BASES(rt::Behaviour));
RT_CLASS(MaskStoryCheat, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Nimbo::StoryPlus
