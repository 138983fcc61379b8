#pragma once
#include "foundation/union/NativeMessage.h"

namespace Kestrum::E2d::Launcher {

// While a 2D game runs, host messages that no handler takes go to the bus of named events.
class NativeMessageHandlerCtrl2D {
 public:
  static void Startup();
  static void OnFallback(const Zaziv::NativeMessage& message);
  static void ClearEverything();
};

}  // namespace Kestrum::E2d::Launcher
