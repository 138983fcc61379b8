#include "play/story/StoryAudio.h"

#include "engine/core/Log.h"

namespace Kestrum::Nimbo::Story {

using ::ZQV::Aud;

namespace {

constexpr std::pair<AudioType, const char*> kChannels[] = {{AudioType::Bgm, StoryAudio::BgmChannelName},
                                                           {AudioType::Voice, StoryAudio::VoiceChannelName},
                                                           {AudioType::Sound, StoryAudio::SoundChannelName}};

Aud::Channels GetChannels(AudioType type) {
  Aud::Channels channels;
  for (const auto& [kind, name] : kChannels) {
    if (type != AudioType::Null && type != kind) continue;
    if (const auto channel = Aud::GetChannel(name)) channels.push_back(channel);
  }
  return channels;
}

Aud::Playback PlayOn(Aud::IAudioChannel& channel, const StoryAudio::KeyOrClip& sound,
                     const rt::Ref<Aud::PlayOptions>& options) {
  if (const auto* key = std::get_if<std::string>(&sound)) return channel.Play(*key, options);
  if (const auto& clip = std::get<rt::Ref<rt::AudioClip>>(sound)) return channel.Play(clip->GetName(), clip, options);
  rt::LogWarning("音频片段为空，跳过播放");
  return nullptr;
}

Aud::Playback SafePlay(const std::string& channelName, const StoryAudio::KeyOrClip& sound, Aud::PlayPolicy policy) {
  const auto channel = Aud::GetChannel(channelName);
  if (!channel) return nullptr;
  const auto options = rt::New<Aud::PlayOptions>();
  options->PlayPolicy = policy;
  options->Loop = channelName == StoryAudio::BgmChannelName;
  try {
    return PlayOn(*channel.Get(), sound, options);
  } catch (const rt::ObjectDisposedException&) {
    rt::LogWarning("音频声道[" + channelName + "]已失效，跳过播放：" + rt::MessageOf(std::current_exception()));
    return nullptr;
  }
}

}  // namespace

Aud::Playback StoryAudio::PlaySound(const KeyOrClip& sound, Policy policy) {
  return SafePlay(SoundChannelName, sound, policy);
}
Aud::Playback StoryAudio::PlayBgm(const KeyOrClip& music, Policy policy) {
  return SafePlay(BgmChannelName, music, policy);
}
Aud::Playback StoryAudio::PlayVoice(const KeyOrClip& voice, Policy policy) {
  return SafePlay(VoiceChannelName, voice, policy);
}

void StoryAudio::SetAudioChannelVolume(AudioType type, float volume) {
  for (const Channel& channel : GetChannels(type)) channel->SetVolume(volume);
}

void StoryAudio::SetAudioChannelMute(AudioType type, bool mute) {
  for (const Channel& channel : GetChannels(type)) channel->SetMute(mute);
}

void StoryAudio::DestroyAllAudio(AudioType type) {
  for (const Channel& channel : GetChannels(type)) channel->Purge();
}

void StoryAudio::PauseAllAudio(AudioType type, bool immediate) {
  for (const Channel& channel : GetChannels(type)) channel->Pause(immediate);
}

void StoryAudio::UnPauseAllAudio(AudioType type) {
  for (const Channel& channel : GetChannels(type)) channel->UnPause();
}

void StoryAudio::RemoveChannels() {
  for (const auto& channel : kChannels) Aud::RemoveChannel(channel.second);
}

Aud::Playback StoryAudio::GetAudio(const std::string& key) {
  for (const Channel& channel : GetChannels(AudioType::Null))
    if (const Playback playback = channel->GetInfo(key)) return playback;
  return nullptr;
}

bool StoryAudio::IsPlaying(const std::string& key) {
  const Playback playback = GetAudio(key);
  return playback && playback->IsPlaying();
}

void StoryAudio::DestroyAudio(const std::string& key) {
  if (const Playback playback = GetAudio(key)) playback->Dispose();
}

}  // namespace Kestrum::Nimbo::Story
