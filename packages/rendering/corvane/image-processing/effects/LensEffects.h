#pragma once
#include "rendering/corvane/image-processing/effects/Effect.h"

// What a real lens does to a picture: depth of field, vignette and chromatic aberration.
namespace Corvane::Rendering {

struct DepthOfFieldValues {
  CORVANE_LIMITED(float, FocusDistance, 10, 0.1f)
  CORVANE_LIMITED(float, FocusRange, 5, 0.001f)        // the depth of the sharp zone, which has the focus in its middle
  CORVANE_LIMITED(float, SmoothnessRange, 20, 0.001f)  // the distance from that zone at which the confusion reaches 1
  CORVANE_LIMITED(float, MaxRadius, 1, 0.5f, 1.5f)
  CORVANE_LIMITED(int, Iterations, 1, 1, 4)
  CORVANE_LIMITED(float, ClipedValue, 0.5f, 0, 1)  // the confusion from which the blurred picture alone is seen
};

// Blends the picture with a blurred copy of half the size, by the distance from the focus.
class DepthOfFieldImplement final : public EffectImplement, public DepthOfFieldValues {
 public:
  enum PASSES { COC, GAUSSIAN_ACC, GAUSSIAN_COMPOSITE };
  struct Utils {
    // Tells whether the device draws into textures of one 8-bit channel.
    static bool IsSupported();
  };
  DepthOfFieldImplement()
      : EffectImplement(
            {PRIORITYS::DEPTH_OF_FIELD, "Hidden/Corvane/Depth Of Field", "depth of field shader asset is missing."}) {}
  void SetClipedValues(float value) { SetClipedValue(value); }  // the asset's name for it
  bool Initialize(Graphics& graphics) override;
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

class DepthOfFieldProcessing final : public EffectComponent<DepthOfFieldImplement, DepthOfFieldValues> {
  RT_OBJECT(DepthOfFieldProcessing)
  void CopySettings(DepthOfFieldImplement& to) const override;
};

class DepthOfField final : public EffectAsset<DepthOfFieldImplement> {
  RT_OBJECT(DepthOfField)
  CORVANE_PARAMETER(MinimumFloatStateParameter, FocusDistance, 10, 0.1f, false)
  CORVANE_PARAMETER(MinimumFloatStateParameter, FocusRange, 5, 0.001f, false)
  CORVANE_PARAMETER(MinimumFloatStateParameter, SmoothnessRange, 20, 0.001f, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, MaxRadius, 1, 0.5f, 1.5f, false)
  CORVANE_PARAMETER(ClampedIntStateParameter, Iterations, 1, 1, 4, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, ClipedValues, 0.5f, 0, 1, false)
  void CopySettings(DepthOfFieldImplement& to) const override;
};

struct VignetteValues {
  CORVANE_VALUE(rt::Color, BaseColor, 0, 0, 0, 1)
  CORVANE_VALUE(rt::Vector2, Center, 0.5f, 0.5f)
  CORVANE_LIMITED(float, Intensity, 0, 0, 1)
  CORVANE_LIMITED(float, Smoothness, 0.2f, 0, 1)
  CORVANE_VALUE(bool, Rounded, false)  // a circle, where it would follow the picture's shape
};

// Fades the picture into a colour towards its edges.
class VignetteImplement final : public EffectImplement, public VignetteValues {
 public:
  VignetteImplement()
      : EffectImplement({PRIORITYS::VIGNETTE, "Hidden/Corvane/Vignette", "vignette shader asset is missing."}) {}
  void SetColor(const rt::Color& color) { SetBaseColor(color); }  // the asset's name for it
  bool Initialize(Graphics& graphics) override { return m_Intensity > 0 && EffectImplement::Initialize(graphics); }
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

class VignetteProcessing final : public EffectComponent<VignetteImplement, VignetteValues> {
  RT_OBJECT(VignetteProcessing)
  void CopySettings(VignetteImplement& to) const override;
};

class Vignette final : public EffectAsset<VignetteImplement> {
  RT_OBJECT(Vignette)
  CORVANE_PARAMETER(ColorStateParameter, Color, {0, 0, 0, 1}, false)
  CORVANE_PARAMETER(Vector2StateParameter, Center, {0.5f, 0.5f}, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Intensity, 0, 0, 1, true)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Smoothness, 0.2f, 0, 1, false)
  CORVANE_PARAMETER(BooleanStateParameter, Rounded, false)
  void CopySettings(VignetteImplement& to) const override;
};

struct ChromaticAberrationValues {
  CORVANE_LIMITED(float, Intensity, 0, 0, 1)
  // These say by how many pixels each channel moves at the intensity 1.
  CORVANE_VALUE(rt::Vector2, Red, 5, 5)
  CORVANE_VALUE(rt::Vector2, Green, 0, 0)
  CORVANE_VALUE(rt::Vector2, Blue, -5, -5)
};

class ChromaticAberrationImplement final : public EffectImplement, public ChromaticAberrationValues {
 public:
  ChromaticAberrationImplement()
      : EffectImplement({PRIORITYS::CHROMATIC_ABERRATION, "Hidden/Corvane/ChromaticAberration",
                         "chromatic aberration shader asset is missing."}) {}
  bool Initialize(Graphics& graphics) override { return EffectImplement::Initialize(graphics) && m_Intensity > 0; }
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

class ChromaticAberrationProcessing final
    : public EffectComponent<ChromaticAberrationImplement, ChromaticAberrationValues> {
  RT_OBJECT(ChromaticAberrationProcessing)
  void CopySettings(ChromaticAberrationImplement& to) const override;
};

class ChromaticAberration final : public EffectAsset<ChromaticAberrationImplement> {
  RT_OBJECT(ChromaticAberration)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Intensity, 0, 0, 1, true)
  CORVANE_PARAMETER(Vector2StateParameter, Red, {5, 5}, false)
  CORVANE_PARAMETER(Vector2StateParameter, Green, {0, 0}, false)
  CORVANE_PARAMETER(Vector2StateParameter, Blue, {-5, -5}, false)
  void CopySettings(ChromaticAberrationImplement& to) const override;
};

}  // namespace Corvane::Rendering
