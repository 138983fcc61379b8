#include <gtest/gtest.h>

#include "engine/graphics/CommandBuffer.h"
#include "engine/graphics/GraphicsDevice.h"
#include "rendering/corvane/math/Algorithm.h"
#include "rendering/corvane/rendering/lighting/CorvaneLightComponet.h"
#include "rendering/corvane/rendering/lighting/SphericalHarmonics.h"
#include "tests/support/LogCapture.h"

namespace Corvane {
namespace {

template <class Light>
rt::Ref<rt::Cubemap> Paint(int side, uint8_t alpha, Light light) {
  auto cube = rt::New<rt::Cubemap>(side);
  for (int face = 0; face < 6; ++face) {
    std::vector<uint8_t> bytes;
    for (int i = 0; i < side * side; ++i) {
      const rt::Vector3 c =
          light(CubemapExtension::ToDirection(face, (i % side + 0.5f) / side, (i / side + 0.5f) / side)) * 255;
      bytes.insert(bytes.end(), {uint8_t(c.x + 0.5f), uint8_t(c.y + 0.5f), uint8_t(c.z + 0.5f), alpha});
    }
    cube->SetRawData(face, bytes);
  }
  return cube;
}

// Each of the nine polynomials has a part in it.
rt::Vector3 Sky(rt::Vector3 n) {
  return {0.5f + 0.3f * n.y + 0.4f * n.x * n.z, 0.4f - 0.2f * n.x + 0.4f * n.z * n.z - 0.3f * n.x * n.y,
          0.5f + 0.2f * n.z + 0.2f * (n.x * n.x - n.y * n.y) + 0.3f * n.y * n.z};
}

TEST(SphericalHarmonics, GiveBackTheLightOfACubemap) {
  std::array<rt::Vector3, 9> plain, decoded;
  const rt::Ref<rt::Cubemap> cube = Paint(64, 51, Sky);
  CubemapExtension::SHCoefs(*cube, plain, {1, 1, 0, 0});
  CubemapExtension::SHCoefs(*cube, decoded, {50, 2, 0, 1});
  for (int i = 0; i < 60; ++i) {
    const rt::Vector3 n = CubemapExtension::ToDirection(i % 6, i * 7 % 10 / 9.0f, i / 59.0f);
    EXPECT_LT(Distance(SphericalHarmonics::Sample(plain, n), Sky(n)), 0.05f);
    EXPECT_LT(Distance(SphericalHarmonics::Sample(decoded, n), SphericalHarmonics::Sample(plain, n) * 2), 1e-3f);
  }
  EXPECT_THROW(SphericalHarmonics::Sample(std::span(plain).first(8), {0, 1, 0}), rt::IndexOutOfRangeException);

  rt::LogCapture log;
  decoded = plain;
  CubemapExtension::SHCoefs(*rt::New<rt::Cubemap>(4, rt::TextureFormat::RGBA16F), decoded, {1, 1, 0, 0});
  EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>{"SHCoefs only supports format R8G8B8A8_UNorm."});
  EXPECT_EQ(decoded, plain);
}

TEST(SphericalHarmonics, TheDeviceSeesACubemapInTheSameDirections) {
  auto material = rt::New<rt::Material>(rt::Shader::Parse(R"(shader "Test"
pass "Look"
vertex:
void main() { gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
uniform samplerCube _MainTex;
uniform vec4 _Way;
out vec4 color;
void main() { color = texture(_MainTex, _Way.xyz); })",
                                                          "test"));
  const rt::Ref<rt::Cubemap> cube = Paint(32, 255, Sky);
  auto target = rt::New<rt::RenderTexture>(1, 1, rt::TextureFormat::RGBA8, rt::TextureFormat::None);
  for (int face = 0; face < 6; ++face) {
    const rt::Vector3 n = CubemapExtension::ToDirection(face, 0.2f, 0.7f);
    auto commands = rt::New<rt::CommandBuffer>();
    commands->SetGlobal("_Way", rt::Vector4{n.x, n.y, n.z, 0});
    commands->Blit(cube, target, material);
    rt::GraphicsDevice::Get().Execute(*commands);
    const rt::Color seen = rt::GraphicsDevice::Get().ReadColors(target, {0, 0, 1, 1})[0];
    EXPECT_LT(Distance(rt::Vector3{seen.r, seen.g, seen.b}, Sky(n)), 0.02f) << face;
  }
}

TEST(SphericalHarmonics, TheBasisIsOrthonormalAlsoInHighBands) {
  const std::pair<int, int> orders[] = {{0, 0}, {1, -1}, {1, 1}, {2, 0}, {2, -2},
                                        {3, 0}, {3, -1}, {4, 3}, {9, 7}, {9, -7}};
  constexpr int kSide = 16;
  for (auto a : orders) {
    for (auto b : orders) {
      float sum = 0;
      for (int i = 0; i < 6 * kSide * kSide; ++i) {
        const float u = (i % kSide + 0.5f) / kSide, v = (i / kSide % kSide + 0.5f) / kSide;
        const rt::Vector3 n = CubemapExtension::ToDirection(i / kSide / kSide, u, v);
        sum += SphericalHarmonics::Coefficient(a.first, a.second, n) *
               SphericalHarmonics::Coefficient(b.first, b.second, n) *
               Math::Algorithm::DifferentialSolidAngleCube(u, v, 1.0f / kSide);
      }
      EXPECT_NEAR(sum, a == b, 0.02) << a.first << " " << a.second << " with " << b.first << " " << b.second;
    }
  }
  EXPECT_NEAR(SphericalHarmonics::CoefficientL1(-1, {0, 1, 0}), -0.4886, 1e-4);
  EXPECT_NEAR(SphericalHarmonics::Coefficient(3, 0, rt::Vector3{0, 1, 0}), 0.7464, 1e-4);
  EXPECT_NEAR(SphericalHarmonics::Coefficient(1, 1, 0, 0), -0.4886, 1e-4);
}

TEST(CascadeConfig, TheLastSplitsShrinkFirst) {
  Rendering::CascadeConfig config;
  config.SetCascadeSplits({0.5f, 0.4f, 0.3f});
  EXPECT_LT(Distance(config.GetCascadeSplits(), {0.5f, 0.4f, 0.1f}), 1e-6);
  config.SetCascadeSplits({0.9f, 0.8f, -1});
  EXPECT_LT(Distance(config.GetCascadeSplits(), {0.9f, 0.1f, 0}), 1e-6);
}

}  // namespace
}  // namespace Corvane
