#pragma once
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioOutput.h"

namespace rt {

// Keeps all that is mixed into memory while it exists.
class AudioRecorder {
 public:
  AudioRecorder() { AudioOutput::Mixed.Add(_listener); }
  ~AudioRecorder() { AudioOutput::Mixed.Remove(_listener); }
  AudioRecorder(const AudioRecorder&) = delete;

  // Hands over what was heard since the last call.
  Sound Take() { return {2, AudioOutput::kFrequency, std::exchange(_samples, {})}; }

 private:
  std::vector<float> _samples;
  const Action<std::span<const float>> _listener = [this](std::span<const float> more) {
    _samples.insert(_samples.end(), more.begin(), more.end());
  };
};

}  // namespace rt
