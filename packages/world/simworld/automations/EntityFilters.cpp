/*
 * Decides whether an entity passes a configured set of rules. EntityFilterConf::Filter looks up
 * the entity's configuration once and hands both to each rule that CombineRules asks. Most rules
 * only supply GetInfo, the value to look at, and Compare, the search in a list, while the shared
 * base applies these to the include and exclude lists. Tags have several values for one entity, so
 * that rule does its own matching.
 */
#include "world/simworld/automations/EntityFilters.h"

#include <algorithm>

#include "world/simworld/Utilities.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IEntityFilterRule, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(EntityFilterConf, STOWBIN_RECORD, STOWBIN_FIELD(0, rules).With(Stowbin::Array), STOWBIN_FIELD(1, mode),
         STOWBIN_FIELD(2, invertResult));
RT_CLASS(IncludeExcludeFilterString, RT_BASES(IncludeExcludeFilterBase<RecordText>));
RT_CLASS(EntityFilterIdPair, STOWBIN_RECORD, STOWBIN_FIELD(0, id), STOWBIN_FIELD(1, variant));
RT_CLASS(EntityFilterState, STOWBIN_RECORD, STOWBIN_FIELD(0, state));

// The rule union with its tags.
#define RULE(Name, tag, Base, ...) \
  RT_CLASS(Name, RT_BASES(Base), STOWBIN_RECORD, STOWBIN_TAG(IEntityFilterRule, tag) __VA_OPT__(, ) __VA_ARGS__)
RULE(FilterByEntityIds, 0, IncludeExcludeFilterString);
RULE(FilterByEntityCategories, 1, IncludeExcludeFilterString);
RULE(FilterByEntityTypes, 2, IncludeExcludeFilterString);
// Registers its two lists itself, because it does not derive from the include and exclude base;
// the field numbers are the same as there.
RULE(FilterByEntityTags, 3, IEntityFilterRule, STOWBIN_FIELD(0, toInclude).With(Stowbin::Array),
     STOWBIN_FIELD(1, toExclude).With(Stowbin::Array));
RULE(FilterByEntityIdAdvance, 4, IncludeExcludeFilterBase<EntityFilterIdPair>);
RULE(FilterByEntityStates, 5, IncludeExcludeFilterBase<EntityFilterState>);

namespace {

bool Contains(const std::vector<RecordText>& list, const RecordText& text) {
  return std::ranges::any_of(list, [&](const RecordText& item) { return SameIgnoringCase(item, text); });
}

}  // namespace

bool EntityFilterConf::Filter(const rt::Ref<SWEntity>& entity) const {
  rt::Ref<EntityConf> conf = entity ? entity->entityConf : nullptr;
  // The configuration is tested before CombineRules gets to see the inversion, so a missing one
  // cannot be inverted into a pass. The rules rely on this too: several dereference the entity
  // without a test.
  return conf && CombineRules(*this, [&](const IEntityFilterRule& rule) { return rule.Filter(entity, conf); });
}

bool IncludeExcludeFilterString::Compare(const std::vector<RecordText>& list, const RecordText& item) const {
  return Contains(list, item);
}

RecordText FilterByEntityIds::GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>&) const {
  return entity->GetEntityId();
}

RecordText FilterByEntityCategories::GetInfo(const rt::Ref<SWEntity>&, const rt::Ref<EntityConf>& conf) const {
  // A missing category is compared as empty text, not as a missing one.
  return conf ? OrEmpty(conf->category) : "";
}

RecordText FilterByEntityTypes::GetInfo(const rt::Ref<SWEntity>&, const rt::Ref<EntityConf>& conf) const {
  return conf ? OrEmpty(conf->type) : "";
}

// Letter case does not count. With the tags "fruit" and "red", including "Fruit" lets the entity
// in, but excluding "RED" as well keeps it out.
bool FilterByEntityTags::Filter(const rt::Ref<SWEntity>&, const rt::Ref<EntityConf>& conf) const {
  auto sharesTag = [&](const std::vector<RecordText>& list) {
    return conf && std::ranges::any_of(OrEmpty(conf->tags), [&](const RecordText& tag) { return Contains(list, tag); });
  };
  return IsWanted(toInclude, toExclude, sharesTag);
}

EntityFilterIdPair FilterByEntityIdAdvance::GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>&) const {
  return {entity->GetEntityId(), entity->GetVariantId()};
}

// Both halves of the pair must be equal. An entry with the id "apple" and no variant finds only
// the apple that has no variant, not each kind of apple.
bool FilterByEntityIdAdvance::Compare(const std::vector<KeyValuePair>& list, const KeyValuePair& item) const {
  return std::ranges::find(list, item) != list.end();
}

// Read anew at each call, so the same entity may pass now and fail after its next change of state.
EntityFilterState FilterByEntityStates::GetInfo(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>&) const {
  rt::Ref<EntityData> data = entity->GetEntityData();
  return {data ? data->GetCurrentState() : std::nullopt};
}

bool FilterByEntityStates::Compare(const std::vector<FilterData>& list, const FilterData& item) const {
  return std::ranges::any_of(list, [&](const FilterData& one) { return SameIgnoringCase(one.state, item.state); });
}

}  // namespace Kestrum::Nimbo::SimWorld
