#include "services/zqv/cheat/internal/AutomationCheatProvider.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/internal/EmptyCheatProvider.h"

namespace ZQV::Impl::Cheat {

RT_CLASS(EmptyCheatGroup, RT_BASES(ZQV::Cheat::ICheatGroup));
RT_CLASS(EmptyCheatProvider, RT_BASES(ZQV::Cheat::ICheatProvider));
RT_CLASS(AutomationCheatGroup, RT_BASES(ZQV::Cheat::ICheatGroup));
RT_CLASS(AutomationCheatProvider, RT_BASES(ZQV::Cheat::ICheatProvider));

void AutomationCheatGroup::AddCheats(const Entries& entries) {
  _entries.insert(_entries.end(), entries.begin(), entries.end());
}

void AutomationCheatGroup::InsertCheat(const rt::Ref<Entry>& entry, int32_t index) {
  if (index < 0 || size_t(index) > _entries.size()) throw rt::ArgumentOutOfRangeException("index");
  _entries.insert(_entries.begin() + index, entry);
}

void AutomationCheatGroup::RemoveCheats(const Entries& entries) {
  std::erase_if(_entries, [&](const rt::Ref<Entry>& entry) {
    return std::find(entries.begin(), entries.end(), entry) != entries.end();
  });
}

void AutomationCheatGroup::RemoveCheat(const rt::Ref<Entry>& entry) {
  auto found = std::find(_entries.begin(), _entries.end(), entry);
  if (found != _entries.end()) _entries.erase(found);
}

rt::Ref<::ZQV::Cheat::Entry> AutomationCheatGroup::Find(const std::string& name) const {
  for (const rt::Ref<Entry>& entry : _entries) {
    if (rt::EqualsIgnoringCase(entry->GetName(), name)) return entry;
  }
  return nullptr;
}

bool AutomationCheatGroup::Invoke(const std::string& name) {
  auto entry = Find(name);
  return entry && entry->Press();
}
bool AutomationCheatGroup::SetValue(const std::string& name, const rt::Box& val) {
  auto entry = Find(name);
  return entry && entry->SetValue(val);
}

bool AutomationCheatProvider::IsEnabled() { return ::Kestrum::Zaziv::DidavUrezi::AutomationEnabled; }

rt::Ref<AutomationCheatGroup> AutomationCheatProvider::Find(const std::string& groupName) const {
  if (!IsEnabled()) return nullptr;
  auto found = std::find_if(_groups.begin(), _groups.end(),
                            [&](const rt::Ref<AutomationCheatGroup>& group) { return group->GetName() == groupName; });
  return found == _groups.end() ? nullptr : *found;
}

rt::Ref<::ZQV::Cheat::ICheatGroup> AutomationCheatProvider::GetGroup(const std::string& groupName, bool) {
  if (!IsEnabled()) return rt::New<EmptyCheatGroup>();
  if (auto group = Find(groupName)) return group;
  _groups.push_back(rt::New<AutomationCheatGroup>(groupName));
  return _groups.back();
}

void AutomationCheatProvider::RemoveGroup(const rt::Ref<ICheatGroup>& group) {
  if (!IsEnabled() || !group) return;
  auto found = std::find(_groups.begin(), _groups.end(), group);
  if (found == _groups.end()) return;
  rt::Ref<AutomationCheatGroup> removed = *found;
  _groups.erase(found);
  removed->Clear();
}

void AutomationCheatProvider::RemoveCheat(const rt::Ref<Entry>& entry) {
  if (!IsEnabled()) return;
  for (auto& group : _groups) group->RemoveCheat(entry);
}
void AutomationCheatProvider::RemoveCheats(const Entries& entries) {
  if (!IsEnabled()) return;
  for (auto& group : _groups) group->RemoveCheats(entries);
}

void AutomationCheatProvider::Clear() {
  if (!IsEnabled()) return;
  for (auto& group : std::vector(_groups)) {
    if (group->GetName() != INTERNAL_GROUP) RemoveGroup(rt::Ref<ICheatGroup>(group));
  }
}

bool AutomationCheatProvider::Invoke(const std::string& groupName, const std::string& name) {
  auto group = Find(groupName);
  return group && group->Invoke(name);
}
bool AutomationCheatProvider::SetValue(const std::string& groupName, const std::string& name, const rt::Box& val) {
  auto group = Find(groupName);
  return group && group->SetValue(name, val);
}

}  // namespace ZQV::Impl::Cheat
