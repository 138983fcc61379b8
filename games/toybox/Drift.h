#pragma once
#include "engine/scene/Behaviour.h"

namespace Toybox {

// Sways around its place, as clouds, lanterns and boats do.
class Drift : public rt::Behaviour {
  RT_OBJECT(Drift)
  rt::Vector3 way{0, 0.2f, 0};  // as far as it goes, to either side
  rt::Vector3 turn;             // in degrees, likewise
  float seconds = 4;            // there and back
  float start = 0;              // the share of that which has passed at the beginning

 protected:
  void OnStarted() override;
};

}  // namespace Toybox
