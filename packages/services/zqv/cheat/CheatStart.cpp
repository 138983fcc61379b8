#include "engine/device/Application.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/cheat/AutomationCheatProvider.h"
#include "services/zqv/cheat/EmptyCheatProvider.h"

namespace ZQV::Impl::Cheat {

struct Bootstrapper {
  static void Execute() { ::ZQV::Cheat::SetCheatProvider(Choose()); }

 private:
  static rt::Ref<::ZQV::Cheat::ICheatProvider> Choose() {
    const rt::Application& app = rt::Application::Get();
    if (!app.isPlaying) return rt::New<EmptyCheatProvider>();
    if (::Kestrum::Zaziv::DidavUrezi::AutomationEnabled) return rt::New<AutomationCheatProvider>();
    return rt::New<EmptyCheatProvider>();
  }
};
static const ModuleSteps steps("Cheat", Bootstrapper::Execute, ::ZQV::Cheat::ClearEverything);

}  // namespace ZQV::Impl::Cheat
