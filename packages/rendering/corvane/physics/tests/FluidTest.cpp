/*
 * Runs the fluid's compute shader on the graphics device and checks the velocities it reads back.
 * Tests record into one command buffer, paint pushes and barriers with Fill, and call Run to
 * execute it all. At and SumSquaredDivergence see only the field of the last Run.
 */
#include <gtest/gtest.h>

#include "engine/assets/Resources.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/GraphicsDevice.h"
#include "rendering/corvane/physics/EulerianFluid.h"

namespace Corvane::Physics {
namespace {

constexpr int kWidth = 48, kHeight = 32;

struct Fluid : testing::Test {
  void Start() {
    rt::GraphicsCapabilities::Get().deviceType = rt::GraphicsDeviceType::Vulkan;
    fluid.Initialize(*commands);
  }
  // The scissor limits the clear to the area, which makes it a way to paint a rectangle.
  void Fill(const rt::TargetId& target, rt::RectInt area, rt::Color color) {
    commands->SetRenderTarget(target);
    commands->EnableScissorRect(area);
    commands->ClearRenderTarget(false, true, color);
    commands->DisableScissorRect();
  }
  void Run() {
    rt::GraphicsDevice::Get().Execute(*commands);
    // Without this, the next Run would execute the old commands again.
    commands->Clear();
    field = rt::GraphicsDevice::Get().ReadColors(fluid.GetVelocity(), {0, 0, kWidth, kHeight});
  }
  rt::Color At(int x, int y) const { return field[y * kWidth + x]; }
  float SumSquaredDivergence() const {
    float sum = 0;
    // The margin of two cells keeps the walls out of the sum.
    for (int y = 2; y < kHeight - 2; ++y) {
      for (int x = 2; x < kWidth - 2; ++x)
        sum += std::pow(At(x + 1, y).r - At(x - 1, y).r + At(x, y + 1).g - At(x, y - 1).g, 2.f);
    }
    return sum;
  }

  EulerianFluid fluid{kWidth, kHeight, rt::Resources::Load<rt::ComputeShader>("Corvane/EulerianFluid")};
  rt::Ref<rt::CommandBuffer> commands = rt::New<rt::CommandBuffer>();
  std::vector<rt::Color> field;
};

TEST_F(Fluid, RecordsNothingOnOurKindOfDevice) {
  fluid.Initialize(*commands);
  fluid.Simulate(*commands, 0.02f);
  EXPECT_TRUE(commands->GetCommands().empty());
}

TEST_F(Fluid, AStepTakesDivergenceAway) {
  Start();
  fluid.SetViscosity(0);
  fluid.SetQuality(EulerianFluid::QualityLevel::Low);
  Fill(fluid.GetVelocity(), {16, 12, 8, 8}, {1, 0, 0, 0});
  Run();
  // The patch has two columns of 1 at its left side and two of -1 at its right, over 8 rows. That
  // makes 32, so less than 9.6 may remain.
  float before = SumSquaredDivergence();
  fluid.Simulate(*commands, 1e-4f);
  Run();
  EXPECT_LT(SumSquaredDivergence(), before * 0.3f);
  // The middle of the patch must keep moving, or a step that wiped out the field would pass.
  EXPECT_GT(At(20, 16).r, 0.3f);
}

TEST_F(Fluid, APushTravelsOnAndGoesAroundABarrier) {
  Start();
  fluid.SetQuality(EulerianFluid::QualityLevel::Low);
  Fill(fluid.GetBarrier(), {22, 13, 6, 6}, {1, 0, 0, 1});
  for (int step = 0; step < 18; ++step) {
    Fill(fluid.GetVelocity(), {4, 11, 6, 10}, {1.5f, 0, 0, 0});
    fluid.Simulate(*commands, 0.09f);
  }
  Run();
  // The barrier covers columns 22 to 27 and rows 13 to 18. The flow must part just before its
  // corners, pass on both sides and hardly enter. Push and barrier are centred on the same row, so
  // the checks mirror each other.
  EXPECT_GT(At(21, 19).g, 0.1f);
  EXPECT_LT(At(21, 12).g, -0.1f);
  EXPECT_GT(At(27, 22).r, 0.3f);
  EXPECT_GT(At(27, 9).r, 0.3f);
  EXPECT_LT(std::abs(At(25, 16).r), 0.2f);

  constexpr int kZoom = 8;
  rt::Image picture{kWidth * kZoom, kHeight * kZoom, {}};
  for (int i = 0; i < kWidth * kHeight * kZoom * kZoom; ++i) {
    // Pixel 3080 lies in cell (1, 1): 3080 / 8 % 48 = 1 and 3080 / 3072 = 1.
    rt::Color v = At(i / kZoom % kWidth, i / (kWidth * kZoom * kZoom));
    picture.pixels.push_back(rt::Color{0.5f + v.r / 3, 0.5f + v.g, std::hypot(v.r, v.g), 1}.To32());
  }
  WritePng(picture, testing::TempDir() + "fluid.png");
}

}  // namespace
}  // namespace Corvane::Physics
