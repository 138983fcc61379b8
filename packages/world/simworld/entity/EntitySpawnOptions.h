#pragma once
#include "world/simworld/entity/data/EntityLinks.h"

namespace Kestrum::Nimbo::SimWorld {

// Where a new entity goes. Always passed by value.
struct EntitySpawnOptions {
  std::string specifyStage;
  std::string specifyTimeZone;
  std::string specifyLogicRegion;
  // The parent, as an entity or as an id; 0 is none.
  rt::Ref<SWEntity> parent;
  uint32_t parentId = 0;
  EntityParentData parentData;
  rt::Ref<EntityTransformData> transformData;
  // The entity starts with its saving paused.
  bool disablePersistence = false;
  bool ignoreDataBagHashCode = false;

  EntitySpawnOptions ChangeParent(EntityParentData newData, rt::Ref<SWEntity> newParent, uint32_t newParentId) const;
  EntitySpawnOptions ChangeTransform(rt::Ref<EntityTransformData> newData) const;
  void ValidateAndThrow() const;
};

}  // namespace Kestrum::Nimbo::SimWorld
