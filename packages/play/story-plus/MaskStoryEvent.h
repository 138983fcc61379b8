#pragma once
#include "engine/core/Event.h"

namespace Kestrum::Nimbo::StoryPlus {

class VideoData;

// What happens in a story. The dealer listens to all but the first two, which are for the story's own code. All
// listeners go with the story's scene.
class MaskStoryEvent {
  using Segment = const rt::Ref<VideoData>&;

 public:
  static constexpr const char* MASK_INTERACTIVE_BACK = "story_mask_interactive_back";

  static inline rt::Event<> VideoStartPlayAction, VideoEndPlayAction;
  // A film has ended. The call that comes with it preloads the next one.
  static inline rt::Event<Segment, const rt::Action<>&> LoopPointReachedEnterMaskInteractiveAction,
      LoopPointReachedEnterBigInteractiveAction;
  static inline rt::Event<Segment> LoopPointReachedVideoAction;
  // The back button was pressed in a segment of that type.
  static inline rt::Event<> StoryExitGameVideoAction, StoryExitGameMaskGameAction, StoryExitGameSmalleInterAction,
      StoryExitGameBigInterAction;
  static inline rt::Event<> StoryCompletedAction;

  // Ends a mask interaction. The next film begins at once, and the scene stays over it for so many seconds.
  static void MaskInteractiveBack(float delayUnloadScene);
  static void CleanAction();
};

// Tells both analytics services.
class StoryPlusEventCollect {
 public:
  static void Sends(const std::string& id, const std::string& desc);
  static void Sends(const std::string& id, const std::string& desc1, const std::string& desc2);
  // These send what the author has set for the present segment, if anything.
  static void VideoBeginPlay();
  static void VideoEndPlay();
};

}  // namespace Kestrum::Nimbo::StoryPlus
