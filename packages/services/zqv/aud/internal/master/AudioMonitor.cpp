/*
 * Runs one audio source for one playback at a time. The control calls act on the source at once or
 * start a fade that carries its ending in `then`, and the late frame step moves that fade, writes
 * the volume and looks for the end. The end is reported through the playback, whose disposal
 * clears PlaybackInfo, so a step has to expect that it is gone halfway through.
 */
#include "services/zqv/aud/internal/master/AudioMonitor.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"

namespace ZQV::Impl::Aud::Master {
namespace {

constexpr float kEndMargin = 0.001f;  // seconds

}  // namespace

// Setting the same playback again must not disturb a running fade, a pause or the reported flag.
void AudioMonitor::SetPlaybackInfo(rt::Ref<AudioPlaybackInfo> playback) {
  if (playback == PlaybackInfo) return;
  PlaybackInfo = std::move(playback);
  FadeOptions = nullptr;
  _fade.reset();
  _level = 1;
  _dontCallComplete = _isPause = _isReported = false;
}

void AudioMonitor::DisposePlayback() {
  if (auto playback = PlaybackInfo) playback->Dispose();
}

// Clearing _isReported lets the new pass raise its own completion.
AudioMonitor& AudioMonitor::Play(float delay) {
  if (!_aud) return *this;
  _aud->PlayDelayed(delay);
  FadeIn();
  _isPause = _isReported = false;
  return *this;
}

AudioMonitor& AudioMonitor::ReStart(float delay) {
  if (_aud) _aud->SetTime(0);
  return Play(delay);
}

AudioMonitor& AudioMonitor::Pause(bool immediate) {
  if (!_aud) return *this;
  if (immediate)
    End(Then::Pause);
  else if (!IsStopping())
    FadeOut(Then::Pause);
  return *this;
}

AudioMonitor& AudioMonitor::UnPause() {
  if (!_aud) return *this;
  _isPause = false;
  _aud->UnPause();
  if (!IsStopping()) FadeIn();
  return *this;
}

AudioMonitor& AudioMonitor::Stop(bool force, bool callComplete) {
  if (!_aud) return *this;
  _dontCallComplete = !callComplete;
  // Without frames a fade would never move, so a hidden source stops at once.
  if (force || !IsActiveAndEnabled())
    End(Then::Stop);
  else
    FadeOut(Then::Stop);
  return *this;
}

void AudioMonitor::End(Then then) {
  if (then == Then::GoOn) return;
  _isPause = then == Then::Pause;
  if (_isPause) return _aud->Pause();
  _aud->Stop();
  // While it is hidden no frame comes that would see the end.
  if (!IsActiveAndEnabled()) UpdateImmediately();
}

void AudioMonitor::MarkAsCrossSceneAudio() { rt::SceneManager::KeepAcrossLoads(GetSceneObject()); }

void AudioMonitor::FadeIn() {
  // A fade-out that still runs would pause or stop it after all.
  _fade.reset();
  const float to = FadeOptions ? FadeOptions->FadeInVolume : 1;
  if (FadeOptions && FadeOptions->FadeInTime > 0)
    _fade = Fade{0, to, FadeOptions->FadeInTime, FadeOptions->FadeInOption};
  else
    _level = to;
}

void AudioMonitor::FadeOut(Then then) {
  if (FadeOptions && FadeOptions->FadeOutTime > 0)
    _fade = Fade{_level, 0, FadeOptions->FadeOutTime, FadeOptions->FadeOutOption, then};
  else
    End(then);
}

void AudioMonitor::StepFade() {
  if (!_fade) return;
  // A fade to silence also runs during the start delay; a fade-in waits for the sound.
  if (_fade->to == 0 || !IsWaiting(*_aud)) _fade->passed += GetFadeStep();
  const Fade fade = *_fade;
  const float progress = rt::Clamp01(fade.passed / fade.time);
  // The fade has to be gone before End, which can come back here through UpdateImmediately and
  // would end it again.
  if (progress >= 1) _fade.reset();
  _level = Aud::EvaluteEase(fade.ease, fade.from, fade.to, progress);
  if (progress >= 1) End(fade.then);
}

void AudioMonitor::UpdateImmediately() {
  if (!PlaybackInfo || !PlaybackInfo->IsLoaded() || !_aud) return;
  const float length = _aud->GetClip() ? _aud->GetClip()->GetLength() : 0;
  // With a clip of 10 seconds and a FadeOutTime of 2, the closing fade starts once the position
  // reaches 8. A looping source has no end.
  auto endsWithin = [&](float seconds) { return !_aud->GetLoop() && length - _aud->GetTime() <= seconds; };
  // While it is paused only a stop fades: the rest is still to be heard.
  if (!_isPause || IsStopping()) {
    const bool isFadingOut = _fade && _fade->to == 0;
    if (FadeOptions && FadeOptions->FadeOutTime > 0 && !isFadingOut && !IsWaiting(*_aud) &&
        endsWithin(FadeOptions->FadeOutTime))
      FadeOut(Then::GoOn);
    StepFade();
  }
  if (!PlaybackInfo) return;  // the fade has stopped it
  PlaybackInfo->ApplyVolume(_level);
  // This holds again in later frames if the playback stays, but _isReported lets the completion
  // out once per pass.
  if (_aud->IsPlaying() ? endsWithin(kEndMargin) : IsAtRest())
    OnAudioComplete(!_dontCallComplete && !std::exchange(_isReported, true));
}

void AudioMonitor::OnAudioComplete(bool callComplete) {
  // Listeners may dispose the playback, which clears the member, so a reference of its own is
  // needed. Auto-dispose is read after them and follows what they set.
  const rt::Ref<AudioPlaybackInfo> playback = PlaybackInfo;
  if (!playback || playback->GetDisposed()) return;
  if (callComplete) playback->RaiseComplete();
  if (playback->GetAutoDispose()) playback->Dispose();
}

// The source plays whenever it is enabled.
void AudioMonitor::OnEnabled() {
  if (_isPause) _aud->Pause();
}

RT_CLASS(AudioMonitor, RT_BASES(rt::Behaviour));

}  // namespace ZQV::Impl::Aud::Master
