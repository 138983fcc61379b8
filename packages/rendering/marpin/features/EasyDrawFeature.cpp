/*
 * Draws the objects of one light mode into a temporary colour texture, and a depth texture if a
 * format asks for one, under names that shaders can sample. The feature owns a single pass, made
 * in OnEnabled, and GetRenderPasses copies the current settings into it on each call, so a changed
 * setting needs no new pass. The pass checks those settings in OnInitialized, describes the
 * objects, takes its textures while executing and gives them back in OnClearnup.
 */
#include "rendering/marpin/features/EasyDrawFeature.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/graphics/Texture2D.h"
#include "rendering/corvane/core/GraphicsInfo.h"

namespace Marpin::Rendering {

RT_CLASS(EasyDrawFeature, RT_BASES(Corvane::Rendering::CorvaneRenderFeature), RT_FIELD(m_LightMode),
         RT_FIELD(m_ColorPropertyName), RT_FIELD(m_ColorFormat), RT_FIELD(m_ColorFilter), RT_FIELD(m_DepthPropertyName),
         RT_FIELD(m_DepthFormat), RT_FIELD(m_RenderScale), RT_FIELD(m_QueueRange), RT_FIELD(m_ObjectData),
         RT_FIELD(m_Criteria), RT_FIELD(m_PassEvent), RT_FIELD(m_PassEventOffset));

// The event given here is only a starting value, since GetRenderPasses sets it again from the
// feature's event and offset.
class EasyDrawFeature::EasyDrawPass : public ::Corvane::Rendering::CorvaneBaseRenderPass {
  RT_OBJECT(EasyDrawPass)
  EasyDrawPass() : CorvaneBaseRenderPass(::Corvane::Rendering::CorvanePassEvent::BeforeRenderingOpaques + -1) {}

  rt::PropertyId Tag = 0, ColorPropertyId = 0, DepthPropertyId = 0;
  rt::RenderQueueRange Range;
  int ObjectData = rt::PerObjectData::None, Criteria = 0;
  rt::TextureFormat ColorFormat = rt::TextureFormat::None, DepthFormat = rt::TextureFormat::None;
  rt::FilterMode ColorFilter = rt::FilterMode::Point;
  float RenderScale = 0;

 protected:
  using Context = ::Corvane::Rendering::CorvaneRenderContext;
  // A range whose first queue lies after its last, such as 3000 to 2000, is refused along with a
  // missing colour format and a scale that is too small.
  bool OnInitialized(Context&) override {
    return ColorFormat != rt::TextureFormat::None && Range.first <= Range.last && RenderScale >= 0.05f;
  }

  void CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors, Context& context) override {
    rt::DrawSettings& settings = descriptors.emplace_back(DescribeObjects(context, {Tag}, true)).settings;
    settings.queues = Range;
    settings.perObjectData = ObjectData;
    settings.sorting = Criteria;
  }

  bool OnPrepare(Context& context) override {
    if (CorvaneBaseRenderPass::OnPrepare(context)) return true;
    // Depth is bound first, so that under a shared name the clear colour set after it is the one
    // that stays.
    context.GetGraphics().SetGlobalTexture(DepthPropertyId, ::Corvane::GraphicsInfo::GetFarthestDepth());
    context.GetGraphics().SetGlobalTexture(ColorPropertyId, rt::Texture2D::Clear());  // both may have one name
    return false;
  }

  void OnExecute(Context& context) override {
    // The targets, the clear flags and the viewport are chosen in this call, so it has to come
    // before SetRenderTarget.
    TakeTargets(context);
    SetRenderTarget(context.GetGraphics());
    context.GetGraphics().SetupCameraProperties(nullptr);
    context.GetGraphics().DrawRendererLists(GetRendererLists());
  }

  void OnClearnup(Context& context) override {
    context.GetGraphics().ReleaseTemporaryRT(ColorPropertyId);
    // The two targets are equal when TakeTargets took one texture, either for a shared name or for
    // lack of a depth format. A second release would then name a texture that was not taken or is
    // already given back.
    if (GetDepthTarget() != GetColorTarget()) context.GetGraphics().ReleaseTemporaryRT(DepthPropertyId);
  }

 private:
  // Another feature may use the same names with a texture of another size, so each takes its own as it draws.
  void TakeTargets(Context& context) {
    // The lower bound keeps tiny targets valid: a scale of 0.05 on 10 pixels gives 0.5, which
    // still becomes 1.
    auto scaled = [&](int pixels) { return std::max(rt::ToInt(RenderScale * pixels), 1); };
    const int width = scaled(context.GetRenderWidth()), height = scaled(context.GetRenderHeight());
    const bool hasDepth = rt::IsDepthFormat(DepthFormat), isShared = ColorPropertyId == DepthPropertyId;
    const rt::TextureFormat none = rt::TextureFormat::None;
    // Separate names give two textures, the depth one without a colour format. With one name this
    // step is skipped and the colour texture below carries the depth format itself.
    if (hasDepth && !isShared)
      context.GetGraphics().GetTemporaryRT(DepthPropertyId, {width, height, none, DepthFormat});
    context.GetGraphics().GetTemporaryRT(
        ColorPropertyId, {width, height, ColorFormat, hasDepth && isShared ? DepthFormat : none}, ColorFilter);
    SetViewport({0, 0, float(width), float(height)});
    SetColorTarget(ColorPropertyId);
    SetColorStoreAction(rt::StoreAction::Store);
    SetIsClearColor(true);
    // Without a depth format the depth target repeats the colour target, which is what OnClearnup
    // compares. Nothing is then cleared or stored for depth.
    SetDepthTarget(hasDepth ? DepthPropertyId : ColorPropertyId);
    SetDepthStoreAction(hasDepth ? rt::StoreAction::Store : rt::StoreAction::DontCare);
    SetIsClearDepth(hasDepth);
  }
};
RT_CLASS(EasyDrawFeature::EasyDrawPass, RT_BASES(Corvane::Rendering::CorvaneBaseRenderPass));

// The list is replaced and not appended to, so enabling again still leaves exactly one pass.
void EasyDrawFeature::OnEnabled() { m_Passes = {rt::New<EasyDrawPass>()}; }

const ::Corvane::Rendering::RenderPasses& EasyDrawFeature::GetRenderPasses() {
  // Until OnEnabled has run there is no first pass to configure.
  if (m_Passes.empty()) return m_Passes;
  EasyDrawPass& pass = *rt::Cast<EasyDrawPass>(m_Passes[0]);
  const bool hasNames =
      !rt::IsBlank(m_LightMode) && !rt::IsBlank(m_ColorPropertyName) && !rt::IsBlank(m_DepthPropertyName);
  pass.Tag = m_LightMode;
  pass.ColorPropertyId = m_ColorPropertyName;
  pass.DepthPropertyId = m_DepthPropertyName;
  // A blank name is turned into a scale of 0, which OnInitialized refuses. The pass itself stays
  // in the list and works again once the names are filled in.
  pass.RenderScale = hasNames ? m_RenderScale : 0;
  pass.Range = m_QueueRange;
  pass.ObjectData = m_ObjectData;
  pass.Criteria = m_Criteria;
  pass.ColorFormat = m_ColorFormat;
  pass.ColorFilter = m_ColorFilter;
  pass.DepthFormat = m_DepthFormat;
  pass.SetProfilerTag(m_LightMode);
  pass.SetRenderEvent(m_PassEvent + m_PassEventOffset);
  return m_Passes;
}

}  // namespace Marpin::Rendering
