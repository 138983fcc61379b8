/*
 * Holds what a camera keeps between frames: copies of colour and depth, the jitter, and the last
 * frame's matrices. Passes hand over their targets through StoreColorTexture and
 * StoreDepthTexture, which share Store. For jitter, SetupProjectionMatrix shifts the projection,
 * ResetProjectionMatrix undoes that, and EndFrameRendering moves on to the next offset. Stored
 * textures go back when their switch is off or the camera is destroyed.
 */
#include "rendering/corvane/rendering/graphics/EngineCamera.h"

#include "engine/core/Describe.h"
#include "engine/render/LensFlare.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/math/Algorithm.h"
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"

RT_CLASS(Corvane::Rendering::EngineCamera, RT_BASES(rt::Behaviour), RT_FIELD(m_EarlySkybox), RT_FIELD(m_ReadableBuffer),
         RT_FIELD(m_HDR), RT_FIELD(m_ForceAlpha), RT_FIELD(m_MultiSampleAntiAliasing), RT_FIELD(m_CreateColorTexture),
         RT_FIELD(m_ColorTextureMips), RT_FIELD(m_ColorEvents), RT_FIELD(m_CreateDepthTexture),
         RT_FIELD(m_CreateMotionTexture), RT_FIELD(m_IsStoreColorTexture), RT_FIELD(m_IsStoreDepthTexture),
         RT_FIELD(m_PreRenderedDepth), RT_FIELD(m_PreRenderedNormal), RT_FIELD(m_CoreShader),
         RT_FIELD(m_LensFlareShader), RT_FIELD(m_SuperResolution), RT_FIELD(m_PostProcessing));

namespace Corvane::Rendering {
namespace {

constexpr int kJitterCount = 32;

void Release(rt::Ref<rt::RenderTexture>& texture) {
  // The field is emptied as the texture goes back, so Store can tell that it needs a new one.
  rt::RenderTexture::ReleaseTemporary(std::exchange(texture, nullptr));
}

// The colour texture may be switched on at any time, and it is made at an event.
void AddMissingColorEvent(EngineCamera& camera) {
  // Only an empty list gets the default event, so events that were chosen elsewhere stay as they
  // are.
  if (camera.GetCreateColorTexture() && camera.GetColorEvents().empty())
    camera.GetColorEvents().push_back({CorvanePassEvent::AfterRenderingSkybox, 0});
}

}  // namespace

void EngineCamera::OnCreated() {
  m_Camera = GetComponent<rt::Camera>();
  if (!m_CoreShader) m_CoreShader = rt::Shader::Find("Hidden/Corvane/Engine Camera");
  if (!m_LensFlareShader) m_LensFlareShader = rt::Shader::Find("Hidden/Corvane/Lens Flare");
}

void EngineCamera::OnEnabled() {
  // Without this, the first frame after enabling would be compared with matrices from before the
  // camera was switched off.
  KeepMatrices();
  AddMissingColorEvent(*this);
}

void EngineCamera::OnFrame() {
  constexpr int kDepth = 1, kMotionVectors = 4;
  AddMissingColorEvent(*this);
  if (!m_IsStoreColorTexture) Release(m_ColorTexture);
  if (!m_IsStoreDepthTexture) Release(m_DepthTexture);
  // The bits are added to the mode, so that whatever others have asked for stays on.
  if (m_CreateMotionTexture && GetPointer()) GetPointer()->depthTextureMode |= kDepth | kMotionVectors;
}

void EngineCamera::OnDestroyed() {
  Release(m_ColorTexture);
  Release(m_DepthTexture);
  Core::Destroy(m_CoreMaterial);
  Core::Destroy(m_LensFlareMaterial);
}

bool EngineCamera::GetHDR() const { return m_HDR && GraphicsInfo::Get().HDRFormat == rt::TextureFormat::RGBA16F; }

bool EngineCamera::GetReadableBuffer() const {
  return m_ReadableBuffer || m_MultiSampleAntiAliasing || m_PreRenderedDepth || m_CreateDepthTexture ||
         GetPointer()->kind != rt::CameraKind::Game || GetRenderScale() != 1;
}

void EngineCamera::StoreColorTexture(EngineGraphics& graphics, const rt::TargetId& source,
                                     const rt::RenderTextureDescriptor& d) {
  // Only the size and the colour format are passed on; the copy takes defaults for the rest of the
  // source's descriptor.
  if (m_IsStoreColorTexture)
    Store(graphics, source, CorePass::CopyColor, {.width = d.width, .height = d.height, .color = d.color});
}

void EngineCamera::StoreDepthTexture(EngineGraphics& graphics, const rt::TargetId& source,
                                     const rt::RenderTextureDescriptor& d) {
  if (!m_IsStoreDepthTexture) return;
  // Depth is read with point filtering, because a blend of two depths may belong to neither
  // surface.
  Store(graphics, source, CorePass::CopyDepth,
        {.width = d.width,
         .height = d.height,
         .color = rt::TextureFormat::None,
         .depth = d.depth,
         .filterMode = rt::FilterMode::Point});
}

void EngineCamera::Store(EngineGraphics& graphics, const rt::TargetId& source, CorePass pass,
                         const rt::RenderTextureDescriptor& wanted) {
  if (!Core::Ensure(m_CoreMaterial, m_CoreShader, kHideAndDontSave)) return;
  const bool isColor = pass == CorePass::CopyColor;
  rt::Ref<rt::RenderTexture>& texture = isColor ? m_ColorTexture : m_DepthTexture;
  // A stored texture is reused until its descriptor changes, for instance with a new size.
  // Releasing it here empties the field, so the next branch serves both the first texture and a
  // replacement.
  if (texture && texture->GetDescriptor() != wanted) Release(texture);
  if (!texture) {
    texture = rt::RenderTexture::GetTemporary(wanted);
    texture->SetName(GetName() + (isColor ? "_ColorTexture" : "_DepthTexture"));
  }
  const char* sample = isColor ? "Store Color Texture" : "Store Depth Texture";
  graphics.BeginSample(sample);
  if (isColor)
    graphics.SetColorRenderTarget(texture, rt::LoadAction::DontCare, rt::StoreAction::Store);
  else
    graphics.SetDepthRenderTarget(texture, rt::LoadAction::DontCare, rt::StoreAction::Store);
  graphics.SetViewport(RenderTextureDescriptorExtension::GetViewport(wanted));
  graphics.SetGlobalTexture(CustomRenderTextures::Source, source,
                            isColor ? rt::TextureElement::Color : rt::TextureElement::Depth);
  graphics.DrawFullScreen(m_CoreMaterial, int(pass));
  graphics.EndSample(sample);
}

bool EngineCamera::GetIsSupportsLensFlare() {
  return bool(Core::Ensure(m_LensFlareMaterial, m_LensFlareShader, kHideAndDontSave));
}

void EngineCamera::DrawLensFlare(rt::CommandBuffer& command, const rt::TargetId& source,
                                 const rt::RenderTextureDescriptor& descriptor) {
  if (!GetIsSupportsLensFlare()) return;
  command.SetRenderTarget(source);
  command.SetViewport({0, 0, descriptor.width, descriptor.height});
  rt::LensFlare::DrawAll(command, m_LensFlareMaterial, *GetPointer(), &GetLensFlareLightAttenuation);
}

float EngineCamera::GetLensFlareLightAttenuation(const rt::Ref<rt::Light>& light, const rt::Camera&,
                                                 rt::Vector3 direction) {
  if (!light || light->type == rt::LightType::Point) return 1;
  float facing = rt::Dot(light->GetTransform()->GetForward(), direction);
  if (light->type == rt::LightType::Directional) return std::max(facing, 0.0f);
  float outer = std::cos(light->spotAngle * rt::kDegToRad / 2),
        inner = std::cos(light->innerSpotAngle * rt::kDegToRad / 2);
  // Fades between the cosines of the two half angles. Spot angles of 60 and 30 degrees give 0.866
  // and 0.966, so a facing of 0.916 yields about 0.5. The least divisor prevents a division by
  // zero when both angles are equal.
  return std::clamp((facing - outer) / std::max(inner - outer, 1e-3f), 0.0f, 1.0f);
}

rt::Vector2 EngineCamera::GetJitterOffset() const {
  if (!m_Jitter) return {};
  // The sequence is read from 1, since its element 0 is 0 in every radix. At index 0 the elements
  // are 1/2 and 1/3, which makes the offset (0, -0.083); both parts stay within -0.25 and 0.25.
  auto entry = [&](int radix) { return Math::Algorithm::GetHalton(m_JitterIndex + 1, radix) - 0.5f; };
  return rt::Vector2{entry(2), entry(3)} * 0.5f;
}

void EngineCamera::SetProjectionMatrix(const rt::Matrix4x4& value) {
  GetPointer()->SetProjectionMatrix(value);
  m_IsCustomProjection = true;
}

void EngineCamera::SetRawProjectionMatrix(const rt::Matrix4x4& value) {
  GetPointer()->SetNonJitteredProjectionMatrix(value);
  m_IsCustomProjection = true;
}

void EngineCamera::SetupProjectionMatrix() {
  if (!m_Jitter) return;
  // Read before the reset, which would lose it. A second call before ResetProjectionMatrix would
  // take the jittered matrix for the raw one and shift it again.
  const rt::Matrix4x4 raw = GetProjectionMatrix();
  // If the matrix differs after this, and this class did not set it, somebody set it on the camera
  // directly. It is then kept so that ResetProjectionMatrix can put it back.
  GetPointer()->ResetProjectionMatrix();
  // What was set here is for one frame only.
  if (!m_IsCustomProjection && GetProjectionMatrix() != raw) m_OwnProjection = raw;
  const rt::Vector2 offset = GetJitterOffset();
  // A perspective divides by depth, so its shift sits in the column that is multiplied by z and
  // comes out equal at all distances. An orthographic projection takes it as a plain translation.
  const int column = GetOrthographic() ? 3 : 2;
  rt::Matrix4x4 jittered = raw;
  jittered.At(0, column) += offset.x / GetPointer()->GetPixelWidth();
  jittered.At(1, column) += offset.y / GetPointer()->GetPixelHeight();
  SetProjectionMatrix(jittered);
  SetRawProjectionMatrix(raw);
}

void EngineCamera::ResetProjectionMatrix() {
  // Taken out first, so that it is forgotten even on an early return. A matrix that was not set
  // through this class is left alone.
  const std::optional<rt::Matrix4x4> own = std::exchange(m_OwnProjection, {});
  if (!std::exchange(m_IsCustomProjection, false) || !GetPointer()) return;
  GetPointer()->ResetProjectionMatrix();
  if (own) GetPointer()->SetProjectionMatrix(*own);
}

void EngineCamera::KeepMatrices() {
  if (!GetPointer()) return;
  m_PreviousViewMatrix = GetViewMatrix();
  // The raw projection is kept, so that jitter does not pass for movement between frames.
  m_PreviousProjectionMatrix = GetRawProjectionMatrix();
}

void EngineCamera::EndFrameRendering() {
  KeepMatrices();
  // A request in m_JitterBack counts for the next frame only; unless it is made again, jitter
  // stops after that.
  m_Jitter = std::exchange(m_JitterBack, false);
  m_JitterIndex = (m_JitterIndex + 1) % kJitterCount;
}

}  // namespace Corvane::Rendering
