#include "sub-apps/sub-app-system/SceneLaunching.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::SubAppSys {

rt::Ref<ISceneLauncher> ISceneLauncher::Current;
rt::Ref<IRunningApps> IRunningApps::Current;

}  // namespace Kestrum::Nimbo::SubAppSys

RT_CLASS(Kestrum::Nimbo::SubAppSys::ILaunchedScene);
RT_CLASS(Kestrum::Nimbo::SubAppSys::ISceneLauncher);
RT_CLASS(Kestrum::Nimbo::SubAppSys::IRunningApps);
