#include "engine/render/Gizmos.h"

#include "engine/core/StateReset.h"

namespace rt {

static Gizmos gizmos;
static const StateReset reset(Until::ProcessEnds, [] { gizmos = {}; });

Gizmos& Gizmos::Get() { return gizmos; }

}  // namespace rt
