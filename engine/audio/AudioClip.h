#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/EngineObject.h"

namespace rt {

// Decoded sound: for each moment one sample a channel, from -1 to 1.
struct Sound {
  int channels = 0;
  int frequency = 0;  // moments a second
  std::vector<float> samples;
};
// From the bytes of a WAV, Ogg Vorbis or MP3 file. An InvalidDataException names what they are of.
Sound DecodeSound(std::span<const uint8_t> bytes, const std::string& name);

// A sound in memory, ready to be played.
class AudioClip : public EngineObject {
  RT_OBJECT(AudioClip)
  explicit AudioClip(Sound sound) : _sound(std::move(sound)) {}

  // In seconds.
  float GetLength() const;
  const Sound& GetSound() const { return _sound; }

 private:
  Sound _sound;
};

}  // namespace rt
