/*
 * Runs the controls over a story: the buttons, the fading groups, the progress report, the loading
 * counter and the dimmer. A button's tap goes through Bounce, which locks the buttons with
 * DisableAllButtonClick, and its action follows when the bounce completes. By then the story may
 * have moved on, so the actions check the film and the interaction again. In each frame Show
 * answers presses and releases unless _startShow holds the groups still, and UpdateVideoLenth
 * reports how far the story has been played. Resuming lets the groups hide again, while pausing
 * and jumping hold them lit.
 */
#include "play/story-plus/controls/MaskUIStoryManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/device/Input.h"
#include "engine/tween/Tweens.h"
#include "play/story-plus/MaskStoryEvent.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/StoryLessonsProgress.h"
#include "play/story-plus/internal/Helpers.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryCommon.h"
#include "scene-tools/gestures/GesturesExtension.h"
#include "services/zqv/log/Log.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = MaskUIStoryManager;

namespace {

bool IsInInteraction() { return MaskStoryManager::GetIns()->Ininteraction; }
// A missing group counts as opaque, so it never asks for a fade and never stops a tap from hiding
// the others.
bool IsOpaque(const rt::Ref<rt::CanvasGroup>& group) { return !group || group->alpha >= 1; }

void KillIfAny(const rt::Ref<rt::Tween>& tween) {
  if (tween) tween->Kill();
}

}  // namespace

void Self::OnStarted() {
  const auto onDown = [this](const Part& button, auto action) {
    if (button) Gestures::GesturesExtension::OnDown(button, WhileAlive(this, action));
  };
  onDown(PlayButton, [this] { DownPlayButton(); });
  onDown(BackButton, [this] { DownBackButton(BackButton); });
  onDown(PauseButton, [this] { DownPauseButton(); });
}

void Self::OnFrame() {
  Show();
  UpdateVideoLenth();
}

rt::Ref<rt::Tween> Self::Bounce(const Part& button, rt::Action<> then) {
  const auto transform = button->GetTransform();
  const auto bounce = StoryLessonsProgress::PlayScale(transform, nullptr, 1.25f, 0.12f);
  DisableAllButtonClick = bool(bounce);
  if (!bounce) return nullptr;
  // The end of a big interaction kills all tweens, at any moment.
  const rt::Action<> undo = WhileAlive(this, [this, transform, scale = transform->GetLocalScale()] {
    if (transform) transform->SetLocalScale(scale);
    DisableAllButtonClick = false;
  });
  bounce->onKill.Add(undo);
  bounce->OnComplete(WhileAlive(this, [tween = bounce.Get(), undo, then] {
    // The undo must be off before `then` runs: the kill that follows completion would otherwise
    // release a lock that `then` wants to keep, as a marker's jump does until it has arrived.
    tween->onKill.Remove(undo);
    then();
  }));
  return bounce;
}

void Self::Press(const Part& button, void (Self::*action)()) {
  Bounce(button, [this, action] {
    // These actions start no jump that would release the lock later, so it is released here.
    DisableAllButtonClick = false;
    (this->*action)();
  });
}

void Self::DownPlayButton() {
  if (DisableAllButtonClick) return;
  const auto story = MaskStoryManager::GetIns();
  if (story->PlayButtonSend) StoryPlusEventCollect::Sends(story->PlayButtonKey, story->PlayButtonValue);
  Press(PlayButton, &Self::Resume);
}

void Self::DownPauseButton() {
  if (DisableAllButtonClick) return;
  const auto story = MaskStoryManager::GetIns();
  if (story->PauseButtonSend) StoryPlusEventCollect::Sends(story->PauseButtonKey, story->PauseButtonValue);
  Press(PauseButton, &Self::ShowPaused);
}

void Self::DownBackButton(const Part& backButton) {
  // The action is chosen at the tap, not after the bounce, so a tap meant for an interaction
  // cannot turn into leaving the story.
  if (!DisableAllButtonClick) Press(backButton, IsInInteraction() ? &Self::EndInteraction : &Self::ExitGame);
}

// The interaction may have ended by itself while the button bounced. That must not leave the story.
void Self::EndInteraction() {
  if (IsInInteraction()) ExitGame();
}

void Self::Resume() {
  if (IsInInteraction()) return;
  SetActiveIfAny(PausePanel, false);
  SetActiveIfAny(PauseButton, true);
  StartOnClikShow();
  if (MaskVideoManager::GetIns()->IsFilmUnderWay()) PlayAction.Raise();
}

void Self::ShowPaused() {
  const auto films = MaskVideoManager::GetIns();
  if (!films->IsFilmUnderWay() || OnclickImage || IsInInteraction()) return;
  const auto player = films->currentVideoData->VideoPlayer;
  // A film about to end can no longer be paused: one of 60 seconds refuses after 59.7, shortly
  // before UpdateVideoLenth hides the buttons at 59.8.
  if (player->GetTime() > player->GetLength() - 0.3) return;
  SetActiveIfAny(PauseButton, false);
  SetActiveIfAny(PausePanel, true);
  // Cancels the pending hide too, so the controls stay lit until Resume.
  StopOnClikShow();
  PauseAction.Raise();
}

void Self::ExitGame() {
  if (FirstExitGame) return;
  const Segment segment = MaskVideoManager::GetIns()->GetCurrentSegment();
  // Without a current segment the story is left as from a plain video.
  switch (segment ? segment->InteractiveType : kPlainVideo) {
    case kPlainVideo:
      return MaskStoryEvent::StoryExitGameVideoAction.Raise();
    case kMaskInteraction:
      return MaskStoryEvent::StoryExitGameMaskGameAction.Raise();
    case kLittleInteraction:
      return MaskStoryEvent::StoryExitGameSmalleInterAction.Raise();
    case kBigInteraction:
      return MaskStoryEvent::StoryExitGameBigInterAction.Raise();
  }
}

rt::Ref<StoryLessonsProgress> Self::GetLessonsBar() const {
  return LessonsProgress ? LessonsProgress->GetComponent<StoryLessonsProgress>() : nullptr;
}

// The parts are bits: kBack | kLessons is 1 | 4 = 5, which shows the back button and the lessons
// bar and hides the pause button, the slide and the markers. The pause panel goes away in every
// case.
void Self::ShowOnly(int parts) {
  SetActiveIfAny(PausePanel, false);
  SetActiveIfAny(BackButton, parts & kBack);
  for (const Part& part : {PauseButton, Slide, InteractImageParent}) SetActiveIfAny(part, parts & kPlayback);
  SetActiveIfAny(LessonsProgress, parts & kLessons);
  // The bar's root is switched off separately by EnterOtherSlide, so showing the bar's object
  // alone may not be enough.
  if (const auto bar = GetLessonsBar(); bar && (parts & kLessons)) SetActiveIfAny(bar->RootGa, true);
}

void Self::SetAlpha(const rt::Ref<rt::CanvasGroup>& group, float alpha) {
  if (group) group->alpha = alpha;
}

void Self::ShowAllButton() {
  ShowOnly(kBack | kPlayback | kLessons);
  LightGroups();
}

rt::Ref<rt::Tween> Self::DoAlphaFada(const rt::Ref<rt::CanvasGroup>& canvas_group, float endValue) {
  if (!canvas_group) {
    rt::LogWarning((canvas_group.IsNull() ? "" : canvas_group->GetName()) + ":CanvasGroup不存在");
    return nullptr;
  }
  // Ends an earlier fade of this group, or two fades would write the same alpha.
  rt::Tweens::Kill(canvas_group);
  ::ZQV::Log::Info(rt::Format("{0}:渐变到{1}", canvas_group->GetName(), endValue));
  return rt::Tweens::Fade(canvas_group, endValue, 0.3f)->SetEase(rt::Ease::Linear)->SetUnscaled();
}

void Self::Kill() {
  for (const auto& tween : {_showTweener, _hideTweener, _hideTweenertwo}) KillIfAny(tween);
  // The object and method must match those given in waitHide for the pending call to be found.
  CancelCalls({rt::WeakRef(this), &Self::Hide});
}

void Self::FadeForward(float alpha) {
  _hideTweenertwo = DoAlphaFada(CanvasGroupForward, alpha);
  _hideTweenerthree = DoAlphaFada(CanvasGroupForWardThree, alpha);
}

void Self::GoupForwardFade() {
  if (!IsOpaque(CanvasGroupForward)) DoShowForwardAndWardThree();
}

void Self::Hide() {
  // Without a completed interaction this group is not faded, as taps would not bring it back
  // either.
  if (ExistenceCompleteInteract()) _hideTweener = DoAlphaFada(CanvasGroupNormal, 0);
  FadeForward(0);
}

void Self::waitHide() { CallLater({rt::WeakRef(this), &Self::Hide}, 3); }

void Self::Show() {
  if (_startShow) return;
  if (rt::Input::GetMouseButtonDown(0)) {
    // A press stops the countdown to hiding, so the groups stay while the finger is held; the
    // release starts three new seconds.
    Kill();
    const bool hasCompleted = ExistenceCompleteInteract();
    if (hasCompleted && !IsOpaque(CanvasGroupNormal)) _showTweener = DoAlphaFada(CanvasGroupNormal, 1);
    GoupForwardFade();
    // Fades begin in the next frame, so these are the alphas from before the tap.
    if (IsOpaque(CanvasGroupNormal) && IsOpaque(CanvasGroupForward)) IsPointUiOnHide();
  }
  if (rt::Input::GetMouseButtonUp(0)) waitHide();
}

void Self::ShowGroups() {
  Kill();
  // Kill leaves the third group's fade running, and that fade would overwrite the alpha set next.
  KillIfAny(_hideTweenerthree);
  LightGroups();
}

void Self::LightGroups() {
  if (ExistenceCompleteInteract()) SetAlpha(CanvasGroupNormal, 1);
  SetAlpha(CanvasGroupForward, 1);
  SetAlpha(CanvasGroupForWardThree, 1);
}

void Self::StartOnClikShow() {
  _startShow = false;
  // Must come before waitHide, since its Kill would cancel the new countdown.
  ShowGroups();
  waitHide();
}

void Self::StopOnClikShow() {
  _startShow = true;
  ShowGroups();
}

void Self::IsPointUiOnHide() {
  // A tap on a control must not hide the control it was meant for.
  if (!IsPointerOverUIObject()) Hide();
}

bool Self::IsPointerOverUIObject() {
  return Story::StoryCommon::IsOverUI(rt::Input::GetTouchCount() > 0 ? rt::Input::GetTouch(0).position
                                                                     : rt::Input::GetMousePosition());
}

void Self::UpdateVideoLenth() {
  const auto films = MaskVideoManager::GetIns();
  const auto current = films->currentVideoData;
  if (!current) return;
  float seconds = 0;
  for (const auto& earlier : films->VideoDataList) {
    if (earlier == current) break;
    // Only films before the current one count in full. After films of 30 and 20 seconds, 5 seconds
    // into the third of a story of 100, the reported share is 55 / 100 = 0.55.
    seconds += earlier->MaskVideoParameter.VideoLenth;
  }
  // A film that is still being opened has no length.
  if (const auto player = current->VideoPlayer; player && player->IsPrepared()) {
    seconds += float(player->GetTime());
    // The sound of a film that is paused in a slow frame may have run on till there.
    const bool isEnding = player->IsPlaying() && player->GetLength() - 0.2 < player->GetTime();
    // A looping film does not really end, and an interaction decides by itself which buttons are
    // shown, so neither hides them here.
    if (isEnding && !player->loop && !IsInInteraction()) HideAllButton();
  }
  // The total is zero until it has been set, and nothing is reported before then.
  if (ListenVideoSlideValue && VideoPlayAllTime > 0) ListenVideoSlideValue(seconds / VideoPlayAllTime);
}

void Self::StartLoadNumber() {
  SetActiveIfAny(NumberPercent, true);
  UpdateLoadNumber(0);
}

void Self::UpdateLoadNumber(int32_t number) {
  // Fewer than ten sprites or a negative number would index outside the list.
  if (NumberImage.size() < 10 || number < 0) return;
  // Only the last two digits are shown: 47 gives 4 and 7, and 5 gives 0 and 5.
  NumberTen->SetSprite(NumberImage[number / 10 % 10]);
  NumberOne->SetSprite(NumberImage[number % 10]);
}

void Self::StopLoadNumber() { SetActiveIfAny(NumberPercent, false); }

rt::Ref<rt::Tween> Self::Dim(float alpha, float seconds) {
  // Without a dimmer a plain delay of the same length stands in, so callers can still attach their
  // callbacks to the result.
  if (!MaskVideo) return rt::Tweens::DelayedCall(seconds, nullptr);
  const rt::Ref<rt::Graphic> image = MaskVideo->GetComponent<rt::UIImage>();
  // The end of an earlier brightening would switch the dimmer off under the next interaction.
  rt::Tweens::Kill(image);
  return rt::Tweens::Fade(image, alpha, seconds)->SetUnscaled();
}

rt::Ref<rt::Tween> Self::Undim(float seconds) {
  const auto fade = Dim(0, seconds);
  // Hooked to the kill, so the dimmer is switched off whether the fade completes or is cut short
  // by the next Dim.
  fade->onKill.Add([dimmer = MaskVideo] { SetActiveIfAny(dimmer, false); });
  return fade;
}

void Self::EnterMaskInteractive(rt::Action<> complete) {
  Dim(0.8f, 0.5f)->OnComplete(std::move(complete));
  // Must follow Dim, which kills an earlier Undim and thereby switches the dimmer off.
  SetActiveIfAny(MaskVideo, true);
}

RT_CLASS(MaskUIStoryManager, RT_BASES(rt::Behaviour), RT_FIELD(MaskVideo), RT_FIELD(BackButton), RT_FIELD(PauseButton),
         RT_FIELD(PlayButton), RT_FIELD(PausePanel), RT_FIELD(VideoPlayAllTime), RT_FIELD(ShowAlltime),
         RT_FIELD(ShowPlaytime), RT_FIELD(Slide), RT_FIELD(LessonsProgress), RT_FIELD(InteractImageParent),
         RT_FIELD(SlideLeftPoint), RT_FIELD(SlideRightPoint), RT_FIELD(SlideBg), RT_FIELD(UICamera),
         RT_FIELD(SlideHandle), RT_FIELD(CanvasGroupNormal), RT_FIELD(CanvasGroupForward),
         RT_FIELD(CanvasGroupForWardThree), RT_FIELD(NumberImage), RT_FIELD(NumberTen), RT_FIELD(NumberOne),
         RT_FIELD(NumberPercent), RT_FIELD(SlideDownValue), RT_FIELD(IndexLearn), RT_FIELD(IndexPratice),
         RT_FIELD(CanDratSldie));

}  // namespace Kestrum::Nimbo::StoryPlus
