#pragma once
#include "world/simworld/entity/data/EntityData.h"

// What is saved of an entity's matter.
namespace Kestrum::Nimbo::SimWorld::Matters {

class MatterContainerData : public ObservableRecord {
  RT_OBJECT(MatterContainerData)
  // Absent or empty in an empty container.
  const RecordText& GetMatterId() const { return _matterId; }
  void SetMatterId(RecordText id) { SetValue(_matterId, std::move(id), "MatterId"); }
  int32_t GetAmount() const { return _amount; }
  void SetAmount(int32_t amount) { SetValue(_amount, amount, "Amount"); }

 private:
  RecordText _matterId;
  int32_t _amount = 0;
};

class MatterContainerSectionData : public ObservableRecord, public virtual IEntityDataSection {
  RT_OBJECT(MatterContainerSectionData)
  using List = Keelmoor::List<rt::Ref<MatterContainerData>>;
  using DataList = Keelmoor::ObservableListSavable<rt::Ref<MatterContainerData>>;
  // One item for each container, in their order. Returns none where the stored record has no list.
  rt::Ref<DataList> GetDataList() { return GetCollection(_dataList); }
  void SetDataList(rt::Ref<List> list) { SetCollection(_dataList, std::move(list)); }

 private:
  SavedCollection<DataList> _dataList{"DataList", false, rt::New<List>()};
};

}  // namespace Kestrum::Nimbo::SimWorld::Matters
