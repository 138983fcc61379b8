#pragma once
#include "engine/core/Box.h"
#include "engine/math/Quaternion.h"
#include "world/simworld/entity/data/EntityLinks.h"
#include "world/simworld/entity/data/ObservableRecord.h"
#include "world/simworld/serializing/ISavePausable.h"

// What is saved of an entity, and of its place below a parent or on a stage.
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
  void TryInitStringProps() { TryInit(_stringProps); }
  void TryInitIntProps() { TryInit(_intProps); }
  void TryInitFloatProps() { TryInit(_floatProps); }
  void TryInitBoolProps() { TryInit(_boolProps); }
  void TryInitOtherProps() { TryInit(_otherProps); }

 private:
  template <class T>
  static SavedCollection<Map<T>> Empty(const char* name) {
    return {name, false, rt::New<Keelmoor::Dictionary<std::string, T>>()};
  }

  SavedCollection<Map<RecordText>> _stringProps = Empty<RecordText>("StringProps");
  SavedCollection<Map<int32_t>> _intProps = Empty<int32_t>("IntProps");
  SavedCollection<Map<float>> _floatProps = Empty<float>("FloatProps");
  SavedCollection<Map<bool>> _boolProps = Empty<bool>("BoolProps");
  SavedCollection<Map<rt::Box>> _otherProps = Empty<rt::Box>("OtherProps");
};

// Where an entity stands: relative to its parent entity, or in the world where it has none. A new record is all zero.
class EntityTransformData : public ObservableRecord {
  RT_OBJECT(EntityTransformData)
  EntityTransformData() = default;
  EntityTransformData(rt::Vector3 position, rt::Quaternion rotation, rt::Vector3 scale)
      : _position(position), _rotation(rotation), _scale(scale) {}

  rt::Vector3 GetPosition() const { return _position; }
  void SetPosition(rt::Vector3 position) { SetValue(_position, position, "Position"); }
  rt::Quaternion GetRotation() const { return _rotation; }
  void SetRotation(rt::Quaternion rotation) { SetValue(_rotation, rotation, "Rotation"); }
  rt::Vector3 GetScale() const { return _scale; }
  void SetScale(rt::Vector3 scale) { SetValue(_scale, scale, "Scale"); }
  // Copies what differs by more than rounding. The scale is always the local one.
  void SetTransform(const rt::Ref<rt::Transform>& transform, bool useLocalSpace);

 private:
  rt::Vector3 _position;
  rt::Quaternion _rotation;
  rt::Vector3 _scale;
};

// The link of an entity to its parent or stage. It holds either the entity's record or a pointer to the data bag that
// has it. Its id is the entity's instance id.
class EntityChildData : public ObservableRecord, public virtual ISavePausable {
  RT_OBJECT(EntityChildData)
  const EntityParentData& GetParent() const { return _parent; }
  using ObservableRecord::SetParent;
  void SetParent(EntityParentData parent) { SetValue(_parent, parent, "Parent"); }
  rt::Ref<EntityTransformData> GetTransform() { return GetRecord(_transform, "Transform"); }
  void SetTransform(rt::Ref<EntityTransformData> transform) {
    SetRecord(_transform, std::move(transform), "Transform");
  }
  const DataBagPointerData& GetDataBagPointer() const { return _dataBagPointer; }
  void SetDataBagPointer(DataBagPointerData pointer) {
    SetValue(_dataBagPointer, std::move(pointer), "DataBagPointer");
  }
  rt::Ref<EntityData> GetEntityData();
  void SetEntityData(rt::Ref<EntityData> data);

  // The entity's record decides, except that a link is saved when it or the record moves. So is a mere pointer.
  bool GetPaused() const override;
  // InvalidOperationException unless there is just one of the record and the pointer.
  void ValidateAndThrow();

 protected:
  void VisitMembers(Pass& pass) override;

 private:
  EntityParentData _parent;
  rt::Ref<EntityTransformData> _transform;
  DataBagPointerData _dataBagPointer;
  rt::Ref<EntityData> _entityData;
};

// Names a crafting workflow. For games: the world does not use it.
class EntityCraftingData : public rt::Object {
  RT_OBJECT(EntityCraftingData)
  RecordText workflowName;
};

// What the world's subsystems keep in an entity's record. A union to which games can add records of their own.
class IEntityDataSection : public virtual Keelmoor::ISavable {
  RT_INTERFACE(IEntityDataSection)
};
// The same for a run only.
class IEntityDataSectionNonSave : public virtual rt::Interface {
  RT_INTERFACE(IEntityDataSectionNonSave)
};

// The saved state of one entity, with that of its children.
class EntityData : public ObservableRecord, public virtual ISavePausable {
  RT_OBJECT(EntityData)
  using ChildLinks = Keelmoor::ObservableDictionarySavable<uint32_t, rt::Ref<EntityChildData>>;
  using SectionList = Keelmoor::ObservableListSavable<rt::Ref<IEntityDataSection>>;
  EntityData() = default;
  EntityData(uint32_t instanceId, RecordText entityId, RecordText variantId)
      : _identity{std::move(entityId), std::move(variantId)}, _instanceId(instanceId) {}

  const EntityIdentityData& GetIdentity() const { return _identity; }
  void SetIdentity(EntityIdentityData identity) { SetValue(_identity, std::move(identity), "Identity"); }
  const RecordText& GetCurrentState() const { return _currentState; }
  void SetCurrentState(RecordText state) { SetValue(_currentState, std::move(state), "CurrentState"); }
  rt::Ref<EntityPropertyData> GetPropertyData() { return GetRecord(_propertyData, "PropertyData"); }
  void SetPropertyData(rt::Ref<EntityPropertyData> data) { SetRecord(_propertyData, std::move(data), "PropertyData"); }
  // Is stored and read, and used by nobody.
  const RecordText& GetDataBagPointer() const { return _dataBagPointer; }
  void SetDataBagPointer(RecordText pointer) { SetValue(_dataBagPointer, std::move(pointer), "DataBagPointer"); }
  uint32_t GetInstanceId() const { return _instanceId; }
  void SetInstanceId(uint32_t id) { SetValue(_instanceId, id, "InstanceId"); }

  // The children's links by instance id, and the sections. Both are absent in a new record, never in a stored one.
  rt::Ref<ChildLinks> GetChildren() { return GetCollection(_children); }
  void SetChildren(rt::Ref<ChildLinks::Source> children) { SetCollection(_children, std::move(children)); }
  void TryInitChildren() { TryInit(_children); }
  rt::Ref<SectionList> GetSections() { return GetCollection(_sections); }
  void SetSections(SavedCollection<SectionList>::Source sections) { SetCollection(_sections, std::move(sections)); }
  void TryInitSections() { TryInit(_sections); }

  // These find the first section of that class, make it where there is none, and remove the last one.
  template <class T>
  rt::Ref<T> GetSection() const {
    return _sections.source ? FindFirst<T>(_sections.source->items) : nullptr;
  }
  template <class T>
  rt::Ref<T> GetOrCreateSection() {
    if (rt::Ref<T> found = GetSection<T>()) return found;
    rt::Ref<T> section = rt::New<T>();
    if (!_sections.source) SetSections(rt::New<Keelmoor::List<rt::Ref<IEntityDataSection>>>());
    GetSections()->Add(section);
    return section;
  }
  template <class T>
  bool RemoveSection() {
    int index = _sections.source ? FindLast<T>(_sections.source->items) : -1;
    if (index >= 0) GetSections()->RemoveAt(index);
    return index >= 0;
  }
  template <class T>
  rt::Ref<T> GetNonSaveSection() const {
    return FindFirst<T>(_nonSaveSections);
  }
  template <class T>
  rt::Ref<T> GetOrCreateNonSaveSection() {
    if (rt::Ref<T> found = GetNonSaveSection<T>()) return found;
    rt::Ref<T> section = rt::New<T>();
    _nonSaveSections.push_back(section);
    return section;
  }
  template <class T>
  bool RemoveNonSaveSection() {
    int index = FindLast<T>(_nonSaveSections);
    if (index >= 0) _nonSaveSections.erase(_nonSaveSections.begin() + index);
    return index >= 0;
  }

  // Nothing is saved while the entity's persistence controller is paused, nor before it is set here.
  bool GetPaused() const override;
  // Tells whether there is a controller, and it is paused.
  bool IsHeldUp() const;
  void SetPauseStateGetter(const rt::Ref<ISavePausable>& getter) { _pauseStateGetter = getter; }
  // Forgets what is not saved.
  void Reset();

  // These hold for the run.
  EntityParentRefInfo parentInfo;
  EntityStageRefInfo stageInfo;
  RecordText logicRegionName;

 protected:
  void VisitMembers(Pass& pass) override;

 private:
  template <class T, class Sections>
  static rt::Ref<T> FindFirst(const Sections& sections) {
    for (const auto& section : sections)
      if (rt::Ref<T> found = rt::Cast<T>(section)) return found;
    return nullptr;
  }
  template <class T, class Sections>
  static int FindLast(const Sections& sections) {
    int index = static_cast<int>(sections.size()) - 1;
    while (index >= 0 && !rt::Cast<T>(sections[index])) --index;
    return index;
  }

  EntityIdentityData _identity;
  RecordText _currentState;
  rt::Ref<EntityPropertyData> _propertyData;
  RecordText _dataBagPointer;
  uint32_t _instanceId = 0;
  SavedCollection<ChildLinks> _children{"Children", true};
  SavedCollection<SectionList> _sections{"Sections", true};
  std::vector<rt::Ref<IEntityDataSectionNonSave>> _nonSaveSections;
  rt::WeakRef<ISavePausable> _pauseStateGetter;
};

}  // namespace Kestrum::Nimbo::SimWorld
