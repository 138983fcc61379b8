#pragma once
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "services/zqv/cheat/internal/AutomationCheatProvider.h"

namespace ZQV::Impl::Cheat {

// A category of options on one tab of the debug console. The console builds a cheat tab when its panel is opened and
// drops it afterwards, so the group fills it anew each time. All other options lie in its general container.
class DebugConsoleCheatGroup : public AutomationCheatGroup {
  using DebugOption = ::Kestrum::Zaziv::Core3D::DebugOption;
  using DebugOptions = ::Kestrum::Zaziv::Core3D::DebugOptions;

  RT_OBJECT(DebugConsoleCheatGroup)
  DebugConsoleCheatGroup(std::string tabName, std::string name);

  bool IsOnTab(const std::string& tabName) const override { return tabName == _tabName; }
  // The tab's place among the others. Tabs of the console's own keep theirs.
  void SetSortIndex(int32_t value) override;
  void AddCheats(const Entries& entries) override;
  void InsertCheat(const rt::Ref<Entry>& entry, int32_t) override { AddCheat(entry); }
  void RemoveCheats(const Entries& entries) override;
  void Clear() override;

 private:
  DebugOption CreateCheat(const rt::Ref<Entry>& entry) const;
  void OnDebuggerVisibilityChanged(const rt::Box& obj);
  // Fills the tab now if the panel is open, and whenever it is opened.
  void WatchPanel();
  void AddTab();
  void RemoveEmptyTab();

  const std::string _tabName;
  const bool _isTabMode;
  bool _dirty = false;
  DebugOptions _options;  // one for each entry
};

}  // namespace ZQV::Impl::Cheat
