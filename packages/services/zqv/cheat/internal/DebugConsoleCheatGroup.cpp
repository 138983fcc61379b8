/*
 * Turns cheat entries into debug console options and keeps both lists in step, so that _options[i]
 * belongs to _entries[i]. In tab mode the options are put on the tab by AddTab, either at once if
 * the panel is visible or when the hub reports that it has become so. Otherwise they go straight
 * into the general container and are taken out of it again one by one or together.
 */
#include "services/zqv/cheat/internal/DebugConsoleCheatGroup.h"

#include "foundation/union/DizerUzevudu.h"

namespace ZQV::Impl::Cheat {

RT_CLASS(DebugConsoleCheatGroup, RT_BASES(AutomationCheatGroup));

using ::Kestrum::Zaziv::DizerUzevudu;
using ::Kestrum::Zaziv::Core3D::DebugConsoleHelper;
using Type = ::ZQV::Cheat::EntryType;

DebugConsoleCheatGroup::DebugConsoleCheatGroup(std::string tabName, std::string name)
    : AutomationCheatGroup(std::move(name)),
      _tabName(std::move(tabName)),
      _isTabMode(DebugConsoleHelper::IsTabMode(_tabName)) {
  WatchPanel();
}

void DebugConsoleCheatGroup::WatchPanel() {
  if (!_isTabMode) return;
  if (auto hub = DizerUzevudu::MessengerHub) {
    hub->Subscribe("DebugConsole", "VisibilityChanged",
                   {rt::WeakRef(this), &DebugConsoleCheatGroup::OnDebuggerVisibilityChanged});
  }
  if (DebugConsoleHelper::IsDebugPanelVisible()) AddTab();
}

void DebugConsoleCheatGroup::SetSortIndex(int32_t value) {
  if (!_isTabMode || value == _sortIndex) return;
  _sortIndex = value;
  // The console learns the new place at the next AddTab, which then calls SortTabs once for it.
  _dirty = true;
}

void DebugConsoleCheatGroup::OnDebuggerVisibilityChanged(const rt::Box& obj) {
  if (obj.GetOr(false)) AddTab();
}

// The tab may be new, made by another group, or left from the last time: afterwards it has exactly our entries.
void DebugConsoleCheatGroup::AddTab() {
  DebugConsoleHelper::TryAddCheatTab(_tabName, _sortIndex);
  if (std::exchange(_dirty, false)) DebugConsoleHelper::SortTabs(_tabName, _sortIndex);
  // Clearing first keeps a refill from doubling: three options stay three, not six.
  DebugConsoleHelper::ClearOptions(_tabName, _name);
  DebugConsoleHelper::AddOptions(_tabName, _options);
}

// Other groups may still have entries on it.
void DebugConsoleCheatGroup::RemoveEmptyTab() {
  // The group stops listening only after the tab was really removed. If controls are left on it,
  // the subscription stays for the next opening.
  if (DebugConsoleHelper::GetControlCount(_tabName) > 0 || !DebugConsoleHelper::RemoveTab(_tabName)) return;
  if (auto hub = DizerUzevudu::MessengerHub) {
    hub->Unsubscribe("DebugConsole", "VisibilityChanged",
                     {rt::WeakRef(this), &DebugConsoleCheatGroup::OnDebuggerVisibilityChanged});
  }
}

::Kestrum::Zaziv::Core3D::DebugOption DebugConsoleCheatGroup::CreateCheat(const rt::Ref<Entry>& entry) const {
  // The inner lambdas copy the reference to the entry, so they can still use it after this method
  // has returned.
  auto makeField = [&]<class T>(T usual) {
    return DebugOption::OfValue(
        entry->GetName(), _name, [=] { return entry->Value.GetOr(usual); },
        [=](T value) {
          // Writing back the same value, say 5 over 5, doesn't call Change.
          if (entry->Value != rt::Box(value)) entry->Change(value);
        });
  };
  const Type type = entry->GetType_();
  // The argument of makeField sets both the type and the fallback value: 0.0f makes a float field.
  // A type not named here becomes a string field.
  DebugOption option = type == Type::Button    ? DebugOption::Of(entry->GetName(), _name, entry, "Press")
                       : type == Type::Bool    ? makeField(false)
                       : type == Type::Integer ? makeField(int32_t(0))
                       : type == Type::Number  ? makeField(0.0f)
                                               : makeField(std::string());
  auto values = entry->Functions.find(Entry::Function::AvailableValues);
  if (values != entry->Functions.end()) {
    for (const std::string& value : values->second.Get<std::vector<std::string>>()) option.extras.push_back(value);
  }
  return option;
}

void DebugConsoleCheatGroup::AddCheats(const Entries& entries) {
  DebugOptions options, pinned;
  for (const rt::Ref<Entry>& entry : entries) {
    options.push_back(CreateCheat(entry));
    if (entry->UIPinned) pinned.push_back(options.back());
  }
  AutomationCheatGroup::AddCheats(entries);
  // Must come before WatchPanel, as AddTab puts all of _options on the tab. With two stored and
  // one added, the tab is refilled with three, while the container gets just the new one.
  _options.insert(_options.end(), options.begin(), options.end());
  // A group that has lost its tab with its last entry no longer listens.
  _isTabMode ? WatchPanel() : DebugConsoleHelper::AddContainer(options);
  if (!pinned.empty()) DebugConsoleHelper::PinOptions(pinned);
}

void DebugConsoleCheatGroup::RemoveCheats(const Entries& entries) {
  DebugOptions removed, unpinned, left;
  // Runs before the base class erases the entries, while the indices still match. Removing B from
  // A, B, C gives removed = {B} and left = {A, C}.
  for (size_t i = 0; i < _entries.size(); ++i) {
    const bool isRemoved = std::ranges::count(entries, _entries[i]) > 0;
    (isRemoved ? removed : left).push_back(_options[i]);
    if (isRemoved && _entries[i]->UIPinned) unpinned.push_back(_options[i]);
  }
  AutomationCheatGroup::RemoveCheats(entries);
  _options = left;
  if (removed.empty()) return;
  if (!unpinned.empty()) DebugConsoleHelper::UnPinOptions(unpinned);
  if (!_isTabMode) return DebugConsoleHelper::RemoveContainer(removed);
  if (DebugConsoleHelper::RemoveOptions(_tabName, removed)) RemoveEmptyTab();
}

void DebugConsoleCheatGroup::Clear() {
  // RemoveCheats would return early with nothing to remove, so the tab of an empty group is dealt
  // with here.
  if (_entries.empty() && _isTabMode) return RemoveEmptyTab();
  // The copy is needed because RemoveCheats erases from _entries while it still reads the list it
  // was given.
  RemoveCheats(Entries(_entries));
}

}  // namespace ZQV::Impl::Cheat
