/*
 * Looks up, changes and removes cheat entries on two levels: the provider picks a group by tab and
 * exact group name, then the group picks an entry by name, ignoring case. GetGroup makes a group
 * that is missing, while Invoke, SetValue and RemoveGroup do nothing without one. These provider
 * calls ask IsEnabled anew, so a change of the flag counts from the next call.
 */
#include "services/zqv/cheat/internal/AutomationCheatProvider.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "foundation/union/DidavUrezi.h"

namespace ZQV::Impl::Cheat {

RT_CLASS(AutomationCheatGroup, RT_BASES(ZQV::Cheat::ICheatGroup));
RT_CLASS(EmptyCheatGroup, RT_BASES(AutomationCheatGroup));
RT_CLASS(AutomationCheatProvider, RT_BASES(ZQV::Cheat::ICheatProvider));
RT_CLASS(EmptyCheatProvider, RT_BASES(AutomationCheatProvider));

void AutomationCheatGroup::AddCheats(const Entries& entries) {
  _entries.insert(_entries.end(), entries.begin(), entries.end());
}

void AutomationCheatGroup::InsertCheat(const rt::Ref<Entry>& entry, int32_t index) {
  // An index equal to the size is allowed and appends: with three entries 0 to 3 are valid, while
  // -1 and 4 throw before anything changes.
  if (index < 0 || size_t(index) > _entries.size()) throw rt::ArgumentOutOfRangeException("index");
  _entries.insert(_entries.begin() + index, entry);
}

void AutomationCheatGroup::RemoveCheats(const Entries& entries) {
  // An entry that was added twice loses both places at once. The list passed in must not be
  // _entries itself, as it is read while _entries is being erased.
  std::erase_if(_entries, [&](const rt::Ref<Entry>& entry) { return std::ranges::count(entries, entry) > 0; });
}

void AutomationCheatGroup::RemoveCheatsOf(const rt::Module& module) {
  Entries gone;
  std::ranges::copy_if(_entries, std::back_inserter(gone), [&](const auto& entry) { return entry->IsOf(module); });
  // The virtual RemoveCheats does the removal, so a subclass that keeps more for each entry can
  // drop that too.
  if (!gone.empty()) RemoveCheats(gone);
}

rt::Ref<::ZQV::Cheat::Entry> AutomationCheatGroup::Find(const std::string& name) const {
  for (const rt::Ref<Entry>& entry : _entries) {
    // The first match wins, so a later entry whose name differs only in case can't be reached by
    // name.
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

bool AutomationCheatProvider::IsEnabled() const { return ::Kestrum::Zaziv::DidavUrezi::AutomationEnabled; }

rt::Ref<AutomationCheatGroup> AutomationCheatProvider::MakeGroup(const std::string&,
                                                                 const std::string& groupName) const {
  return rt::New<AutomationCheatGroup>(groupName);
}

rt::Ref<AutomationCheatGroup> AutomationCheatProvider::Find(const std::string& tabName,
                                                            const std::string& groupName) const {
  for (const rt::Ref<AutomationCheatGroup>& group : _groups) {
    if (IsEnabled() && group->GetName() == groupName && group->IsOnTab(tabName)) return group;
  }
  return nullptr;
}

rt::Ref<::ZQV::Cheat::ICheatGroup> AutomationCheatProvider::GetGroup(const std::string& tabName,
                                                                     const std::string& groupName, bool) {
  // Callers get a throwaway group that drops what is added, so they can go on without a null
  // check.
  if (!IsEnabled()) return rt::New<EmptyCheatGroup>();
  if (auto group = Find(tabName, groupName)) return group;
  return _groups.emplace_back(MakeGroup(tabName, groupName));
}

void AutomationCheatProvider::RemoveGroup(const rt::Ref<ICheatGroup>& group) {
  auto found = std::find(_groups.begin(), _groups.end(), group);
  if (!IsEnabled() || found == _groups.end()) return;
  // Keeps the group alive once it is erased from the list, so that Clear can still run on it. It
  // must be taken before the erase, which invalidates the iterator.
  rt::Ref<AutomationCheatGroup> removed = *found;
  _groups.erase(found);
  removed->Clear();
}

void AutomationCheatProvider::RemoveCheats(const Entries& entries) {
  if (!IsEnabled()) return;
  for (auto& group : _groups) group->RemoveCheats(entries);
}

void AutomationCheatProvider::Clear() {
  // RemoveGroup erases from _groups, so the loop runs over a copy.
  for (auto& group : std::vector(_groups)) {
    if (group->GetName() != GetInternalGroup()) RemoveGroup(rt::Ref<ICheatGroup>(group));
  }
}

bool AutomationCheatProvider::Invoke(const std::string& tabName, const std::string& groupName,
                                     const std::string& name) {
  auto group = Find(tabName, groupName);
  return group && group->Invoke(name);
}

bool AutomationCheatProvider::SetValue(const std::string& tabName, const std::string& groupName,
                                       const std::string& name, const rt::Box& val) {
  auto group = Find(tabName, groupName);
  return group && group->SetValue(name, val);
}

}  // namespace ZQV::Impl::Cheat
