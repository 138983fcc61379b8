#include "services/zqv/cheat/internal/DebugConsoleCheatProvider.h"

#include "engine/core/Describe.h"
#include "services/zqv/cheat/internal/DebugConsoleCheatGroup.h"

namespace ZQV::Impl::Cheat {

RT_CLASS(DebugConsoleCheatProvider, RT_BASES(AutomationCheatProvider));

using ::Kestrum::Zaziv::Core3D::DebugConsoleHelper;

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
