/*
 * Draws an occlusion texture with full-screen passes, blurs it and publishes it together with a
 * shader keyword. OnInitialized makes the material, insists on a camera with prerendered depth and
 * normals, and takes the first temporary. OnExecute fills that one, blurs it across into a second
 * and then down back into the first, so the result ends where it began. OnClearnup releases it,
 * which leaves it readable for the passes in between.
 */
#include "rendering/corvane/rendering/passes/ScreenSpaceAmbientOcclusionPass.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Rendering {

RT_CLASS(ScreenSpaceAmbientOcclusionPass, RT_BASES(CorvaneBaseRenderPass), RT_MARK(rt::Serializable),
         RT_FIELD(m_CoreShader), RT_FIELD(m_Intensity), RT_FIELD(m_Density), RT_FIELD(m_Radius), RT_FIELD(m_FadeStart),
         RT_FIELD(m_FadeDistance), RT_FIELD(m_FadeIntensity), RT_FIELD(m_FadeRadius), RT_FIELD(m_NormalFilter));

namespace {

const rt::PropertyId ID_SSAO_TEMP0("_SSAOTemp0"), ID_SSAO_TEMP1("_SSAOTemp1"), ID_SSAO_PARAMS0("_SSAOParams0"),
    ID_SSAO_PARAMS1("_SSAOParams1"), ID_GAUSSIAN_PARAMS("_GaussianParams");
const rt::PropertyId KW_AMBIENT_OCCLUSION("SCREEN_AMBIENT_OCCLUSION"), KW_LOW_FILTER("SSAO_LOW_FILTER");
constexpr const char* kShaderName = "Hidden/Corvane/ScreenSpaceAmbientOcclusion";
constexpr int kOcclusionPass = 0, kBlurPass = 1;

void TakeTemporary(CorvaneRenderContext& context, rt::PropertyId id) {
  rt::RenderTextureDescriptor descriptor = context.GetColorDescriptor();
  descriptor.color = rt::TextureFormat::R8;
  context.GetGraphics().GetTemporaryRT(id, descriptor, rt::FilterMode::Bilinear);
}

}  // namespace

const int ScreenSpaceAmbientOcclusionPass::CORE_ID = Core::GetID(kShaderName);

bool ScreenSpaceAmbientOcclusionPass::OnInitialized(CorvaneRenderContext& context) {
  const EngineCamera& camera = context.GetEngineCamera();
  if (m_CoreShader.IsNull()) m_CoreShader = rt::Shader::Find(kShaderName);
  if (!Core::Ensure(m_Core, m_CoreShader, kHideAndDontSave)) return false;
  if (!camera.GetPreRenderedDepth() || !camera.GetPreRenderedNormal()) return false;
  // This comes last because each refusal above returns before anything is held that would need a
  // release.
  TakeTemporary(context, ID_SSAO_TEMP0);
  return true;
}

void ScreenSpaceAmbientOcclusionPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  graphics.SetColorRenderTarget(ID_SSAO_TEMP0, rt::LoadAction::DontCare, rt::StoreAction::Store);
  graphics.SetViewport(GetViewport());
  // The shader gets the inverse of the fade distance: 4 becomes 0.25. Below 1e-6 it gets 0 instead
  // of a huge or infinite factor, and that is how a distance of 0 switches the fade off.
  graphics.SetGlobalVector(ID_SSAO_PARAMS0,
                           {m_Radius, m_Intensity, m_FadeStart, m_FadeDistance < 1e-6f ? 0 : 1 / m_FadeDistance});
  graphics.SetGlobalVector(ID_SSAO_PARAMS1, {m_FadeRadius, m_FadeIntensity, m_Density, 0});
  graphics.DrawFullScreen(m_Core, kOcclusionPass);

  // The keyword is the opposite of the setting: it is on when the blur may cross edges.
  graphics.SetShaderKeyword(KW_LOW_FILTER, !m_NormalFilter);
  TakeTemporary(context, ID_SSAO_TEMP1);
  // Each blur steps by one pixel along one axis: at 1920 by 1080 the steps are (1/1920, 0) and (0,
  // 1/1080). The second temporary is needed because a texture should not be read while it is drawn
  // to.
  Blur(graphics, ID_SSAO_TEMP0, ID_SSAO_TEMP1, {1 / GetViewport().width, 0});
  Blur(graphics, ID_SSAO_TEMP1, ID_SSAO_TEMP0, {0, 1 / GetViewport().height});
  graphics.ReleaseTemporaryRT(ID_SSAO_TEMP1);
  graphics.SetGlobalTexture(CustomRenderTextures::Ambient, ID_SSAO_TEMP0);
  graphics.SetShaderKeyword(KW_AMBIENT_OCCLUSION, true);
}

void ScreenSpaceAmbientOcclusionPass::Blur(EngineGraphics& graphics, rt::PropertyId source, rt::PropertyId destination,
                                           rt::Vector2 step) {
  graphics.SetColorRenderTarget(destination, rt::LoadAction::DontCare, rt::StoreAction::Store);
  graphics.SetGlobalVector(ID_GAUSSIAN_PARAMS, {step.x, step.y, 0, 0});
  graphics.SetGlobalTexture(CustomRenderTextures::Source, source);
  graphics.DrawFullScreen(m_Core, kBlurPass);
}

void ScreenSpaceAmbientOcclusionPass::OnClearnup(CorvaneRenderContext& context) {
  context.GetGraphics().ReleaseTemporaryRT(ID_SSAO_TEMP0);
}

}  // namespace Corvane::Rendering
