#include "services/zqv/cheat/internal/DebugConsoleCheatGroup.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "foundation/union/DizerUzevudu.h"
#include "services/zqv/cheat/internal/DebugConsoleOptionProxies.h"

RT_CLASS(ZQV::Impl::Cheat::DebugConsoleCheatGroup, RT_BASES(ZQV::Cheat::ICheatGroup));
RT_CLASS(ZQV::Impl::Cheat::DebugConsoleOptionMethodProxy, RT_METHOD(Invoke));

namespace ZQV::Impl::Cheat {

using ::Kestrum::Zaziv::DizerUzevudu;
using ::Kestrum::Zaziv::Core3D::DebugConsoleHelper;
using Type = ::ZQV::Cheat::EntryType;

DebugConsoleCheatGroup::DebugConsoleCheatGroup(std::string tabName, std::string name)
    : _tabName(std::move(tabName)), _name(std::move(name)), _isTabMode(DebugConsoleHelper::IsTabMode(_tabName)) {
  if (!_isTabMode) return;
  if (auto hub = DizerUzevudu::MessengerHub) {
    hub->Subscribe("DebugConsole", "VisibilityChanged",
                   {rt::WeakRef(this), &DebugConsoleCheatGroup::OnDebuggerVisibilityChanged});
  }
  if (DebugConsoleHelper::IsDebugPanelVisible()) AddTab(true);
}

void DebugConsoleCheatGroup::SetSortIndex(int32_t value) {
  if (!_isTabMode || value == _sortIndex) return;
  _sortIndex = value;
  _dirty = true;
}

void DebugConsoleCheatGroup::OnDebuggerVisibilityChanged(const rt::Box& obj) {
  if (auto isVisible = obj.TryGet<bool>()) AddTab(*isVisible);
}

void DebugConsoleCheatGroup::AddTab(bool isVisible) {
  if (!_isTabMode) return;
  if (!isVisible) {
    for (DebugOption& option : DebugConsoleHelper::GetOptions(_tabName, _name)) _tabOptions.push_back(option);
    return;
  }
  DebugConsoleHelper::TryAddCheatTab(_tabName, _sortIndex);
  if (std::exchange(_dirty, false)) DebugConsoleHelper::SortTabs(_tabName, _sortIndex);
  // Another group may have made the tab.
  if (_tabOptions.empty()) return;
  DebugConsoleHelper::ClearOptions(_tabName, _name);
  DebugConsoleHelper::AddOptions(_tabName, std::exchange(_tabOptions, {}));
}

void DebugConsoleCheatGroup::RemoveTab() {
  if (!_isTabMode || !DebugConsoleHelper::RemoveTab(_tabName)) return;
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
  } else if (!DebugConsoleHelper::AddOptions(_tabName, options)) {
    _tabOptions.insert(_tabOptions.end(), options.begin(), options.end());
    if (DebugConsoleHelper::IsDebugPanelVisible()) AddTab(true);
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
  if (DebugConsoleHelper::RemoveOptions(_tabName, removed)) {
    if (DebugConsoleHelper::GetControlCount(_tabName) == 0) RemoveTab();
    return;
  }
  std::erase_if(_tabOptions, [&](const DebugOption& waiting) {
    return std::any_of(removed.begin(), removed.end(),
                       [&](const DebugOption& option) { return option.target == waiting.target; });
  });
}

void DebugConsoleCheatGroup::Clear() {
  DebugOptions options;
  for (CheatEntryData& data : std::exchange(_cheats, {})) options.push_back(std::move(data.cheatOption));
  if (!_isTabMode) return DebugConsoleHelper::RemoveContainer(options);
  if (!DebugConsoleHelper::RemoveOptions(_tabName, options)) _tabOptions.clear();
  RemoveTab();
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
