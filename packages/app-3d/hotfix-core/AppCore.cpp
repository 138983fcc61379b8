#include "app-3d/hotfix-core/AppCore.h"

#include "app-3d/hotfix-core/DefaultLocalizable.h"
#include "app-3d/hotfix-core/localization/LocalizationManager.h"
#include "app-3d/hotfix-core/mvc/ViewMediator.h"
#include "app-3d/hotfix-core/table/Finder.h"
#include "app-3d/hotfix-core/table/LanguageSheets.h"
#include "engine/device/Device.h"
#include "engine/fonts/TextSettings.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/video/MediaPlayer.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/plainkit/CancellationTokenSourceExtensions.h"
#include "foundation/union/DidavUrezi.h"
#include "scene-tools/effects/EffectManager.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Hotfix::Core {

using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::Core3D::CoreToken;
using Table::Finder;
using ZQV::Log;
using ZQV::Res;

namespace {

constexpr const char* kComplexData = "_com/complexdata.asset";
constexpr const char* kFont = "$_com/font/notosans-regular-sdf.asset";
constexpr const char* kUIRoot = "_com/prefab/ui_root.prefab";

void Report(const char* milestone) { DidavUrezi::SendGameState3D(milestone + AppCore::GetAppId()); }

template <class T>
std::string FindText(const std::string& id, bool flipAR, std::string language, const std::string& sheetName) {
  if (language.empty()) language = ZQV::Sys::GetInfo()->GetLanguage();
  auto row = Finder::Get<T>(id, sheetName);
  if (!row) {
    Log::Info(sheetName + "表格中不存在主键：" + id);
    return "";
  }
  const std::string* text = row->Find(language);
  if (!text) return "";
  return language == "ar" && flipAR ? rt::ShapeArabic(*text) : *text;
}

// Some phones of this kind show nothing but black with the player's own decoder.
bool NeedsPhonesDecoder() {
  return DidavUrezi::IsAndroid() && ZQV::Sys::GetInfo()->GetChannel() == "A023" &&
         rt::Device::Get().operatingSystem.find("API-31") != std::string::npos;
}
bool Open(const rt::Ref<rt::MediaPlayer>& player, const std::string& path, bool autoPlay) {
  if (path.empty()) return false;
  if (NeedsPhonesDecoder()) player->videoInterface = rt::MediaPlayer::Interface::MediaPlayer;
  return player->OpenMedia(path, autoPlay);
}

}  // namespace

AppCore::State AppCore::core;

bool AppCore::GetStandaloneMode() { return Kestrum::Zaziv::Core3D::AppCfg3D::Default->IsStandalone(); }

rt::Ref<rt::CancelSource> AppCore::CreateTokenSource(const rt::CancelToken& token) {
  if (core.masterTokenSrc.IsNull()) {
    auto over = rt::New<rt::CancelSource>();
    over->Cancel();
    return over;
  }
  return token.CanBeCancelled() ? CoreToken::Create({core.token, token}) : CoreToken::Create({core.token});
}

void AppCore::InitCore(const std::string& appId, rt::Ref<ICoreFacade> facade, const InitOptions& initOptions) {
  if (core.isInited) return Log::Error("InitCore已经初始化完成，请勿重复调用");
  core.appId = appId;
  Report("20.060.0611 AppCore.1 | ");
  core.masterTokenSrc = CoreToken::Create();
  core.token = core.masterTokenSrc->GetToken();
  core.cheatGroup = ZQV::Cheat::GetGroup("Cheat", appId, true);
  if (core.cheatGroup) core.cheatGroup->SetSortIndex(10);
  core.caster = ZQV::Cast::Get(appId, true);
  core.domain = Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId);
  core.res = Res::GetOrNewManager("Core", appId);
  core.dataSave = initOptions.customDataSave ? initOptions.customDataSave : ZQV::Save::GetRegions()->Get(appId, appId);
  core.tempData = rt::New<TempDataWrapper>(appId);
  core.managedDestroyablePool = rt::New<Ferrowick::ManagedDestroyablePool>();
  core.logger = Log::GetLogger(appId);
  Report("20.060.0612 AppCore.2 | ");
  core.facade = rt::New<CoreFacade>(std::move(facade));
  core.facade->InitializeFacade();
  Report("20.060.0613 AppCore.3 | ");
  App::Main::EffectManager::Init(core.res);
  Report("20.060.0614 AppCore.4 | ");
  App::Main::LocalizationManager::Init(rt::New<DefaultLocalizable>(appId));
  Report("20.060.0615 AppCore.5 | ");
  LoadComplexData();
  LoadTextFont();
  core.isInited = true;
  Report("20.060.0616 AppCore.6 | ");
}
void AppCore::LoadComplexData() {
  if (!core.res->HasAsset<App::Main::ComplexData>(kComplexData))
    return Log::Info(std::string("无法查找复杂数据: ") + kComplexData);
  auto loaded = core.res->Load<App::Main::ComplexData>(kComplexData, Res::ReleasePolicy::Manual);
  if (!loaded->IsLoaded()) return;
  core.complexData = loaded->GetResult<App::Main::ComplexData>();
  Log::Info(std::string("[3D] [加载复杂数据] OK: ") + kComplexData);
}
void AppCore::LoadTextFont() {
  if (!core.res->HasAsset<rt::Font>(kFont)) return Log::Info(std::string("无法查找加载默认字体: ") + kFont);
  auto loaded = core.res->Load<rt::Font>(kFont, Res::ReleasePolicy::Manual);
  if (!loaded->IsLoaded()) return;
  rt::TextSettings::Get().defaultFont = loaded->GetResult<rt::Font>();
  Log::Info(std::string("加载默认字体: ") + kFont);
}

void AppCore::PrepareClearUp() {
  // A callback that fails does not keep the game from hearing of its end.
  if (!GetIsCanceled()) rt::Guarded([source = core.masterTokenSrc] { source->Cancel(); });
}
void AppCore::ClearUp() {
  core.isInited = false;
  for (auto& [sceneName, manager] : std::exchange(core.uiMap, {})) manager->CloseAll();
  if (core.facade) core.facade->Dispose();
  core.facade = nullptr;
  core.complexData = nullptr;
  rt::Guarded([] {
    if (core.managedDestroyablePool) core.managedDestroyablePool->Dispose();
  });
  OnUIMangerRegistered = nullptr;
  OnUIMangerUnregistered = nullptr;
  Finder::ClearUp();
  App::Main::EffectManager::ClearUp();
  App::Main::LocalizationManager::ClearUp();
  rt::TextSettings::Get().defaultFont = nullptr;
  if (core.res) Res::DisposeManager(core.res);
  if (core.dataSave) core.dataSave->Dispose();
  if (core.caster) ZQV::Cast::Kill(core.caster);
  if (core.cheatGroup) ZQV::Cheat::RemoveGroup(core.cheatGroup);
  rt::Guarded([] { Plainkit::Terminate(std::exchange(core.masterTokenSrc, nullptr)); });
  core.token = {};
  core.res = nullptr;
  core.dataSave = nullptr;
  core.domain = nullptr;
  core.caster = nullptr;
  core.cheatGroup = nullptr;
  core.logger = nullptr;
  core.tempData = nullptr;
  core.managedDestroyablePool = nullptr;
}

void AppCore::RegisterUIManger(const std::string& sceneName) {
  if (core.uiMap.contains(sceneName)) return Log::Error("Register UI Manager repeatedly: " + sceneName);
  rt::Ref<rt::SceneObject> root = rt::SceneObject::Find("/UI_Root");
  if (!root) {
    auto loaded = core.res->Load<rt::SceneObject>(kUIRoot, Res::ReleasePolicy::Manual);
    if (!loaded->IsLoaded()) return Log::Error(std::string("Load ui root fail: ") + kUIRoot);
    root = rt::Copy(loaded->GetResult<rt::SceneObject>());
  }
  auto manager = rt::New<UIManager>(root, sceneName);
  core.ui = manager;
  core.uiMap[sceneName] = manager;
  if (OnUIMangerRegistered) OnUIMangerRegistered(sceneName);
}
void AppCore::RemoveUIManager(const std::string& sceneName) {
  auto found = core.uiMap.find(sceneName);
  if (found == core.uiMap.end()) return;
  rt::Ref<UIManager> manager = found->second;
  manager->CloseAll();
  if (core.ui.Lock() == manager) core.ui = nullptr;
  core.uiMap.erase(sceneName);
  // After a sub-scene the scene below it has its windows again.
  if (!core.ui.Lock() && !core.uiMap.empty()) core.ui = std::prev(core.uiMap.end())->second;
  if (OnUIMangerUnregistered) OnUIMangerUnregistered(sceneName);
}
rt::Ref<UIManager> AppCore::GetUI() {
  rt::Ref<UIManager> ui = core.ui.Lock();
  if (!ui || ui->GetSceneName() != rt::SceneManager::GetActiveScene()->GetName())
    Log::Error("场景未激活，获取UIManager失败");
  return ui;
}
void AppCore::CloseUIImmediate(const rt::Ref<UIProfile>& uiInfo) {
  rt::Ref<UIManager> ui = core.ui.Lock();
  if (!uiInfo || !uiInfo->uiObj || !ui) return;
  Log::Info("CloseUIImmediate" + uiInfo->assetName);
  if (rt::Ref<ViewMediator> mediator = uiInfo->view ? uiInfo->view->mediator.Lock() : nullptr) {
    core.facade->RemoveMediator(mediator->GetName());
    uiInfo->view->mediator = nullptr;
    if (uiInfo->binder) uiInfo->binder->ClearCallbacks();
  }
  ui->Close(uiInfo);
}

void AppCore::BeforeCleanupScene(const std::string& sceneName) {
  if (core.facade) core.facade->BeforeCleanupScene(sceneName);
}
void AppCore::CleanupScene(const std::string& sceneName) {
  rt::Guarded([&] { RemoveUIManager(sceneName); });
  if (core.facade) core.facade->CleanupScene(sceneName);
}

std::string AppCore::GetText(const std::string& id, const std::string& language) { return GetText(id, true, language); }
std::string AppCore::GetText(const std::string& id, bool flipAR, const std::string& language) {
  return FindText<Table::BaseLocalization>(id, flipAR, language, "localization");
}
std::string AppCore::GetVoiceText(const std::string& id, const std::string& language) {
  return GetVoiceText(id, true, language);
}
std::string AppCore::GetVoiceText(const std::string& id, bool flipAR, const std::string& language) {
  return FindText<Table::BaseVoice>(id, flipAR, language, "voice");
}

std::optional<std::string> AppCore::GetVideoPath(const std::string& filename, const std::string& language) {
  return Kestrum::Nimbo::SubAppSys::SubAppManUtil::GetVideoPath(
      core.appId, filename, language.empty() ? std::nullopt : std::optional(language));
}
bool AppCore::OpenMedia(const rt::Ref<rt::MediaPlayer>& player, const std::string& path, bool autoPlay,
                        ResManager resMgr) {
  return player && Open(player, (resMgr ? resMgr : core.res)->GetStaticAssetPath(path), autoPlay);
}
rt::Task<bool> AppCore::OpenMediaAsync(rt::Ref<rt::MediaPlayer> player, std::string path, rt::CancelToken token,
                                       bool autoPlay, ResManager resMgr) {
  if (!player) co_return false;
  if (!resMgr) resMgr = core.res;
  std::string file = co_await resMgr->GetStaticAssetPathAsync(path, token);
  co_return Open(player, file, autoPlay);
}

const rt::StateReset AppCore::reset(rt::Until::ProcessEnds, [] {
  core.dataSave = nullptr;  // dropped without being written
  rt::Guarded(&AppCore::ClearUp);
  core = {};
});

}  // namespace Hotfix::Core
