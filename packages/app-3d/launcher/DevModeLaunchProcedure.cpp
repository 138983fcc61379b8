#include "app-3d/launcher/DevModeLaunchProcedure.h"

#include "app-3d/app-services/AppGlobal.h"
#include "app-3d/launch-procedures/BundleCastingHandler.h"
#include "app-3d/launch-procedures/BundlePreloadingResLoader.h"
#include "app-3d/launch-procedures/BundleSubAppManager.h"
#include "app-3d/launch-procedures/GoBackManagers.h"
#include "app-3d/launcher/BundleLaunchProcedure.h"
#include "app-3d/launcher/StageHandlers.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"
#include "engine/text/Json.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "scene-tools/ue-toolkit/UE.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::SubApp;
using ::Kestrum::Nimbo::SubAppSys::SubAppLaunchArgs;
using ::Kestrum::Nimbo::SubAppSys::SubAppLaunchMode;
using ::Kestrum::Nimbo::SubAppSys::SubAppSystem;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::Kestrum::Zaziv::Core3D::AppSetting;
using ::ZQV::Cheat;
using ::ZQV::Scene;

namespace {

const rt::StateReset reset(rt::Until::ProcessEnds, [] { DevModeLaunchProcedure::ProjectFolder.clear(); });

std::optional<std::string> ReadProjectFile(const char* name) {
  const std::string path = rt::Path::Combine(DevModeLaunchProcedure::ProjectFolder, "Assets/Hotfix/~Config", name);
  return rt::File::Exists(path) ? std::optional(rt::File::ReadAllText(path)) : std::nullopt;
}

using DevModeCastingHandler = BundleCastingHandler;
using DevModeGoBackManager = BundleGoBackManager;

// The editor has the assets of the app that is being made at hand.
class DevModePreloadingResLoader : public rt::Object, public Kestrum::Nimbo::SubAppSys::ISubAppResPreloader {
  RT_LOCAL_OBJECT(DevModePreloadingResLoader, Kestrum::Nimbo::SubAppSys::ISubAppResPreloader)
  rt::Task<> Preload(rt::Ref<SubApp> subApp) override {
    if (!AppCfg3D::IsDefaultApp(subApp->GetAppId())) co_await BundlePreloadingResLoader::TryPreload(subApp);
  }
  rt::Task<> UnloadAll(rt::Ref<SubApp> subApp) override {
    if (!AppCfg3D::IsDefaultApp(subApp->GetAppId())) co_await BundlePreloadingResLoader::TryUnloadAll(subApp);
  }
};

// The open scene has no address, so that the way back from other sub-apps leads to the first entry.
class DevModeSubAppStartingStageHandler : public AppStageHandler {
  RT_LOCAL_OBJECT(DevModeSubAppStartingStageHandler, AppStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::StartDomainLoading; }
  void Handle(const rt::Ref<SubApp>& subApp) override {
    const auto& setting = subApp->GetAppSetting();
    if (!setting || setting->entries.empty()) return;
    ::ZQV::Log::Error("当前场景未配置Addressable资源路径，切换至其它子包以后将回到entries配置的第一个入口！");
    if (const std::string& scene = setting->entries[0].resKey; !scene.empty())
      Scene::SetCurrentSceneTag(subApp->GetAppId(), scene, Scene::Tag::Normal);
  }
};

void InstallServices() {
  SubAppSystem::SetSubAppLoader(rt::New<DevModeSubAppLoader>());
  SubAppSystem::SubAppResPreloader = rt::New<DevModePreloadingResLoader>();
  SubAppSystem::Manager = rt::New<BundleSubAppManager>();
  SubAppSystem::SubAppCastingHandler = rt::New<DevModeCastingHandler>();
}

void StartTestMode() {
  if (const auto text = ReadProjectFile("ue-data.json"))
    ::Kestrum::Nimbo::UEToolkit::UE::Startup(::Kestrum::Nimbo::UEToolkit::Config::LoadFromJson(*text));
}

}  // namespace

void DevModeLaunchProcedure::OnBuild(const Startupster& startupster) {
  startupster->AddSection(
      [] { Scene::SetInstance(rt::Ref<Scene::ISceneGoBackManager>(rt::New<DevModeGoBackManager>())); }, "ZQV Override");
  startupster->AddSection(&InstallServices, "SubAppSystem Startup");
  startupster->AddSection(&StartTestMode, "UEToolkit Startup");
}

void DevModeLaunchProcedure::BeforeLaunch(const Startupster& startupster) {
  if (AppCfg3D::Default->IsMain())
    startupster->AddSection([this] { return StartCrossLoading(); }, "DaemonAssembly and CrossLoading");
}

void DevModeLaunchProcedure::Launch() {
  auto returnToMain = [appId = GetAppId()] {
    Scene::GetGoBackManager()->Clear();
    DropSwitchSession();
    SubAppSystem::Launch(appId);
  };
  auto enterTest = [] { AppGlobal::LaunchSubApp(BundleLaunchProcedure::TestSubAppId, TestSubAppFolder); };
  Cheat::GetGroup(Cheat::GROUP_NIMBO)
      ->AddCheats(
          {Cheat::Entry::Button("返回主体子包", returnToMain), Cheat::Entry::Button("进入测试子包", enterTest)});
  if (rt::SceneManager::GetActiveScene()->GetName() != "__Launch__") StartOnOpenScene().Forget();
}

rt::Task<> DevModeLaunchProcedure::StartOnOpenScene() {
  rt::Ref<SubApp> subApp;
  {
    struct Flag {
      Flag() { DevModeSubAppLoader::NoSceneSwitching = true; }
      ~Flag() { DevModeSubAppLoader::NoSceneSwitching = false; }
    } flag;
    subApp = SubAppSystem::CreateSubApp(GetAppId(), SubAppLaunchMode::Single);
  }
  subApp->AddStageHandler(rt::New<DevModeSubAppStartingStageHandler>());
  co_await subApp->StartupAsync();
}

rt::Ref<SubApp> DevModeSubAppLoader::LoadApp(const std::string& appId, SubAppLaunchMode mode) {
  if (!AppCfg3D::IsDefaultApp(appId)) return _bundleLoader->LoadApp(appId, mode);
  ::Kestrum::Nimbo::SubAppSys::SubAppMan::GetData(appId, true);
  const auto text = ReadProjectFile(AppSetting::FILE_NAME);
  if (!text) throw rt::FileNotFoundException("子包配置文件不存在，请点击[Zaziv/3D/处理entries.json]生成");
  const auto args = rt::New<SubAppLaunchArgs>();
  args->AppId = appId;
  args->AppSetting = rt::FromJson<AppSetting>(*text);
  args->Options = ReadLaunchOptions();
  args->NoSceneSwitching = NoSceneSwitching;
  for (const AppSetting::Entry& entry : args->AppSetting->entries) args->Entries.push_back({entry.label, entry.resKey});
  return rt::New<SubApp>(appId, mode, args);
}

rt::Ref<Kestrum::Brio::KSJsonDictionary> DevModeSubAppLoader::ReadLaunchOptions() {
  auto text = ReadProjectFile("launchOptions.dev.json");
  if (!text) text = ReadProjectFile("launchOptions.json");
  const auto json = Kestrum::Brio::KSJson::Deserialize(text.value_or(""));
  return json ? json->AsDictionary() : nullptr;
}

RT_CLASS(DevModeLaunchProcedure, RT_BASES(BasicLaunchProcedure));
RT_CLASS(DevModeSubAppLoader, RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppLoader));

}  // namespace App::Main
