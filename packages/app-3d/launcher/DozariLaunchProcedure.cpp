#include "app-3d/launcher/DozariLaunchProcedure.h"

#include "app-3d/launch-procedures/BundleCastingHandler.h"
#include "app-3d/launch-procedures/BundlePreloadingResLoader.h"
#include "app-3d/launch-procedures/BundleSubAppLoader.h"
#include "app-3d/launch-procedures/BundleSubAppManager.h"
#include "app-3d/launch-procedures/GoBackManagers.h"
#include "engine/core/Describe.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/scene/Scene.h"
#include "sub-apps/asset-toolkit/AssetBundleManager.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/upkeep/MainSubAppCtrl.h"

namespace App::Main {

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Zaziv::Natives::GameStatus;
using Kestrum::Zaziv::Natives::GameStatusSender;

namespace {

// The first time that the server's data has come, the main sub-app looks for its own update.
void OnSubAppDataUpdated(bool changed) {
  SubAppDataService::OnServiceStopped.Remove(&OnSubAppDataUpdated);
  if (changed) MainSubAppCtrl::CheckUpdate();
}

void ListenForSubAppData() {
  SubAppDataService::OnServiceStopped.Remove(&OnSubAppDataUpdated);
  SubAppDataService::OnServiceStopped.Add(&OnSubAppDataUpdated);
}

void InstallSubAppServices() {
  SubAppSystem::SetSubAppLoader(rt::New<BundleSubAppLoader>());
  SubAppSystem::SubAppResPreloader = rt::New<BundlePreloadingResLoader>();
  SubAppSystem::Manager = rt::New<BundleSubAppManager>();
  SubAppSystem::SubAppCastingHandler = rt::New<BundleCastingHandler>();
  // The child would look at a world without life.
  SubAppSystem::OnLaunchFailed = [] { GameStatusSender::SendGameStatus(GameStatus::Error); };
}

void ReturnToMain() {
  BasicLaunchProcedure::DropSwitchSession();
  SubAppSystem::Launch(Kestrum::Zaziv::Core3D::AppCfg3D::Default->GetAppId());
}

}  // namespace

void DozariLaunchProcedure::OnBuild(const Startupster& startupster) {
  startupster->AddSection(
      [] { ZQV::Scene::SetInstance(rt::Ref<ZQV::Scene::ISceneGoBackManager>(rt::New<BundleGoBackManager>())); },
      "ZQV Override");
  startupster->AddSection(&InstallSubAppServices, "SubAppSystem");
  startupster->AddSection(&ListenForSubAppData, "SubAppDataService");
}

void DozariLaunchProcedure::BeforeLaunch(const Startupster& startupster) {
  startupster->AddSection([this] { return StartCrossLoading(); }, "Daemon-CrossLoading");
}

rt::Task<> DozariLaunchProcedure::StartCrossLoading() {
  co_await Kestrum::Nimbo::AssetToolkit::AssetBundleManager::Init(SubAppMan::GetDefaultSubAppData());
  co_await BasicLaunchProcedure::StartCrossLoading();
}

void DozariLaunchProcedure::Launch() {
  if (!Kestrum::Zaziv::DidavUrezi::CheatEnabled) return;
  ZQV::Cheat::GetGroup(ZQV::Cheat::GROUP_NIMBO)->AddCheat(ZQV::Cheat::Entry::Button("返回主体子包", &ReturnToMain));
}

RT_CLASS(DozariLaunchProcedure, RT_BASES(BasicLaunchProcedure));

}  // namespace App::Main
