#pragma once
#include <map>

#include "services/zqv/cast/Cast.h"
#include "services/zqv/save/Save.h"

namespace Kestrum::Nimbo::Story {

// How interactions and the story's player talk to each other.
class StoryEvent {
 public:
  static constexpr const char* LITTLE_INTERACTIVE_COMPLETE = "story_little_interactive_complete";
  static constexpr const char* BIG_INTERACTIVE_BACK = "story_big_interactive_back";
  static constexpr const char* VIDEO_START_PLAY = "video_start_play";  // on the default caster
  static constexpr const char* kCasterName = "StoryCaster";

  // When it is set, the next exit calls it instead of asking the sub-app to quit, and clears it.
  static inline rt::Action<> CustomExitEvent;

  static rt::Ref<::ZQV::Cast::ICaster> GetStoryCaster() { return ::ZQV::Cast::Get(kCasterName); }
  static void LittleInteractiveComplete();
  // Returns to the story. An interaction whose scene runs alone asks its sub-app to go back.
  static void BigInteractiveBack();
};

// What the running story keeps beyond one segment.
class StoryModel {
 public:
  static constexpr const char* PROGRESS_KEY = "progress";  // in GetData(): the highest segment that has begun
  // A flag in ZQV::TempData: the story was seen to its end. Reading takes it away.
  static constexpr const char* COMPLETE_STATE = "complete_state";

  static inline bool ButtonState = false;               // the controls take presses
  static inline bool IsCompleteAllInteractive = false;  // the last big interaction had been reached at the start
  static inline bool HasUnlock = false;                 // one has been reached, so that the progress bar may show
  // For each big interaction's scene, the full name of its sub-scene class. The story's own code fills it.
  static inline std::map<std::string, std::string> TypeMapping;

  static bool IsDebug();
  // Returns the running story's saved region.
  static rt::Ref<::ZQV::Save::IRegion> GetData();
  static int32_t GetProgress() { return GetData()->GetValue<int32_t>(PROGRESS_KEY); }
  // Keeps the highest.
  static void SaveProgress(int32_t reached) {
    if (GetProgress() < reached) GetData()->SetValue(PROGRESS_KEY, reached);
  }
  // Returns where the running story has that film, in the device's language by default; "" when it has none.
  static std::string GetVideoPath(const std::string& filename, const std::string& language = {});
  static void AddTypeMapping(const std::string& sceneResKey, const std::string& typeName) {
    TypeMapping[sceneResKey] = typeName;
  }
  static void ClearTypeMapping() { TypeMapping.clear(); }

  // Tells the analytics that a story was seen to its end.
  static void ReportCompletion();
  // Tells the app whether the story was completed, and leaves it.
  static void Exit(bool complete);
};

}  // namespace Kestrum::Nimbo::Story
