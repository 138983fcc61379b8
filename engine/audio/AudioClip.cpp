#include "engine/audio/AudioClip.h"

#include <sndfile.h>

#include "engine/assets/AssetReaders.h"
#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {
namespace {

// Lets the library read from memory.
struct Source {
  std::span<const uint8_t> bytes;
  sf_count_t position = 0;

  static sf_count_t Length(void* self) { return static_cast<sf_count_t>(static_cast<Source*>(self)->bytes.size()); }
  static sf_count_t Seek(sf_count_t offset, int origin, void* self) {
    auto& source = *static_cast<Source*>(self);
    sf_count_t from = origin == SEEK_CUR ? source.position : origin == SEEK_END ? Length(self) : 0;
    return source.position = std::clamp<sf_count_t>(from + offset, 0, Length(self));
  }
  static sf_count_t Read(void* target, sf_count_t count, void* self) {
    auto& source = *static_cast<Source*>(self);
    count = std::clamp<sf_count_t>(count, 0, Length(self) - source.position);
    if (count > 0) std::memcpy(target, source.bytes.data() + source.position, static_cast<size_t>(count));
    source.position += count;
    return count;
  }
  static sf_count_t Write(const void*, sf_count_t, void*) { return 0; }
  static sf_count_t Tell(void* self) { return static_cast<Source*>(self)->position; }
};

constexpr size_t kBlock = 16384;
// Half an hour in stereo: more is no clip but an attack on the memory.
constexpr size_t kMostSamples = size_t{2} * 48000 * 1800;

PreparedAsset ReadClip(ByteView bytes, const std::string& name) {
  auto sound = std::make_shared<Sound>(DecodeSound(bytes, name));
  return {[sound](const Ref<AssetResolver>&) -> Ref<EngineObject> { return New<AudioClip>(std::move(*sound)); }, {}};
}
const AssetReaders::Own reader("rt.AudioClip", ".wav .ogg .mp3", &ReadClip);

}  // namespace

Sound DecodeSound(std::span<const uint8_t> bytes, const std::string& name) {
  Source source{bytes};
  SF_VIRTUAL_IO access{Source::Length, Source::Seek, Source::Read, Source::Write, Source::Tell};
  SF_INFO info{};
  std::unique_ptr<SNDFILE, int (*)(SNDFILE*)> file(sf_open_virtual(&access, SFM_READ, &info, &source), sf_close);
  if (!file) throw InvalidDataException(name + " is no sound: " + sf_strerror(nullptr));

  Sound sound{info.channels, info.samplerate, {}};
  // Decoded whole: the length that a file states may be a guess.
  std::vector<float> block(kBlock / info.channels * info.channels + info.channels);
  const auto frames = static_cast<sf_count_t>(block.size() / info.channels);
  while (sf_count_t read = sf_readf_float(file.get(), block.data(), frames)) {
    sound.samples.insert(sound.samples.end(), block.begin(), block.begin() + read * info.channels);
    if (sound.samples.size() > kMostSamples) throw InvalidDataException(name + " is too long for a clip");
  }
  return sound;
}

std::vector<uint8_t> EncodeWav(const Sound& sound) {
  std::vector<uint8_t> bytes;
  auto putText = [&](std::string_view text) { bytes.insert(bytes.end(), text.begin(), text.end()); };
  auto put = [&](size_t number, int size) {
    for (int i = 0; i < size; ++i) bytes.push_back(uint8_t(number >> 8 * i));
  };
  const size_t size = sound.samples.size() * 2, moment = size_t(sound.channels) * 2;
  putText("RIFF");
  put(36 + size, 4);
  putText("WAVEfmt ");
  put(16, 4);
  put(1, 2);  // whole numbers, not compressed
  put(sound.channels, 2);
  put(sound.frequency, 4);
  put(sound.frequency * moment, 4);
  put(moment, 2);
  put(16, 2);
  putText("data");
  put(size, 4);
  for (float sample : sound.samples) put(size_t(std::lround(std::clamp(sample, -1.0f, 1.0f) * 32767)), 2);
  return bytes;
}

float AudioClip::GetLength() const {
  const double moments = double(_sound.samples.size()) / std::max(_sound.channels, 1);
  return static_cast<float>(moments / std::max(_sound.frequency, 1));
}

}  // namespace rt

RT_CLASS(rt::AudioClip, RT_BASES(rt::EngineObject), RT_GETTER(Length));
