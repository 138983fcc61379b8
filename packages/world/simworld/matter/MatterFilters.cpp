#include "world/simworld/matter/MatterFilters.h"

#include <algorithm>

#include "world/simworld/SimWorldMan.h"
#include "world/simworld/Utilities.h"
#include "world/simworld/matter/MatterConf.h"

namespace Kestrum::Nimbo::SimWorld::Matters {

RT_CLASS(IMatterProvider);
RT_CLASS(IMatterFilterRule, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(MatterFilterConf, STOWBIN_RECORD, STOWBIN_FIELD(0, rules).With(Stowbin::Array), STOWBIN_FIELD(1, mode),
         STOWBIN_FIELD(2, invertResult));
RT_CLASS(IncludeExcludeFilterString, RT_BASES(IncludeExcludeFilterBase<RecordText>));
RT_CLASS(FilterByMatterId, RT_BASES(IncludeExcludeFilterString), STOWBIN_RECORD, STOWBIN_TAG(IMatterFilterRule, 0));
RT_CLASS(FilterByMatterType, RT_BASES(IncludeExcludeFilterString), STOWBIN_RECORD, STOWBIN_TAG(IMatterFilterRule, 1));

bool MatterFilterConf::Filter(const RecordText& matterId) const {
  rt::Ref<MatterConf> info = SimWorldMan::GetMatterProvider()->GetInfo(matterId);
  return info && CombineRules(*this, [&](const IMatterFilterRule& rule) { return rule.Filter(info); });
}

bool IncludeExcludeFilterString::Compare(const std::vector<RecordText>& list, const RecordText& item) const {
  return std::ranges::any_of(list,
                             [&](const RecordText& other) { return StringOrdinalIgnoreCaseComparer()(other, item); });
}

RecordText FilterByMatterId::GetData(const rt::Ref<MatterConf>& matterConf) const {
  return matterConf ? matterConf->matterId : std::nullopt;
}

RecordText FilterByMatterType::GetData(const rt::Ref<MatterConf>& matterConf) const {
  return matterConf ? matterConf->type : std::nullopt;
}

}  // namespace Kestrum::Nimbo::SimWorld::Matters
