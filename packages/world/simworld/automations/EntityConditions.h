#pragma once
#include "world/simworld/automations/Automation.h"
#include "world/simworld/automations/EntityFilters.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/matter/MatterFilters.h"

// What an entity's configuration can ask of the entity: its properties, state, parent, children and matter. A condition
// that lacks its filter or is asked about what the entity does not have fails. An unknown mode is a
// NotSupportedException, unless the record says otherwise.
namespace Kestrum::Nimbo::SimWorld::EntityConditions {

class And : public Automations::AndBase<SWEntity, IEntityCondition>, public virtual IEntityCondition {
  RT_OBJECT(And)
};
class Or : public Automations::OrBase<SWEntity, IEntityCondition>, public virtual IEntityCondition {
  RT_OBJECT(Or)
};
class Not : public Automations::NotBase<SWEntity, IEntityCondition>, public virtual IEntityCondition {
  RT_OBJECT(Not)
};

class EntityCondition : public Automations::ConditionBase<SWEntity>, public virtual IEntityCondition {
  RT_OBJECT(EntityCondition)
};

// A missing property, or one of another kind, is logged and fails.
class CheckBoolPropertyValue : public EntityCondition {
  RT_OBJECT(CheckBoolPropertyValue)
  RecordText propertyName;
  bool targetValue = false;
  bool Check(rt::Ref<SWEntity> source) const override;
};

class CheckFloatPropertyValue : public EntityCondition {
  RT_OBJECT(CheckFloatPropertyValue)
  enum class Mode : int32_t { GreaterThan = 0, LessThan = 1 };
  RT_NESTED_ENUM(Mode, GreaterThan, LessThan)
  RecordText propertyName;
  float targetValue = 0;
  Mode mode = Mode::GreaterThan;
  bool Check(rt::Ref<SWEntity> source) const override;
};

class CheckIntPropertyValue : public EntityCondition {
  RT_OBJECT(CheckIntPropertyValue)
  enum class Mode : int32_t {
    Equal = 0,
    NotEqual = 1,
    GreaterThan = 2,
    GreaterThanEqual = 3,
    LessThan = 4,
    LessThanEqual = 5,
  };
  RT_NESTED_ENUM(Mode, Equal, NotEqual, GreaterThan, GreaterThanEqual, LessThan, LessThanEqual)
  RecordText propertyName;
  Mode mode = Mode::Equal;
  int32_t targetValue = 0;
  bool Check(rt::Ref<SWEntity> source) const override;
};

class CheckStringPropertyValue : public EntityCondition {
  RT_OBJECT(CheckStringPropertyValue)
  // White space counts as empty. InverseContains: the target contains the value. An unknown mode counts as Equal.
  enum class Mode : int32_t { Empty = 0, NotEmpty = 1, Equal = 2, Contains = 3, InverseContains = 4 };
  RT_NESTED_ENUM(Mode, Empty, NotEmpty, Equal, Contains, InverseContains)
  RecordText propertyName;
  Mode mode = Mode::Empty;
  RecordText targetValue;
  bool Check(rt::Ref<SWEntity> source) const override;
};

// Letter case does not count.
class CheckEntityState : public EntityCondition {
  RT_OBJECT(CheckEntityState)
  RecordText targetState;
  bool Check(rt::Ref<SWEntity> source) const override;
};

class CheckParentByFilter : public EntityCondition {
  RT_OBJECT(CheckParentByFilter)
  rt::Ref<EntityFilterConf> filter;
  bool Check(rt::Ref<SWEntity> source) const override;
};

// An empty slot fails, inverted or not.
class CheckSlotChildrenByFilter : public EntityCondition {
  RT_OBJECT(CheckSlotChildrenByFilter)
  enum class Mode : int32_t { Any = 0, All = 1 };
  RT_NESTED_ENUM(Mode, Any, All)
  int32_t slotIndex = 0;
  rt::Ref<EntityFilterConf> filter;
  Mode mode = Mode::Any;
  bool invertResult = false;
  bool Check(rt::Ref<SWEntity> source) const override;
};

class CheckSlotChildrenCount : public EntityCondition {
  RT_OBJECT(CheckSlotChildrenCount)
  enum class Mode : int32_t { Equal = 0, Greater = 1, GreaterEqual = 2, Less = 3, LessEqual = 4 };
  RT_NESTED_ENUM(Mode, Equal, Greater, GreaterEqual, Less, LessEqual)
  rt::Ref<EntityFilterConf> filter;  // without one, all children count
  int32_t slotIndex = 0;
  Mode mode = Mode::Equal;
  int32_t targetValue = 0;
  bool Check(rt::Ref<SWEntity> source) const override;
};

class FilterCondition : public EntityCondition {
  RT_OBJECT(FilterCondition)
  rt::Ref<EntityFilterConf> filter;
  bool Check(rt::Ref<SWEntity> source) const override;
};

// Holds when one of the entity's matter containers has matter that passes.
class MatterFilterCondition : public EntityCondition {
  RT_OBJECT(MatterFilterCondition)
  int32_t containerIndex = -1;  // a negative one asks all
  rt::Ref<Matters::MatterFilterConf> filter;
  bool Check(rt::Ref<SWEntity> source) const override;
};

}  // namespace Kestrum::Nimbo::SimWorld::EntityConditions
