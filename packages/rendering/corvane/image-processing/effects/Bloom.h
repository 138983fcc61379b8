#pragma once
#include "engine/graphics/GraphicsCapabilities.h"
#include "rendering/corvane/image-processing/effects/Effect.h"

// Makes what is brighter than a threshold glow, by blurring it over up to four levels of half the size each.
namespace Corvane::Rendering {

struct BloomValues {
  static constexpr int MAX_INTERATIONS = 4;
  CORVANE_LIMITED(int, Interations, 2, 1, MAX_INTERATIONS)  // levels
  CORVANE_LIMITED(int, Loops, 1, 1, MAX_INTERATIONS)        // blurs of each level after the first
  CORVANE_LIMITED(float, Radius, 1, 0.5f, 2)
  CORVANE_LIMITED(float, Threshold, 0.85f, 0, 1)
  CORVANE_LIMITED(float, ThresholdKnee, 0.5f, 0, 1)  // the share of the threshold below it at which the glow sets in
  CORVANE_LIMITED(float, Intensity, 1, 0)
  CORVANE_LIMITED(float, Scatter, 0.7f, 0.05f, 0.95f)  // the weight of the wider levels
  CORVANE_VALUE(bool, FadeFireFiles, false)            // dims single bright pixels
  CORVANE_VALUE(bool, Realistic, false)                // the glow is taken from the picture, not added to it
  CORVANE_VALUE(rt::Ref<rt::Texture>, DirtTexture)
  CORVANE_LIMITED(float, DirtIntensity, 1, 0)
  CORVANE_LIMITED(float, Opacity, 1, 0, 1)  // of the picture under the glow
};

class BloomImplement final : public EffectImplement, public BloomValues {
 public:
  enum Pass { PreFilter, Blur, Scatter, Combine };
  BloomImplement() : EffectImplement({PRIORITYS::BLOOM, "Hidden/Corvane/Bloom", "bloom shader asset is missing."}) {}
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
  void SetDirtIntensity(float intensity) { m_DirtIntensity = Data::Limited(intensity, 0, 1); }
  void OnOwnerEnabled() override { SetSpace(rt::GraphicsCapabilities::Get().colorSpace); }
  rt::ColorSpace GetSpace() const { return m_ColorSpace; }
  void SetSpace(rt::ColorSpace space) { m_ColorSpace = space; }

 private:
  void SetParams(Graphics& graphics, float y, float z) const;
  void BlurLevel(Graphics& graphics, const EffectRecorder& recorder, const rt::RenderTextureDescriptor& full,
                 int level) const;

  rt::ColorSpace m_ColorSpace = rt::ColorSpace::Gamma;
};

class BloomProcessing final : public EffectComponent<BloomImplement, BloomValues> {
  RT_OBJECT(BloomProcessing)
  void CopySettings(BloomImplement& to) const override;
  int GetInteration() const { return GetInterations(); }
  void SetInteration(int levels) { SetInterations(levels); }
};

class Bloom final : public EffectAsset<BloomImplement> {
  RT_OBJECT(Bloom)
  CORVANE_PARAMETER(ClampedIntStateParameter, Interations, 2, 1, 4, false)
  CORVANE_PARAMETER(ClampedIntStateParameter, Loops, 1, 1, 4, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Radius, 1, 0.5f, 2, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Threshold, 0.85f, 0, 1, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, ThresholdKnee, 0.5f, 0, 1, false)
  CORVANE_PARAMETER(MinimumFloatStateParameter, Intensity, 1, 0, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Scatter, 0.7f, 0.05f, 0.95f, false)
  CORVANE_PARAMETER(BooleanStateParameter, FadeFireFiles, false)
  CORVANE_PARAMETER(BooleanStateParameter, Realistic, false)
  CORVANE_PARAMETER(TextureStateParameter, DirtTexture, nullptr, nullptr, false)
  CORVANE_PARAMETER(MinimumFloatStateParameter, DirtIntensity, 1, 0, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Opacity, 1, 0, 1, false)
  float GetOpacaity() const { return GetOpacity(); }
  void SetOpacaity(float opacity) { SetOpacity(opacity); }
  void CopySettings(BloomImplement& to) const override;
};

}  // namespace Corvane::Rendering
