#include "engine/audio/AudioClip.h"
#include "engine/audio/tests/WavBytes.h"
#include "engine/core/Exception.h"

namespace rt {

TEST(AudioClip, IsDecodedWhole) {
  std::string wav = test::WavBytes(12000);
  auto bytes = std::span(reinterpret_cast<const uint8_t*>(wav.data()), wav.size());
  auto clip = New<AudioClip>(DecodeSound(bytes, "a.wav"));
  EXPECT_EQ(clip->GetLength(), 1.5f);
  EXPECT_EQ(clip->GetSound().channels, 2);
  // A file that breaks off gives what it has, or an error with its name.
  for (size_t size = 0; size < 200; ++size) {
    try {
      EXPECT_LT(New<AudioClip>(DecodeSound(bytes.first(size), "a.wav"))->GetLength(), 0.1f);
    } catch (const InvalidDataException& e) {
      EXPECT_TRUE(e.GetMessage().starts_with("a.wav is no sound")) << e.GetMessage();
    }
  }
}

}  // namespace rt
