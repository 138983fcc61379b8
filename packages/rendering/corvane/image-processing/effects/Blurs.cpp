/*
 * Records three blurs as draws with global shader parameters. The Gaussian one runs through
 * GaussianChain, which alternates between two temporaries and can also be used alone with another
 * material; the motion and radial blurs need one draw each. The Initialize overrides check what
 * those two depend on, a depth texture or a curve, and have to succeed before Execute.
 */
#include "rendering/corvane/image-processing/effects/Blurs.h"

namespace Corvane::Rendering {

CORVANE_EFFECT(GaussianBlur, BaseSampleFactor, Iterations, BlurSize);
CORVANE_EFFECT(MotionBlur, Intensity, Clamp);
CORVANE_EFFECT(RadialBlur, CenterInScreen, Intensity, IntensityCurve);

namespace {

constexpr int kSmallestHalvedSide = 16;
const rt::PropertyId kBlurred("_GaussianBlur0"), kBlurredAcross("_GaussianBlur1"), kGaussianParams("_GaussianParams");
const rt::PropertyId kMotionParams("_MotionBlurParams"), kRadialParams("_RadialBlurParams"),
    kRadialCurve("_RadialBlurIntensity");

}  // namespace

// The source is read only by the first draw and the destination written only by the last. At least
// one iteration runs, even if iterations is zero.
void GaussianChain::Record(::Ruvik::IRuvikGraphics& graphics, const rt::Ref<rt::Material>& material,
                           const rt::TargetId& source, const rt::TargetId& destination,
                           const rt::RenderTextureDescriptor& destinationSize) const {
  const EffectRecorder recorder(graphics, material);
  rt::RenderTextureDescriptor size = first;
  size.depth = rt::TextureFormat::None;
  for (int done = 0;;) {
    graphics.GetTemporaryRT(kBlurredAcross, size, size.filterMode);
    graphics.SetGlobalVector(kGaussianParams, {blurSize, 0, 0, 0});
    recorder.Draw(done == 0 ? source : kBlurred, kBlurredAcross, size, GaussianBlurImplement::Blur);
    // The old kBlurred has just been read and can go. It must be released before the name is taken
    // again at the new, smaller size.
    if (done > 0) graphics.ReleaseTemporaryRT(kBlurred);
    graphics.GetTemporaryRT(kBlurred, size, size.filterMode);
    graphics.SetGlobalVector(kGaussianParams, {0, blurSize, 0, 0});
    recorder.Draw(kBlurredAcross, kBlurred, size, GaussianBlurImplement::Blur);
    graphics.ReleaseTemporaryRT(kBlurredAcross);
    // The test looks at the size just blurred: a side of 16 is still halved to 8, and then the
    // loop ends. kBlurred stays alive for the copy below.
    if (++done >= iterations || std::min(size.width, size.height) < kSmallestHalvedSide) break;
    size.width >>= 1;
    size.height >>= 1;
  }
  recorder.Draw(kBlurred, destination, destinationSize, GaussianBlurImplement::Copy);
  graphics.ReleaseTemporaryRT(kBlurred);
}

void GaussianBlurImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                    rt::RenderTextureDescriptor descriptor) {
  // A factor of 0.125 turns 1920x1080 into 240x135. A height of 100 would give 12, so it is raised
  // to 16; a picture side below 16 is enlarged.
  GaussianChain chain{descriptor, m_Iterations, m_BlurSize};
  for (int* side : {&chain.first.width, &chain.first.height})
    *side = std::max(kSmallestHalvedSide, rt::ToInt(m_BaseSampleFactor * *side));
  chain.first.filterMode = rt::FilterMode::Bilinear;
  chain.Record(graphics, m_CoreMaterial, source, destination, descriptor);
}

bool MotionBlurImplement::Initialize(Graphics& graphics) {
  return EffectImplement::Initialize(graphics) && RequireDepth(graphics, "motion blur need camera depth texture.");
}

void MotionBlurImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                  rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "Motion Blur");
  graphics.SetGlobalVector(kMotionParams, {m_Clamp, m_Intensity, 0, 0});
  recorder.Draw(source, destination, descriptor);
}

bool RadialBlurImplement::Initialize(Graphics& graphics) {
  // The cheap checks come first, so a blur too weak to see or without a curve skips the base
  // initialization. Execute uses the curve without a null check and relies on this one.
  return m_Intensity >= 0.01f && m_IntensityCurve && EffectImplement::Initialize(graphics);
}

void RadialBlurImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                  rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "Radial Blur");
  const float width = descriptor.width, height = descriptor.height;
  // The last two differ by the aspect ratio: at 1920x1080 and intensity 1 they are about 0.00165
  // and 0.00093.
  graphics.SetGlobalVector(kRadialParams, {m_CenterInScreen.x, m_CenterInScreen.y,
                                           m_Intensity * width / (height * height), m_Intensity / height});
  graphics.SetGlobalTexture(kRadialCurve, m_IntensityCurve->GetTexture());
  recorder.Draw(source, destination, descriptor);
}

}  // namespace Corvane::Rendering
