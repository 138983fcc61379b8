#pragma once
#include "engine/ui/Graphic.h"

namespace rt {

// Draws nothing, and takes hits all over its rectangle.
class HitArea : public Graphic {
  RT_OBJECT(HitArea)
 protected:
  void Build(UIGeometry&, const Rect&, float) override {}
};

}  // namespace rt
