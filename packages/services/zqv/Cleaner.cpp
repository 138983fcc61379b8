#include "services/zqv/Cleaner.h"

#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "foundation/plainkit/ValueStopwatch.h"
#include "services/zqv/EaseEvaluatorManager.h"
#include "services/zqv/ModuleSteps.h"

namespace ZQV::Impl {

void Cleaner::Execute() {
  int64_t total = 0;
  for (const ModuleSteps* steps : ModuleSteps::InOrder(
           {"Log", "Save", "Sys", "Cast", "DL", "Scene", "Aud", "Request", "TempData", "Res", "Cheat"})) {
    const std::string name = steps->GetName();
    auto watch = ::Plainkit::ValueStopwatch::StartNew();
    rt::Log("[Sweeper] ZQV: " + name);
    rt::Guarded([&] { steps->GetCleanUp()(); });
    int64_t elapsed = watch.GetElapsedTicks() / rt::TimeSpan::kMillisecond;
    rt::Log(rt::Format("[Sweeper] ZQV: {0}, Elapsed: {1:F2}ms", name, elapsed));
    total += elapsed;
  }
  EaseEvaluatorManager::ClearEverything();
  rt::Log(rt::Format("[Sweeper] ZQV Cleaner Elapsed: {0:F2}s", float(total) / 1000));
}

}  // namespace ZQV::Impl
