/*
 * Gives a data bag its codes, id and root entity, and ties its loading to a serializer handed in
 * from outside. The id is not among the stored fields, so loaded data has to be given it again.
 */
#include "world/simworld/serializing/DataBagData.h"

#include "engine/core/Describe.h"
#include "engine/math/Random.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "scripting/quilox/core/Util.h"
#include "world/simworld/entity/EntityConf.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(DataBagData, RT_BASES(ObservableRecord, ISavePausable, Keelmoor::DefaultImpl::SerializeRoot), STOWBIN_RECORD,
         RT_MARK(Keelmoor::SavableAttribute), RT_MARK(Keelmoor::IsRootObject), STOWBIN_FIELD(1, _rootEntityData),
         STOWBIN_FIELD(2, _hashCode), STOWBIN_FIELD(3, _shareCode));
RT_CLASS(DataBag);

// Drawn at random and not worked out from the contents, so it can't tell whether two bags are
// equal.
void DataBagData::UpdateHashCode() { SetHashCode(rt::Random::Range(INT32_MIN, INT32_MAX)); }

// Once an id is set, a second call throws even with the same id.
void DataBagData::SetId(std::string id) {
  if (!_id.empty()) throw rt::InvalidOperationException("id不允许重复赋值");
  _id = std::move(id);
}

// Also false without a serializer, as after DataBagKeelmoor::Dispose.
bool DataBagData::WasRestored() const {
  auto store = rt::Cast<SimWorldKmSerializer>(GetSerializer());
  return store && store->WasRestored(GetKmId());
}

void DataBagData::InitEntityData(const rt::Ref<SaveToDataBagConf>& conf, rt::Ref<EntityData> data) {
  // Tested before the share code is set, so a refused call changes nothing.
  if (_rootEntityData) throw rt::InvalidOperationException("RootEntityData不允许重复赋值");
  SetShareCode(conf->useCustomShareCode ? conf->customShareCode : Quillfox::Util::GenerateId());
  SetRootEntityData(std::move(data));
}

DataBagKeelmoor::DataBagKeelmoor(std::string bagId, rt::Ref<SimWorldKmSerializer> serializer)
    : SimWorldKeelmoor(std::move(bagId), std::move(serializer)) {
  SetDataLoadedCallbacks({rt::WeakRef(this), &DataBagKeelmoor::NameData},
                         {rt::WeakRef(this), &DataBagKeelmoor::NameDataAsync});
}

// The throw comes first in the comma expression, so the base is never built; bagId only gives the
// expression its type.
DataBagKeelmoor::DataBagKeelmoor(const std::string& bagId)
    : SimWorldKeelmoor((throw rt::NotSupportedException("A data bag has no container of its own."), bagId)) {}

rt::Task<> DataBagKeelmoor::NameDataAsync() {
  NameData();
  return rt::Task<>::Completed();
}

void DataBagKeelmoor::Dispose() {
  // Keeps the object alive to the end, in case Release() drops the last other reference.
  rt::Ref self(this);
  Release();
  if (GetData()) GetData()->SetSerializer(nullptr);
}

}  // namespace Kestrum::Nimbo::SimWorld
