#pragma once
#include <memory>
#include <span>

#include "engine/audio/AudioMixer.h"

namespace rt {

class StreamVoice;

// Sound that is played while it is still being made, such as a film's. Its position counts the samples that the mixer
// has really taken, so pictures can follow it. It is silent and stands still while it has nothing left to play.
//
//   AudioStream stream(2, 44100);
//   stream.Play();
//   while (stream.GetQueued() < 0.25) stream.Write(NextSamples());      in every frame, on the main thread
//   ShowPictureAt(stream.GetTime());
class AudioStream {
 public:
  // Throws ArgumentOutOfRangeException unless both are above 0.
  AudioStream(int channels, int frequency);
  ~AudioStream();
  AudioStream(const AudioStream&) = delete;

  float volume = 1;
  bool mute = false;
  float pitch = 1;  // 2 is twice as fast
  Ref<AudioMixerGroup> outputGroup;

  // Appends whole moments: for each, one sample a channel. Anything else throws ArgumentException.
  void Write(std::span<const float> samples);
  // How many seconds of what was written are still to be played.
  double GetQueued() const;
  // The position in seconds, as of the frame's start.
  double GetTime() const;
  // Drops what has not been played; the next sample written lies at `time`. It stays playing or paused.
  void Clear(double time = 0);

  // A new stream is paused.
  void Play();
  void Pause();
  bool IsPlaying() const;

 private:
  const int _channels;
  const std::unique_ptr<StreamVoice> _voice;
  double _startTime = 0;
};

}  // namespace rt
