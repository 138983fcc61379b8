#pragma once
#include "engine/tasks/Task.h"

namespace Ferrowick {

// The code that stays loaded while the app's games come and go.
class DaemonAssembly {
 public:
  static rt::Task<> TryLoadAssemblyAsync();
  static rt::Task<> ClearEverything();
};

}  // namespace Ferrowick
