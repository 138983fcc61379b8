#include "play/story/StoryProgressBar.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/ui/UIImage.h"
#include "play/story/StoryModel.h"
#include "play/story/StoryVideoPlayerEvent.h"
#include "play/story/StoryVideoPlayerManager.h"
#include "scene-tools/gestures/GesturesExtension.h"

namespace Kestrum::Nimbo::Story {

void StoryInteractiveNode::OnStarted() {
  for (const char* name : {"BackGround", "Icon"})
    if (const auto child = Grey->GetTransform()->Find(name)) child->GetSceneObject()->SetActive(false);
}

void StoryInteractiveNode::SetSprite(const rt::Ref<rt::Sprite>& light) {
  for (const auto& icon : {Light->GetTransform()->Find("Icon"), Chosed->GetTransform()->Find("Scale/Icon")}) {
    const auto image = icon->GetComponent<rt::UIImage>();
    image->SetSprite(light);
    image->SetNativeSize();
  }
}

void StoryInteractiveNode::SetState(int32_t state) {
  Grey->SetActive(state == kLocked);
  Light->SetActive(state == kReached);
  Chosed->SetActive(state == kChosen);
}

void StoryProgressBar::OnStarted() {
  StoryVideoPlayerEvent::GetIns()->VideoStartPlayEvent.Add({rt::WeakRef(this), &StoryProgressBar::VideoStartPlay});
  _storyInteractiveNodes =
      GetTransform()->Find("InteractiveNodes")->GetSceneObject()->GetComponentsInChildren<StoryInteractiveNode>();
  const int32_t progress = StoryModel::GetProgress();
  StoryModel::HasUnlock = StoryModel::IsCompleteAllInteractive = false;
  const auto& segments = StoryVideoPlayerManager::GetIns()->InteractiveParameters;
  size_t count = 0;
  for (int32_t index = 0; index < int32_t(segments.size()); ++index) {
    if (segments[index].BigInteractiveName.empty()) continue;
    if (count >= std::min(_storyInteractiveNodes.size(), InteractiveLightSprites.size())) {
      rt::LogError("The progress bar has no node or no picture for " + segments[index].BigInteractiveName + ".");
      break;
    }
    const auto node = _storyInteractiveNodes[count];
    node->SetSprite(InteractiveLightSprites[count++]);
    node->GetSceneObject()->SetName(std::to_string(index));
    Gestures::GesturesExtension::OnDown(node->GetSceneObject(), rt::Action<>([this, node = node.Get()] {
                                          DownInteractiveNodeEvent.Raise(node->GetSceneObject());
                                        }));
    StoryModel::IsCompleteAllInteractive = index < progress;
    StoryModel::HasUnlock |= index < progress;
  }
  for (; _storyInteractiveNodes.size() > count; _storyInteractiveNodes.pop_back())
    _storyInteractiveNodes.back()->GetSceneObject()->SetActive(false);
  ShowProgress();
  GetSceneObject()->SetActive(StoryModel::HasUnlock);
}

void StoryProgressBar::VideoStartPlay(int32_t videoIndex) {
  StoryModel::SaveProgress(videoIndex);
  ShowProgress();
}

void StoryProgressBar::ShowProgress() {
  const int32_t progress = StoryModel::GetProgress();
  for (const auto& node : _storyInteractiveNodes)
    node->SetState(node->GetSegment() < progress ? StoryInteractiveNode::kReached : StoryInteractiveNode::kLocked);
}

RT_CLASS(StoryInteractiveNode, RT_BASES(rt::Behaviour), RT_FIELD(Grey), RT_FIELD(Light), RT_FIELD(Chosed));
RT_CLASS(StoryProgressBar, RT_BASES(rt::Behaviour), RT_FIELD(InteractiveLightSprites));

}  // namespace Kestrum::Nimbo::Story
