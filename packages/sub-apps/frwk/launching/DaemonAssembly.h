#pragma once
#include "engine/tasks/Task.h"

namespace Ferrowick {

// The app's resident code, which stays loaded while its games come and go. Apps may have none.
class DaemonAssembly {
 public:
  static rt::Task<> TryLoadAssemblyAsync();
  static rt::Task<> ClearEverything();
};

}  // namespace Ferrowick
