#pragma once
#include <unordered_map>
#include <vector>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// Entities by their instance ids, in no promised order. The registry keeps its groups up to date.
//
//   for (auto [id, entity] : *registry->GetEntities()) ...
//
// A walk keeps the group and the entity that it is at. One during which an entity comes or goes ends with an
// InvalidOperationException: whoever may cause that walks Copy().
class EntityGroup : public rt::Object {
  using Entry = std::pair<uint32_t, rt::Ref<SWEntity>>;

 public:
  RT_LOCAL_OBJECT(EntityGroup)
  class Iterator {
   public:
    explicit Iterator(rt::Ref<const EntityGroup> group) : _group(std::move(group)), _version(_group->_version) {}
    Entry operator*() const { return _group->_entries[_index]; }
    Iterator& operator++() {
      if (_group->_version != _version) throw rt::InvalidOperationException("the entities have changed during a walk");
      ++_index;
      return *this;
    }
    bool operator==(std::default_sentinel_t) const { return _index >= _group->_entries.size(); }

   private:
    rt::Ref<const EntityGroup> _group;
    size_t _index = 0;
    uint32_t _version;
  };
  Iterator begin() const { return Iterator(this); }
  std::default_sentinel_t end() const { return {}; }

  size_t size() const { return _entries.size(); }
  bool Contains(uint32_t instanceId) const { return _places.contains(instanceId); }
  // Returns none for an id that is not in the group.
  rt::Ref<SWEntity> Find(uint32_t instanceId) const;
  std::vector<rt::Ref<SWEntity>> Copy() const;

 private:
  friend class EntityRegistry;
  // Returns false, and changes nothing, for an id that is there already.
  bool Add(uint32_t instanceId, rt::Ref<SWEntity> entity);
  bool Remove(uint32_t instanceId);
  void Clear();

  std::vector<Entry> _entries;
  std::unordered_map<uint32_t, size_t> _places;
  uint32_t _version = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
