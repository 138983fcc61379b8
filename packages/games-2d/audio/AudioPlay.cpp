#include "games-2d/audio/AudioPlay.h"

#include <cmath>

#include "engine/core/TakeOut.h"
#include "engine/lua/LuaExport.h"
#include "engine/tween/Tweens.h"
#include "games-2d/audio/AudioManager.h"

namespace Kestrum::Modules::Audio {

RT_CLASS(AudioGroup);
RT_CLASS(AudioPlayManager);
RT_CLASS(AudioPlay, RT_BASES(rt::Behaviour), RT_FIELD(audioSource), RT_FIELD(audioClip), RT_FIELD(audioState),
         RT_FIELD(audioType));

}  // namespace Kestrum::Modules::Audio

RT_LUA_ENUM(Kestrum::Modules::Audio::AudioType);
RT_LUA_ENUM(Kestrum::Modules::Audio::AudioState);
RT_LUA(Kestrum::Modules::Audio::AudioPlay, RT_METHOD(Play), RT_CALL(Play, rt::Ref<rt::AudioClip>, int, float, float),
       RT_CALL(Play, rt::Ref<rt::AudioClip>, int, float, float, float), RT_METHOD(Stop), RT_CALL(Stop),
       RT_METHOD(StopLater), RT_METHOD(Pause), RT_METHOD(Resume), RT_METHOD(SetLoop), RT_METHOD(SetVolume),
       RT_METHOD(SetPitch), RT_METHOD(SetTime), RT_METHOD(GetDuration), RT_METHOD(SetFinishCallback),
       RT_CALL(SetFinishCallback, rt::Action<>), RT_METHOD(SetOnlyCallback), RT_METHOD(SetTimeCallback),
       RT_CALL(SetTimeCallback, float, rt::Action<>), RT_METHOD(SetTempoCallback), RT_METHOD(VolumeFadeTo),
       RT_METHOD(VolumeFadeOut), RT_METHOD(VolumeFadeIn), RT_METHOD(StopVolumeFade), RT_METHOD(SetGroup),
       RT_METHOD(SetTag), RT_METHOD(Initial));

namespace Kestrum::Modules::Audio {

static constexpr int kFirstSleepers = 10;
static constexpr const char* kSleeper = "SleepObject";

void AudioPlay::Play(const rt::Ref<rt::AudioClip>& clip, int loop, float volume, float pitch, float spatialBlend,
                     float panStereo) {
  if (!audioSource || (audioSource->IsPlaying() && audioSource->GetClip() == clip)) return;
  // Its callbacks cannot begin it again while it is being stopped, or it would never end.
  if (audioState == AudioState::Stop && audioPlayManager.Lock()) return;
  ++_use;
  audioClip = clip;
  audioSource->SetClip(clip);
  audioSource->volume = volume;
  audioSource->SetLoop(loop != 1);
  audioSource->pitch = pitch;
  audioSource->SetTime(0);
  audioSource->spatialBlend = spatialBlend;
  audioSource->panStereo = panStereo;
  const auto& manager = AudioManager::Instance;
  audioSource->outputGroup = manager ? manager->GetAudioMixerGroup(audioType) : nullptr;
  audioSource->Play();
  audioState = AudioState::IsPlaying;
  clipLength = clip ? clip->GetLength() : 0;
  loopTimes = loop;
  playTimes = 0;
  lastTime = 0;
  _lastBeat.reset();
}

void AudioPlay::Stop(bool isRemoveGroup) {
  const rt::Ref self(this);
  if (!audioSource || !GetSceneObject()->GetActiveSelf() || audioState == AudioState::Stop) return;
  audioSource->Stop();
  audioSource->outputGroup = nullptr;
  audioSource->SetClip(nullptr);
  audioClip = nullptr;
  audioState = AudioState::Stop;
  if (const auto group = _group.Lock(); group && isRemoveGroup) std::erase(group->players, self);
  StopVolumeFade();

  const int use = _use;
  if (_isStopCallback) {
    if (const auto finished = std::exchange(_finishCallback, nullptr)) rt::Guarded([&] { finished(); }, this);
  }
  if (const auto ended = _onlyCallback) rt::Guarded([&] { ended(); }, this);
  if (use != _use) return;
  if (const auto pool = audioPlayManager.Lock()) pool->ReleaseAudioPlay(self);
}

void AudioPlay::StopLater() {
  if (loopTimes > 0 && audioSource && audioSource->GetClip()) playTimes = loopTimes - 1;
}

void AudioPlay::Pause() {
  if (!audioSource || !audioSource->IsPlaying()) return;
  audioState = AudioState::Pause;
  audioSource->Pause();
}

void AudioPlay::Resume() {
  if (!audioSource || audioState != AudioState::Pause) return;
  audioState = AudioState::IsPlaying;
  audioSource->UnPause();
}

void AudioPlay::SetLoop(int loop) {
  if (!audioSource) return;
  audioSource->SetLoop(loop != 1);
  loopTimes = loop;
}

void AudioPlay::SetVolume(float volume) {
  StopVolumeFade();
  if (audioSource) audioSource->volume = volume;
}
void AudioPlay::SetPitch(float pitch) {
  if (audioSource) audioSource->pitch = pitch;
}
void AudioPlay::SetTime(float seconds) {
  if (!audioSource) return;
  audioSource->SetTime(seconds);
  // Going back is not the end of a pass.
  lastTime = std::min(lastTime, std::max(seconds, 0.0f));
}

void AudioPlay::SetFinishCallback(rt::Action<> callback, bool isStopCallback) {
  _finishCallback = std::move(callback);
  _isStopCallback = isStopCallback;
}

void AudioPlay::SetTimeCallback(float time, rt::Action<> callback, bool isOnce) {
  callbackTime = time;
  _timeCallback = std::move(callback);
  onceCallback = isOnce;
}

void AudioPlay::SetTempoCallback(float speed, float tempo, rt::Action<> callback) {
  if (!audioSource) return;
  const float beat = 60 / speed * tempo, time = audioSource->GetTime();
  float next = beat * std::ceil(time / beat);
  if (next == _lastBeat) next += beat;
  // Where there are no beats, the clip's end counts.
  _beats.push_back({next < clipLength ? next : clipLength, std::move(callback)});
}

// ---- Fades

rt::Ref<rt::Tween> AudioPlay::VolumeFadeTo(float time, float volume) {
  StopVolumeFade();
  if (!audioSource) return nullptr;
  const rt::Ref<rt::Tween> fade =
      rt::Tweens::To<float>([source = audioSource] { return source->volume; },
                            [source = audioSource](float now) { source->volume = now; }, volume, time);
  fade->SetTarget(audioSource)->SetUnscaled();
  _volumeFadeTweener = fade;
  return fade;
}

rt::Ref<rt::Tween> AudioPlay::VolumeFadeIn(float time) {
  return VolumeFadeTo(time, AudioManager::Instance ? AudioManager::Instance->GetVolume(audioType) : 1);
}

void AudioPlay::StopVolumeFade() {
  const auto fade = std::exchange(_volumeFadeTweener, nullptr).Lock();
  if (fade && fade->IsActive()) fade->Kill();
}

// ---- The end of each pass

void AudioPlay::OnFrame() {
  if (audioState != AudioState::IsPlaying) return;
  const rt::Ref self(this);
  if (!audioSource || !audioSource->GetClip()) return Stop();
  const int use = _use;
  const float time = std::max(audioSource->GetTime(), 0.0f), last = std::exchange(lastTime, time);
  // A short sound may have begun and ended between two looks. One whose source is paused keeps its position.
  const bool isNextPass = time < last || (time == 0 && !audioSource->GetLoop() && !audioSource->IsPlaying());
  const bool isCounted = loopTimes > 0;
  if (isNextPass && isCounted) ++playTimes;
  const bool isOver = isCounted && playTimes >= loopTimes;

  if (callbackTime) {
    const float wanted = *callbackTime;
    const bool isBehind = wanted > last || (wanted == 0 && last == 0);
    const bool isReached = isNextPass ? (isBehind && wanted <= clipLength) || (!isOver && wanted <= time)
                                      : isBehind && wanted <= time && time != last;
    if (isReached) CallAtTime();
  }
  if (use == _use) CallBeats(time, isNextPass);
  if (!isOver || use != _use) return;
  if (audioSource) audioSource->Stop();  // a callback may play the same clip again
  if (const auto ended = _onlyCallback) rt::Guarded([&] { ended(); }, this);
  if (const auto finished = std::exchange(_finishCallback, nullptr)) rt::Guarded([&] { finished(); }, this);
  if (use == _use) Stop();
}

void AudioPlay::CallBeats(float time, bool isNextPass) {
  const int use = _use;
  if (isNextPass) _lastBeat.reset();
  for (const Beat& beat : rt::TakeOut(_beats, [&](const Beat& each) { return isNextPass || each.time <= time; })) {
    _lastBeat = beat.time < clipLength ? beat.time : 0;  // the end is the next beginning
    if (beat.callback) rt::Guarded([&] { beat.callback(); }, this);
    if (use != _use) return;
  }
}

void AudioPlay::CallAtTime() {
  const auto reached = _timeCallback;
  if (onceCallback) {
    _timeCallback = nullptr;
    callbackTime.reset();
  }
  if (reached) rt::Guarded([&] { reached(); }, this);
}

void AudioPlay::OnDestroyed() {
  _finishCallback = _timeCallback = _onlyCallback = nullptr;
  std::exchange(_beats, {});
}

// ---- The pool

void AudioPlay::SetGroup(const rt::Ref<AudioGroup>& group) {
  _group = group;
  if (group) group->players.push_back(this);
}

void AudioPlay::SetTag(const std::string& name) {
  GetSceneObject()->SetActive(true);
  GetSceneObject()->SetName(name);
}

void AudioPlay::Initial(const rt::Ref<AudioPlayManager>& pool) {
  ++_use;
  audioPlayManager = pool;
  audioSource = GetSceneObject()->GetOrAddComponent<rt::AudioSource>();
  audioSource->SetClip(nullptr);
  audioClip = nullptr;
  audioState = AudioState::Idle;
  audioType = AudioType::None;
  lastTime = 0;
  callbackTime.reset();
  _lastBeat.reset();
  std::exchange(_beats, {});
  playTimes = 0;
  loopTimes = 1;
  _timeCallback = _finishCallback = _onlyCallback = nullptr;
}

AudioPlayManager::AudioPlayManager(const rt::Ref<rt::Transform>& parent) : parent(parent) {
  for (int i = 0; i < kFirstSleepers; ++i) AddSleeper();
}

void AudioPlayManager::AddSleeper() {
  const auto object = rt::New<rt::SceneObject>(kSleeper);
  object->GetTransform()->SetParent(parent.Lock(), false);
  const auto player = object->AddComponent<AudioPlay>();
  object->SetActive(false);
  player->Initial(this);
  _sleepPool.push_back(player);
}

rt::Ref<AudioPlay> AudioPlayManager::GetAudioPlay(const std::string& name) {
  std::erase_if(_sleepPool, [](const auto& player) { return !player; });  // destroyed by a script
  if (_sleepPool.empty()) AddSleeper();
  const rt::Ref<AudioPlay> player = _sleepPool.front();
  _sleepPool.erase(_sleepPool.begin());
  // Whoever had it before may have gone on with it, as with a sound that still plays.
  player->StopVolumeFade();
  player->Initial(this);
  player->SetTag(name);
  return player;
}

void AudioPlayManager::ReleaseAudioPlay(const rt::Ref<AudioPlay>& player) {
  if (!player || std::find(_sleepPool.begin(), _sleepPool.end(), player) != _sleepPool.end()) return;
  const auto object = player->GetSceneObject();
  object->SetName(kSleeper);
  object->GetTransform()->SetAsLastSibling();
  object->SetActive(false);
  player->Initial(this);
  _sleepPool.push_back(player);
}

}  // namespace Kestrum::Modules::Audio
