#include "world/simworld/slots/SlotConf.h"

#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/slots/EntityPlacementController.h"
#include "world/simworld/slots/EntityPoppers.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

// The tags: 0 BasicSlotIOConf, 1 BoundsAreaIOConf, 2 HoveringEntityIOConf, 3 OnTriggerEnterIOConf, 4 SelfSlotIOConf,
// 5 StackingSlotIOConf.
RT_CLASS(ISlotIOConf, RT_BASES(ICreateEntityControllerAndMap), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(ISlotIOConfTransform);
RT_CLASS(ISlotIOMaxChildCount);
RT_CLASS(SlotConf, STOWBIN_RECORD, STOWBIN_FIELD(0, ioConf), STOWBIN_FIELD(1, popper), STOWBIN_FIELD(2, index));
RT_CLASS(SlotGroupConf, RT_BASES(IAfterSectionDataDriven), STOWBIN_RECORD, STOWBIN_TAG(IEntityConfSection, 11),
         STOWBIN_FIELD(0, slots).With(Stowbin::Array));

void SlotGroupConf::AfterDataDriven(const rt::Ref<SWEntity>& entity) {
  entity->RegisterController(rt::New<EntityPlacementController>(entity));
  int32_t index = 0;
  for (const rt::Ref<SlotConf>& slot : std::vector(OrEmpty(slots))) {
    slot->index = index++;
    DataDriven::Analyze(entity, slot->ioConf);
    if (slot->popper) DataDriven::Analyze(entity, slot->popper);
  }
}

const RecordList<rt::Ref<SlotConf>>& InputSlotExtensions::GetSlots(const rt::Ref<SWEntity>& ent) {
  static const RecordList<rt::Ref<SlotConf>> none;
  auto group = ent && ent->entityConf ? ent->entityConf->GetSection<SlotGroupConf>() : nullptr;
  return group ? group->slots : none;
}

rt::Ref<SlotConf> InputSlotExtensions::GetSlotData(const rt::Ref<SWEntity>& ent, int slotIndex) {
  if (!Plainkit::IsValid(ent)) return nullptr;
  rt::Ref<SlotConf> slot = GetSlotData(ent->entityConf, slotIndex);
  if (!slot) SimWorldMan::GetLogger()->Error(ent, "实体:{0}没有index为{1}的Slot", ent, slotIndex);
  return slot;
}

rt::Ref<SlotConf> InputSlotExtensions::GetSlotData(const rt::Ref<EntityConf>& conf, int slotIndex) {
  auto group = conf ? conf->GetSection<SlotGroupConf>() : nullptr;
  if (!group || slotIndex < 0 || slotIndex >= std::ssize(OrEmpty(group->slots))) return nullptr;
  return (*group->slots)[slotIndex];
}

}  // namespace Kestrum::Nimbo::SimWorld::Slots
