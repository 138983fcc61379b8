#pragma once
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/serializing/SimWorldKeelmoor.h"

namespace Kestrum::Nimbo::SimWorld {

// A data bag: keeps the record of one entity outside every stage, for whoever has the bag's id.
class DataBagData : public ObservableRecord,
                    public virtual ISavePausable,
                    public ::Keelmoor::DefaultImpl::SerializeRoot {
  RT_OBJECT(DataBagData)
  rt::Ref<EntityData> GetRootEntityData() { return GetRecord(_rootEntityData, "RootEntityData"); }
  void SetRootEntityData(rt::Ref<EntityData> data) { SetRecord(_rootEntityData, std::move(data), "RootEntityData"); }
  // Changes with each entity that a unique pointer to the bag has brought back, so that older pointers do not fit.
  int32_t GetHashCode() const { return _hashCode; }
  void SetHashCode(int32_t code) { SetValue(_hashCode, code, "HashCode"); }
  void UpdateHashCode();
  const RecordText& GetShareCode() const { return _shareCode; }
  void SetShareCode(RecordText code) { SetValue(_shareCode, std::move(code), "ShareCode"); }
  const std::string& GetId() const { return _id; }
  // InvalidOperationException for a second one.
  void SetId(std::string id);
  // Tells whether the bag came from a backup, and may be older than the pointers to it.
  bool WasRestored() const;
  // The entity's record lies inside, so its controller decides for the whole bag.
  bool GetPaused() const override { return _rootEntityData && _rootEntityData->IsHeldUp(); }

  // Puts the entity's record into an empty bag. InvalidOperationException for one that has a record.
  void InitEntityData(const rt::Ref<SaveToDataBagConf>& conf, rt::Ref<EntityData> data);

 protected:
  void VisitMembers(Pass& pass) override { pass.Inside(_rootEntityData, "RootEntityData"); }

 private:
  rt::Ref<EntityData> _rootEntityData;
  int32_t _hashCode = 0;
  RecordText _shareCode;
  std::string _id;
};

// A bag's record with its id, for games to pass around.
class DataBag : public rt::Object {
  RT_OBJECT(DataBag)
  explicit DataBag(rt::Ref<DataBagData> data) : _data(std::move(data)) {}
  const std::string& GetId() const { return _data->GetKmId(); }

 private:
  rt::Ref<DataBagData> _data;
};

// The root of one bag in the container that all bags share.
class DataBagKeelmoor : public SimWorldKeelmoor<DataBagData> {
  RT_LOCAL_OBJECT(DataBagKeelmoor, SimWorldKeelmoor<DataBagData>)
  DataBagKeelmoor(std::string bagId, rt::Ref<SimWorldKmSerializer> serializer);
  // NotSupportedException: a bag has no container of its own.
  explicit DataBagKeelmoor(const std::string& bagId);
  // Leaves the container open, and has the record write no more.
  void Dispose() override;

 private:
  void NameData() { GetData()->SetId(GetId()); }
  rt::Task<> NameDataAsync();
};

}  // namespace Kestrum::Nimbo::SimWorld
