#pragma once
#include "engine/core/OrderedMap.h"
#include "world/simworld/entity/ControllerConf.h"
#include "world/simworld/entity/EntityPersistenceConf.h"

namespace Kestrum::Nimbo::SimWorld {

// Texts that authors attach to a kind of entity.
class EntityMetadata : public rt::Object {
  RT_OBJECT(EntityMetadata)
  // Returns none for a missing key.
  RecordText Get(const std::string& key) const;
  // Returns false for a missing key, and then leaves `value` alone.
  bool TryGetValue(const std::string& key, RecordText& value) const;

 private:
  std::optional<rt::OrderedMap<std::string, RecordText>> _dict = rt::OrderedMap<std::string, RecordText>();
};

// The configuration of an entity: what it is, what it can do and how it reacts. Every entity has one of its own, since
// the records below it keep their entity's controllers. Authors write it on the entity:
//
//   Kestrum.Nimbo.SimWorld.SWEntity
//     _entityId: cup
//     entityConf:
//       initState: Settle
//       persistenceConf: {mode: Normal}
//       _sections:
//         - !Kestrum.Nimbo.SimWorld.EntityLayerConf
//           useCustomLayer: true
//           customLayer: 8
class EntityConf : public rt::Object, public virtual IDataDriven {
  RT_OBJECT(EntityConf)
  RecordText category;
  RecordText type;
  RecordList<RecordText> tags = std::vector<RecordText>();
  rt::Ref<EntityMetadata> metadata = rt::New<EntityMetadata>();
  RecordText initState = "Settle";
  RecordList<rt::Ref<EntityReactionConf>> reactions = std::vector<rt::Ref<EntityReactionConf>>();
  rt::Ref<EntityPersistenceConf> persistenceConf = rt::New<EntityPersistenceConf>();
  EntityRaycastPriority raycastPriority = EntityRaycastPriority::Normal;
  int32_t priorityOffset = 0;

  // Some may be absent.
  const std::vector<rt::Ref<IEntityConfSection>>& GetSections() const { return OrEmpty(_sections); }
  void AddSection(rt::Ref<IEntityConfSection> section);
  // Returns the first section of that class, or none.
  template <class T>
  rt::Ref<T> GetSection() const {
    for (const auto& section : GetSections())
      if (rt::Ref<T> found = rt::Cast<T>(section)) return found;
    return nullptr;
  }

  void MembersToDrive(DrivenMembers& members) override;

 private:
  RecordList<rt::Ref<IEntityConfSection>> _sections = std::vector<rt::Ref<IEntityConfSection>>();
};

}  // namespace Kestrum::Nimbo::SimWorld
