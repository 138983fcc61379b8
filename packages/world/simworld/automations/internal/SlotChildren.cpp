/*
 * Goes from the slot index through the slot's configuration to its controller, and asks that for
 * the entities in the slot.
 */
#include "world/simworld/automations/internal/SlotChildren.h"

#include "world/simworld/slots/SlotIOControllerBase.h"

namespace Kestrum::Nimbo::SimWorld {

std::optional<std::vector<rt::Ref<SWEntity>>> FindSlotChildren(const rt::Ref<SWEntity>& entity, int32_t slotIndex) {
  rt::Ref<Slots::SlotConf> slot = Slots::InputSlotExtensions::GetSlotData(entity, slotIndex);
  // nullopt means that there is nothing to ask; a slot with a controller but no entities gives an
  // empty list.
  if (!slot || !slot->ioConf) return std::nullopt;
  auto controller = rt::Cast<Slots::SlotIOControllerBase>(slot->ioConf->GetController());
  if (!controller) return std::nullopt;
  std::vector<rt::Ref<SWEntity>> children = controller->GetEntities(slot->ioConf);
  std::erase_if(children, [](const rt::Ref<SWEntity>& child) { return !child; });
  return children;
}

}  // namespace Kestrum::Nimbo::SimWorld
