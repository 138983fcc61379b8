/*
 * Routes cheat calls by tab and group name to the groups of the debug console. The inline calls
 * that name only a group go on to the tab overloads with "Options", and the removal of a single
 * entry becomes that of a list of one. Adding and emptying go through GetGroup first and then act
 * on the group it returns.
 */
#pragma once
#include "services/zqv/cheat/DebugConsoleCheatGroup.h"

namespace ZQV::Impl::Cheat {

// Shows the entries in the debug console, as far as it is there.
class DebugConsoleCheatProvider : public rt::Object, public ::ZQV::Cheat::ICheatProvider {
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;
  using ICheatGroup = ::ZQV::Cheat::ICheatGroup;

  RT_OBJECT(DebugConsoleCheatProvider)
  static constexpr const char* INTERNAL_GROUP = "NIMBO";  // stays when all is cleared
  // Stands for the tab when a caller names only a group: RemoveGroup("Audio") means the group
  // "Audio" on "Options".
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
    // The result is used without a null check, as in AddCheat and RemoveCheats below, so GetGroup
    // has to return a group for an unknown name too.
    GetGroup(groupName, false)->AddCheats(entries);
  }
  void AddCheat(const std::string& groupName, const rt::Ref<Entry>& entry, bool) override {
    GetGroup(groupName, false)->AddCheat(entry);
  }
  void RemoveCheats(const std::string& groupName) override { GetGroup(groupName, false)->Clear(); }
  void RemoveCheat(const rt::Ref<Entry>& entry) override { RemoveCheats({entry}); }
  void RemoveCheats(const Entries& entries) override;
  void Clear() override;
  bool Invoke(const std::string& groupName, const std::string& name) override;
  bool SetValue(const std::string& groupName, const std::string& name, const rt::Box& val) override;

 private:
  rt::Ref<DebugConsoleCheatGroup> Find(const std::string& tabName, const std::string& groupName) const;
  std::vector<rt::Ref<DebugConsoleCheatGroup>> _groups;
};

}  // namespace ZQV::Impl::Cheat
