#pragma once
#include "engine/core/Delegate.h"
#include "engine/core/OrderedMap.h"
#include "foundation/plainkit/Logger.h"
#include "foundation/plainkit/ReadOnlyDictionary.h"
#include "world/simworld/entity/EntityGroup.h"

namespace Kestrum::Nimbo::SimWorld {

// The world's living entities by instance id, and sets that sort them into groups.
//
//   auto tall = registry->CreateGroupSet<bool>("Tall", [](const rt::Ref<SWEntity>& ent) { return IsTall(ent); });
//   tall->Refresh(ent);                         when something has changed that decides about its group
//   for (auto [id, ent] : *tall->GetGroup(true)) ...
class EntityRegistry : public rt::Object, public rt::IDisposable {
  RT_OBJECT(EntityRegistry)
  class IGroupSet : public virtual rt::IDisposable {
    RT_INTERFACE(IGroupSet)
    virtual const std::string& GetName() const = 0;
    // Sorts all registered entities anew, or one.
    virtual void Refresh() = 0;
    virtual void Refresh(const rt::Ref<SWEntity>& ent) = 0;
    virtual void RemoveEntity(const rt::Ref<SWEntity>& ent) = 0;
    // Logs where the groups are not what they should be.
    virtual void Validate() = 0;
  };
  // Returns the key of the entity's group; none for an entity that belongs to no group.
  template <class TKey>
  using GroupingDelegate = rt::Delegate<std::optional<TKey>(const rt::Ref<SWEntity>&)>;
  template <class TKey>
  class GroupSet;

  // Returns a new id, never 0. Ids go on counting from one world to the next.
  static uint32_t GenerateId();

  const rt::Ref<EntityGroup>& GetEntities() const { return _entities; }
  rt::Ref<SWEntity> GetEntity(uint32_t instanceId) const { return _entities->Find(instanceId); }
  std::vector<rt::Ref<IGroupSet>> GetAllGroupSets() const;

  // ArgumentNullException for an empty name, ArgumentException for one in use. The set holds all entities from the
  // start, and lives until it or the registry is disposed.
  template <class TKey>
  rt::Ref<GroupSet<TKey>> CreateGroupSet(const std::string& groupSetName, GroupingDelegate<TKey> groupingFn);
  // Returns none when there is no such set. InvalidCastException for one with other keys.
  template <class TKey>
  rt::Ref<GroupSet<TKey>> GetGroupSet(const std::string& groupSetName) const;
  void RemoveGroupSet(const IGroupSet& set);

  // ArgumentException for an id that is registered already.
  void RegisterEntity(const rt::Ref<SWEntity>& ent);
  void UnregisterEntity(const rt::Ref<SWEntity>& ent);
  void Dispose() override;

 private:
  static uint32_t IdOf(const rt::Ref<SWEntity>& ent);
  static void CheckAlive(const rt::Ref<SWEntity>& ent);
  void AddGroupSet(const std::string& name, const rt::Ref<IGroupSet>& set);
  rt::Ref<IGroupSet> FindGroupSet(const std::string& name) const;
  static void LogInvalid(std::string_view format, const rt::Ref<SWEntity>& ent, const std::vector<rt::Box>& arguments);

  const rt::Ref<EntityGroup> _entities = rt::New<EntityGroup>();
  rt::OrderedMap<std::string, rt::Ref<IGroupSet>> _groupSets;
};

template <class TKey>
class EntityRegistry::GroupSet : public rt::Object, public IGroupSet {
 public:
  RT_LOCAL_OBJECT(GroupSet, IGroupSet)
  using Groups = Plainkit::ReadOnlyDictionary<TKey, rt::Ref<EntityGroup>>;
  GroupSet(rt::WeakRef<EntityRegistry> registry, std::string name, GroupingDelegate<TKey> groupingFn)
      : _registry(std::move(registry)), _name(std::move(name)), _groupingFn(std::move(groupingFn)) {
    if (!_groupingFn) throw rt::ArgumentNullException("groupingFn");
  }

  const std::string& GetName() const override { return _name; }
  // A group stays when its last entity has left.
  Groups GetGroups() const { return Groups(_groupDict); }
  // Returns an empty group for a key that no entity has had.
  rt::Ref<EntityGroup> GetGroup(const TKey& key) const {
    static const rt::Ref<EntityGroup> none = rt::New<EntityGroup>();
    return GetGroups().GetValueOrDefault(key, none);
  }

  void Refresh() override {
    Clear();
    const rt::Ref<EntityRegistry> registry = _registry.Lock();
    if (registry.IsNull()) return;
    for (const rt::Ref<SWEntity>& ent : registry->GetEntities()->Copy()) Refresh(ent);
  }
  void Refresh(const rt::Ref<SWEntity>& ent) override {
    CheckAlive(ent);
    const std::optional<TKey> key = _groupingFn(ent);
    const auto mapping = _groupMappings.find(IdOf(ent));
    if (mapping != _groupMappings.end() && mapping->second == key) return;
    RemoveEntity(ent);
    if (!key) return;
    rt::Ref<EntityGroup>& group = _groupDict[*key];
    if (group.IsNull()) group = rt::New<EntityGroup>();
    _groupMappings.emplace(IdOf(ent), *key);
    group->Add(IdOf(ent), ent);
  }
  void RemoveEntity(const rt::Ref<SWEntity>& ent) override {
    if (ent.IsNull()) return;
    const auto mapping = _groupMappings.find(IdOf(ent));
    if (mapping == _groupMappings.end()) return;
    const rt::Ref<EntityGroup> group = GetGroup(mapping->second);
    _groupMappings.erase(mapping);
    group->Remove(IdOf(ent));
  }
  void Validate() override;
  void Dispose() override {
    if (const rt::Ref<EntityRegistry> registry = _registry.Lock(); !registry.IsNull()) registry->RemoveGroupSet(*this);
    Clear();
  }

 private:
  void Clear() {
    _groupMappings.clear();
    for (auto& [key, group] : std::exchange(_groupDict, {})) group->Clear();
  }

  const rt::WeakRef<EntityRegistry> _registry;
  const std::string _name;
  const GroupingDelegate<TKey> _groupingFn;
  rt::OrderedMap<TKey, rt::Ref<EntityGroup>> _groupDict;
  std::unordered_map<uint32_t, TKey> _groupMappings;  // by instance id, the key of the one group that holds the entity
};

template <class TKey>
rt::Ref<EntityRegistry::GroupSet<TKey>> EntityRegistry::CreateGroupSet(const std::string& groupSetName,
                                                                       GroupingDelegate<TKey> groupingFn) {
  auto set = rt::New<GroupSet<TKey>>(this, groupSetName, std::move(groupingFn));
  AddGroupSet(groupSetName, set);
  set->Refresh();
  return set;
}

template <class TKey>
rt::Ref<EntityRegistry::GroupSet<TKey>> EntityRegistry::GetGroupSet(const std::string& groupSetName) const {
  const rt::Ref<IGroupSet> found = FindGroupSet(groupSetName);
  const rt::Ref<GroupSet<TKey>> set = rt::Cast<GroupSet<TKey>>(found);
  if (!found.IsNull() && set.IsNull())
    throw rt::InvalidCastException("GroupSet with name: " + groupSetName +
                                   " is type: " + std::string(found.GetObject()->GetType().GetFullName()) +
                                   " but not " + std::string(GroupSet<TKey>::StaticType().GetFullName()));
  return set;
}

template <class TKey>
void EntityRegistry::GroupSet<TKey>::Validate() {
  for (const auto& [id, key] : std::unordered_map(_groupMappings)) {
    const rt::Ref<EntityGroup>* group = GetGroups().TryGetValue(key);
    if (!group) continue;
    const rt::Ref<SWEntity> ent = (*group)->Find(id);
    if (ent.IsNull()) {
      LogInvalid("[GroupSet {0}] 当前Entity {1} 不在名为 {2} 的group中", nullptr, {_name, id, key});
      continue;
    }
    const std::optional<TKey> now = _groupingFn(ent);
    if (!now)
      LogInvalid("[GroupSet {0}] 当前Entity {1} 的计算后被遗弃, 但当前还存在于GroupSet中", ent, {_name, id});
    else if (!(*now == key))
      LogInvalid("[GroupSet {0}] 当前Entity {1} 的计算后的GroupKey为 {2}, 和当前的key {3} 不符", ent,
                 {_name, id, *now, key});
  }
  size_t sum = 0;
  for (const auto& [key, group] : _groupDict) sum += group->size();
  if (sum != _groupMappings.size())
    LogInvalid("[GroupSet {0}] 当前GroupSet的GroupMappings数量 {1} 和所有Groups的总数 {2} 不一致", nullptr,
               {_name, _groupMappings.size(), sum});
}

}  // namespace Kestrum::Nimbo::SimWorld
