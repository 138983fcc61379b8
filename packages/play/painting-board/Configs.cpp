#include "play/painting-board/Configs.h"

#include "engine/core/Describe.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "rendering/corvane/rendering/generators/DynamicAtlas.h"

namespace App::Main::TinyModule::Painting {

RT_CLASS(SubBrush, RT_FIELD(rect), RT_FIELD(texture));
RT_CLASS(PaintingBrushConfig, RT_BASES(rt::DataAsset), RT_FIELD(Brushes), RT_FIELD(SampleMode), RT_FIELD(Util),
         RT_FIELD(PaintingOffset), RT_FIELD(Pivot), RT_FIELD(m_Width).Hidden().With(rt::Serialized),
         RT_FIELD(m_Height).Hidden().With(rt::Serialized), RT_FIELD(m_SRGB).Hidden().With(rt::Serialized));
RT_CLASS(PainterConfig, RT_BASES(rt::DataAsset), RT_FIELD(BaseColor), RT_FIELD(Brushes), RT_FIELD(MinimumScale),
         RT_FIELD(MaximumScale), RT_FIELD(MinimumAngle), RT_FIELD(MaximumAngle), RT_FIELD(InitScale),
         RT_FIELD(InitSpeed), RT_FIELD(StepOffset), RT_FIELD(CurveParams), RT_FIELD(FlipY), RT_FIELD(ForcePaintEnd),
         RT_FIELD(ForceContinue), RT_FIELD(PaintMaterial), RT_FIELD(m_FadeTime).Hidden().With(rt::Serialized));
RT_CLASS(BoardConfig, RT_BASES(rt::DataAsset), RT_FIELD(IsDynamic), RT_FIELD(BaseColor), RT_FIELD(Painters));

bool PaintingBrushConfig::GetSRGB() const {
  return m_SRGB && rt::GraphicsCapabilities::Get().colorSpace == rt::ColorSpace::Linear;
}

void PaintingBrushConfig::Initialize() {
  if (Brushes.empty()) return;
  if (Brushes.size() == 1) {
    const auto& [rect, texture] = Brushes[0];
    if (!texture) return;
    m_Brush = texture;
    const bool isWhole = texture->GetWidth() == m_Width && texture->GetHeight() == m_Height &&
                         rect == rt::Rect{0, 0, float(m_Width), float(m_Height)};
    if (isWhole || rect == rt::Rect()) {
      Dispose();
      m_IsInitialized = true;
      return;
    }
  }
  Compose();
  m_Brush = m_Composed;
  m_Brush->SetFilterMode(SampleMode);
  m_IsInitialized = true;
}

void PaintingBrushConfig::Compose() {
  if (m_Composed && (m_Composed->GetWidth() != m_Width || m_Composed->GetHeight() != m_Height)) Dispose();
  if (!m_Composed) {
    using enum rt::TextureFormat;
    m_Composed = rt::New<rt::RenderTexture>(m_Width, m_Height, GetSRGB() ? RGBA8Srgb : RGBA8, None);
  }
  ::Corvane::Rendering::DynamicAtlas composer;
  composer.SetWidth(m_Width);
  composer.SetHeight(m_Height);
  composer.Initialize(Util);
  for (const SubBrush& piece : Brushes) composer.Add(piece.texture, piece.rect);
  composer.Generate(m_Composed);
}

void PaintingBrushConfig::Dispose() {
  rt::Destroy(std::exchange(m_Composed, nullptr));
  m_IsInitialized = false;
}

void PainterConfig::OnEnabled() {
  for (const auto& brush : Brushes) {
    if (brush && !brush->GetIsInitialized()) brush->Initialize();
  }
}

}  // namespace App::Main::TinyModule::Painting
