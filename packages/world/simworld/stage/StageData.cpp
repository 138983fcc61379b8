/*
 * Repairs a stage's record after it is read, and gives stored items their hexadecimal names. The
 * repair has two steps: AfterDeserialize mends the list of deleted ids straight away, while
 * DropDoubledEntities is a separate call that walks the whole tree of links.
 */
#include "world/simworld/stage/StageData.h"

#include <unordered_set>

#include "world/simworld/SimWorldUtil.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(InstanceIdConverter);
RT_CLASS(StageData, RT_BASES(ObservableRecord, Keelmoor::DefaultImpl::SerializeRoot), STOWBIN_RECORD,
         RT_MARK(Keelmoor::SavableAttribute), RT_MARK(Keelmoor::IsRootObject),
         STOWBIN_FIELD(0, _deletedPresetEntities.source).As("_deletedPresetEntities"));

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
  // Works on the plain items behind the observable list and keeps the first of equal ids: 5, 7, 5
  // becomes 5, 7.
  std::erase_if(_deletedPresetEntities.source->items, [&](uint32_t id) { return !seen.insert(id).second; });
}

// Walks breadth first, so the first link met for an id is the nearest to the stage. If common
// holds 1 with a child 2 and preset holds 2 itself, the one in preset stays and the one under 1
// goes. A child 4 found only under the dropped link moves to common.
void StageData::DropDoubledEntities() {
  for (uint32_t id : std::vector(_deletedPresetEntities.source->items)) GetPresetEntities()->Remove(id);
  std::unordered_set<uint32_t> seen;
  std::vector<std::pair<rt::Ref<Links>, uint32_t>> doubles;
  std::vector<std::pair<uint32_t, rt::Ref<EntityChildData>>> contents;  // of the doubles
  auto childrenOf = [](const rt::Ref<EntityChildData>& link) {
    const rt::Ref<EntityData> data = link->GetEntityData();
    return data ? data->GetChildren() : nullptr;
  };
  auto noteContents = [&](const rt::Ref<EntityChildData>& link) {
    const rt::Ref<Links> children = childrenOf(link);
    if (!children) return;
    const auto& items = children->RetrieveSource()->items;
    contents.insert(contents.end(), items.begin(), items.end());
  };
  // One level after the other. The lists grow during their walks.
  std::vector<rt::Ref<Links>> groups = {GetCommonEntities(), GetPresetEntities()};
  for (size_t i = 0; i < groups.size(); ++i) {
    // A copy of the reference, since push_back below may move the elements of groups.
    const rt::Ref<Links> group = groups[i];
    for (const auto& [id, link] : group->RetrieveSource()->items) {
      if (!seen.insert(id).second) {
        doubles.emplace_back(group, id);
        noteContents(link);
      } else if (const rt::Ref<Links> children = childrenOf(link)) {
        groups.push_back(children);
      }
    }
  }
  // What lies only in a double comes to the stage before that goes.
  for (size_t i = 0; i < contents.size(); ++i) {
    // Copied for the same reason: noteContents may make contents grow while id and link are in
    // use.
    const auto [id, link] = contents[i];
    if (!seen.insert(id).second) {
      noteContents(link);
      continue;
    }
    link->SetParent(EntityParentData());
    GetCommonEntities()->Set(id, link);
  }
  for (const auto& [links, id] : doubles) links->Remove(id);
}

std::string InstanceIdConverter::ConvertTo(const uint32_t& value) const {
  // A buffer of its own: the save worker calls this too.
  char buffer[8];
  // Eight characters hold the largest id, 0xFFFFFFFF, without a terminator.
  return std::string(SimWorldUtil::InstanceIdToSpan(value, buffer));
}

uint32_t InstanceIdConverter::ConvertFrom(std::string_view text) const { return SimWorldUtil::SpanToInstanceId(text); }

}  // namespace Kestrum::Nimbo::SimWorld
