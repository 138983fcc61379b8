#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/audio/AudioOptions.h"
#include "scripting/quilox/lib/instructions/audio/ChannelMediator.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

// Sound, on channels that the game has made and has named with ChannelMediator. A sound belongs to its channel, and
// plays on when the instruction ends.
namespace Quillfox::Lib::Audio {

using Fields::IsBound;
using Fields::SetIfBound;
using ZQV::Aud;

// Fails without its channel, and logs an error when the name is not mapped.
class IN_AudioBase : public BasicInstruction {
  RT_OBJECT(IN_AudioBase)
  rt::Ref<StringRef> channelName = VRef::Basic::String("");

  static rt::Ref<ZQV::Aud::IAudioChannel> GetChannel(const Text& channelName) {
    std::string realName;
    if (ChannelMediator::TryGetChannel(channelName, realName)) return Aud::GetChannel(realName, false);
    DLog::LogError("当前没有频道映射，请调用ChannelMediator.RegisterChannel方法绑定频道映射！");
    return nullptr;
  }
  rt::Ref<ZQV::Aud::IAudioChannel> GetChannel() { return GetChannel(channelName->GetValue()); }

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<Aud::IAudioChannel> channel = GetChannel();
    return channel ? Execute(*channel) : EvalResult::Failed;
  }
  virtual EvalResult Execute(ZQV::Aud::IAudioChannel& channel) = 0;
};
RT_CLASS(IN_AudioBase, RT_BASES(BasicInstruction), RT_FIELD(channelName).With(AudioChannelSelectorAttribute));

// The base of the instructions that name one sound. Where several play under the key, they mean the oldest.
class AudioKeyInstruction : public IN_AudioBase {
  RT_OBJECT(AudioKeyInstruction)
  rt::Ref<StringRef> audioKey = VRef::Basic::String("");

  ZQV::Aud::Playback FindSound(Aud::IAudioChannel& channel) { return channel.GetInfo(Fields::TextOf(audioKey)); }
};
RT_CLASS(AudioKeyInstruction, RT_BASES(IN_AudioBase), RT_FIELD(audioKey).With(AudioKeySelectorAttribute));

// Starts the sound in its first tick, and ends in a later one. One that cannot be found or played counts as over; only
// a clip that cannot be loaded in the background makes it fail.
class IN_PlayAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_PlayAudio)
  rt::Ref<BoolRef> isAsync;                                     // Loads the clip in the background.
  rt::Ref<BoolRef> isCompleteOnPlay = VRef::Basic::Bool(true);  // When false, it waits for the sound's end.
  rt::Ref<PlayOptionsProxy> playOptions;
  rt::Ref<ObjectRef> audioClip;  // Played under the key in place of loading it, unless the play is asynchronous.

  void BeforeInitialize(const InitializeContext&, bool) override {
    CancelLoads();
    _cancelSource = rt::New<rt::CancelSource>();
  }
  void OnBegin() override { _playing = {}; }
  EvalResult Execute(Aud::IAudioChannel& channel) override {
    if (!_playing) {
      _playing = Play(channel);
      return EvalResult::Running;
    }
    if (!_playing.IsCompleted()) return EvalResult::Running;
    if (_playing.GetStatus() == rt::TaskStatus::Faulted) return EvalResult::Failed;
    Aud::Playback sound = _playing.GetResult();
    return isCompleteOnPlay->GetValue() || sound->GetDisposed() ? EvalResult::Success : EvalResult::Running;
  }
  void OnEnd() override { _playing = {}; }
  void OnDispose() override {
    CancelLoads();
    _playing = {};
  }

 private:
  rt::Task<ZQV::Aud::Playback> Play(Aud::IAudioChannel& channel) {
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
  void CancelLoads() {
    if (rt::Ref<rt::CancelSource> source = std::exchange(_cancelSource, nullptr)) {
      source->Cancel();
      source->Dispose();
    }
  }

  rt::Ref<rt::CancelSource> _cancelSource;
  rt::Task<ZQV::Aud::Playback> _playing;
};
RT_CLASS(IN_PlayAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(isAsync), RT_FIELD(isCompleteOnPlay),
         BY_REFERENCE(playOptions), BY_REFERENCE(audioClip));

// This and the next three succeed also when no such sound plays.
class IN_PauseAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_PauseAudio)
  rt::Ref<BoolRef> immediate, isPauseAll;

  EvalResult Execute(Aud::IAudioChannel& channel) override {
    if (isPauseAll->GetValue())
      channel.Pause(immediate->GetValue());
    else if (Aud::Playback sound = FindSound(channel))
      sound->Pause(immediate->GetValue());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_PauseAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(immediate), RT_FIELD(isPauseAll));

class IN_UnPauseAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_UnPauseAudio)
  rt::Ref<BoolRef> isUnPauseAll;

  EvalResult Execute(Aud::IAudioChannel& channel) override {
    if (isUnPauseAll->GetValue())
      channel.UnPause();
    else if (Aud::Playback sound = FindSound(channel))
      sound->UnPause();
    return EvalResult::Success;
  }
};
RT_CLASS(IN_UnPauseAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(isUnPauseAll));

class IN_StopAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_StopAudio)
  rt::Ref<BoolRef> force;
  rt::Ref<BoolRef> invokeCompleteEvent = VRef::Basic::Bool(true);
  rt::Ref<BoolRef> isStopAll;

  EvalResult Execute(Aud::IAudioChannel& channel) override {
    if (isStopAll->GetValue())
      channel.StopAll(force->GetValue(), invokeCompleteEvent->GetValue());
    else if (Aud::Playback sound = FindSound(channel))
      sound->Stop(force->GetValue(), invokeCompleteEvent->GetValue());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_StopAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(force), RT_FIELD(invokeCompleteEvent),
         RT_FIELD(isStopAll));

class IN_RestartAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_RestartAudio)
  rt::Ref<FloatRef> delay;

  EvalResult Execute(Aud::IAudioChannel& channel) override {
    if (Aud::Playback sound = FindSound(channel)) sound->Restart(delay->GetValue());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_RestartAudio, RT_BASES(AudioKeyInstruction), RT_FIELD(delay));

// Writes the variables that are given. It fails when no such sound plays.
class IN_GetAudioData : public AudioKeyInstruction {
  RT_OBJECT(IN_GetAudioData)
  rt::Ref<BoolRef> mute, loop;
  rt::Ref<FloatRef> volume, length;
  rt::Ref<BoolRef> isPlaying;

  EvalResult Execute(Aud::IAudioChannel& channel) override {
    Aud::Playback sound = FindSound(channel);
    if (!sound) return EvalResult::Failed;
    SetIfBound(mute, sound->GetMute());
    SetIfBound(loop, sound->GetLoop());
    SetIfBound(volume, sound->GetVolume());
    SetIfBound(length, sound->GetLength());
    SetIfBound(isPlaying, sound->IsPlaying());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_GetAudioData, RT_BASES(AudioKeyInstruction), BY_REFERENCE(mute), BY_REFERENCE(loop), BY_REFERENCE(volume),
         BY_REFERENCE(length), BY_REFERENCE(isPlaying));

// Sets what is given. It fails when no such sound plays.
class IN_SetAudioData : public AudioKeyInstruction {
  RT_OBJECT(IN_SetAudioData)
  rt::Ref<BoolRef> mute, loop;
  rt::Ref<FloatRef> volume;
  rt::Ref<IntRef> releasePolicy;

  EvalResult Execute(Aud::IAudioChannel& channel) override {
    Aud::Playback sound = FindSound(channel);
    if (!sound) return EvalResult::Failed;
    if (IsBound(loop)) sound->SetLoop(loop->GetValue());
    if (IsBound(mute)) sound->SetMute(mute->GetValue());
    if (IsBound(volume)) sound->SetVolume(volume->GetValue());
    if (IsBound(releasePolicy)) sound->SetReleasePolicy(Aud::ReleasePolicy(releasePolicy->GetValue()));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_SetAudioData, RT_BASES(AudioKeyInstruction), BY_REFERENCE(mute), BY_REFERENCE(loop), BY_REFERENCE(volume),
         BY_REFERENCE(releasePolicy));

// Disposes every sound of the channel.
class IN_PurgeAudio : public IN_AudioBase {
  RT_OBJECT(IN_PurgeAudio)
  EvalResult Execute(Aud::IAudioChannel& channel) override {
    channel.Purge();
    return EvalResult::Success;
  }
};
RT_CLASS(IN_PurgeAudio, RT_BASES(IN_AudioBase));

// Writes the variables that are given.
class IN_GetAudioChannelData : public IN_AudioBase {
  RT_OBJECT(IN_GetAudioChannelData)
  rt::Ref<BoolRef> mute;
  rt::Ref<FloatRef> volume;
  rt::Ref<BoolRef> isPaused;
  rt::Ref<IntRef> defaultPlayPolicy;

  EvalResult Execute(Aud::IAudioChannel& channel) override {
    SetIfBound(mute, channel.GetMute());
    SetIfBound(volume, channel.GetVolume());
    SetIfBound(isPaused, channel.IsPaused());
    SetIfBound(defaultPlayPolicy, int(channel.GetDefaultPlayPolicy()));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_GetAudioChannelData, RT_BASES(IN_AudioBase), BY_REFERENCE(mute), BY_REFERENCE(volume),
         BY_REFERENCE(isPaused), BY_REFERENCE(defaultPlayPolicy));

// Sets what is given.
class IN_SetAudioChannelData : public IN_AudioBase {
  RT_OBJECT(IN_SetAudioChannelData)
  rt::Ref<BoolRef> mute;
  rt::Ref<FloatRef> volume;
  rt::Ref<IntRef> defaultPlayPolicy;

  EvalResult Execute(Aud::IAudioChannel& channel) override {
    if (IsBound(mute)) channel.SetMute(mute->GetValue());
    if (IsBound(volume)) channel.SetVolume(volume->GetValue());
    if (IsBound(defaultPlayPolicy)) channel.SetDefaultPlayPolicy(Aud::PlayPolicy(defaultPlayPolicy->GetValue()));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_SetAudioChannelData, RT_BASES(IN_AudioBase), BY_REFERENCE(mute), BY_REFERENCE(volume),
         BY_REFERENCE(defaultPlayPolicy));

}  // namespace Quillfox::Lib::Audio
