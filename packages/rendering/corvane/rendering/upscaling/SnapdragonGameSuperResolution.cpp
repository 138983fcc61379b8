#include "rendering/corvane/rendering/upscaling/SnapdragonGameSuperResolution.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Rendering {

RT_CLASS(SnapdragonGameSuperResolution, RT_BASES(rt::Behaviour, ISuperResolution), RT_FIELD(m_CoreShader),
         RT_FIELD(m_FullSamples));

namespace {

namespace Constants {
const rt::PropertyId FullSamples("_SGSR_FULL"), SGSRTemp("_SGSRTemp"), SGSRTemp2("_SGSRTemp2"),
    ResolutionId("_SGSRResolution"), ParamsId("_SGSRParams"), DepthTextureId("_SGSRDepthTexture"),
    PreviousId("_SGSRPrevious"), CurrentId("_SGSRCurrent"), SourceTextureId("_SourceTexture");
}
constexpr const char* kSample = "Snapdragon Game Super Resolution";

}  // namespace

void SnapdragonGameSuperResolution::OnCreated() {
  if (!m_CoreShader) m_CoreShader = rt::Shader::Find("Hidden/Corvane/SGSR");
}

void SnapdragonGameSuperResolution::OnDestroyed() { Core::Destroy(m_CoreMaterial); }

void SnapdragonGameSuperResolution::ReleaseHistory() {
  rt::RenderTexture::ReleaseTemporary(std::exchange(m_PreviousTexture, nullptr));
}

bool SnapdragonGameSuperResolution::Initialize(::Ruvik::IRuvikGraphics& graphics) {
  const rt::Ref<::Ruvik::IRuvikCamera> camera = graphics.GetCurrentCamera();
  if (!IsActiveAndEnabled() || camera->GetSuperResolution() != ::Ruvik::SuperResolutionMode::SGSR) return false;
  if (!Core::Ensure(m_CoreMaterial, m_CoreShader, kHideAndDontSave)) return false;
  if (camera->GetCreateDepthTexture() && camera->GetCreateMotionTexture()) return true;
  rt::LogWarning("启用了SGSR的相机必须支持CreateDepthTexture、CreateMotionTexture");
  return false;
}

void SnapdragonGameSuperResolution::Execute(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source,
                                            const rt::RenderTextureDescriptor& from, const rt::TargetId& destination,
                                            const rt::RenderTextureDescriptor& to) {
  graphics.BeginSample(kSample);
  graphics.GetCurrentCamera()->SetJitter(true);
  if (m_PreviousTexture && m_PreviousTexture->GetDescriptor() != to) ReleaseHistory();
  const bool hasHistory = bool(m_PreviousTexture);
  if (hasHistory)
    Upscale(graphics, source, from, to);
  else
    m_PreviousTexture = rt::RenderTexture::GetTemporary(to);
  graphics.SetGlobalTexture(Constants::SourceTextureId, hasHistory ? Constants::SGSRTemp2 : source);
  Draw(graphics, Pass::COPY, m_PreviousTexture, to);
  Draw(graphics, Pass::COPY, destination, to);
  if (hasHistory) {
    graphics.ReleaseTemporaryRT(Constants::SGSRTemp);
    graphics.ReleaseTemporaryRT(Constants::SGSRTemp2);
  }
  graphics.EndSample(kSample);
}

void SnapdragonGameSuperResolution::Upscale(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source,
                                            const rt::RenderTextureDescriptor& from,
                                            const rt::RenderTextureDescriptor& to) {
  const rt::Ref<::Ruvik::IRuvikCamera> camera = graphics.GetCurrentCamera();
  const rt::Vector4 sizes{float(from.width), float(from.height), float(to.width), float(to.height)};
  const float tangent = camera->GetOrthographic() ? 0.5f : std::tan(camera->GetFieldOfView() * 0.5f * rt::kDegToRad);
  const float growth = sizes.z * sizes.w / (sizes.x * sizes.y);
  const rt::Vector2 jitter = camera->GetJitterOffset();
  graphics.SetShaderKeyword(Constants::FullSamples, m_FullSamples);
  graphics.SetGlobalVector(Constants::ResolutionId, sizes);
  graphics.SetGlobalVector(Constants::ParamsId, {tangent * sizes.x / sizes.y, std::min(growth * growth * growth, 20.0f),
                                                 jitter.x, jitter.y});

  graphics.GetTemporaryRT(Constants::SGSRTemp,
                          {.width = from.width, .height = from.height, .color = rt::TextureFormat::R16F});
  Draw(graphics, Pass::CONVERT, Constants::SGSRTemp, from);

  graphics.GetTemporaryRT(Constants::SGSRTemp2, to);
  graphics.SetGlobalTexture(Constants::DepthTextureId, Constants::SGSRTemp);
  graphics.SetGlobalTexture(Constants::PreviousId, m_PreviousTexture);
  graphics.SetGlobalTexture(Constants::CurrentId, source);
  Draw(graphics, Pass::UPSCALE, Constants::SGSRTemp2, to);
}

void SnapdragonGameSuperResolution::Draw(::Ruvik::IRuvikGraphics& graphics, Pass pass, const rt::TargetId& target,
                                         const rt::RenderTextureDescriptor& descriptor) {
  graphics.SetColorRenderTarget(target, rt::LoadAction::DontCare, rt::StoreAction::Store);
  graphics.SetViewport(RenderTextureDescriptorExtension::GetViewport(descriptor));
  graphics.DrawFullScreen(m_CoreMaterial, int(pass));
}

}  // namespace Corvane::Rendering
