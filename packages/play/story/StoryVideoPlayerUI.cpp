/*
 * Shows, fades and locks the buttons over the film and hands presses on through actions that the
 * story sets. A press on most buttons goes through Bounce, which locks them through the shared
 * `StoryModel::ButtonState`; the step that follows the bounce frees them and acts. Showing and
 * hiding work on one alpha value, so Kill must end a running fade and the waiting timer before a
 * new state is set. While the story is paused, the second back button and the bar hang below the
 * pause panel, and Resume brings them back.
 */
#include "play/story/StoryVideoPlayerUI.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Canvas.h"
#include "play/story/StoryAudio.h"
#include "play/story/StoryCommon.h"
#include "play/story/StoryModel.h"
#include "play/story/StoryVideoPlayerEvent.h"
#include "scene-tools/gestures/GesturesExtension.h"

namespace Kestrum::Nimbo::Story {

using Self = StoryVideoPlayerUI;

constexpr float kShownSeconds = 5, kFadeSeconds = 0.3f;

void Self::OnAwake() {
  _storyProgressBar = GetComponentInChildren<StoryProgressBar>();
  if (_storyProgressBar) _storyProgressBar->DownInteractiveNodeEvent.Add({rt::WeakRef(this), &Self::ChooseNode});
  const auto canvas = GetComponent<rt::Canvas>();
  // Clearing depth alone leaves the film, drawn before, visible behind the controls.
  if (canvas && canvas->GetWorldCamera()) canvas->GetWorldCamera()->SetClearFlags(rt::CameraClear::Depth);
}

void Self::OnStarted() {
  // The buttons lie below this object, and do not outlast it.
  auto onDown = [](const rt::Ref<rt::SceneObject>& button, rt::Action<> action) {
    Gestures::GesturesExtension::OnDown(button, action);
  };
  onDown(PauseButton, [this] { DownPause(); });
  onDown(PlayButton, [this] { DownButton(PlayButton, &Self::Resume); });
  ReenterButton->SetActive(false);
  onDown(ReenterButton, [this] { DownReenter(); });
  onDown(BackButton1, [this] { DownButton(BackButton1, &Self::GoBack); });
  onDown(BackButton2, [this] { DownButton(BackButton2, &Self::GoBack); });
  StartHideTimer(kShownSeconds);
  _clickSound = rt::Resources::Load<rt::AudioClip>("Story/Sound/clicksound");
}

void Self::PlayClickSound() const { StoryAudio::PlaySound(_clickSound, ::ZQV::Aud::PlayPolicy::MultipleIgnoreSameKey); }

void Self::SetControlsActive(bool active) {
  PauseButton->SetActive(active);
  BackButton2->SetActive(active);
  // Hiding always reaches the bar. Showing does so only after the controls have been hidden once,
  // and then only in an unlocked story; until that first time the bar stays as it is.
  if (_storyProgressBar && (!active || _isHided))
    _storyProgressBar->GetSceneObject()->SetActive(active && StoryModel::HasUnlock);
}

void Self::ShowControls() {
  // Without this a fade begun earlier would end in OnHidden and switch off what is shown here.
  Kill();
  BackButton2->GetTransform()->SetParent(CanvasGroup->GetTransform());
  SetControlsActive(true);
}

void Self::MoveBar(const rt::Ref<rt::Transform>& parent) {
  if (_storyProgressBar) _storyProgressBar->GetTransform()->SetParent(parent);
}

void Self::EnterLittleInteractive() {
  SetControlsActive(false);
  BackButton1->SetActive(true);
  // A fade-in still running would raise the alpha again after it is set to 0.
  if (_showTweener) _showTweener->Kill();
  CanvasGroup->alpha = 0;
}

void Self::EnterBigInteractive() {
  SetControlsActive(false);
  // The interaction may be entered from the pause panel, where the bar then hangs.
  MoveBar(CanvasGroup->GetTransform());
  BackButton1->SetActive(false);
  CanvasGroup->alpha = 0;
  _isHided = true;
}

void Self::BigInteractiveBack() {
  SetControlsActive(false);
  BackButton1->SetActive(true);
  ReenterButton->SetActive(true);
}

void Self::Show() {
  if (!StoryModel::ButtonState || IsPaused()) return;
  ShowControls();
  // A tap on controls that are fully there sends them away at once. Caught halfway, say at 0.4,
  // they fade in from there and get a new five seconds.
  if (std::abs(CanvasGroup->alpha - 1) < 0.01f) return StartHideTimer(0);
  _showTweener = rt::Tweens::Fade(CanvasGroup, 1, kFadeSeconds)->SetEase(rt::Ease::Linear);
  StartHideTimer(kShownSeconds);
}

void Self::StartHideTimer(float seconds) { CallLater({rt::WeakRef(this), &Self::Hide}, seconds); }

void Self::Hide() {
  _hideTweener = rt::Tweens::Fade(CanvasGroup, 0, kFadeSeconds)
                     ->SetEase(rt::Ease::Linear)
                     ->OnComplete({rt::WeakRef(this), &Self::OnHidden});
}

void Self::OnHidden() {
  // Done after the fade, so that the buttons do not vanish at its start; at alpha 0 they could
  // otherwise still take presses.
  SetControlsActive(false);
  _isHided = true;
}

void Self::Kill() {
  for (const auto& tween : {_showTweener, _hideTweener})
    if (tween) tween->Kill();
  CancelHiding();
}

// Locks all buttons while one bounces. Whoever goes on afterwards frees them.
void Self::Bounce(const rt::Ref<rt::SceneObject>& object, rt::Action<> then) {
  PlayClickSound();
  // True from PlayScale locks the buttons, and `then` has to free them; false leaves them free.
  StoryModel::ButtonState = !StoryCommon::PlayScale(object, std::move(then));
}

void Self::DownButton(const rt::Ref<rt::SceneObject>& button, Step action) {
  if (!StoryModel::ButtonState) return;
  Bounce(button, [this, action] {
    // Freed before the action, so that a lock which the action itself sets is not undone.
    StoryModel::ButtonState = true;
    // Read after the bounce: a big interaction entered in the meantime still swallows the press.
    if (!IsSwitching) (this->*action)();
  });
}

void Self::DownPause() {
  if (!StoryModel::ButtonState) return;
  Kill();
  // A fade may have been under way; the button has to be fully visible while it bounces.
  CanvasGroup->alpha = 1;
  Bounce(PauseButton, {rt::WeakRef(this), &Self::ShowPaused});
}

void Self::DownReenter() {
  PlayClickSound();
  // Taken away before the action, so that a second press cannot enter the interaction again.
  ReenterButton->SetActive(false);
  if (ReenterAction) ReenterAction();
}

void Self::ShowPaused() {
  StoryModel::ButtonState = true;
  // An interaction that began during the bounce has switched this button off, and the pause is
  // dropped. The buttons are freed before that, or they would stay locked.
  if (!PauseButton->GetActiveSelf()) return;
  CanvasGroup->alpha = 0;
  BackAndPlayContainer->SetActive(true);
  BackButton2->GetTransform()->SetParent(BackAndPlayContainer->GetTransform());
  if (_storyProgressBar && _storyProgressBar->GetSceneObject()->GetActiveSelf()) {
    MoveBar(BackAndPlayContainer->GetTransform());
    // First among its siblings, the bar is drawn beneath the panel's buttons.
    _storyProgressBar->GetTransform()->SetAsFirstSibling();
  }
  if (PauseAction) PauseAction();
}

void Self::Resume() {
  BackAndPlayContainer->SetActive(false);
  MoveBar(CanvasGroup->GetTransform());
  if (PlayAction) PlayAction();
  CanvasGroup->alpha = 1;
  // This also takes the second back button out of the panel, which has just been closed.
  ShowControls();
  StartHideTimer(kShownSeconds);
}

void Self::GoBack() {
  if (BackAction) BackAction();
}

void Self::ChooseNode(const rt::Ref<rt::SceneObject>& node) {
  if (!StoryModel::ButtonState) return;
  const auto chosen = node->GetComponent<StoryInteractiveNode>();
  const int32_t index = chosen->GetSegment();
  // A progress of 3 opens segments 0 to 2.
  if (index >= StoryModel::GetProgress()) return rt::Log("还未解锁！");
  const auto bouncing = node->GetTransform()->Find("Chosed/Scale");
  if (rt::Tweens::IsTweening(bouncing)) return;
  Kill();
  CanvasGroup->alpha = 1;
  StoryVideoPlayerEvent::GetIns()->PauseEvent.Raise();
  chosen->SetState(StoryInteractiveNode::kChosen);
  // The buttons stay locked when the bounce ends. Whoever takes the action frees them, also when
  // it refuses the jump during a small interaction.
  Bounce(bouncing->GetSceneObject(), [this, index] {
    if (EnterBigInteractiveAction) EnterBigInteractiveAction(index);
  });
}

RT_CLASS(StoryVideoPlayerUI, RT_BASES(rt::Behaviour), RT_FIELD(CanvasGroup), RT_FIELD(PauseButton),
         RT_FIELD(BackButton2), RT_FIELD(BackAndPlayContainer), RT_FIELD(PlayButton), RT_FIELD(BackButton1),
         RT_FIELD(ReenterButton));

}  // namespace Kestrum::Nimbo::Story
