#pragma once
#include "engine/graphics/Material.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/math/Shapes.h"
#include "engine/scene/content/DataAsset.h"
#include "engine/scene/content/Property.h"

// The assets that say what a PaintingBoard paints with: a sub-board has painters, and a painter has brushes.
namespace App::Main::TinyModule::Painting {

struct SubBrush {
  RT_RECORD(SubBrush)
  rt::Rect rect;  // in pixels of the composed image; what an earlier piece has there is replaced
  rt::Ref<rt::Texture> texture;
};

// One brush image: a texture as it is, which needs no `rect`, or an image composed of several.
class PaintingBrushConfig : public rt::DataAsset {
  RT_OBJECT(PaintingBrushConfig)
  std::vector<SubBrush> Brushes;
  rt::FilterMode SampleMode = rt::FilterMode::Bilinear;
  // Composing needs it. Its first pass copies "_SourceTexture", as that of "TinyModule/Painting/Brush" does.
  rt::Ref<rt::Material> Util;
  // Its y is the distance of the stamps from the stroke, to the left.
  rt::Vector2 PaintingOffset;
  // This point of the brush, from 0 to 1, stays in place while a stamp grows.
  rt::Vector2 Pivot{0.5f, 0.5f};

  AUTHORED_SETTING(int, Width, 4, 1, kLargest)
  AUTHORED_SETTING(int, Height, 4, 1, kLargest)
  // It reads false unless the app draws in linear colours.
  bool GetSRGB() const;
  void SetSRGB(bool srgb) { m_SRGB = srgb; }

  // Makes the brush ready. Without a piece, or with a single one that lacks its texture, nothing happens.
  void Initialize();
  // Destroys the composed image.
  void Dispose();
  bool GetIsInitialized() const { return m_IsInitialized; }
  const rt::Ref<rt::Texture>& GetBrush() const { return m_Brush; }

 protected:
  void OnDisabled() override { Dispose(); }

 private:
  static constexpr int kLargest = 8192;
  void Compose();

  bool m_SRGB = false, m_IsInitialized = false;
  rt::Ref<rt::Texture> m_Brush;
  rt::Ref<rt::RenderTexture> m_Composed;
};

// How a painter places its stamps. Lengths are in pixels of the board.
struct PainterStyle {
  // Each stamp gets a scale and an angle, in degrees, by chance from these ranges.
  float MinimumScale = 1, MaximumScale = 1, MinimumAngle = 0, MaximumAngle = 0;
  // An animated stamp begins at InitScale, and drifts as far as InitSpeed in any direction.
  float InitScale = 0, InitSpeed = 0;
  // It is added to the spacing of the stamps, in pixels of the brush.
  int StepOffset = 0;
  // At the length s, the stroke swings to its left by w + x * sin(y * (s - z)).
  rt::Vector4 CurveParams;
  bool FlipY = false;
  // A stroke that has made no stamp leaves one where it ends.
  bool ForcePaintEnd = false;
  // Gaps between two stamps are filled with more.
  bool ForceContinue = false;
  // Its first pass draws a stamp, as that of "TinyModule/Painting/Stamp" does.
  rt::Ref<rt::Material> PaintMaterial;
};

class PainterConfig : public rt::DataAsset, public PainterStyle {
  RT_OBJECT(PainterConfig)
  rt::Color BaseColor = rt::Color::White();
  // They are used in turn. Loading the asset makes them ready.
  std::vector<rt::Ref<PaintingBrushConfig>> Brushes;

  // A stamp takes so many seconds to reach its place and size, where the sub-board is dynamic.
  AUTHORED_SETTING(float, FadeTime, 0, 0)

 protected:
  void OnEnabled() override;
};

class BoardConfig : public rt::DataAsset {
  RT_OBJECT(BoardConfig)
  // The sub-board gets a second layer, on which its stamps are animated.
  bool IsDynamic = false;
  // The layers are cleared to this colour. It hides what lies below them, and so should be clear where the sub-board is
  // dynamic: the second layer lies over the first.
  rt::Color BaseColor;
  std::vector<rt::Ref<PainterConfig>> Painters;
};

}  // namespace App::Main::TinyModule::Painting
