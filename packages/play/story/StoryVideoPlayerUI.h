#pragma once
#include "engine/audio/AudioClip.h"
#include "engine/tween/Tween.h"
#include "engine/ui/CanvasGroup.h"
#include "play/story/MonoSingleton.h"
#include "play/story/StoryProgressBar.h"

namespace Kestrum::Nimbo::Story {

// The buttons over the film. They fade out after five seconds, and only report what was pressed.
class StoryVideoPlayerUI : public MonoSingleton<StoryVideoPlayerUI> {
  RT_OBJECT(StoryVideoPlayerUI)
  rt::Ref<rt::CanvasGroup> CanvasGroup;  // what fades: these two and the progress bar
  rt::Ref<rt::SceneObject> PauseButton, BackButton2;
  rt::Ref<rt::SceneObject> BackAndPlayContainer;  // shown while paused, with the play button in it
  rt::Ref<rt::SceneObject> PlayButton;
  rt::Ref<rt::SceneObject> BackButton1;  // shown during small interactions
  rt::Ref<rt::SceneObject> ReenterButton;

  rt::Action<> BackAction, PlayAction, PauseAction, ReenterAction;
  rt::Action<int32_t> EnterBigInteractiveAction;
  bool IsSwitching = false;  // a big interaction is being entered: buttons bounce, but do nothing

  // Returns none when the controls have no bar.
  const rt::Ref<StoryProgressBar>& GetStoryProgressBar() const { return _storyProgressBar; }
  // Tells whether the story stands still behind the panel with the play button.
  bool IsPaused() const { return BackAndPlayContainer && BackAndPlayContainer->GetActiveSelf(); }
  // Closes that panel, and tells that the story goes on.
  void Resume();
  // Fades the controls in, or out when they are fully there. Does nothing while paused.
  void Show();
  void EnterLittleInteractive();
  void VideoPlay() { BackButton1->SetActive(false); }
  void EnterBigInteractive();
  // Shows the button that enters the present segment's big interaction. Only a story's own code calls it.
  void BigInteractiveBack();
  void PlayClickSound() const;

 protected:
  void OnAwake() override;
  void OnStarted() override;
  // Switched off by itself, it leaves the controls as they are.
  void OnDisabled() override {
    if (!GetEnabled()) CancelHiding();
  }
  void OnDestroying() override { Kill(); }

 private:
  using Step = void (StoryVideoPlayerUI::*)();
  void SetControlsActive(bool active);
  void ShowControls();
  void MoveBar(const rt::Ref<rt::Transform>& parent);
  void StartHideTimer(float seconds);
  void Hide();
  void OnHidden();
  void CancelHiding() { CancelCalls({rt::WeakRef(this), &StoryVideoPlayerUI::Hide}); }
  void Kill();
  void Bounce(const rt::Ref<rt::SceneObject>& object, rt::Action<> then);
  void DownButton(const rt::Ref<rt::SceneObject>& button, Step action);
  void DownPause();
  void DownReenter();
  void ShowPaused();
  void GoBack();
  void ChooseNode(const rt::Ref<rt::SceneObject>& node);

  rt::Ref<StoryProgressBar> _storyProgressBar;
  rt::Ref<rt::Tween> _showTweener, _hideTweener;
  rt::Ref<rt::AudioClip> _clickSound;
  bool _isHided = false;  // the controls have been hidden at least once
};

}  // namespace Kestrum::Nimbo::Story
