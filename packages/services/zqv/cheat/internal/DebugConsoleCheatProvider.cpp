#include "services/zqv/cheat/internal/DebugConsoleCheatProvider.h"

#include "engine/core/Describe.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/union/DizerUzevudu.h"

namespace ZQV::Impl::Cheat {

RT_CLASS(DebugConsoleCheatProvider, RT_BASES(AutomationCheatProvider));

using ::Kestrum::Zaziv::DizerUzevudu;
using ::Kestrum::Zaziv::Core3D::DebugConsoleHelper;

// A category of options on one tab of the debug console. The console builds a cheat tab when its panel is opened and
// drops it afterwards, so the group fills it anew each time. All other options lie in its general container.
class DebugConsoleCheatGroup : public AutomationCheatGroup {
  using DebugOption = ::Kestrum::Zaziv::Core3D::DebugOption;
  using DebugOptions = ::Kestrum::Zaziv::Core3D::DebugOptions;
  using Type = ::ZQV::Cheat::EntryType;

  RT_LOCAL_OBJECT(DebugConsoleCheatGroup, AutomationCheatGroup)
  DebugConsoleCheatGroup(std::string tabName, std::string name)
      : AutomationCheatGroup(std::move(name)),
        _tabName(std::move(tabName)),
        _isTabMode(DebugConsoleHelper::IsTabMode(_tabName)) {
    WatchPanel();
  }

  bool IsOnTab(const std::string& tabName) const override { return tabName == _tabName; }
  // The tab's place among the others. Tabs of the console's own keep theirs.
  void SetSortIndex(int32_t value) override {
    if (!_isTabMode || value == _sortIndex) return;
    _sortIndex = value;
    _dirty = true;
  }
  void AddCheats(const Entries& entries) override {
    DebugOptions options, pinned;
    for (const rt::Ref<Entry>& entry : entries) {
      options.push_back(CreateCheat(entry));
      if (entry->UIPinned) pinned.push_back(options.back());
    }
    AutomationCheatGroup::AddCheats(entries);
    _options.insert(_options.end(), options.begin(), options.end());
    // A group that has lost its tab with its last entry no longer listens.
    _isTabMode ? WatchPanel() : DebugConsoleHelper::AddContainer(options);
    if (!pinned.empty()) DebugConsoleHelper::PinOptions(pinned);
  }
  void InsertCheat(const rt::Ref<Entry>& entry, int32_t) override { AddCheat(entry); }
  void RemoveCheats(const Entries& entries) override {
    DebugOptions removed, unpinned, left;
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
  void Clear() override {
    if (_entries.empty() && _isTabMode) return RemoveEmptyTab();
    RemoveCheats(Entries(_entries));
  }

 private:
  DebugOption CreateCheat(const rt::Ref<Entry>& entry) const {
    auto makeField = [&]<class T>(T usual) {
      return DebugOption::OfValue(
          entry->GetName(), _name, [=] { return entry->Value.GetOr(usual); },
          [=](T value) {
            if (entry->Value != rt::Box(value)) entry->Change(value);
          });
    };
    const Type type = entry->GetType_();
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
  void OnDebuggerVisibilityChanged(const rt::Box& obj) {
    if (obj.GetOr(false)) AddTab();
  }
  // Fills the tab now if the panel is open, and whenever it is opened.
  void WatchPanel() {
    if (!_isTabMode) return;
    if (auto hub = DizerUzevudu::MessengerHub) {
      hub->Subscribe("DebugConsole", "VisibilityChanged",
                     {rt::WeakRef(this), &DebugConsoleCheatGroup::OnDebuggerVisibilityChanged});
    }
    if (DebugConsoleHelper::IsDebugPanelVisible()) AddTab();
  }
  // The tab may be new, made by another group, or left from the last time: afterwards it has exactly our entries.
  void AddTab() {
    DebugConsoleHelper::TryAddCheatTab(_tabName, _sortIndex);
    if (std::exchange(_dirty, false)) DebugConsoleHelper::SortTabs(_tabName, _sortIndex);
    DebugConsoleHelper::ClearOptions(_tabName, _name);
    DebugConsoleHelper::AddOptions(_tabName, _options);
  }
  // Other groups may still have entries on it.
  void RemoveEmptyTab() {
    if (DebugConsoleHelper::GetControlCount(_tabName) > 0 || !DebugConsoleHelper::RemoveTab(_tabName)) return;
    if (auto hub = DizerUzevudu::MessengerHub) {
      hub->Unsubscribe("DebugConsole", "VisibilityChanged",
                       {rt::WeakRef(this), &DebugConsoleCheatGroup::OnDebuggerVisibilityChanged});
    }
  }

  const std::string _tabName;
  const bool _isTabMode;
  bool _dirty = false;
  DebugOptions _options;  // one for each entry
};

bool DebugConsoleCheatProvider::IsShown() const { return DebugConsoleHelper::IsDebugPanelVisible(); }
void DebugConsoleCheatProvider::Show() { DebugConsoleHelper::OpenTabOptions(); }
void DebugConsoleCheatProvider::Hide() { DebugConsoleHelper::SetDebugPanelVisible(false); }

rt::Ref<AutomationCheatGroup> DebugConsoleCheatProvider::MakeGroup(const std::string& tabName,
                                                                   const std::string& groupName) const {
  auto made = rt::New<DebugConsoleCheatGroup>(tabName, groupName);
  for (const rt::Ref<AutomationCheatGroup>& group : _groups) {
    if (group->IsOnTab(tabName)) made->SetSortIndex(group->GetSortIndex());
  }
  return made;
}

}  // namespace ZQV::Impl::Cheat
