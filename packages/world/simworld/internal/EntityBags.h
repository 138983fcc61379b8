#pragma once
#include "world/simworld/entity/data/EntityLinks.h"

// Entities whose records lie in data bags.
namespace Kestrum::Nimbo::SimWorld::EntityBags {

// Has the entity's persistence controller hold its bag, and returns the record that lies there. A new bag gets the one
// that the entity brings along, or a fresh one.
// Returns none for an entity that must not use the bag.
rt::Ref<EntityData> Load(const rt::Ref<SWEntity>& entity);
// Returns the record that the link leads to, be it in a data bag, or none.
rt::Ref<EntityData> Follow(EntityChildData& link);
// Returns a pointer with the bag's present code, or none when the entity's record lies in no bag.
std::optional<DataBagPointerData> GetPointer(const rt::Ref<SWEntity>& entity);

}  // namespace Kestrum::Nimbo::SimWorld::EntityBags
