#pragma once
#include "rendering/corvane/image-processing/effects/Effect.h"

// Three ways to smooth jagged edges. They share one priority, so a camera runs one of them, before all other effects.
namespace Corvane::Rendering {

struct FastApproximateAntiAliasingValues {
  // A pixel is left alone where the contrast around it is below the first, or below the second times the brightness.
  CORVANE_LIMITED(float, FixedThreshold, 0.0833f, 0.0312f, 0.0833f)
  CORVANE_LIMITED(float, RelativeThreshold, 0.166f, 0.063f, 0.333f)
  CORVANE_LIMITED(float, SubpixelBlending, 0.75f, 0, 1)
  CORVANE_VALUE(bool, EdgeBlending, true)  // edges are followed to their ends
};

// The source may be the destination.
class FastApproximateAntiAliasingImplement final : public EffectImplement, public FastApproximateAntiAliasingValues {
 public:
  FastApproximateAntiAliasingImplement()
      : EffectImplement({PRIORITYS::ANTI_ALIASING, "Hidden/Corvane/FastApproximateAntiAliasing",
                         "fxaa shader asset is missing."}) {}
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

class FastApproximateAntiAliasingProcessing final
    : public EffectComponent<FastApproximateAntiAliasingImplement, FastApproximateAntiAliasingValues> {
  RT_OBJECT(FastApproximateAntiAliasingProcessing)
  void CopySettings(FastApproximateAntiAliasingImplement& to) const override;
};

class FastApproximateAntiAliasing final : public EffectAsset<FastApproximateAntiAliasingImplement> {
  RT_OBJECT(FastApproximateAntiAliasing)
  CORVANE_PARAMETER(ClampedFloatStateParameter, FixedThreshold, 0.0833f, 0.0312f, 0.0833f, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, RelativeThreshold, 0.166f, 0.063f, 0.333f, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, SubpixelBlending, 0.75f, 0, 1, false)
  CORVANE_PARAMETER(BooleanStateParameter, EdgeBlending, true)
  void CopySettings(FastApproximateAntiAliasingImplement& to) const override;
};

// The two textures are the resources "Corvane/MorphologicalArea" and "Corvane/MorphologicalSearch" unless others are
// given.
struct SubpixelMorphologicalAntialiasingValues {
  CORVANE_VALUE(QUALITY_TYPES, Quality, QUALITY_TYPES::LOW)
  CORVANE_VALUE(rt::Ref<rt::Texture2D>, AreaTexture)
  CORVANE_VALUE(rt::Ref<rt::Texture2D>, SearchTexture)
};

class SubpixelMorphologicalAntialiasingImplement final : public EffectImplement,
                                                         public SubpixelMorphologicalAntialiasingValues {
 public:
  enum Pass { Edge, Blend, Neighbor };
  SubpixelMorphologicalAntialiasingImplement()
      : EffectImplement(
            {PRIORITYS::ANTI_ALIASING, "Hidden/Corvane/SubpixelMorphologicalAntialiasing", "smaa asset is missing."}) {}
  bool Initialize(Graphics& graphics) override;
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

class SubpixelMorphologicalAntialiasingProcessing final
    : public EffectComponent<SubpixelMorphologicalAntialiasingImplement, SubpixelMorphologicalAntialiasingValues> {
  RT_OBJECT(SubpixelMorphologicalAntialiasingProcessing)
  void CopySettings(SubpixelMorphologicalAntialiasingImplement& to) const override;
};

class SubpixelMorphologicalAntialiasing final : public EffectAsset<SubpixelMorphologicalAntialiasingImplement> {
  RT_OBJECT(SubpixelMorphologicalAntialiasing)
  CORVANE_PARAMETER(QualityTypeStateParameter, Quality, QUALITY_TYPES::LOW, false)
  CORVANE_VALUE(rt::Ref<rt::Texture2D>, AreaTexture)
  CORVANE_VALUE(rt::Ref<rt::Texture2D>, SearchTexture)
  void CopySettings(SubpixelMorphologicalAntialiasingImplement& to) const override;
};

// Blends each frame with the one before while the camera jitters. The camera must store its colour, and make a depth
// and a motion texture.
class TemporaryAntiAliasingImplement final : public EffectImplement {
 public:
  TemporaryAntiAliasingImplement()
      : EffectImplement({PRIORITYS::ANTI_ALIASING, "Hidden/Corvane/TemporaryAntiAliasing", "taa resources is loss."}) {}
  bool Initialize(Graphics& graphics) override;
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

class TemporaryAntiAliasingProcessing final : public EffectOwner<ImageProcessing, TemporaryAntiAliasingImplement> {
  RT_OBJECT(TemporaryAntiAliasingProcessing)
  void CopySettings(TemporaryAntiAliasingImplement& to) const override;
};

class TemporaryAntiAliasing final : public EffectAsset<TemporaryAntiAliasingImplement> {
  RT_OBJECT(TemporaryAntiAliasing)
  void CopySettings(TemporaryAntiAliasingImplement& to) const override;
};

}  // namespace Corvane::Rendering
