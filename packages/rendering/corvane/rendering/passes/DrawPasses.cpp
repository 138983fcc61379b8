/*
 * Draws opaque and transparent objects and the sky into the camera's targets, and motion, depth
 * and normals into temporaries that are published as global textures. The base class drives each
 * pass: OnInitialized decides whether it runs and chooses its targets,
 * CreateRendererListDescriptor says which objects to draw, and OnExecute binds the targets and
 * draws. Temporaries are taken in OnInitialized, and the published ones are held until OnClearnup
 * so that later passes can read them.
 */
#include "rendering/corvane/rendering/passes/DrawPasses.h"

#include "engine/core/Describe.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Rendering {

RT_CLASS(CorvaneDrawObjectPass, RT_BASES(CorvaneBaseRenderPass));
RT_CLASS(CorvaneDrawSkyboxPass, RT_BASES(CorvaneBaseRenderPass));
RT_CLASS(CorvaneMotionPass, RT_BASES(CorvaneBaseRenderPass));
RT_CLASS(CorvanePreRenderingPass, RT_BASES(CorvaneBaseRenderPass));

namespace {

const rt::PropertyId DrawPassParamId("_DrawPassParam");
const rt::PropertyId kMotionTempId("_MotionPassTemp0"), kMotionDepthId("_MotionPasDepth");
const rt::PropertyId kPreRenderingTag("PreRendering"), KW_RENDERED_NORMAL("PRE_RENDERED_NORMAL");
const rt::PropertyId ID_PRE_RENDERING_NORMAL("_PreRenderingNormal"), ID_PRE_RENDERING_DEPTH("_PreRenderingDepth");

// Takes a temporary of the render size with this one format, of colour or of depth.
void TakeTemporary(CorvaneRenderContext& context, rt::PropertyId id, rt::TextureFormat format, rt::FilterMode filter) {
  // The format also chooses the base descriptor: D16 starts from the depth descriptor and replaces
  // its depth format, while RG16F starts from the colour descriptor and replaces its colour
  // format.
  rt::RenderTextureDescriptor descriptor =
      rt::IsDepthFormat(format) ? context.GetDepthDescriptor() : context.GetColorDescriptor();
  (rt::IsDepthFormat(format) ? descriptor.depth : descriptor.color) = format;
  context.GetGraphics().GetTemporaryRT(id, descriptor, filter);
}

}  // namespace

// The flag sets the event, the sorting and the queue range together. A later SetIsOpaque changes
// only the sorting, so the event and the range stay as they were.
CorvaneDrawObjectPass::CorvaneDrawObjectPass(bool isOpaque)
    : CorvaneBaseRenderPass(isOpaque ? CorvanePassEvent::BeforeRenderingOpaques
                                     : CorvanePassEvent::BeforeRenderingTransparents),
      m_IsOpaque(isOpaque),
      m_Range(isOpaque ? rt::RenderQueueRange::Opaque() : rt::RenderQueueRange::Transparent()) {}

bool CorvaneDrawObjectPass::OnInitialized(CorvaneRenderContext& context) {
  // The setters take any value, so the limits are enforced here: 128 rounds still run, while 0 or
  // 129 keep the pass from running.
  if (m_ShaderTypes.IsEmpty() || m_Loops < 1 || m_Loops > 128) return false;
  UseCameraTargets(context);
  return true;
}

void CorvaneDrawObjectPass::CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors,
                                                         CorvaneRenderContext& context) {
  // DescribeObjects replaces the whole description, so the pass's own settings must follow it. The
  // queues that it derives from m_IsOpaque give way to m_Range.
  m_Params = DescribeObjects(context, m_ShaderTypes, m_IsOpaque);
  m_Params.settings.queues = m_Range;
  m_Params.settings.perObjectData = context.GetDefaultPerObjectData();
  m_Params.settings.renderingLayerMask = m_RenderingLayerMask;
  m_Params.settings.depthState = m_StateBlock;
  m_Params.settings.overrideShader = m_OverrideShader;
  // A single round uses the prepared lists. With more rounds no descriptor is added, so the
  // default OnPrepare lets the pass run even if no object matches, and OnExecute draws straight
  // from m_Params.
  if (m_Loops == 1) descriptors.push_back(m_Params);
}

void CorvaneDrawObjectPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  SetRenderTarget(graphics);
  graphics.UploadCameraProperties();
  for (int i = 0; i < m_Loops; ++i) {
    // With 3 loops the rounds see (0, 3), (1, 3) and (2, 3) in x and y.
    graphics.SetGlobalVector(DrawPassParamId, {float(i), float(m_Loops), 0, 0});
    m_Loops == 1 ? graphics.DrawRendererLists(GetRendererLists()) : graphics.DrawRendererList(m_Params);
  }
}

void CorvaneDrawObjectPass::OnClearnup(CorvaneRenderContext&) {
  // The override must be set anew for each camera, while tags, range and depth state persist.
  // Resetting m_Params also drops its copy of the shader and its pointer to this context's culling
  // results.
  m_OverrideShader = nullptr;
  m_Params = {};
}

bool CorvaneDrawSkyboxPass::OnInitialized(CorvaneRenderContext& context) {
  UseCameraTargets(context);
  return context.IsBaseCamera() && context.GetCurrentCamera()->GetClearFlags() == rt::CameraClear::Skybox;
}

void CorvaneDrawSkyboxPass::OnExecute(CorvaneRenderContext& context) {
  SetRenderTarget(context.GetGraphics());
  context.GetGraphics().DrawSkybox();
}

bool CorvaneMotionPass::OnInitialized(CorvaneRenderContext& context) {
  if (!context.GetEngineCamera().GetCreateMotionTexture()) return false;
  if (!Core::Ensure(m_MotionMaterial, context.GetShader(CorvaneRenderContext::Constants::MotionVectorsShaderId),
                    kHideAndDontSave))
    return false;
  // Both checks come first, so a refusal leaves no temporary to release. Below, the target
  // precedes its store action, because SetColorStoreAction refuses Store while the target is none.
  TakeTemporary(context, kMotionTempId, rt::TextureFormat::RG16F, rt::FilterMode::Bilinear);
  TakeTemporary(context, kMotionDepthId, rt::TextureFormat::D16, rt::FilterMode::Point);
  SetColorTarget(kMotionTempId);
  SetColorStoreAction(rt::StoreAction::Store);
  SetIsClearColor(true);
  SetDepthTarget(kMotionDepthId);
  SetIsClearDepth(true);
  return true;
}

void CorvaneMotionPass::CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors,
                                                     CorvaneRenderContext& context) {
  rt::DrawSettings& settings = descriptors.emplace_back(DescribeObjects(context, {m_Filter}, true)).settings;
  settings.perObjectData = rt::PerObjectData::MotionVectors;
  settings.overrideMaterial = m_MotionMaterial;
}

void CorvaneMotionPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  SetRenderTarget(graphics);
  graphics.UploadCameraProperties();
  graphics.DrawRendererLists(GetRendererLists());
  graphics.SetGlobalTexture(m_ResultId, kMotionTempId);
  // The depth is needed only for the depth test of this draw; the motion texture has just been
  // published and must last until OnClearnup.
  graphics.ReleaseTemporaryRT(kMotionDepthId);
}

void CorvaneMotionPass::OnClearnup(CorvaneRenderContext& context) {
  context.GetGraphics().ReleaseTemporaryRT(kMotionTempId);
}

bool CorvanePreRenderingPass::OnInitialized(CorvaneRenderContext& context) {
  if (!context.GetEngineCamera().GetPreRenderedDepth()) return false;
  const bool hasNormals = context.GetEngineCamera().GetPreRenderedNormal();
  SetDepthTarget(ID_PRE_RENDERING_DEPTH);
  SetDepthStoreAction(rt::StoreAction::Store);
  SetIsClearDepth(true);
  // Without normals the depth texture is named as the colour target too. OnExecute and OnClearnup
  // compare the two targets instead of keeping a flag: if they are equal, the keyword goes off and
  // only the depth is published and released.
  SetColorTarget(hasNormals ? ID_PRE_RENDERING_NORMAL : ID_PRE_RENDERING_DEPTH);
  SetColorStoreAction(hasNormals ? rt::StoreAction::Store : rt::StoreAction::DontCare);
  SetIsClearColor(hasNormals);
  if (hasNormals) TakeTemporary(context, ID_PRE_RENDERING_NORMAL, rt::TextureFormat::RG16, rt::FilterMode::Point);
  TakeTemporary(context, ID_PRE_RENDERING_DEPTH, rt::TextureFormat::D16, rt::FilterMode::Point);
  return true;
}

void CorvanePreRenderingPass::CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors,
                                                           CorvaneRenderContext& context) {
  descriptors.push_back(DescribeObjects(context, {kPreRenderingTag}, true));
}

void CorvanePreRenderingPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  const bool hasNormals = GetColorTarget() != GetDepthTarget();
  SetRenderTarget(graphics);
  graphics.UploadCameraProperties();
  graphics.SetShaderKeyword(KW_RENDERED_NORMAL, hasNormals);
  graphics.SetGlobalTexture(CustomRenderTextures::Depth, GetDepthTarget());
  if (hasNormals) graphics.SetGlobalTexture(CustomRenderTextures::Normal, GetColorTarget());
  graphics.DrawRendererLists(GetRendererLists());
}

void CorvanePreRenderingPass::OnClearnup(CorvaneRenderContext& context) {
  context.GetGraphics().ReleaseTemporaryRT(ID_PRE_RENDERING_DEPTH);
  if (GetColorTarget() != GetDepthTarget()) context.GetGraphics().ReleaseTemporaryRT(ID_PRE_RENDERING_NORMAL);
}

}  // namespace Corvane::Rendering
