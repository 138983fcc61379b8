#pragma once
#include "play/story/StoryCommon.h"

namespace Kestrum::Nimbo::StoryPlus {

class VideoData;

// The bar of a lesson, with a tile for its learning part and one for its practice part. It shows in which the story is
// and which have ever been done, and jumps to the beginning of either.
class StoryLessonsProgress : public rt::Behaviour {
  RT_OBJECT(StoryLessonsProgress)
  using Part = rt::Ref<rt::SceneObject>;

  Part practiceUI, practicelockUI, learnUI, learnlockUI;  // the tiles and their locks, each with a UIImage
  Part practiceChoose, learnChoose;                       // take a tile's place while the story is in its part
  Part LearnSceneObject, PracticeSceneobject;             // the panels of the segments that open the parts
  Part LearnSmallerText, PraticeSmallerText;              // captions in Chinese, each with a UIImage
  Part LearnSmallerText_en, PraticeSmallerText_en;        // and in other languages
  Part RootGa;
  bool DisableClick = false;
  std::vector<Part> LearnLabels, PraticeLabels;  // for Chinese, and for other languages
  // The share of the story at which the practice is done. Small interactions have no part in the whole, but their films
  // count on the way: so it is reached earlier by those before it.
  float CompleteValue = 0;
  std::string CompletePractiveEventID, CompletePractiveEvent;

  void Init();
  void InitLabel();
  // Begins to watch the story's progress, until the practice is done.
  void SetPractiveComplete();
  void ListenPractiveComplete(float vlue);
  void CompleteLearnTime();
  void CompletePracticeTime();

  // Shows neither part as the present one, while a panel's card flies here.
  void JumpCome();
  void EnterLearnSlide();
  void EnterLearnTime() { Choose(true, practiceChoose->GetActiveSelf()); }
  void EnterPactiveSlide();
  // Reaching the practice completes the learning.
  void EnterPracticeTime();
  void EnterOtherSlide();

  void ResetImage();
  void ResetLearnImage() { ShowLearnTile(true); }
  void HideLearnTime();
  void HidePraticeTime();

  void DownButton(const Part& backButton, rt::Action<> ac);
  void ButtonScaleTween(const Part& backButton, rt::Action<> action);
  void OnClickLearn() { ClickButton(FindSegment(LearnSceneObject), practiceChoose); }
  void OnClickPractive() { ClickButton(FindSegment(PracticeSceneobject), learnChoose); }
  // Ends the present interaction, jumps to the segment, and hides `Button`.
  void ClickButton(const rt::Ref<VideoData>& videoData, const Part& Button);

  static rt::Ref<rt::Tween> PlayScale(const rt::Ref<rt::Transform>& tf, rt::Action<> complete, float scale,
                                      float time) {
    return Story::StoryCommon::PlayScale(tf, std::move(complete), scale, time);
  }

 protected:
  void OnStarted() override;

 private:
  static rt::Ref<VideoData> FindSegment(const Part& panel);
  void ShowLearnTile(bool shown);
  void ShowPracticeTile(bool shown);
  void Choose(bool learn, bool practice);

  bool _buttonState = false;  // a tile bounces
};

}  // namespace Kestrum::Nimbo::StoryPlus
