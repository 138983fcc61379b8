/*
 * Keeps a pass for each light mode that is not blank, and draws that mode's objects into the
 * camera's colour after the transparent ones. GetRenderPasses rebuilds the list on each call and
 * takes over the passes whose mode is still listed. Each pass borrows the camera's targets but
 * swaps in a temporary depth, which it takes and releases within OnExecute.
 */
#include "rendering/marpin/features/MarpinOverDrawer.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

namespace Marpin::Rendering {

RT_CLASS(MarpinOverDrawer, RT_BASES(rt::Behaviour, Corvane::Rendering::ICorvaneCustomPass), RT_FIELD(m_LightModes));

namespace {

namespace Base = ::Corvane::Rendering;

const rt::PropertyId m_DepthTexture("_OverDrawObjectPassTemp");

class OverDrawObjectPass : public Base::CorvaneBaseRenderPass {
  RT_LOCAL_OBJECT(OverDrawObjectPass, Base::CorvaneBaseRenderPass)
  explicit OverDrawObjectPass(const std::string& lightMode)
      : CorvaneBaseRenderPass(Base::CorvanePassEvent::AfterRenderingTransparents), m_TagId(lightMode) {}
  const std::string& GetLightMode() const { return m_TagId.GetName(); }

 private:
  bool OnInitialized(Base::CorvaneRenderContext& context) override {
    if (context.GetColorTarget() == Base::BuiltinRenderTexture::CameraTarget()) return false;
    UseCameraTargets(context);
    // This has to follow UseCameraTargets, as it replaces the depth chosen there. With a cleared
    // depth, the objects of this mode can be hidden only by each other.
    SetDepthTarget(m_DepthTexture);
    SetIsClearDepth(true);
    return true;
  }

  void CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors,
                                    Base::CorvaneRenderContext& context) override {
    // Opaque objects come first, so that transparent ones blend over them. The reference into the
    // vector is used up before the next emplace_back, which may move the elements.
    for (bool isOpaque : {true, false}) {
      rt::DrawSettings& settings = descriptors.emplace_back(DescribeObjects(context, {m_TagId}, isOpaque)).settings;
      settings.perObjectData = context.GetDefaultPerObjectData();
      settings.renderingLayerMask = 1;
    }
  }

  // All these passes share the depth's name, so each holds it only while it draws.
  void OnExecute(Base::CorvaneRenderContext& context) override {
    Base::EngineGraphics& graphics = context.GetGraphics();
    rt::RenderTextureDescriptor depth = context.GetDepthDescriptor();
    // Colour and depth of one render target need the same sample count, so the depth follows the
    // camera's multisampling setting.
    depth.samples = context.GetEngineCamera().GetMultiSampleAntiAliasing() ? 4 : 1;
    graphics.GetTemporaryRT(m_DepthTexture, depth);
    SetRenderTarget(graphics);
    graphics.UploadCameraProperties();
    graphics.DrawRendererLists(GetRendererLists());
    graphics.ReleaseTemporaryRT(m_DepthTexture);
  }

  rt::PropertyId m_TagId;
};

}  // namespace

const Base::RenderPasses& MarpinOverDrawer::GetRenderPasses() {
  // After the swap m_AdditionalPasses holds the previous list and m_Passes is empty, because the
  // last call cleared it. If the modes go from A, B to B, C, the pass of B is kept, C gets a new
  // one and A is left behind.
  std::swap(m_Passes, m_AdditionalPasses);
  for (const std::string& mode : m_LightModes) {
    if (rt::IsBlank(mode)) continue;
    auto kept = std::ranges::find_if(
        m_AdditionalPasses, [&](auto& pass) { return rt::Cast<OverDrawObjectPass>(pass)->GetLightMode() == mode; });
    if (kept != m_AdditionalPasses.end())
      m_Passes.push_back(*kept);
    else
      m_Passes.push_back(rt::New<OverDrawObjectPass>(mode));
  }
  // This lets go of the passes that were not taken over, and provides the empty list that the next
  // swap relies on.
  m_AdditionalPasses.clear();
  return m_Passes;
}

}  // namespace Marpin::Rendering
