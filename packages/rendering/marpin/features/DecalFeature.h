#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Marpin::Rendering {

// Draws the boxes of the visible DecalProjectors, just after the depth of the opaque objects has been copied.
class DecalFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(DecalFeature)
  const ::Corvane::Rendering::RenderPasses& GetRenderPasses() override { return m_Passes; }

 protected:
  void OnEnabled() override;
  void OnDisabled() override { m_Passes.clear(); }

 private:
  ::Corvane::Rendering::RenderPasses m_Passes;
};

}  // namespace Marpin::Rendering
