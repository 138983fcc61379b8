#pragma once
#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::SubAppSys {

// Ends as the launch does. When that fails and leaves the child without a game, it calls SubAppSystem::OnLaunchFailed.
rt::Task<> WatchLaunch(rt::Task<> launch);

}  // namespace Kestrum::Nimbo::SubAppSys
