#include "engine/device/Shell.h"

#include "engine/core/StateReset.h"

namespace rt {

Shell& Shell::Get() {
  static Shell shell;
  return shell;
}

static const StateReset reset(Until::ProcessEnds, [] { Shell::Get() = {}; });

}  // namespace rt
