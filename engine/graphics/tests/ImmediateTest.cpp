#include "engine/graphics/Immediate.h"

#include <gtest/gtest.h>

#include "engine/graphics/GraphicsDevice.h"
#include "tests/support/LogCapture.h"

namespace rt {

TEST(Immediate, AQuadLandsInTheActiveTargetAndFourTapsSpreadIt) {
  auto canvas = New<RenderTexture>(4, 4, TextureFormat::RGBA8, TextureFormat::None);
  auto blurred = New<RenderTexture>(canvas->GetDescriptor());
  auto redAt = [](const Ref<RenderTexture>& target, int x, int y) {
    return GraphicsDevice::Get().ReadColors(target, {x, y, 1, 1})[0].r;
  };
  {
    Immediate::ActiveTarget scope(canvas);
    const Color black = Color::Black();
    const Immediate::Corner corners[] = {{{0, 0}, {}, black}, {{0, 1}, {}, black}, {{1, 1}, {}, black},
                                         {{1, 0}, {}, black}, {{0.25f, 0.5f}},     {{0.25f, 0.75f}},
                                         {{0.5f, 0.75f}},     {{0.5f, 0.5f}},      {}};
    Immediate::DrawQuads(corners, New<Material>(Shader::Find("Unlit/Texture")));
  }
  EXPECT_TRUE(Immediate::GetActiveTarget().IsNull());
  EXPECT_EQ(std::pair(redAt(canvas, 1, 2), redAt(canvas, 2, 1)), std::pair(1.0f, 0.0f));

  auto taps = New<Material>(Shader::Parse(R"(shader "Taps"
pass "Draw"
vertex:
out vec4 uv;
void main() { uv = vec4(inUV0.xy, inUV3.xy); gl_Position = ObjectToClip(inPosition.xyz); }
fragment:
uniform sampler2D _MainTex;
in vec4 uv;
out vec4 color;
void main() { color = texture(_MainTex, uv.xy) * 0.2 + texture(_MainTex, uv.zw) * 0.8; })",
                                          "test"));
  Immediate::BlitMultiTap(canvas, blurred, taps, {{{-1, 1}, {}, {}, {1, 0}}});
  EXPECT_NEAR(redAt(blurred, 2, 1), 0.2, 0.01);
  EXPECT_NEAR(redAt(blurred, 0, 2), 0.8, 0.01);
}

TEST(Immediate, EveryFormatThatIsCalledSupportedCanBeBound) {
  LogCapture log;
  auto commands = New<CommandBuffer>();
  for (int i = 0; i < 32; ++i) {
    const auto format = TextureFormat(i), none = TextureFormat::None;
    if (!Immediate::IsFormatSupported(format)) continue;
    commands->SetRenderTarget(IsDepthFormat(format) ? New<RenderTexture>(2, 2, none, format)
                                                    : New<RenderTexture>(2, 2, format, none));
  }
  GraphicsDevice::Get().Execute(*commands);
  EXPECT_EQ(commands->Count<command::SetTargets>(), 19);
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
}

}  // namespace rt
