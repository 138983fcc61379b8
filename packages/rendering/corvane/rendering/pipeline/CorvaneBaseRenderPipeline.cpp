/*
 * Drives a frame from the engine's camera list down to single draws. Render first replaces a
 * disposed context or renderer and hands the asset's features to the renderer, then draws, and
 * clears the features again. RenderCameras opens the context for the frame and takes the listed
 * cameras one by one; RenderStack draws the stack of one, repeating SetupRender, Render and
 * CleanupRender until SetupRender returns false. The guards around features, cameras and single
 * renders let the closing steps run after an exception.
 */
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPipeline.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/render/ImageEffect.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/EventCaster.h"

namespace Corvane::Rendering {

RT_CLASS(CorvaneBaseRenderPipelineAsset, RT_BASES(rt::RenderPipelineAsset), RT_FIELD(m_Features));
RT_CLASS(CorvaneBaseRenderPipeline, RT_BASES(rt::RenderPipeline));

// A game's pipeline is still set when its code goes, and so would keep the features that are of its own classes.
static const rt::ModuleRelease release([](const rt::Module& module) {
  const auto asset = rt::Cast<CorvaneBaseRenderPipelineAsset>(rt::RenderLoop::GetDefaultPipeline());
  if (!asset.IsNull()) rt::TakeOut(asset->GetFeatures(), rt::IsOf(module));  // its content may be destroyed already
});

static void TellOfChange() {
  rt::Guarded([] { Core::GetCaster().Dispatch(Core::Events::RENDER_PIPELINE_CHANGE()); });
}

// The announcement comes last, so a listener already finds the new context and renderer.
void CorvaneBaseRenderPipeline::Initialize(const rt::Ref<CorvaneBaseRenderPipelineAsset>& asset) {
  m_Asset = asset;
  m_RenderContext = CreateContext();
  m_Renderer = CreateRenderer();
  rt::PipelineSwitches::Get().batchesDraws = true;
  TellOfChange();
}

// The references stay set, so the getters still return the disposed objects to listeners.
void CorvaneBaseRenderPipeline::Dispose() {
  m_RenderContext->Dispose();
  m_Renderer->Dispose();
  TellOfChange();
}

void CorvaneBaseRenderPipeline::Render(rt::RenderContext& engine, const std::vector<rt::Ref<rt::Camera>>& cameras) {
  if (m_IsRendering) return rt::LogError("A camera cannot be rendered while the render pipeline is drawing another.");
  ReplaceDisposed();
  rt::PipelineSwitches::Get().lightsUseLinearIntensity =
      rt::GraphicsCapabilities::Get().colorSpace == rt::ColorSpace::Linear;
  m_IsRendering = true;
  SetupFeatures();
  // The guard matters for the two lines after it: if an exception got past them, m_IsRendering
  // would stay true and later frames would be refused.
  rt::Guarded([&] { RenderCameras(engine, cameras); }, this);
  ClearFeatures();
  m_IsRendering = false;
}

void CorvaneBaseRenderPipeline::ReplaceDisposed() {
  if (m_RenderContext->IsDisposed()) {
    rt::LogError("Render context was accidentally disposed.");
    m_RenderContext = CreateContext();
  }
  if (m_Renderer->IsDisposed()) {
    rt::LogError("Renderer was accidentally disposed.");
    m_Renderer = CreateRenderer();
  }
}

// OnSetup may change the asset's list, so the loop goes by index, reads the size anew and holds
// its own reference. A feature joins the renderer only after its OnSetup has returned; one that
// throws there gets no OnClean either.
void CorvaneBaseRenderPipeline::SetupFeatures() {
  for (size_t i = 0; i < m_Asset->GetFeatures().size(); ++i) {
    const rt::Ref<CorvaneRenderFeature> feature = m_Asset->GetFeatures()[i];
    if (!feature) continue;
    rt::Guarded(
        [&] {
          feature->OnSetup(*m_RenderContext);
          m_Renderer->AddFeature(feature);
        },
        feature.Get());
  }
}

void CorvaneBaseRenderPipeline::RenderCameras(rt::RenderContext& engine,
                                              const std::vector<rt::Ref<rt::Camera>>& cameras) {
  CorvaneRenderContext& context = *m_RenderContext;
  if (!context.Setup(engine)) return rt::LogError("Not find valid global settings.");
  for (const rt::Ref<rt::Camera>& camera : cameras) {
    rt::Guarded(
        [&] {
          if (context.SetupRenderLoop(camera)) RenderStack(engine);
        },
        camera.Get());
    // Stands outside the guard, so temporaries taken for a camera are released even if its stack
    // threw halfway.
    context.CleanupRenderLoop();
  }
  for (const rt::Ref<rt::Camera>& camera : cameras) {
    if (auto component = camera ? camera->GetComponent<EngineCamera>() : nullptr) component->EndFrameRendering();
  }
  context.Cleanup();
}

void CorvaneBaseRenderPipeline::RenderStack(rt::RenderContext& engine) {
  CorvaneRenderContext& context = *m_RenderContext;
  m_Renderer->StartRenderLoop(context);
  while (context.SetupRender()) {
    rt::Guarded([&] { m_Renderer->Render(context); }, m_Renderer.Get());
    // These three must be read before CleanupRender, which moves the context on to the next
    // camera. In a stack of two, the first camera's output is the second's colour target; read
    // afterwards, it would be the default target.
    const rt::Ref<rt::Camera> camera = context.GetCurrentCamera();
    const rt::TargetId target = context.GetOutputTarget();
    const rt::RectInt area = context.GetOutputArea();
    context.CleanupRender();
    // The device reads materials when it draws, and the next camera may change them.
    engine.Submit();
    // What the next camera draws over the picture is no part of it.
    if (camera && camera->GetTargetTexture() == context.GetBaseCamera()->GetTargetTexture())
      rt::ApplyImageEffects(engine, camera, target, area);
  }
  // SetupRender can return false after it has set keywords and camera properties, for example when
  // there are no culling parameters. This call undoes them.
  context.CleanupRender();
  m_Renderer->EndRenderLoop(context);
}

}  // namespace Corvane::Rendering
