/*
 * Holds cheat entries in named groups and finds, presses and sets them by name, without any
 * display. A provider call that names only a group goes on to the overload with the tab "Options",
 * and from there through Find or GetGroup to one group, which then handles its own entries.
 * Subclasses change this at a few virtual points: IsEnabled decides whether groups are kept,
 * MakeGroup which kind is made, and IsOnTab whether the tab name counts.
 */
#pragma once
#include "services/zqv/cheat/Cheat.h"

namespace ZQV::Impl::Cheat {

// Keeps its entries and shows nothing. That is all that automatic tests need; other groups build on it.
class AutomationCheatGroup : public rt::Object, public ::ZQV::Cheat::ICheatGroup {
 protected:
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;

 public:
  RT_OBJECT(AutomationCheatGroup)
  explicit AutomationCheatGroup(std::string name) : _name(std::move(name)) {}
  // The tab is ignored here, so the same group name on tabs "A" and "B" leads to one group. A
  // subclass with real tabs overrides this.
  virtual bool IsOnTab(const std::string& /*tabName*/) const { return true; }
  int32_t GetSortIndex() const override { return _sortIndex; }
  void SetSortIndex(int32_t value) override { _sortIndex = value; }
  const std::string& GetName() const override { return _name; }
  void AddCheats(const Entries& entries) override;
  // Goes through the virtual AddCheats, so a subclass that overrides the list form covers single
  // entries as well.
  void AddCheat(const rt::Ref<Entry>& entry) override { AddCheats({entry}); }
  void InsertCheat(const rt::Ref<Entry>& entry, int32_t index) override;
  void RemoveCheats(const Entries& entries) override;
  void RemoveCheat(const rt::Ref<Entry>& entry) override { RemoveCheats({entry}); }
  void RemoveCheatsOf(const rt::Module& module);
  void Clear() override { _entries.clear(); }
  bool Invoke(const std::string& name) override;
  bool SetValue(const std::string& name, const rt::Box& val) override;

 protected:
  int32_t _sortIndex = 0;
  const std::string _name;
  Entries _entries;

 private:
  rt::Ref<Entry> Find(const std::string& name) const;
};

// Keeps nothing.
class EmptyCheatGroup : public AutomationCheatGroup {
  RT_OBJECT(EmptyCheatGroup)
  EmptyCheatGroup() : AutomationCheatGroup("") {}
  // AddCheat ends here too, so _entries stays empty, and Invoke and SetValue find nothing and
  // return false.
  void AddCheats(const Entries&) override {}
  void InsertCheat(const rt::Ref<Entry>&, int32_t) override {}
};

// For release builds that carry the mark of automatic tests; without it nothing is kept. Other providers build on it.
class AutomationCheatProvider : public rt::Object, public ::ZQV::Cheat::ICheatProvider {
 protected:
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;
  using ICheatGroup = ::ZQV::Cheat::ICheatGroup;

 public:
  RT_OBJECT(AutomationCheatProvider)
  static constexpr const char* DEFAULT_TAB_NAME = "Options";

  bool IsShown() const override { return false; }
  void Show() override {}
  void Hide() override {}
  // A missing group is always made. Without a tab it is that of the console's options.
  rt::Ref<ICheatGroup> GetGroup(const std::string& groupName, bool) override {
    return GetGroup(DEFAULT_TAB_NAME, groupName, true);
  }
  rt::Ref<ICheatGroup> GetGroup(const std::string& tabName, const std::string& groupName, bool) override;
  void RemoveGroup(const std::string& groupName) override { RemoveGroup(DEFAULT_TAB_NAME, groupName); }
  void RemoveGroup(const std::string& tabName, const std::string& groupName) override {
    // Find gives null for an unknown group, which matches nothing in _groups, so the call then has
    // no effect.
    RemoveGroup(rt::Ref<ICheatGroup>(Find(tabName, groupName)));
  }
  void RemoveGroup(const rt::Ref<ICheatGroup>& group) override;
  void AddCheats(const std::string& groupName, const Entries& entries, bool) override {
    // A group that doesn't exist yet is made here. While the provider is disabled, the entries go
    // to an EmptyCheatGroup and are dropped.
    GetGroup(groupName, true)->AddCheats(entries);
  }
  void AddCheat(const std::string& groupName, const rt::Ref<Entry>& entry, bool) override {
    GetGroup(groupName, true)->AddCheat(entry);
  }
  // The emptied group stays listed, and while the provider is enabled a missing one is made by
  // this call. RemoveGroup takes the group off the list instead.
  void RemoveCheats(const std::string& groupName) override { GetGroup(groupName, true)->Clear(); }
  void RemoveCheat(const rt::Ref<Entry>& entry) override { RemoveCheats({entry}); }
  void RemoveCheats(const Entries& entries) override;
  void RemoveCheatsOf(const rt::Module& module) override {
    for (auto& group : _groups) group->RemoveCheatsOf(module);
  }
  void Clear() override;
  bool Invoke(const std::string& groupName, const std::string& name) override {
    return Invoke(DEFAULT_TAB_NAME, groupName, name);
  }
  bool SetValue(const std::string& groupName, const std::string& name, const rt::Box& val) override {
    return SetValue(DEFAULT_TAB_NAME, groupName, name, val);
  }
  bool Invoke(const std::string& tabName, const std::string& groupName, const std::string& name);
  bool SetValue(const std::string& tabName, const std::string& groupName, const std::string& name, const rt::Box& val);

 protected:
  virtual bool IsEnabled() const;
  // Only creates the group; GetGroup adds it to _groups.
  virtual rt::Ref<AutomationCheatGroup> MakeGroup(const std::string& tabName, const std::string& groupName) const;
  // Returns the name of the group that stays when all is cleared.
  virtual std::string GetInternalGroup() const { return "Automation"; }

  std::vector<rt::Ref<AutomationCheatGroup>> _groups;

 private:
  rt::Ref<AutomationCheatGroup> Find(const std::string& tabName, const std::string& groupName) const;
};

// For builds without a debug panel.
class EmptyCheatProvider : public AutomationCheatProvider {
  RT_OBJECT(EmptyCheatProvider)
 protected:
  // With this, GetGroup hands out a new EmptyCheatGroup each time and _groups stays empty.
  bool IsEnabled() const override { return false; }
};

}  // namespace ZQV::Impl::Cheat
