#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Marpin::Rendering {

// A component beside a camera with a readable buffer. It copies the picture, as far as it is drawn at the chosen event,
// into a texture of any size.
class RenderBufferGatherer : public rt::Behaviour, public ::Corvane::Rendering::ICorvaneCustomPass {
  RT_OBJECT(RenderBufferGatherer)
  const rt::Ref<rt::RenderTexture>& GetContainer() const { return m_Container; }
  void SetContainer(const rt::Ref<rt::RenderTexture>& container) { m_Container = container; }
  ::Corvane::Rendering::CorvanePassEvent GetPassEvent() const { return m_PassEvent; }
  void SetPassEvent(::Corvane::Rendering::CorvanePassEvent event) { m_PassEvent = event; }
  int GetPassOffset() const { return m_PassOffset; }
  void SetPassOffset(int offset) { m_PassOffset = offset; }

  const ::Corvane::Rendering::RenderPasses& GetRenderPasses() override;

 protected:
  void OnEnabled() override;

 private:
  ::Corvane::Rendering::RenderPasses m_Passes;
  rt::Ref<rt::RenderTexture> m_Container;
  ::Corvane::Rendering::CorvanePassEvent m_PassEvent =
      ::Corvane::Rendering::CorvanePassEvent::AfterRenderingTransparents;
  int m_PassOffset = 0;
};

}  // namespace Marpin::Rendering
