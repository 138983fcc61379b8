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
  if (!_deletedPresetEntities.source) _deletedPresetEntities.source = rt::New<Keelmoor::List<uint32_t>>();
  std::unordered_set<uint32_t> seen;
  std::erase_if(_deletedPresetEntities.source->items, [&](uint32_t id) { return !seen.insert(id).second; });
}

void StageData::DropDoubledEntities() {
  for (uint32_t id : std::vector(_deletedPresetEntities.source->items)) GetPresetEntities()->Remove(id);
  std::unordered_set<uint32_t> seen;
  // One level after the other. The list grows during the walk.
  std::vector<rt::Ref<Links>> groups = {GetCommonEntities(), GetPresetEntities()};
  for (size_t i = 0; i < groups.size(); ++i) {
    rt::Ref<Links> links = groups[i];
    for (const auto& [id, link] : std::vector(links->RetrieveSource()->items.begin(), links->RetrieveSource()->items.end())) {
      if (!seen.insert(id).second)
        links->Remove(id);
      else if (rt::Ref<EntityData> data = link->GetEntityData(); data && data->GetChildren())
        groups.push_back(data->GetChildren());
    }
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
