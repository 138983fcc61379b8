#include "rendering/corvane/image-processing/effects/LensEffects.h"

#include "engine/graphics/GraphicsCapabilities.h"

namespace Corvane::Rendering {

CORVANE_OWNER(DepthOfField, ImageProcessor, DepthOfFieldImplement, FocusDistance, FocusRange, SmoothnessRange,
              MaxRadius, Iterations, ClipedValues);
CORVANE_OWNER(DepthOfFieldProcessing, ImageProcessing, DepthOfFieldImplement, FocusDistance, FocusRange,
              SmoothnessRange, MaxRadius, Iterations, ClipedValue);
CORVANE_OWNER(Vignette, ImageProcessor, VignetteImplement, Color, Center, Intensity, Smoothness, Rounded);
CORVANE_OWNER(VignetteProcessing, ImageProcessing, VignetteImplement, BaseColor, Center, Intensity, Smoothness,
              Rounded);
CORVANE_EFFECT(ChromaticAberration, Intensity, Red, Green, Blue);

namespace {

const rt::PropertyId kDofTexture("_DOFTexture"), kCocTexture("_CoCTexture"), kCocParams("_CoCParams"),
    kBlurParams("_BlurParams"), kDofTemp1("_DOFTemp1"), kDofTemp2("_DOFTemp2");
const rt::PropertyId kInput("_Input"), kVignetteParams0("_VignetteParams0"), kVignetteParams1("_VignetteParams1");
const rt::PropertyId kAberrationParams0("_ChromaticAberrationParams0"),
    kAberrationParams1("_ChromaticAberrationParams1");

}  // namespace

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

void VignetteImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "Vignette");
  const float aspect = m_Rounded ? float(descriptor.width) / descriptor.height : 1;
  graphics.SetGlobalTexture(kInput, source);
  graphics.SetGlobalVector(kVignetteParams0, {m_BaseColor.r, m_BaseColor.g, m_BaseColor.b, 3 * m_Intensity});
  graphics.SetGlobalVector(kVignetteParams1, {m_Center.x, m_Center.y, aspect, 5 * m_Smoothness});
  recorder.Draw(destination, descriptor);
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
