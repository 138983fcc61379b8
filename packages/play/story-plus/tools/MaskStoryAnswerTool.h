#pragma once
#include "engine/core/Delegate.h"
#include "engine/scene/Component.h"

namespace Kestrum::Nimbo::StoryPlus {

// Effects for the cards of a quiz. Each calls `complete` at its end.
class MaskStoryAnswerTool : public rt::Component {
  RT_OBJECT(MaskStoryAnswerTool)
  using Card = rt::Ref<rt::Transform>;

  // Turns the front away and then the back into view, in `time` seconds each.
  static void PictureOverTurn(const Card& frontPicture, const Card& backPicture, rt::Action<> complete = nullptr,
                              float time = 0.2f);
  // Shakes the frame for a second, whatever `shakeTime` says, and then lets the picture grow to scale 1, for it
  // may wait at 0.
  static void ErrorPictureOverTurn(const Card& outerFrame, const Card& errorPicture, rt::Action<> complete = nullptr,
                                   float shakeTime = 1, float scaleTime = 0.5f);
  static void ChoosePictureShow(const Card& choosePicture, rt::Action<> complete = nullptr);
  // Unfolds the frame sideways.
  static void QuestionFreamShow(const Card& QuestionFream, rt::Action<> complete = nullptr);
};

}  // namespace Kestrum::Nimbo::StoryPlus
