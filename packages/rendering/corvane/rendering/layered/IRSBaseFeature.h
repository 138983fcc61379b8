#pragma once
#include "rendering/corvane/rendering/layered/IRSBaseRenderer.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Corvane::Rendering {

// Draws the layered renderers of one event, one after the other.
class IRSRenderPass : public CorvaneBaseRenderPass {
  RT_OBJECT(IRSRenderPass)
  explicit IRSRenderPass(CorvanePassEvent event) : CorvaneBaseRenderPass(event) { SetProfilerTag("IRS"); }

  // Adds one for this frame.
  void Render(const rt::Ref<IRSBaseRenderer>& renderer) { m_Renderers.push_back(renderer); }
  int GetRendererCount() const { return int(m_Renderers.size()); }
  void ClearRenders();
  const rt::Ref<rt::Material>& GetCore() const { return m_Core; }
  void SetCore(const rt::Ref<rt::Material>& material) { m_Core = material; }

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;

 private:
  void DrawAlone(CorvaneRenderContext& context, IRSBaseRenderer& layer);
  void Clip(CorvaneRenderContext& context, rt::Rect area, const rt::RenderTextureDescriptor& local);
  void Combine(CorvaneRenderContext& context, IRSBaseRenderer& layer, rt::Rect area, rt::PropertyId picture);

  std::vector<rt::Ref<IRSBaseRenderer>> m_Renderers, m_ActivedRenderers;
  rt::Ref<rt::Material> m_Core;
};

// Gives every event at which a layered renderer is enabled a pass, for as long as there is one.
class IRSBaseFeature : public CorvaneRenderFeature {
  RT_OBJECT(IRSBaseFeature)
  const rt::Ref<rt::Shader>& GetCoreShader() const { return m_CoreShader; }
  void SetCoreShader(const rt::Ref<rt::Shader>& shader) { m_CoreShader = shader; }

  void OnSetup(CorvaneRenderContext& context) override;
  void OnClean(CorvaneRenderContext& context) override;

 protected:
  void OnEnabled() override;
  void OnDisabled() override;

 private:
  rt::Ref<IRSRenderPass> GetPassAt(CorvanePassEvent event);

  rt::Ref<rt::Shader> m_CoreShader;
  rt::Ref<rt::Material> m_Core;
};

}  // namespace Corvane::Rendering
