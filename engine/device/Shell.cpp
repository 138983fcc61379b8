#include "engine/device/Shell.h"

#include "engine/core/StateReset.h"

namespace rt {

Shell& Shell::Get() {
  static Shell shell;
  return shell;
}

static const StateReset reset([] { Shell::Get() = {}; }, Until::ProcessEnds);

}  // namespace rt
