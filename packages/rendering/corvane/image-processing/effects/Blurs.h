#pragma once
#include "rendering/corvane/image-processing/effects/Effect.h"

// Blurs of the whole picture: even, along the camera's motion, and towards a point.
namespace Corvane::Rendering {

struct GaussianBlurValues {
  // The size of the first iteration, as a share of the picture's.
  CORVANE_LIMITED(float, BaseSampleFactor, 1, 0.125f, 1)
  CORVANE_LIMITED(int, Iterations, 2, 1, 4)  // each has half the size of the one before
  CORVANE_LIMITED(float, BlurSize, 1, 0.5f, 2)
};

class GaussianBlurImplement final : public EffectImplement, public GaussianBlurValues {
 public:
  enum Pass { Blur, Copy };
  GaussianBlurImplement()
      : EffectImplement({PRIORITYS::GAUSSIAN_BLUR, "Hidden/Corvane/GaussianBlur", "blur shader asset is missing."}) {}
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

// Records a blur with a material that has the passes of GaussianBlurImplement. The halving ends early at a side of
// less than 16 pixels.
struct GaussianChain {
  rt::RenderTextureDescriptor first;  // the temporaries of the first iteration, with their filter
  int iterations = 1;
  float blurSize = 1;
  void Record(::Ruvik::IRuvikGraphics& graphics, const rt::Ref<rt::Material>& material, const rt::TargetId& source,
              const rt::TargetId& destination, const rt::RenderTextureDescriptor& destinationSize) const;
};

class GaussianBlurProcessing final : public EffectComponent<GaussianBlurImplement, GaussianBlurValues> {
  RT_OBJECT(GaussianBlurProcessing)
  void CopySettings(GaussianBlurImplement& to) const override;
};

class GaussianBlur final : public EffectAsset<GaussianBlurImplement> {
  RT_OBJECT(GaussianBlur)
  CORVANE_PARAMETER(ClampedFloatStateParameter, BaseSampleFactor, 1, 0.125f, 1, false)
  CORVANE_PARAMETER(ClampedIntStateParameter, Iterations, 2, 1, 4, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, BlurSize, 1, 0.5f, 2, false)
  void CopySettings(GaussianBlurImplement& to) const override;
};

struct MotionBlurValues {
  CORVANE_LIMITED(float, Intensity, 0.5f, 0, 1)      // the share of one frame's motion that is smeared
  CORVANE_LIMITED(float, Clamp, 0.05f, 0.05f, 0.2f)  // the longest smear, as a share of the picture
};

class MotionBlurImplement final : public EffectImplement, public MotionBlurValues {
 public:
  MotionBlurImplement()
      : EffectImplement(
            {PRIORITYS::MOTION_BLUR, "Hidden/Corvane/Motion Blur", "motion blur shader asset is missing."}) {}
  bool Initialize(Graphics& graphics) override;
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

class MotionBlurProcessing final : public EffectComponent<MotionBlurImplement, MotionBlurValues> {
  RT_OBJECT(MotionBlurProcessing)
  void CopySettings(MotionBlurImplement& to) const override;
};

class MotionBlur final : public EffectAsset<MotionBlurImplement> {
  RT_OBJECT(MotionBlur)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Intensity, 0.5f, 0, 1, false)
  CORVANE_PARAMETER(ClampedFloatStateParameter, Clamp, 0.05f, 0.05f, 0.2f, false)
  void CopySettings(MotionBlurImplement& to) const override;
};

struct RadialBlurValues {
  CORVANE_VALUE(rt::Vector2, CenterInScreen, 0.5f, 0.5f)
  CORVANE_LIMITED(float, Intensity, 1, 0)
  // It gives the strength from the centre (0) to half the picture's height away from it (1).
  CORVANE_VALUE(rt::Ref<rt::TextureCurve>, IntensityCurve,
                rt::New<rt::TextureCurve>(RisingKeys(), 0, false, rt::Vector2{0, 1}))
};

class RadialBlurImplement final : public EffectImplement, public RadialBlurValues {
 public:
  RadialBlurImplement() : EffectImplement({PRIORITYS::RADIAL_BLUR, "Hidden/Corvane/Radial Blur", nullptr}) {}
  bool Initialize(Graphics& graphics) override;
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;
};

class RadialBlurProcessing final : public EffectComponent<RadialBlurImplement, RadialBlurValues> {
  RT_OBJECT(RadialBlurProcessing)
  void CopySettings(RadialBlurImplement& to) const override;
};

class RadialBlur final : public EffectAsset<RadialBlurImplement> {
  RT_OBJECT(RadialBlur)
  CORVANE_PARAMETER(Vector2StateParameter, CenterInScreen, {0.5f, 0.5f}, false)
  CORVANE_PARAMETER(MinimumFloatStateParameter, Intensity, 1, 0, false)
  CORVANE_PARAMETER(TextureCurveStateParameter, IntensityCurve, RisingKeys(), 0, false, {0, 1}, false)
  void CopySettings(RadialBlurImplement& to) const override;
};

}  // namespace Corvane::Rendering
