#pragma once
#include "engine/core/Enum.h"
#include "engine/core/OrderedMap.h"
#include "world/simworld/entity/ControllerConf.h"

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

// Which data bag keeps an entity's record, and who else may use it.
class SaveToDataBagConf : public rt::Object {
  RT_OBJECT(SaveToDataBagConf)
  RecordText dataBagId;
  // Only the newest pointer to the bag can bring its entity back.
  bool ensureUniqueness = false;
  // Entities of another kind share the bag when their code equals its own.
  bool useCustomShareCode = false;
  RecordText customShareCode;

  // NullReferenceException without an id.
  void ValidateAndThrow() const;
};

// How an entity is saved.
class EntityPersistenceConf : public rt::Object {
  RT_OBJECT(EntityPersistenceConf)
  enum class Mode : uint8_t { Off = 0, Normal = 1, DataBag = 2 };
  // Whether the entity may go to a stage that keeps nothing.
  enum class ThinStagePolicy : uint8_t { Accept = 0, Deny = 1 };
  RT_NESTED_ENUM(Mode, Off, Normal, DataBag)
  RT_NESTED_ENUM(ThinStagePolicy, Accept, Deny)

  Mode mode = Mode::Off;
  rt::Ref<SaveToDataBagConf> dataBagConf = rt::New<SaveToDataBagConf>();
  ThinStagePolicy policyOnThinStage = ThinStagePolicy::Accept;

  bool DontCareThinStage() const { return mode != Mode::Normal || policyOnThinStage != ThinStagePolicy::Deny; }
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
