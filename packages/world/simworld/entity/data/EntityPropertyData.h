/*
 * Keeps five maps from property names to values, split by the kind of value, and hands them out as
 * observable wrappers. A getter makes the wrapper around the plain dictionary at its first use and
 * links it to this record, so that later changes in the map reach the record and its owners. A
 * setter swaps the dictionary below the same wrapper, so a wrapper that a caller holds goes on
 * showing the current map.
 */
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
  rt::Ref<Map<RecordText>> GetStringProps() { return GetCollection(_stringProps); }
  rt::Ref<Map<int32_t>> GetIntProps() { return GetCollection(_intProps); }
  rt::Ref<Map<float>> GetFloatProps() { return GetCollection(_floatProps); }
  rt::Ref<Map<bool>> GetBoolProps() { return GetCollection(_boolProps); }
  // Values of other kinds. A save takes truth values, numbers, texts, dates, vectors, rotations and colours.
  rt::Ref<Map<rt::Box>> GetOtherProps() { return GetCollection(_otherProps); }
  void SetStringProps(Source<RecordText> map) { SetCollection(_stringProps, std::move(map)); }
  void SetIntProps(Source<int32_t> map) { SetCollection(_intProps, std::move(map)); }
  void SetFloatProps(Source<float> map) { SetCollection(_floatProps, std::move(map)); }
  void SetBoolProps(Source<bool> map) { SetCollection(_boolProps, std::move(map)); }
  void SetOtherProps(Source<rt::Box> map) { SetCollection(_otherProps, std::move(map)); }
  // Makes the wrapper even where there is no dictionary, while the getter gives none in that case
  // and makes nothing.
  void TryInitStringProps() { TryInit(_stringProps); }
  void TryInitIntProps() { TryInit(_intProps); }
  void TryInitFloatProps() { TryInit(_floatProps); }
  void TryInitBoolProps() { TryInit(_boolProps); }
  void TryInitOtherProps() { TryInit(_otherProps); }

 private:
  template <class T>
  static SavedCollection<Map<T>> Empty(const char* name) {
    // False means that the map is stored whole in this record's body, not item by item. The empty
    // dictionary lets the getters of a new record give a map at once.
    return {name, false, rt::New<Keelmoor::Dictionary<std::string, T>>()};
  }

  SavedCollection<Map<RecordText>> _stringProps = Empty<RecordText>("StringProps");
  SavedCollection<Map<int32_t>> _intProps = Empty<int32_t>("IntProps");
  SavedCollection<Map<float>> _floatProps = Empty<float>("FloatProps");
  SavedCollection<Map<bool>> _boolProps = Empty<bool>("BoolProps");
  SavedCollection<Map<rt::Box>> _otherProps = Empty<rt::Box>("OtherProps");
};

}  // namespace Kestrum::Nimbo::SimWorld
