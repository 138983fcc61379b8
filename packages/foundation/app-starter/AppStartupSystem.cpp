/*
 * Registers a reset that returns the start and clean-up states to their first values and drops the
 * completion source.
 */
#include "foundation/app-starter/AppStartupSystem.h"

#include "engine/core/StateReset.h"

namespace Kestrum::Nimbo::AppStarter {

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  AppStartupSystem::Reset();
  AppCleanerSystem::State = AppCleanerSystem::Status::Unknown;
  AppCleanerSystem::CompletionSource = nullptr;
});

}  // namespace Kestrum::Nimbo::AppStarter
