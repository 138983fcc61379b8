#pragma once
#include "engine/scene/Behaviour.h"
#include "services/zqv/aud/internal/master/EntryList.h"

namespace ZQV::Impl::Aud::Master {

// Plays clips one after another. It stays on an entry that loops, and leaves out one that cannot play. Its controls are
// those of the entry that plays.
class SequenceAudio : public rt::Behaviour, public Aud::ISequencePlaybackInfo {
  RT_OBJECT(SequenceAudio)
  // A second call throws InvalidOperationException.
  void SetData(rt::Ref<AudioChannel> channel, const Aud::PlayList& list);

  Aud::Playback GetCurrentPlaybackInfo() const override { return _current; }
  bool GetAutoDispose() const override { return _autoDispose; }
  void SetAutoDispose(bool value) override { _autoDispose = value; }
  void RestartSequence(float delay = 0) override;
  void StopSequence(Aud::SequenceStopStrategy strategy) override;

  bool IsLoaded() const override { return false; }
  std::exception_ptr GetException() const override { return nullptr; }
  bool GetDisposed() const override { return _disposed; }
  void Dispose() override;

  float GetVolume() const override { return _current ? _current->GetVolume() : 0; }
  bool GetMute() const override { return _current && _current->GetMute(); }
  bool GetLoop() const override { return _current && _current->GetLoop(); }
  bool IsPlaying() const override { return _current && _current->IsPlaying(); }
  void Play(float delay = 0) override;
  void Pause(bool immediate = false) override;
  void UnPause() override;
  void Stop(bool force = false, bool invokeCompleteEvent = true) override;
  void Restart(float delay = 0) override;

  void SetVolume(float) override { throw rt::NotSupportedException(); }
  void SetMute(bool) override { throw rt::NotSupportedException(); }
  void SetLoop(bool) override { throw rt::NotSupportedException(); }

 protected:
  void OnStarted() override;

 private:
  void PlayNext(Aud::Playback completed);

  EntryList _entries;
  Aud::Playback _current;
  int32_t _nextIndex = 0;
  bool _autoDispose = true;
  bool _disposed = false;
};

}  // namespace ZQV::Impl::Aud::Master
