#include "world/simworld/entity/data/EntityPropertyData.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityPropertyData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _stringProps.source).As("_stringProps"), STOWBIN_FIELD(1, _intProps.source).As("_intProps"),
         STOWBIN_FIELD(2, _floatProps.source).As("_floatProps"), STOWBIN_FIELD(3, _boolProps.source).As("_boolProps"),
         STOWBIN_FIELD(4, _otherProps.source).As("_otherProps"));

namespace {

template <class T>
SavedCollection<EntityPropertyData::Map<T>> Empty(const char* name) {
  return {name, false, rt::New<Keelmoor::Dictionary<std::string, T>>()};
}

}  // namespace

EntityPropertyData::EntityPropertyData()
    : _stringProps(Empty<RecordText>("StringProps")),
      _intProps(Empty<int32_t>("IntProps")),
      _floatProps(Empty<float>("FloatProps")),
      _boolProps(Empty<bool>("BoolProps")),
      _otherProps(Empty<rt::Box>("OtherProps")) {}

rt::Ref<EntityPropertyData::Map<RecordText>> EntityPropertyData::GetStringProps() {
  return GetCollection(_stringProps);
}
rt::Ref<EntityPropertyData::Map<int32_t>> EntityPropertyData::GetIntProps() { return GetCollection(_intProps); }
rt::Ref<EntityPropertyData::Map<float>> EntityPropertyData::GetFloatProps() { return GetCollection(_floatProps); }
rt::Ref<EntityPropertyData::Map<bool>> EntityPropertyData::GetBoolProps() { return GetCollection(_boolProps); }
rt::Ref<EntityPropertyData::Map<rt::Box>> EntityPropertyData::GetOtherProps() { return GetCollection(_otherProps); }
void EntityPropertyData::SetStringProps(Source<RecordText> map) { SetCollection(_stringProps, std::move(map)); }
void EntityPropertyData::SetIntProps(Source<int32_t> map) { SetCollection(_intProps, std::move(map)); }
void EntityPropertyData::SetFloatProps(Source<float> map) { SetCollection(_floatProps, std::move(map)); }
void EntityPropertyData::SetBoolProps(Source<bool> map) { SetCollection(_boolProps, std::move(map)); }
void EntityPropertyData::SetOtherProps(Source<rt::Box> map) { SetCollection(_otherProps, std::move(map)); }
void EntityPropertyData::TryInitStringProps() { TryInit(_stringProps); }
void EntityPropertyData::TryInitIntProps() { TryInit(_intProps); }
void EntityPropertyData::TryInitFloatProps() { TryInit(_floatProps); }
void EntityPropertyData::TryInitBoolProps() { TryInit(_boolProps); }
void EntityPropertyData::TryInitOtherProps() { TryInit(_otherProps); }

}  // namespace Kestrum::Nimbo::SimWorld
