/*
 * Keeps the registered entities by instance id, together with named group sets that follow them.
 * Registering adds an entity to the main group and then lets each set refresh its view of it;
 * unregistering removes it in the same order. Ids are read from the entity both times, so an id
 * must not change while its entity is registered.
 */
#include "world/simworld/entity/EntityRegistry.h"

#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/time-zone/IdGenerator.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityRegistry, RT_BASES(rt::IDisposable));
RT_CLASS(EntityRegistry::IGroupSet, RT_BASES(rt::IDisposable));

uint32_t EntityRegistry::GenerateId() {
  static IdGenerator generator;
  // 0 means "no entity" in places such as GetParentId, so a 0 is passed over for the next number.
  const uint32_t id = generator.GenerateId();
  return id != 0 ? id : generator.GenerateId();
}

std::vector<rt::Ref<EntityRegistry::IGroupSet>> EntityRegistry::GetAllGroupSets() const {
  std::vector<rt::Ref<IGroupSet>> sets;
  // The copy lets callers loop over the sets while the map itself changes, and keeps each set
  // alive meanwhile.
  for (const auto& [name, set] : _groupSets) sets.push_back(set);
  return sets;
}

void EntityRegistry::AddGroupSet(const std::string& name, const rt::Ref<IGroupSet>& set) {
  if (name.empty()) throw rt::ArgumentNullException("groupSetName");
  if (!_groupSets.insert(name, set)) throw rt::ArgumentException("GroupSet with name " + name + " already exists.");
}

rt::Ref<EntityRegistry::IGroupSet> EntityRegistry::FindGroupSet(const std::string& name) const {
  if (name.empty()) throw rt::ArgumentNullException("groupSetName");
  const auto found = _groupSets.find(name);
  return found == _groupSets.end() ? nullptr : found->second;
}

void EntityRegistry::RemoveGroupSet(const IGroupSet& set) {
  const auto found = _groupSets.find(set.GetName());
  // The name alone is not enough: a set that was refused because its name was taken must not
  // remove the holder of that name.
  if (found != _groupSets.end() && found->second.Get() == &set) _groupSets.erase(found);
}

uint32_t EntityRegistry::IdOf(const rt::Ref<SWEntity>& ent) { return ent->GetInstanceId(); }

void EntityRegistry::CheckAlive(const rt::Ref<SWEntity>& ent) {
  if (!ent) throw rt::ArgumentNullException("ent");
}

void EntityRegistry::RegisterEntity(const rt::Ref<SWEntity>& ent) {
  CheckAlive(ent);
  // Comes before the sets are told, so a refused entity does not reach them.
  if (!_entities->Add(IdOf(ent), ent))
    throw rt::ArgumentException(fmt::format("an entity with the id {} is registered already", IdOf(ent)));
  for (const rt::Ref<IGroupSet>& set : GetAllGroupSets()) set->Refresh(ent);
}

void EntityRegistry::UnregisterEntity(const rt::Ref<SWEntity>& ent) {
  // One that was refused for its id must not take the other away.
  if (ent.IsNull() || !(GetEntity(IdOf(ent)) == ent)) return;
  // `ent` may refer to an entry that the removal takes away; this reference keeps the entity alive
  // until the last set has dropped it.
  const rt::Ref<SWEntity> kept = ent;
  _entities->Remove(IdOf(kept));
  for (const rt::Ref<IGroupSet>& set : GetAllGroupSets()) set->RemoveEntity(kept);
}

void EntityRegistry::Dispose() {
  _entities->Clear();
  _groupSets.clear();
}

void EntityRegistry::LogInvalid(std::string_view format, const rt::Ref<SWEntity>& ent,
                                const std::vector<rt::Box>& arguments) {
  GetWorldLogger()->Error(ent, format, arguments);
}

}  // namespace Kestrum::Nimbo::SimWorld
