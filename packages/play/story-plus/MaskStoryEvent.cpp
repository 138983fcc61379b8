#include "play/story-plus/MaskStoryEvent.h"

#include "engine/core/StateReset.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryModel.h"
#include "services/analytics/Analytics.h"

namespace Kestrum::Nimbo::StoryPlus {

using Product::Analytics;

static const rt::StateReset reset([] { MaskStoryEvent::CleanAction(); });

void MaskStoryEvent::MaskInteractiveBack(float delayUnloadScene) {
  Story::StoryEvent::GetStoryCaster()->Send(MASK_INTERACTIVE_BACK, delayUnloadScene);
}

void MaskStoryEvent::CleanAction() {
  for (auto* event :
       {&VideoStartPlayAction, &VideoEndPlayAction, &StoryExitGameVideoAction, &StoryExitGameMaskGameAction,
        &StoryExitGameSmalleInterAction, &StoryExitGameBigInterAction, &StoryCompletedAction})
    event->Clear();
  LoopPointReachedEnterMaskInteractiveAction.Clear();
  LoopPointReachedEnterBigInteractiveAction.Clear();
  LoopPointReachedVideoAction.Clear();
}

void StoryPlusEventCollect::Sends(const std::string& id, const std::string& desc) {
  Analytics::GetUmeng()->Event(id, desc, std::nullopt);
  Analytics::GetZephra()->Event(id, desc);
}

void StoryPlusEventCollect::Sends(const std::string& id, const std::string& desc1, const std::string& desc2) {
  Analytics::GetUmeng()->Event(id, desc1, desc2);
  Analytics::GetZephra()->Event(id, desc1, desc2);
}

void StoryPlusEventCollect::VideoBeginPlay() {
  const auto segment = MaskVideoManager::GetIns()->GetCurrentSegment();
  if (segment && segment->NeedSendEnterEvent && segment->NeedSendEnterEventInside)
    Sends(segment->EnterEventData, segment->EnterEventDetail);
}

void StoryPlusEventCollect::VideoEndPlay() {
  const auto segment = MaskVideoManager::GetIns()->GetCurrentSegment();
  if (segment && segment->NeedSendQuitEvent && segment->NeedSendQuitEventInside)
    Sends(segment->QuitEventData, segment->QuitEventDetail);
}

}  // namespace Kestrum::Nimbo::StoryPlus
