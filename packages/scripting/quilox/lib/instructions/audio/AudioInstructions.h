#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/audio/AudioOptions.h"

// Sound, on channels that the game has made and has named with ChannelMediator. A sound belongs to its channel, and
// plays on when the instruction ends.
namespace Quillfox::Lib::Audio {

// Fails without its channel, and logs an error when the name is not mapped.
class IN_AudioBase : public BasicInstruction {
  RT_OBJECT(IN_AudioBase)
  rt::Ref<StringRef> channelName = VRef::Basic::String("");

  static rt::Ref<ZQV::Aud::IAudioChannel> GetChannel(const Text& channelName);
  rt::Ref<ZQV::Aud::IAudioChannel> GetChannel() { return GetChannel(channelName->GetValue()); }

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
  virtual EvalResult Execute(ZQV::Aud::IAudioChannel& channel) = 0;
};

// The base of the instructions that name one sound. Where several play under the key, they mean the oldest.
class AudioKeyInstruction : public IN_AudioBase {
  RT_OBJECT(AudioKeyInstruction)
  rt::Ref<StringRef> audioKey = VRef::Basic::String("");

 protected:
  ZQV::Aud::Playback FindSound(ZQV::Aud::IAudioChannel& channel);
};

// Starts the sound in its first tick, and ends in a later one. One that cannot be found or played counts as over; only
// a clip that cannot be loaded in the background makes it fail.
class IN_PlayAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_PlayAudio)
  rt::Ref<BoolRef> isAsync;                                     // Loads the clip in the background.
  rt::Ref<BoolRef> isCompleteOnPlay = VRef::Basic::Bool(true);  // When false, it waits for the sound's end.
  rt::Ref<PlayOptionsProxy> playOptions;
  rt::Ref<ObjectRef> audioClip;  // Played under the key in place of loading it, unless the play is asynchronous.

 protected:
  void BeforeInitialize(const InitializeContext&, bool) override;
  void OnBegin() override { _playing = {}; }
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
  void OnEnd() override { _playing = {}; }
  void OnDispose() override;

 private:
  rt::Task<ZQV::Aud::Playback> Play(ZQV::Aud::IAudioChannel& channel);
  void CancelLoads();

  rt::Ref<rt::CancelSource> _cancelSource;
  rt::Task<ZQV::Aud::Playback> _playing;
};

// This and the next three succeed also when no such sound plays.
class IN_PauseAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_PauseAudio)
  rt::Ref<BoolRef> immediate, isPauseAll;

 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

class IN_UnPauseAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_UnPauseAudio)
  rt::Ref<BoolRef> isUnPauseAll;

 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

class IN_StopAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_StopAudio)
  rt::Ref<BoolRef> force;
  rt::Ref<BoolRef> invokeCompleteEvent = VRef::Basic::Bool(true);
  rt::Ref<BoolRef> isStopAll;

 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

class IN_RestartAudio : public AudioKeyInstruction {
  RT_OBJECT(IN_RestartAudio)
  rt::Ref<FloatRef> delay;

 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

// Writes the variables that are given. It fails when no such sound plays.
class IN_GetAudioData : public AudioKeyInstruction {
  RT_OBJECT(IN_GetAudioData)
  rt::Ref<BoolRef> mute, loop;
  rt::Ref<FloatRef> volume, length;
  rt::Ref<BoolRef> isPlaying;

 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

// Sets what is given. It fails when no such sound plays.
class IN_SetAudioData : public AudioKeyInstruction {
  RT_OBJECT(IN_SetAudioData)
  rt::Ref<BoolRef> mute, loop;
  rt::Ref<FloatRef> volume;
  rt::Ref<IntRef> releasePolicy;

 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

// Disposes every sound of the channel.
class IN_PurgeAudio : public IN_AudioBase {
  RT_OBJECT(IN_PurgeAudio)
 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

// Writes the variables that are given.
class IN_GetAudioChannelData : public IN_AudioBase {
  RT_OBJECT(IN_GetAudioChannelData)
  rt::Ref<BoolRef> mute;
  rt::Ref<FloatRef> volume;
  rt::Ref<BoolRef> isPaused;
  rt::Ref<IntRef> defaultPlayPolicy;

 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

// Sets what is given.
class IN_SetAudioChannelData : public IN_AudioBase {
  RT_OBJECT(IN_SetAudioChannelData)
  rt::Ref<BoolRef> mute;
  rt::Ref<FloatRef> volume;
  rt::Ref<IntRef> defaultPlayPolicy;

 protected:
  EvalResult Execute(ZQV::Aud::IAudioChannel& channel) override;
};

}  // namespace Quillfox::Lib::Audio
