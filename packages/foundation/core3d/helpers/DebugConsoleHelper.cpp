/*
 * Sets up the tool through which DebugConsoleHelper reaches the console, naming its package,
 * module and entry type as text, and builds console lines from an object's described members.
 */
#include "foundation/core3d/helpers/DebugConsoleHelper.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"

namespace Kestrum::Zaziv::Core3D {

DebugTool DebugConsoleHelper::console({.packageId = "com.kestrum.e3d.debug-console",
                                       .moduleName = "Kestrum.E3D.DebugConsole",
                                       .entryType = "Kestrum.E3D.DebugConsole.DebugConsoleUtils",
                                       .start = "DebugConsoleUtils Initialize",
                                       .noType = "Failed to load DebugConsoleUtils type"});

DebugOption DebugOption::Of(std::string name, std::string category, const rt::Ref<rt::Object>& target,
                            const char* member) {
  // The target must not be null, as its runtime type is searched. The name is looked up both as a
  // method and as a property, because the caller does not say which it is.
  const rt::Type& type = target->GetType();
  return {.name = std::move(name),
          .category = std::move(category),
          .target = target,
          .method = type.FindMethod(member),
          .property = type.FindMember(member, rt::MemberKind::Property)};
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] { DebugConsoleHelper::console.Unload(); });

RT_CLASS(DebugOption);

}  // namespace Kestrum::Zaziv::Core3D
