#pragma once
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// Ends the world in the first late frame in which no stage and no entity is left.
class SimWorldTearDownProcedure : public rt::Object {
  RT_OBJECT(SimWorldTearDownProcedure)
  // Has everything destroyed and begins to wait. Does nothing while one waits already.
  static void Run();
  // The world has ended without it.
  static void Forget();

 private:
  void TryTearDown();
};

}  // namespace Kestrum::Nimbo::SimWorld
