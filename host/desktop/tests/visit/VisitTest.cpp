#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "engine/audio/AudioClip.h"
#include "engine/files/File.h"
#include "engine/graphics/Image.h"
#include "tests/support/Games.h"

namespace {

namespace fs = std::filesystem;

// Starts the program as ./run does on a machine without a display. Each game comes from the local server, and the
// program itself looks for what is left behind.
TEST(VisitTest, AChildPlaysEverySampleGameAndFindsItsThingsAgain) {
  const fs::path built = fs::path(GetBuiltGames()).parent_path(), visit = built.parent_path() / "visit";
  fs::remove_all(visit);
  testing::internal::CaptureStderr();
  const std::string command = "env -u DISPLAY -u WAYLAND_DISPLAY '" + (built / "bin/kestrum-host").string() + "'";
  EXPECT_EQ(std::system((command + " --size 640x360").c_str()), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");

  std::string scenes;
  for (int number = 1; number <= 13; ++number)
    for (const auto& file : fs::directory_iterator(visit)) {
      const std::string name = file.path().stem();
      if (!name.starts_with(std::to_string(number) + "-")) continue;
      scenes += name.substr(name.find('-') + 1) + " ";
      const rt::Image picture = rt::DecodeImage(rt::File::ReadAllBytes(file.path()), name);
      std::set<uint8_t> tones;
      for (const rt::Color32& pixel : picture.pixels) tones.insert(pixel.g);
      EXPECT_GT(tones.size(), 50u) << name << " is empty";
    }
  EXPECT_EQ(scenes, "hall friend door installation pond frog home kitchen story workshop pairs present reward ");
  const rt::PackedSound sound = rt::DecodeSound(rt::File::ReadAllBytes(visit / "visit.wav"), "visit.wav");
  const auto [lowest, highest] = std::ranges::minmax(sound.samples);
  EXPECT_TRUE(lowest < -8000 && lowest > -32767 && highest > 8000 && highest < 32767) << lowest << " to " << highest;
}

}  // namespace
