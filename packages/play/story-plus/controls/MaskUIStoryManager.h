#pragma once
#include "engine/render/Camera.h"
#include "engine/tween/Tween.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "play/story-plus/MaskInteractiveParameter.h"
#include "play/story/MonoSingleton.h"

namespace Kestrum::Nimbo::StoryPlus {

class MaskSlideUIShowImage;
class StoryLessonsProgress;
class VideoData;

// The controls over a story: the back, pause and play buttons, the slide with a marker for each interaction, the
// loading counter, and the dimmer of mask interactions. Parts that a story has no use for may be left out.
class MaskUIStoryManager : public Story::MonoSingleton<MaskUIStoryManager> {
  RT_OBJECT(MaskUIStoryManager)
  using Part = rt::Ref<rt::SceneObject>;
  using Segment = rt::Ref<MaskInteractiveParameter>;

  Part MaskVideo;  // the dimmer, a UIImage
  Part BackButton, PauseButton, PlayButton;
  rt::Event<> PlayAction, PauseAction;
  Part PausePanel;
  float VideoPlayAllTime = 0;  // seconds, without little interactions
  rt::Ref<rt::Text> ShowAlltime, ShowPlaytime;
  Part Slide;
  Part LessonsProgress;                                       // has the StoryLessonsProgress
  Part InteractImageParent, SlideLeftPoint, SlideRightPoint;  // the markers' parent, and the ends of their line
  Part SlideBg;
  rt::Ref<rt::Camera> UICamera;
  Part SlideHandle;
  // Taps fade these in and out; the first one only when an interaction has been completed.
  rt::Ref<rt::CanvasGroup> CanvasGroupNormal, CanvasGroupForward, CanvasGroupForWardThree;
  bool FirstExitGame = false;                    // the story is being left
  bool OnclickImage = false;                     // a jump is under way
  std::vector<rt::Ref<rt::Sprite>> NumberImage;  // the ten digits
  rt::Ref<rt::UIImage> NumberTen, NumberOne;
  Part NumberPercent;
  bool DisableAllButtonClick = false;
  float SlideDownValue = 0;
  int32_t IndexLearn = -1, IndexPratice = -1;  // the segments that open the two parts of a lesson
  bool CanDratSldie = false;
  rt::Action<float> ListenVideoSlideValue;  // hears in every frame which share of the story has been played

  void DownPlayButton();
  void DownPauseButton();
  void DownBackButton(const Part& backButton);
  // Does what the back button means in the present segment.
  void ExitGame();
  // Locks all buttons, bounces this one and then calls `then`, which must see to the lock. Returns none, and leaves the
  // buttons free, when it is moving already; a bounce that is killed frees them too.
  rt::Ref<rt::Tween> Bounce(const Part& button, rt::Action<> then);

  void HideAllButton() { ShowOnly(0); }
  void OnlyShowBackButton() { ShowOnly(kBack); }
  void OnlyShowBackButtonAndLessons() { ShowOnly(kBack | kLessons); }
  void OnlyShowLessons() { ShowOnly(kLessons); }
  void ShowAllButton();

  // These three show the groups. After the first they hide by themselves, and taps show and hide them.
  void StartOnClikShow();
  void StopOnClikShow();
  void StopOnClickShowSmaller() { StopOnClikShow(); }
  // Answers this frame's press or release.
  void Show();
  void Hide();
  // Ends the fades, and the wait for hiding.
  void Kill();
  void GoupForwardFade();
  void DoShowForwardAndWardThree() { FadeForward(1); }
  void IsPointUiOnHide();
  // Hides the groups in three seconds.
  void waitHide();
  static rt::Ref<rt::Tween> DoAlphaFada(const rt::Ref<rt::CanvasGroup>& canvas_group, float endValue);
  static bool IsPointerOverUIObject();
  // Reports the progress, and hides the buttons just before a film's end.
  void UpdateVideoLenth();

  void StartLoadNumber();
  void UpdateLoadNumber(int32_t number);
  void StopLoadNumber();

  void EnterMaskInteractive(rt::Action<> complete);
  rt::Ref<rt::Tween> MaskInteractiveBack() { return Undim(0.5f); }
  void StoryLerssonBack() { Undim(0.01f); }

  // Sets the controls and the markers up, when the first film has begun.
  void AcountVideoLength(const std::vector<Segment>& data);
  void InitSlideSet(const std::vector<Segment>& data);
  void InitSlideShowImage(const std::vector<Segment>& data);
  // Lights or locks the segment's marker, and perhaps puts it at that share of the line.
  void SetMaskInteractiveParmeterSlideUi(const Segment& parameter, float lerpt, bool updatePosition);
  void UpdateSlideShowImage(const Segment& parameter);
  void DownButtonImage(const rt::Ref<MaskSlideUIShowImage>& ImageUi, const Segment& maskInteract);
  // Enters the segment's interaction again, without its lesson's panel.
  void OnClickImageVideoData(const Segment& maskInteractiveParameter);
  // Jumps to the end of the segment's film.
  void switchVideoData(const rt::Ref<VideoData>& data);
  void SetOnClickImage() { OnclickImage = DisableAllButtonClick = false; }
  bool ExistenceCompleteInteract() const;
  // Hides the first group when no marker is locked: then the line of markers is away at a film's start.
  void HideSlideComplete();
  // Returns the share of the story before its first open interaction; -1 when no completed one lies in it.
  float CalculateCompleteValue() const;
  void InitStoryLessonsProgressIndex();
  void UpdateStoryLessonsPregress();

 protected:
  void OnStarted() override;
  void OnFrame() override;

 private:
  enum { kBack = 1, kPlayback = 2, kLessons = 4 };
  void ShowOnly(int parts);
  void Press(const Part& button, void (MaskUIStoryManager::*action)());
  void Resume();
  void ShowPaused();
  void EndInteraction();
  void ShowGroups();
  void LightGroups();
  void FadeForward(float alpha);
  rt::Ref<rt::Tween> Dim(float alpha, float seconds);
  rt::Ref<rt::Tween> Undim(float seconds);
  rt::Ref<StoryLessonsProgress> GetLessonsBar() const;
  void BeginJump(const rt::Ref<VideoData>& target);
  void EndJumpSoon();
  static void SetAlpha(const rt::Ref<rt::CanvasGroup>& group, float alpha);

  std::vector<Segment> _MaskInteractiveParameter;
  std::vector<Segment> _maskBigAndMaskInteractive;  // those with a marker
  rt::Ref<rt::Tween> _showTweener, _hideTweener, _hideTweenertwo, _hideTweenerthree;
  bool _startShow = false;  // the groups stay as they are
};

}  // namespace Kestrum::Nimbo::StoryPlus
