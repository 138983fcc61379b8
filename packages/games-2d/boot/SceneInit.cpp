#include "games-2d/boot/SceneInit.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Canvas.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "games-2d/boot/KSEngineHelper.h"
#include "games-2d/boot/LaunchGame2D.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/prefs/Preferences.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "services-2d/sub-app-store/data/BundleSubAppData.h"

namespace Kestrum::Framework::App {

RT_CLASS(SceneInit, RT_BASES(rt::Behaviour), RT_FIELD(sceneType), RT_FIELD(isGameplayScene), RT_FIELD(isIgnoreAd),
         RT_FIELD(fpsPb), RT_FIELD(isNeedIntoGame), RT_FIELD(isShowNativeAd), RT_METHOD(LoadAd), RT_METHOD(RemoveAd),
         RT_METHOD(ShowFps), RT_METHOD(AddWelcomeUI));

using ::Kestrum::App::AppConfig;
using ::Kestrum::App::EGameType;
using ::Kestrum::App::Info;
using ::Kestrum::App::KSEngineHelper;
using ::Kestrum::App::LaunchGame2D;
using Modules::EventListener::CustomEventListener;
using Modules::Native::NativeProtocol;
using Modules::SubAppSys::SubAppInfo;
using Utilities::GameUtility;
using Zaziv::Natives::GameStatus;

namespace {

constexpr const char* kBannerShowState = "BANNER_SHOW_STATE";
constexpr int kLowMemory = 1024;  // MB

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  SceneInit::isAddAd = SceneInit::isNeedAdOnLowRam = false;
  SceneInit::isFirstTimeEnter = true;
});

rt::Ref<Prefs::Preferences> GetPreferences() { return Prefs::Preferences::GetPreferences("_CACHE_/_CACHE_"); }
bool IsWorld() { return Info::GetGameType() == EGameType::World; }

// False while the module is not loaded.
bool IsFirstSceneOf(const std::string& module) {
  const auto subApp = SubAppSys::SubAppSystem::GetSubApp(module);
  const std::string entry = subApp && subApp->entry ? subApp->entry->resKey : "";
  const auto scene = rt::SceneManager::GetActiveScene();
  return scene && !entry.empty() && (entry == scene->GetPath() || entry == scene->GetName());
}

}  // namespace

// ---- SceneInit

void SceneInit::OnCreated() {
  falseBannerHelper = rt::New<Utilities::FalseBannerAdHelper>(Info::IsDebug);
  falseBannerHelper->AddFalseBannerListener();
  LoadAd();
}

void SceneInit::LoadAd() {
  if (!IsAddInterstitialAndAd()) return;
  if (!::Kestrum::App::BundleSubAppData::IsSubAppNeedBaner(SubAppInfo::CurrentModuleKey)) return;
  CustomEventListener::RemoveEventListener(kBannerShowState, nullptr, false);
  CustomEventListener::AddEventListener(kBannerShowState, &OnBannerShowState, false);
  if (isIgnoreAd) return rt::Log("忽略广告");
  // The app's settings do not name a game that the host has launched. Of its start the host hears without this.
  const auto& launched = Info::LoadGameData;
  if (IsEntryScene() || (launched && IsFirstSceneOf(launched->ident)) || isAddAd) return;
  GetPreferences()->SetString("KS_STRING_HAS_AD", "1");
  isAddAd = true;
  rt::Log("添加广告");
  NativeProtocol::AddAd();
  falseBannerHelper->AddFalseBanner();
}

void SceneInit::OnBannerShowState(const std::optional<std::string>& state) { hasAd = isAddAd = state != "0"; }

bool SceneInit::IsAddInterstitialAndAd() {
  if (isNeedAdOnLowRam && Info::DeviceRamSize <= kLowMemory) {
    rt::Log("设备内存低于1G不加广告");
    return false;
  }
  const std::string without = GetPreferences()->GetString("KS_NO_ADD_MODULES", "");
  return without.find(SubAppInfo::CurrentModuleKey) == std::string::npos || without.empty();
}

void SceneInit::OnStarted() {
  if (!IsWorld()) AddWelcomeUI();
  ShowFps();
}

void SceneInit::AddWelcomeUI() {
  if (!IsEntryScene()) return NativeProtocol::ShowDemoPackageEntrance(0);
  NativeProtocol::HideDemoPackageEntrance();
  if (std::exchange(isFirstTimeEnter, false)) {
    GameUtility::GameStatus(GameStatus::GameStart);
  } else if (isNeedIntoGame) {
    GameUtility::GameStatus(GameStatus::GoBackToHomePage);
  }
}

void SceneInit::ShowFps() {
  if (!AppConfig::GetJsonData()->DEBUG_MODULE || !fpsPb) return;
  const auto display = rt::Copy(fpsPb);
  if (const auto canvas = display->GetComponent<rt::Canvas>()) canvas->SetWorldCamera(rt::Camera::GetMain());
}

void SceneInit::RemoveAd() {
  if (!std::exchange(isAddAd, false)) return;
  GetPreferences()->SetString("KS_STRING_HAS_AD", "0");
  NativeProtocol::RemoveAd();
  if (falseBannerHelper) falseBannerHelper->RemoveFalseBanner();
}

void SceneInit::OnDestroyed() {
  if (falseBannerHelper) {
    falseBannerHelper->RemoveFalseBannerListener();
    falseBannerHelper->RemoveFalseBanner();
  }
  RemoveAd();
  if (IsWorld()) return;
  if (IsEntryScene() && isNeedIntoGame) GameUtility::GameStatus(GameStatus::IntoGame);
  if (const auto sequence = std::exchange(showNativeAdSqe, nullptr)) sequence->Kill();
  GetPreferences()->SetString("IS_IGNORE_NATIVE_AD", "0");
}

bool SceneInit::IsEntryScene() { return IsFirstSceneOf(AppConfig::GetApp()->GetString("moduleName", "")); }

// Stands in an empty scene to which a game is left, and ends the game there.
class EmptyScene : public rt::Behaviour {
  RT_OBJECT(EmptyScene)
  void Close() { KSEngineHelper::GetInstance()->ExitSuccess(); }

 private:
  void OnCreated() override {
    CustomEventListener::Clear(false);
    SubAppInfo::LastSceneName = std::exchange(SubAppInfo::CurSceneName, "Empty");
    const std::string tag = SubAppInfo::LastSceneName + "-" + SubAppInfo::CurSceneName;
    rt::Log("[EmptyScene] " + tag);
    Zaziv::CrashReport::CrashReportHelper::SetCrashTag("Scene", tag);
    LaunchGame2D::EndGameAsync(_left->GetToken()).Forget();
  }

  void OnDestroyed() override { _left->Cancel(); }

  const rt::Ref<rt::CancelSource> _left = rt::New<rt::CancelSource>();
};
RT_CLASS(EmptyScene, RT_BASES(rt::Behaviour), RT_METHOD(Close));

}  // namespace Kestrum::Framework::App
