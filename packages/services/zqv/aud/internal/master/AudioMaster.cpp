#include "services/zqv/aud/internal/master/AudioMaster.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "services/zqv/aud/internal/master/AudioChannel.h"
#include "services/zqv/aud/master/PreloadAudioInfo.h"

namespace ZQV::Impl::Aud::Master {

// The channels stay for the next game, which finds them as they were made.
static const rt::StateReset reset([] {
  if (const auto master = rt::Cast<AudioMaster>(Aud::GetAudioManager())) master->PutBackSettings();
});

AudioMaster::AudioMaster() : _globalObj(rt::New<rt::SceneObject>("[AudioMasterGlobalPool]")) {
  rt::KeepForApp(_globalObj);
}

rt::Ref<Aud::IAudioChannel> AudioMaster::Find(const std::string& channelName) const {
  auto found = std::ranges::find_if(_channels, [&](const auto& channel) { return channel->GetName() == channelName; });
  return found == _channels.end() ? nullptr : *found;
}

rt::Ref<Aud::IAudioChannel> AudioMaster::Get(const std::string& channelName, bool createIfNull,
                                             const rt::Ref<Aud::IAudioLoader>& loader, Aud::PlayPolicy playPolicy,
                                             rt::Ref<Aud::IAudioObjectPool> pool, float percentVolume) {
  if (auto known = Find(channelName); known || !createIfNull) return known;
  if (!pool) {
    if (!_globalPool) _globalPool = rt::New<SimpleAudioObjectPool>(_globalObj);
    pool = _globalPool;
  }
  auto channel =
      rt::New<AudioChannel>(channelName, loader, playPolicy, percentVolume >= 0, GetMixerGroup(channelName), pool);
  _channels.push_back(channel);
  if (percentVolume >= 0) channel->SetPercentVolume(percentVolume);
  channel->NoteSettings();
  return channel;
}

rt::Ref<rt::AudioMixerGroup> AudioMaster::GetMixerGroup(const std::string& channelName) {
  if (!mGlobalMixer) mGlobalMixer = rt::Resources::Load<rt::AudioMixer>("AudioMixers/MasterMixer");
  if (!mGlobalMixer) return nullptr;
  for (const std::string kind : {Aud::kBgmMixer, Aud::kSoundMixer, Aud::kVoiceMixer}) {
    if (channelName != kind && !channelName.ends_with("." + kind)) continue;
    const auto groups = mGlobalMixer->FindMatchingGroups(kind);
    return groups.empty() ? nullptr : groups.front();
  }
  return nullptr;
}

rt::Ref<Aud::IPreloadAudioInfo> AudioMaster::PreloadAudio(const std::string& key, bool requireAudioSource,
                                                          const rt::Ref<Aud::IAudioLoader>& loader) {
  auto fail = [&](auto error) { return rt::New<PreloadAudioInfo>(key, std::make_exception_ptr(error)); };
  if (key.empty()) return fail(Aud::AudioException("key不能为空"));
  const rt::Ref<Aud::IAudioLoader> used = loader ? loader : Aud::GetDefaultAudioLoader();
  if (!used) return fail(Aud::AudioException("无法获取IAudioLoader"));
  const rt::Ref<rt::AudioClip> clip = used->Load(key, AudioChannel::GetLanguage(), false);
  if (!clip) return fail(Aud::AudioNotFoundException(key));
  auto source = requireAudioSource ? rt::New<rt::SceneObject>(key)->AddComponent<rt::AudioSource>() : nullptr;
  return rt::New<PreloadAudioInfo>(key, clip, source);
}

void AudioMaster::Remove(rt::Ref<Aud::IAudioChannel> channel) {
  if (!channel) return;
  channel->Purge();
  std::erase_if(_removed, [](const auto& weak) { return !weak.Lock(); });
  if (std::erase(_channels, channel) > 0) _removed.push_back(channel);
}

void AudioMaster::PutBackSettings() {
  for (const auto& channel : _channels) rt::Cast<AudioChannel>(channel)->PutBackSettings();
  if (!mGlobalMixer) return;
  for (const auto& group : mGlobalMixer->groups) mGlobalMixer->SetFloat(group.parameter, group.decibels);
}

void AudioMaster::Dispose() {
  for (const auto& weak : std::exchange(_removed, {})) {
    if (const auto channel = weak.Lock()) _channels.push_back(channel);
  }
  for (const auto& channel : std::exchange(_channels, {})) rt::Guarded([&] { channel->Purge(); });
  rt::DestroyImmediate(_globalObj);
  rt::DestroyImmediate(std::exchange(mGlobalMixer, nullptr));
}

RT_CLASS(AudioMaster, RT_BASES(ZQV::Aud::IAudioChannelManager));

}  // namespace ZQV::Impl::Aud::Master
