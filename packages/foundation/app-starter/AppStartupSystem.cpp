#include "foundation/app-starter/AppStartupSystem.h"

#include "engine/core/StateReset.h"

namespace Kestrum::Nimbo::AppStarter {

static const rt::StateReset reset(
    [] {
      AppStartupSystem::Reset();
      AppCleanerSystem::State = AppCleanerSystem::Status::Unknown;
      AppCleanerSystem::CompletionSource = nullptr;
    },
    rt::Until::ProcessEnds);

}  // namespace Kestrum::Nimbo::AppStarter
