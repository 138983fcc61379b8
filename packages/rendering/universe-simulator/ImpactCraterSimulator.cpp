#include "rendering/universe-simulator/ImpactCraterSimulator.h"

#include "engine/graphics/GraphicsCapabilities.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"

namespace UniverseSimulator {
namespace {

namespace Commands = ::Corvane::CommandBufferExtension;

const SimulatedMap::Copy kCopy{"_ImpactCraterTemp", rt::FilterMode::Point};
const rt::PropertyId kBrush("_ImpactCraterBrush"), kWeight("_ImpactCraterWeight"), kFadeValue("_ImpactFadeValue");
constexpr int kStampPass = 0, kFadePass = 1;

}  // namespace

ImpactCraterSimulator::ImpactCraterSimulator(int width, int height, const rt::Ref<rt::Shader>& drawer)
    : m_BaseWidth(std::clamp(width, 32, 4096)), m_BaseHeight(std::clamp(height, 32, 4096)) {
  m_Map.Create(drawer, {m_BaseWidth, m_BaseHeight, rt::TextureFormat::RG16F}, {});
}

// A device draws into half floats with any number of channels or with none.
bool ImpactCraterSimulator::IsSupported() const {
  return rt::GraphicsCapabilities::Get().blendsIntoRGBA16F && m_Map.GetMaterial();
}

void ImpactCraterSimulator::Draw(rt::Vector2 uv) {
  m_Map.Change(kCopy, rt::LoadAction::Load, [&](rt::CommandBuffer& command) {
    m_Map.GetMaterial()->SetTexture(kBrush, m_BrushMap);
    m_Map.GetMaterial()->SetTexture(kWeight, m_WeightMap);
    const float size = m_BrushSize, width = m_BaseWidth, height = m_BaseHeight;
    Commands::DrawFullScreenRepeat(command, m_Map.GetMaterial(), kStampPass,
                                   {uv.x * width - size / 2, uv.y * height - size / 2, size, size}, {width, height},
                                   false);
  });
}

void ImpactCraterSimulator::Fade(float value) {
  m_Map.Change(kCopy, rt::LoadAction::DontCare, [&](rt::CommandBuffer& command) {
    command.SetGlobal(kFadeValue, std::abs(value));
    Commands::DrawFullScreen(command, m_Map.GetMaterial(), kFadePass, false);
  });
}

}  // namespace UniverseSimulator
