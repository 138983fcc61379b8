#pragma once
#include "saving/keelmoor/SerializeRoot.h"
#include "world/simworld/entity/data/EntityData.h"

namespace Kestrum::Nimbo::SimWorld {

// What a stage remembers: the links of its entities by instance id, and which of those placed with the scene are gone.
class StageData : public ObservableRecord, public Keelmoor::DefaultImpl::SerializeRoot {
  RT_OBJECT(StageData)
  using Links = EntityData::ChildLinks;
  using IdList = Keelmoor::ObservableList<uint32_t>;
  StageData();

  rt::Ref<Links> GetPresetEntities();
  void SetPresetEntities(rt::Ref<Links::Source> links);
  void TryInitPresetEntities();
  rt::Ref<Links> GetCommonEntities();
  void SetCommonEntities(rt::Ref<Links::Source> links);
  void TryInitCommonEntities();
  rt::Ref<IdList> GetDeletedPresetEntities();
  void SetDeletedPresetEntities(SavedCollection<IdList>::Source ids);
  void TryInitDeletedPresetEntities();

  // Takes out what an interrupted move has left in two places, and what was left of a preset entity that is gone. Of two
  // links the one that is nearer to the stage stays; what lay only in the other one comes to the stage. To be called once
  // the record has its serializer.
  void DropDoubledEntities();

  void AfterDeserialize(Keelmoor::Serializer& serializer, Keelmoor::SerializeContext& ctx) override;

 protected:
  void VisitMembers(Pass& pass) override;

 private:
  // Makes missing collections, and takes out repeated ids without saving that.
  void OnAfterDeserialize();

  SavedCollection<Links> _presetEntities, _commonEntities;
  SavedCollection<IdList> _deletedPresetEntities;
};

}  // namespace Kestrum::Nimbo::SimWorld
