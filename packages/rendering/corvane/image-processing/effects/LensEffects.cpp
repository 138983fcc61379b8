#include "rendering/corvane/image-processing/effects/LensEffects.h"

#include "engine/graphics/GraphicsCapabilities.h"

namespace Corvane::Rendering {

RT_CLASS(DepthOfField, RT_BASES(ImageProcessor), RT_FIELD(m_CoreShader), RT_FIELD(m_FocusDistance),
         RT_FIELD(m_FocusRange), RT_FIELD(m_SmoothnessRange), RT_FIELD(m_MaxRadius), RT_FIELD(m_Iterations),
         RT_FIELD(m_ClipedValues));
RT_CLASS(DepthOfFieldProcessing, RT_BASES(ImageProcessing), RT_FIELD(m_CoreShader), RT_FIELD(m_FocusDistance),
         RT_FIELD(m_FocusRange), RT_FIELD(m_SmoothnessRange), RT_FIELD(m_MaxRadius), RT_FIELD(m_Iterations),
         RT_FIELD(m_ClipedValue));
RT_CLASS(Vignette, RT_BASES(ImageProcessor), RT_FIELD(m_CoreShader), RT_FIELD(m_Color), RT_FIELD(m_Center),
         RT_FIELD(m_Intensity), RT_FIELD(m_Smoothness), RT_FIELD(m_Rounded));
RT_CLASS(VignetteProcessing, RT_BASES(ImageProcessing), RT_FIELD(m_CoreShader), RT_FIELD(m_BaseColor),
         RT_FIELD(m_Center), RT_FIELD(m_Intensity), RT_FIELD(m_Smoothness), RT_FIELD(m_Rounded));
CORVANE_EFFECT(ChromaticAberration, RT_FIELD(m_Intensity), RT_FIELD(m_Red), RT_FIELD(m_Green), RT_FIELD(m_Blue));

namespace {

using Data::Limited;
const rt::PropertyId kDofTexture("_DOFTexture"), kCocTexture("_CoCTexture"), kCocParams("_CoCParams"),
    kBlurParams("_BlurParams"), kDofTemp1("_DOFTemp1"), kDofTemp2("_DOFTemp2");
const rt::PropertyId kInput("_Input"), kVignetteParams0("_VignetteParams0"), kVignetteParams1("_VignetteParams1");
const rt::PropertyId kAberrationParams0("_ChromaticAberrationParams0"),
    kAberrationParams1("_ChromaticAberrationParams1");

}  // namespace

void DepthOfFieldValues::Limit() {
  m_FocusDistance = Limited(m_FocusDistance, 0.1f);
  m_FocusRange = Limited(m_FocusRange, 0.001f);
  m_SmoothnessRange = Limited(m_SmoothnessRange, 0.001f);
  m_MaxRadius = Limited(m_MaxRadius, 0.5f, 1.5f);
  m_Iterations = Limited(m_Iterations, 1, 4);
  m_ClipedValue = Limited(m_ClipedValue, 0, 1);
}

void DepthOfField::CopySettings(DepthOfFieldImplement& to) const {
  to.SetFocusDistance(GetFocusDistance());
  to.SetFocusRange(GetFocusRange());
  to.SetSmoothnessRange(GetSmoothnessRange());
  to.SetMaxRadius(GetMaxRadius());
  to.SetIterations(GetIterations());
  to.SetClipedValue(GetClipedValues());
}

bool DepthOfFieldImplement::Utils::IsSupported() { return rt::GraphicsCapabilities::Get().drawsIntoR8; }

bool DepthOfFieldImplement::Initialize(Graphics& graphics) {
  return Utils::IsSupported() && EffectImplement::Initialize(graphics) &&
         RequireDepth(graphics, "depth of field need camera depth texture.");
}

void DepthOfFieldImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                    rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "Depth Of Field");
  const rt::RenderTextureDescriptor confusion{
      .width = descriptor.width, .height = descriptor.height, .color = rt::TextureFormat::R8};
  const rt::RenderTextureDescriptor half{.width = std::max(descriptor.width >> 1, 1),
                                         .height = std::max(descriptor.height >> 1, 1),
                                         .color = rt::TextureFormat::RGBA8};
  recorder.Take(kCocTexture, confusion);
  graphics.SetGlobalVector(kCocParams, {m_FocusDistance, m_FocusRange, m_SmoothnessRange, m_ClipedValue});
  recorder.Draw(kCocTexture, confusion, COC);
  graphics.SetGlobalTexture(kCocTexture, kCocTexture);

  recorder.Take(kDofTemp1, half);
  recorder.Take(kDofTemp2, half);
  for (int i = 0; i < m_Iterations; ++i) {
    graphics.SetGlobalVector(kBlurParams, {m_MaxRadius / (i == 0 ? descriptor : half).width, 0, 0, 0});
    recorder.Draw(i == 0 ? source : kDofTemp2, kDofTemp1, half, GAUSSIAN_ACC);
    graphics.SetGlobalVector(kBlurParams, {0, m_MaxRadius / half.height, 0, 0});
    recorder.Draw(kDofTemp1, kDofTemp2, half, GAUSSIAN_ACC);
  }
  graphics.SetGlobalTexture(kDofTexture, kDofTemp2);
  recorder.Draw(source, destination, descriptor, GAUSSIAN_COMPOSITE);
  for (rt::PropertyId id : {kDofTemp1, kDofTemp2, kCocTexture}) graphics.ReleaseTemporaryRT(id);
}

void VignetteValues::Limit() {
  m_Intensity = Limited(m_Intensity, 0, 1);
  m_Smoothness = Limited(m_Smoothness, 0, 1);
}

void Vignette::CopySettings(VignetteImplement& to) const {
  to.SetBaseColor(GetColor());
  to.SetCenter(GetCenter());
  to.SetIntensity(GetIntensity());
  to.SetSmoothness(GetSmoothness());
  to.SetRounded(GetRounded());
}

void VignetteImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "Vignette");
  const float aspect = m_Rounded ? float(descriptor.width) / descriptor.height : 1;
  graphics.SetGlobalTexture(kInput, source);
  graphics.SetGlobalVector(kVignetteParams0, {m_BaseColor.r, m_BaseColor.g, m_BaseColor.b, 3 * m_Intensity});
  graphics.SetGlobalVector(kVignetteParams1, {m_Center.x, m_Center.y, aspect, 5 * m_Smoothness});
  recorder.Draw(destination, descriptor);
}

void ChromaticAberration::CopySettings(ChromaticAberrationImplement& to) const {
  to.SetIntensity(GetIntensity());
  to.SetRed(GetRed());
  to.SetGreen(GetGreen());
  to.SetBlue(GetBlue());
}

void ChromaticAberrationImplement::Execute(Graphics& graphics, const rt::TargetId& source,
                                           const rt::TargetId& destination, rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "Chromatic Aberration");
  const float width = descriptor.width, height = descriptor.height;
  graphics.SetGlobalVector(kAberrationParams0,
                           {-m_Red.x / width, -m_Red.y / height, -m_Green.x / width, -m_Green.y / height});
  graphics.SetGlobalVector(kAberrationParams1, {m_Intensity, 0, -m_Blue.x / width, -m_Blue.y / height});
  recorder.Draw(source, destination, descriptor);
}

}  // namespace Corvane::Rendering
