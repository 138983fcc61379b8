#pragma once
#include "engine/core/Event.h"
#include "engine/graphics/Sprite.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::Story {

// A big interaction on the progress bar. Its object is named after its segment's index.
class StoryInteractiveNode : public rt::Behaviour {
  RT_OBJECT(StoryInteractiveNode)
  static constexpr int32_t kLocked = 0, kReached = 1, kChosen = 2;
  // Its looks in these three states. The pictures are at Light/Icon and Chosed/Scale/Icon.
  rt::Ref<rt::SceneObject> Grey, Light, Chosed;

  void SetSprite(const rt::Ref<rt::Sprite>& light);
  void SetState(int32_t state);
  int32_t GetSegment() const { return std::stoi(GetSceneObject()->GetName()); }

 protected:
  void OnStarted() override;
};

// Shows which big interactions the child has reached, and saves how far the story has come. Its nodes lie below its
// child "InteractiveNodes"; those that the story does not need are switched off.
class StoryProgressBar : public rt::Behaviour {
  RT_OBJECT(StoryProgressBar)
  std::vector<rt::Ref<rt::Sprite>> InteractiveLightSprites;  // one for each big interaction
  rt::Event<const rt::Ref<rt::SceneObject>&> DownInteractiveNodeEvent;

  // Marks the whole story as reached.
  void Unlock() { VideoStartPlay(100); }

 protected:
  void OnStarted() override;

 private:
  void VideoStartPlay(int32_t videoIndex);
  void ShowProgress();

  std::vector<rt::Ref<StoryInteractiveNode>> _storyInteractiveNodes;
};

}  // namespace Kestrum::Nimbo::Story
