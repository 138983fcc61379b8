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
constexpr sf_count_t kMp3Leeway = 2 * 1152;  // encoders count up to two frames more than they write
// Half an hour in stereo: more is no clip but an attack on the memory.
constexpr size_t kMostSamples = size_t{2} * 48000 * 1800;

uint32_t NumberAt(std::string_view file, size_t at) {
  uint32_t number = 0;
  for (size_t i = 0; i < 4; ++i) number |= uint32_t{uint8_t(file[at + i])} << 8 * i;
  return number;
}

// Its samples are fewer than its head says. A recorder that did not know their number has written a huge one.
bool IsCutWav(std::string_view file) {
  if (!file.starts_with("RIFF")) return false;
  for (size_t at = 12; at + 8 <= file.size();) {
    const size_t size = NumberAt(file, at + 4);
    if (file.substr(at, 4) == "data") return size < 0x7fff0000 && at + 8 + size > file.size();
    at += 8 + size + size % 2;
  }
  return true;
}

// It ends before the page that is marked as the last one is over.
bool IsCutOgg(std::string_view file) {
  constexpr size_t kHead = 27, kFlags = 5, kLastPage = 4;
  if (!file.starts_with("OggS")) return false;
  for (size_t at = 0; at != file.npos && at + kHead <= file.size(); at = file.find("OggS", at)) {
    const bool isLast = file[at + kFlags] & kLastPage;
    const size_t parts = uint8_t(file[at + kHead - 1]);
    for (uint8_t size : file.substr(at + kHead, parts)) at += size;
    at += kHead + parts;
    if (isLast) return at > file.size();
  }
  return true;
}

// Only an MP3 file with one of these marks in its first frame knows its length; that of others is a guess.
bool IsMp3OfKnownLength(std::string_view file) {
  size_t tag = 0;
  if (file.starts_with("ID3")) {
    for (uint8_t digit : file.substr(6, 4)) tag = tag << 7 | digit;
    tag += 10;
  }
  const std::string_view frame = file.substr(std::min(tag, file.size()), 44);
  return frame.starts_with('\xff') && (frame.find("Xing") != frame.npos || frame.find("Info") != frame.npos);
}

PreparedAsset ReadClip(ByteView bytes, const std::string& name) {
  auto sound = std::make_shared<Sound>(DecodeSound(bytes, name));
  return {[sound](const Ref<AssetResolver>&) -> Ref<EngineObject> { return New<AudioClip>(std::move(*sound)); }, {}};
}
const AssetReaders::Own reader("rt.AudioClip", ".wav .ogg .mp3", &ReadClip);

}  // namespace

Sound DecodeSound(std::span<const uint8_t> bytes, const std::string& name) {
  // The library would give what there is of a file that breaks off.
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  auto cutOff = [&] { return InvalidDataException(name + " is no sound: it is cut off"); };
  if (IsCutWav(text) || IsCutOgg(text)) throw cutOff();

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
  if (IsMp3OfKnownLength(text) && std::ssize(sound.samples) / info.channels < info.frames - kMp3Leeway) throw cutOff();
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
