#pragma once
#include "world/simworld/entity/data/EntityLinks.h"

// Entities whose records lie in data bags.
namespace Kestrum::Nimbo::SimWorld::EntityBags {

// Has the entity's persistence controller hold its bag. An empty one gets the record that was found of the entity, or a
// fresh one. Returns the found record, else the one that lies in the bag, or none for an entity that must not use that.
rt::Ref<EntityData> Load(const rt::Ref<SWEntity>& entity, rt::Ref<EntityData> record);
// Returns the record that the link leads to, be it in a data bag, or none.
rt::Ref<EntityData> Follow(EntityChildData& link);
// Returns a pointer with the bag's present code, or none when the entity's record lies in no bag.
std::optional<DataBagPointerData> GetPointer(const rt::Ref<SWEntity>& entity);

}  // namespace Kestrum::Nimbo::SimWorld::EntityBags
