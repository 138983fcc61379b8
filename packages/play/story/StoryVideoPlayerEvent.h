#pragma once
#include "engine/core/Event.h"
#include "play/story/MonoSingleton.h"

namespace Kestrum::Nimbo::Story {

// What happens to the story, for the progress bar, the music, the analytics and the story's own code. Numbers are those
// of segments, from 0; texts are the names of big interactions.
class StoryVideoPlayerEvent : public MonoSingleton<StoryVideoPlayerEvent> {
  RT_OBJECT(StoryVideoPlayerEvent)
  rt::Event<> PlayEvent, PauseEvent;
  rt::Event<int32_t> VideoStartPlayEvent, LoopPointReachedEvent, EnterSmallInteractiveEvent;
  rt::Event<double> VideoPlayProgressEvent;  // ten times a second, with the seconds of the present film
  rt::Event<const std::string&> EnterBigInteractiveEvent, BigInteractiveExitEvent, BigInteractiveCompleteEvent;
  rt::Event<const std::string&> BigInteractiveBackEvent;  // only the story's own code raises it

  // Where one of these has listeners, they take the place of the round mask in that step. A listener that closes the
  // screen calls the action that it gets when it is done.
  rt::Event<rt::Action<>> EnterMaskShrinkEvent, ExitMaskShrinkEvent;
  rt::Event<> EnterMaskExpandEvent, ExitMaskExpandEvent;
};

struct BigInteractiveEvent {
  RT_RECORD(BigInteractiveEvent)
  std::string Name, Event;
};

// Reports the starts of segments and the entries into big interactions to the analytics, all under `ID`.
class StoryEventCollectManager : public MonoSingleton<StoryEventCollectManager> {
  RT_OBJECT(StoryEventCollectManager)
  std::string ID;
  std::string Desc, ClickID, ClickDesc;  // notes for the authors
  std::vector<std::string> VideoEvents;  // by segment
  std::vector<BigInteractiveEvent> BigInteractiveEvents, ClickBigInteractiveEvents;

  void VideoEnterBigInteractive(const std::string& bigInteractiveName) {
    Report(BigInteractiveEvents, bigInteractiveName);
  }
  void ClickEnterBigInteractive(const std::string& bigInteractiveName) {
    Report(ClickBigInteractiveEvents, bigInteractiveName);
  }

 protected:
  void OnAwake() override;

 private:
  void VideoStartPlay(int32_t index);
  void Report(const std::vector<BigInteractiveEvent>& events, const std::string& name) const;
  void Report(const std::string& value) const;
};

}  // namespace Kestrum::Nimbo::Story
