/*
 * Registers the small value types that link an entity to its identity, parent, stage or data bag,
 * and compares two of them with a live entity and with a configuration.
 */
#include "world/simworld/entity/data/EntityLinks.h"

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityParentData, RT_FIELD(SlotIndex), RT_FIELD(ChildKind));
RT_CLASS(EntityIdentityData, STOWBIN_RECORD, STOWBIN_FIELD(0, EntityId), STOWBIN_FIELD(1, VariantId));
RT_CLASS(DataBagPointerData, RT_MARK(Stowbin::ObjectForm), STOWBIN_FIELD(0, DataBagId),
         STOWBIN_FIELD(1, EnsureUniqueness), STOWBIN_FIELD(2, HashCode));
RT_CLASS(EntityParentRefInfo, RT_FIELD(parentId), RT_FIELD(parentData));
RT_CLASS(EntityStageRefInfo, RT_FIELD(stageName));

// Null and destroyed entities are ruled out before their ids are read. An unset id here equals an
// empty one.
bool EntityIdentityData::Matches(const rt::Ref<SWEntity>& entity) const {
  return entity && !entity->GetDestroyed() && entity->GetEntityId() == OrEmpty(EntityId) &&
         entity->GetVariantId() == OrEmpty(VariantId);
}

// The hash code takes no part in the comparison.
bool DataBagPointerData::Match(const SaveToDataBagConf& conf) const {
  return DataBagId == conf.dataBagId && EnsureUniqueness == conf.ensureUniqueness;
}

std::string EntityParentRefInfo::ParentIdAsString() const {
  // Copies the characters, so the caller owns the text.
  return std::string(SimWorldUtil::InstanceIdToSpan(parentId));
}

}  // namespace Kestrum::Nimbo::SimWorld
