#pragma once
#include "engine/core/Describe.h"
#include "world/simworld/Fwd.h"

// Small values that say who an entity is and where it hangs.
namespace Kestrum::Nimbo::SimWorld {

// How an entity hangs under its parent.
struct EntityParentData {
  RT_RECORD(EntityParentData)
  int32_t SlotIndex = 0;
  EntityChildKind ChildKind = EntityChildKind::None;
  bool operator==(const EntityParentData&) const = default;
};

struct EntityIdentityData {
  RT_RECORD(EntityIdentityData)
  RecordText EntityId;
  RecordText VariantId;
  bool operator==(const EntityIdentityData&) const = default;
  // Tells whether the entity is alive and of this kind.
  bool Matches(const rt::Ref<SWEntity>& entity) const;
};

// Points to the data bag that holds an entity's record.
struct DataBagPointerData {
  RT_RECORD(DataBagPointerData)
  RecordText DataBagId;
  bool EnsureUniqueness = false;
  int32_t HashCode = 0;
  bool operator==(const DataBagPointerData&) const = default;
  // Tells whether it is a pointer to the bag that the configuration names, and just as unique.
  bool Match(const SaveToDataBagConf& conf) const;
};

// Run-time notes of an entity's data, never saved.
struct EntityParentRefInfo {
  RT_RECORD(EntityParentRefInfo)
  uint32_t parentId = 0;  // 0: no parent
  EntityParentData parentData;
  bool operator==(const EntityParentRefInfo&) const = default;
  // Returns the id as hexadecimal text.
  std::string ParentIdAsString() const;
};

struct EntityStageRefInfo {
  RT_RECORD(EntityStageRefInfo)
  RecordText stageName;
  bool operator==(const EntityStageRefInfo&) const = default;
};

}  // namespace Kestrum::Nimbo::SimWorld
