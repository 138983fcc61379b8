/*
 * Lets cheats be kept by tab as well as by group name, on top of the automation provider. The
 * three-argument calls find the group by both names and leave the work to that group, while
 * visibility and the making of groups are overridden here.
 */
#pragma once
#include "services/zqv/cheat/internal/AutomationCheatProvider.h"

namespace ZQV::Impl::Cheat {

// Shows the entries in the debug console, as far as it is there.
class DebugConsoleCheatProvider : public AutomationCheatProvider {
  RT_OBJECT(DebugConsoleCheatProvider)
  bool IsShown() const override;
  void Show() override;
  void Hide() override;

  using AutomationCheatProvider::AddCheat;
  using AutomationCheatProvider::AddCheats;
  using AutomationCheatProvider::RemoveCheats;
  // An overload declared here hides the inherited ones of the same name, hence the using
  // declarations above.
  void AddCheats(const std::string& tabName, const std::string& groupName, const Entries& entries) {
    GetGroup(tabName, groupName, true)->AddCheats(entries);
  }
  void AddCheat(const std::string& tabName, const std::string& groupName, const rt::Ref<Entry>& entry) {
    GetGroup(tabName, groupName, true)->AddCheat(entry);
  }
  // Empties the group but does not remove it.
  void RemoveCheats(const std::string& tabName, const std::string& groupName) {
    GetGroup(tabName, groupName, true)->Clear();
  }

 protected:
  bool IsEnabled() const override { return true; }
  rt::Ref<AutomationCheatGroup> MakeGroup(const std::string& tabName, const std::string& groupName) const override;
  std::string GetInternalGroup() const override { return "NIMBO"; }
};

}  // namespace ZQV::Impl::Cheat
