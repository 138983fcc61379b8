#include "world/simworld/matters/MatterFilters.h"

#include <algorithm>

#include "engine/core/Exception.h"
#include "world/simworld/SimWorldMan.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::IMatterProvider);
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::IMatterContainers);
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::IMatterFilterRule, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::MatterFilterConf, STOWBIN_RECORD,
         STOWBIN_FIELD(0, rules).With(Stowbin::Array), STOWBIN_FIELD(1, mode), STOWBIN_FIELD(2, invertResult));

namespace Kestrum::Nimbo::SimWorld::Matters {

bool MatterFilterConf::Filter(const RecordText& matterId) const {
  rt::Ref<MatterConf> info = SimWorldMan::GetMatterProvider()->GetInfo(matterId);
  if (!info) return false;
  if (mode != Mode::All && mode != Mode::Any) throw rt::NotSupportedException();
  // The first rule that gives the decisive answer ends the search.
  bool decisive = mode == Mode::Any;
  bool found = std::ranges::any_of(OrEmpty(rules), [&](const rt::Ref<IMatterFilterRule>& rule) {
    return !rule.IsNull() && rule->Filter(info) == decisive;
  });
  return (found == decisive) != invertResult;
}

}  // namespace Kestrum::Nimbo::SimWorld::Matters
