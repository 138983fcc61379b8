#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPass.h"

namespace Corvane::Rendering {

// An asset in the pipeline asset's list that adds passes to every camera.
class CorvaneRenderFeature : public rt::DataAsset {
  RT_OBJECT(CorvaneRenderFeature)
  // It is asked once for each camera; the list is read at once.
  virtual const RenderPasses& GetRenderPasses() { return m_Passes; }
  // These come before the first and after the last camera of each frame.
  virtual void OnSetup(CorvaneRenderContext& context) {}
  virtual void OnClean(CorvaneRenderContext& context) {}

 protected:
  void OnDisabled() override { m_Passes.clear(); }

  RenderPasses m_Passes;
};

// Implemented by components beside a camera that add passes to that camera alone. Disabled ones are asked too.
class ICorvaneCustomPass : public rt::Interface {
 public:
  RT_INTERFACE(ICorvaneCustomPass)
  virtual const RenderPasses& GetRenderPasses() = 0;
};

}  // namespace Corvane::Rendering
