#include "play/drawmask/DrawMask.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/Camera.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"

namespace Kestrum::Nimbo::DrawMask {

RT_CLASS(DrawMask, RT_BASES(rt::Object, rt::IDisposable));

namespace {

using ::Corvane::CommandBufferExtension::SetColorTarget;

constexpr int kStampPass = 0, kAddPass = 1;

rt::Ref<rt::Mesh> quad;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { quad = nullptr; });

}  // namespace

const rt::Ref<rt::Mesh>& DrawMask::Constants::GetQuad() {
  static constexpr rt::Vector3 corners[] = {{-1, -1, 0}, {-1, 1, 0}, {1, -1, 0}, {1, 1, 0}};
  static constexpr rt::Vector2 uvs[] = {{0, 0}, {0, 1}, {1, 0}, {1, 1}};
  if (quad) return quad;
  quad = rt::New<rt::Mesh>();
  quad->SetName("Quad");
  quad->SetVertices(corners);
  quad->SetUVs(0, uvs);
  quad->SetTriangles(std::array{0, 1, 2, 2, 1, 3});
  quad->MakeNonReadable();
  return quad;
}

DrawMask::DrawMask(int width, int height, int downSample)
    : DrawMask(width, height, downSample, rt::Screen::Get().width, rt::Screen::Get().height) {}

DrawMask::DrawMask(int width, int height, int downSample, int adapterWidth, int adapterHeight)
    : m_Scale(std::ldexp(1.0f, -(downSample & 31))),
      m_Width(width),
      m_Height(height),
      m_AdapterWidth(adapterWidth),
      m_AdapterHeight(adapterHeight),
      m_InternalTexture(rt::New<rt::RenderTexture>(std::max(Scaled(width), 1), std::max(Scaled(height), 1),
                                                   rt::TextureFormat::R8, rt::TextureFormat::None)) {
  Reset();
}

void DrawMask::Init(const rt::Ref<rt::Shader>& drawShader) {
  rt::Destroy(std::exchange(m_DrawMaterial, drawShader ? rt::New<rt::Material>(drawShader) : nullptr));
}

void DrawMask::Dispose() {
  if (m_InternalTexture) m_InternalTexture->Release();
  m_InternalTexture = nullptr;
  m_Readable = false;
}

void DrawMask::Draw(const rt::Ref<rt::Texture>& bursh, rt::Vector2 pixelPosition, float size) {
  if (!m_DrawMaterial || !m_InternalTexture || !bursh) return;
  const auto width = float(m_InternalTexture->GetWidth()), height = float(m_InternalTexture->GetHeight());
  const float side = std::max(m_Scale * size, 1.0f), aspect = float(bursh->GetWidth()) / float(bursh->GetHeight());
  const auto toClip = [&](float place, float length) {
    return std::clamp(place * m_Scale / (length / 2) - 1, -1.0f, 1.0f);
  };
  m_Command->SetGlobalTexture(Constants::BurshTexture, bursh);
  m_Command->SetGlobal(Constants::QuadST,
                       rt::Vector4{side * (float(m_AdapterWidth) / StandardWidth) / width,
                                   side / aspect * (float(m_AdapterHeight) / StandardHeight) / height,
                                   toClip(pixelPosition.x, width), toClip(pixelPosition.y, height)});
  DrawQuad(kStampPass);
}

void DrawMask::Add(float maskValue) {
  if (!m_DrawMaterial || !m_InternalTexture) return;
  m_Command->SetGlobal(Constants::MaskTextureParams0, rt::Vector4{rt::Clamp01(maskValue), 0, 0, 0});
  DrawQuad(kAddPass);
}

void DrawMask::DrawQuad(int pass) {
  SetColorTarget(*m_Command, m_InternalTexture, true);
  m_Command->SetGlobal(Constants::FullScreenProj, rt::Camera::ToDeviceProjection(rt::Matrix4x4::Identity(), true));
  m_Command->DrawMesh(Constants::GetQuad(), rt::Matrix4x4::Identity(), m_DrawMaterial, 0, pass);
  Execute();
}

void DrawMask::Reset() {
  if (!m_InternalTexture) return;
  SetColorTarget(*m_Command, m_InternalTexture, false);
  m_Command->ClearRenderTarget(false, true, {});
  Execute();
}

void DrawMask::Execute() {
  rt::GraphicsDevice::Get().Execute(*m_Command);
  m_Command->Clear();
}

float DrawMask::GetPercent(int xStart, int yStart, int width, int height, float limit) const {
  if (!m_Readable || !m_InternalTexture) return 0;
  const auto edge = [&](int64_t place, int length) {
    return Scaled(std::max<int64_t>(std::min<int64_t>(place, length), 0));
  };
  const int left = edge(xStart, m_Width), bottom = edge(yStart, m_Height);
  const rt::RectInt block{left, bottom, edge(int64_t(xStart) + width, m_Width) - left,
                          edge(int64_t(yStart) + height, m_Height) - bottom};
  if (block.width <= 0 || block.height <= 0) return 0;
  const rt::Image image = rt::GraphicsDevice::Get().ReadPixels(m_InternalTexture, block);
  const auto count =
      std::ranges::count_if(image.pixels, [&](rt::Color32 pixel) { return float(pixel.r) / 255 > limit; });
  return float(count) / float(image.pixels.size());
}

}  // namespace Kestrum::Nimbo::DrawMask
