/*
 * Hands ModuleSteps two steps for "Cheat": one chooses and installs the cheat provider that suits
 * the running application, the other clears the cheats and then the debug console helper.
 */
#include "engine/device/Application.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/cheat/internal/AutomationCheatProvider.h"
#include "services/zqv/cheat/internal/DebugConsoleCheatProvider.h"
#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Cheat {

struct Bootstrapper {
  static void Execute() { ::ZQV::Cheat::SetCheatProvider(Choose()); }

 private:
  static rt::Ref<::ZQV::Cheat::ICheatProvider> Choose() {
    const rt::Application& app = rt::Application::Get();
    if (!app.isPlaying) return rt::New<EmptyCheatProvider>();
    // This test comes before the automation mark, so a playing editor or debug build with that
    // mark still gets the console provider.
    if (app.isEditor || ::ZQV::Sys::GetInfo()->IsDebugBuild()) return rt::New<DebugConsoleCheatProvider>();
    if (::Kestrum::Zaziv::DidavUrezi::AutomationEnabled) return rt::New<AutomationCheatProvider>();
    return rt::New<EmptyCheatProvider>();
  }
};
struct Cleaner {
  static void Execute() {
    ::ZQV::Cheat::ClearEverything();
    ::Kestrum::Zaziv::Core3D::DebugConsoleHelper::ClearEverything();
  }
};
static const ModuleSteps steps("Cheat", Bootstrapper::Execute, Cleaner::Execute);

}  // namespace ZQV::Impl::Cheat
