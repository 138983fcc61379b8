#pragma once
#include "engine/scene/Component.h"

namespace rt {

// Shows the elements below its object only inside its rectangle; the others cannot be hit either. The rectangle counts
// along the canvas's edges, also when it is turned, unless it follows its rotation.
class RectMask : public Component {
  RT_OBJECT(RectMask)
  bool followsRotation = false;

 protected:
  void OnAdded() override;
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
