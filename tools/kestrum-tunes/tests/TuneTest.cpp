/*
 * Checks Play through the samples it returns and the exceptions it throws.
 */
#include "engine/core/Exception.h"
#include "tools/kestrum-tunes/Tune.h"

namespace tunes {

TEST(Tune, NotesHaveTheirPitchAndTime) {
  const rt::Sound sound = Play("step 1\nbell 0.5 . A4\n", "a");
  int rises = 0;
  for (int i = 0; i < 2 * sound.frequency; ++i) {
    if (i < sound.frequency) ASSERT_EQ(sound.samples[i], 0);
    // Each upward crossing of zero is one wave, so one second of A4 has about 440.
    rises += sound.samples[i] <= 0 && sound.samples[i + 1] > 0;
  }
  EXPECT_NEAR(rises, 440, 1);
  // The tune ends at 2 seconds but the bell rings until 2.6, so its tail lands in the silent first
  // second.
  const rt::Sound loop = Play("loop\nstep 1\nbell 0.5 . A4\n", "a");
  EXPECT_EQ(loop.samples.size(), 2 * loop.frequency);
  EXPECT_EQ(loop.samples[10], sound.samples[2 * sound.frequency + 10]);
}

TEST(Tune, NonsenseIsRefused) {
  for (const char* text : {"horn 1 C4", "bell C4", "bell 1 H4", "bell 1 C", "bell 1 C4+", "bell 1 C4>", "step -1"})
    EXPECT_THROW(Play(text, "a"), rt::InvalidDataException) << text;
}

}  // namespace tunes
