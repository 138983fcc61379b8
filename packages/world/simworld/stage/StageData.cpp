#include "world/simworld/stage/StageData.h"

#include <unordered_set>

RT_CLASS(Kestrum::Nimbo::SimWorld::StageData,
         RT_BASES(Kestrum::Nimbo::SimWorld::ObservableRecord, Keelmoor::DefaultImpl::SerializeRoot), STOWBIN_RECORD,
         RT_MARK(Keelmoor::SavableAttribute), RT_MARK(Keelmoor::IsRootObject),
         STOWBIN_FIELD(0, _deletedPresetEntities.source).As("_deletedPresetEntities"));

namespace Kestrum::Nimbo::SimWorld {

void StageData::VisitMembers(Pass& pass) {
  pass.Collection(_presetEntities);
  pass.Collection(_commonEntities);
}

void StageData::AfterDeserialize(Keelmoor::Serializer& serializer, Keelmoor::SerializeContext& ctx) {
  ObservableRecord::AfterDeserialize(serializer, ctx);
  OnAfterDeserialize();
}

void StageData::OnAfterDeserialize() {
  if (!_deletedPresetEntities.source) return;
  std::unordered_set<uint32_t> seen;
  std::erase_if(_deletedPresetEntities.source->items, [&](uint32_t id) { return !seen.insert(id).second; });
}

}  // namespace Kestrum::Nimbo::SimWorld
