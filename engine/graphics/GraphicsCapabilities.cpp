#include "engine/graphics/GraphicsCapabilities.h"

#include "engine/core/StateReset.h"

namespace rt {

static GraphicsCapabilities capabilities;
static const StateReset reset([] { capabilities = {}; });

GraphicsCapabilities& GraphicsCapabilities::Get() { return capabilities; }

}  // namespace rt
