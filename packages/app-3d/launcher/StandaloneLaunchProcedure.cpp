#include "app-3d/launcher/StandaloneLaunchProcedure.h"

#include "app-3d/app-services/DefaultLoadingAnimation.h"
#include "app-3d/launch-procedures/BundlePreloadingResLoader.h"
#include "app-3d/launch-procedures/BundleSubAppLoader.h"
#include "app-3d/launch-procedures/BundleSubAppManager.h"
#include "app-3d/launcher/AppLauncher.h"
#include "app-3d/launcher/AutoWelcome.h"
#include "app-3d/launcher/BundleLaunchProcedure.h"
#include "engine/core/Describe.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "scene-tools/ue-toolkit/UE.h"
#include "services/zqv/cheat/Cheat.h"
#include "sub-apps/frwk/launching/CrossLoadingManager.h"
#include "sub-apps/sub-app-system/launching/MessageNames.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::MessageNames;
using ::Kestrum::Nimbo::SubAppSys::SubAppSystem;
using ::Kestrum::Nimbo::UEToolkit::Config;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using ::ZQV::Cheat;
using ::ZQV::Scene;

namespace {

Scene::Animation ChooseAnimation(const rt::Box& data) {
  return data.Is<Scene::ISwitchSceneAnimation>() ? data.Get<Scene::Animation>()
                                                 : Scene::GetDefaultSwitchSceneAnimation();
}

// Goes back, or to the first scene, whenever a sub-app asks for it, even during a switch.
class StandaloneCastingHandler : public rt::Object, public Kestrum::Nimbo::SubAppSys::ISubAppCastingHandler {
  RT_LOCAL_OBJECT(StandaloneCastingHandler, Kestrum::Nimbo::SubAppSys::ISubAppCastingHandler)
  void AddListeners(const rt::Ref<ZQV::Cast::ICaster>& caster) override {
    caster->Add(MessageNames::Back, {this, &StandaloneCastingHandler::OnBack});
    caster->Add(MessageNames::Quit, {this, &StandaloneCastingHandler::OnQuit});
  }
  void OnBack(const rt::Box& data) { Scene::GoBack(ChooseAnimation(data)); }
  void OnQuit(const rt::Box& data) { Scene::GoRoot(ChooseAnimation(data)); }
};

void ReturnToFirstScene() {
  Scene::GetGoBackManager()->Clear();
  BasicLaunchProcedure::DropSwitchSession();
  if (!SubAppSystem::IsCurrentValid()) return;
  const auto subApp = SubAppSystem::GetCurrentSubApp();
  // Launch arguments that name no entry mean the first.
  if (const auto entry = subApp->TryGetEntry(subApp->GetLaunchArgs()->EntryResKey))
    Scene::DirectSwitch(subApp->GetAppId(), entry->resKey, Scene::Tag::Title);
}

void ReturnToApp() {
  BasicLaunchProcedure::DropSwitchSession();
  SubAppSystem::Launch(AppCfg3D::Default->GetAppId(), rt::New<DefaultLoadingAnimation>());
}

Config ReadQuestions() {
  constexpr const char *kPath = "app-launch/ue-data.json", *kMissing = "尚未填写ue-data.json";
  if (!PackageAssetsLoader::FileExists(kPath)) return {kMissing, {kMissing, kMissing, kMissing}};
  return Config::LoadFromJson(PackageAssetsLoader::ReadAllText(kPath)).value_or(Config());
}

}  // namespace

void StandaloneLaunchProcedure::OnBuild(const Startupster& startupster) {
  auto installServices = [] {
    SubAppSystem::SetSubAppLoader(rt::New<BundleSubAppLoader>());
    SubAppSystem::SubAppResPreloader = rt::New<BundlePreloadingResLoader>();
    SubAppSystem::Manager = rt::New<BundleSubAppManager>();
    SubAppSystem::SubAppCastingHandler = rt::New<StandaloneCastingHandler>();
  };
  startupster->AddSection(installServices, "SubAppSystem Startup");
  startupster->AddSection([] { Ferrowick::CrossLoadingManager::Initialize(rt::New<DefaultLoadingAnimation>()); },
                          "CrossLoading Redirect");
}

void StandaloneLaunchProcedure::Launch() {
  if (::Kestrum::Zaziv::DidavUrezi::CheatEnabled) {
    Cheat::GetGroup(Cheat::GROUP_NIMBO)
        ->AddCheats({Cheat::Entry::Button("返回首场景", &ReturnToFirstScene),
                     Cheat::Entry::Button("返回单品", &ReturnToApp),
                     Cheat::Entry::Button("进入测试子包", &BundleLaunchProcedure::EnterTestSubApp)});
  }
  AppLauncher::LoadSubApp(AppCfg3D::Default->GetAppId(), &AutoWelcome::Init);
}

void UELaunchProcedure::OnBuild(const Startupster& startupster) {
  StandaloneLaunchProcedure::OnBuild(startupster);
  startupster->AddSection([] { ::Kestrum::Nimbo::UEToolkit::UE::Startup(ReadQuestions()); }, "UEToolkit Startup");
}

void UELaunchProcedure::Launch() {
  AppLauncher::LoadSubApp(::Kestrum::Nimbo::UEToolkit::UE::SUBAPP_ID, &AutoWelcome::Init);
}

RT_CLASS(StandaloneLaunchProcedure, RT_BASES(BasicLaunchProcedure));
RT_CLASS(UELaunchProcedure, RT_BASES(StandaloneLaunchProcedure));

}  // namespace App::Main
