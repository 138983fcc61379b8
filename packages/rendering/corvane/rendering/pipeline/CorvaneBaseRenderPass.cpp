/*
 * Carries out the steps that render passes share and keeps their targets, clear flags, viewport
 * and renderer lists. TryInitialize resets per-camera state, lets the subclass set itself up and
 * describe its objects, and starts preparing the lists. TryPrepare waits for those lists and
 * decides whether the pass has something to do, so it must come before Execute. Execute and
 * Clearnup run the subclass's hooks under a guard.
 */
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPass.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "rendering/corvane/core/GraphicsInfo.h"

namespace Corvane::Rendering {

RT_CLASS(CorvaneBaseRenderPass);

static bool IsNone(const rt::TargetId& target) { return target == BuiltinRenderTexture::None(); }

void CorvaneBaseRenderPass::SetProfilerTag(std::string_view tag) {
  if (!rt::IsBlank(tag)) m_ProfilerTag = tag;
}

void CorvaneBaseRenderPass::SetNumTargets(int count) {
  constexpr int most = EngineGraphics::MAX_RENDER_TARGETS;
  // Remaining entries keep their settings and new ones start as kNoTarget. One entry must stay,
  // because the setters below write to index 0 without a check. A count out of range is logged and
  // changes nothing.
  if (count >= 1 && count <= most) return m_ColorTargets.resize(count, kNoTarget);
  rt::LogError(fmt::format("render pass {} set numTargets{},but {} num target is {}.", m_ProfilerTag, count,
                           count < 1 ? "minimum" : "maximum", count < 1 ? 1 : most));
}

bool CorvaneBaseRenderPass::Refuses(bool condition, std::string_view reason) const {
  if (condition) rt::LogWarning(fmt::format("render pass {} cant set {}", m_ProfilerTag, reason));
  return condition;
}

void CorvaneBaseRenderPass::SetColorTarget(const rt::TargetId& target) {
  // Going to none also resets the load and store actions; a change to a real target leaves them as
  // they were.
  if (IsNone(target)) m_ColorTargets[0] = kNoTarget;
  m_ColorTargets[0].target = target;
}
void CorvaneBaseRenderPass::SetColorLoadAction(rt::LoadAction action) {
  // DontCare is accepted at any time. Other actions need a target that is set and not cleared, so
  // the target and the clear flag must be settled first.
  const bool loads = action != rt::LoadAction::DontCare;
  if (Refuses(loads && IsNone(GetColorTarget()), "color load action0,because color target0 is none.")) return;
  if (Refuses(loads && m_IsClearColor, "color load action0,because color target is cleared.")) return;
  m_ColorTargets[0].load = action;
}
void CorvaneBaseRenderPass::SetColorStoreAction(rt::StoreAction action) {
  const bool stores = action != rt::StoreAction::DontCare;
  if (Refuses(stores && IsNone(GetColorTarget()), "color store action0,because color target0 is none.")) return;
  m_ColorTargets[0].store = action;
}

void CorvaneBaseRenderPass::SetDepthTarget(const rt::TargetId& target) {
  if (IsNone(target)) m_DepthTarget = kNoTarget;
  m_DepthTarget.target = target;
}
void CorvaneBaseRenderPass::SetDepthLoadAction(rt::LoadAction action) {
  const bool loads = action != rt::LoadAction::DontCare;
  if (Refuses(loads && IsNone(GetDepthTarget()), "depth load action,because depth target is none.")) return;
  if (Refuses(loads && m_IsClearDepth, "depth load action,because depth target is cleared.")) return;
  m_DepthTarget.load = action;
}
void CorvaneBaseRenderPass::SetDepthStoreAction(rt::StoreAction action) {
  const bool stores = action != rt::StoreAction::DontCare;
  if (Refuses(stores && IsNone(GetDepthTarget()), "depth store action,because depth target is none.")) return;
  m_DepthTarget.store = action;
}
void CorvaneBaseRenderPass::SetIsClearDepth(bool clear) {
  m_IsClearDepth = clear;
  // Each call drops the load action, even one with false, so a pass that wants its old depth must
  // ask for Load afterwards. TryInitialize makes this call before OnInitialized, so the Load from
  // UseCameraTargets survives.
  m_DepthTarget.load = rt::LoadAction::DontCare;
}

void CorvaneBaseRenderPass::UseCameraTargets(const CorvaneRenderContext& context) {
  m_ColorTargets[0] = {context.GetColorTarget(), rt::LoadAction::Load, rt::StoreAction::Store};
  m_DepthTarget = {context.GetDepthTarget(), rt::LoadAction::Load, rt::StoreAction::Store};
}

rt::RendererListDesc CorvaneBaseRenderPass::DescribeObjects(CorvaneRenderContext& context, const rt::PassTags& tags,
                                                            bool isOpaque) {
  // Where the GPU removes hidden surfaces itself, drawing near objects first gains little, so
  // distance is left out of the sorting. A camera with a sort mode other than Default keeps the
  // usual opaque order.
  const bool ignoresDistance = GraphicsInfo::Get().HasHiddenSurfaceRemovalOnGPU &&
                               context.GetCurrentCamera()->opaqueSort == rt::OpaqueSort::Default;
  const int opaqueSorting = ignoresDistance ? GraphicsInfo::NoDistanceSortOpaque : rt::SortOpaque;
  return {&context.GetCullingInfo(),
          {.queues = isOpaque ? rt::RenderQueueRange::Opaque() : rt::RenderQueueRange::Transparent(),
           .sorting = isOpaque ? opaqueSorting : rt::SortTransparent,
           .layerMask = context.GetCullingParameters().cullingMask,
           .passTags = tags}};
}

bool CorvaneBaseRenderPass::TryInitialize(CorvaneBaseRenderer& renderer, CorvaneRenderContext& context) {
  m_Parent = &renderer;
  // Targets and store actions are not reset here: they carry over from the previous camera unless
  // OnInitialized sets them.
  m_IsClearColor = false;
  SetIsClearDepth(false);
  m_ClearColor = {};
  m_Viewport = {0, 0, float(context.GetRenderWidth()), float(context.GetRenderHeight())};
  m_RendererListDescriptors.clear();
  m_RendererLists.clear();
  if (!OnInitialized(context)) return false;
  CreateRendererListDescriptor(m_RendererListDescriptors, context);
  context.GetGraphics().CreateRendererLists(m_RendererListDescriptors, m_RendererLists);
  context.GetGraphics().PrepareRendererLists(m_RendererLists);
  return true;
}

bool CorvaneBaseRenderPass::TryPrepare(CorvaneRenderContext& context) {
  context.GetGraphics().WaitRendererLists(m_RendererLists);
  return OnPrepare(context);
}

bool CorvaneBaseRenderPass::OnPrepare(CorvaneRenderContext&) {
  // A pass that described no objects, such as a full-screen one, runs by default. One that
  // described some runs only if a list is left after the wait.
  return m_RendererListDescriptors.empty() || !m_RendererLists.empty();
}

void CorvaneBaseRenderPass::Execute(CorvaneRenderContext& context) {
  context.GetGraphics().BeginSample(m_ProfilerTag);
  rt::Guarded([&] { OnExecute(context); }, this);
  context.GetGraphics().EndSample(m_ProfilerTag);
}

void CorvaneBaseRenderPass::Clearnup(CorvaneRenderContext& context) {
  rt::Guarded([&] { OnClearnup(context); }, this);
  m_Parent = nullptr;
}

void CorvaneBaseRenderPass::SetRenderTarget(::Ruvik::IRuvikGraphics& graphics) {
  // A negative result ends the call, so that neither the viewport nor the clear is applied to
  // whatever is bound at that point.
  if (graphics.SetRenderTarget(m_ColorTargets, m_DepthTarget) < 0) return;
  graphics.SetViewport(m_Viewport);
  graphics.ClearRenderTarget(m_IsClearDepth, m_IsClearColor, m_ClearColor);
}

}  // namespace Corvane::Rendering
