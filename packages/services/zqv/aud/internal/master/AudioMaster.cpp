#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/aud/AudioLoaders.h"
#include "services/zqv/aud/internal/master/AudioChannel.h"
#include "services/zqv/aud/internal/master/SimpleAudioObjectPool.h"
#include "services/zqv/aud/master/PreloadAudioInfo.h"

namespace ZQV::Impl::Aud {
namespace Master {

// The shipped channel manager: the channels by name, one pool of audio objects for all of them, and the master mixer.
class AudioMaster : public rt::Object, public Aud::IAudioChannelManager {
  RT_OBJECT(AudioMaster)
  AudioMaster() : _globalObj(rt::New<rt::SceneObject>("[AudioMasterGlobalPool]")) { rt::KeepForApp(_globalObj); }

  const Aud::Channels& GetChannels() const override { return _channels; }
  rt::Ref<Aud::IAudioChannel> Get(const std::string& channelName, bool createIfNull,
                                  const rt::Ref<Aud::IAudioLoader>& loader, Aud::PlayPolicy playPolicy,
                                  float percentVolume = -1) override {
    if (auto known = Find(channelName); known || !createIfNull) return known;
    if (!_globalPool) _globalPool = rt::New<SimpleAudioObjectPool>(_globalObj);
    auto channel = rt::New<AudioChannel>(channelName, loader, playPolicy, percentVolume >= 0,
                                         GetMixerGroup(channelName), _globalPool);
    _channels.push_back(channel);
    if (percentVolume >= 0) channel->SetPercentVolume(percentVolume);
    channel->NoteSettings();
    return channel;
  }
  bool Has(const std::string& channelName) const override { return bool(Find(channelName)); }
  rt::Ref<Aud::IPreloadAudioInfo> PreloadAudio(const std::string& key, bool requireAudioSource,
                                               const rt::Ref<Aud::IAudioLoader>& loader) override {
    auto fail = [&](auto error) { return rt::New<PreloadAudioInfo>(key, std::make_exception_ptr(error)); };
    if (key.empty()) return fail(Aud::AudioException("key不能为空"));
    const rt::Ref<Aud::IAudioLoader> used = loader ? loader : Aud::GetDefaultAudioLoader();
    if (!used) return fail(Aud::AudioException("无法获取IAudioLoader"));
    const rt::Ref<rt::AudioClip> clip = used->Load(key, AudioChannel::GetLanguage(), false);
    if (!clip) return fail(Aud::AudioNotFoundException(key));
    auto source = requireAudioSource ? rt::New<rt::SceneObject>(key)->AddComponent<rt::AudioSource>() : nullptr;
    return rt::New<PreloadAudioInfo>(key, clip, source);
  }
  void Remove(rt::Ref<Aud::IAudioChannel> channel) override {
    if (!channel) return;
    channel->Purge();
    std::erase_if(_removed, [](const auto& weak) { return !weak.Lock(); });
    if (std::erase(_channels, channel) > 0) _removed.push_back(channel);
  }
  rt::Ref<rt::AudioMixerGroup> GetMixerGroup(const std::string& channelName) override {
    if (!mGlobalMixer) mGlobalMixer = rt::Resources::Load<rt::AudioMixer>("AudioMixers/MasterMixer");
    if (!mGlobalMixer) return nullptr;
    for (const std::string kind : {Aud::kBgmMixer, Aud::kSoundMixer, Aud::kVoiceMixer}) {
      if (channelName != kind && !channelName.ends_with("." + kind)) continue;
      const auto groups = mGlobalMixer->FindMatchingGroups(kind);
      return groups.empty() ? nullptr : groups.front();
    }
    return nullptr;
  }
  // Puts back what games can set on the channels and the mixer. No sound ends.
  void PutBackSettings() {
    for (const auto& channel : _channels) rt::Cast<AudioChannel>(channel)->PutBackSettings();
    if (!mGlobalMixer) return;
    for (const auto& group : mGlobalMixer->groups) mGlobalMixer->SetFloat(group.parameter, group.decibels);
  }
  // Ends every sound, and destroys the pool and the mixer.
  void Dispose() override {
    for (const auto& weak : std::exchange(_removed, {})) {
      if (const auto channel = weak.Lock()) _channels.push_back(channel);
    }
    for (const auto& channel : std::exchange(_channels, {})) rt::Guarded([&] { channel->Purge(); });
    rt::DestroyImmediate(_globalObj);
    rt::DestroyImmediate(std::exchange(mGlobalMixer, nullptr));
  }

 private:
  rt::Ref<Aud::IAudioChannel> Find(const std::string& channelName) const {
    auto found =
        std::ranges::find_if(_channels, [&](const auto& channel) { return channel->GetName() == channelName; });
    return found == _channels.end() ? nullptr : *found;
  }

  const rt::Ref<rt::SceneObject> _globalObj;
  rt::Ref<SimpleAudioObjectPool> _globalPool;
  Aud::Channels _channels;
  // Whoever kept one of these may play on, and a load that was under way still starts its sound.
  std::vector<rt::WeakRef<Aud::IAudioChannel>> _removed;
  rt::Ref<rt::AudioMixer> mGlobalMixer;
};
RT_CLASS(AudioMaster, RT_BASES(ZQV::Aud::IAudioChannelManager));

// The channels stay for the next game, which finds them as they were made.
static const rt::StateReset reset([] {
  if (const auto master = rt::Cast<AudioMaster>(Aud::GetAudioManager())) master->PutBackSettings();
});

}  // namespace Master

struct Bootstrapper {
  static void Execute() {
    if (!::ZQV::Aud::GetAudioManager()) ::ZQV::Aud::TrySetAudioChannelManager(rt::New<Master::AudioMaster>());
    // A sub-app that runs already is past the stage at which it would bind the loader.
    const bool isInSubApp = !Default::ResourceAudioLoader::GetCurrentSubAppId().empty();
    ::ZQV::Aud::TrySetAudioLoader(
        rt::New<Default::DefaultAudioLoader>(nullptr, isInSubApp ? "" : ::ZQV::Bootstrapper::AppId));
  }
};

// Games bring loaders of their own.
static const rt::ModuleRelease release([](const rt::Module& module) {
  using ::ZQV::Aud;
  const auto goes = rt::IsOf(module);
  const bool losesDefault = goes(Aud::GetDefaultAudioLoader());
  if (losesDefault) Aud::SetDefaultAudioLoader(nullptr);
  // Before the service has started there is nothing else, and its start brings a loader.
  const auto manager = Aud::GetAudioManager();
  if (!manager) return;
  for (const auto& channel : Aud::Channels(manager->GetChannels()))
    if (goes(channel->GetLoader())) manager->Remove(channel);
  if (losesDefault) Bootstrapper::Execute();
});

static const ModuleSteps steps("Aud", Bootstrapper::Execute, ::ZQV::Aud::ClearEverything);

}  // namespace ZQV::Impl::Aud
