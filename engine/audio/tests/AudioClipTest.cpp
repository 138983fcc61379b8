#include "engine/audio/AudioClip.h"

#include <sndfile.h>

#include "engine/audio/tests/Ear.h"
#include "engine/audio/tests/WavBytes.h"
#include "engine/core/Exception.h"
#include "engine/crypto/Bytes.h"
#include "engine/files/File.h"
#include "tests/support/TempFolder.h"

namespace rt {
namespace {

constexpr int kMp3 = SF_FORMAT_MPEG | SF_FORMAT_MPEG_LAYER_III;

std::vector<uint8_t> Encode(const Sound& sound, int format, int bitRate = SF_BITRATE_MODE_CONSTANT) {
  test::TempFolder folder;
  const std::string path = folder.Write("sound", "");
  SF_INFO info{.samplerate = sound.frequency, .channels = sound.channels, .format = format};
  SNDFILE* file = sf_open(path.c_str(), SFM_WRITE, &info);
  if (format == kMp3) sf_command(file, SFC_SET_BITRATE_MODE, &bitRate, sizeof bitRate);
  sf_write_float(file, sound.samples.data(), std::ssize(sound.samples));
  sf_close(file);
  return File::ReadAllBytes(path);
}

TEST(AudioClip, IsDecodedWhole) {
  std::string wav = test::WavBytes(12000);
  auto bytes = std::span(reinterpret_cast<const uint8_t*>(wav.data()), wav.size());
  const PackedSound sound = DecodeSound(bytes, "a.wav");
  EXPECT_EQ(New<AudioClip>(sound)->GetLength(), 1.5f);
  EXPECT_EQ(sound.channels, 2);
  for (size_t size = 0; size < 200; ++size)
    EXPECT_THROW(DecodeSound(bytes.first(size), "a.wav"), InvalidDataException) << size;

  // Neither what follows the samples nor a number of them that was never filled in does any harm.
  EXPECT_EQ(DecodeSound(ByteView(wav + "LIST"), "a.wav").samples.size(), 24000u);
  EXPECT_EQ(DecodeSound(ByteView(wav.replace(40, 4, 4, '\xff')), "a.wav").samples.size(), 24000u);
}

TEST(AudioClip, CompressedFilesKeepTheirToneAndAreRefusedWhenCut) {
  const Sound tone = test::Tone(500, 0.5);
  for (int format : {SF_FORMAT_OGG | SF_FORMAT_VORBIS, kMp3}) {
    const std::vector<uint8_t> bytes = Encode(tone, format);
    const PackedSound sound = DecodeSound(bytes, "tone");
    EXPECT_EQ(sound.samples.size(), tone.samples.size());
    EXPECT_NEAR((test::Heard{{sound.samples.begin(), sound.samples.end()}}.At(500)) / 32767, 1, 0.06);
    for (size_t size = 0; size < bytes.size() * 0.8; size += bytes.size() / 12)
      EXPECT_THROW(DecodeSound(std::span(bytes).first(size), "tone"), InvalidDataException) << format << ": " << size;
    std::vector<uint8_t> tagged = bytes;
    tagged.insert(tagged.end(), {'T', 'A', 'G'});
    tagged.resize(bytes.size() + 128);
    EXPECT_EQ(DecodeSound(tagged, "tone").samples.size(), tone.samples.size());
  }
}

// As a speech service streams them, or after a cut: the first frame, which would state the length, is missing.
TEST(AudioClip, AnMp3FileNeedNotStateItsLengthAndMayBeSeveral) {
  Sound sound = test::Tone(500, 1.2, 1, 44100);
  const size_t loud = 8000;  // many bits at the beginning promise a short file
  for (size_t i = 0; i < sound.samples.size(); ++i)
    sound.samples[i] = i < loud ? float(i * 7919 % 997) / 997 - 0.5f : sound.samples[i] * 0.1f;
  const std::vector<uint8_t> whole = Encode(sound, kMp3, SF_BITRATE_MODE_VARIABLE);
  const std::string text(whole.begin(), whole.end());
  const size_t start = text.find("\xff\xfb"), second = text.find(text.substr(start, 2), start + 100);
  ASSERT_LT(std::min(text.find("Xing"), text.find("Info")), second);
  const std::string bare = text.substr(second);

  const std::string remark = "TAG" + std::string(3000, ' ');
  for (const auto& [file, seconds] :
       {std::pair(text, 1.2), {bare, 1.2}, {bare + remark + bare, 2.4}, {text + text, 2.4}})
    EXPECT_NEAR(New<AudioClip>(DecodeSound(ByteView(file), "speech"))->GetLength(), seconds, 0.08) << file.size();
}

}  // namespace
}  // namespace rt
