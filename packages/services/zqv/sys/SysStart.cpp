/*
 * Supplies the default parts of the system service and registers the steps that start and clear
 * it. Execute goes through the TrySet methods, because SetInstance would overwrite a part that was
 * put in earlier.
 */
#include "engine/core/Describe.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/sys/Perf.h"
#include "services/zqv/sys/internal/BasicInfo.h"

namespace ZQV::Impl::Sys {

namespace Misc {
class DefaultMisc : public rt::Object, public ::ZQV::Sys::IMisc {
  RT_OBJECT(DefaultMisc)
  void ShowToast(const std::string& toast) override {
    ::Kestrum::Zaziv::Natives::RoutingProtocol::Invoke("kestrum://util/showToast",
                                                       {{"toastStr", toast}, {"isForce", true}});
  }
};
}  // namespace Misc

// Creating BasicInfo already settles and saves the language. AndroidPerf is only created here, not
// evaluated.
struct Bootstrapper {
  static void Execute() {
    ::ZQV::Sys::TrySetInfo(rt::New<Info::Basic::BasicInfo>());
    ::ZQV::Sys::TrySetMisc(rt::New<Misc::DefaultMisc>());
    ::ZQV::Sys::TrySetPerf(rt::New<Perf::Nimbo::AndroidPerf>());
  }
};
static const ModuleSteps steps("Sys", Bootstrapper::Execute, ::ZQV::Sys::ClearEverything);

RT_CLASS(Misc::DefaultMisc, RT_BASES(ZQV::Sys::IMisc));

}  // namespace ZQV::Impl::Sys
