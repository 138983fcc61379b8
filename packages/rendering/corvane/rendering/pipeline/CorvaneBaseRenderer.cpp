/*
 * Builds the pass list of one camera, runs it and empties it again. Render sets fallback textures,
 * gathers passes from their sources, sorts them by event, drops those that decline and executes
 * the rest before cleaning up. The steps share m_Passes, which InitializePasses clears first, so a
 * pass added as early as OnSetupRender is lost. Features, in contrast, stay from AddFeature to
 * ClearFeature and serve the cameras between.
 */
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderer.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/graphics/Texture2D.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/rendering/passes/CopyPasses.h"
#include "rendering/corvane/rendering/passes/DrawPasses.h"

namespace Corvane::Rendering {

RT_CLASS(CorvaneRenderFeature, RT_BASES(rt::DataAsset));
RT_CLASS(ICorvaneCustomPass);
RT_CLASS(CorvaneBaseRenderer);

CorvaneBaseRenderer::CorvaneBaseRenderer()
    : m_StartPass(NewPass<CorvaneStartPass>("Start")),
      m_SkyboxPass(NewPass<CorvaneDrawSkyboxPass>("Draw Skybox")),
      m_StorePass(NewPass<CorvaneStorePass>("Store")),
      m_FinalPass(NewPass<CorvaneFinalPass>("Final Pass")) {}

void CorvaneBaseRenderer::AddFeature(const rt::Ref<CorvaneRenderFeature>& feature) {
  if (feature) m_Features.push_back(feature);
}
void CorvaneBaseRenderer::AddFeature(const std::vector<rt::Ref<CorvaneRenderFeature>>& features) {
  for (const auto& feature : features) AddFeature(feature);
}
// Each OnClean has its own guard, so one that throws keeps neither the others from their call nor
// the list from being emptied.
void CorvaneBaseRenderer::ClearFeature(CorvaneRenderContext& context) {
  for (size_t i = 0; i < m_Features.size(); ++i) rt::Guarded([&] { m_Features[i]->OnClean(context); });
  m_Features.clear();
}

void CorvaneBaseRenderer::AddPass(const rt::Ref<CorvaneBaseRenderPass>& pass) {
  if (!pass) return rt::LogError("You are try to add a null pass.");
  m_Passes.push_back(pass);
}
void CorvaneBaseRenderer::AddPass(const RenderPasses& passes) {
  for (const auto& pass : passes) AddPass(pass);
}

void CorvaneBaseRenderer::Render(CorvaneRenderContext& context) {
  SetupRender(context);
  InitializePasses(context);
  SetupRenderPasses(context);
  for (size_t i = 0; i < m_Passes.size(); ++i) m_Passes[i]->Execute(context);
  context.GetGraphics().DrawGizmos(::Ruvik::GizmoSubset::PreImageEffects);
  context.GetGraphics().DrawGizmos(::Ruvik::GizmoSubset::PostImageEffects);
  CleanupRender(context);
}

void CorvaneBaseRenderer::SetupRender(CorvaneRenderContext& context) {
  // Until a pass knows better, everything is far away and nothing is occluded.
  context.GetGraphics().SetGlobalTexture(CustomRenderTextures::Depth, GraphicsInfo::GetFarthestDepth());
  context.GetGraphics().SetGlobalTexture(CustomRenderTextures::Ambient, rt::Texture2D::White());
  OnSetupRender(context);
}

// The start pass goes in before the derived renderer's, so it leads the passes that share its
// event.
void CorvaneBaseRenderer::InitializePasses(CorvaneRenderContext& context) {
  m_Passes.clear();
  AddPass(m_StartPass);
  OnInitializePasses(context);
  // The same skybox pass serves every camera, so its event is set anew before sorting. Early means
  // 200, ahead of the opaques at 250; otherwise it is 350, behind AfterRenderingOpaques at 300.
  m_SkyboxPass->SetRenderEvent(context.GetEngineCamera().GetEarlySkybox() ? CorvanePassEvent::AfterRenderingPrePasses
                                                                          : CorvanePassEvent::BeforeRenderingSkybox);
  m_Passes.insert(m_Passes.end(), {m_SkyboxPass, m_StorePass, m_FinalPass});
  for (const auto& component : context.GetCurrentCamera()->GetComponents<ICorvaneCustomPass>())
    rt::Guarded([&] { AddPass(component->GetRenderPasses()); }, component.GetObject());
  for (size_t i = 0; i < m_Features.size(); ++i) rt::Guarded([&] { AddPass(m_Features[i]->GetRenderPasses()); });
}

// Passes may look for each other meanwhile, so the list is whole at every call.
template <class Test>
void CorvaneBaseRenderer::KeepPasses(Test test) {
  for (size_t i = 0; i < m_Passes.size();) {
    const rt::Ref<CorvaneBaseRenderPass> pass = m_Passes[i];
    // A test that throws leaves this false, so the pass is dropped as if it had declined. After an
    // erase the index stays: with A, B, C and B dropped at 1, C moves to 1 and is tested next.
    bool stays = false;
    rt::Guarded([&] { stays = test(*pass); }, pass.Get());
    if (stays) {
      ++i;
      continue;
    }
    // A dropped pass is out of the list when CleanupRender calls Clearnup, so its parent is reset
    // here.
    pass->m_Parent = nullptr;
    m_Passes.erase(m_Passes.begin() + i);
  }
}

// An insertion sort that keeps equal events in the order they were added: upper_bound finds the
// place behind equals and rotate moves the pass there. Events 250, 300, 250 become 250, 250, 300,
// with the last one second.
void CorvaneBaseRenderer::SetupRenderPasses(CorvaneRenderContext& context) {
  auto isEarlier = [](const auto& a, const auto& b) { return *a < *b; };
  for (auto next = m_Passes.begin(); next != m_Passes.end(); ++next)
    std::rotate(std::upper_bound(m_Passes.begin(), next, *next, isEarlier), next, next + 1);
  // Two full rounds, so the first TryPrepare runs when the passes have been through TryInitialize
  // and those that declined are gone.
  KeepPasses([&](CorvaneBaseRenderPass& pass) { return pass.TryInitialize(*this, context); });
  KeepPasses([&](CorvaneBaseRenderPass& pass) { return pass.TryPrepare(context); });
}

void CorvaneBaseRenderer::CleanupRender(CorvaneRenderContext& context) {
  // The derived renderer's hook comes first, while the list is still whole and its passes have not
  // been cleaned up.
  OnCleanupRender(context);
  for (size_t i = 0; i < m_Passes.size(); ++i) m_Passes[i]->Clearnup(context);
  // A game's passes must not outlive it here.
  m_Passes.clear();
}

// The flag is set before the hook, so OnDispose runs once even if it calls Dispose again.
void CorvaneBaseRenderer::Dispose() {
  if (!std::exchange(m_IsDisposed, true)) OnDispose();
}

}  // namespace Corvane::Rendering
