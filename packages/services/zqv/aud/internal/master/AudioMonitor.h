#pragma once
#include <optional>

#include "engine/scene/Behaviour.h"
#include "engine/tasks/Time.h"
#include "services/zqv/aud/internal/master/AudioPlaybackInfo.h"

namespace ZQV::Impl::Aud::Master {

// The part of a fade that falls into this frame. Sounds go on, or are to fall silent, while the game's time rests.
inline float GetFadeStep() { return std::min(rt::Time::GetUnscaledDeltaTime(), rt::Time::GetMaximumDeltaTime()); }
// Whether the delay before the sound is not over yet. Until then it has nothing to fade in.
inline bool IsWaiting(const rt::AudioSource& source) { return source.IsPlaying() && source.GetTime() == 0; }

// Watches the audio source of its object for one playback at a time: runs its fades, keeps it as loud as it is to be,
// and sees when it is complete.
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

  // Tells whether the source was stopped or has come to its end, as it is too while its object is hidden.
  bool IsAtRest() const { return !_aud->IsPlaying() && _aud->GetTime() == 0 && !_isPause; }
  // Tells whether the completion was raised since the last start.
  bool IsReported() const { return _isReported; }
  // Tells whether a stop fades out. Only a new start ends that; a pause, or the end of one, does not.
  bool IsStopping() const { return _fade && _fade->then == Then::Stop; }
  void MarkAsCrossSceneAudio();
  // Runs the step of a frame now.
  void UpdateImmediately();
  void OnAudioComplete(bool callComplete = true);

 protected:
  void OnCreated() override { _aud = GetComponent<rt::AudioSource>(); }
  void OnAdded() override { OnCreated(); }
  void OnEnabled() override;
  // After all that may change a volume in this frame, and before the next one is heard.
  void OnLateFrame() override { UpdateImmediately(); }
  void OnDestroyed() override { DisposePlayback(); }

 private:
  enum class Then { GoOn, Pause, Stop };
  struct Fade {
    float from, to, time;  // seconds
    rt::Box ease;
    Then then = Then::GoOn;
    float passed = 0;
  };

  void FadeIn();
  void FadeOut(Then then);
  void StepFade();
  void End(Then then);

  rt::Ref<rt::AudioSource> _aud;
  std::optional<Fade> _fade;
  float _level = 1;  // what the fades have made of the sound
  bool _dontCallComplete = false;
  bool _isPause = false;
  bool _isReported = false;  // the completion of this pass was raised
};

}  // namespace ZQV::Impl::Aud::Master
