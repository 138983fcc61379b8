/*
 * Describes the records of an entity's configuration to the serializer, each field under a number,
 * and holds their few methods. These look up metadata, add sections, name the records to drive and
 * check the data bag's settings.
 */
#include "world/simworld/entity/EntityConf.h"

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/automations/EntityReactions.h"

namespace Kestrum::Nimbo::SimWorld {

// The tags of the sections, which stand beside the records:
//   0 ActionsOnReadyConf       5 EntityTouchConf        10 PossibleInteractionsGroupConf
//   1 DragHoverDetectionConf   6 EntityWrapperConf      11 SlotGroupConf
//   2 Entity3DPhantomConf      7 InteractorStore        12 TransformRegulationConf
//   3 EntityCraftingConf       8 LifeLikeRigidbodyConf  13 EntityLayerConf
//   4 EntitySpawningGroupConf  9 MatterContainerGroupConf
// What is marked as serializable lets go of its entity when that is destroyed.
RT_CLASS(IEntityConfSection, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute), RT_MARK(rt::Serializable));
RT_CLASS(IAfterSectionDataDriven, RT_BASES(IEntityConfSection));
RT_CLASS(EntityMetadata, STOWBIN_RECORD, STOWBIN_FIELD(0, _dict));
RT_CLASS(EntityConf, RT_BASES(IDataDriven), STOWBIN_RECORD, RT_MARK(rt::Serializable), STOWBIN_FIELD(0, category),
         STOWBIN_FIELD(1, type), STOWBIN_FIELD(2, tags), STOWBIN_FIELD(3, metadata), STOWBIN_FIELD(4, initState),
         STOWBIN_FIELD(5, _sections), STOWBIN_FIELD(6, reactions).With(Stowbin::Array),
         STOWBIN_FIELD(7, persistenceConf), STOWBIN_FIELD(8, raycastPriority), STOWBIN_FIELD(9, priorityOffset));
RT_CLASS(SaveToDataBagConf, STOWBIN_RECORD, STOWBIN_FIELD(0, dataBagId), STOWBIN_FIELD(1, useCustomShareCode),
         STOWBIN_FIELD(2, customShareCode), STOWBIN_FIELD(3, ensureUniqueness));
RT_CLASS(EntityPersistenceConf, STOWBIN_RECORD, STOWBIN_FIELD(0, mode), STOWBIN_FIELD(3, dataBagConf),
         STOWBIN_FIELD(4, policyOnThinStage));

// An unknown key gives a default RecordText, because TryGetValue leaves `value` untouched on a
// miss. Call TryGetValue to tell a missing key from a stored default.
RecordText EntityMetadata::Get(const std::string& key) const {
  RecordText value;
  TryGetValue(key, value);
  return value;
}

bool EntityMetadata::TryGetValue(const std::string& key, RecordText& value) const {
  if (!_dict) return false;
  auto found = _dict->find(key);
  if (found == _dict->end()) return false;
  value = found->second;
  return true;
}

void EntityConf::AddSection(rt::Ref<IEntityConfSection> section) {
  // The list is absent until the first section is added, so it has to be made before the push.
  if (!_sections) _sections.emplace();
  _sections->push_back(std::move(section));
}

// Sections and the triggers of reactions are left out because Assemble drives them itself. Listed
// here, they would be driven twice, and a CreateEntityControllerBase among them would throw at its
// second SetController.
void EntityConf::MembersToDrive(DrivenMembers& members) { members.Add(persistenceConf); }

void SaveToDataBagConf::ValidateAndThrow() const {
  // OrEmpty makes an absent id count as an empty one, so both throw.
  if (OrEmpty(dataBagId).empty()) throw rt::NullReferenceException("dataBagId为空");
}

}  // namespace Kestrum::Nimbo::SimWorld
