#include "engine/audio/AudioClip.h"

#include <sndfile.h>

#include "engine/audio/tests/Ear.h"
#include "engine/audio/tests/WavBytes.h"
#include "engine/core/Exception.h"
#include "engine/crypto/Bytes.h"
#include "engine/files/File.h"
#include "tests/support/TempFolder.h"

namespace rt {

TEST(AudioClip, IsDecodedWhole) {
  std::string wav = test::WavBytes(12000);
  auto bytes = std::span(reinterpret_cast<const uint8_t*>(wav.data()), wav.size());
  auto clip = New<AudioClip>(DecodeSound(bytes, "a.wav"));
  EXPECT_EQ(clip->GetLength(), 1.5f);
  EXPECT_EQ(clip->GetSound().channels, 2);
  for (size_t size = 0; size < 200; ++size)
    EXPECT_THROW(DecodeSound(bytes.first(size), "a.wav"), InvalidDataException) << size;

  // Neither what follows the samples nor a number of them that was never filled in does any harm.
  EXPECT_EQ(DecodeSound(ByteView(wav + "LIST"), "a.wav").samples.size(), 24000u);
  EXPECT_EQ(DecodeSound(ByteView(wav.replace(40, 4, 4, '\xff')), "a.wav").samples.size(), 24000u);
}

TEST(AudioClip, CompressedFilesKeepTheirToneAndAreRefusedWhenCut) {
  test::TempFolder folder;
  const std::string path = folder.Write("tone", "");
  const Sound tone = test::Tone(500, 0.5);
  for (int format : {SF_FORMAT_OGG | SF_FORMAT_VORBIS, SF_FORMAT_MPEG | SF_FORMAT_MPEG_LAYER_III}) {
    SF_INFO info{.samplerate = tone.frequency, .channels = tone.channels, .format = format};
    SNDFILE* file = sf_open(path.c_str(), SFM_WRITE, &info);
    sf_write_float(file, tone.samples.data(), std::ssize(tone.samples));
    sf_close(file);
    const std::vector<uint8_t> bytes = File::ReadAllBytes(path);
    const Sound sound = DecodeSound(bytes, "tone");
    EXPECT_EQ(sound.samples.size(), tone.samples.size());
    EXPECT_NEAR(test::Heard{sound.samples}.At(500), 1, 0.06);
    for (size_t size = 0; size < bytes.size() * 0.8; size += bytes.size() / 12)
      EXPECT_THROW(DecodeSound(std::span(bytes).first(size), "tone"), InvalidDataException) << format << ": " << size;
    std::vector<uint8_t> tagged = bytes;
    tagged.insert(tagged.end(), {'T', 'A', 'G'});
    tagged.resize(bytes.size() + 128);
    EXPECT_EQ(DecodeSound(tagged, "tone").samples.size(), tone.samples.size());
  }
}

}  // namespace rt
