/*
 * Records three ways of smoothing edges: a single draw over the picture, a chain of three passes,
 * and a draw that also takes the camera's previous picture. Initialize decides whether an effect
 * can run in this frame. Execute then hands settings and pictures over as global textures, vectors
 * and keywords, which have to be set before the draw that reads them. Temporary targets are taken
 * and released within one Execute.
 */
#include "rendering/corvane/image-processing/effects/AntiAliasing.h"

#include "engine/assets/Resources.h"
#include "engine/core/Log.h"

namespace Corvane::Rendering {

CORVANE_EFFECT(FastApproximateAntiAliasing, FixedThreshold, RelativeThreshold, SubpixelBlending, EdgeBlending);
CORVANE_EFFECT(SubpixelMorphologicalAntialiasing, AreaTexture, SearchTexture, Quality);
CORVANE_EFFECT(TemporaryAntiAliasing);

namespace {

const rt::PropertyId DisableEdgeBlending("FXAA_DISABLE_EDGE_BLENDING"), kFxaaTemp("_FastApproximateAntiAliasing"),
    kAliasingTexture("_AliasingTexture"), kFxaaParams("_FXAAParams");
const rt::PropertyId LowQuality("_SMAA_PRESET_LOW"), MediumQuality("_SMAA_PRESET_MEDIUM"), Temp0("_SMAATemp0"),
    Temp1("_SMAATemp1"), BaseTexture("_SMAABaseTexture"), BlendTexture("_BlendTexture"), AreaTexture("_AreaTexture"),
    SearchTexture("_SearchTexture");
const rt::PropertyId kCurrentTexture("_CurrentTexture"), kPreviousTexture("_PreviousTexture"), kTaaParams("_TAAParams");

}  // namespace

void FastApproximateAntiAliasingImplement::Execute(Graphics& graphics, const rt::TargetId& source,
                                                   const rt::TargetId& destination,
                                                   rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "FastApproximateAntiAliasing");
  graphics.SetGlobalTexture(kAliasingTexture, source);
  graphics.SetGlobalVector(kFxaaParams, {m_FixedThreshold, m_RelativeThreshold, m_SubpixelBlending, 0});
  // The keyword's name says the opposite of what it stands for.
  graphics.SetShaderKeyword(DisableEdgeBlending, m_EdgeBlending);
  // A draw must not read the picture it writes. When both targets are the same, the result goes to
  // a temporary first and is copied back.
  if (source != destination) return recorder.Draw(destination, descriptor);
  recorder.Take(kFxaaTemp, descriptor);
  recorder.Draw(kFxaaTemp, descriptor);
  graphics.CopyTexture(kFxaaTemp, destination);
  graphics.ReleaseTemporaryRT(kFxaaTemp);
}

bool SubpixelMorphologicalAntialiasingImplement::Initialize(Graphics& graphics) {
  // A texture that is already set wins; the usual one is loaded only where there is none.
  auto complete = [](rt::Ref<rt::Texture2D>& texture, const char* usual) {
    if (!texture) texture = rt::Resources::Load<rt::Texture2D>(usual);
  };
  complete(m_AreaTexture, "Corvane/MorphologicalArea");
  complete(m_SearchTexture, "Corvane/MorphologicalSearch");
  return EffectImplement::Initialize(graphics);
}

void SubpixelMorphologicalAntialiasingImplement::Execute(Graphics& graphics, const rt::TargetId& source,
                                                         const rt::TargetId& destination,
                                                         rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "SubpixelMorphologicalAntialiasing");
  // Both keywords are written each time, on or off, so nothing lingers from an earlier run with
  // another quality. Any quality but these two leaves both off.
  graphics.SetShaderKeyword(LowQuality, m_Quality == QUALITY_TYPES::LOW);
  graphics.SetShaderKeyword(MediumQuality, m_Quality == QUALITY_TYPES::MEDIUM);
  graphics.SetGlobalTexture(AreaTexture, m_AreaTexture);
  graphics.SetGlobalTexture(SearchTexture, m_SearchTexture);
  // Two channels hold the first pass's result and four the second's. Only the size comes from the
  // descriptor, not the colour format.
  recorder.Take(Temp0, {.width = descriptor.width, .height = descriptor.height, .color = rt::TextureFormat::RG8});
  recorder.Take(Temp1, {.width = descriptor.width, .height = descriptor.height, .color = rt::TextureFormat::RGBA8});
  auto draw = [&](const rt::TargetId& base, const rt::TargetId& target, Pass pass) {
    graphics.SetGlobalTexture(BaseTexture, base);
    recorder.Draw(target, descriptor, pass);
  };
  // The source gives Temp0, Temp0 gives Temp1, and the last pass reads the source again along with
  // Temp1. Source and destination therefore have to be different targets.
  draw(source, Temp0, Edge);
  draw(Temp0, Temp1, Blend);
  // Bound only after the second pass has filled it.
  graphics.SetGlobalTexture(BlendTexture, Temp1);
  draw(source, destination, Neighbor);
  graphics.ReleaseTemporaryRT(Temp0);
  graphics.ReleaseTemporaryRT(Temp1);
}

bool TemporaryAntiAliasingImplement::Initialize(Graphics& graphics) {
  if (!EffectImplement::Initialize(graphics)) return false;
  const rt::Ref<::Ruvik::IRuvikCamera> camera = graphics.GetCurrentCamera();
  // Motion and depth textures are both needed, beside a previous picture. When only that picture
  // is missing and the camera stores its colour, the effect just waits without a warning; any
  // other lack is logged.
  const bool isPrepared = camera->GetCreateMotionTexture() && camera->GetCreateDepthTexture();
  if (isPrepared && camera->GetPreviousColorTexture()) return true;
  if (isPrepared && camera->GetIsStoreColorTexture()) return false;  // The first picture is yet to be stored.
  rt::LogWarning("TemporaryAntiAliasing relies on PreviousColorTexture, CreateDepthTexture, CreateMotionTexture");
  return false;
}

void TemporaryAntiAliasingImplement::Execute(Graphics& graphics, const rt::TargetId& source,
                                             const rt::TargetId& destination, rt::RenderTextureDescriptor descriptor) {
  const rt::Ref<::Ruvik::IRuvikCamera> camera = graphics.GetCurrentCamera();
  // Comes before the offset is read, so that the offset is that of a camera with jitter switched
  // on.
  camera->SetJitter(true);
  const rt::Vector2 jitter = camera->GetJitterOffset();
  // After a change of size the camera gives its old picture back in this very frame, so it cannot be read.
  const rt::Ref<rt::RenderTexture>& previous = camera->GetPreviousColorTexture();
  // With a previous picture of 1920x1080 and a frame of 1280x720 this is false. The source then
  // stands in, so both shader inputs are the same picture.
  const bool fits = previous && previous->GetWidth() == descriptor.width && previous->GetHeight() == descriptor.height;
  graphics.SetGlobalTexture(kCurrentTexture, source);
  graphics.SetGlobalTexture(kPreviousTexture, fits ? rt::TargetId(previous) : source);
  graphics.SetGlobalVector(kTaaParams, {jitter.x, jitter.y, 0, 0});
  EffectRecorder(graphics, m_CoreMaterial).Draw(destination, descriptor);
}

}  // namespace Corvane::Rendering
