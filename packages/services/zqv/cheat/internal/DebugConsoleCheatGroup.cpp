#include "services/zqv/cheat/internal/DebugConsoleCheatGroup.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "foundation/union/DizerUzevudu.h"
#include "services/zqv/cheat/internal/DebugConsoleOptionProxies.h"

namespace ZQV::Impl::Cheat {

RT_CLASS(DebugConsoleCheatGroup, RT_BASES(ZQV::Cheat::ICheatGroup));
RT_CLASS(DebugConsoleOptionMethodProxy, RT_METHOD(Invoke));

using ::Kestrum::Zaziv::DizerUzevudu;
using ::Kestrum::Zaziv::Core3D::DebugConsoleHelper;
using Type = ::ZQV::Cheat::EntryType;

DebugConsoleCheatGroup::DebugConsoleCheatGroup(std::string tabName, std::string name)
    : _tabName(std::move(tabName)), _name(std::move(name)), _isTabMode(DebugConsoleHelper::IsTabMode(_tabName)) {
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
  _dirty = true;
}

void DebugConsoleCheatGroup::OnDebuggerVisibilityChanged(const rt::Box& obj) {
  if (obj.GetOr(false)) AddTab();
}

// The tab may be new, made by another group, or left from the last time: afterwards it has exactly our entries.
void DebugConsoleCheatGroup::AddTab() {
  DebugConsoleHelper::TryAddCheatTab(_tabName, _sortIndex);
  if (std::exchange(_dirty, false)) DebugConsoleHelper::SortTabs(_tabName, _sortIndex);
  DebugOptions options;
  for (const CheatEntryData& data : _cheats) options.push_back(data.cheatOption);
  DebugConsoleHelper::ClearOptions(_tabName, _name);
  DebugConsoleHelper::AddOptions(_tabName, options);
}

// Other groups may still have entries on it.
void DebugConsoleCheatGroup::RemoveEmptyTab() {
  if (DebugConsoleHelper::GetControlCount(_tabName) > 0 || !DebugConsoleHelper::RemoveTab(_tabName)) return;
  if (auto hub = DizerUzevudu::MessengerHub) {
    hub->Unsubscribe("DebugConsole", "VisibilityChanged",
                     {rt::WeakRef(this), &DebugConsoleCheatGroup::OnDebuggerVisibilityChanged});
  }
}

::Kestrum::Zaziv::Core3D::DebugOption DebugConsoleCheatGroup::CreateCheat(const rt::Ref<Entry>& entry) const {
  DebugOption option{.name = entry->GetName(), .category = _name};
  switch (entry->GetType_()) {
    case Type::Button:
      option.target = rt::New<DebugConsoleOptionMethodProxy>(entry);
      break;
    case Type::Bool:
      option.target = rt::New<DebugConsoleOptionPropertyProxy<bool>>(entry);
      break;
    case Type::Integer:
      option.target = rt::New<DebugConsoleOptionPropertyProxy<int32_t>>(entry);
      break;
    case Type::Number:
      option.target = rt::New<DebugConsoleOptionPropertyProxy<float>>(entry);
      break;
    case Type::String:
    case Type::Select:
      option.target = rt::New<DebugConsoleOptionPropertyProxy<std::string>>(entry);
      break;
  }
  const rt::Type& type = option.target->GetType();
  option.method = type.FindMethod("Invoke");
  option.property = type.FindMember("Target", rt::MemberKind::Property);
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
    _cheats.push_back({entry, options.back()});
  }
  if (!_isTabMode) {
    DebugConsoleHelper::AddContainer(options);
  } else {
    // A group that has lost its tab with its last entry no longer listens.
    WatchPanel();
  }
  if (!pinned.empty()) DebugConsoleHelper::PinOptions(pinned);
}

void DebugConsoleCheatGroup::RemoveCheats(const Entries& entries) {
  DebugOptions removed, unpinned;
  std::erase_if(_cheats, [&](const CheatEntryData& data) {
    if (std::find(entries.begin(), entries.end(), data.entry) == entries.end()) return false;
    removed.push_back(data.cheatOption);
    if (data.entry->UIPinned) unpinned.push_back(data.cheatOption);
    return true;
  });
  if (removed.empty()) return;
  if (!unpinned.empty()) DebugConsoleHelper::UnPinOptions(unpinned);
  if (!_isTabMode) return DebugConsoleHelper::RemoveContainer(removed);
  if (DebugConsoleHelper::RemoveOptions(_tabName, removed)) RemoveEmptyTab();
}

void DebugConsoleCheatGroup::Clear() {
  if (_cheats.empty() && _isTabMode) return RemoveEmptyTab();
  Entries entries;
  for (const CheatEntryData& data : _cheats) entries.push_back(data.entry);
  RemoveCheats(entries);
}

rt::Ref<::ZQV::Cheat::Entry> DebugConsoleCheatGroup::Find(const std::string& name) const {
  for (const CheatEntryData& data : _cheats) {
    if (rt::EqualsIgnoringCase(data.entry->GetName(), name)) return data.entry;
  }
  return nullptr;
}

bool DebugConsoleCheatGroup::Invoke(const std::string& name) {
  auto entry = Find(name);
  return entry && entry->Press();
}
bool DebugConsoleCheatGroup::SetValue(const std::string& name, const rt::Box& val) {
  auto entry = Find(name);
  return entry && entry->SetValue(val);
}

}  // namespace ZQV::Impl::Cheat
