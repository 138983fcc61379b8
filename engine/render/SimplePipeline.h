#pragma once
#include "engine/render/RenderPipeline.h"

namespace rt {

// The engine's own renderer: one forward pass with up to eight lights, opaque things from front to back, the sky, then
// transparent ones by sorting layer and from back to front.
class SimplePipeline : public RenderPipeline {
  RT_OBJECT(SimplePipeline)
 public:
  void Render(RenderContext& context, const std::vector<Ref<Camera>>& cameras) override;

 private:
  void Clear(CommandBuffer& commands, const Camera& camera);
  void SetLights(CommandBuffer& commands, const CullingResults& visible);
};

}  // namespace rt
