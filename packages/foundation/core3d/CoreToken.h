#pragma once
#include "engine/tasks/CancelToken.h"

namespace Kestrum::Zaziv::Core3D {

// The token source of the whole 3D app. Everything made from it is cancelled when the app is cleaned up.
class CoreToken {
 public:
  // Ends an older one.
  static void Initialize();
  static void ClearEverything();
  // Cancelled with the app's own source and with each of the tokens. The caller disposes it. Throws an
  // InvalidOperationException outside of the time between Initialize() and ClearEverything().
  static rt::Ref<rt::CancelSource> Create(std::vector<rt::CancelToken> tokens = {});
};

}  // namespace Kestrum::Zaziv::Core3D
