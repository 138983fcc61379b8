/*
 * Draws chosen renderers each into a picture of its own, lets the layer process that picture, and
 * puts it back over the camera's image with the layer's own material. In each frame OnSetup walks
 * the linked list of layers and sorts them into passes by event, creating passes as needed and
 * dropping those left empty. A pass then filters its layers by the camera's culling mask and takes
 * them one at a time through drawing, cropping, processing and combining, reusing the same
 * temporary targets. OnClean must empty the passes after the frame, as OnSetup only adds to them.
 */
#include "rendering/corvane/rendering/layered/IRSBaseFeature.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/render/ObjectLights.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"

namespace Corvane::Rendering {

RT_CLASS(IRSBaseFeature, RT_BASES(CorvaneRenderFeature), RT_FIELD(m_CoreShader));

namespace {

using Load = rt::LoadAction;
using Store = rt::StoreAction;

const rt::PropertyId ID_GLOBAL_TEXTURE("_IRSGlobalTexture"), ID_GLOBAL_DEPTH("_IRSGlobalDepth"),
    ID_LOCAL_TEXTURE("_IRSLocalTexture"), ID_POST_TEXTURE("_IRSPostTexture"), ID_SOURCE_TEXTURE("_SourceTexture"),
    ID_SOURCE_ST("_SourceST");
constexpr const char *TAG_RENDERING = "Rendering", *TAG_CLIP = "Clip", *TAG_POST = "Post", *TAG_COMBINE = "Combine";
// These must match the order of the passes in the core shader.
constexpr int kCopyRectanglePass = 0, kCopyDepthPass = 1;

// An error in a layer's own code is logged, and leaves no sample open.
template <class Work>
void InSample(EngineGraphics& graphics, const char* tag, Work work) {
  graphics.BeginSample(tag);
  rt::Guarded(work);
  graphics.EndSample(tag);
}

// Returns the pixels of a box in clip space, as far as they lie on the screen.
rt::Rect GetArea(const rt::Bounds& clip, float width, float height) {
  // Maps -1..1 to 0..size and clamps: at a width of 1000, -0.5 becomes 250 and 1.2 becomes 1000. A
  // box wholly beside the screen has both edges clamped to the same side, so its area is empty.
  auto toPixel = [](float place, float size) { return std::clamp((place * 0.5f + 0.5f) * size, 0.0f, size); };
  const float x = toPixel(clip.Min().x, width), y = toPixel(clip.Min().y, height);
  return {x, y, toPixel(clip.Max().x, width) - x, toPixel(clip.Max().y, height) - y};
}

bool CanBeDrawn(const rt::Ref<IRSBaseRenderer>& layer) {
  return layer && layer->GetCombiner() && layer->GetRenderer() && layer->GetRenderer()->GetSharedMaterial();
}

}  // namespace

// Draws the layered renderers of one event, one after the other.
class IRSRenderPass : public CorvaneBaseRenderPass {
  RT_OBJECT(IRSRenderPass)
  explicit IRSRenderPass(CorvanePassEvent event) : CorvaneBaseRenderPass(event) { SetProfilerTag("IRS"); }

  // Adds one for this frame.
  void Render(const rt::Ref<IRSBaseRenderer>& renderer, const rt::Ref<rt::Material>& core) {
    m_Renderers.push_back(renderer);
    m_Core = core;
  }
  int GetRendererCount() const { return int(m_Renderers.size()); }
  void ClearRenders() {
    m_Renderers.clear();
    m_ActivedRenderers.clear();
  }

 protected:
  // Returning false leaves the pass out for this camera.
  bool OnInitialized(CorvaneRenderContext& context) override {
    if (!m_Core) return false;
    // The filter works on a copy, so the list that OnSetup filled stays whole.
    m_ActivedRenderers = m_Renderers;
    const uint32_t mask = context.GetCurrentCamera()->GetCullingMask();
    // GetLayer is used as a bit mask here, not as an index. Layers destroyed since OnSetup drop
    // out too.
    std::erase_if(m_ActivedRenderers, [&](auto& layer) { return !layer || !(layer->GetLayer() & mask); });
    if (m_ActivedRenderers.empty()) return false;
    // DrawAlone samples the camera's depth as a texture, so the pass needs intermediate targets.
    if (context.GetColorTarget() == BuiltinRenderTexture::CameraTarget()) {
      rt::Log("irs renderer needs readable buffer from camera");
      return false;
    }
    UseCameraTargets(context);
    return true;
  }

  void OnExecute(CorvaneRenderContext& context) override {
    EngineGraphics& graphics = context.GetGraphics();
    rt::RenderTextureDescriptor whole = context.GetColorDescriptor();
    // A layer is transparent around its object, also where the camera's own format has no alpha.
    if (whole.color == GraphicsInfo::Get().HDRFormatNoAlpha) whole.color = GraphicsInfo::Get().HDRFormat;
    const rt::Matrix4x4 clipMatrix = graphics.GetCameraProjectionMatrix() * graphics.GetViewMatrix();
    // Both full-size targets serve all layers in turn; DrawAlone clears them for each one.
    graphics.GetTemporaryRT(ID_GLOBAL_TEXTURE, whole, rt::FilterMode::Bilinear);
    graphics.GetTemporaryRT(ID_GLOBAL_DEPTH, context.GetDepthDescriptor());
    for (const rt::Ref<IRSBaseRenderer>& layer : m_ActivedRenderers) {
      if (!CanBeDrawn(layer)) continue;
      rt::Rect area;
      rt::Guarded([&] { area = GetArea(layer->GetClipBounds(clipMatrix), whole.width, whole.height); }, layer.Get());
      // Written as a negation so that an area with NaN is skipped as well. Boxes thinner than two
      // pixels are not worth a target.
      if (!(area.width >= 2 && area.height >= 2)) continue;
      // The size is cut to whole pixels, 250.7 to 250, while the area keeps its fractions for
      // cropping and combining.
      const rt::RenderTextureDescriptor local{
          .width = int(area.width), .height = int(area.height), .color = whole.color};
      // Combine uses the cropped picture unless the layer reports that it wrote the processed one.
      // If the layer's processing throws, this value stands too.
      rt::PropertyId picture = ID_LOCAL_TEXTURE;
      InSample(graphics, TAG_RENDERING, [&] { DrawAlone(context, *layer); });
      InSample(graphics, TAG_CLIP, [&] { Clip(context, area, local); });
      InSample(graphics, TAG_POST, [&] {
        graphics.GetTemporaryRT(ID_POST_TEXTURE, local, rt::FilterMode::Bilinear);
        if (layer->OnPostProcessing(graphics, ID_LOCAL_TEXTURE, ID_POST_TEXTURE, local)) picture = ID_POST_TEXTURE;
      });
      InSample(graphics, TAG_COMBINE, [&] { Combine(context, *layer, area, picture); });
      graphics.ReleaseTemporaryRT(ID_POST_TEXTURE);
      graphics.ReleaseTemporaryRT(ID_LOCAL_TEXTURE);
    }
    graphics.ReleaseTemporaryRT(ID_GLOBAL_TEXTURE);
    graphics.ReleaseTemporaryRT(ID_GLOBAL_DEPTH);
  }

 private:
  // Draws the layer's renderer by itself into the global texture, tested against a copy of the
  // camera's depth. What stands in front still hides it, and the camera's own depth stays
  // unchanged.
  void DrawAlone(CorvaneRenderContext& context, IRSBaseRenderer& layer) {
    EngineGraphics& graphics = context.GetGraphics();
    graphics.SetDepthRenderTarget(ID_GLOBAL_DEPTH, Load::DontCare, Store::Store);
    graphics.SetViewport(RenderTextureDescriptorExtension::GetViewport(context.GetColorDescriptor()));
    graphics.ClearRenderTarget(true, false, {});
    graphics.SetGlobalTexture(ID_SOURCE_TEXTURE, context.GetDepthTarget(), rt::TextureElement::Depth);
    graphics.DrawFullScreen(m_Core, kCopyDepthPass);
    // Depth is loaded to keep the copy just made, but not stored, since the next layer makes its
    // own copy. Colour needs no load because it is cleared below.
    graphics.SetRenderTarget(ID_GLOBAL_TEXTURE, Load::DontCare, Store::Store, ID_GLOBAL_DEPTH, Load::Load,
                             Store::DontCare);
    // Has to follow the binding, because the vertical flip in the constants depends on the bound
    // target.
    graphics.UploadCameraProperties();
    graphics.ClearRenderTarget(false, true, {});
    // The lights are looked up for this one renderer, as it is drawn directly and not through a
    // renderer list.
    rt::RecordLights(graphics.GetCommand(), rt::FindLights(context.GetCullingInfo(), *layer.GetRenderer()));
    graphics.DrawRenderer(layer.GetRenderer());
  }

  // Copies the layer's rectangle out of the full-size picture, so that processing touches only
  // those pixels. OnExecute releases the local target taken here.
  void Clip(CorvaneRenderContext& context, rt::Rect area, const rt::RenderTextureDescriptor& local) {
    EngineGraphics& graphics = context.GetGraphics();
    const float width = context.GetRenderWidth(), height = context.GetRenderHeight();
    graphics.GetTemporaryRT(ID_LOCAL_TEXTURE, local, rt::FilterMode::Bilinear);
    graphics.SetColorRenderTarget(ID_LOCAL_TEXTURE, Load::DontCare, Store::Store);
    graphics.SetViewport(RenderTextureDescriptorExtension::GetViewport(local));
    graphics.ClearRenderTarget(false, true, {});
    // Scale and offset as fractions of the screen: an area 250 wide at x = 500 on a width of 1000
    // gives 0.25 and 0.5.
    graphics.SetGlobalVector(ID_SOURCE_ST, {area.width / width, area.height / height, area.x / width, area.y / height});
    graphics.SetGlobalTexture(ID_SOURCE_TEXTURE, ID_GLOBAL_TEXTURE);
    graphics.DrawFullScreen(m_Core, kCopyRectanglePass);
  }

  void Combine(CorvaneRenderContext& context, IRSBaseRenderer& layer, rt::Rect area, rt::PropertyId picture) {
    EngineGraphics& graphics = context.GetGraphics();
    // The steps before have bound other targets, so the pass's own ones are bound again.
    SetRenderTarget(graphics);
    // Confines the full-screen draw to the rectangle that the picture was cut from.
    graphics.SetViewport(area);
    graphics.SetGlobalTexture(ID_SOURCE_TEXTURE, picture);
    graphics.DrawFullScreen(layer.GetCombiner(), 0);
    // Runs with the pass's targets and this viewport still set.
    layer.OnCombined(graphics, context.GetColorDescriptor());
  }

  std::vector<rt::Ref<IRSBaseRenderer>> m_Renderers, m_ActivedRenderers;
  rt::Ref<rt::Material> m_Core;
};
RT_CLASS(IRSRenderPass, RT_BASES(CorvaneBaseRenderPass));

void IRSBaseFeature::OnEnabled() {
  // A shader assigned in the field takes precedence over the lookup by name.
  if (!m_CoreShader) m_CoreShader = rt::Shader::Find("Hidden/Corvane/ISR/Core");
}

void IRSBaseFeature::OnDisabled() {
  CorvaneRenderFeature::OnDisabled();
  Core::Destroy(m_Core);
}

void IRSBaseFeature::OnSetup(CorvaneRenderContext&) {
  // Without the core material no layer is handed to a pass in this frame.
  if (!Core::Ensure(m_Core, m_CoreShader, kHideAndDontSave)) return;
  for (rt::Ref<IRSBaseRenderer> layer = IRSBaseRenderer::GetCurrent(); layer; layer = layer->GetNext()) {
    // Each layer is guarded separately, so an error in one does not keep the rest from being set
    // up.
    rt::Guarded(
        [&] {
          if (!layer->IsValid()) return;
          // Layers share a pass when event plus offset comes to the same sum, even if the two
          // parts differ.
          const CorvanePassEvent event = layer->GetPassEvent() + layer->GetPassOffset();
          auto pass = std::ranges::find(m_Passes, event, [](auto& each) { return each->GetRenderEvent(); });
          // Inserting can move the vector's storage, so the iterator is replaced by the one that
          // emplace returns.
          if (pass == m_Passes.end()) pass = m_Passes.emplace(pass, rt::New<IRSRenderPass>(event));
          rt::Cast<IRSRenderPass>(*pass)->Render(layer, m_Core);
        },
        layer.Get());
  }
  // Passes live on from frame to frame; one that received no layer this time is removed.
  std::erase_if(m_Passes, [](auto& pass) { return rt::Cast<IRSRenderPass>(pass)->GetRendererCount() == 0; });
}

void IRSBaseFeature::OnClean(CorvaneRenderContext&) {
  // Only the lists are emptied. The passes stay for the next OnSetup, which would otherwise add
  // the same layers twice.
  for (const auto& pass : m_Passes) rt::Cast<IRSRenderPass>(pass)->ClearRenders();
}

}  // namespace Corvane::Rendering
