/*
 * Drives the lessons bar, whose two tiles lead to the learning and the practice part of a lesson.
 * A tap passes through DownButton to the bounce of MaskUIStoryManager, which then hides the
 * controls and runs the tile's jump. ClickButton ends an interaction that is still held before it
 * switches films. As the story moves on, the Enter methods choose which tile is hidden and which
 * part is highlighted. Completion is stored in StoryModel for each story, and read back by Init to
 * remove the locks.
 */
#include "play/story-plus/controls/StoryLessonsProgress.h"

#include "engine/core/Describe.h"
#include "play/story-plus/MaskStoryEvent.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryModel.h"
#include "scene-tools/gestures/GesturesExtension.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = StoryLessonsProgress;
using Story::StoryModel;

namespace {

// Completion is looked up by these exact texts, so after a change to them what was stored before
// is no longer found.
std::string GetLearnKey() { return GetStoryId() + "学习时间"; }
std::string GetPracticeKey() { return GetStoryId() + "练习时间"; }

// Toggles the image only, not the object. A lock that completion has deactivated therefore stays
// away when ResetImage enables its image again.
void EnableImage(const Self::Part& object, bool enabled) {
  if (object) object->GetComponent<rt::UIImage>()->SetEnabled(enabled);
}

void ShowTile(bool shown, const Self::Part& tile, const Self::Part& lock, const Self::Part& chinese,
              const Self::Part& other) {
  EnableImage(tile, shown);
  EnableImage(lock, shown);
  EnableImage(chinese, shown && IsChinese());
  if (!IsChinese()) SetActiveIfAny(other, shown);
}

}  // namespace

void Self::OnStarted() {
  const auto onClick = [this](const Part& tile, const Part& panel, void (Self::*jump)()) {
    // The tile and panel are captured by reference and read at the tap, so callers must pass
    // members, not temporaries.
    Gestures::GesturesExtension::OnClick(tile, WhileAlive(this, [this, &tile, &panel, jump] {
                                           // A tile whose panel belongs to no film does not even
                                           // bounce.
                                           if (FindSegment(panel)) DownButton(tile, {rt::WeakRef(this), jump});
                                         }));
  };
  if (!DisableClick) {
    onClick(learnUI, LearnSceneObject, &Self::OnClickLearn);
    onClick(practiceUI, PracticeSceneobject, &Self::OnClickPractive);
    onClick(learnChoose, LearnSceneObject, &Self::OnClickLearn);
    onClick(practiceChoose, PracticeSceneobject, &Self::OnClickPractive);
  }
  Init();
  ResetImage();
  SetPractiveComplete();
  InitLabel();
}

void Self::Init() {
  if (StoryModel::GetData()->GetValue<bool>(GetLearnKey())) learnlockUI->SetActive(false);
  if (StoryModel::GetData()->GetValue<bool>(GetPracticeKey())) practicelockUI->SetActive(false);
}

void Self::InitLabel() {
  for (const auto* labels : {&LearnLabels, &PraticeLabels}) {
    // The first label is the Chinese one and the second serves other languages; missing entries
    // are skipped.
    if (labels->size() > 0) SetActiveIfAny((*labels)[0], IsChinese());
    if (labels->size() > 1 && !IsChinese()) SetActiveIfAny((*labels)[1], true);
  }
}

void Self::SetPractiveComplete() {
  MaskUIStoryManager::GetIns()->ListenVideoSlideValue = {rt::WeakRef(this), &Self::ListenPractiveComplete};
}

void Self::ListenPractiveComplete(float vlue) {
  // Called in every frame. With a CompleteValue of 0.9, a share of 0.89 changes nothing and 0.9
  // completes the practice.
  if (vlue < CompleteValue) return;
  CompletePracticeTime();
  if (!CompletePractiveEvent.empty()) StoryPlusEventCollect::Sends(CompletePractiveEventID, CompletePractiveEvent);
  // Stops listening, so completion is stored and sent once, until an Enter method listens again.
  MaskUIStoryManager::GetIns()->ListenVideoSlideValue = nullptr;
}

void Self::CompleteLearnTime() {
  StoryModel::GetData()->SetValue(GetLearnKey(), true);
  ResetLearnImage();
  learnChoose->SetActive(false);
  learnlockUI->SetActive(false);
}

void Self::CompletePracticeTime() {
  StoryModel::GetData()->SetValue(GetPracticeKey(), true);
  ResetImage();
  practiceChoose->SetActive(false);
  practicelockUI->SetActive(false);
}

void Self::Choose(bool learn, bool practice) {
  // EnterOtherSlide may have switched the root off, and the highlights inside would stay
  // invisible.
  RootGa->SetActive(true);
  learnChoose->SetActive(learn);
  practiceChoose->SetActive(practice);
}

void Self::JumpCome() {
  Choose(false, false);
  ResetImage();
}

void Self::EnterLearnSlide() {
  Choose(true, false);
  HideLearnTime();
  SetPractiveComplete();
}

void Self::EnterPactiveSlide() {
  Choose(false, true);
  HidePraticeTime();
  SetPractiveComplete();
}

void Self::EnterPracticeTime() {
  practiceChoose->SetActive(true);
  // Reaching the practice is what completes the learning part.
  CompleteLearnTime();
}

void Self::EnterOtherSlide() {
  for (const Part& part : {learnChoose, practiceChoose, RootGa}) part->SetActive(false);
}

void Self::ShowLearnTile(bool shown) { ShowTile(shown, learnUI, learnlockUI, LearnSmallerText, LearnSmallerText_en); }
void Self::ShowPracticeTile(bool shown) {
  ShowTile(shown, practiceUI, practicelockUI, PraticeSmallerText, PraticeSmallerText_en);
}

void Self::ResetImage() {
  ShowLearnTile(true);
  ShowPracticeTile(true);
}

void Self::HideLearnTime() {
  ShowLearnTile(false);
  ShowPracticeTile(true);
}

void Self::HidePraticeTime() {
  ShowLearnTile(true);
  ShowPracticeTile(false);
}

void Self::DownButton(const Part& backButton, rt::Action<> ac) {
  const auto controls = MaskUIStoryManager::GetIns();
  if (controls->DisableAllButtonClick) return;
  ButtonScaleTween(backButton, std::move(ac));
  // The flag is set only if a bounce has begun, so a refused tap leaves the controls as they were.
  if (_buttonState) controls->OnlyShowBackButtonAndLessons();
}

void Self::ButtonScaleTween(const Part& backButton, rt::Action<> action) {
  if (_buttonState) return;
  // The button lock is not released here: the jump does that after its arrival, or ClickButton
  // when it refuses.
  const auto bounce = MaskUIStoryManager::GetIns()->Bounce(backButton, [action] {
    MaskUIStoryManager::GetIns()->HideAllButton();
    action();
  });
  _buttonState = bool(bounce);
  if (bounce) bounce->onKill.Add(WhileAlive(this, [this] { _buttonState = false; }));
}

rt::Ref<VideoData> Self::FindSegment(const Part& panel) {
  for (const auto& data : MaskVideoManager::GetIns()->VideoDataList)
    if (panel && data->MaskInteractiveParameter->LessonsJumpsceneObject == panel) return data;
  return nullptr;
}

void Self::ClickButton(const rt::Ref<VideoData>& videoData, const Part& Button) {
  const auto story = MaskStoryManager::GetIns();
  const auto controls = MaskUIStoryManager::GetIns();
  // Has to be read before the film is switched, while the current segment is still the one being
  // left.
  const auto held = story->Ininteraction ? MaskVideoManager::GetIns()->GetCurrentSegment() : nullptr;
  const bool hasScene = held && held->HasScene();
  // The interaction's scene is not shown yet, so the jump is refused. No jump will then release
  // the button lock, so it is released here.
  if (hasScene && !story->IsSceneShown()) {
    controls->DisableAllButtonClick = false;
    return;
  }
  if (hasScene) {
    // An interaction with a scene also leaves the dimmer on, so both are cleared away before the
    // film changes.
    story->UnloadScene(held->GetSceneName(), nullptr);
    controls->StoryLerssonBack();
  } else {
    story->EndLittleInteraction();
  }
  controls->switchVideoData(videoData);
  Button->SetActive(false);
}

RT_CLASS(StoryLessonsProgress, RT_BASES(rt::Behaviour), RT_FIELD(practiceUI), RT_FIELD(practicelockUI),
         RT_FIELD(learnUI), RT_FIELD(learnlockUI), RT_FIELD(practiceChoose), RT_FIELD(learnChoose),
         RT_FIELD(LearnSceneObject), RT_FIELD(PracticeSceneobject), RT_FIELD(LearnSmallerText),
         RT_FIELD(PraticeSmallerText), RT_FIELD(LearnSmallerText_en), RT_FIELD(PraticeSmallerText_en), RT_FIELD(RootGa),
         RT_FIELD(DisableClick), RT_FIELD(LearnLabels), RT_FIELD(PraticeLabels), RT_FIELD(CompleteValue),
         RT_FIELD(CompletePractiveEventID), RT_FIELD(CompletePractiveEvent));

}  // namespace Kestrum::Nimbo::StoryPlus
