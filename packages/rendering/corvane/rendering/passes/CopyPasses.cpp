/*
 * Moves a camera's picture between targets: into its render targets at the start, into textures
 * that shaders sample, into the camera's stores, and to the output at the end. A pass decides in
 * OnInitialized whether it runs, and the two copy passes also take a temporary texture there,
 * which OnClearnup gives back. The full-screen draws read what CustomRenderTextures::Source was
 * last set to, so the source must be set before each of them.
 */
#include "rendering/corvane/rendering/passes/CopyPasses.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Rendering {

RT_CLASS(CorvaneStartPass, RT_BASES(CorvaneBaseRenderPass));
RT_CLASS(CorvaneCopyColorPass, RT_BASES(CorvaneBaseRenderPass));
RT_CLASS(CorvaneCopyDepthPass, RT_BASES(CorvaneBaseRenderPass));
RT_CLASS(CorvaneStorePass, RT_BASES(CorvaneBaseRenderPass));
RT_CLASS(CorvaneFinalPass, RT_BASES(CorvaneBaseRenderPass));
RT_CLASS(ISuperResolution);

namespace {

using Shaders = CorvaneRenderContext::Constants;
const rt::PropertyId kDepthTempId("_CorvaneCopyDepthPassTemp0");

// The built-in camera target is not bound as a texture here; TakePicture reaches it with
// CopyTexture instead.
bool IsReadable(const rt::TargetId& target) { return target != BuiltinRenderTexture::CameraTarget(); }

bool Ensure(rt::Ref<rt::Material>& material, CorvaneRenderContext& context, int shaderId) {
  return bool(Core::Ensure(material, context.GetShader(shaderId), kHideAndDontSave));
}

// Returns false when the picture is still to be presented.
bool TryUpscale(CorvaneRenderContext& context) {
  if (context.GetRenderWidth() == context.GetOutputWidth() || !context.IsBaseCamera()) return false;
  if (context.GetEngineCamera().GetSuperResolution() != ::Ruvik::SuperResolutionMode::SGSR) return false;
  const rt::Ref<ISuperResolution> upscaler = context.GetCurrentCamera()->GetComponent<ISuperResolution>();
  // A missing or failing upscaler makes CorvaneFinalPass fall back to its plain copy.
  if (!upscaler) rt::LogError("The camera has enabled SGSR but no corresponding components have been added.");
  if (!upscaler || !upscaler->Initialize(context.GetGraphics())) return false;
  // The upscaler writes to the output target itself, so the caller must not draw after it.
  upscaler->Execute(
      context.GetGraphics(), context.GetColorTarget(), context.GetColorDescriptor(), context.GetOutputTarget(),
      {.width = context.GetOutputWidth(), .height = context.GetOutputHeight(), .color = context.GetColorFormat()});
  return true;
}

}  // namespace

bool CorvaneStartPass::OnInitialized(CorvaneRenderContext& context) {
  const rt::CameraClear clear = context.GetCurrentCamera()->GetClearFlags();
  UseCameraTargets(context);
  // A camera that is drawn over others keeps their picture.
  SetIsClearColor(context.IsBaseCamera() && (clear == rt::CameraClear::Skybox || clear == rt::CameraClear::SolidColor));
  SetClearColor(ToActiveColorSpace(context.GetBaseCamera()->GetBackgroundColor()));
  // To set it is to let go of the depth that was there.
  if (clear != rt::CameraClear::Nothing || context.OwnsTargets()) SetIsClearDepth(true);
  return true;
}

void CorvaneStartPass::OnExecute(CorvaneRenderContext& context) {
  SetRenderTarget(context.GetGraphics());
  // The camera's own targets do not hold what the output shows. When nothing clears their colour,
  // that picture is brought in for the camera to draw over. SetRenderTarget has to come first,
  // because TakePicture draws into whatever is bound.
  if (context.IsBaseCamera() && context.OwnsTargets() && !GetIsClearColor()) TakePicture(context);
}

// Copies the camera's part of the output into a temporary texture and draws that over the whole
// bound target, which may differ in size. Without the material it returns early, and the target
// keeps what it had.
void CorvaneStartPass::TakePicture(CorvaneRenderContext& context) {
  static const rt::PropertyId pictureId("_CorvaneStartPicture");
  if (!Ensure(m_Material, context, Shaders::CopyColorShaderId)) return;
  EngineGraphics& graphics = context.GetGraphics();
  // To the pixel the area that the picture goes back to. It may stand out over the edges.
  const rt::Rect area = context.GetBaseCamera()->GetPixelRect();
  const int x = rt::ToInt(area.x), y = rt::ToInt(area.y);
  const rt::Ref<rt::RenderTexture>& texture = context.GetBaseCamera()->GetTargetTexture();
  rt::RenderTextureDescriptor descriptor{.width = rt::ToInt(area.width), .height = rt::ToInt(area.height)};
  if (texture) descriptor.color = texture->GetDescriptor().color;
  graphics.GetTemporaryRT(pictureId, descriptor);
  // Cuts the area to the bounds of the source. An area that starts at x = -10 and is 100 wide
  // copies columns 0 to 89 and puts them at 10 in the temporary texture, so the picture keeps its
  // place.
  const int left = std::max(x, 0), bottom = std::max(y, 0),
            right = std::min(x + descriptor.width, texture ? texture->GetWidth() : rt::Screen::Get().width),
            top = std::min(y + descriptor.height, texture ? texture->GetHeight() : rt::Screen::Get().height);
  // An area wholly outside the source leaves nothing to copy.
  if (left < right && bottom < top)
    graphics.GetCommand().CopyTexture(texture ? rt::TargetId(texture) : BuiltinRenderTexture::CameraTarget(),
                                      {left, bottom, right - left, top - bottom}, pictureId, {left - x, bottom - y});
  graphics.SetGlobalTexture(CustomRenderTextures::Source, pictureId);
  graphics.DrawFullScreen(m_Material, 0);
  graphics.ReleaseTemporaryRT(pictureId);
}

bool CorvaneCopyColorPass::OnInitialized(CorvaneRenderContext& context) {
  const EngineCamera& camera = context.GetEngineCamera();
  if (!camera.GetCreateColorTexture() || !IsReadable(context.GetColorTarget())) return false;
  if (!Ensure(m_Material, context, Shaders::CopyColorShaderId)) return false;
  // The name carries the event, so copies at different events have their own textures. It is built
  // again only when the event changes.
  if (m_CurrentEvent != GetRenderEvent()) m_BufferId = fmt::format("_CopyColorBuffer{}", int(GetRenderEvent()));
  m_CurrentEvent = GetRenderEvent();
  rt::RenderTextureDescriptor descriptor = context.GetColorDescriptor();
  // This is a full chain down to one texel: a longer side of 1920 needs 11 levels, as it lies
  // between 1024 and 2048.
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
  // The mips are made from the finished copy, so they must follow the draw.
  if (context.GetEngineCamera().GetColorTextureMips()) graphics.GenerateMips(m_BufferId);
  graphics.SetGlobalTexture(CustomRenderTextures::Color, m_BufferId);
}

// Released here and not after the draw, since later draws can sample it as
// CustomRenderTextures::Color.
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
  graphics.SetGlobalTexture(CustomRenderTextures::Source, context.GetDepthTarget(), rt::TextureElement::Depth);
  graphics.DrawFullScreen(m_Material, 0);
  // From here on shaders read the copy, so the live depth target can be written while they sample
  // it.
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

// There is nothing to copy when the camera has drawn straight into the output, and a texture
// should not be read and written in one draw.
bool CorvaneFinalPass::OnInitialized(CorvaneRenderContext& context) {
  return Ensure(m_Material, context, Shaders::CopyColorShaderId) &&
         context.GetColorTarget() != context.GetOutputTarget();
}

void CorvaneFinalPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  // Cameras of other kinds take neither the output area nor the upscaler into account.
  if (context.GetCurrentCamera()->kind != rt::CameraKind::Game)
    return graphics.Blit(context.GetColorTarget(), context.GetOutputTarget());
  // Beside a camera's part of the target lie the pictures of others.
  const bool coversAll = !context.IsFinalCamera() || context.GetBaseCamera()->GetRect() == rt::Rect{0, 0, 1, 1};
  // The upscaler is given the size of the whole output and no area, so beside other pictures it
  // would draw over them.
  if (coversAll && TryUpscale(context)) return;
  const rt::RectInt area = context.GetOutputArea();
  // Load keeps the neighbours' pictures. DontCare may lose the old content, which does no harm
  // where all of it is drawn over.
  graphics.SetColorRenderTarget(context.GetOutputTarget(), coversAll ? rt::LoadAction::DontCare : rt::LoadAction::Load,
                                rt::StoreAction::Store);
  graphics.SetGlobalTexture(CustomRenderTextures::Source, context.GetColorTarget());
  graphics.SetViewport({float(area.x), float(area.y), float(area.width), float(area.height)});
  graphics.DrawFullScreen(m_Material, 0);
}

}  // namespace Corvane::Rendering
