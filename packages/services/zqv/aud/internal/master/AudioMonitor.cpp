#include "services/zqv/aud/internal/master/AudioMonitor.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"

namespace ZQV::Impl::Aud::Master {
namespace {

constexpr const char* kSoundSetting = "GameSoundSetting";
constexpr float kEndMargin = 0.001f;  // seconds

}  // namespace

void AudioMonitor::SetPlaybackInfo(rt::Ref<AudioPlaybackInfo> playback) {
  if (playback == PlaybackInfo) return;
  PlaybackInfo = std::move(playback);
  FadeOptions = nullptr;
  _fadeData.reset();
  _lastTime = 0;
  _dontCallComplete = _isPause = _isReported = false;
}

void AudioMonitor::DisposePlayback() {
  if (auto playback = PlaybackInfo) playback->Dispose();
}

AudioMonitor& AudioMonitor::Play(float delay) {
  if (!_aud) return *this;
  _aud->PlayDelayed(delay);
  InitFadeIn();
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
    PauseNow();
  else if (!IsStopping())
    InitFadeOut(&AudioMonitor::PauseNow);
  return *this;
}

AudioMonitor& AudioMonitor::UnPause() {
  if (!_aud) return *this;
  _isPause = false;
  _aud->UnPause();
  if (!IsStopping()) InitFadeIn();
  return *this;
}

AudioMonitor& AudioMonitor::Stop(bool force, bool callComplete) {
  if (!_aud) return *this;
  _dontCallComplete = !callComplete;
  if (force || !IsActiveAndEnabled())
    StopNow();
  else
    InitFadeOut(&AudioMonitor::StopNow);
  return *this;
}

void AudioMonitor::PauseNow() {
  _isPause = true;
  _aud->Pause();
}

void AudioMonitor::StopNow() {
  _isPause = false;
  _aud->Stop();
  // While it is hidden no frame comes that would see the end.
  if (!IsActiveAndEnabled()) UpdateImmediately();
}

void AudioMonitor::SetVolume(float value) {
  if (_aud) _aud->volume = rt::Clamp01(value);
}

void AudioMonitor::SetMute(bool value) {
  if (_aud) _aud->mute = value;
}

void AudioMonitor::MarkAsCrossSceneAudio() { rt::SceneManager::KeepAcrossLoads(GetSceneObject()); }

float AudioMonitor::GetHostVolume() const {
  return PlaybackInfo ? PlaybackInfo->GetHostVolume() : ::Kestrum::Zaziv::DidavUrezi::SoundVolume;
}

void AudioMonitor::InitFadeIn() {
  if (!FadeOptions) return;
  if (FadeOptions->FadeInTime > 0) {
    _fadeData = {FadeMode::FadeIn, FadeOptions->FadeInTime, 0, 0, FadeOptions->FadeInOption, nullptr};
    return;
  }
  // A fade-out that still runs would pause or stop it after all.
  if (_fadeData) _fadeData->currentMode = FadeMode::None;
  _aud->volume = GetHostVolume();
}

void AudioMonitor::InitFadeOut(Completion onComplete) {
  if (FadeOptions && FadeOptions->FadeOutTime > 0)
    _fadeData = {FadeMode::FadeOut, FadeOptions->FadeOutTime, 0, _aud->volume, FadeOptions->FadeOutOption, onComplete};
  else if (onComplete)
    (this->*onComplete)();
}

void AudioMonitor::StepFade() {
  if (!_fadeData || IsFading(FadeMode::None)) return;
  if (!IsFading(FadeMode::FadeIn) || !IsWaiting(*_aud)) _fadeData->currentFadeTime += GetFadeStep();
  const FadeData fade = *_fadeData;
  const float progress = rt::Clamp01(fade.currentFadeTime / fade.fadeTime);
  // The host may change its volume on the way.
  const float to = IsFading(FadeMode::FadeIn) ? GetHostVolume() : 0;
  if (progress >= 1) _fadeData->currentMode = FadeMode::None;
  _aud->volume = Aud::EvaluteEase(fade.currentFadeOption, fade.startVolume, to, progress);
  if (progress >= 1 && fade.onComplete) (this->*fade.onComplete)();
}

void AudioMonitor::UpdateImmediately() {
  if (!PlaybackInfo || !PlaybackInfo->IsLoaded() || !_aud) return;
  const float length = _aud->GetClip() ? _aud->GetClip()->GetLength() : 0;
  auto endsWithin = [&](float seconds) { return !_aud->GetLoop() && length - _aud->GetTime() <= seconds; };
  // While it is paused only a stop fades: the rest is still to be heard.
  if (!_isPause || IsStopping()) {
    if (FadeOptions && FadeOptions->FadeOutTime > 0 && !IsFading(FadeMode::FadeOut) && !IsWaiting(*_aud) &&
        endsWithin(FadeOptions->FadeOutTime))
      InitFadeOut(nullptr);
    StepFade();
  }

  const bool isPlaying = _aud->IsPlaying();
  const float time = _aud->GetTime();
  if (isPlaying && time > 0) _lastTime = time;
  if (PlaybackInfo && std::exchange(PlaybackInfo->AudioJustReset, false)) {
    // What is paused, stopped or still waits for its start is left so.
    if (!isPlaying || time == 0) return;
    _aud->Play();
    _aud->SetTime(_lastTime);
  } else if (isPlaying ? endsWithin(kEndMargin) : IsAtRest()) {
    OnAudioComplete(!_dontCallComplete && !std::exchange(_isReported, true));
  }
}

void AudioMonitor::OnAudioComplete(bool callComplete) {
  const rt::Ref<AudioPlaybackInfo> playback = PlaybackInfo;
  if (!playback || playback->GetDisposed()) return;
  if (callComplete) playback->RaiseComplete();
  if (playback->GetAutoDispose()) playback->Dispose();
}

void AudioMonitor::OnSoundSetting(const rt::Box& data) {
  const auto* settings = data.TryGet<::Kestrum::Zaziv::SoundSettings>();
  if (_fadeData && settings && FadeOptions) FadeOptions->FadeInVolume = settings->soundEffectVolume;
}

// The source plays whenever it is enabled.
void AudioMonitor::OnEnabled() {
  if (_isPause) PauseNow();
}

void AudioMonitor::OnStarted() {
  if (!::Kestrum::Zaziv::Core3D::AppCfg3D::IsDozari()) return;
  _caster = ::ZQV::Cast::GetDefault();
  if (auto caster = _caster.Lock()) caster->Add(kSoundSetting, {rt::WeakRef(this), &AudioMonitor::OnSoundSetting});
}

void AudioMonitor::OnDestroyed() {
  if (auto caster = _caster.Lock()) caster->Remove(kSoundSetting, {rt::WeakRef(this), &AudioMonitor::OnSoundSetting});
  DisposePlayback();
}

RT_CLASS(AudioMonitor, RT_BASES(rt::Behaviour));

}  // namespace ZQV::Impl::Aud::Master
