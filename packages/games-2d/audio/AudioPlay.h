#pragma once
#include "engine/audio/AudioSource.h"
#include "engine/scene/Behaviour.h"
#include "engine/tween/Tween.h"

namespace Kestrum::Modules::Audio {

enum class AudioType : int32_t { Music, Sound, Voice, None };
RT_ENUM(AudioType, Music, Sound, Voice, None)
enum class AudioState : int32_t { Idle, IsPlaying, Pause, Stop };
RT_ENUM(AudioState, Idle, IsPlaying, Pause, Stop)

class AudioPlay;
class AudioPlayManager;

// The players that play on one channel now.
class AudioGroup : public rt::Object {
  RT_OBJECT(AudioGroup)
  std::vector<rt::Ref<AudioPlay>> players;
};

// Plays one clip, once, several times or without end, and then goes back to the AudioPlayManager that it came from.
//
//   auto voice = AudioManager::Instance->PlayVoice("hello", 3);
//   voice->SetFinishCallback([] { ... });                         after the third pass
//
// Its callbacks may stop it, play something else, also on it when its last pass has ended, or destroy the manager.
class AudioPlay : public rt::Behaviour {
  RT_OBJECT(AudioPlay)
  rt::Ref<rt::AudioSource> audioSource;
  rt::Ref<rt::AudioClip> audioClip;
  Audio::AudioState audioState = AudioState::Idle;
  Audio::AudioType audioType = AudioType::None;

  // Plays the clip so many times; 0 and below are without end. Does nothing while it plays that very clip.
  void Play(const rt::Ref<rt::AudioClip>& clip, int loop, float volume, float pitch, float spatialBlend = 0,
            float panStereo = 0);
  // Ends the playback and gives the player back to its pool. `isRemoveGroup` also takes it out of its channel's list.
  void Stop(bool isRemoveGroup = true);
  // Makes the present pass the last one of those that are counted. What plays without end ends after this pass by
  // SetLoop(1).
  void StopLater();
  void Pause();
  void Resume();

  // Passes that have been played count.
  void SetLoop(int loop);
  void SetVolume(float volume);  // ends a fade
  void SetPitch(float pitch);
  void SetTime(float seconds);
  float GetDuration() const { return clipLength; }

  // Is called when the last pass has ended, and with `isStopCallback` also when the player is stopped.
  void SetFinishCallback(rt::Action<> callback, bool isStopCallback = false);
  // Is called at each end, also when the player is stopped; after the last pass twice.
  void SetOnlyCallback(rt::Action<> callback) { _onlyCallback = std::move(callback); }
  // Is called when the clip gets to that second, in every pass or just once.
  void SetTimeCallback(float time, rt::Action<> callback, bool isOnce = false);
  // Calls at the next end of so many beats, with `speed` beats in a minute, or at the end of the clip. That may be now,
  // but is never the moment of the last such call.
  void SetTempoCallback(float speed, float tempo, rt::Action<> callback);

  // These fade the volume, and replace a fade that is under way. The sound plays on. In is to the channel's own volume.
  rt::Ref<rt::Tween> VolumeFadeTo(float time, float volume);
  rt::Ref<rt::Tween> VolumeFadeOut(float time) { return VolumeFadeTo(time, 0); }
  rt::Ref<rt::Tween> VolumeFadeIn(float time);
  void StopVolumeFade();

  // Enters it in the channel's list, which it leaves at its end.
  void SetGroup(const rt::Ref<AudioGroup>& group);
  // Activates its object and names it.
  void SetTag(const std::string& name);
  // Makes it idle, for the pool.
  void Initial(const rt::Ref<AudioPlayManager>& pool);

 protected:
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  void CallAtTime();
  void CallBeats(float time, bool isNextPass);

  rt::WeakRef<AudioPlayManager> audioPlayManager;
  rt::WeakRef<AudioGroup> _group;
  rt::Action<> _finishCallback, _timeCallback, _onlyCallback;
  bool _isStopCallback = false;
  float clipLength = 0;
  float lastTime = 0;  // the position at the last look
  int playTimes = 0, loopTimes = 1;
  std::optional<float> callbackTime;
  bool onceCallback = false;
  struct Beat {
    float time;
    rt::Action<> callback;
  };
  std::vector<Beat> _beats;                   // that are waited for
  std::optional<float> _lastBeat;             // of this pass
  rt::WeakRef<rt::Tween> _volumeFadeTweener;  // an active one keeps itself
  int _use = 0;                               // which one it is; a callback may have ended it and begun the next
};

// The players that wait for work, under one transform.
class AudioPlayManager : public rt::Object {
  RT_OBJECT(AudioPlayManager)
  explicit AudioPlayManager(const rt::Ref<rt::Transform>& parent);

  // Takes the player that has waited longest, or a new one, and gives its object the name.
  rt::Ref<AudioPlay> GetAudioPlay(const std::string& name);
  void ReleaseAudioPlay(const rt::Ref<AudioPlay>& player);

 private:
  void AddSleeper();

  std::vector<rt::Ref<AudioPlay>> _sleepPool;
  rt::WeakRef<rt::Transform> parent;
};

}  // namespace Kestrum::Modules::Audio
