#pragma once
#include "engine/audio/AudioMixer.h"
#include "games-2d/audio/AudioClipManager.h"
#include "games-2d/audio/AudioPlay.h"
#include "services-2d/event-listener/CustomEventListener.h"

namespace Kestrum::Modules::Audio {

// The sound of the running 2D game: one music, and any number of sounds and voices. It stands on an object of the
// game's content, which has the mixer and the clip that replaces missing voices.
//
//   AudioManager::Instance->PlaySound("sounds/drop.mp3");
//   AudioManager::Instance->PlayVoice("hello", 3)->SetFinishCallback(goOn);      in the selected language, three times
//
// Keys are addresses. Where there is no clip, the calls that play log a warning and return none. Volumes and pitches
// below 0 stand for the channel's own.
class AudioManager : public rt::Behaviour {
  RT_OBJECT(AudioManager)
  using Clip = rt::Ref<rt::AudioClip>;
  using Player = rt::Ref<AudioPlay>;
  using LoadType = Addressable::LoadType;
  using OnGameSoundSettingCallLua = rt::Action<float, float>;

  // The one that was created last, while it lives.
  static rt::Ref<AudioManager> Instance;

  float MusicVolume = 1, SoundVolume = 1, VoiceVolume = 1;
  float MusicPitch = 1, SoundPitch = 1, VoicePitch = 1;
  // Its groups are the whole, music, sounds and voices, in this order; the last three expose their levels as
  // "MusicVolume", "SoundVolume" and "VoiceVolume".
  rt::Ref<rt::AudioMixer> _masterAudioMixer;
  Clip defaultClip;
  // Hears of the volumes of music and of effects whenever the host sets them.
  OnGameSoundSettingCallLua OnGameSoundSettingCallback;

  // ---- Music, which plays without end and in place of the one before

  Player PlayMusic(const std::string& key, LoadType loadType = LoadType::Global);
  Player PlayMusic(const Clip& clip);
  void StopMusic();
  void PauseMusic();
  void ResumeMusic();
  // These two are also kept for the game's next launch.
  void SetMusicVolume(float volume);
  void SetMusicPitch(float pitch);
  // Returns none once the music has ended, whoever has stopped it.
  Player GetMusic();

  // ---- Sounds and voices

  Player PlaySound(const std::string& key, int loop = 1, float volume = -1, float pitch = -1, float spatialBlend = 0,
                   float panStereo = 0, LoadType loadType = LoadType::Follow);
  Player PlaySound(const Clip& clip, int loop = 1, float volume = -1, float pitch = -1, float spatialBlend = 0,
                   float panStereo = 0);
  // Returns none while the same key plays by this call.
  Player PlaySoundOnly(const std::string& key, float volume = -1, float pitch = -1, float spatialBlend = 0,
                       float panStereo = 0, LoadType loadType = LoadType::Follow);
  Player PlayVoice(const std::string& key, int loop = 1, float volume = -1, float pitch = -1, float spatialBlend = 0,
                   float panStereo = 0, LoadType loadType = LoadType::Follow, bool isNewI18N = false);
  Player PlayVoice(const Clip& clip, int loop = 1, float volume = -1, float pitch = -1, float spatialBlend = 0,
                   float panStereo = 0);
  void StopAllSounds() { StopAll(_audioSounds); }
  void StopAllVoices() { StopAll(_audioVoices); }
  void PauseAllSounds() { ForAll(_audioSounds, &AudioPlay::Pause); }
  void PauseAllVoices() { ForAll(_audioVoices, &AudioPlay::Pause); }
  void ResumeAllSounds() { ForAll(_audioSounds, &AudioPlay::Resume); }
  void ResumeAllVoices() { ForAll(_audioVoices, &AudioPlay::Resume); }
  void StopAllAudios(bool containMusic = false);
  void PauseAllAudios(bool containMusic = false);
  void ResumeAllAudios(bool containMusic = false);
  // These reach what plays now, not what comes: a game may hush it for a speech. A mute button sets the field too.
  void SetSoundVolume(float volume) { ForAll(_audioSounds, &AudioPlay::SetVolume, volume); }
  void SetSoundPitch(float pitch) { ForAll(_audioSounds, &AudioPlay::SetPitch, pitch); }
  void SetVoiceVolume(float volume) { ForAll(_audioVoices, &AudioPlay::SetVolume, volume); }
  void SetVoicePitch(float pitch) { ForAll(_audioVoices, &AudioPlay::SetPitch, pitch); }

  // Returns the channel's own volume.
  float GetVolume(AudioType type) const;
  // Takes the volumes and pitches that the launched game has kept.
  void ReadSettings();

  // ---- Clips, see AudioClipManager

  Clip GetAudioClip(const std::string& key, bool isI18n = false, const std::string& lang = "", bool isCache = false,
                    LoadType loadType = LoadType::Follow, bool isNewI18n = false);
  float GetAudioDuration(const std::string& key, bool isI18n, const std::string& lang, bool isKeyI18n);

  // ---- For scripts, which give a LoadType as its number

  Clip GetAudioClipByNum(const std::string& key, bool isI18N, const std::string& lang, int loadType, bool isNewI18N);
  Player PlayMusicByNum(const std::string& key, int loadType) { return PlayMusic(key, LoadType(loadType)); }
  Player PlayMusicByNum(const Clip& clip, int) { return PlayMusic(clip); }
  Player PlaySoundByNum(const std::string& key, int loop, float volume, float pitch, float spatialBlend,
                        float panStereo, int loadType);
  Player PlaySoundByNum(const Clip& clip, int loop, float volume, float pitch, float spatialBlend, float panStereo,
                        int);
  Player PlayVoiceByNum(const std::string& key, int loop, float volume, float pitch, float spatialBlend,
                        float panStereo, int loadType, bool isNewI18N);
  Player PlayVoiceByNum(const Clip& clip, int loop, float volume, float pitch, float spatialBlend, float panStereo, int,
                        bool);

  // ---- The mixer

  // Returns the channel's group, or none when the mixer has no such group.
  rt::Ref<rt::AudioMixerGroup> GetAudioMixerGroup(AudioType audioType) const;
  rt::Ref<rt::AudioMixerGroup> GetAudioMixerGroupByNumber(int audioType) const;
  void SetAudioMixerValue(const std::string& name, float value);
  float GetAudioMixerValue(const std::string& name) const;
  // Sets the levels of all games, from 0 to 1, and tells the host if asked to.
  void SetGameSoundSetting(float soundEffectVolume, float bgVolume, bool syncToApp = true);
  // Listens for the host's levels, in place of whoever did so.
  void GameSoundSettingListener();
  void ResetAudioSettings();

  // Destroys the manager and its object, with all that plays.
  static void ClearEverything();

 protected:
  void OnCreated() override;
  void OnStarted() override { _audioClipManager->SetDefaultClip(defaultClip); }
  void OnDestroyed() override;

 private:
  using Group = rt::Ref<AudioGroup>;
  Player Play(AudioType type, const Clip& clip, int loop, float volume, float pitch, float spatialBlend,
              float panStereo);
  Clip Find(const std::string& key, LoadType loadType);
  void StopAll(const Group& group);
  template <class... A>
  void ForAll(Group group, void (AudioPlay::*call)(A...), A... arguments);
  void OnGameSoundSetting(const EventListener::CustomEventListener::EventData& message);

  Player _audioMusic;
  const Group _audioSounds = rt::New<AudioGroup>(), _audioVoices = rt::New<AudioGroup>();
  rt::Ref<AudioPlayManager> _audioPlayManager;
  const rt::Ref<AudioClipManager> _audioClipManager = rt::New<AudioClipManager>();
  std::vector<rt::Ref<rt::AudioMixerGroup>> _audioMixerGroups;
  std::vector<std::string> _onlyList;  // what PlaySoundOnly plays
};

}  // namespace Kestrum::Modules::Audio
