#pragma once
#include <algorithm>

#include "engine/core/Exception.h"
#include "world/simworld/Fwd.h"

// What the filters of entities and those of matter have in common.
namespace Kestrum::Nimbo::SimWorld {

// Combines what `passes` says about each of the filter's rules. NotSupportedException for an unknown mode.
template <class TFilter, class F>
bool CombineRules(const TFilter& filter, F passes) {
  using Mode = typename TFilter::Mode;
  if (filter.mode != Mode::All && filter.mode != Mode::Any) throw rt::NotSupportedException();
  // The first rule that gives the decisive answer ends the search.
  bool decisive = filter.mode == Mode::Any;
  bool found = std::ranges::any_of(OrEmpty(filter.rules),
                                   [&](const auto& rule) { return rule && passes(*rule) == decisive; });
  return (found == decisive) != filter.invertResult;
}

// Something must be among those to include, if there are any, and not among those to exclude.
template <class T, class F>
bool IsWanted(const RecordList<T>& toInclude, const RecordList<T>& toExclude, F isAmong) {
  auto holds = [&](const std::vector<T>& list) { return !list.empty() && isAmong(list); };
  return (OrEmpty(toInclude).empty() || holds(*toInclude)) && !holds(OrEmpty(toExclude));
}

}  // namespace Kestrum::Nimbo::SimWorld
