#pragma once
#include "services/zqv/aud/internal/master/SimpleAudioObjectPool.h"

namespace ZQV::Impl::Aud::Master {

// The shipped channel manager: the channels by name, one pool of audio objects for all of them, and the master mixer.
class AudioMaster : public rt::Object, public Aud::IAudioChannelManager {
  RT_OBJECT(AudioMaster)
  AudioMaster();

  const Aud::Channels& GetChannels() const override { return _channels; }
  rt::Ref<Aud::IAudioChannel> Get(const std::string& channelName, bool createIfNull,
                                  const rt::Ref<Aud::IAudioLoader>& loader, Aud::PlayPolicy playPolicy,
                                  float percentVolume = -1) override {
    return Get(channelName, createIfNull, loader, playPolicy, nullptr, percentVolume);
  }
  // Returns the named channel, making it first if `createIfNull` allows. Without a pool it uses the global one.
  rt::Ref<Aud::IAudioChannel> Get(const std::string& channelName, bool createIfNull,
                                  const rt::Ref<Aud::IAudioLoader>& loader, Aud::PlayPolicy playPolicy,
                                  rt::Ref<Aud::IAudioObjectPool> pool, float percentVolume);
  bool Has(const std::string& channelName) const override { return bool(Find(channelName)); }
  rt::Ref<Aud::IPreloadAudioInfo> PreloadAudio(const std::string& key, bool requireAudioSource,
                                               const rt::Ref<Aud::IAudioLoader>& loader) override;
  void Remove(rt::Ref<Aud::IAudioChannel> channel) override;
  rt::Ref<rt::AudioMixerGroup> GetMixerGroup(const std::string& channelName) override;
  // Puts back what games can set on the channels and the mixer. No sound ends.
  void PutBackSettings();
  // Ends every sound, and destroys the pool and the mixer.
  void Dispose() override;

 private:
  rt::Ref<Aud::IAudioChannel> Find(const std::string& channelName) const;

  const rt::Ref<rt::SceneObject> _globalObj;
  rt::Ref<SimpleAudioObjectPool> _globalPool;
  Aud::Channels _channels;
  // Whoever kept one of these may play on, and a load that was under way still starts its sound.
  std::vector<rt::WeakRef<Aud::IAudioChannel>> _removed;
  rt::Ref<rt::AudioMixer> mGlobalMixer;
};

}  // namespace ZQV::Impl::Aud::Master
