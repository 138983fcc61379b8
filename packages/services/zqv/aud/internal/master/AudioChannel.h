#pragma once
#include "engine/core/text/Text.h"
#include "services/zqv/aud/Aud.h"

namespace ZQV::Impl::Aud::Master {

using ::ZQV::Aud;

// One named channel: it judges each play by its policy and keeps the playbacks until they are disposed.
class AudioChannel : public rt::Object, public Aud::IAudioChannel {
  RT_OBJECT(AudioChannel)
  using Playback = Aud::Playback;
  using Loader = rt::Ref<Aud::IAudioLoader>;
  using Pool = rt::Ref<Aud::IAudioObjectPool>;

  // Without a pool each play makes an object of its own. The policy Default throws ArgumentException.
  AudioChannel(std::string name, Loader loader, Aud::PlayPolicy defaultPlayPolicy, Pool pool = {})
      : AudioChannel(std::move(name), std::move(loader), defaultPlayPolicy, false, nullptr, std::move(pool)) {}
  AudioChannel(std::string name, Loader loader, Aud::PlayPolicy defaultPlayPolicy, bool usePercentVolume,
               Pool pool = {})
      : AudioChannel(std::move(name), std::move(loader), defaultPlayPolicy, usePercentVolume, nullptr,
                     std::move(pool)) {}
  AudioChannel(std::string name, Loader loader, Aud::PlayPolicy defaultPlayPolicy, bool usePercentVolume,
               rt::Ref<rt::AudioMixerGroup> mixerGroup, Pool pool = {});

  const std::string& GetName() const override { return _name; }
  bool GetMute() const override { return _now.mute; }
  void SetMute(bool value) override { _now.mute = value; }
  float GetVolume() const override { return _now.volume; }
  void SetVolume(float value) override { _now.volume = rt::Clamp01(value); }
  Aud::PlayPolicy GetDefaultPlayPolicy() const override { return _now.defaultPlayPolicy; }
  void SetDefaultPlayPolicy(Aud::PlayPolicy value) override { _now.defaultPlayPolicy = value; }
  bool IsPaused() const override { return _now.isPaused; }
  bool GetUsePercentVolume() const override { return _now.usePercentVolume; }
  void SetUsePercentVolume(bool value) override { _now.usePercentVolume = value; }
  float GetPercentVolume() const override { return _now.percentVolume; }
  void SetPercentVolume(float value) override { _now.percentVolume = rt::Clamp01(value); }
  rt::Ref<rt::AudioMixerGroup> GetMixerGroup() const override { return _mixerGroup; }
  Pool GetPool() const override { return _pool; }
  Playback GetCurrentAudio() const override { return _currentAudio; }
  const std::vector<Playback>& GetAudioList() const override { return _playbackInfos; }
  Loader GetLoader() const override { return _loader; }

  Playback Play(const std::string& key, bool loop = false) override;
  Playback Play(const std::string& key, Aud::PlayPolicy playPolicy, bool loop = false) override;
  Playback Play(const std::string& key, Aud::ReleasePolicy releasePolicy, bool loop = false) override;
  Playback Play(const std::string& key, const Options& options) override;
  Playback Play(const std::string& key, const rt::Ref<rt::AudioClip>& clip, const Options& options = {}) override;
  Playback Play(const rt::Ref<Aud::IPreloadAudioInfo>& preloadInfo, const Options& options = {}) override;
  // What all plays come to. A source that the caller gives stays the caller's, and plays one sound at a time.
  Playback Play(std::string key, rt::Ref<rt::AudioClip> clip, rt::Ref<rt::AudioSource> source, Options options);

  rt::Ref<Aud::IAudioMultiTrack> PlayMultiTrack(const Aud::PlayList& list,
                                                const rt::Ref<Aud::MultiTrackOptions>& options = {}) override;
  rt::Ref<Aud::ISequencePlaybackInfo> PlaySequence(const Aud::PlayList& list) override;
  Tempo PlayWithTempo(const std::string& key, const Options& options, float bpm, float meterType = 4,
                      Aud::TempoType tempoType = {}) override;
  Tempo PlayWithTempo(const rt::Ref<Aud::IPreloadAudioInfo>& preloadInfo, const Options& options, float bpm,
                      float meterType = 4, Aud::TempoType tempoType = {}) override;
  Tempo PlayWithTempo(const std::string& key, const rt::Ref<rt::AudioClip>& clip, const Options& options, float bpm,
                      float meterType = 4, Aud::TempoType tempoType = {}) override;

  void Pause(bool immediate = false) override;
  void UnPause() override;
  void StopAll(bool force = false, bool invokeCompleteEvent = true) override;
  Playback GetInfo(const std::string& key) const override;
  void Purge() override;

  rt::Task<Playback> PlayAsync(std::string key, rt::CancelToken token, bool loop = false) override;
  rt::Task<Playback> PlayAsync(std::string key, Options options, rt::CancelToken token) override;
  rt::Task<Playback> PlayAsync(std::string key, Aud::ReleasePolicy releasePolicy, rt::CancelToken token,
                               bool loop = false) override;

  // Notes how games are to find the channel, and makes it so again. No sound ends.
  void NoteSettings() { _first = _now; }
  void PutBackSettings() { _now = _first; }
  // Takes the playback off the list, silences it and hands its object back.
  void DisposeAudio(Playback playback);
  // Under two of the Multiple policies it also makes room, by ending playbacks of the key.
  bool IsAbleToPlay(const std::string& key, const Aud::PlayOptions& options);
  bool IsCurrentAudioValid() const;

  // How loud the host lets this kind of channel be: music or sounds.
  float GetHostVolume() const { return Aud::GetHostVolume(rt::EndsWithIgnoringCase(_name, ".bgm")); }
  // Its own loader, or else the default one.
  Loader GetUsedLoader() const { return _loader ? _loader : Aud::GetDefaultAudioLoader(); }
  // The language that loaders are asked for.
  static std::string GetLanguage();

 private:
  rt::Ref<rt::AudioSource> TakeSource();
  void SetUp(const rt::Ref<rt::AudioSource>& source, const rt::Ref<rt::AudioClip>& clip,
             const Aud::PlayOptions& options);
  void ReleaseOnCompletion(const Playback& playback, Aud::ReleasePolicy releasePolicy);

  const std::string _name;
  const Loader _loader;
  const Pool _pool;
  const rt::Ref<rt::AudioMixerGroup> _mixerGroup;
  // What games can set, and how it was when the channel was made.
  struct Settings {
    Aud::PlayPolicy defaultPlayPolicy;
    bool usePercentVolume;
    float percentVolume = 1, volume = 1;
    bool mute = false, isPaused = false;
  };
  Settings _now, _first;
  std::vector<Playback> _playbackInfos;
  Playback _currentAudio;
};

}  // namespace ZQV::Impl::Aud::Master
