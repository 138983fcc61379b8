#include "engine/audio/AudioClip.h"

#include <mpg123.h>
#include <sndfile.h>

#include "engine/assets/AssetReaders.h"
#include "engine/audio/internal/SoundDevice.h"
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
constexpr off_t kMp3Leeway = 2 * 1152;  // encoders count up to two frames more than they write
// Ten minutes in stereo, 115 MB: more is no clip but an attack on the memory.
constexpr size_t kMostSamples = size_t{2} * 48000 * 600;

// What has been decoded so far, in blocks: a vector that grows would take twice the memory.
class Decoded {
 public:
  size_t GetCount() const { return _count; }
  void Add(std::span<const float> samples, const std::string& name) {
    _blocks.push_back(ToShort(samples));
    _count += samples.size();
    if (_count > kMostSamples) throw InvalidDataException(name + " is too long for a clip");
  }
  std::vector<int16_t> Join() {
    std::vector<int16_t> all;
    all.reserve(_count);
    for (std::vector<int16_t>& block : _blocks) {
      all.insert(all.end(), block.begin(), block.end());
      block = {};
    }
    return all;
  }

 private:
  std::vector<std::vector<int16_t>> _blocks;
  size_t _count = 0;
};

InvalidDataException CutOff(const std::string& name) {
  return InvalidDataException(name + " is no sound: it is cut off");
}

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

bool IsMp3(std::string_view file) {
  constexpr uint8_t kSync = 0xe0;  // with the byte before it, the eleven ones that each frame begins with
  return file.starts_with("ID3") || (file.size() > 1 && file[0] == '\xff' && (uint8_t(file[1]) & kSync) == kSync);
}

// Decoded frame by frame: a file of variable bit rate need not tell its length, and several may have been joined.
PackedSound DecodeMp3(std::span<const uint8_t> bytes, const std::string& name) {
  const std::unique_ptr<mpg123_handle, void (*)(mpg123_handle*)> file(mpg123_new(nullptr, nullptr), mpg123_delete);
  if (!file) throw std::bad_alloc();
  mpg123_param(file.get(), MPG123_ADD_FLAGS, MPG123_QUIET, 0);
  mpg123_param(file.get(), MPG123_RESYNC_LIMIT, -1, 0);  // tags may lie between and behind the frames
  mpg123_format_none(file.get());
  mpg123_format2(file.get(), 0, MPG123_MONO | MPG123_STEREO, MPG123_ENC_FLOAT_32);
  mpg123_open_feed(file.get());
  mpg123_feed(file.get(), bytes.data(), bytes.size());

  PackedSound sound;
  Decoded decoded;
  std::vector<float> block(kBlock);
  int state = MPG123_OK;
  while (state == MPG123_OK || state == MPG123_NEW_FORMAT) {
    size_t size = 0;
    state = mpg123_read(file.get(), block.data(), block.size() * sizeof(float), &size);
    decoded.Add(std::span(block).first(size / sizeof(float)), name);
    if (state != MPG123_NEW_FORMAT || sound.channels > 0) continue;
    // What follows is given in the form of the first frame.
    long frequency = 0;
    int encoding = 0;
    mpg123_getformat(file.get(), &frequency, &sound.channels, &encoding);
    sound.frequency = int(frequency);
    mpg123_format_none(file.get());
    mpg123_format(file.get(), frequency, sound.channels, encoding);
    mpg123_param(file.get(), MPG123_FORCE_RATE, frequency, 0);
  }
  if (decoded.GetCount() == 0) throw InvalidDataException(name + " is no sound: it has no frame of an MP3 file");
  const off_t length = mpg123_length(file.get());
  if (off_t(decoded.GetCount()) / sound.channels < length - kMp3Leeway) throw CutOff(name);
  sound.samples = decoded.Join();
  return sound;
}

PreparedAsset ReadClip(ByteView bytes, const std::string& name) {
  auto sound = std::make_shared<PackedSound>(DecodeSound(bytes, name));
  return {[sound](const Ref<AssetResolver>&) -> Ref<EngineObject> { return New<AudioClip>(std::move(*sound)); }, {}};
}
const AssetReaders::Own reader("rt.AudioClip", ".wav .ogg .mp3", &ReadClip);

}  // namespace

PackedSound DecodeSound(std::span<const uint8_t> bytes, const std::string& name) {
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  if (IsMp3(text)) return DecodeMp3(bytes, name);
  // The library would give what there is of a file that breaks off.
  if (IsCutWav(text) || IsCutOgg(text)) throw CutOff(name);

  Source source{bytes};
  SF_VIRTUAL_IO access{Source::Length, Source::Seek, Source::Read, Source::Write, Source::Tell};
  SF_INFO info{};
  std::unique_ptr<SNDFILE, int (*)(SNDFILE*)> file(sf_open_virtual(&access, SFM_READ, &info, &source), sf_close);
  if (!file) throw InvalidDataException(name + " is no sound: " + sf_strerror(nullptr));

  Decoded decoded;
  std::vector<float> block(kBlock / info.channels * info.channels + info.channels);
  const auto frames = static_cast<sf_count_t>(block.size() / info.channels);
  while (sf_count_t read = sf_readf_float(file.get(), block.data(), frames))
    decoded.Add(std::span(block).first(size_t(read) * info.channels), name);
  return {info.channels, info.samplerate, decoded.Join()};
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
  for (int16_t sample : ToShort(sound.samples)) put(size_t(sample), 2);
  return bytes;
}

AudioClip::AudioClip(PackedSound sound)
    : _channels(std::max(sound.channels, 1)),
      _frequency(std::max(sound.frequency, 1)),
      _samples(std::move(sound.samples)) {}

AudioClip::AudioClip(const Sound& sound)
    : AudioClip(PackedSound{sound.channels, sound.frequency, ToShort(sound.samples)}) {}

float AudioClip::GetLength() const { return static_cast<float>(double(_samples.size()) / _channels / _frequency); }

RT_CLASS(AudioClip, RT_BASES(EngineObject), RT_GETTER(Length));

}  // namespace rt
