#pragma once
#include <optional>
#include <vector>

#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// Returns the entities in that slot, in its own order; none where the entity has no such slot, which is logged, or the
// slot has no controller.
std::optional<std::vector<rt::Ref<SWEntity>>> FindSlotChildren(const rt::Ref<SWEntity>& entity, int32_t slotIndex);

}  // namespace Kestrum::Nimbo::SimWorld
