/*
 * Passes what happens in a story to the analytics: a segment's start is looked up by its number,
 * the entry into a big interaction by its name, and the text found goes to both services under
 * `ID`.
 */
#include "play/story/StoryVideoPlayerEvent.h"

#include "engine/core/Describe.h"
#include "services/analytics/Analytics.h"

namespace Kestrum::Nimbo::Story {

void StoryEventCollectManager::OnAwake() {
  StoryVideoPlayerEvent::GetIns()->VideoStartPlayEvent.Add(
      {rt::WeakRef(this), &StoryEventCollectManager::VideoStartPlay});
}

void StoryEventCollectManager::VideoStartPlay(int32_t index) {
  // The cast turns -1 into a huge number, so one test refuses both ends; a segment past the list
  // goes unreported.
  if (size_t(index) < VideoEvents.size()) Report(VideoEvents[index]);
}

void StoryEventCollectManager::Report(const std::vector<BigInteractiveEvent>& events, const std::string& name) const {
  const auto found = std::ranges::find(events, name, &BigInteractiveEvent::Name);
  // An unknown name is passed over; of two equal names the first counts.
  if (found != events.end()) Report(found->Event);
}

void StoryEventCollectManager::Report(const std::string& value) const {
  Product::Analytics::GetUmeng()->Event(ID, value);
  Product::Analytics::GetZephra()->Event(ID, value);
}

RT_CLASS(StoryVideoPlayerEvent, RT_BASES(rt::Behaviour));
RT_CLASS(BigInteractiveEvent, RT_FIELD(Name), RT_FIELD(Event));
RT_CLASS(StoryEventCollectManager, RT_BASES(rt::Behaviour), RT_FIELD(ID), RT_FIELD(Desc), RT_FIELD(ClickID),
         RT_FIELD(ClickDesc), RT_FIELD(VideoEvents), RT_FIELD(BigInteractiveEvents),
         RT_FIELD(ClickBigInteractiveEvents));

}  // namespace Kestrum::Nimbo::Story
