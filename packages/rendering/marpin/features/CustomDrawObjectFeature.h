#pragma once
#include "rendering/corvane/rendering/passes/DrawPasses.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Marpin::Rendering {

// Draws the objects' passes of one more light mode into the camera's picture, once or several times in a row. All its
// settings are authored. A blank light mode switches it off.
class CustomDrawObjectFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(CustomDrawObjectFeature)
  const ::Corvane::Rendering::RenderPasses& GetRenderPasses() override;

 protected:
  void OnEnabled() override;

 private:
  std::string m_LightMode = "Custom";
  int m_LoopCount = 1;
  bool m_IsOpaque = true;
  rt::RenderQueueRange m_QueueRange{0, 5000};
  ::Corvane::Rendering::CorvanePassEvent m_PassEvent = ::Corvane::Rendering::CorvanePassEvent::BeforeRenderingOpaques;
  int m_PassEventOffset = 0;
};

}  // namespace Marpin::Rendering
