/*
 * Ties one sound to its channel, its source and the AudioMonitor on the source's object. Play,
 * pause and stop requests go to the monitor while the playback is loaded, and the monitor calls
 * back to set the volume and raise the completion. Disposal runs through the channel, if there is
 * one, and SetAsDisposed then cuts the links. A failed play holds only its key and exception, so
 * those requests do nothing.
 */
#include "services/zqv/aud/internal/master/AudioPlaybackInfo.h"

#include "engine/core/Describe.h"
#include "services/zqv/aud/internal/master/AudioMonitor.h"

namespace ZQV::Impl::Aud::Master {

AudioPlaybackInfo::AudioPlaybackInfo(std::string key, std::exception_ptr exception)
    : _key(std::move(key)), _exception(std::move(exception)), _disposed(true) {}

AudioPlaybackInfo::AudioPlaybackInfo(std::string key, rt::Ref<AudioChannel> channel,
                                     const rt::Ref<rt::AudioSource>& source, int32_t priority)
    : _key(std::move(key)), _channel(std::move(channel)), _priority(priority) {
  Load(source);
}

AudioPlaybackInfo::~AudioPlaybackInfo() = default;

void AudioPlaybackInfo::Load(const rt::Ref<rt::AudioSource>& source) {
  _source = source;
  if (source->GetClip()) source->GetClip()->SetName(_key);
  // An object used before may already have a monitor, which is then taken over. Monitor and
  // playback hold each other until SetAsDisposed parts them.
  _monitor = source->GetSceneObject()->GetOrAddComponent<AudioMonitor>();
  _monitor->SetPlaybackInfo(this);
}

float AudioPlaybackInfo::GetLength() const {
  return IsLoaded() && _source->GetClip() ? _source->GetClip()->GetLength() : 0;
}

bool AudioPlaybackInfo::IsUnderWay() const {
  return IsLoaded() && !_monitor->IsAtRest() && !_monitor->IsReported() && !_monitor->IsStopping();
}
bool AudioPlaybackInfo::IsAboutToComplete() const {
  return IsLoaded() && _source->IsActiveAndEnabled() && _monitor->IsAtRest() && !_monitor->IsReported();
}

void AudioPlaybackInfo::ApplyVolume(float fade) {
  _source->volume = _channel->GetHostVolume() * _channel->GetVolume() * _channel->GetPercentVolume() * _volume * fade;
  _source->mute = _channel->GetMute() || _mute;
}

void AudioPlaybackInfo::MarkAsCrossSceneAudio() {
  if (!IsLoaded() || std::exchange(_markedCrossScene, true)) return;
  _monitor->MarkAsCrossSceneAudio();
  // The marker is kept so that the unmarking reaches the same loader, even if the channel or the
  // default has another by then.
  _marker = rt::Cast<Aud::IAudioCrossSceneMarker>(_channel ? _channel->GetUsedLoader() : Aud::GetDefaultAudioLoader());
  if (_marker) _marker->MarkCrossScene(_key);
}

void AudioPlaybackInfo::SetLoop(bool value) {
  if (IsLoaded()) _source->SetLoop(value);
}

void AudioPlaybackInfo::Play(float delay) {
  if (IsLoaded()) _monitor->Play(delay);
}
void AudioPlaybackInfo::Pause(bool immediate) {
  if (IsLoaded()) _monitor->Pause(immediate);
}
void AudioPlaybackInfo::UnPause() {
  if (IsLoaded()) _monitor->UnPause();
}
void AudioPlaybackInfo::Stop(bool force, bool invokeCompleteEvent) {
  if (IsLoaded()) _monitor->Stop(force, invokeCompleteEvent);
}
void AudioPlaybackInfo::Restart(float delay) {
  if (IsLoaded()) _monitor->ReStart(delay);
}

void AudioPlaybackInfo::RaiseComplete() {
  rt::Ref self(this);
  // While this is set, SetAsDisposed leaves the listeners alone; they are removed after the call
  // instead.
  _isRaising = true;
  _playbackComplete->Invoke(this);
  _isRaising = false;
  if (_disposed) _playbackComplete->RemoveAllListeners();
}

void AudioPlaybackInfo::Dispose() {
  if (_channel)
    _channel->DisposeAudio(this);
  else
    SetAsDisposed();
}

void AudioPlaybackInfo::SetAsDisposed() {
  // The monitor may hold the last reference, and clearing it would destroy this object midway.
  rt::Ref self(this);
  _disposed = true;
  _markedCrossScene = false;
  // The monitor may already serve another playback, which must keep its state.
  if (auto monitor = std::exchange(_monitor, nullptr); !monitor.IsNull() && monitor->PlaybackInfo == self)
    monitor->SetPlaybackInfo(nullptr);
  _channel = nullptr;
  _source = nullptr;
  if (!_isRaising) _playbackComplete->RemoveAllListeners();
  if (auto marker = std::exchange(_marker, nullptr)) marker->UnmarkCrossScene(_key);
}

RT_CLASS(AudioPlaybackInfo, RT_BASES(ZQV::Aud::IAudioPlaybackInfo));

}  // namespace ZQV::Impl::Aud::Master
