#include "world/simworld/matter/MatterFilters.h"

#include <algorithm>

#include "world/simworld/SimWorldMan.h"
#include "world/simworld/Utilities.h"
#include "world/simworld/matter/MatterConf.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::IMatterProvider);
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::IMatterContainers);
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::IMatterFilterRule, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::MatterFilterConf, STOWBIN_RECORD,
         STOWBIN_FIELD(0, rules).With(Stowbin::Array), STOWBIN_FIELD(1, mode), STOWBIN_FIELD(2, invertResult));
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::IncludeExcludeFilterString,
         RT_BASES(Kestrum::Nimbo::SimWorld::Matters::IncludeExcludeFilterBase<Kestrum::Nimbo::SimWorld::RecordText>));
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::FilterByMatterId,
         RT_BASES(Kestrum::Nimbo::SimWorld::Matters::IncludeExcludeFilterString), STOWBIN_RECORD,
         STOWBIN_TAG(Kestrum::Nimbo::SimWorld::Matters::IMatterFilterRule, 0));
RT_CLASS(Kestrum::Nimbo::SimWorld::Matters::FilterByMatterType,
         RT_BASES(Kestrum::Nimbo::SimWorld::Matters::IncludeExcludeFilterString), STOWBIN_RECORD,
         STOWBIN_TAG(Kestrum::Nimbo::SimWorld::Matters::IMatterFilterRule, 1));

namespace Kestrum::Nimbo::SimWorld::Matters {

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
