#pragma once
#include "services/zqv/cheat/Cheat.h"

namespace ZQV::Impl::Cheat {

// Keeps the entries for automatic tests and shows nothing.
class AutomationCheatGroup : public rt::Object, public ::ZQV::Cheat::ICheatGroup {
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;

  RT_OBJECT(AutomationCheatGroup)
  explicit AutomationCheatGroup(std::string name) : _name(std::move(name)) {}
  int32_t GetSortIndex() const override { return _sortIndex; }
  void SetSortIndex(int32_t value) override { _sortIndex = value; }
  const std::string& GetName() const override { return _name; }
  void AddCheats(const Entries& entries) override;
  void AddCheat(const rt::Ref<Entry>& entry) override { _entries.push_back(entry); }
  void InsertCheat(const rt::Ref<Entry>& entry, int32_t index) override;
  void RemoveCheats(const Entries& entries) override;
  void RemoveCheat(const rt::Ref<Entry>& entry) override;
  void Clear() override { _entries.clear(); }
  bool Invoke(const std::string& name) override;
  bool SetValue(const std::string& name, const rt::Box& val) override;

 private:
  rt::Ref<Entry> Find(const std::string& name) const;

  int32_t _sortIndex = 0;
  const std::string _name;
  Entries _entries;
};

// For release builds that carry the mark of automatic tests; without it nothing is kept.
class AutomationCheatProvider : public rt::Object, public ::ZQV::Cheat::ICheatProvider {
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;
  using ICheatGroup = ::ZQV::Cheat::ICheatGroup;

  RT_OBJECT(AutomationCheatProvider)
  static constexpr const char* INTERNAL_GROUP = "Automation";  // stays when all is cleared

  bool IsShown() const override { return false; }
  void Show() override {}
  void Hide() override {}
  // A missing group is always made. Tabs don't count.
  rt::Ref<ICheatGroup> GetGroup(const std::string& groupName, bool autoCreate) override;
  rt::Ref<ICheatGroup> GetGroup(const std::string&, const std::string& groupName, bool) override {
    return GetGroup(groupName, false);
  }
  void RemoveGroup(const std::string& groupName) override { RemoveGroup(rt::Ref<ICheatGroup>(Find(groupName))); }
  void RemoveGroup(const std::string&, const std::string& groupName) override { RemoveGroup(groupName); }
  void RemoveGroup(const rt::Ref<ICheatGroup>& group) override;
  void AddCheats(const std::string& groupName, const Entries& entries, bool) override {
    GetGroup(groupName, false)->AddCheats(entries);
  }
  void AddCheat(const std::string& groupName, const rt::Ref<Entry>& entry, bool) override {
    GetGroup(groupName, false)->AddCheat(entry);
  }
  void RemoveCheats(const std::string& groupName) override { GetGroup(groupName, false)->Clear(); }
  void RemoveCheat(const rt::Ref<Entry>& entry) override;
  void RemoveCheats(const Entries& entries) override;
  void Clear() override;
  bool Invoke(const std::string& groupName, const std::string& name) override;
  bool SetValue(const std::string& groupName, const std::string& name, const rt::Box& val) override;

 private:
  static bool IsEnabled();
  // Returns the group of this name. Returns null for an unknown name, and while the provider is not enabled.
  rt::Ref<AutomationCheatGroup> Find(const std::string& groupName) const;
  std::vector<rt::Ref<AutomationCheatGroup>> _groups;
};

}  // namespace ZQV::Impl::Cheat
