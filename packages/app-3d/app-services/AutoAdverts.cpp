#include "app-3d/app-services/AutoAdverts.h"

#include <algorithm>

#include "app-3d/app-services/internal/StageAction.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/core3d/back-job-system/BackgroundJobs.h"
#include "services/ads/Ads.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

namespace Kestrum::Nimbo::Product {

using SubAppSys::SubApp;
using SubAppSys::SubAppSystem;
using Zaziv::Core3D::AppCfg3D;
using Zaziv::Core3D::BackgroundJobs;
using Zaziv::Core3D::CoreTimer;
using ::ZQV::Log;
using ::App::Main::StageAction;
using MoreSettings = InsertADAutoShow::MoreSettings;

namespace {

// For each of the two steps: the sub-app whose start was announced last, until a scene switch takes it.
rt::WeakRef<SubApp> interstitialTarget, switchTarget;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  InsertADAutoShow::ClearEverything();
  SwitchSceneADControl::ClearEverything();
});
const rt::StateReset gameReset([] { InsertADAutoShow::Disable = false; });

// Has the sub-app noted whose start is announced.
void NoteStarts(rt::WeakRef<SubApp>& target) {
  SubAppSystem::AddGlobalStageHandler(rt::New<StageAction>(
      SubAppSys::SubAppStageValue::BeforeStart, [&target](const rt::Ref<SubApp>& subApp) { target = subApp; }));
}

bool IsExcluded(const Brio::KSJsonDictionary& options, const std::string& scene) {
  const auto found = options.find("insertAdAutoExcludeScenes");
  const auto scenes = found != options.end() && found->second ? found->second->AsList() : nullptr;
  return scenes && std::ranges::any_of(*scenes, [&](const auto& name) {
           return name && !name->IsList() && rt::EqualsIgnoringCase(name->AsString().value_or(""), scene);
         });
}

// Returns the rule that is against an advert in this switch, or null.
const char* FindObjection(MoreSettings& settings, const std::string& scene) {
  if (settings.GetDisabled()) {
    settings.CheckDisableCounts();
    return "[InsertAD] 自动插屏功能被(临时)禁用";
  }
  rt::Ref<SubApp> subApp = std::exchange(interstitialTarget, nullptr).Lock();
  if (subApp) {
    const bool isMain = AppCfg3D::IsMainApp(subApp->GetAppId());
    if (settings.dontShowWhenSwitchToSubApp && !isMain) return "[InsertAD] 切换至子包不展示插屏广告";
    if (settings.dontShowWhenSwitchBackSubApp && isMain) return "[InsertAD] 回到主体子包不展示插屏广告";
  } else if (subApp = SubAppSystem::GetCurrentSubApp(); !subApp) {
    return "[InsertAD] 当前子包为空,不满足检测条件";
  }
  if (!subApp->GetLaunchArgs() || !subApp->GetLaunchArgs()->Options) return nullptr;
  if (IsExcluded(*subApp->GetLaunchArgs()->Options, scene)) return "[InsertAD] 排除场景不展示插屏广告";
  const auto& setting = subApp->GetAppSetting();
  const bool isFirst =
      setting && !setting->entries.empty() && rt::EqualsIgnoringCase(setting->entries[0].resKey, scene);
  return settings.dontShowAtFirstEntry && isFirst ? "[InsertAD] 首场景不展示插屏广告" : nullptr;
}

// Keeps the queue of downloads, if one is given, paused while it lives.
class DownloadPause {
 public:
  explicit DownloadPause(rt::Ref<SubAppSys::SuperDownload::ISubAppSuperDownloadProvider> provider)
      : _provider(std::move(provider)), _wasPaused(_provider && _provider->IsPaused()) {
    if (_provider) _provider->SetIsPaused(true);
  }
  ~DownloadPause() {
    if (_provider) rt::Guarded([&] { _provider->SetIsPaused(_wasPaused); });
  }
  bool HasProvider() const { return bool(_provider); }

 private:
  const rt::Ref<SubAppSys::SuperDownload::ISubAppSuperDownloadProvider> _provider;
  const bool _wasPaused;
};

}  // namespace

bool MoreSettings::GetDisabled() const {
  const bool isCounting = _disableForCounts > 0;
  rt::Log(rt::Format(
      "[InsertAD] InsertADAutoShow:Disable:{0}, tempDisable:{1}, _disableForSeconds:{2}, _disableForCountsFlag:{3}",
      Disable, tempDisable, _disableForSecondsFlag, isCounting));
  return Disable || tempDisable || _disableForSecondsFlag || isCounting;
}

void MoreSettings::DisableForSeconds(float seconds) {
  rt::Log(rt::Format("[InsertAD] InsertADAutoShow:倒计时禁用插屏功能开始,计时:{0}s", seconds));
  _disableForSecondsFlag = true;
  CoreTimer::RemoveAll(this);
  CoreTimer::AddTimeout(this, {rt::WeakRef(this), &MoreSettings::OnSecondsOver}, seconds);
}

void MoreSettings::OnSecondsOver() {
  _disableForSecondsFlag = false;
  rt::Log("[InsertAD] InsertADAutoShow:倒计时禁用插屏功能恢复");
}

void MoreSettings::RemoveDisableForSeconds() {
  rt::Log("[InsertAD] InsertADAutoShow:倒计时禁用插屏功能提前恢复");
  CoreTimer::RemoveAll(this);
  _disableForSecondsFlag = false;
}

void MoreSettings::DisableForCounts(int32_t count) {
  if (count < 1) return Log::Info("InsertADAutoShow:禁用插屏计数小于等于0，跳过");
  Log::Info(rt::Format("InsertADAutoShow:禁用插屏计数功能开始,计数:{0}", count));
  _disableForCounts = count;
}

void MoreSettings::RemoveDisableForCounts() {
  Log::Info("InsertADAutoShow:禁用插屏计数功能提前恢复");
  _disableForCounts = 0;
}

void MoreSettings::CheckDisableCounts() {
  if (_disableForCounts > 0 && --_disableForCounts == 0) Log::Info("InsertADAutoShow:禁用插屏计数恢复");
}

void InsertADAutoShow::Init() {
  if (Settings) return;
  Settings = rt::New<MoreSettings>();
  if (AppCfg3D::IsDozari() && !::ZQV::Sys::GetInfo()->GetChannelInfo()->IsForeignChannel()) {
    rt::Log("[3D] InsertADAutoShow: 非国外渠道，关闭自动插屏");
    Disable = Settings->tempDisable = true;
  }
  ::ZQV::Scene::AddDefaultMiddleware(rt::New<InsertADAutoShow>());
  NoteStarts(interstitialTarget);
}

void InsertADAutoShow::ClearEverything() {
  Settings = nullptr;
  interstitialTarget = nullptr;
}

rt::Task<> InsertADAutoShow::ProcessAsync(Session session, rt::CancelToken token) {
  if (!Settings) co_return;
  if (const char* objection = FindObjection(*Settings, session->GetTargetScene())) co_return rt::Log(objection);
  if (!Ads::GetInsertAD()->IsAbleToShow()) co_return;
  const DownloadPause pause(
      Settings->interruptSubAppDownloads ? SubAppSys::SuperDownload::SubAppSuperDownloadMan::GetCurrent() : nullptr);
  try {
    co_await BackgroundJobs::Wait(1.5f, true, token);
  } catch (const Zaziv::Core3D::BackgroundJobTimeoutException&) {
    co_return rt::Log("[InsertAD] 短时间内未找到稳定帧，跳过广告。");
  }
  token.ThrowIfCancelled();
  Ads::GetInsertAD()->Show();
  if (pause.HasProvider()) {
    co_await rt::Delay(1.5, rt::Clock::Unscaled, token);
    co_await BackgroundJobs::Wait(1.5f, token);
  }
  co_await rt::Delay(0.5, rt::Clock::Unscaled, token);
}

void SwitchSceneADControl::Init() {
  ::ZQV::Scene::AddDefaultMiddleware(rt::New<SwitchSceneADControl>());
  NoteStarts(switchTarget);
}

void SwitchSceneADControl::ClearEverything() { switchTarget = nullptr; }

void SwitchSceneADControl::Process(const Session&) {
  const rt::Ref<SubApp> subApp = std::exchange(switchTarget, nullptr).Lock();
  if (!subApp) return;
  const auto controller = Ads::GetController();
  if (AppCfg3D::IsMainApp(subApp->GetAppId())) {
    if (std::exchange(_isEnterSubApp, false)) controller->SetIsEnabled(_isMainAppEnableAD);
    return;
  }
  if (!std::exchange(_isEnterSubApp, true)) _isMainAppEnableAD = controller->IsEnabled();
  controller->SetIsEnabled(controller->IsEnableAD(subApp->GetAppId()));
  if (!controller->IsEnabled()) rt::Log("[AD] 子包:" + subApp->GetAppId() + "，进行去广告处理。");
}

RT_CLASS(InsertADAutoShow, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));
RT_CLASS(InsertADAutoShow::MoreSettings);
RT_CLASS(SwitchSceneADControl, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));

}  // namespace Kestrum::Nimbo::Product
