#include "app-3d/launcher/BundleLaunchProcedure.h"

#include "app-3d/app-services/AppGlobal.h"
#include "app-3d/launcher/AppLauncher.h"
#include "app-3d/launcher/AutoWelcome.h"
#include "engine/core/Describe.h"
#include "engine/files/AppFolders.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/Cheat.h"

namespace App::Main {

RT_CLASS(BundleLaunchProcedure, RT_BASES(DozariLaunchProcedure));

void BundleLaunchProcedure::Launch() {
  DozariLaunchProcedure::Launch();
  if (Kestrum::Zaziv::DidavUrezi::CheatEnabled)
    ZQV::Cheat::GetGroup(ZQV::Cheat::GROUP_NIMBO)
        ->AddCheat(ZQV::Cheat::Entry::Button("进入测试子包", &EnterTestSubApp));
  AppLauncher::LoadSubApp(GetAppId(), &AutoWelcome::Init);
}

void BundleLaunchProcedure::EnterTestSubApp() {
  AppGlobal::LaunchSubApp(TestSubAppId, rt::AppFolders::GetPersistentData() + "/" + TestSubAppId);
}

}  // namespace App::Main
