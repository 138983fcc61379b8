#include "services/zqv/cheat/internal/DebugConsoleCheatProvider.h"

#include <algorithm>

#include "engine/core/Describe.h"

namespace ZQV::Impl::Cheat {

RT_CLASS(DebugConsoleCheatProvider, RT_BASES(ZQV::Cheat::ICheatProvider));

using ::Kestrum::Zaziv::Core3D::DebugConsoleHelper;

bool DebugConsoleCheatProvider::IsShown() const { return DebugConsoleHelper::IsDebugPanelVisible(); }
void DebugConsoleCheatProvider::Show() { DebugConsoleHelper::OpenTabOptions(); }
void DebugConsoleCheatProvider::Hide() { DebugConsoleHelper::SetDebugPanelVisible(false); }

rt::Ref<DebugConsoleCheatGroup> DebugConsoleCheatProvider::Find(const std::string& tabName,
                                                                const std::string& groupName) const {
  for (const rt::Ref<DebugConsoleCheatGroup>& group : _groups) {
    if (group->GetTabName() == tabName && group->GetName() == groupName) return group;
  }
  return nullptr;
}

rt::Ref<::ZQV::Cheat::ICheatGroup> DebugConsoleCheatProvider::GetGroup(const std::string& tabName,
                                                                       const std::string& groupName, bool) {
  if (auto group = Find(tabName, groupName)) return group;
  int32_t sortIndex = 0;
  for (const rt::Ref<DebugConsoleCheatGroup>& group : _groups) {
    if (group->GetTabName() == tabName) sortIndex = group->GetSortIndex();
  }
  _groups.push_back(rt::New<DebugConsoleCheatGroup>(tabName, groupName));
  _groups.back()->SetSortIndex(sortIndex);
  return _groups.back();
}

void DebugConsoleCheatProvider::RemoveGroup(const std::string& tabName, const std::string& groupName) {
  RemoveGroup(rt::Ref<ICheatGroup>(Find(tabName, groupName)));
}

void DebugConsoleCheatProvider::RemoveGroup(const rt::Ref<ICheatGroup>& group) {
  auto found = std::find(_groups.begin(), _groups.end(), group);
  if (found == _groups.end()) return;
  rt::Ref<DebugConsoleCheatGroup> removed = *found;
  _groups.erase(found);
  removed->Clear();
}

void DebugConsoleCheatProvider::RemoveCheats(const Entries& entries) {
  for (auto& group : _groups) group->RemoveCheats(entries);
}

void DebugConsoleCheatProvider::Clear() {
  for (auto& group : std::vector(_groups)) {
    if (group->GetName() != INTERNAL_GROUP) RemoveGroup(rt::Ref<ICheatGroup>(group));
  }
}

bool DebugConsoleCheatProvider::Invoke(const std::string& tabName, const std::string& groupName,
                                       const std::string& name) {
  auto group = Find(tabName, groupName);
  return group && group->Invoke(name);
}
bool DebugConsoleCheatProvider::SetValue(const std::string& tabName, const std::string& groupName,
                                         const std::string& name, const rt::Box& val) {
  auto group = Find(tabName, groupName);
  return group && group->SetValue(name, val);
}

}  // namespace ZQV::Impl::Cheat
