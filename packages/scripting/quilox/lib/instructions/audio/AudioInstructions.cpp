#include "scripting/quilox/lib/instructions/audio/AudioInstructions.h"

#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/lib/instructions/audio/ChannelMediator.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib::Audio {

RT_CLASS(IN_AudioBase, RT_BASES(BasicInstruction), RT_FIELD(channelName).With(AudioChannelSelectorAttribute));
RT_CLASS(AudioKeyInstruction, RT_BASES(IN_AudioBase), RT_FIELD(audioKey).With(AudioKeySelectorAttribute));
RT_CLASS(IN_PlayAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(isAsync), RT_FIELD(isCompleteOnPlay),
         BY_REFERENCE(playOptions), BY_REFERENCE(audioClip));
RT_CLASS(IN_PauseAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(immediate), RT_FIELD(isPauseAll));
RT_CLASS(IN_UnPauseAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(isUnPauseAll));
RT_CLASS(IN_StopAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(force), RT_FIELD(invokeCompleteEvent),
         RT_FIELD(isStopAll));
RT_CLASS(IN_RestartAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(delay));
RT_CLASS(IN_GetAudioData, RT_BASES(AudioKeyInstruction), BY_REFERENCE(mute), BY_REFERENCE(loop), BY_REFERENCE(volume),
         BY_REFERENCE(length), BY_REFERENCE(isPlaying));
RT_CLASS(IN_SetAudioData, RT_BASES(AudioKeyInstruction), BY_REFERENCE(mute), BY_REFERENCE(loop), BY_REFERENCE(volume),
         BY_REFERENCE(releasePolicy));
RT_CLASS(IN_PurgeAudio, RT_BASES(IN_AudioBase));
RT_CLASS(IN_GetAudioChannelData, RT_BASES(IN_AudioBase), BY_REFERENCE(mute), BY_REFERENCE(volume),
         BY_REFERENCE(isPaused), BY_REFERENCE(defaultPlayPolicy));
RT_CLASS(IN_SetAudioChannelData, RT_BASES(IN_AudioBase), BY_REFERENCE(mute), BY_REFERENCE(volume),
         BY_REFERENCE(defaultPlayPolicy));

using Fields::IsBound;
using Fields::SetIfBound;
using ZQV::Aud;

rt::Ref<Aud::IAudioChannel> IN_AudioBase::GetChannel(const Text& channelName) {
  std::string realName;
  if (ChannelMediator::TryGetChannel(channelName, realName)) return Aud::GetChannel(realName, false);
  DLog::LogError("当前没有频道映射，请调用ChannelMediator.RegisterChannel方法绑定频道映射！");
  return nullptr;
}

EvalResult IN_AudioBase::OnEvaluate(const TimeSession&) {
  rt::Ref<Aud::IAudioChannel> channel = GetChannel();
  return channel ? Execute(*channel) : EvalResult::Failed;
}

Aud::Playback AudioKeyInstruction::FindSound(Aud::IAudioChannel& channel) {
  return channel.GetInfo(Fields::TextOf(audioKey));
}

void IN_PlayAudio::BeforeInitialize(const InitializeContext&, bool) {
  CancelLoads();
  _cancelSource = rt::New<rt::CancelSource>();
}

void IN_PlayAudio::OnDispose() {
  CancelLoads();
  _playing = {};
}

void IN_PlayAudio::CancelLoads() {
  if (rt::Ref<rt::CancelSource> source = std::exchange(_cancelSource, nullptr)) {
    source->Cancel();
    source->Dispose();
  }
}

rt::Task<Aud::Playback> IN_PlayAudio::Play(Aud::IAudioChannel& channel) {
  std::string key = Fields::TextOf(audioKey);
  rt::Ref<Aud::PlayOptions> options = playOptions ? playOptions->GetPlayOptions() : nullptr;
  if (isAsync->GetValue()) {
    rt::CancelToken token = _cancelSource->GetToken();
    return options ? channel.PlayAsync(key, options, token) : channel.PlayAsync(key, token);
  }
  auto clip = audioClip ? rt::Cast<rt::AudioClip>(audioClip->GetValue()) : nullptr;
  Aud::Playback sound = clip      ? channel.Play(key, clip, options)
                        : options ? channel.Play(key, options)
                                  : channel.Play(key);
  return rt::Task<Aud::Playback>::FromResult(sound);
}

EvalResult IN_PlayAudio::Execute(Aud::IAudioChannel& channel) {
  if (!_playing) {
    _playing = Play(channel);
    return EvalResult::Running;
  }
  if (!_playing.IsCompleted()) return EvalResult::Running;
  if (_playing.GetStatus() == rt::TaskStatus::Faulted) return EvalResult::Failed;
  Aud::Playback sound = _playing.GetResult();
  return isCompleteOnPlay->GetValue() || sound->GetDisposed() ? EvalResult::Success : EvalResult::Running;
}

EvalResult IN_PauseAudio::Execute(Aud::IAudioChannel& channel) {
  if (isPauseAll->GetValue())
    channel.Pause(immediate->GetValue());
  else if (Aud::Playback sound = FindSound(channel))
    sound->Pause(immediate->GetValue());
  return EvalResult::Success;
}

EvalResult IN_UnPauseAudio::Execute(Aud::IAudioChannel& channel) {
  if (isUnPauseAll->GetValue())
    channel.UnPause();
  else if (Aud::Playback sound = FindSound(channel))
    sound->UnPause();
  return EvalResult::Success;
}

EvalResult IN_StopAudio::Execute(Aud::IAudioChannel& channel) {
  if (isStopAll->GetValue())
    channel.StopAll(force->GetValue(), invokeCompleteEvent->GetValue());
  else if (Aud::Playback sound = FindSound(channel))
    sound->Stop(force->GetValue(), invokeCompleteEvent->GetValue());
  return EvalResult::Success;
}

EvalResult IN_RestartAudio::Execute(Aud::IAudioChannel& channel) {
  if (Aud::Playback sound = FindSound(channel)) sound->Restart(delay->GetValue());
  return EvalResult::Success;
}

EvalResult IN_GetAudioData::Execute(Aud::IAudioChannel& channel) {
  Aud::Playback sound = FindSound(channel);
  if (!sound) return EvalResult::Failed;
  SetIfBound(mute, sound->GetMute());
  SetIfBound(loop, sound->GetLoop());
  SetIfBound(volume, sound->GetVolume());
  SetIfBound(length, sound->GetLength());
  SetIfBound(isPlaying, sound->IsPlaying());
  return EvalResult::Success;
}

EvalResult IN_SetAudioData::Execute(Aud::IAudioChannel& channel) {
  Aud::Playback sound = FindSound(channel);
  if (!sound) return EvalResult::Failed;
  if (IsBound(loop)) sound->SetLoop(loop->GetValue());
  if (IsBound(mute)) sound->SetMute(mute->GetValue());
  if (IsBound(volume)) sound->SetVolume(volume->GetValue());
  if (IsBound(releasePolicy)) sound->SetReleasePolicy(Aud::ReleasePolicy(releasePolicy->GetValue()));
  return EvalResult::Success;
}

EvalResult IN_PurgeAudio::Execute(Aud::IAudioChannel& channel) {
  channel.Purge();
  return EvalResult::Success;
}

EvalResult IN_GetAudioChannelData::Execute(Aud::IAudioChannel& channel) {
  SetIfBound(mute, channel.GetMute());
  SetIfBound(volume, channel.GetVolume());
  SetIfBound(isPaused, channel.IsPaused());
  SetIfBound(defaultPlayPolicy, int(channel.GetDefaultPlayPolicy()));
  return EvalResult::Success;
}

EvalResult IN_SetAudioChannelData::Execute(Aud::IAudioChannel& channel) {
  if (IsBound(mute)) channel.SetMute(mute->GetValue());
  if (IsBound(volume)) channel.SetVolume(volume->GetValue());
  if (IsBound(defaultPlayPolicy)) channel.SetDefaultPlayPolicy(Aud::PlayPolicy(defaultPlayPolicy->GetValue()));
  return EvalResult::Success;
}

}  // namespace Quillfox::Lib::Audio
