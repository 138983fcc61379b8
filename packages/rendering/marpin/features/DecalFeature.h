#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Marpin::Rendering {

// Draws the boxes of the visible DecalProjectors, just after the depth of the opaque objects has been copied.
class DecalFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(DecalFeature)
 protected:
  void OnEnabled() override;
};

}  // namespace Marpin::Rendering
