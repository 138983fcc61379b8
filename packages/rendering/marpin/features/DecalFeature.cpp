#include "engine/core/Describe.h"
#include "rendering/corvane/rendering/graphics/CameraExtension.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"
#include "rendering/marpin/features/DecalProjector.h"

namespace Marpin::Rendering {

namespace {

namespace Base = ::Corvane::Rendering;

const rt::PropertyId kParamsId("_DecalParams"), KW_NORMAL_FADE("DECAL_NORMAL_FADE");

class DecalPass : public Base::CorvaneBaseRenderPass {
  RT_LOCAL_OBJECT(DecalPass, Base::CorvaneBaseRenderPass)
  DecalPass() : CorvaneBaseRenderPass(Base::CorvanePassEvent::AfterRenderingOpaques + 1) { SetProfilerTag("Decal"); }

 private:
  bool OnInitialized(Base::CorvaneRenderContext& context) override {
    const Base::EngineCamera& camera = context.GetEngineCamera();
    if (!camera.GetCreateDepthTexture() && !camera.GetPreRenderedDepth()) return false;
    m_Projectors.clear();
    for (const rt::Ref<DecalProjector>& projector : DecalProjector::GetProjectors()) {
      if (projector->GetMaterial() &&
          ::Corvane::CameraExtension::IsVisible(*camera.GetPointer(), projector->GetBounds()))
        m_Projectors.push_back(projector);
    }
    if (m_Projectors.empty()) return false;
    UseCameraTargets(context);  // the depth is stored too: the sky and transparent objects are still to come
    return true;
  }

  void OnExecute(Base::CorvaneRenderContext& context) override {
    Base::EngineGraphics& graphics = context.GetGraphics();
    SetRenderTarget(graphics);
    graphics.UploadCameraProperties();
    const bool hasNormals = context.GetEngineCamera().GetPreRenderedNormal();
    for (const rt::Ref<DecalProjector>& projector : m_Projectors) {
      if (!projector || !projector->GetMaterial()) continue;
      graphics.SetGlobalVector(
          kParamsId, {projector->GetFadeOff(), projector->GetNormalCutOff(), projector->GetNormalFadeOff(), 0});
      graphics.SetShaderKeyword(KW_NORMAL_FADE, hasNormals && projector->GetNormalFade());
      graphics.DrawCube(projector->GetLocalToWorld(), projector->GetMaterial(), 0);
    }
  }

  void OnClearnup(Base::CorvaneRenderContext&) override { m_Projectors.clear(); }

  std::vector<rt::Ref<DecalProjector>> m_Projectors;
};

}  // namespace

// Draws the boxes of the visible DecalProjectors, just after the depth of the opaque objects has been copied.
class DecalFeature : public Base::CorvaneRenderFeature {
  RT_OBJECT(DecalFeature)
 protected:
  void OnEnabled() override { m_Passes = {rt::New<DecalPass>()}; }
};
RT_CLASS(DecalFeature, RT_BASES(Base::CorvaneRenderFeature));

}  // namespace Marpin::Rendering
