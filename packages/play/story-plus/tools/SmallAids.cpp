#include "engine/audio/AudioListener.h"
#include "engine/core/Describe.h"
#include "engine/device/Screen.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/Gui.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story/StoryModel.h"

namespace Kestrum::Nimbo::StoryPlus {

// Stands beside the listener of an interaction's scene, and deactivates its object when another one listens already.
class MaskAudioListence : public rt::Behaviour {
  RT_OBJECT(MaskAudioListence)
  void OnStarted() override {
    if (rt::SceneManager::FindComponents<rt::AudioListener>().size() > 1) GetSceneObject()->SetActive(false);
  }
};
RT_CLASS(MaskAudioListence, RT_BASES(rt::Behaviour));

// In a debug build, a button that lights all markers of the story. Nothing is saved.
class MaskStoryCheat : public rt::Behaviour {
  RT_OBJECT(MaskStoryCheat)
  void OnImmediateGui() override {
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
};
RT_CLASS(MaskStoryCheat, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Nimbo::StoryPlus
