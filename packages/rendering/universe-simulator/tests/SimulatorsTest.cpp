#include <gtest/gtest.h>

#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Texture2D.h"
#include "rendering/universe-simulator/AtmosphereSimulator.h"
#include "rendering/universe-simulator/ImpactCraterSimulator.h"
#include "tests/support/LogCapture.h"

namespace UniverseSimulator {
namespace {

// Each test runs on a device with texture copies and on one without.
class Simulators : public testing::TestWithParam<bool> {
 protected:
  Simulators() { rt::GraphicsCapabilities::Get().hasTextureCopies = GetParam(); }
  ~Simulators() override { EXPECT_EQ(log.Lines(), std::vector<std::string>()); }

  // A picture of 16 by 16 whose red rises by 1/15 with each column, and its green with each row.
  static rt::Ref<rt::Texture2D> MakeRamps() {
    rt::Image image{16, 16, {}};
    for (int i = 0; i < 256; ++i) image.pixels.push_back({uint8_t(i % 16 * 17), uint8_t(i / 16 * 17), 0, 255});
    return rt::New<rt::Texture2D>(image);
  }
  static std::vector<rt::Color> Read(const rt::Ref<rt::RenderTexture>& map) {
    return rt::GraphicsDevice::Get().ReadColors(map, {0, 0, map->GetWidth(), map->GetHeight()});
  }
  rt::LogCapture log;
};
INSTANTIATE_TEST_SUITE_P(, Simulators, testing::Bool());

TEST_P(Simulators, TheBrushWipesCloudsRoundTheSidesAndTimeClosesThem) {
  AtmosphereSimulator air;
  air.Initialize();
  air.Draw({}, 1);
  EXPECT_TRUE(log.Contains("missing Utils shader"));
  log.Clear();
  air.SetUtils(rt::Shader::Find("Hidden/UniverseSimulator/Atmosphere"));
  air.SetWidth(64);
  air.SetHeight(32);
  air.SetBrushSize(3);
  air.SetBrush(MakeRamps());
  for (auto [u, left] : {std::pair{0.5f, 24}, {0.04f, -5}, {0.97f, 54}, {3.5f, 24}}) {
    air.Initialize();
    air.Draw({u, 0.1f}, 0.05f);
    air.Draw({u, 0.1f}, 0.05f);
    air.Simulate(0.5f);
    const std::vector<rt::Color> map = Read(air.GetControlMap());
    for (int i = 0; i < 64 * 32; ++i) {
      const int column = (i - left + 64) % 64, row = i / 64 + 4;
      const float pressure = column < 16 && row < 16 ? column / 15.0f : 0, kept = 1 - 0.75f * pressure;
      ASSERT_NEAR(map[i].r, std::min(1 - 0.7f * pressure + 0.1f, 1.0f), 0.005) << u << " " << i;
      ASSERT_NEAR(map[i].a, std::max(1 - kept * kept - 0.1f, 0.0f), 0.005) << u << " " << i;
      ASSERT_NEAR(map[i].b, map[i].a * (column - 7.5f) / 8, 0.005) << "the vortex turns about the brush's middle";
    }
  }
  air.Dispose();
  air.Simulate(1);
  EXPECT_FALSE(air.GetControlMap());
}

TEST_P(Simulators, ACraterGoesRoundAllEdgesCoversOlderOnesByItsWeightAndFades) {
  ImpactCraterSimulator ground(10, 48, rt::Shader::Find("Hidden/UniverseSimulator/ImpactCrater"));
  EXPECT_TRUE(ground.IsSupported());
  ground.SetBrushSize(16);
  ground.SetBrushMap(MakeRamps());
  ground.SetWeightMap(ground.GetBrushMap());
  ground.Draw({2 / 32.0f, 45 / 48.0f});
  ground.Draw({2 / 32.0f, 45 / 48.0f});
  for (float nowhere : {NAN, INFINITY}) ground.Draw({nowhere, 0.5f});
  ground.Fade(-0.3f);
  const std::vector<rt::Color> map = Read(ground.GetCraterMap());
  ASSERT_EQ(map.size(), 32 * 48);
  for (int i = 0; i < 32 * 48; ++i) {
    const float x = (i + 6) % 32 / 15.0f, y = (i / 32 + 11) % 48 / 15.0f;
    const float share = x <= 1 && y <= 1 ? 1 - (1 - x) * (1 - x) : 0;
    ASSERT_NEAR(map[i].r, std::max(x * share - 0.3f, 0.0f), 0.005) << i;
    ASSERT_NEAR(map[i].g, std::max(y * share - 0.3f, 0.0f), 0.005) << i;
  }
  ground.Dispose();
  ground.Draw({});
  ground.Fade(1);
  EXPECT_FALSE(ground.IsSupported());
}

}  // namespace
}  // namespace UniverseSimulator
