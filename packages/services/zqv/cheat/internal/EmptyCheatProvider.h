/*
 * Stands in for a cheat provider and its groups where cheats are switched off. Additions and
 * removals do nothing, while Invoke and SetValue answer false. Callers can therefore use the same
 * interfaces without asking first whether cheats are there.
 */
#pragma once
#include "services/zqv/cheat/Cheat.h"

namespace ZQV::Impl::Cheat {

// For builds without a debug panel: nothing is kept and nothing found.
class EmptyCheatGroup : public rt::Object, public ::ZQV::Cheat::ICheatGroup {
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;

  RT_OBJECT(EmptyCheatGroup)
  int32_t GetSortIndex() const override { return _sortIndex; }
  // The one thing a group remembers, and only for whoever holds this very object.
  void SetSortIndex(int32_t value) override { _sortIndex = value; }
  // GetGroup does not pass the requested name on, so this stays empty.
  const std::string& GetName() const override { return _name; }
  void AddCheats(const Entries&) override {}
  void AddCheat(const rt::Ref<Entry>&) override {}
  void InsertCheat(const rt::Ref<Entry>&, int32_t) override {}
  void RemoveCheats(const Entries&) override {}
  void RemoveCheat(const rt::Ref<Entry>&) override {}
  void Clear() override {}
  bool Invoke(const std::string&) override { return false; }
  bool SetValue(const std::string&, const rt::Box&) override { return false; }

 private:
  int32_t _sortIndex = 0;
  const std::string _name;
};

class EmptyCheatProvider : public rt::Object, public ::ZQV::Cheat::ICheatProvider {
  using Entry = ::ZQV::Cheat::Entry;
  using Entries = ::ZQV::Cheat::Entries;
  using ICheatGroup = ::ZQV::Cheat::ICheatGroup;

  RT_OBJECT(EmptyCheatProvider)
  bool IsShown() const override { return false; }
  void Show() override {}
  void Hide() override {}
  // Gives a new object at each call and never null, so GetGroup(...)->AddCheat(...) works without
  // a check, whatever the last argument. Two calls with one name give two groups: a sort index set
  // on the first is 0 in the second.
  rt::Ref<ICheatGroup> GetGroup(const std::string&, bool) override { return rt::New<EmptyCheatGroup>(); }
  rt::Ref<ICheatGroup> GetGroup(const std::string&, const std::string&, bool) override {
    return rt::New<EmptyCheatGroup>();
  }
  void RemoveGroup(const std::string&) override {}
  void RemoveGroup(const std::string&, const std::string&) override {}
  void RemoveGroup(const rt::Ref<ICheatGroup>&) override {}
  void AddCheats(const std::string&, const Entries&, bool) override {}
  void AddCheat(const std::string&, const rt::Ref<Entry>&, bool) override {}
  void RemoveCheats(const std::string&) override {}
  void RemoveCheat(const rt::Ref<Entry>&) override {}
  void RemoveCheats(const Entries&) override {}
  void Clear() override {}
  bool Invoke(const std::string&, const std::string&) override { return false; }
  bool SetValue(const std::string&, const std::string&, const rt::Box&) override { return false; }
};

}  // namespace ZQV::Impl::Cheat
