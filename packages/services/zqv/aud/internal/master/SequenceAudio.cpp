#include "services/zqv/aud/internal/master/SequenceAudio.h"

#include "engine/core/Describe.h"

namespace ZQV::Impl::Aud::Master {

void SequenceAudio::SetData(rt::Ref<AudioChannel> channel, const Aud::PlayList& list) {
  if (!_disposed || _entries.IsSet()) _entries.Set(std::move(channel), list);
}

void SequenceAudio::OnStarted() {
  if (_disposed) return;
  _entries.Preload();
  // It may have been stopped already, or restarted.
  if (!_current) PlayNext(nullptr);
}

void SequenceAudio::RestartSequence(float) {
  if (_disposed) return;
  if (_current) _current->Dispose();
  _nextIndex = 0;
  PlayNext(_current);
}

void SequenceAudio::PlayNext(Aud::Playback completed) {
  // A listener before this one may have restarted the sequence.
  if (_disposed || IsDestroyed() || !_entries.IsSet() || completed != _current) return;
  while (_nextIndex < _entries.GetCount()) {
    _current = _entries.Play(_nextIndex++);
    if (!_current || _current->GetDisposed()) continue;
    // Whoever hears of its start may dispose the sequence.
    if (_disposed) return _current->Dispose();
    return _current->GetPlaybackComplete()->AddListener({rt::WeakRef(this), &SequenceAudio::PlayNext});
  }
  if (_autoDispose) Dispose();
}

void SequenceAudio::StopSequence(Aud::SequenceStopStrategy strategy) {
  const int32_t count = _entries.GetCount();
  const bool lastIsToCome = strategy == Aud::SequenceStopStrategy::PlayLastSound && _nextIndex < count;
  _nextIndex = lastIsToCome ? count - 1 : count;
  Stop(lastIsToCome || strategy == Aud::SequenceStopStrategy::StopImmeditate, true);
}

void SequenceAudio::Dispose() {
  _disposed = true;
  if (_current) _current->Dispose();
  _entries.Release();
  rt::Destroy(GetSceneObject());
}

void SequenceAudio::Play(float delay) {
  if (_current) _current->Play(delay);
}
void SequenceAudio::Pause(bool immediate) {
  if (_current) _current->Pause(immediate);
}
void SequenceAudio::UnPause() {
  if (_current) _current->UnPause();
}
void SequenceAudio::Stop(bool force, bool invokeCompleteEvent) {
  if (_current) _current->Stop(force, invokeCompleteEvent);
}
void SequenceAudio::Restart(float delay) {
  if (_current) _current->Restart(delay);
}

RT_CLASS(SequenceAudio, RT_BASES(rt::Behaviour, ZQV::Aud::ISequencePlaybackInfo));

}  // namespace ZQV::Impl::Aud::Master
