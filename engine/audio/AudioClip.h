#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/core/EngineObject.h"

namespace rt {

// Sound in memory: for each moment one sample a channel.
template <class Sample>
struct SoundOf {
  int channels = 0;
  int frequency = 0;  // moments a second
  std::vector<Sample> samples;
};
using Sound = SoundOf<float>;  // from -1 to 1
using PackedSound = SoundOf<int16_t>;

// From the bytes of a WAV, Ogg Vorbis or MP3 file, ten minutes at most. Other bytes, and a file that tells its length
// and is cut off, throw an InvalidDataException with that name. What is louder than 1 is cut.
PackedSound DecodeSound(std::span<const uint8_t> bytes, const std::string& name);
// The bytes of a WAV file with 16 bits a sample; what is louder than 1 is cut.
std::vector<uint8_t> EncodeWav(const Sound& sound);

class ClipBuffer;

// A sound in memory, ready to be played. The files .wav, .ogg and .mp3 of a content folder are assets of this class.
class AudioClip : public EngineObject {
  RT_OBJECT(AudioClip)
  explicit AudioClip(PackedSound sound);
  // Keeps 16 bits a sample; what is louder than 1 is cut.
  explicit AudioClip(const Sound& sound);

  // In seconds.
  float GetLength() const;

 private:
  friend class ClipVoice;
  const int _channels, _frequency;  // both above 0
  const std::vector<int16_t> _samples;
  std::shared_ptr<ClipBuffer> _buffer;  // the mixer's copy, made for the first play
};

}  // namespace rt
