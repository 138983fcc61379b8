/*
 * Sounds are started, judged and ended for one channel. The overloads of Play and PlayAsync get a
 * clip from the loader or the caller and meet in the Play that takes a source. There IsAbleToPlay
 * applies the policy, a source is taken if none was given, and the AudioMonitor on its object is
 * started. A playback stays in _playbackInfos until DisposeAudio takes it out, and _currentAudio
 * is the exclusive one that later exclusive plays are judged against. Refusals and clips not found
 * come back as playbacks that carry an exception, but a null clip from the caller gives nullptr.
 */
#include "services/zqv/aud/internal/master/AudioChannel.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "services/zqv/aud/internal/master/AudioMonitor.h"
#include "services/zqv/aud/internal/master/Players.h"
#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Aud::Master {
namespace {

using Playback = Aud::Playback;
using Policy = Aud::PlayPolicy;

// Exclusive plays take the _currentAudio slot and push out its holder. The three Multiple policies
// leave that slot alone.
bool IsExclusive(Policy policy) {
  return policy != Policy::Multiple && policy != Policy::MultipleIgnoreSameKey &&
         policy != Policy::MultipleInterruptFromSameKey;
}

AudioChannel::Options MakeOptions(bool loop, Policy playPolicy = {}, Aud::ReleasePolicy releasePolicy = {}) {
  auto options = rt::New<Aud::PlayOptions>();
  options->Loop = loop;
  options->PlayPolicy = playPolicy;
  options->ReleasePolicy = releasePolicy;
  return options;
}

// The error is taken with its own type, so the exception pointer keeps it and is not cut down to a
// base class.
Playback Failed(const std::string& key, auto error) {
  return rt::New<AudioPlaybackInfo>(key, std::make_exception_ptr(error));
}

}  // namespace

AudioChannel::AudioChannel(std::string name, Loader loader, Policy defaultPlayPolicy, bool usePercentVolume,
                           rt::Ref<rt::AudioMixerGroup> mixerGroup, Pool pool)
    : _name(std::move(name)),
      _loader(std::move(loader)),
      _pool(std::move(pool)),
      _mixerGroup(std::move(mixerGroup)),
      _now{defaultPlayPolicy, usePercentVolume},
      _first(_now) {
  // Default stands for "use the channel's policy", so it cannot be that policy itself:
  // IsAbleToPlay would refuse each play that relies on it.
  if (defaultPlayPolicy == Policy::Default)
    throw rt::ArgumentException("A channel's default play policy cannot be Default", "defaultPlayPolicy");
}

std::string AudioChannel::GetLanguage() {
  auto info = ::ZQV::Sys::GetInfo();
  return info ? info->GetLanguage() : "";
}

Playback AudioChannel::Play(const std::string& key, bool loop) { return Play(key, MakeOptions(loop)); }

Playback AudioChannel::Play(const std::string& key, Policy playPolicy, bool loop) {
  return Play(key, MakeOptions(loop, playPolicy));
}

Playback AudioChannel::Play(const std::string& key, Aud::ReleasePolicy releasePolicy, bool loop) {
  Playback playback = Play(key, MakeOptions(loop, {}, releasePolicy));
  ReleaseOnCompletion(playback, releasePolicy);
  return playback;
}

Playback AudioChannel::Play(const std::string& key, const Options& options) {
  const Loader loader = GetUsedLoader();
  auto clip = loader ? loader->Load(key, GetLanguage(), options && options->CrossScene) : nullptr;
  return clip ? Play(key, clip, nullptr, options) : Failed(key, Aud::AudioNotFoundException(key));
}

Playback AudioChannel::Play(const std::string& key, const rt::Ref<rt::AudioClip>& clip, const Options& options) {
  return Play(key, clip, nullptr, options);
}

Playback AudioChannel::Play(const rt::Ref<Aud::IPreloadAudioInfo>& preloadInfo, const Options& options) {
  return preloadInfo ? Play(preloadInfo->GetKey(), preloadInfo->GetClip(), preloadInfo->GetSource(), options) : nullptr;
}

Playback AudioChannel::Play(std::string key, rt::Ref<rt::AudioClip> clip, rt::Ref<rt::AudioSource> source,
                            Options options) {
  if (!clip) return nullptr;
  // Keeps the channel alive to the end of the call, even if a handler run on the way drops the
  // last outside reference.
  rt::Ref self(this);
  if (!options) options = MakeOptions(false);
  // The real policy is written into the options object, as IsAbleToPlay and IsExclusive both read
  // it below.
  if (options->PlayPolicy == Policy::Default) options->PlayPolicy = _now.defaultPlayPolicy;
  if (!IsAbleToPlay(key, *options))
    return Failed(key, Aud::AudioNotAbleToPlayException("根据传参的播放策略，无法播放当前音频。"));
  const bool isExclusive = IsExclusive(options->PlayPolicy);
  // A current sound that is about to complete is left to run out. It loses the slot to the new one
  // but stays listed until it is disposed.
  if (isExclusive && _currentAudio && !rt::Cast<AudioPlaybackInfo>(_currentAudio)->IsAboutToComplete())
    DisposeAudio(_currentAudio);

  // Must be noted before TakeSource fills in the source, for DisposeAudio leaves the object of a
  // borrowed source where it is.
  const bool isBorrowed = bool(source);
  if (!isBorrowed) source = TakeSource();
  if (!source) return Failed(key, Aud::AudioException("音频[" + key + "]播放失败，当前目标场景不可用或正在卸载"));
  // The object may still have the monitor of an earlier sound, whose playback has to go before
  // SetUp: DisposeAudio clears the clip of its source, and would clear the new one if it came
  // later.
  const auto monitor = source->GetSceneObject()->GetOrAddComponent<AudioMonitor>();
  monitor->DisposePlayback();
  SetUp(source, clip, *options);

  auto playback = rt::New<AudioPlaybackInfo>(key, this, source, options->Priority);
  playback->IsSourceBorrowed = isBorrowed;
  playback->SetReleasePolicy(options->ReleasePolicy);
  // Listed before its first step, in which a sound that cannot play is over already.
  if (isExclusive) _currentAudio = playback;
  _playbackInfos.push_back(playback);
  if (options->CrossScene) monitor->MarkAsCrossSceneAudio();
  monitor->FadeOptions = options->FadeOptions;
  monitor->ReStart(options->Delay).UpdateImmediately();
  Aud::GlobalEvents::OnAudioPlays(playback);
  return playback;
}

rt::Ref<rt::AudioSource> AudioChannel::TakeSource() {
  const rt::Ref<rt::SceneObject> object = _pool ? _pool->Get() : rt::New<rt::SceneObject>();
  return object ? object->GetOrAddComponent<rt::AudioSource>() : nullptr;
}

void AudioChannel::SetUp(const rt::Ref<rt::AudioSource>& source, const rt::Ref<rt::AudioClip>& clip,
                         const Aud::PlayOptions& options) {
  source->outputGroup = _mixerGroup;
  source->SetClip(clip);
  source->SetLoop(options.Loop);
  const Aud::SpatialSettings& spatial = options.SpacialSettings;
  if (spatial.Target) {
    source->GetTransform()->SetParent(spatial.Target, false);
    source->GetTransform()->SetLocalPosition({});
  }
  // Blend is set to 0 explicitly because a pooled or borrowed source can still hold the value of
  // its last sound.
  if (spatial.SpatialBlend > 0)
    spatial.ApplyTo(source);
  else
    source->spatialBlend = 0;
}

bool AudioChannel::IsCurrentAudioValid() const {
  return _currentAudio && rt::Cast<AudioPlaybackInfo>(_currentAudio)->IsUnderWay();
}

// Answers for a policy already resolved, so Default falls to the last case and is refused. Sounds
// that are no longer under way do not stand in the way of a new one.
bool AudioChannel::IsAbleToPlay(const std::string& key, const Aud::PlayOptions& options) {
  auto hasKey = [&](const Playback& playback) { return playback->GetKey() == key; };
  auto isRival = [&](const Playback& playback) {
    return hasKey(playback) && rt::Cast<AudioPlaybackInfo>(playback)->IsUnderWay();
  };
  switch (options.PlayPolicy) {
    case Policy::IgnoreFromAny:
      return !IsCurrentAudioValid();
    case Policy::IgnoreFromSameKey:
      return !IsCurrentAudioValid() || !hasKey(_currentAudio);
    case Policy::Interrupt:
      return true;
    case Policy::Priority:
      // A lower number wins and a tie is refused: against a current sound of 5, a new one of 3
      // plays, but one of 5 does not.
      return !IsCurrentAudioValid() || _currentAudio->GetPriority() > options.Priority;
    case Policy::Multiple:
      // A limit below 1 means no limit. With a limit of 3, a third sound of the key still plays,
      // as 2 < 3, but a fourth has to be refused or take the place of another.
      if (options.MaxNumAllowed < 1 || std::ranges::count_if(_playbackInfos, isRival) < options.MaxNumAllowed)
        return true;
      if (options.MaxNumPlayStrategy == Aud::MaxNumPlayStrategy::PreventNewest) return false;
      // New playbacks are added at the end, so the first match is the oldest. One exists, since
      // the count has reached a limit of at least 1.
      DisposeAudio(*std::ranges::find_if(_playbackInfos, isRival));
      return true;
    case Policy::MultipleIgnoreSameKey:
      return std::ranges::none_of(_playbackInfos, isRival);
    case Policy::MultipleInterruptFromSameKey:
      // Goes through a copy, because stopping a playback may take it off the list during the loop.
      for (const Playback& playback : std::vector(_playbackInfos)) {
        if (hasKey(playback)) playback->Stop();
      }
      return true;
    default:
      return false;
  }
}

void AudioChannel::ReleaseOnCompletion(const Playback& playback, Aud::ReleasePolicy releasePolicy) {
  if (releasePolicy == Aud::ReleasePolicy::None || playback->GetDisposed()) return;
  // The listener holds the channel, and looks up the loader only on completion, so a default
  // loader that was changed meanwhile gets the call.
  playback->GetPlaybackComplete()->AddListener([self = rt::Ref(this), releasePolicy](Playback completed) {
    if (Loader loader = self->GetUsedLoader()) loader->HandleReleasePolicy(completed->GetKey(), releasePolicy);
  });
}

rt::Task<Playback> AudioChannel::PlayAsync(std::string key, rt::CancelToken token, bool loop) {
  return PlayAsync(std::move(key), MakeOptions(loop), std::move(token));
}

rt::Task<Playback> AudioChannel::PlayAsync(std::string key, Aud::ReleasePolicy releasePolicy, rt::CancelToken token,
                                           bool loop) {
  Playback playback = co_await PlayAsync(key, MakeOptions(loop, {}, releasePolicy), token);
  ReleaseOnCompletion(playback, releasePolicy);
  co_return playback;
}

rt::Task<Playback> AudioChannel::PlayAsync(std::string key, Options options, rt::CancelToken token) {
  token.ThrowIfCancelled();
  const bool crossScene = options && options->CrossScene;
  // Remembered before the load, to tell afterwards whether the scene that asked for the sound is
  // still the active one. Cross-scene sounds skip that test.
  const rt::Ref<rt::Scene> scene = rt::SceneManager::GetActiveScene();
  rt::Ref<rt::AudioClip> clip;
  if (const Loader loader = GetUsedLoader()) clip = co_await loader->LoadAsync(key, GetLanguage(), crossScene, token);
  // Comes before the clip is looked at, so a load cancelled midway ends as a cancellation and not
  // as a missing clip.
  token.ThrowIfCancelled();
  if (!clip) co_return Failed(key, Aud::AudioNotFoundException(key));
  if (crossScene || (scene && scene->GetIsLoaded() && scene == rt::SceneManager::GetActiveScene()))
    co_return Play(key, clip, nullptr, options);
  co_return Failed(key, Aud::AudioException("音频[" + key + "]加载过程中场景已切换，取消播放。"));
}

rt::Ref<Aud::IAudioMultiTrack> AudioChannel::PlayMultiTrack(const Aud::PlayList& list,
                                                            const rt::Ref<Aud::MultiTrackOptions>& options) {
  return MakeMultiTrackAudio(this, list, options);
}

rt::Ref<Aud::ISequencePlaybackInfo> AudioChannel::PlaySequence(const Aud::PlayList& list) {
  return MakeSequenceAudio(this, list);
}

AudioChannel::Tempo AudioChannel::PlayWithTempo(const std::string& key, const Options& options, float bpm,
                                                float meterType, Aud::TempoType tempoType) {
  return MakeTempoAudio(Play(key, options), bpm, meterType, tempoType);
}

AudioChannel::Tempo AudioChannel::PlayWithTempo(const rt::Ref<Aud::IPreloadAudioInfo>& preloadInfo,
                                                const Options& options, float bpm, float meterType,
                                                Aud::TempoType tempoType) {
  // Play gives nullptr when the preload info is null or has no clip, and MakeTempoAudio is then
  // handed that nullptr.
  return MakeTempoAudio(Play(preloadInfo, options), bpm, meterType, tempoType);
}

AudioChannel::Tempo AudioChannel::PlayWithTempo(const std::string& key, const rt::Ref<rt::AudioClip>& clip,
                                                const Options& options, float bpm, float meterType,
                                                Aud::TempoType tempoType) {
  return MakeTempoAudio(Play(key, clip, options), bpm, meterType, tempoType);
}

void AudioChannel::Pause(bool immediate) {
  for (const Playback& playback : _playbackInfos) playback->Pause(immediate);
  _now.isPaused = true;
}

void AudioChannel::UnPause() {
  for (const Playback& playback : _playbackInfos) playback->UnPause();
  _now.isPaused = false;
}

void AudioChannel::StopAll(bool force, bool invokeCompleteEvent) {
  // Cleared before the stops, so that an exclusive sound started while they run keeps the slot.
  // Sounds still fading out no longer count as current for the next play.
  _currentAudio = nullptr;
  for (const Playback& playback : std::vector(_playbackInfos)) playback->Stop(force, invokeCompleteEvent);
}

// Returns the oldest listed playback of the key, whether or not it is still under way, or nullptr.
Playback AudioChannel::GetInfo(const std::string& key) const {
  auto found = std::ranges::find_if(_playbackInfos, [&](const Playback& each) { return each->GetKey() == key; });
  return found == _playbackInfos.end() ? nullptr : *found;
}

void AudioChannel::Purge() {
  rt::Ref self(this);
  while (!_playbackInfos.empty()) DisposeAudio(_playbackInfos.back());
}

// The playback is taken by value on purpose: callers pass _currentAudio or an element of the list,
// and both are cleared or erased below while it is still needed. Null and playbacks of another
// type are ignored.
void AudioChannel::DisposeAudio(Playback playback) {
  const auto own = rt::Cast<AudioPlaybackInfo>(playback);
  if (!own) return;
  rt::Ref self(this);
  // The channel forgets the playback before SetAsDisposed, so code that this sets off finds
  // neither a listed nor a current entry for it.
  std::erase(_playbackInfos, playback);
  if (_currentAudio == playback) _currentAudio = nullptr;
  const rt::Ref<rt::AudioSource> source = own->GetSource();
  if (source) source->SetClip(nullptr);
  own->SetAsDisposed();
  if (!source || own->IsSourceBorrowed) return;
  const rt::Ref<rt::SceneObject> object = source->GetSceneObject();
  // Pools take back nothing that is hidden.
  if (_pool && object->GetActiveInHierarchy())
    _pool->Set(object);
  else
    rt::Destroy(object);
}

RT_CLASS(AudioChannel, RT_BASES(ZQV::Aud::IAudioChannel));

}  // namespace ZQV::Impl::Aud::Master
