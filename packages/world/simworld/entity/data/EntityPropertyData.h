#pragma once
#include "engine/core/Box.h"
#include "world/simworld/Fwd.h"
#include "world/simworld/entity/data/ObservableRecord.h"

namespace Kestrum::Nimbo::SimWorld {

// The saved values of an entity's properties, by name. A getter gives none where the stored record has no such map.
class EntityPropertyData : public ObservableRecord {
  RT_OBJECT(EntityPropertyData)
  template <class T>
  using Map = Keelmoor::ObservableDictionary<std::string, T>;
  template <class T>
  using Source = rt::Ref<Keelmoor::Dictionary<std::string, T>>;
  EntityPropertyData();

  rt::Ref<Map<RecordText>> GetStringProps();
  rt::Ref<Map<int32_t>> GetIntProps();
  rt::Ref<Map<float>> GetFloatProps();
  rt::Ref<Map<bool>> GetBoolProps();
  // Values of other kinds. A save takes truth values, numbers, texts, dates, vectors, rotations and colours.
  rt::Ref<Map<rt::Box>> GetOtherProps();
  void SetStringProps(Source<RecordText> map);
  void SetIntProps(Source<int32_t> map);
  void SetFloatProps(Source<float> map);
  void SetBoolProps(Source<bool> map);
  void SetOtherProps(Source<rt::Box> map);
  void TryInitStringProps();
  void TryInitIntProps();
  void TryInitFloatProps();
  void TryInitBoolProps();
  void TryInitOtherProps();

 private:
  SavedCollection<Map<RecordText>> _stringProps;
  SavedCollection<Map<int32_t>> _intProps;
  SavedCollection<Map<float>> _floatProps;
  SavedCollection<Map<bool>> _boolProps;
  SavedCollection<Map<rt::Box>> _otherProps;
};

}  // namespace Kestrum::Nimbo::SimWorld
