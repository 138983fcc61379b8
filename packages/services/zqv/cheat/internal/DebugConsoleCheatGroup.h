#pragma once
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "services/zqv/cheat/Cheat.h"

namespace ZQV::Impl::Cheat {

// A category of options on one tab of the debug console. The console builds a cheat tab when its panel is opened and
// drops it afterwards, so the group fills it anew each time. All other options lie in its general container.
class DebugConsoleCheatGroup : public rt::Object, public ::ZQV::Cheat::ICheatGroup {
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;
  using DebugOption = ::Kestrum::Zaziv::Core3D::DebugOption;
  using DebugOptions = ::Kestrum::Zaziv::Core3D::DebugOptions;

  RT_OBJECT(DebugConsoleCheatGroup)
  DebugConsoleCheatGroup(std::string tabName, std::string name);

  const std::string& GetTabName() const { return _tabName; }
  const std::string& GetName() const override { return _name; }
  // The tab's place among the others. Tabs of the console's own keep theirs.
  int32_t GetSortIndex() const override { return _sortIndex; }
  void SetSortIndex(int32_t value) override;

  void AddCheats(const Entries& entries) override;
  void AddCheat(const rt::Ref<Entry>& entry) override { AddCheats({entry}); }
  void InsertCheat(const rt::Ref<Entry>& entry, int32_t) override { AddCheat(entry); }
  void RemoveCheats(const Entries& entries) override;
  void RemoveCheat(const rt::Ref<Entry>& entry) override { RemoveCheats({entry}); }
  void Clear() override;
  bool Invoke(const std::string& name) override;
  bool SetValue(const std::string& name, const rt::Box& val) override;

 private:
  struct CheatEntryData {
    rt::Ref<Entry> entry;
    DebugOption cheatOption;
  };
  DebugOption CreateCheat(const rt::Ref<Entry>& entry) const;
  rt::Ref<Entry> Find(const std::string& name) const;
  void OnDebuggerVisibilityChanged(const rt::Box& obj);
  // Fills the tab now if the panel is open, and whenever it is opened.
  void WatchPanel();
  void AddTab();
  void RemoveEmptyTab();

  const std::string _tabName, _name;
  const bool _isTabMode;
  int32_t _sortIndex = 0;
  bool _dirty = false;
  std::vector<CheatEntryData> _cheats;
};

}  // namespace ZQV::Impl::Cheat
