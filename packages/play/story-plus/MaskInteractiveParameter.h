#pragma once
#include "engine/core/Enum.h"
#include "engine/core/Event.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::StoryPlus {

// What follows a segment's film: the next film; a scene over its dimmed last picture; nothing, for it loops while an
// object takes the child's input; or a scene in its place.
enum class InteractiveType : int32_t { 播视频 = 0, 遮罩互动 = 1, 小互动 = 2, 大互动 = 3 };
RT_ENUM(InteractiveType, 播视频, 遮罩互动, 小互动, 大互动)
inline constexpr InteractiveType kPlainVideo = InteractiveType::播视频, kMaskInteraction = InteractiveType::遮罩互动,
                                 kLittleInteraction = InteractiveType::小互动,
                                 kBigInteraction = InteractiveType::大互动;

// One segment of a story, as its author writes it.
class MaskInteractiveParameter : public rt::Object {
  RT_OBJECT(MaskInteractiveParameter)
  bool IsFoldout = true;
  StoryPlus::InteractiveType InteractiveType = kPlainVideo;
  std::string VideoName;
  float VideoLenth = 0;  // seconds
  bool IsUseUrl = false;

  // The panel that opens a part of a lesson after the film, and what the analytics hear when the story comes to it by
  // itself (Enter) or by a jump (Click), if they do (Maidian).
  bool IsUseLessonsJump = false;
  rt::Ref<rt::SceneObject> LessonsJumpsceneObject;
  std::string EnterLessonsJumpKey, EnterLessonsJumpValue;
  bool EnterLessonsJumpMaidian = false;
  std::string ClickLessonsJumpKey, ClickLessonsJumpValue;
  bool ClickLessonsJumpMaidian = false;

  bool IsUseTransiction = false;
  rt::Ref<rt::SceneObject> TransictionObject;  // has a TransictionBase
  std::string MaskSceneName, LoadLeveSceneUrl;
  // May have a MaskStoryInteractiveBase. The player neither shows nor hides it: the story's code does, in that one's
  // OnEnableAc and OnDisableAc.
  rt::Ref<rt::SceneObject> LittleInteractive;
  std::string BigInteractiveName;

  // The marker on the slide, and the value and id that the analytics hear when it is tapped.
  rt::Ref<rt::SceneObject> InteractSlideShowImage;
  bool IsUseSendOnclikEvent = false;
  std::string InteractSliadShowImageEvent, InteractSlideShowImageEventID;

  bool IsIncludeAddressable = false;
  bool IsNeedDownLoadVideo = false;
  std::string ProjectName;
  std::vector<std::string> NeedDownLoadVideoList;  // the films that its interaction's scene shows

  // The id and value that the analytics hear when the film starts and ends, where both switches are on.
  bool NeedSendEnterEvent = false, NeedSendEnterEventInside = false;
  std::string EnterEventData, EnterEventDetail;
  bool NeedSendQuitEvent = false, NeedSendQuitEventInside = false;
  std::string QuitEventData, QuitEventDetail;

  bool InteractivePersistence = false;  // its interaction has been completed, on this or an earlier visit
  bool PauseStach = false, StartPauseIsJumpBool = false;

  bool HasScene() const { return InteractiveType == kMaskInteraction || InteractiveType == kBigInteraction; }
  const std::string& GetSceneName() const {
    return InteractiveType == kMaskInteraction ? MaskSceneName : BigInteractiveName;
  }
  void ReadDataInitInteractivePersistence(const std::string& projectName, const std::string& InteractiveName);
  void UpdateInteractivePersistence(const std::string& projectName, const std::string& InteractiveName);
  // Switches the lesson's panel off until ResetIsJump.
  void StartPauseIsJump();
  void ResetIsJump();
};

// Tells the object of a little interaction when its turn begins and ends.
class MaskStoryInteractiveBase : public rt::Behaviour {
  RT_OBJECT(MaskStoryInteractiveBase)
  rt::Event<> OnEnableAc, OnDisableAc;
  virtual void OnEnableInteractive() { OnEnableAc.Raise(); }
  virtual void OnDisableInteractive() { OnDisableAc.Raise(); }
};

}  // namespace Kestrum::Nimbo::StoryPlus
