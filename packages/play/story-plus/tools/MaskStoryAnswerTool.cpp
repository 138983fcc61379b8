#include "play/story-plus/tools/MaskStoryAnswerTool.h"

#include "engine/core/Describe.h"
#include "engine/tween/Tweens.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskStoryAnswerTool;
using rt::Tweens;
using rt::Vector3;

namespace {

// The tween has the card's object as its target, for the card itself may be moving meanwhile. It turns within its
// parent: a canvas stands askew in the world where its camera looks aside.
void Turn(const Self::Card& card, Vector3 degrees, float time, rt::Action<> then) {
  Tweens::Rotate(card, degrees, time, rt::RotateMode::Shortest, rt::Space::Self)
      ->SetEase(rt::Ease::Linear)
      ->SetTarget(card->GetSceneObject())
      ->OnComplete(std::move(then));
}

}  // namespace

void Self::PictureOverTurn(const Card& frontPicture, const Card& backPicture, rt::Action<> complete, float time) {
  const Vector3 edgeOn{0, 90, 0};
  // A turn that is under way ends at once. Its second half begins with the end of the first, on the other card.
  for (const Card& card : {frontPicture, backPicture, frontPicture}) Tweens::Kill(card->GetSceneObject(), true);
  frontPicture->SetLocalEulerAngles({});
  backPicture->SetLocalEulerAngles(edgeOn);
  Turn(frontPicture, edgeOn, time, [=] { Turn(backPicture, {}, time, complete); });
}

void Self::ErrorPictureOverTurn(const Card& outerFrame, const Card& errorPicture, rt::Action<> complete, float,
                                float scaleTime) {
  Tweens::Kill(outerFrame, true);  // a shake that began during another would end beside the frame's place
  outerFrame->GetSceneObject()->SetActive(true);
  errorPicture->GetSceneObject()->SetActive(false);
  Tweens::ShakePosition(outerFrame, 1, {.strength = Vector3::One() * 15, .vibrato = 20})->OnComplete([=] {
    errorPicture->GetSceneObject()->SetActive(true);
    Tweens::Scale(errorPicture, Vector3::One(), scaleTime)->OnComplete(complete);
  });
}

void Self::ChoosePictureShow(const Card& choosePicture, rt::Action<> complete) {
  choosePicture->SetLocalScale({0, 0, 1});
  Tweens::Scale(choosePicture, Vector3::One(), 0.5f)->OnComplete(std::move(complete));
}

void Self::QuestionFreamShow(const Card& QuestionFream, rt::Action<> complete) {
  QuestionFream->SetLocalScale({0, 1, 1});
  Tweens::Scale(QuestionFream, Vector3::One(), 1)->OnComplete(std::move(complete));
}

RT_CLASS(MaskStoryAnswerTool, RT_BASES(rt::Component));

}  // namespace Kestrum::Nimbo::StoryPlus
