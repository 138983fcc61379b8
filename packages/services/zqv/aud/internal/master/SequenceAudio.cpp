#include "engine/core/Describe.h"
#include "engine/scene/Behaviour.h"
#include "services/zqv/aud/internal/master/EntryList.h"
#include "services/zqv/aud/internal/master/Players.h"

namespace ZQV::Impl::Aud::Master {

// Plays clips one after another. It stays on an entry that loops, and leaves out one that cannot play. Its controls are
// those of the entry that plays.
class SequenceAudio : public rt::Behaviour, public Aud::ISequencePlaybackInfo {
  RT_OBJECT(SequenceAudio)
  // A second call throws InvalidOperationException.
  void SetData(rt::Ref<AudioChannel> channel, const Aud::PlayList& list) {
    _entries.Set(GetSceneObject(), std::move(channel), list);
  }

  Aud::Playback GetCurrentPlaybackInfo() const override { return _current; }
  bool GetAutoDispose() const override { return _autoDispose; }
  void SetAutoDispose(bool value) override { _autoDispose = value; }
  void RestartSequence(float delay = 0) override {
    if (_disposed) return;
    if (_current) _current->Dispose();
    _nextIndex = 0;
    PlayNext(_current);
  }
  void StopSequence(Aud::SequenceStopStrategy strategy) override {
    const int32_t count = _entries.GetCount();
    const bool lastIsToCome = strategy == Aud::SequenceStopStrategy::PlayLastSound && _nextIndex < count;
    _nextIndex = lastIsToCome ? count - 1 : count;
    Stop(lastIsToCome || strategy == Aud::SequenceStopStrategy::StopImmeditate, true);
  }

  bool IsLoaded() const override { return false; }
  std::exception_ptr GetException() const override { return nullptr; }
  bool GetDisposed() const override { return _disposed; }
  void Dispose() override {
    _disposed = true;
    if (_current) _current->Dispose();
    _entries.Release();
    rt::Destroy(GetSceneObject());
  }

  float GetVolume() const override { return _current ? _current->GetVolume() : 0; }
  bool GetMute() const override { return _current && _current->GetMute(); }
  bool GetLoop() const override { return _current && _current->GetLoop(); }
  bool IsPlaying() const override { return _current && _current->IsPlaying(); }
  void Play(float delay = 0) override {
    if (_current) _current->Play(delay);
  }
  void Pause(bool immediate = false) override {
    if (_current) _current->Pause(immediate);
  }
  void UnPause() override {
    if (_current) _current->UnPause();
  }
  void Stop(bool force = false, bool invokeCompleteEvent = true) override {
    if (_current) _current->Stop(force, invokeCompleteEvent);
  }
  void Restart(float delay = 0) override {
    if (_current) _current->Restart(delay);
  }

  void SetVolume(float) override { throw rt::NotSupportedException(); }
  void SetMute(bool) override { throw rt::NotSupportedException(); }
  void SetLoop(bool) override { throw rt::NotSupportedException(); }

 protected:
  void OnStarted() override {
    if (_disposed) return;
    _entries.Preload();
    // It may have been stopped already, or restarted.
    if (!_current) PlayNext(nullptr);
  }

 private:
  void PlayNext(Aud::Playback completed) {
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

  EntryList _entries;
  Aud::Playback _current;
  int32_t _nextIndex = 0;
  bool _autoDispose = true;
  bool _disposed = false;
};
RT_CLASS(SequenceAudio, RT_BASES(rt::Behaviour, ZQV::Aud::ISequencePlaybackInfo));

rt::Ref<Aud::ISequencePlaybackInfo> MakeSequenceAudio(rt::Ref<AudioChannel> channel, const Aud::PlayList& list) {
  auto player = rt::New<rt::SceneObject>("SequenceAudio")->AddComponent<SequenceAudio>();
  player->SetData(std::move(channel), list);
  return player;
}

}  // namespace ZQV::Impl::Aud::Master
