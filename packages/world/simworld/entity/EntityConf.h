#pragma once
#include "engine/core/OrderedMap.h"
#include "world/simworld/entity/ControllerConf.h"

namespace Kestrum::Nimbo::SimWorld {

// Texts that authors attach to a kind of entity.
class EntityMetadata : public rt::Object {
  RT_OBJECT(EntityMetadata)
  // Returns none for a missing key.
  RecordText Get(const std::string& key) const;
  bool TryGetValue(const std::string& key, std::string& value) const;

 private:
  rt::OrderedMap<std::string, RecordText> _dict;
};

// The configuration of an entity: what it is, what it can do and how it reacts. Every entity has one of its own, since
// the records below it keep their entity's controllers.
class EntityConf : public rt::Object, public virtual IDataDriven {
  RT_OBJECT(EntityConf)
  EntityConf();

  RecordText category;
  RecordText type;
  std::vector<RecordText> tags;
  rt::Ref<EntityMetadata> metadata;
  RecordText initState = "Settle";
  std::vector<rt::Ref<EntityReactionConf>> reactions;
  rt::Ref<EntityPersistenceConf> persistenceConf;
  EntityRaycastPriority raycastPriority = EntityRaycastPriority::Normal;
  int32_t priorityOffset = 0;

  const std::vector<rt::Ref<IEntityConfSection>>& GetSections() const { return _sections; }
  void AddSection(rt::Ref<IEntityConfSection> section) { _sections.push_back(std::move(section)); }
  // Returns the first section of that class, or none.
  template <class T>
  rt::Ref<T> GetSection() const {
    for (const auto& section : _sections)
      if (rt::Ref<T> found = rt::Cast<T>(section)) return found;
    return nullptr;
  }

  void MembersToDrive(DrivenMembers& members) override;

 private:
  std::vector<rt::Ref<IEntityConfSection>> _sections;
};

}  // namespace Kestrum::Nimbo::SimWorld
