/*
 * Copies the camera's colour target into a render texture with one full-screen draw. The component
 * owns a single pass and hands it the event and the container on each call of GetRenderPasses. The
 * pass then sets its targets in OnInitialized and draws in OnExecute.
 */
#include "rendering/marpin/features/RenderBufferGatherer.h"

#include "engine/core/Describe.h"
#include "rendering/corvane/core/Core.h"

namespace Marpin::Rendering {

RT_CLASS(RenderBufferGatherer, RT_BASES(rt::Behaviour, Corvane::Rendering::ICorvaneCustomPass), RT_FIELD(m_Container),
         RT_FIELD(m_PassEvent), RT_FIELD(m_PassOffset));

namespace {

namespace Base = ::Corvane::Rendering;

class GathererPass : public Base::CorvaneBaseRenderPass {
  RT_LOCAL_OBJECT(GathererPass, Base::CorvaneBaseRenderPass)
  GathererPass() : CorvaneBaseRenderPass(Base::CorvanePassEvent::AfterRenderingOpaques) { SetProfilerTag("Gatherer"); }
  rt::Ref<rt::RenderTexture> Container;

 private:
  bool OnInitialized(Base::CorvaneRenderContext& context) override {
    if (!Container || context.GetColorTarget() == Base::BuiltinRenderTexture::CameraTarget()) return false;
    const rt::Ref<rt::Shader> shader = context.GetShader(Base::CorvaneRenderContext::Constants::CopyColorShaderId);
    // Without a material there is nothing to draw with, so the pass gives up before it sets any
    // target.
    if (!::Corvane::Core::Ensure(m_Copier, shader, Base::kHideAndDontSave)) return false;
    SetColorTarget(Container);
    SetColorStoreAction(rt::StoreAction::Store);
    SetDepthTarget(Container);
    // The viewport is that of the container and not of the camera, so the picture is stretched to
    // fit: 1920x1080 fills a 256x256 texture completely.
    SetViewport(::Corvane::RenderTextureDescriptorExtension::GetViewport(Container->GetDescriptor()));
    return true;
  }

  void OnExecute(Base::CorvaneRenderContext& context) override {
    SetRenderTarget(context.GetGraphics());
    context.GetGraphics().SetGlobalTexture(Base::CustomRenderTextures::Source, context.GetColorTarget());
    context.GetGraphics().DrawFullScreen(m_Copier, 0);
  }

  rt::Ref<rt::Material> m_Copier;
};

}  // namespace

void RenderBufferGatherer::OnEnabled() {
  // A pass from an earlier enabling is kept, and with it the material it has made.
  if (m_Passes.empty()) m_Passes.push_back(rt::New<GathererPass>());
}

const Base::RenderPasses& RenderBufferGatherer::GetRenderPasses() {
  // The function returns a reference, so the empty list has to outlive the call.
  static const Base::RenderPasses none;
  if (!GetEnabled() || m_Passes.empty()) return none;
  const rt::Ref<GathererPass> pass = rt::Cast<GathererPass>(m_Passes[0]);
  pass->SetRenderEvent(m_PassEvent + m_PassOffset);
  pass->Container = m_Container;
  return m_Passes;
}

}  // namespace Marpin::Rendering
