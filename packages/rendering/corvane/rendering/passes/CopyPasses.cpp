#include "rendering/corvane/rendering/passes/CopyPasses.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "rendering/corvane/core/Core.h"

RT_CLASS(Corvane::Rendering::CorvaneCopyColorPass, RT_BASES(Corvane::Rendering::CorvaneBaseRenderPass));
RT_CLASS(Corvane::Rendering::CorvaneCopyDepthPass, RT_BASES(Corvane::Rendering::CorvaneBaseRenderPass));
RT_CLASS(Corvane::Rendering::CorvaneStorePass, RT_BASES(Corvane::Rendering::CorvaneBaseRenderPass));
RT_CLASS(Corvane::Rendering::CorvaneFinalPass, RT_BASES(Corvane::Rendering::CorvaneBaseRenderPass));
RT_CLASS(Corvane::Rendering::ISuperResolution);

namespace Corvane::Rendering {
namespace {

using Shaders = CorvaneRenderContext::Constants;
const rt::PropertyId kDepthTempId("_CorvaneCopyDepthPassTemp0");

bool IsReadable(const rt::TargetId& target) { return target != BuiltinRenderTexture::CameraTarget(); }

bool Ensure(rt::Ref<rt::Material>& material, CorvaneRenderContext& context, int shaderId) {
  return bool(Core::Ensure(material, context.GetShader(shaderId), kHideAndDontSave));
}

// Returns false when the picture is still to be presented.
bool TryUpscale(CorvaneRenderContext& context) {
  if (context.GetRenderWidth() == context.GetOutputWidth() || !context.IsBaseCamera()) return false;
  if (context.GetEngineCamera().GetSuperResolution() != ::Ruvik::SuperResolutionMode::SGSR) return false;
  const rt::Ref<ISuperResolution> upscaler = context.GetCurrentCamera()->GetComponent<ISuperResolution>();
  if (!upscaler) rt::LogError("The camera has enabled SGSR but no corresponding components have been added.");
  if (!upscaler || !upscaler->Initialize(context.GetGraphics())) return false;
  upscaler->Execute(
      context.GetGraphics(), context.GetColorTarget(), context.GetColorDescriptor(), context.GetOutputTarget(),
      {.width = context.GetOutputWidth(), .height = context.GetOutputHeight(), .color = context.GetColorFormat()});
  return true;
}

}  // namespace

bool CorvaneCopyColorPass::OnInitialized(CorvaneRenderContext& context) {
  const EngineCamera& camera = context.GetEngineCamera();
  if (!camera.GetCreateColorTexture() || !IsReadable(context.GetColorTarget())) return false;
  if (!Ensure(m_Material, context, Shaders::CopyColorShaderId)) return false;
  if (m_CurrentEvent != GetRenderEvent()) m_BufferId = fmt::format("_CopyColorBuffer{}", int(GetRenderEvent()));
  m_CurrentEvent = GetRenderEvent();
  rt::RenderTextureDescriptor descriptor = context.GetColorDescriptor();
  if (camera.GetColorTextureMips())
    descriptor.mipCount = std::bit_width(unsigned(std::max(descriptor.width, descriptor.height)));
  context.GetGraphics().GetTemporaryRT(m_BufferId, descriptor, rt::FilterMode::Bilinear);
  SetColorTarget(m_BufferId);
  SetDepthTarget(m_BufferId);
  SetColorStoreAction(rt::StoreAction::Store);
  return true;
}

void CorvaneCopyColorPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  SetRenderTarget(graphics);
  graphics.SetGlobalTexture(CustomRenderTextures::Source, context.GetColorTarget());
  graphics.DrawFullScreen(m_Material, 0);
  if (context.GetEngineCamera().GetColorTextureMips()) graphics.GenerateMips(m_BufferId);
  graphics.SetGlobalTexture(CustomRenderTextures::Color, m_BufferId);
}

void CorvaneCopyColorPass::OnClearnup(CorvaneRenderContext& context) {
  context.GetGraphics().ReleaseTemporaryRT(m_BufferId);
}

bool CorvaneCopyDepthPass::OnInitialized(CorvaneRenderContext& context) {
  if (!context.GetEngineCamera().GetCreateDepthTexture() || !IsReadable(context.GetDepthTarget())) return false;
  if (!Ensure(m_Material, context, Shaders::CopyDepthShaderId)) return false;
  context.GetGraphics().GetTemporaryRT(kDepthTempId, context.GetDepthDescriptor());
  SetColorTarget(kDepthTempId);
  SetDepthTarget(kDepthTempId);
  SetDepthStoreAction(rt::StoreAction::Store);
  return true;
}

void CorvaneCopyDepthPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  SetRenderTarget(graphics);
  // Without opaque objects, the camera's depth is cleared only by a later pass.
  if (graphics.IsInitialized(context.GetDepthTarget())) {
    graphics.SetGlobalTexture(CustomRenderTextures::Source, context.GetDepthTarget(), rt::TextureElement::Depth);
    graphics.DrawFullScreen(m_Material, 0);
  } else {
    graphics.ClearRenderTarget(true, false, {});
  }
  graphics.SetGlobalTexture(CustomRenderTextures::Depth, kDepthTempId);
}

void CorvaneCopyDepthPass::OnClearnup(CorvaneRenderContext& context) {
  context.GetGraphics().ReleaseTemporaryRT(kDepthTempId);
}

bool CorvaneStorePass::OnInitialized(CorvaneRenderContext& context) {
  const EngineCamera& camera = context.GetEngineCamera();
  return IsReadable(context.GetColorTarget()) && (camera.GetIsStoreColorTexture() || camera.GetIsStoreDepthTexture());
}

void CorvaneStorePass::OnExecute(CorvaneRenderContext& context) {
  context.GetEngineCamera().StoreColorTexture(context.GetGraphics(), context.GetColorTarget(),
                                              context.GetColorDescriptor());
  context.GetEngineCamera().StoreDepthTexture(context.GetGraphics(), context.GetDepthTarget(),
                                              context.GetDepthDescriptor());
}

bool CorvaneFinalPass::OnInitialized(CorvaneRenderContext& context) {
  return Ensure(m_Material, context, Shaders::CopyColorShaderId) &&
         context.GetColorTarget() != context.GetOutputTarget();
}

void CorvaneFinalPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  if (context.GetCurrentCamera()->kind != rt::CameraKind::Game)
    return graphics.Blit(context.GetColorTarget(), context.GetOutputTarget());
  // Beside a camera's part of the target lie the pictures of others.
  const bool coversAll = !context.IsFinalCamera() || context.GetBaseCamera()->GetRect() == rt::Rect{0, 0, 1, 1};
  if (coversAll && TryUpscale(context)) return;
  const rt::RectInt area = context.GetOutputArea();
  graphics.SetColorRenderTarget(context.GetOutputTarget(), coversAll ? rt::LoadAction::DontCare : rt::LoadAction::Load,
                                rt::StoreAction::Store);
  graphics.SetGlobalTexture(CustomRenderTextures::Source, context.GetColorTarget());
  graphics.SetViewport({float(area.x), float(area.y), float(area.width), float(area.height)});
  graphics.DrawFullScreen(m_Material, 0);
}

}  // namespace Corvane::Rendering
