#pragma once
#include <optional>

#include "engine/scene/Behaviour.h"
#include "services/zqv/aud/internal/master/AudioPlaybackInfo.h"
#include "services/zqv/cast/Cast.h"

namespace ZQV::Impl::Aud::Master {

// Watches the audio source of its object for one playback at a time: runs its fades, and sees when it is complete.
class AudioMonitor : public rt::Behaviour {
  RT_OBJECT(AudioMonitor)
  rt::Ref<AudioPlaybackInfo> PlaybackInfo;
  rt::Ref<Aud::FadeOptions> FadeOptions;

  // With another playback it forgets all of the one before, the fade options too.
  void SetPlaybackInfo(rt::Ref<AudioPlaybackInfo> playback);
  void DisposePlayback();

  // These do nothing when the source is gone.
  AudioMonitor& Play(float delay = 0);
  AudioMonitor& ReStart(float delay = 0);
  AudioMonitor& Pause(bool immediate = false);
  AudioMonitor& UnPause();
  AudioMonitor& Stop(bool force = false, bool callComplete = true);

  // Returns the volume from 0 to 1, or -1 when the source is gone.
  float GetVolume() const { return _aud ? _aud->volume : -1; }
  void SetVolume(float value);
  bool GetMute() const { return _aud && _aud->mute; }
  void SetMute(bool value);

  // Tells whether the source was stopped or has come to its end, as it is too while its object is hidden.
  bool IsAtRest() const { return !_aud->IsPlaying() && _aud->GetTime() == 0 && !_isPause; }
  // Tells whether the completion was raised since the last start.
  bool IsReported() const { return _isReported; }
  // Tells whether a stop fades out. Only a new start ends that; a pause, or the end of one, does not.
  bool IsStopping() const { return IsFading(FadeMode::FadeOut) && _fadeData->onComplete == &AudioMonitor::StopNow; }
  void MarkAsCrossSceneAudio();
  // Runs the step of a frame now.
  void UpdateImmediately();
  void OnAudioComplete(bool callComplete = true);
  void OnSoundSetting(const rt::Box& data);

 protected:
  void OnCreated() override { _aud = GetComponent<rt::AudioSource>(); }
  void OnAdded() override { OnCreated(); }
  void OnEnabled() override;
  void OnStarted() override;
  void OnFrame() override { UpdateImmediately(); }
  void OnDestroyed() override;

 private:
  enum class FadeMode { None = 0, FadeIn = 1, FadeOut = 2 };
  using Completion = void (AudioMonitor::*)();
  struct FadeData {
    FadeMode currentMode = FadeMode::None;
    float fadeTime = 0;
    float currentFadeTime = 0;
    float startVolume = 0;
    rt::Box currentFadeOption;
    Completion onComplete = nullptr;
  };

  float GetHostVolume() const;
  void InitFadeIn();
  void InitFadeOut(Completion onComplete);
  void StepFade();
  void PauseNow();
  void StopNow();
  bool IsFading(FadeMode mode) const { return _fadeData && _fadeData->currentMode == mode; }

  rt::Ref<rt::AudioSource> _aud;
  std::optional<FadeData> _fadeData;
  rt::WeakRef<::ZQV::Cast::ICaster> _caster;  // where it listens for the host's sound setting
  float _lastTime = 0;                        // the last position above 0
  bool _dontCallComplete = false;
  bool _isPause = false;
  bool _isReported = false;  // the completion of this pass was raised
};

}  // namespace ZQV::Impl::Aud::Master
