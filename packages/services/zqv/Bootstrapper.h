#pragma once
#include <string>

#include "engine/core/Delegate.h"

namespace ZQV {

// The start-up actions of the services, by name. The launcher fills the table at app start, the app's clean-up empties
// it; each service runs its own action when it is first used.
class Bootstrapper {
 public:
  // The id of the app that the services run for.
  static inline std::string AppId;

  // A second action of a name replaces the first, with a warning.
  static void Add(const std::string& name, rt::Action<> action);
  // Runs it, as often as it is asked to. False when there is none or it throws, which is logged.
  static bool Execute(const std::string& name);
  static void ClearEverything();
};

}  // namespace ZQV
