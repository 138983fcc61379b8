/*
 * Describes the saved records of entities to the serializer and holds the rules that go beyond
 * plain access. A transform is copied value by value, and only where it differs noticeably.
 * Whether a link may be saved is asked of its entity's record, which in turn asks a weakly held
 * getter. The VisitMembers methods hand the nested records and collections to a pass, so a new
 * nested member has to be added there too.
 */
#include "world/simworld/entity/data/EntityData.h"

#include "engine/scene/Transform.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(ISavePausable);
RT_CLASS(EntityPropertyData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _stringProps.source).As("_stringProps"), STOWBIN_FIELD(1, _intProps.source).As("_intProps"),
         STOWBIN_FIELD(2, _floatProps.source).As("_floatProps"), STOWBIN_FIELD(3, _boolProps.source).As("_boolProps"),
         STOWBIN_FIELD(4, _otherProps.source).As("_otherProps"));
RT_CLASS(EntityTransformData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _position), STOWBIN_FIELD(1, _rotation), STOWBIN_FIELD(2, _scale));
// The entity's record has no field number. It is marked to be saved separately, in line with
// Saved::Separately in its getter and setter.
RT_CLASS(EntityChildData, RT_BASES(ObservableRecord, ISavePausable), STOWBIN_RECORD,
         RT_MARK(Keelmoor::SavableAttribute), STOWBIN_FIELD(0, _parent), STOWBIN_FIELD(1, _transform),
         STOWBIN_FIELD(2, _dataBagPointer), RT_FIELD(_entityData).With(Keelmoor::SaveSeparatelyAttribute));
RT_CLASS(EntityCraftingData, STOWBIN_RECORD, STOWBIN_FIELD(0, workflowName));
RT_CLASS(IEntityDataSection, RT_BASES(Keelmoor::ISavable), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(IEntityDataSectionNonSave);
RT_CLASS(EntityData, RT_BASES(ObservableRecord, ISavePausable), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _identity), STOWBIN_FIELD(1, _currentState), STOWBIN_FIELD(5, _propertyData),
         STOWBIN_FIELD(6, _dataBagPointer), STOWBIN_FIELD(7, _instanceId));

namespace {

// A distance that is not a number counts as one.
bool AreApart(rt::Vector3 a, rt::Vector3 b) { return !((a - b).SqrMagnitude() < 1e-10f); }

}  // namespace

void EntityTransformData::SetTransform(const rt::Ref<rt::Transform>& transform, bool useLocalSpace) {
  rt::Vector3 position = useLocalSpace ? transform->GetLocalPosition() : transform->GetPosition();
  rt::Quaternion rotation = useLocalSpace ? transform->GetLocalRotation() : transform->GetRotation();
  rt::Vector3 scale = transform->GetLocalScale();
  // AreApart compares squared lengths, so its limit of 1e-10 is a distance of 0.00001. A move of
  // 0.001 gives 1e-6 and is stored; one of 0.000001 gives 1e-12 and leaves the record untouched.
  if (AreApart(position, _position)) SetPosition(position);
  // For unit quaternions this skips turns of less than about 0.16 degrees. The negated test also
  // lets through a result that is not a number, and the all-zero rotation of a new record gives 0,
  // so its first real rotation is stored.
  if (!(rt::Dot(_rotation, rotation) > 0.999999f)) SetRotation(rotation);
  if (AreApart(scale, _scale)) SetScale(scale);
}

// This getter can write: a record whose instance id is 0 gets the id that belongs to the link's
// own key.
rt::Ref<EntityData> EntityChildData::GetEntityData() {
  const rt::Ref<EntityData> data = GetRecord(_entityData, "EntityData", Saved::Separately);
  // A damaged record may have lost its id. It would get a new one at every start, and one more link with it.
  if (data && data->GetInstanceId() == 0 && !GetKmId().empty())
    data->SetInstanceId(Keelmoor::KmIdConverter::Require<uint32_t>()->KeyOf(GetKmId()));
  return data;
}
void EntityChildData::SetEntityData(rt::Ref<EntityData> data) {
  SetRecord(_entityData, std::move(data), "EntityData", Saved::Separately);
}

// Reads the field directly, as the getter isn't const and may change the record. A link that holds
// no record is not paused.
bool EntityChildData::GetPaused() const {
  // While one of them moves, the link says where to.
  return _entityData && _entityData->GetPaused() && !_entityData->IsMoving() && !IsMoving();
}

void EntityChildData::ValidateAndThrow() {
  // An id that was never set counts as an empty one, so neither makes a pointer.
  bool hasPointer = !OrEmpty(_dataBagPointer.DataBagId).empty();
  bool hasData = !!GetEntityData();
  if (hasPointer && hasData) throw rt::InvalidOperationException("DataBagPointer和EntityData不能同时被赋值");
  if (!hasPointer && !hasData) throw rt::InvalidOperationException("EntityData或DataBagPointer二者必须其一被赋值");
}

void EntityChildData::VisitMembers(Pass& pass) {
  pass.Separate(_entityData, "EntityData");
  pass.Inside(_transform, "Transform");
}

// Without a getter the record is paused but not held up. The same holds once the getter's object
// is gone, as the reference to it is weak.
bool EntityData::GetPaused() const { return !_pauseStateGetter.Lock() || IsHeldUp(); }

bool EntityData::IsHeldUp() const {
  // Locked once and kept, so the object can't vanish between the test and the call.
  auto getter = _pauseStateGetter.Lock();
  return getter && getter->GetPaused();
}

// Saved fields stay as they are. Since the getter is dropped too, the record counts as paused
// until another one is set.
void EntityData::Reset() {
  parentInfo = {};
  stageInfo = {};
  logicRegionName.reset();
  _nonSaveSections.clear();
  _pauseStateGetter = nullptr;
}

// The sections that hold for the run only are left out.
void EntityData::VisitMembers(Pass& pass) {
  pass.Collection(_children);
  pass.Collection(_sections);
  pass.Inside(_propertyData, "PropertyData");
}

}  // namespace Kestrum::Nimbo::SimWorld
