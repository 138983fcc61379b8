#include "rendering/corvane/image-processing/effects/Blurs.h"

namespace Corvane::Rendering {

CORVANE_EFFECT(GaussianBlur, RT_FIELD(m_BaseSampleFactor), RT_FIELD(m_Iterations), RT_FIELD(m_BlurSize));
CORVANE_EFFECT(MotionBlur, RT_FIELD(m_Intensity), RT_FIELD(m_Clamp));
CORVANE_EFFECT(RadialBlur, RT_FIELD(m_CenterInScreen), RT_FIELD(m_Intensity), RT_FIELD(m_IntensityCurve));

namespace {

using Data::Limited;
constexpr int kSmallestHalvedSide = 16;
const rt::PropertyId kBlurred("_GaussianBlur0"), kBlurredAcross("_GaussianBlur1"), kGaussianParams("_GaussianParams");
const rt::PropertyId kMotionParams("_MotionBlurParams"), kRadialParams("_RadialBlurParams"),
    kRadialCurve("_RadialBlurIntensity");

}  // namespace

void GaussianBlurValues::Limit() {
  m_BaseSampleFactor = Limited(m_BaseSampleFactor, 0.125f, 1);
  m_Iterations = Limited(m_Iterations, 1, 4);
  m_BlurSize = Limited(m_BlurSize, 0.5f, 2);
}

void GaussianBlur::CopySettings(GaussianBlurImplement& to) const {
  to.SetBaseSampleFactor(GetBaseSampleFactor());
  to.SetIterations(GetIterations());
  to.SetBlurSize(GetBlurSize());
}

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
    if (done > 0) graphics.ReleaseTemporaryRT(kBlurred);
    graphics.GetTemporaryRT(kBlurred, size, size.filterMode);
    graphics.SetGlobalVector(kGaussianParams, {0, blurSize, 0, 0});
    recorder.Draw(kBlurredAcross, kBlurred, size, GaussianBlurImplement::Blur);
    graphics.ReleaseTemporaryRT(kBlurredAcross);
    if (++done >= iterations || std::min(size.width, size.height) < kSmallestHalvedSide) break;
    size.width >>= 1;
    size.height >>= 1;
  }
  recorder.Draw(kBlurred, destination, destinationSize, GaussianBlurImplement::Copy);
  graphics.ReleaseTemporaryRT(kBlurred);
}

void GaussianBlurImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                    rt::RenderTextureDescriptor descriptor) {
  GaussianChain chain{descriptor, m_Iterations, m_BlurSize};
  for (int* side : {&chain.first.width, &chain.first.height})
    *side = std::max(kSmallestHalvedSide, rt::ToInt(m_BaseSampleFactor * *side));
  chain.first.filterMode = rt::FilterMode::Bilinear;
  chain.Record(graphics, m_CoreMaterial, source, destination, descriptor);
}

void MotionBlurValues::Limit() {
  m_Intensity = Limited(m_Intensity, 0, 1);
  m_Clamp = Limited(m_Clamp, 0.05f, 0.2f);
}

void MotionBlur::CopySettings(MotionBlurImplement& to) const {
  to.SetIntensity(GetIntensity());
  to.SetClamp(GetClamp());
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

void RadialBlur::CopySettings(RadialBlurImplement& to) const {
  to.SetCenterInScreen(GetCenterInScreen());
  to.SetIntensity(GetIntensity());
  to.SetIntensityCurve(GetIntensityCurve());
}

bool RadialBlurImplement::Initialize(Graphics& graphics) {
  return m_Intensity >= 0.01f && m_IntensityCurve && EffectImplement::Initialize(graphics);
}

void RadialBlurImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                  rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "Radial Blur");
  const float width = descriptor.width, height = descriptor.height;
  graphics.SetGlobalVector(kRadialParams, {m_CenterInScreen.x, m_CenterInScreen.y,
                                           m_Intensity * width / (height * height), m_Intensity / height});
  graphics.SetGlobalTexture(kRadialCurve, m_IntensityCurve->GetTexture());
  recorder.Draw(source, destination, descriptor);
}

}  // namespace Corvane::Rendering
