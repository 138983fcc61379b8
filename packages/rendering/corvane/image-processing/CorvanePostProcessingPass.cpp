/*
 * Gathers a frame's effects, orders them by priority and runs them as a chain. OnInitialized
 * rebuilds the list and decides whether the pass has work; OnExecute then relies on that list and
 * on the flare flag. Calls into the effects run under Guarded, so one that throws drops out while
 * the rest go on.
 */
#include "rendering/corvane/image-processing/CorvanePostProcessingPass.h"

#include "engine/render/LensFlare.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/image-processing/ImageProcessorGroup.h"

namespace Corvane::Rendering {

RT_CLASS(CorvanePostProcessingPass, RT_BASES(CorvaneBaseRenderPass));

namespace {
const rt::PropertyId TempId("_PostProcessingTemp");
}

bool CorvanePostProcessingPass::OnInitialized(CorvaneRenderContext& context) {
  if (context.GetColorTarget() == BuiltinRenderTexture::CameraTarget()) return false;
  m_Processings.clear();
  const rt::Ref<rt::Shader> copy = context.GetShader(CorvaneRenderContext::Constants::CopyColorShaderId);
  // Without the copy material no effect is gathered, but the flares may still give the pass work.
  if (Core::Ensure(m_CopyMaterial, copy, kHideAndDontSave)) CollectProcessings(context);
  m_DrawLensFlare = !rt::LensFlare::GetActive().empty() && context.GetEngineCamera().GetIsSupportsLensFlare();
  return m_DrawLensFlare || !m_Processings.empty();
}

void CorvanePostProcessingPass::CollectProcessings(CorvaneRenderContext& context) {
  auto add = [&](const auto& owner) { rt::Guarded([&] { RegisterProcessing({owner, owner.Get()}); }, owner.Get()); };
  // Components come before the group's assets because the first effect of a priority keeps its
  // place.
  for (auto& component : context.GetCurrentCamera()->GetComponents<ImageProcessing>()) {
    if (component->GetEnabled()) add(component);
  }
  if (auto group = rt::Cast<ImageProcessorGroup>(context.GetEngineCamera().GetPostProcessing())) {
    for (auto& processor : group->GetProcessors()) {
      if (processor && processor->GetActived()) add(processor);
    }
  }
  // Going backwards, an erase moves only entries already visited. `runs` stays false when
  // Initialize throws, so that effect is removed as well.
  for (size_t i = m_Processings.size(); i-- > 0;) {
    const Processing& next = m_Processings[i];
    bool runs = false;
    rt::Guarded([&] { runs = next.effect->Initialize(context.GetGraphics()); }, next.owner.Get());
    if (!runs) m_Processings.erase(m_Processings.begin() + i);
  }
}

void CorvanePostProcessingPass::RegisterProcessing(Processing processing) {
  const auto priority = processing.effect->GetPriority();
  // Finds the first entry not below the new priority: with 500 and 1000 in the list, 900 goes
  // before 1000, while a second 1000 is dropped.
  auto place = std::ranges::find_if(m_Processings, [&](auto& each) { return each.effect->GetPriority() >= priority; });
  if (place == m_Processings.end() || place->effect->GetPriority() != priority)
    m_Processings.insert(place, std::move(processing));
}

void CorvanePostProcessingPass::OnExecute(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  const rt::RenderTextureDescriptor descriptor = context.GetColorDescriptor();
  if (m_DrawLensFlare) graphics.DrawLensFlare(context.GetColorTarget(), descriptor);
  // An earlier pass may have destroyed one.
  std::erase_if(m_Processings, [](const Processing& each) { return !each.owner; });
  if (m_Processings.empty()) return;

  graphics.GetTemporaryRT(TempId, descriptor);
  rt::TargetId source = context.GetColorTarget(), destination = TempId;
  for (const Processing& processing : m_Processings) {
    // One that fails half-way is left out.
    auto run = [&] {
      processing.effect->Execute(graphics, source, destination, descriptor);
      // Skipped when Execute throws, so `source` still names the last finished picture and the
      // next effect reads that.
      std::swap(source, destination);
    };
    rt::Guarded(run, processing.owner.Get());
  }
  // After an odd number of successful effects the result lies in the temporary; after an even
  // number it is already in the colour target.
  if (source != context.GetColorTarget()) graphics.Blit(source, context.GetColorTarget());
  graphics.ReleaseTemporaryRT(TempId);
}

}  // namespace Corvane::Rendering
