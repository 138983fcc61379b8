#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPass.h"

// The built-in passes that draw the scene.
namespace Corvane::Rendering {

// Draws the objects whose shaders have a pass with one of its tags into the camera's targets.
class CorvaneDrawObjectPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneDrawObjectPass)
  CorvaneDrawObjectPass() = default;
  // Takes the event and the queues of opaque or of transparent objects.
  explicit CorvaneDrawObjectPass(bool isOpaque);

  // The pass does not run without tags.
  const rt::PassTags& GetShaderTypes() const { return m_ShaderTypes; }
  void SetShaderTypes(const rt::PassTags& tags) { m_ShaderTypes = tags; }
  // The objects are drawn this often, 1 to 128 times. Shaders read the round and the count in "_DrawPassParam".
  int GetLoops() const { return m_Loops; }
  void SetLoops(int loops) { m_Loops = loops; }
  // This chooses the order of the objects; the range chooses the objects.
  bool GetIsOpaque() const { return m_IsOpaque; }
  void SetIsOpaque(bool isOpaque) { m_IsOpaque = isOpaque; }
  rt::RenderQueueRange GetRange() const { return m_Range; }
  void SetRange(rt::RenderQueueRange range) { m_Range = range; }
  // It lasts for one camera.
  const rt::Ref<rt::Shader>& GetOverrideShader() const { return m_OverrideShader; }
  void SetOverrideShader(const rt::Ref<rt::Shader>& shader) { m_OverrideShader = shader; }
  uint32_t GetRenderingLayerMask() const { return m_RenderingLayerMask; }
  void SetRenderingLayerMask(uint32_t mask) { m_RenderingLayerMask = mask; }
  // While enabled, the state takes the place of what the objects' shaders say.
  void ConfigureDepthState(bool enable, rt::DepthState state) {
    m_StateBlock = enable ? std::optional(state) : std::nullopt;
  }

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors,
                                    CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
  void OnClearnup(CorvaneRenderContext& context) override;

 private:
  rt::PassTags m_ShaderTypes;
  int m_Loops = 1;
  bool m_IsOpaque = true;
  rt::RenderQueueRange m_Range;
  rt::Ref<rt::Shader> m_OverrideShader;
  uint32_t m_RenderingLayerMask = UINT32_MAX;
  std::optional<rt::DepthState> m_StateBlock;
  rt::RendererListDesc m_Params;
};

// Runs for cameras that clear to the sky.
class CorvaneDrawSkyboxPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneDrawSkyboxPass)
  CorvaneDrawSkyboxPass() : CorvaneBaseRenderPass(CorvanePassEvent::BeforeRenderingOpaques) {}

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
};

// Draws how far each pixel of the opaque objects has moved since the frame before, in texture coordinates and without
// jitter, and publishes it under the given name. Where there is no object it is zero.
class CorvaneMotionPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneMotionPass)
  // Objects count that have a pass with the filter's tag.
  explicit CorvaneMotionPass(rt::PropertyId resultId, rt::PropertyId filter = rt::kDefaultLightMode)
      : CorvaneBaseRenderPass(CorvanePassEvent::BeforeRenderingPrepasses), m_ResultId(resultId), m_Filter(filter) {}

  // The value is only kept: objects of all rendering layers are drawn.
  uint32_t GetRenderingLayerMask() const { return m_RenderingLayerMask; }
  void SetRenderingLayerMask(uint32_t mask) { m_RenderingLayerMask = mask; }

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors,
                                    CorvaneRenderContext& context) override;
  // It runs without objects too, so that the texture says that nothing moves.
  bool OnPrepare(CorvaneRenderContext&) override { return true; }
  void OnExecute(CorvaneRenderContext& context) override;
  void OnClearnup(CorvaneRenderContext& context) override;

 private:
  uint32_t m_RenderingLayerMask = 1;
  rt::PropertyId m_ResultId, m_Filter;
  rt::Ref<rt::Material> m_MotionMaterial;
};

// Draws the opaque objects' passes tagged "PreRendering" into "_CameraDepthTexture", and where the camera asks for
// normals into "_CameraNormalTexture" too.
class CorvanePreRenderingPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvanePreRenderingPass)
  CorvanePreRenderingPass() : CorvaneBaseRenderPass(CorvanePassEvent::BeforeRenderingPrepasses) {}

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors,
                                    CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
  void OnClearnup(CorvaneRenderContext& context) override;
};

}  // namespace Corvane::Rendering
