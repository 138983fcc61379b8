#include "games-2d/audio/AudioManager.h"

#include <cmath>

#include "engine/audio/AudioOutput.h"
#include "engine/core/StateReset.h"
#include "engine/device/Preferences.h"
#include "engine/lua/LuaExport.h"
#include "foundation/ksjson/KSJson.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/localization/LocalizationHelper.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/log/LogManager.h"

RT_CLASS(Kestrum::Modules::Audio::AudioManager, RT_BASES(rt::Behaviour), RT_STATIC_FIELD(Instance),
         RT_FIELD(MusicVolume), RT_FIELD(SoundVolume), RT_FIELD(VoiceVolume), RT_FIELD(MusicPitch),
         RT_FIELD(SoundPitch), RT_FIELD(VoicePitch), RT_FIELD(_masterAudioMixer), RT_FIELD(defaultClip));

#define METHOD_OF_CLIP(Name, ...) RT_OVERLOAD(Name, Self::Player (Self::*)(const Self::Clip&, __VA_ARGS__))
#define METHOD_OF_KEY(Name, ...) RT_OVERLOAD(Name, Self::Player (Self::*)(const std::string&, __VA_ARGS__))
RT_LUA(Kestrum::Modules::Audio::AudioManager, RT_FIELD(OnGameSoundSettingCallback), RT_METHOD(GetAudioClipByNum),
       RT_METHOD(GetAudioDuration), RT_METHOD(GetAudioMixerGroup), RT_METHOD(GetAudioMixerGroupByNumber),
       RT_METHOD(GetAudioMixerValue), RT_METHOD(GetMusic), RT_METHOD(PauseAllAudios), RT_CALL(PauseAllAudios),
       RT_METHOD(PauseAllSounds), RT_METHOD(PauseAllVoices), RT_METHOD(PauseMusic), METHOD_OF_KEY(PlayMusicByNum, int),
       METHOD_OF_CLIP(PlayMusicByNum, int), METHOD_OF_KEY(PlaySoundByNum, int, float, float, float, float, int),
       METHOD_OF_CLIP(PlaySoundByNum, int, float, float, float, float, int),
       METHOD_OF_KEY(PlayVoiceByNum, int, float, float, float, float, int, bool),
       METHOD_OF_CLIP(PlayVoiceByNum, int, float, float, float, float, int, bool), RT_METHOD(ResetAudioSettings),
       RT_METHOD(ResumeAllAudios), RT_CALL(ResumeAllAudios), RT_METHOD(ResumeAllSounds), RT_METHOD(ResumeAllVoices),
       RT_METHOD(ResumeMusic), RT_METHOD(SetAudioMixerValue), RT_METHOD(SetGameSoundSetting),
       RT_CALL(SetGameSoundSetting, float, float), RT_METHOD(SetMusicPitch), RT_METHOD(SetMusicVolume),
       RT_METHOD(SetSoundPitch), RT_METHOD(SetSoundVolume), RT_METHOD(SetVoicePitch), RT_METHOD(SetVoiceVolume),
       RT_METHOD(StopAllAudios), RT_CALL(StopAllAudios), RT_METHOD(StopAllSounds), RT_METHOD(StopAllVoices),
       RT_METHOD(StopMusic));

namespace Kestrum::Modules::Audio {

rt::Ref<AudioManager> AudioManager::Instance;

namespace {

using EventListener::CustomEventListener;
using EventListener::EventCategory;
using EventListener::EventType;
using Framework::App::Global;
using Native::NativeProtocol;

constexpr float kSilentVolume = 0.0001f;

const rt::StateReset reset(rt::Until::ProcessEnds, [] { AudioManager::Instance = nullptr; });

void ForgetCallbacks(const rt::Ref<AudioPlay>& player) {
  player->SetFinishCallback(nullptr);
  player->SetOnlyCallback(nullptr);
}

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<AudioManager>(); }

// Each game has its own.
std::string GetSettingKey(const std::string& name) {
  return App::Info::LoadGameData ? name + "_" + App::Info::LoadGameData->ident : name;
}
// An older version kept one for all games.
float ReadSetting(const std::string& name, float defaultValue) {
  return rt::Preferences::GetFloat(GetSettingKey(name), rt::Preferences::GetFloat(name, defaultValue));
}

float ToDecibels(float volume) { return volume > kSilentVolume ? 20 * std::log10(volume) : rt::AudioMixer::kSilence; }

// What others ask of the games' sounds.
[[maybe_unused]] const bool areKnown = [] {
  Framework::Luas::LuaManager::GetNeighbours().listenToHost = [] {
    if (AudioManager::Instance) AudioManager::Instance->GameSoundSettingListener();
  };
  auto& neighbour = SubAppSys::AudioNeighbour::Get();
  neighbour.play = [](const std::string& address, rt::Action<> onEnd) -> rt::Ref<rt::Object> {
    const auto manager = AudioManager::Instance;
    const auto clip = manager ? manager->GetAudioClip(address) : nullptr;
    if (!clip) return nullptr;
    const auto player = manager->PlaySound(clip);
    player->SetFinishCallback(std::move(onEnd), true);
    return player;
  };
  neighbour.stop = [](rt::Ref<rt::Object> player) {
    if (const auto playing = rt::Cast<AudioPlay>(player)) playing->Stop();
  };
  neighbour.setVolumes = [](float effects, float music) {
    if (AudioManager::Instance) AudioManager::Instance->SetGameSoundSetting(effects, music, false);
  };
  neighbour.readSettings = [] {
    if (AudioManager::Instance) AudioManager::Instance->ReadSettings();
  };
  neighbour.stopAll = [](bool containMusic) {
    if (AudioManager::Instance) AudioManager::Instance->StopAllAudios(containMusic);
  };
  neighbour.clearEverything = &AudioManager::ClearEverything;
  neighbour.getLanguage = [] { return std::string(Localization::LocalizationHelper::GetSelectedCode()); };
  return true;
}();

}  // namespace

void AudioManager::OnCreated() {
  Instance = this;
  ReadSettings();
  if (_masterAudioMixer) _audioMixerGroups = _masterAudioMixer->FindMatchingGroups("Master");
  _audioPlayManager = rt::New<AudioPlayManager>(GetTransform());
  SetGameSoundSetting(Global::AudioConfig.soundEffectVolume, Global::AudioConfig.bgVolume, false);
  GameSoundSettingListener();
}

void AudioManager::ReadSettings() {
  // A volume below 0 in the preferences leaves the authored one.
  for (auto [name, volume] :
       {std::pair("MusicVolume", &MusicVolume), {"SoundVolume", &SoundVolume}, {"VoiceVolume", &VoiceVolume}}) {
    const float kept = ReadSetting(name, 1);
    if (kept >= 0) *volume = kept;
  }
  for (auto [name, pitch] :
       {std::pair("MusicPitch", &MusicPitch), {"SoundPitch", &SoundPitch}, {"VoicePitch", &VoicePitch}})
    *pitch = ReadSetting(name, *pitch);
}

void AudioManager::OnDestroyed() {
  if (Instance.GetObject() == this) Instance = nullptr;
  OnGameSoundSettingCallback = nullptr;
}

void AudioManager::ClearEverything() {
  if (const auto manager = std::exchange(Instance, nullptr)) rt::Destroy(manager->GetSceneObject());
}

// ---- Playing

AudioManager::Player AudioManager::Play(AudioType type, const Clip& clip, int loop, float volume, float pitch,
                                        float spatialBlend, float panStereo) {
  if (!clip) throw rt::ArgumentNullException("audioClip");
  const char* name = type == AudioType::Music ? "Music" : type == AudioType::Sound ? "Sound" : "Voice";
  const Player player = _audioPlayManager->GetAudioPlay(std::string("2D_") + name + "_" + clip->GetName());
  player->audioType = type;
  player->Play(clip, loop, volume, pitch, spatialBlend, panStereo);
  return player;
}

AudioManager::Clip AudioManager::Find(const std::string& key, LoadType loadType) {
  const Clip clip = _audioClipManager->GetAudioClip(key, false, loadType);
  if (!clip) Logger()->Warn("播放音频资源失败, 找不到key值:" + key);
  return clip;
}

AudioManager::Player AudioManager::PlayMusic(const std::string& key, LoadType loadType) {
  const Clip clip = Find(key, loadType);
  return clip ? PlayMusic(clip) : nullptr;
}

AudioManager::Player AudioManager::PlayMusic(const Clip& clip) {
  if (!clip) {
    Logger()->Warn("[AudioManager/PlayMusic()] audioClip==null !");
    return nullptr;
  }
  const rt::Ref self(this);
  StopMusic();
  // The end of the last one may have begun another, which must not play along.
  if (const Player other = GetMusic()) {
    ForgetCallbacks(other);
    StopMusic();
  }
  return _audioMusic = Play(AudioType::Music, clip, -1, MusicVolume, MusicPitch, 0, 0);
}

AudioManager::Player AudioManager::PlaySound(const std::string& key, int loop, float volume, float pitch,
                                             float spatialBlend, float panStereo, LoadType loadType) {
  const Clip clip = Find(key, loadType);
  return clip ? PlaySound(clip, loop, volume, pitch, spatialBlend, panStereo) : nullptr;
}

AudioManager::Player AudioManager::PlaySound(const Clip& clip, int loop, float volume, float pitch, float spatialBlend,
                                             float panStereo) {
  const Player player = Play(AudioType::Sound, clip, loop, volume < 0 ? SoundVolume : volume,
                             pitch < 0 ? SoundPitch : pitch, spatialBlend, panStereo);
  player->SetGroup(_audioSounds);
  return player;
}

AudioManager::Player AudioManager::PlaySoundOnly(const std::string& key, float volume, float pitch, float spatialBlend,
                                                 float panStereo, LoadType loadType) {
  if (std::find(_onlyList.begin(), _onlyList.end(), key) != _onlyList.end()) return nullptr;
  const Clip clip = Find(key, loadType);
  if (!clip) return nullptr;
  _onlyList.push_back(key);
  const Player player = PlaySound(clip, 1, volume, pitch, spatialBlend, panStereo);
  // It may be called twice, and the key may play anew by then.
  player->SetOnlyCallback([self = rt::WeakRef(this), key, isOver = false]() mutable {
    const auto manager = self.Lock();
    if (!manager || std::exchange(isOver, true)) return;
    std::erase(manager->_onlyList, key);
  });
  return player;
}

AudioManager::Player AudioManager::PlayVoice(const std::string& key, int loop, float volume, float pitch,
                                             float spatialBlend, float panStereo, LoadType loadType, bool isNewI18N) {
  const Clip clip = _audioClipManager->GetAudioClipI18n(key, "", false, loadType, isNewI18N);
  if (clip) return PlayVoice(clip, loop, volume, pitch, spatialBlend, panStereo);
  Logger()->Warn("播放音频资源失败, 找不到key值:" + key);
  return nullptr;
}

AudioManager::Player AudioManager::PlayVoice(const Clip& clip, int loop, float volume, float pitch, float spatialBlend,
                                             float panStereo) {
  const Player player = Play(AudioType::Voice, clip, loop, volume < 0 ? VoiceVolume : volume,
                             pitch < 0 ? VoicePitch : pitch, spatialBlend, panStereo);
  player->SetGroup(_audioVoices);
  return player;
}

AudioManager::Clip AudioManager::GetAudioClipByNum(const std::string& key, bool isI18N, const std::string& lang,
                                                   int loadType, bool isNewI18N) {
  return GetAudioClip(key, isI18N, lang, false, LoadType(loadType), isNewI18N);
}

AudioManager::Player AudioManager::PlaySoundByNum(const std::string& key, int loop, float volume, float pitch,
                                                  float spatialBlend, float panStereo, int loadType) {
  return PlaySound(key, loop, volume, pitch, spatialBlend, panStereo, LoadType(loadType));
}

AudioManager::Player AudioManager::PlaySoundByNum(const Clip& clip, int loop, float volume, float pitch,
                                                  float spatialBlend, float panStereo, int) {
  return PlaySound(clip, loop, volume, pitch, spatialBlend, panStereo);
}

AudioManager::Player AudioManager::PlayVoiceByNum(const std::string& key, int loop, float volume, float pitch,
                                                  float spatialBlend, float panStereo, int loadType, bool isNewI18N) {
  return PlayVoice(key, loop, volume, pitch, spatialBlend, panStereo, LoadType(loadType), isNewI18N);
}

AudioManager::Player AudioManager::PlayVoiceByNum(const Clip& clip, int loop, float volume, float pitch,
                                                  float spatialBlend, float panStereo, int, bool) {
  return PlayVoice(clip, loop, volume, pitch, spatialBlend, panStereo);
}

AudioManager::Clip AudioManager::GetAudioClip(const std::string& key, bool isI18n, const std::string& lang,
                                              bool isCache, LoadType loadType, bool isNewI18n) {
  return isI18n ? _audioClipManager->GetAudioClipI18n(key, lang, isCache, loadType, isNewI18n)
                : _audioClipManager->GetAudioClip(key, isCache, loadType);
}

float AudioManager::GetAudioDuration(const std::string& key, bool isI18n, const std::string& lang, bool isKeyI18n) {
  return _audioClipManager->GetAudioDuration(key, isI18n, lang, isKeyI18n);
}

// ---- What plays

AudioManager::Player AudioManager::GetMusic() {
  // Its player may play a sound by now.
  if (_audioMusic && _audioMusic->audioType != AudioType::Music) _audioMusic = nullptr;
  return _audioMusic;
}

void AudioManager::StopMusic() {
  const Player music = GetMusic();
  _audioMusic = nullptr;
  if (music) music->Stop();
}
void AudioManager::PauseMusic() {
  if (const Player music = GetMusic()) music->Pause();
}
void AudioManager::ResumeMusic() {
  if (const Player music = GetMusic()) music->Resume();
}

void AudioManager::SetMusicVolume(float volume) {
  MusicVolume = volume;
  rt::Preferences::SetFloat(GetSettingKey("MusicVolume"), volume);
  if (const Player music = GetMusic()) music->SetVolume(volume);
}

void AudioManager::SetMusicPitch(float pitch) {
  MusicPitch = pitch;
  rt::Preferences::SetFloat(GetSettingKey("MusicPitch"), pitch);
  if (const Player music = GetMusic()) music->SetPitch(pitch);
}

float AudioManager::GetVolume(AudioType type) const {
  switch (type) {
    case AudioType::Music:
      return MusicVolume;
    case AudioType::Sound:
      return SoundVolume;
    case AudioType::Voice:
      return VoiceVolume;
    case AudioType::None:
      break;
  }
  return 1;
}

// Callbacks may start further players, which are reached too.
template <class... A>
void AudioManager::ForAll(Group group, void (AudioPlay::*call)(A...), A... arguments) {
  for (size_t i = 0; i < group->players.size(); ++i) {
    if (const Player player = group->players[i]) (player.Get()->*call)(arguments...);
  }
}

void AudioManager::StopAll(const Group& group) {
  const rt::Ref self(this);
  const size_t count = group->players.size();
  for (size_t i = 0; i < group->players.size(); ++i) {
    const Player player = group->players[i];
    if (!player) continue;
    // A sound whose callback starts it again would never end.
    if (i >= count) ForgetCallbacks(player);
    player->Stop(false);
  }
  group->players.clear();
  if (group == _audioSounds) _onlyList.clear();
}

void AudioManager::StopAllAudios(bool containMusic) {
  const rt::Ref self(this);
  StopAllSounds();
  StopAllVoices();
  if (containMusic) StopMusic();
}

void AudioManager::PauseAllAudios(bool containMusic) {
  PauseAllSounds();
  PauseAllVoices();
  if (containMusic) PauseMusic();
}

void AudioManager::ResumeAllAudios(bool containMusic) {
  ResumeAllSounds();
  ResumeAllVoices();
  if (containMusic) ResumeMusic();
}

// ---- The mixer

rt::Ref<rt::AudioMixerGroup> AudioManager::GetAudioMixerGroup(AudioType audioType) const {
  return GetAudioMixerGroupByNumber(int(audioType));
}

rt::Ref<rt::AudioMixerGroup> AudioManager::GetAudioMixerGroupByNumber(int audioType) const {
  const int64_t place = int64_t(audioType) + 1;
  return place >= 0 && place < int64_t(_audioMixerGroups.size()) ? _audioMixerGroups[place] : nullptr;
}

void AudioManager::SetAudioMixerValue(const std::string& name, float value) {
  if (_masterAudioMixer) _masterAudioMixer->SetFloat(name, value);
}

float AudioManager::GetAudioMixerValue(const std::string& name) const {
  return _masterAudioMixer ? _masterAudioMixer->GetFloat(name).value_or(0) : 0;
}

void AudioManager::SetGameSoundSetting(float soundEffectVolume, float bgVolume, bool syncToApp) {
  Global::AudioConfig = {bgVolume, soundEffectVolume};
  const float music = std::clamp(bgVolume, 0.0f, 1.0f), effects = std::clamp(soundEffectVolume, 0.0f, 1.0f);
  SetAudioMixerValue("MusicVolume", ToDecibels(music));
  SetAudioMixerValue("SoundVolume", ToDecibels(effects));
  SetAudioMixerValue("VoiceVolume", ToDecibels(effects));
  if (syncToApp) NativeProtocol::SetGameSoundSetting(music, effects);
}

void AudioManager::GameSoundSettingListener() {
  CustomEventListener::RemoveEventListener(EventCategory::CommonAction, EventType::GameSoundSetting, nullptr);
  CustomEventListener::AddEventListener(EventCategory::CommonAction, EventType::GameSoundSetting,
                                        {rt::WeakRef(this), &AudioManager::OnGameSoundSetting});
}

void AudioManager::OnGameSoundSetting(const CustomEventListener::EventData& message) {
  using Brio::KSJson;
  const auto members = KSJson::DeserializeSafeMode(message.value_or(""));
  const auto fields = members ? members->AsDictionary() : nullptr;
  if (!fields || !fields->contains("params") || !fields->at("params")) return;
  const auto setting = KSJson::DeserializeSafeMode(fields->at("params")->AsString().value_or(""));
  if (!setting || !setting->IsDictionary()) return;
  const auto volumes = setting->To<Global::AudioSettings>();
  SetGameSoundSetting(volumes.soundEffectVolume, volumes.bgVolume, false);
  if (const auto callback = OnGameSoundSettingCallback) callback(volumes.bgVolume, volumes.soundEffectVolume);
}

void AudioManager::ResetAudioSettings() { rt::AudioOutput::Reset(); }

}  // namespace Kestrum::Modules::Audio
