#pragma once
#include "services/zqv/cheat/internal/DebugConsoleCheatGroup.h"

namespace ZQV::Impl::Cheat {

// Shows the entries in the debug console, as far as it is there.
class DebugConsoleCheatProvider : public rt::Object, public ::ZQV::Cheat::ICheatProvider {
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;
  using ICheatGroup = ::ZQV::Cheat::ICheatGroup;

  RT_OBJECT(DebugConsoleCheatProvider)
  static constexpr const char* INTERNAL_GROUP = "NIMBO";  // stays when all is cleared
  static constexpr const char* DEFAULT_TAB_NAME = "Options";

  bool IsShown() const override;
  void Show() override;
  void Hide() override;

  // A missing group is always made. Without a tab it is that of the console's options.
  rt::Ref<ICheatGroup> GetGroup(const std::string& groupName, bool) override {
    return GetGroup(DEFAULT_TAB_NAME, groupName, false);
  }
  rt::Ref<ICheatGroup> GetGroup(const std::string& tabName, const std::string& groupName, bool autoCreate) override;
  void RemoveGroup(const std::string& groupName) override { RemoveGroup(DEFAULT_TAB_NAME, groupName); }
  void RemoveGroup(const std::string& tabName, const std::string& groupName) override;
  void RemoveGroup(const rt::Ref<ICheatGroup>& group) override;
  void AddCheats(const std::string& groupName, const Entries& entries, bool) override {
    AddCheats(DEFAULT_TAB_NAME, groupName, entries);
  }
  void AddCheat(const std::string& groupName, const rt::Ref<Entry>& entry, bool) override {
    AddCheat(DEFAULT_TAB_NAME, groupName, entry);
  }
  void RemoveCheats(const std::string& groupName) override { RemoveCheats(DEFAULT_TAB_NAME, groupName); }
  void RemoveCheat(const rt::Ref<Entry>& entry) override { RemoveCheats({entry}); }
  void RemoveCheats(const Entries& entries) override;
  void Clear() override;
  bool Invoke(const std::string& groupName, const std::string& name) override {
    return Invoke(DEFAULT_TAB_NAME, groupName, name);
  }
  bool SetValue(const std::string& groupName, const std::string& name, const rt::Box& val) override {
    return SetValue(DEFAULT_TAB_NAME, groupName, name, val);
  }

  // The same for the groups of any tab.
  void AddCheats(const std::string& tabName, const std::string& groupName, const Entries& entries) {
    GetGroup(tabName, groupName, false)->AddCheats(entries);
  }
  void AddCheat(const std::string& tabName, const std::string& groupName, const rt::Ref<Entry>& entry) {
    GetGroup(tabName, groupName, false)->AddCheat(entry);
  }
  void RemoveCheats(const std::string& tabName, const std::string& groupName) {
    GetGroup(tabName, groupName, false)->Clear();
  }
  bool Invoke(const std::string& tabName, const std::string& groupName, const std::string& name);
  bool SetValue(const std::string& tabName, const std::string& groupName, const std::string& name, const rt::Box& val);

 private:
  rt::Ref<DebugConsoleCheatGroup> Find(const std::string& tabName, const std::string& groupName) const;
  std::vector<rt::Ref<DebugConsoleCheatGroup>> _groups;
};

}  // namespace ZQV::Impl::Cheat
