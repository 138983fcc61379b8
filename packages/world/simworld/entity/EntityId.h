#pragma once
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// Names a kind of entity, as a key: a missing variant is the same as an empty one.
struct EntityId {
  RecordText Id;
  RecordText Variant;
  bool operator==(const EntityId& other) const { return Id == other.Id && OrEmpty(Variant) == OrEmpty(other.Variant); }
  size_t GetHashCode() const {
    const std::hash<std::string> hash;
    return hash(OrEmpty(Id)) * 31 + hash(OrEmpty(Variant));
  }
};

}  // namespace Kestrum::Nimbo::SimWorld

template <>
struct std::hash<Kestrum::Nimbo::SimWorld::EntityId> {
  size_t operator()(const Kestrum::Nimbo::SimWorld::EntityId& id) const { return id.GetHashCode(); }
};
