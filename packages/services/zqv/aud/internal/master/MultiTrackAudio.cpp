#include "services/zqv/aud/internal/master/MultiTrackAudio.h"

#include "engine/core/Describe.h"
#include "services/zqv/aud/internal/master/AudioMonitor.h"

namespace ZQV::Impl::Aud::Master {

using Track = const Aud::Playback&;

void MultiTrackAudio::ForEachTrack(auto&& call) const {
  for (Track track : _tracks) {
    if (track) call(track);
  }
}

Aud::Playback MultiTrackAudio::GetAudibleTrack() const {
  return size_t(_currentTrackIndex) < _tracks.size() ? _tracks[_currentTrackIndex] : nullptr;
}

void MultiTrackAudio::SetData(rt::Ref<AudioChannel> channel, const Aud::PlayList& list,
                              rt::Ref<Aud::MultiTrackOptions> options) {
  _entries.Set(std::move(channel), list);
  _entries.ClearFadeOptions();
  if (options) _options = std::move(options);
  _currentTrackIndex = _options->initTrackIndex;
}

void MultiTrackAudio::OnStarted() {
  if (_disposed) return;
  _entries.Preload();
  // Whoever hears of a track's start may dispose the player.
  for (int32_t i = 0; i < _entries.GetCount() && !_disposed; ++i) _tracks.push_back(_entries.Play(i));
  if (_disposed) return Dispose();
  ForEachTrack([](Track track) {
    track->SetVolume(0);
    track->SetAutoDispose(false);
  });
  RestartFade(PlayState::Playing);
}

void MultiTrackAudio::RestartFade(PlayState state) {
  playState = state;
  _currentFadeTime = 0;
  _isFading = true;
}

void MultiTrackAudio::StepFade() {
  if (_disposed || !_isFading) return;
  const Aud::Playback rising = playState == PlayState::Playing ? GetAudibleTrack() : nullptr;
  if (!rising || !rising->IsLoaded() || !IsWaiting(*rising->GetSource())) _currentFadeTime += GetFadeStep();
  const float progress = _options->fadeDuration > 0 ? rt::Clamp01(_currentFadeTime / _options->fadeDuration) : 1;
  const float up = Aud::EvaluteEase(_options->fadeOption, 0, _options->targetVolume, progress);
  const float down = _options->targetVolume - up;
  ForEachTrack([&](Track track) {
    track->SetVolume(track == rising ? std::max(track->GetVolume(), up) : std::min(track->GetVolume(), down));
  });
  if (progress < 1) return;
  _isFading = false;
  RunFadeComplete();
}

void MultiTrackAudio::RunFadeComplete() {
  const Ending ending = std::exchange(_fadeComplete, Ending::None);
  if (ending == Ending::Pause) ForEachTrack([](Track track) { track->Pause(true); });
  if (ending == Ending::Stop) ForEachTrack([](Track track) { track->Stop(true, true); });
}

void MultiTrackAudio::FadeBackIn() {
  RestartFade(PlayState::Playing);
  _fadeComplete = Ending::None;
  StepFade();
}

void MultiTrackAudio::SetPositions(float time) {
  ForEachTrack([&](Track track) {
    if (auto source = track->GetSource()) source->SetTime(time);
  });
}

void MultiTrackAudio::SwitchTrack(int32_t trackIndex) {
  // Before the first frame this only names the track to begin with.
  _currentTrackIndex = trackIndex;
  if (HasTracks()) RestartFade(playState);
}

void MultiTrackAudio::SyncTracks() {
  const Aud::Playback audible = GetAudibleTrack();
  if (!audible || !audible->IsLoaded()) return;
  SetPositions(audible->GetSource()->GetTime());
  ForEachTrack([](Track track) { track->Play(); });
}

float MultiTrackAudio::GetVolume() const {
  const Aud::Playback audible = GetAudibleTrack();
  return audible ? audible->GetVolume() : 0;
}

void MultiTrackAudio::SetVolume(float value) {
  _options->targetVolume = value;
  if (const Aud::Playback audible = GetAudibleTrack(); audible && !_isFading) audible->SetVolume(value);
}

void MultiTrackAudio::SetMute(bool value) {
  ForEachTrack([&](Track track) { track->SetMute(value); });
}

void MultiTrackAudio::Play(float delay) {
  if (!HasTracks() || playState == PlayState::Playing) return;
  ForEachTrack([&](Track track) { track->Play(delay); });
  FadeBackIn();
}

void MultiTrackAudio::Pause(bool immediate) {
  if (!HasTracks()) return;
  _fadeComplete = Ending::Pause;
  if (playState != PlayState::Playing) return;
  if (!immediate) return RestartFade(PlayState::Stopping);
  playState = PlayState::Stopping;
  RunFadeComplete();
}

void MultiTrackAudio::UnPause() {
  if (!HasTracks() || playState == PlayState::Playing) return;
  ForEachTrack([](Track track) { track->UnPause(); });
  FadeBackIn();
}

void MultiTrackAudio::Stop(bool force, bool) {
  if (!HasTracks()) return;
  _fadeComplete = Ending::Stop;
  if (!force) return RestartFade(PlayState::Stopping);
  playState = PlayState::Stopping;
  RunFadeComplete();
}

void MultiTrackAudio::Restart(float delay) {
  if (!HasTracks()) return;
  _fadeComplete = Ending::None;
  if (playState == PlayState::Playing) return ForEachTrack([&](Track track) { track->Restart(delay); });
  SetPositions(0);
  Play(delay);
}

void MultiTrackAudio::Dispose() {
  _disposed = true;
  ForEachTrack([](Track track) { track->Dispose(); });
  _entries.Release();
  rt::Destroy(GetSceneObject());
}

RT_CLASS(MultiTrackAudio, RT_BASES(rt::Behaviour, ZQV::Aud::IAudioMultiTrack));

}  // namespace ZQV::Impl::Aud::Master
