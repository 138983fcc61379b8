#include "rendering/universe-simulator/AtmosphereSimulator.h"

#include "engine/core/Log.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"

namespace UniverseSimulator {
namespace {

using ::Corvane::CommandBufferExtension::DrawFullScreen;
const rt::PropertyId kTemp("_AtmosphereTemp"), kParams("_Params"), kParams2("_Params2"), kParams3("_Params3"),
    kBrush("_Brush");

}  // namespace

void AtmosphereSimulator::Initialize() {
  Dispose();
  if (!m_Utils) return rt::LogError("AtmosphereSimulator::Initialize() -> missing Utils shader");
  m_Map.Create(m_Utils, {m_Width, m_Height, rt::TextureFormat::RGBA16F}, {1, 0, 0, 0});
}

void AtmosphereSimulator::Simulate(float deltaTime) {
  m_Map.Change({kTemp, rt::FilterMode::Bilinear}, rt::LoadAction::DontCare, [&](rt::CommandBuffer& command) {
    command.SetGlobal(kParams, rt::Vector4{m_AlphaFadeIn * deltaTime, m_VortexFadeOut * deltaTime, 0, 0});
    DrawFullScreen(command, m_Map.GetMaterial(), int(PASSES::OUT), false);
  });
}

void AtmosphereSimulator::Draw(rt::Vector2 uv, float deltaTime) {
  if (!std::isfinite(uv.x + uv.y)) return;
  m_Map.Change({kTemp, rt::FilterMode::Point}, rt::LoadAction::Load, [&](rt::CommandBuffer& command) {
    m_Map.GetMaterial()->SetTexture(kBrush, m_Bursh);
    command.SetGlobal(kParams2, rt::Vector4{m_AlphaFadeOut * deltaTime, m_VortexFadeIn, 0, 0});
    const float size = m_BrushSize, mapWidth = GetControlMap()->GetWidth();
    const float left = std::trunc(uv.x * m_Width - size / 2), y = std::trunc(uv.y * m_Height - size / 2);
    const float x = left - std::floor(left / mapWidth) * mapWidth, beforeEdge = std::min(size, mapWidth - x);
    DrawPiece(command, {x, y, beforeEdge, size}, 0);
    if (beforeEdge < size) DrawPiece(command, {0, y, size - beforeEdge, size}, beforeEdge);
  });
}

void AtmosphereSimulator::DrawPiece(rt::CommandBuffer& command, rt::Rect piece, float brushStart) const {
  command.SetGlobal(kParams,
                    rt::Vector4{piece.width / m_Width, piece.height / m_Height, piece.x / m_Width, piece.y / m_Height});
  command.SetGlobal(kParams3, rt::Vector4{piece.width / m_BrushSize, 1, brushStart / m_BrushSize, 0});
  DrawFullScreen(command, piece, m_Map.GetMaterial(), int(PASSES::IN), false);
}

}  // namespace UniverseSimulator
