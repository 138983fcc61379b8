/*
 * Keeps entities in a dense vector, with a map from id to index beside it, so that finding, adding
 * and removing need no search through the list. Each change raises _version, by which a walk
 * notices it.
 */
#include "world/simworld/entity/EntityGroup.h"

namespace Kestrum::Nimbo::SimWorld {

rt::Ref<SWEntity> EntityGroup::Find(uint32_t instanceId) const {
  const auto place = _places.find(instanceId);
  return place == _places.end() ? nullptr : _entries[place->second].second;
}

std::vector<rt::Ref<SWEntity>> EntityGroup::Copy() const {
  std::vector<rt::Ref<SWEntity>> entities;
  entities.reserve(_entries.size());
  for (const Entry& entry : _entries) entities.push_back(entry.second);
  return entities;
}

bool EntityGroup::Add(uint32_t instanceId, rt::Ref<SWEntity> entity) {
  if (!_places.emplace(instanceId, _entries.size()).second) return false;
  _entries.emplace_back(instanceId, std::move(entity));
  ++_version;
  return true;
}

bool EntityGroup::Remove(uint32_t instanceId) {
  const auto place = _places.find(instanceId);
  if (place == _places.end()) return false;
  // The last one fills the gap. What leaves dies when all is in order again.
  std::swap(_entries[place->second], _entries.back());
  // The moved entry needs its new index: removing A from [A, B, C] leaves [C, B], with C's index
  // going from 2 to 0. For the last entry the swap changes nothing.
  _places[_entries[place->second].first] = place->second;
  const Entry leaving = std::move(_entries.back());
  _entries.pop_back();
  _places.erase(instanceId);
  ++_version;
  return true;
}

void EntityGroup::Clear() {
  const std::vector<Entry> leaving = std::exchange(_entries, {});
  _places.clear();
  ++_version;
}

}  // namespace Kestrum::Nimbo::SimWorld
