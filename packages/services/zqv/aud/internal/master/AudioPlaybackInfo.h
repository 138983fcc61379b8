#pragma once
#include "services/zqv/aud/internal/master/AudioChannel.h"

namespace ZQV::Impl::Aud::Master {

class AudioMonitor;

// One sound on a channel, or the reason why it could not play. What it does in each frame lies in its AudioMonitor.
class AudioPlaybackInfo : public rt::Object, public Aud::IAudioPlaybackInfo {
  RT_OBJECT(AudioPlaybackInfo)
  // The record of a failed play, which counts as disposed.
  AudioPlaybackInfo(std::string key, std::exception_ptr exception);
  AudioPlaybackInfo(std::string key, rt::Ref<AudioChannel> channel, const rt::Ref<rt::AudioSource>& source,
                    int32_t priority);
  ~AudioPlaybackInfo() override;

  bool IsSourceBorrowed = false;  // the source is the caller's, and goes to no pool

  rt::Ref<Aud::AudioPlaybackCompleteEvent> GetPlaybackComplete() const override { return _playbackComplete; }
  rt::Ref<Aud::IAudioChannel> GetChannel() const override { return _channel; }
  float GetLength() const override;
  rt::Ref<rt::AudioSource> GetSource() const override { return _source; }
  int32_t GetPriority() const override { return _priority; }
  bool GetAutoDispose() const override { return _autoDispose; }
  void SetAutoDispose(bool value) override { _autoDispose = value; }
  void MarkAsCrossSceneAudio() override;
  Aud::ReleasePolicy GetReleasePolicy() const override { return _releasePolicy; }
  void SetReleasePolicy(Aud::ReleasePolicy value) override { _releasePolicy = value; }

  const std::string& GetKey() const override { return _key; }
  bool IsLoaded() const override { return _source && !_disposed; }
  std::exception_ptr GetException() const override { return _exception; }
  bool GetDisposed() const override { return _disposed; }
  void Dispose() override;

  float GetVolume() const override { return IsLoaded() ? _volume : 0; }
  void SetVolume(float value) override { _volume = value; }
  bool GetMute() const override { return IsLoaded() && _mute; }
  void SetMute(bool value) override { _mute = value; }
  bool GetLoop() const override { return IsLoaded() && _source->GetLoop(); }
  void SetLoop(bool value) override;
  bool IsPlaying() const override { return IsLoaded() && _source->IsPlaying(); }
  void Play(float delay = 0) override;
  void Pause(bool immediate = false) override;
  void UnPause() override;
  void Stop(bool force = false, bool invokeCompleteEvent = true) override;
  void Restart(float delay = 0) override;

  // Tells whether it keeps others from being heard: not once it was stopped or is over, nor while its object is hidden.
  bool IsUnderWay() const;
  // Tells whether it was stopped in this frame: the next one raises its completion.
  bool IsAboutToComplete() const;
  // Makes the source as loud as the host, the channel, the sound itself and its fade say together. Nothing else writes
  // the source's volume.
  void ApplyVolume(float fade);
  // Every listener hears it, also when an earlier one disposes the playback.
  void RaiseComplete();
  // Lets go of everything; its channel calls it.
  void SetAsDisposed();

 private:
  void Load(const rt::Ref<rt::AudioSource>& source);

  const std::string _key;
  const std::exception_ptr _exception;
  const rt::Ref<Aud::AudioPlaybackCompleteEvent> _playbackComplete = rt::New<Aud::AudioPlaybackCompleteEvent>();
  rt::Ref<AudioChannel> _channel;
  rt::Ref<rt::AudioSource> _source;
  rt::Ref<AudioMonitor> _monitor;
  rt::Ref<Aud::IAudioCrossSceneMarker> _marker;  // the loader that keeps the clip for it
  const int32_t _priority = 0;
  float _volume = 1;
  bool _mute = false;
  Aud::ReleasePolicy _releasePolicy = {};
  bool _autoDispose = true;
  bool _disposed = false;
  bool _markedCrossScene = false;
  bool _isRaising = false;
};

}  // namespace ZQV::Impl::Aud::Master
