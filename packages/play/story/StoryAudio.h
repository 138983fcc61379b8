#pragma once
#include <variant>

#include "services/zqv/aud/Aud.h"

namespace Kestrum::Nimbo::Story {

enum class AudioType : int32_t { Null = 0, Bgm = 1, Sound = 2, Voice = 3 };  // Null stands for all three
RT_ENUM(AudioType, Null, Bgm, Sound, Voice)

// The three channels of a story and its interactions. Where the sound service is gone, or a channel was disposed,
// nothing plays and the result is none.
//
//   StoryAudio::PlayVoice("voices/tip.ogg");
class StoryAudio {
  using Channel = rt::Ref<::ZQV::Aud::IAudioChannel>;
  using Playback = ::ZQV::Aud::Playback;
  using Policy = ::ZQV::Aud::PlayPolicy;
  static constexpr Policy kUsual = Policy::IgnoreFromSameKey;

 public:
  static constexpr const char* BgmChannelName = "Kestrum.Story.bgm";
  static constexpr const char* SoundChannelName = "Kestrum.Story.sound";
  static constexpr const char* VoiceChannelName = "Kestrum.Story.voice";

  static Channel GetBgm() { return ::ZQV::Aud::GetChannel(BgmChannelName); }
  static Channel GetSound() { return ::ZQV::Aud::GetChannel(SoundChannelName); }
  static Channel GetVoice() { return ::ZQV::Aud::GetChannel(VoiceChannelName); }

  // A clip plays under its name as key. Music loops.
  using KeyOrClip = std::variant<std::string, rt::Ref<rt::AudioClip>>;
  static Playback PlaySound(const KeyOrClip& sound, Policy policy = kUsual);
  static Playback PlayBgm(const KeyOrClip& music, Policy policy = kUsual);
  static Playback PlayVoice(const KeyOrClip& voice, Policy policy = kUsual);

  static void SetAudioChannelVolume(AudioType type, float volume);
  static void SetAudioChannelMute(AudioType type, bool mute);
  static void DestroyAllAudio(AudioType type = AudioType::Null);
  static void PauseAllAudio(AudioType type = AudioType::Null, bool immediate = false);
  static void UnPauseAllAudio(AudioType type = AudioType::Null);
  // Removes the channels from the sound service, when a story ends.
  static void RemoveChannels();

  // Looks among the music, then the voices, then the sounds.
  static Playback GetAudio(const std::string& key);
  static bool HasAudio(const std::string& key) { return bool(GetAudio(key)); }
  static bool IsPlaying(const std::string& key);
  static void DestroyAudio(const std::string& key);
};

}  // namespace Kestrum::Nimbo::Story
