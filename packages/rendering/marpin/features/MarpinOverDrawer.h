#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Marpin::Rendering {

// A component beside a camera with a readable buffer. It draws the objects' passes of its light modes over the finished
// picture, each mode against a depth of its own, so that they show through everything else. Disabling it changes
// nothing.
class MarpinOverDrawer : public rt::Behaviour, public ::Corvane::Rendering::ICorvaneCustomPass {
  RT_OBJECT(MarpinOverDrawer)
  // Blank entries are passed over.
  std::vector<std::string>& GetLightModes() { return m_LightModes; }
  void SetLightModes(std::vector<std::string> modes) { m_LightModes = std::move(modes); }

  // A pass lives for as long as its name stays in the list.
  const ::Corvane::Rendering::RenderPasses& GetRenderPasses() override;

 private:
  std::vector<std::string> m_LightModes;
  ::Corvane::Rendering::RenderPasses m_Passes;
  ::Corvane::Rendering::RenderPasses m_AdditionalPasses;  // those of the frame before, while the new list is made
};

}  // namespace Marpin::Rendering
