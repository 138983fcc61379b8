/*
 * Holds the slot for the current launcher and registers both interfaces.
 */
#include "sub-apps/sub-app-system/SceneLaunching.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::SubAppSys {

rt::Ref<ISceneLauncher> ISceneLauncher::Current;

RT_CLASS(ILaunchedScene);
RT_CLASS(ISceneLauncher);

}  // namespace Kestrum::Nimbo::SubAppSys
