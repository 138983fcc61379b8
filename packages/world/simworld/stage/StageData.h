#pragma once
#include "saving/keelmoor/KmIdConverter.h"
#include "saving/keelmoor/SerializeRoot.h"
#include "world/simworld/entity/data/EntityData.h"

namespace Kestrum::Nimbo::SimWorld {

// What a stage remembers: the links of its entities by instance id, and which of those placed with the scene are gone.
class StageData : public ObservableRecord, public Keelmoor::DefaultImpl::SerializeRoot {
  RT_OBJECT(StageData)
  using Links = EntityData::ChildLinks;
  using IdList = Keelmoor::ObservableList<uint32_t>;
  rt::Ref<Links> GetPresetEntities() { return GetCollection(_presetEntities); }
  void SetPresetEntities(rt::Ref<Links::Source> links) { SetCollection(_presetEntities, std::move(links)); }
  void TryInitPresetEntities() { TryInit(_presetEntities); }
  rt::Ref<Links> GetCommonEntities() { return GetCollection(_commonEntities); }
  void SetCommonEntities(rt::Ref<Links::Source> links) { SetCollection(_commonEntities, std::move(links)); }
  void TryInitCommonEntities() { TryInit(_commonEntities); }
  rt::Ref<IdList> GetDeletedPresetEntities() { return GetCollection(_deletedPresetEntities); }
  void SetDeletedPresetEntities(SavedCollection<IdList>::Source ids) {
    SetCollection(_deletedPresetEntities, std::move(ids));
  }
  void TryInitDeletedPresetEntities() { TryInit(_deletedPresetEntities); }

  // Takes out what an interrupted move has left in two places, and what was left of a preset entity that is gone. Of
  // two links the one that is nearer to the stage stays; what lay only in the other one comes to the stage. To be
  // called once the record has its serializer.
  void DropDoubledEntities();

  void AfterDeserialize(Keelmoor::Serializer& serializer, Keelmoor::SerializeContext& ctx) override;

 protected:
  void VisitMembers(Pass& pass) override;

 private:
  // Makes missing collections, and takes out repeated ids without saving that.
  void OnAfterDeserialize();

  SavedCollection<Links> _presetEntities{"PresetEntities", true, rt::New<Links::Source>()};
  SavedCollection<Links> _commonEntities{"CommonEntities", true, rt::New<Links::Source>()};
  SavedCollection<IdList> _deletedPresetEntities{"DeletedPresetEntities", false, rt::New<Keelmoor::List<uint32_t>>()};
};

// Names the stored items of entities after their instance ids: 0x1A2B is "1a2b". The world registers it.
class InstanceIdConverter : public Keelmoor::IKmIdConverter<uint32_t> {
  RT_OBJECT(InstanceIdConverter)
  std::string ConvertTo(const uint32_t& value) const override;
  // Returns 0 for an empty text. ArgumentException for a character that is no hexadecimal digit.
  uint32_t ConvertFrom(std::string_view text) const override;
};

}  // namespace Kestrum::Nimbo::SimWorld
