#include "foundation/core3d/helpers/DebugConsoleHelper.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "foundation/core3d/helpers/DebugTool.h"

namespace Kestrum::Zaziv::Core3D {

static DebugTool console({.packageId = "com.kestrum.e3d.debug-console",
                          .moduleName = "Kestrum.E3D.DebugConsole",
                          .entryType = "Kestrum.E3D.DebugConsole.DebugConsoleUtils",
                          .start = "DebugConsoleUtils Initialize",
                          .noType = "Failed to load DebugConsoleUtils type"});

DebugOption DebugOption::Of(std::string name, std::string category, const rt::Ref<rt::Object>& target,
                            const char* member) {
  const rt::Type& type = target->GetType();
  return {.name = std::move(name),
          .category = std::move(category),
          .target = target,
          .method = type.FindMethod(member),
          .property = type.FindMember(member, rt::MemberKind::Property)};
}

void DebugConsoleHelper::Initialize() { console.Start("Initialize"); }
void DebugConsoleHelper::ClearEverything() { console.Call("ClearEverything"); }

bool DebugConsoleHelper::IsDebugPanelVisible() { return console.Ask<bool>("IsDebugPanelVisible"); }
bool DebugConsoleHelper::SetDebugPanelVisible(bool visible) {
  return console.Ask<bool>("SetDebugPanelVisible", visible);
}

bool DebugConsoleHelper::IsTabMode(const std::string& tabName) { return console.Ask<bool>("IsTabMode", tabName); }
int DebugConsoleHelper::GetControlCount(const std::string& tabName) {
  return console.Ask<int>("GetControlCount", tabName);
}
bool DebugConsoleHelper::TryAddCheatTab(const std::string& tabName, int sortIndex) {
  return console.Ask<bool>("TryAddCheatTab", tabName, sortIndex);
}
void DebugConsoleHelper::SortTabs(const std::string& tabName, int sortIndex) {
  console.Call("SortTabs", tabName, sortIndex);
}
bool DebugConsoleHelper::RemoveTab(const std::string& tabName) { return console.Ask<bool>("RemoveTab", tabName); }
void DebugConsoleHelper::OpenTabOptions() { console.Call("OpenTabOptions"); }

bool DebugConsoleHelper::AddOptions(const std::string& tabName, const DebugOptions& options) {
  return !tabName.empty() && !options.empty() && console.Ask<bool>("AddOptions", tabName, options);
}
bool DebugConsoleHelper::RemoveOptions(const std::string& tabName, const DebugOptions& options) {
  return !tabName.empty() && !options.empty() && console.Ask<bool>("RemoveOptions", tabName, options);
}
DebugOptions DebugConsoleHelper::GetOptions(const std::string& tabName, const std::string& optionName) {
  return console.Call("GetOptions", tabName, optionName).value_or(rt::Box()).GetOr(DebugOptions());
}
bool DebugConsoleHelper::ClearOptions(const std::string& tabName, const std::string& optionName) {
  return console.Ask<bool>("ClearOptions", tabName, optionName);
}
void DebugConsoleHelper::PinOptions(const DebugOptions& options) { console.Call("PinOptions", options); }
void DebugConsoleHelper::UnPinOptions(const DebugOptions& options) { console.Call("UnPinOptions", options); }
void DebugConsoleHelper::AddContainer(const DebugOptions& options) { console.Call("AddContainer", options); }
void DebugConsoleHelper::RemoveContainer(const DebugOptions& options) { console.Call("RemoveContainer", options); }
void DebugConsoleHelper::ShowSubOptions(const DebugOptions& options, bool showPanel) {
  console.Call("ShowSubOptions", options, showPanel);
}

void DebugConsoleHelper::AddSystemInfo(const std::string& category, const std::string& name,
                                       const SystemInfoGetter& value, bool isPrivate) {
  console.Call("AddSystemInfo", category, name, value, isPrivate);
}
void DebugConsoleHelper::InsertSystemInfo(const std::string& category, int index, const std::string& name,
                                          const SystemInfoGetter& value, bool isPrivate) {
  console.Call("InsertSystemInfo", category, index, name, value, isPrivate);
}
void DebugConsoleHelper::RemoveSystemInfo(const std::string& category) { console.Call("RemoveSystemInfo", category); }
void DebugConsoleHelper::RemoveSystemInfo(const std::string& category, const std::string& name) {
  console.Call("RemoveSystemInfo", category, name);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] { console.Unload(); });

RT_CLASS(DebugOption);

}  // namespace Kestrum::Zaziv::Core3D
