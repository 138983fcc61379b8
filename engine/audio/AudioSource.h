#pragma once
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioMixer.h"
#include "engine/scene/Component.h"

namespace rt {

class ClipVoice;
struct VoiceLevels;

// How a sound in space fades with its distance.
enum class AudioRolloffMode {
  Logarithmic,  // half as loud at twice the distance, from the minimum to the maximum distance
  Linear,       // silent at the maximum distance
};
RT_ENUM(AudioRolloffMode, Logarithmic, Linear)

// Plays a clip, flat or at its object's place. It stops when it is disabled, and when its clip is destroyed.
//
//   auto bell = object->AddComponent<AudioSource>();
//   bell->SetClip(clip);
//   bell->Play();
class AudioSource : public Component {
  RT_OBJECT(AudioSource)
  AudioSource();
  ~AudioSource() override;

  bool playOnStart = true;  // plays whenever it is enabled with a clip
  float volume = 1;
  bool mute = false;
  float pitch = 1;      // 2 is twice as fast, and an octave higher
  float panStereo = 0;  // from -1, left, to 1
  Ref<AudioMixerGroup> outputGroup;

  float spatialBlend = 0;  // from 0, flat, to 1, in space
  float dopplerLevel = 1;
  float spread = 0;  // in degrees: at 180 both ears hear the same, at 360 they are swapped
  AudioRolloffMode rolloffMode = AudioRolloffMode::Logarithmic;
  float minDistance = 1;
  float maxDistance = 500;

  const Ref<AudioClip>& GetClip() const { return _clip; }
  // Another clip, or none, stops what is playing.
  void SetClip(Ref<AudioClip> clip);
  bool GetLoop() const { return _loop; }
  void SetLoop(bool loop);
  // The position in the clip in seconds, as of the frame's start. It is exactly 0 after the end and after Stop.
  float GetTime() const;
  void SetTime(float seconds);
  // Tells whether the source plays. It does from Play on, also during a delay, but not while it is paused.
  bool IsPlaying() const;

  // Plays from the present position. A sound that is being heard begins again, unless its position was just set.
  void Play() { PlayDelayed(0); }
  void PlayDelayed(float seconds);
  // Plays another clip once, beside whatever the source plays. It pauses and stops with the source.
  void PlayOneShot(const Ref<AudioClip>& clip, float volumeScale = 1);
  void Pause();
  void UnPause();
  void Stop();

 protected:
  void OnEnabled() override;
  void OnDisabled() override { Stop(); }

 private:
  // What a voice remembers of the frame before, for the Doppler effect.
  struct Approach {
    double time = -1;
    float distance = 0, speed = 0;
  };
  std::unique_ptr<ClipVoice> MakeVoice(float volumeScale) const;
  VoiceLevels GetLevels(float volumeScale, Approach& approach) const;
  float GetRolloff(float distance) const;
  bool CanPlay(const Ref<AudioClip>& clip);

  Ref<AudioClip> _clip;
  bool _loop = false;
  const std::unique_ptr<ClipVoice> _voice;
  std::vector<std::unique_ptr<ClipVoice>> _oneShots;
};

}  // namespace rt
