#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"

#include "app-3d/app-services/AppGlobal.h"
#include "app-3d/hotfix-core/BugFreeTracker.h"
#include "app-3d/hotfix-core/SGlobal.h"
#include "app-3d/hotfix-core/table/Finder.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Describe.h"
#include "engine/files/Path.h"
#include "engine/fonts/TextSettings.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "scene-tools/effects/EffectPlayer.h"
#include "services/zqv/sys/Sys.h"
#include "services/zqv/temp-data/TempData.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Hotfix::Core {

RT_CLASS(HotfixAssemblyBehaviour, RT_BASES(AssemblyBehaviour));

using App::Main::AppGlobal;
using App::Main::Effects::EffectPlayer;
using Kestrum::Brio::KSJsonDictionary;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::Core3D::AppCfg3D;
using ZQV::Scene;

namespace {

constexpr const char* kDataServiceRequested = "SubAppDataService.Requested";

void Report(const char* milestone, const std::string& appId) { DidavUrezi::SendGameState3D(milestone + appId); }

std::optional<bool> FindFlag(const KSJsonDictionary& options, const std::string& name) {
  auto found = options.find(name);
  return found == options.end() || !found->second ? std::nullopt : std::optional(found->second->AsBool());
}

}  // namespace

rt::Task<> HotfixAssemblyBehaviour::Startup(std::string appId, rt::Box launchOptions) {
  // A game that this one was launched beside stays loaded, but its run is over: it must not share its saves.
  if (const auto before = AppCore::GetDomain()) before->HotfixCleanup();
  AppId = appId;
  AppCore::SetAppId(appId);
  AppCore::SetStatus(HotfixStatus::Created);  // that of the game before was Disposed
  co_await OnPreStartup(appId, launchOptions);
  Report("20.060.0100 HotfixAssembly.1 | ", appId);
  TryEvaluatePerf(appId);
  Report("20.060.0200 HotfixAssembly.2 | ", appId);
  RegisterScenes();
  Report("20.060.0300 HotfixAssembly.3 | ", appId);
  auto options = rt::Cast<KSJsonDictionary>(launchOptions.GetObject());
  if (!options) options = rt::New<KSJsonDictionary>();
  StartDataService(*options);
  Report("20.060.0400 HotfixAssembly.4 | ", appId);
  BugFreeTracker::ClearInfo();
  ZQV::Cast::Get(appId, true)
      ->Add(SubAppSystem::MESSAGE_PREPARE_UNLOAD, {this, &HotfixAssemblyBehaviour::PrepareCleanup});
  AppCore::InitOptions initOptions;
  Report("20.060.0500 HotfixAssembly.5 | ", appId);
  CreateInitOptions(appId, launchOptions, initOptions);
  Report("20.060.0600 HotfixAssembly.6 | ", appId);
  Table::Finder::SetSheetLoader(rt::New<Table::DefaultSheetLoader>());
  AppCore::SetStatus(HotfixStatus::Running);
  AppCore::InitCore(appId, CreateAppFacade(), initOptions);
  Report("20.060.0700 HotfixAssembly.7 | ", appId);
  rt::TextSettings::Get().isRightAlignedForArabic =
      FindFlag(*options, "disableTxtMeshFA2R").value_or(false) && ZQV::Sys::GetInfo()->GetLanguage() == "ar";
  ZQV::Aud::GlobalEvents::OnAudioPlaysAction =
      ZQV::Aud::GlobalEvents::AudioAction::Create({this, &HotfixAssemblyBehaviour::OnAudioPlays});
  Report("20.060.0800 HotfixAssembly.8 | ", appId);
  EffectPlayer::SetDefault(AppCore::GetRes());
  co_await OnStartup(appId, launchOptions);
  Report("20.060.0900 HotfixAssembly.9 | ", appId);
  co_await CheckRedirect();
  Report("20.060.1000 HotfixAssembly.666 | ", appId);
}
void HotfixAssemblyBehaviour::TryEvaluatePerf(const std::string& subAppId) {
  rt::Guarded([&] { AppGlobal::TryEvaluatePerf(subAppId); });
  OnPerfEvaluated(subAppId);
}
void HotfixAssemblyBehaviour::RegisterScenes() {
  auto domain = Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(AppId);
  SceneTypes automatic, manual;
  InitAppScenes(automatic, manual);
  for (const rt::Type* type : domain->GetAssembly()->GetTypes()) {
    const char* name = type->Find(Ferrowick::SceneEntrance);
    // A class that derives from a scene's does not take its place.
    const bool isOwn = name && !(type->GetBase() && type->GetBase()->Find(Ferrowick::SceneEntrance) == name);
    if (isOwn && !manual.contains(name)) automatic.insert(name, type);
  }
  for (const SceneTypes& scenes : {automatic, manual}) {
    for (const auto& [name, type] : scenes) Ferrowick::FRWKSceneLauncher::AddLaunchInfo(domain, name, type);
  }
}
void HotfixAssemblyBehaviour::StartDataService(const KSJsonDictionary& options) {
  bool isAsked = AppCfg3D::IsDozari() && FindFlag(options, "useSubAppDataService").value_or(false);
  if (!isAsked && (!AppGlobal::IsRootSubApp() || DidavUrezi::IsPreview)) return;
  if (auto id = options.find("subAppDataServiceId"); id != options.end() && id->second)
    App::Main::SubAppDataHelper::SetCustomAppId(id->second->AsString().value_or(""));
  if (FindFlag(options, "noSubAppData").value_or(AppCfg3D::Default->IsStandalone())) return;
  // Once in a run of the app, however many games start.
  if (ZQV::TempData::Has(kDataServiceRequested)) return;
  App::Main::SubAppDataService::StartService();
  ZQV::TempData::SetBool(kDataServiceRequested, true);
}

rt::Task<> HotfixAssemblyBehaviour::CheckRedirect() {
  auto subApp = SubAppSystem::GetCurrentSubApp();
  rt::Ref<Scene::ISwitchSession> session = subApp ? subApp->GetSwitchSession() : nullptr;
  if (!session) co_return;
  std::optional<std::vector<rt::Box>> answer;
  try {
    answer = co_await CheckRedirectEntry(session->GetTargetScene());
  } catch (const rt::OperationCanceledException& cancelled) {
    ZQV::Log::Info(cancelled.what());
  }
  if (!answer || answer->size() < 2) co_return;
  std::string appId = (*answer)[0].ToString(), scene = (*answer)[1].ToString();
  Scene::Tag tag = answer->size() > 2 ? (*answer)[2].Get<Scene::Tag>() : session->GetTag();
  if (session->GetTargetScene() == scene) co_return;
  ZQV::Log::Info("[CheckRedirect] 检测到子包初始化入口重定向至：" + appId + ", " + scene);
  Scene::SessionRedirect(appId, scene, session, tag);
}
rt::Task<std::optional<std::vector<rt::Box>>> HotfixAssemblyBehaviour::CheckRedirectEntry(
    std::string originTargetScene) {
  OnCheckingRedirectEntry(originTargetScene);
  co_await OnRedirectTask();
  if (!_redirectOptions) co_return std::nullopt;
  std::vector<rt::Box> answer = {_redirectOptions->AppId, _redirectOptions->ResKey};
  if (!_redirectOptions->Tag.IsEmpty()) answer.push_back(_redirectOptions->Tag);
  co_return answer;
}

void HotfixAssemblyBehaviour::PrepareCleanup() {
  rt::Log("======== HotfixStartup PrepareCleanUp ========");
  AppCore::SetStatus(HotfixStatus::PrepareDispose);
  AppCore::PrepareClearUp();
  OnPrepareCleanup();
}
void HotfixAssemblyBehaviour::Destory() {
  AppCore::SetStatus(HotfixStatus::Disposing);
  CleanUpGuarded();
  if (auto action = ZQV::Aud::GlobalEvents::OnAudioPlaysAction) action->Dispose();
  Ferrowick::SGlobal::__Destroy__();
  EffectPlayer::SetDefault(nullptr);
  AppCore::ClearUp();
  BugFreeTracker::ClearInfo();
  AppCore::SetStatus(HotfixStatus::Disposed);
  rt::Log("======== HotfixStartup Cleanup Over ========");
}

void HotfixAssemblyBehaviour::OnAudioPlays(AudioInfo info) {
  const std::string& key = info->GetKey();
  if (key.find('$') == std::string::npos) return;
  // A game that speaks needs no table of what is said.
  if (!AppCore::GetRes()->HasAsset<rt::TextAsset>("_table/voice.bytes")) return;
  std::string text = AppCore::GetVoiceText(rt::Path::GetFileNameWithoutExtension(key));
  if (text.empty()) return;
  ZQV::Log::PrintScreen(
      {.content = text, .type = ZQV::PrintScreenType::Subtitle, .filter = 0, .timeout = info->GetLength() + 3});
}

}  // namespace Hotfix::Core
