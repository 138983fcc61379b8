#pragma once
#include "engine/scene/Component.h"

namespace rt {

// Shows the elements below its object only inside its rectangle; the others cannot be hit either. The rectangle counts
// along the canvas's edges, also when it is turned.
class RectMask : public Component {
  RT_OBJECT(RectMask)
 protected:
  void OnAdded() override;
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
