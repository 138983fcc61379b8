#include "sub-apps/sub-app-system/SceneLaunching.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::SubAppSys {

rt::Ref<ISceneLauncher> ISceneLauncher::Current;

}  // namespace Kestrum::Nimbo::SubAppSys

RT_CLASS(Kestrum::Nimbo::SubAppSys::ILaunchedScene);
RT_CLASS(Kestrum::Nimbo::SubAppSys::ISceneLauncher);
