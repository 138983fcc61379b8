#include "world/simworld/automations/EntityConditions.h"

#include <algorithm>

#include "engine/core/text/Text.h"
#include "foundation/plainkit/Logger.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/Utilities.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/matter/MatterContainers.h"
#include "world/simworld/slots/SlotIOControllerBase.h"

namespace Kestrum::Nimbo::SimWorld::EntityConditions {
using AndOfEntity = Automations::AndBase<SWEntity, IEntityCondition>;
using OrOfEntity = Automations::OrBase<SWEntity, IEntityCondition>;
using NotOfEntity = Automations::NotBase<SWEntity, IEntityCondition>;
using ConditionOfEntity = Automations::ConditionBase<SWEntity>;

// The union with its tags.
#define CONDITION(Name, Base, tag, ...)                            \
  RT_CLASS(Name, RT_BASES(Base, IEntityCondition), STOWBIN_RECORD, \
           STOWBIN_TAG(IEntityCondition, tag) __VA_OPT__(, ) __VA_ARGS__)
RT_CLASS(EntityCondition, RT_BASES(ConditionOfEntity));
CONDITION(And, AndOfEntity, 0);
CONDITION(Or, OrOfEntity, 1);
CONDITION(Not, NotOfEntity, 2);
CONDITION(CheckBoolPropertyValue, EntityCondition, 3, STOWBIN_FIELD(0, propertyName), STOWBIN_FIELD(1, targetValue));
CONDITION(CheckFloatPropertyValue, EntityCondition, 4, STOWBIN_FIELD(0, propertyName), STOWBIN_FIELD(1, targetValue),
          STOWBIN_FIELD(2, mode));
CONDITION(CheckIntPropertyValue, EntityCondition, 5, STOWBIN_FIELD(0, propertyName), STOWBIN_FIELD(1, mode),
          STOWBIN_FIELD(2, targetValue));
CONDITION(CheckStringPropertyValue, EntityCondition, 6, STOWBIN_FIELD(0, propertyName), STOWBIN_FIELD(1, mode),
          STOWBIN_FIELD(2, targetValue));
CONDITION(CheckEntityState, EntityCondition, 7, STOWBIN_FIELD(0, targetState));
CONDITION(CheckParentByFilter, EntityCondition, 8, STOWBIN_FIELD(0, filter));
CONDITION(CheckSlotChildrenByFilter, EntityCondition, 9, STOWBIN_FIELD(0, slotIndex), STOWBIN_FIELD(1, filter),
          STOWBIN_FIELD(2, mode), STOWBIN_FIELD(3, invertResult));
CONDITION(CheckSlotChildrenCount, EntityCondition, 10, STOWBIN_FIELD(0, filter), STOWBIN_FIELD(1, slotIndex),
          STOWBIN_FIELD(2, mode), STOWBIN_FIELD(3, targetValue));
CONDITION(FilterCondition, EntityCondition, 11, STOWBIN_FIELD(0, filter));
CONDITION(MatterFilterCondition, EntityCondition, 12, STOWBIN_FIELD(0, containerIndex), STOWBIN_FIELD(1, filter));

namespace {

// Reads the property and hands its value to `test`. Logs and fails where the entity has no such property of the type.
template <class T, class F>
bool CheckProperty(const rt::Ref<SWEntity>& source, const RecordText& name, F test) {
  if (rt::IsBlank(OrEmpty(name))) {
    SimWorldMan::GetLogger()->Error(source, "属性名为空");
    return false;
  }
  rt::Ref<EntityProperties> properties = source ? source->properties : nullptr;
  auto property = properties ? rt::Cast<EntityProps::ValueProperty<T>>(properties->GetProperty(*name)) : nullptr;
  if (property) return test(property->GetValue());
  SimWorldMan::GetLogger()->Error(source, "当前entity找不到名为：{0}的int属性", *name);
  return false;
}

bool Contains(const RecordText& text, const RecordText& part) {
  return OrEmpty(text).find(OrEmpty(part)) != std::string::npos;
}

}  // namespace

bool CheckBoolPropertyValue::Check(rt::Ref<SWEntity> source) const {
  return CheckProperty<bool>(source, propertyName, [this](bool value) { return value == targetValue; });
}

bool CheckFloatPropertyValue::Check(rt::Ref<SWEntity> source) const {
  return CheckProperty<float>(source, propertyName, [this](float value) {
    switch (mode) {
      case Mode::GreaterThan:
        return value > targetValue;
      case Mode::LessThan:
        return value < targetValue;
    }
    throw rt::NotSupportedException();
  });
}

bool CheckIntPropertyValue::Check(rt::Ref<SWEntity> source) const {
  return CheckProperty<int>(source, propertyName, [this](int value) {
    switch (mode) {
      case Mode::Equal:
        return value == targetValue;
      case Mode::NotEqual:
        return value != targetValue;
      case Mode::GreaterThan:
        return value > targetValue;
      case Mode::GreaterThanEqual:
        return value >= targetValue;
      case Mode::LessThan:
        return value < targetValue;
      case Mode::LessThanEqual:
        return value <= targetValue;
    }
    throw rt::NotSupportedException();
  });
}

bool CheckStringPropertyValue::Check(rt::Ref<SWEntity> source) const {
  return CheckProperty<RecordText>(source, propertyName, [this](const RecordText& value) {
    switch (mode) {
      case Mode::Empty:
        return rt::IsBlank(OrEmpty(value));
      case Mode::NotEmpty:
        return !rt::IsBlank(OrEmpty(value));
      case Mode::Contains:
        return Contains(value, targetValue);
      case Mode::InverseContains:
        return Contains(targetValue, value);
      case Mode::Equal:
        break;
    }
    return value == targetValue;
  });
}

bool CheckEntityState::Check(rt::Ref<SWEntity> source) const {
  rt::Ref<EntityData> data = source ? source->GetEntityData() : nullptr;
  return SameIgnoringCase(data ? data->GetCurrentState() : std::nullopt, targetState);
}

bool CheckParentByFilter::Check(rt::Ref<SWEntity> source) const {
  rt::Ref<EntityData> data = source ? source->GetEntityData() : nullptr;
  if (!filter || !data) return false;
  // It gets the state of its slot before its data name the holder.
  const rt::Ref<SWEntity> next = source->GetPlace().destination.Lock();
  return filter->Filter(next ? next : EntityMoves::FindEntity(data->parentInfo.parentId));
}

bool CheckSlotChildrenByFilter::Check(rt::Ref<SWEntity> source) const {
  if (!filter) return false;
  auto children = Slots::InputSlotExtensions::FindContent(source, slotIndex);
  if (!children || children->empty()) return false;
  auto passes = [this](const rt::Ref<SWEntity>& child) { return filter->Filter(child); };
  switch (mode) {
    case Mode::Any:
      return std::ranges::any_of(*children, passes) != invertResult;
    case Mode::All:
      return std::ranges::all_of(*children, passes) != invertResult;
  }
  throw rt::NotSupportedException();
}

bool CheckSlotChildrenCount::Check(rt::Ref<SWEntity> source) const {
  auto children = Slots::InputSlotExtensions::FindContent(source, slotIndex);
  if (!children) return false;
  int64_t count = std::ranges::count_if(
      *children, [this](const rt::Ref<SWEntity>& child) { return !filter || filter->Filter(child); });
  switch (mode) {
    case Mode::Equal:
      return count == targetValue;
    case Mode::Greater:
      return count > targetValue;
    case Mode::GreaterEqual:
      return count >= targetValue;
    case Mode::Less:
      return count < targetValue;
    case Mode::LessEqual:
      return count <= targetValue;
  }
  throw rt::NotSupportedException();
}

bool FilterCondition::Check(rt::Ref<SWEntity> source) const { return filter && filter->Filter(source); }

bool MatterFilterCondition::Check(rt::Ref<SWEntity> source) const {
  if (!source || !filter) return false;
  const auto matters = source->GetController<Matters::EntityMattersController>();
  for (int32_t i = 0; matters && i < matters->GetContainersCount(); ++i)
    if ((containerIndex < 0 || containerIndex == i) && filter->Filter(matters->GetMatterId(i))) return true;
  return false;
}

}  // namespace Kestrum::Nimbo::SimWorld::EntityConditions
