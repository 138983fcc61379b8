#pragma once
#include "play/story/MonoSingleton.h"
#include "play/story/StoryVideoPlayerUI.h"
#include "sub-apps/frwk/launching/SSceneHelper.h"

namespace Kestrum::Nimbo::Story {

// One segment of a story. The film of segment 0 is "video_1.mp4", or "video_1_idle.mp4" when it is idle.
struct InteractiveParameter {
  RT_RECORD(InteractiveParameter)
  bool IsIdle = true;                          // the film loops until a small interaction completes
  rt::Ref<rt::SceneObject> LittleInteractive;  // copied over an idle film
  std::string BigInteractiveName;              // the scene that follows the film, see StoryModel::TypeMapping
};

// Holds a scene that is loaded back until the mask has closed.
class StoryTransAnimation : public rt::Object, public ::ZQV::Scene::ISwitchSceneAnimation {
  RT_OBJECT(StoryTransAnimation)
  explicit StoryTransAnimation(rt::Action<> completeCallBack) : _completeCallBack(std::move(completeCallBack)) {}
  rt::Task<> CurrentToLoadingPhase() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingPhaseComplete() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingToTargetPhase() override;
  rt::Task<> TargetPhaseComplete() override;
  void ShrinkComplete() { _tsc.TrySetResult(true); }

 private:
  const rt::Action<> _completeCallBack;
  rt::TaskSource<bool> _tsc;
};

// Conducts a story: plays its segments, runs their interactions, and leaves at the end. Its object has the children
// "Canvas", with the StoryVideoPlayerUI, and "VideoPlayer", with the VideoPlayerManager. A film that cannot be played
// ends the story as not completed; a big interaction that cannot be launched is left out.
class StoryVideoPlayerManager : public MonoSingleton<StoryVideoPlayerManager> {
  RT_OBJECT(StoryVideoPlayerManager)
  int32_t SkipIndex = 0;  // the segment to begin with
  std::vector<InteractiveParameter> InteractiveParameters;

  // Tells whether the following films are loaded, so that the present one may be cut short.
  bool IsFastForward() const;
  // Jumps into a segment's big interaction; the story goes on after that segment. Refused during an interaction.
  void EnterBigInteractive(int32_t index);
  void Exit(bool complete);

 protected:
  void OnAwake() override;
  void OnStarted() override;
  void OnEnabled() override;
  void OnFrame() override;
  void OnPaused(bool paused) override { OnFocused(!paused); }
  void OnFocused(bool focused) override;
  void OnDestroying() override;

 private:
  enum class BigState { None, Entering, Shown, Leaving, Unloading, Resuming };

  void Listen();
  rt::Routine ReportProgress();
  const InteractiveParameter& GetCurrent() const { return InteractiveParameters.at(_currentInteractiveIndex); }
  void PrepareCompleted();
  void Started();
  void FilmFailed();
  void CheckIsIdle();
  void PlayNext();
  void LoopPointReached();
  bool IsInLittleInteractive() const { return _hasBegun && !_hasExited && !IsAway() && GetCurrent().IsIdle; }
  bool IsInteracting() const { return _big != BigState::None || IsInLittleInteractive(); }
  void LittleInteractiveComplete(const rt::Box&);
  void LeaveLittleInteractive();
  void ForceCompleteVideo();
  void Reenter();
  void Back();
  void ShowHide(bool show);

  // Big interactions, in BigInteractions.cpp.
  bool IsAway() const { return _big != BigState::None && _big != BigState::Resuming; }
  void EnterBig();
  rt::Task<> LaunchBig(std::string name);
  void ShrinkComplete();
  void ShowBig();
  bool Escape();
  void BigInteractiveBack(const rt::Box&);
  void MaskClosedForReturn();
  rt::Task<> Unload(bool wasShown);
  void AbandonBig();

  rt::Ref<StoryVideoPlayerUI> _ui;
  rt::Ref<rt::SceneObject> _uiCanvas, _videoPlayCamera, _currentLittleInteractive;
  rt::Ref<rt::Behaviour> _storyCheat;
  int32_t _currentInteractiveIndex = 0;
  int32_t _prepareNum = 3, _prepareCompleteNum = 0;
  bool _hasBegun = false;  // the first film has been told to play
  bool _hasFirstStarted = false;
  bool _isVideoStartPlay = false;  // the present segment's film has begun
  bool _hasExited = false;
  bool _isForceCompleteVideoHandled = false, _isPlayCompleteHandled = false;

  BigState _big = BigState::None;
  bool _isReturnWanted = false;  // the interaction has ended before it was shown
  rt::Ref<StoryTransAnimation> _animation;
  rt::Ref<::ZQV::Scene::ISwitchSession> _session;
  rt::Task<> _launch = rt::Task<>::Completed();
  rt::Ref<::Ferrowick::EasySubSceneInfo> _funObject;
};

}  // namespace Kestrum::Nimbo::Story
