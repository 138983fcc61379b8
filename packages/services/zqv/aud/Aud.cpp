#include "services/zqv/aud/Aud.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/EaseEvaluatorManager.h"
#include "services/zqv/InitUtil.h"

namespace ZQV {

namespace {
bool _initialized = false;
rt::Ref<Aud::IAudioChannelManager> mAudioManager;
rt::Ref<Aud::IAudioLoader> defaultAudioLoader;
const rt::StateReset reset(rt::Until::ProcessEnds, &Aud::ClearEverything);

bool IsReady() { return Aud::CheckInit() && mAudioManager; }
}  // namespace

Aud::FadeOptions::FadeOptions(float fadeInTime, rt::Box fadeInOption, float fadeInVolume, float fadeOutTime,
                              rt::Box fadeOutOption)
    : FadeInTime(fadeInTime),
      FadeInOption(std::move(fadeInOption)),
      FadeInVolume(fadeInVolume),
      FadeOutTime(fadeOutTime),
      FadeOutOption(std::move(fadeOutOption)) {}

void Aud::SpatialSettings::ApplyTo(const rt::Ref<rt::AudioSource>& source) const {
  source->spatialBlend = SpatialBlend;
  source->dopplerLevel = DopplerLevel;
  source->spread = Spread;
  source->rolloffMode = RollOffMode;
  source->minDistance = MinDistance;
  source->maxDistance = MaxDistance;
}

void Aud::GlobalEvents::OnAudioPlays(const Playback& playback) {
  if (rt::Ref<AudioAction> action = OnAudioPlaysAction) action->SafeInvoke(playback);
}

rt::Ref<Aud::IAudioChannel> Aud::GetChannel(const std::string& channelName, bool createIfNull,
                                            const rt::Ref<IAudioLoader>& audioLoader, PlayPolicy playPolicy) {
  return IsReady() ? mAudioManager->Get(channelName, createIfNull, audioLoader, playPolicy) : nullptr;
}

const Aud::Channels& Aud::GetChannels() {
  static const Channels none;
  return IsReady() ? mAudioManager->GetChannels() : none;
}

bool Aud::HasChannel(const std::string& channelName) { return IsReady() && mAudioManager->Has(channelName); }

void Aud::RemoveChannel(const std::string& channelName) {
  if (auto channel = GetChannel(channelName, false)) RemoveChannel(channel);
}

void Aud::RemoveChannel(const rt::Ref<IAudioChannel>& channel) {
  if (IsReady()) mAudioManager->Remove(channel);
}

rt::Ref<Aud::IPreloadAudioInfo> Aud::PreloadAudio(const std::string& key, bool requireAudioSource,
                                                  const rt::Ref<IAudioLoader>& loader) {
  return IsReady() ? mAudioManager->PreloadAudio(key, requireAudioSource, loader) : nullptr;
}

void Aud::SetAudioMixerVolume(const std::string& mixerName, const std::string& groupName, float volume) {
  rt::Ref<rt::AudioMixerGroup> group = IsReady() ? mAudioManager->GetMixerGroup(mixerName) : nullptr;
  if (!group) return;
  if (auto mixer = group->GetAudioMixer())
    mixer->SetFloat(groupName, volume > 0 ? 20 * std::log10(volume) : rt::AudioMixer::kSilence);
}

float Aud::GetHostVolume(bool isMusic) {
  using ::Kestrum::Zaziv::DidavUrezi;
  // A negative volume means that the host has named none.
  const float volume = isMusic && DidavUrezi::BgmVolume >= 0 ? DidavUrezi::BgmVolume : DidavUrezi::SoundVolume;
  return volume >= 0 ? volume : 1;
}

float Aud::EvaluteEase(const rt::Box& ease, float from, float to, float t) {
  return CheckInit() ? EaseEvaluatorManager::Evaluate(ease, from, to, t) : rt::LerpUnclamped(from, to, t);
}

rt::Ref<Aud::IAudioChannelManager> Aud::GetAudioManager() { return mAudioManager; }
void Aud::SetAudioChannelManager(rt::Ref<IAudioChannelManager> manager) { mAudioManager = std::move(manager); }
void Aud::TrySetAudioChannelManager(rt::Ref<IAudioChannelManager> manager) {
  InitUtil::SetIfAbsent(mAudioManager, std::move(manager));
}

rt::Ref<Aud::IAudioLoader> Aud::GetDefaultAudioLoader() { return defaultAudioLoader; }
void Aud::SetDefaultAudioLoader(rt::Ref<IAudioLoader> loader) { defaultAudioLoader = std::move(loader); }
void Aud::TrySetAudioLoader(rt::Ref<IAudioLoader> loader) {
  InitUtil::SetIfAbsent(defaultAudioLoader, std::move(loader));
}

bool Aud::CheckInit() {
  if (InitUtil::CheckInit(_initialized, "Aud")) InitUtil::CheckNull(mAudioManager, "Aud", "mAudioManager");
  return _initialized;
}

void Aud::ClearEverything() {
  _initialized = false;
  if (auto manager = std::exchange(mAudioManager, nullptr)) rt::Guarded([&] { manager->Dispose(); });
  defaultAudioLoader = nullptr;
  GlobalEvents::OnAudioPlaysAction = nullptr;
}

RT_CLASS(Aud::FadeOptions, RT_FIELD(FadeInTime), RT_FIELD(FadeInOption), RT_FIELD(FadeInVolume), RT_FIELD(FadeOutTime),
         RT_FIELD(FadeOutOption));
RT_CLASS(Aud::SpatialSettings, RT_FIELD(Target), RT_FIELD(SpatialBlend), RT_FIELD(DopplerLevel), RT_FIELD(Spread),
         RT_FIELD(RollOffMode), RT_FIELD(MinDistance), RT_FIELD(MaxDistance));
RT_CLASS(Aud::PlayOptions, RT_FIELD(Loop), RT_FIELD(PlayPolicy), RT_FIELD(SpacialSettings), RT_FIELD(Priority),
         RT_FIELD(Delay), RT_FIELD(MaxNumAllowed), RT_FIELD(MaxNumPlayStrategy), RT_FIELD(FadeOptions),
         RT_FIELD(CrossScene), RT_FIELD(ReleasePolicy));
RT_CLASS(Aud::MultiTrackOptions, RT_FIELD(targetVolume), RT_FIELD(initTrackIndex), RT_FIELD(fadeDuration),
         RT_FIELD(fadeOption));
RT_CLASS(Aud::IAudioKey);
RT_CLASS(Aud::IAudioLoadInfo, RT_BASES(rt::IDisposable));
RT_CLASS(Aud::IAudioControl);
RT_CLASS(Aud::IAudioPlaybackInfo, RT_BASES(Aud::IAudioKey, Aud::IAudioLoadInfo, Aud::IAudioControl));
RT_CLASS(Aud::IPreloadAudioInfo, RT_BASES(Aud::IAudioKey, Aud::IAudioLoadInfo));
RT_CLASS(Aud::IAudioMultiTrack, RT_BASES(Aud::IAudioLoadInfo, Aud::IAudioControl));
RT_CLASS(Aud::ISequencePlaybackInfo, RT_BASES(Aud::IAudioLoadInfo, Aud::IAudioControl));
RT_CLASS(Aud::ITempoAudioPlaybackInfo, RT_BASES(Aud::IAudioPlaybackInfo));
RT_CLASS(Aud::IAudioLoader);
RT_CLASS(Aud::IAudioCrossSceneMarker);
RT_CLASS(Aud::IAudioObjectPool);
RT_CLASS(Aud::IAudioChannel);
RT_CLASS(Aud::IAudioChannelManager, RT_BASES(rt::IDisposable));

}  // namespace ZQV
