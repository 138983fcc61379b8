#pragma once
#include "engine/core/Describe.h"
#include "engine/core/Enum.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/automations/FilterRules.h"
#include "world/simworld/entity/EntityId.h"

// Filters of a configuration pick entities out: "any that is a fruit, but no apple".
namespace Kestrum::Nimbo::SimWorld {

// A union, to which games can add rules of their own.
class IEntityFilterRule : public virtual rt::Interface {
  RT_INTERFACE(IEntityFilterRule)
  virtual bool Filter(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const = 0;
};

class EntityFilterConf : public rt::Object {
  RT_OBJECT(EntityFilterConf)
  enum class Mode : int32_t { All = 0, Any = 1 };
  RT_NESTED_ENUM(Mode, All, Any)

  RecordList<rt::Ref<IEntityFilterRule>> rules = std::vector<rt::Ref<IEntityFilterRule>>();
  Mode mode = Mode::All;
  bool invertResult = false;

  // A missing or destroyed entity, and one without configuration, never passes, inverted or not. NotSupportedException
  // for an unknown mode.
  bool Filter(const rt::Ref<SWEntity>& entity) const;
};

// A rule that looks at one thing about the entity. It must be among those to include, if there are any, and not among
// those to exclude.
template <class T>
class IncludeExcludeFilterBase : public rt::Object, public virtual IEntityFilterRule {
 public:
  RecordList<T> toInclude;
  RecordList<T> toExclude;

  bool Filter(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const final {
    T info = GetInfo(entity, conf);
    return IsWanted(toInclude, toExclude, [&](const std::vector<T>& list) { return Compare(list, info); });
  }
  RT_TEMPLATE_OBJECT(IncludeExcludeFilterBase, RT_BASES(IEntityFilterRule),
                     STOWBIN_FIELD(0, toInclude).With(Stowbin::Array), STOWBIN_FIELD(1, toExclude).With(Stowbin::Array))

 protected:
  virtual T GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const = 0;
  // Tells whether the list contains the item.
  virtual bool Compare(const std::vector<T>& list, const T& item) const = 0;
};

class IncludeExcludeFilterString : public IncludeExcludeFilterBase<RecordText> {
  RT_OBJECT(IncludeExcludeFilterString)
 protected:
  bool Compare(const std::vector<RecordText>& list, const RecordText& item) const override;
};

class FilterByEntityIds : public IncludeExcludeFilterString {
  RT_OBJECT(FilterByEntityIds)
 protected:
  RecordText GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const override;
};

class FilterByEntityCategories : public IncludeExcludeFilterString {
  RT_OBJECT(FilterByEntityCategories)
 protected:
  RecordText GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const override;
};

class FilterByEntityTypes : public IncludeExcludeFilterString {
  RT_OBJECT(FilterByEntityTypes)
 protected:
  RecordText GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const override;
};

// One tag in common is enough, for including and for excluding.
class FilterByEntityTags : public rt::Object, public virtual IEntityFilterRule {
  RT_OBJECT(FilterByEntityTags)
  RecordList<RecordText> toInclude;
  RecordList<RecordText> toExclude;
  bool Filter(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const override;
};

// Picks out variants of entities. Letter case counts here, and a missing variant is not an empty one.
struct EntityFilterIdPair {
  RT_RECORD(EntityFilterIdPair)
  RecordText id;
  RecordText variant;
  bool operator==(const EntityFilterIdPair&) const = default;
  EntityId ToEntityId() const { return {id, variant}; }
};
class FilterByEntityIdAdvance : public IncludeExcludeFilterBase<EntityFilterIdPair> {
  RT_OBJECT(FilterByEntityIdAdvance)
  using KeyValuePair = EntityFilterIdPair;

 protected:
  KeyValuePair GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const override;
  bool Compare(const std::vector<KeyValuePair>& list, const KeyValuePair& item) const override;
};

// Looks at the entity's current state, which is missing for one that has no data.
struct EntityFilterState {
  RT_RECORD(EntityFilterState)
  RecordText state;
};
class FilterByEntityStates : public IncludeExcludeFilterBase<EntityFilterState> {
  RT_OBJECT(FilterByEntityStates)
  using FilterData = EntityFilterState;

 protected:
  FilterData GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf) const override;
  bool Compare(const std::vector<FilterData>& list, const FilterData& item) const override;
};

}  // namespace Kestrum::Nimbo::SimWorld
