#pragma once
#include "play/water/WaterController.h"

namespace Kestrum::Nimbo::Water2D {

// The ready water takes these two layers for itself.
constexpr int kDropLayer = 30, kSurfaceLayer = 29;

// Copies the template "Water2D/Water" into the active scene, and keeps it fitted to whichever is the main camera. The
// water lies in the upright plane through the tap, and what is before that stands before it; a sprite or a see-through
// thing also needs a higher sorting order there than `imageController->waterRenderer`, which has 0. It pours drops a
// fifth of a unit wide from the next frame on, with the settings that the returned controller has by then. Destroying
// the root of the controller's transform takes all of it away.
//
//   auto tap = AddReadyWater({0, 3, 0});
//   tap->loopTime = -1;
//
// A glass that is put from place to place leaves its water behind. To carry it along, the glass is a kinematic body
// that follows the finger by its velocity:
//
//   glass->velocity = (finger - glass->GetTransform()->GetPosition().XY()) * 5;
rt::Ref<WaterController> AddReadyWater(rt::Vector3 emitter);

}  // namespace Kestrum::Nimbo::Water2D
