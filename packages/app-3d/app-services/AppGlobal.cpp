#include "app-3d/app-services/AppGlobal.h"

#include "app-3d/app-services/AppCheats.h"
#include "app-3d/app-services/AutoAdverts.h"
#include "app-3d/app-services/DefaultLoadingAnimation.h"
#include "app-3d/app-services/SceneLoadReporter.h"
#include "app-3d/app-services/SceneTagManager.h"
#include "app-3d/app-services/SystemStat.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/fonts/TextSettings.h"
#include "engine/text/Json.h"
#include "engine/tween/Tweens.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/helpers/InspectorHelpers.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "services/ads/Ads.h"
#include "services/analytics/Analytics.h"
#include "services/product/Welcome.h"
#include "services/zqv/cast/Cast.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "services/zqv/sys/Perf.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/script-engine/HybridScriptEngine.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/upkeep/SubAppVersionModifier.h"

namespace App::Main {

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Brio::KSJsonObject;
using Kestrum::Nimbo::ScriptEngine::HybridScriptEngine;
using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::NativeMessage;
using Kestrum::Zaziv::Core3D::AppCfg3D;
using Kestrum::Zaziv::Core3D::NativeCallbackInterface;
using Kestrum::Zaziv::CrashReport::CrashReportHelper;

namespace {

// Of the region.
constexpr const char* kLastVersion = "lastVersion";
constexpr const char* kLastVersionData = "lastVersionData";
constexpr const char* kBaseInfoRecorded = "base-info-recorded";
constexpr const char* kEnableRuntimeInspector = "EnableRuntimeInspector";

constexpr const char* kDebugConsole = "com.kestrum.e3d.debug-console";
constexpr const char* kSoundSetting = "GameSoundSetting";

// The host's volumes have changed. The channels go by them in every frame.
void OnSoundSetting(const NativeMessage& message) {
  if (message.params.empty()) return;
  Kestrum::Zaziv::SoundSettings settings;
  if (DidavUrezi::TryParseSoundSettings(message.params, settings)) {
    DidavUrezi::BgmVolume = settings.bgVolume;
    DidavUrezi::SoundVolume = settings.soundEffectVolume;
  }
  ZQV::Cast::TrySend(ZQV::Cast::DEFAULT_CASTER_NAME, kSoundSetting, settings);
}

// What the host draws would cover the debug panel.
void OnDebuggerVisibilityChanged(const rt::Box& isVisible) {
  if (!isVisible.GetOr(false)) return;
  if (Kestrum::Nimbo::Product::Welcome::IsShown) Kestrum::Nimbo::Product::Welcome::Leave();
  Kestrum::Nimbo::Product::Ads::GetBannerAD()->Hide();
}

std::string GetPerfName() { return std::string(rt::EnumName(ZQV::Sys::GetPerf()->GetOverall())); }

// The host may have packed its answer into texts, one in the other.
rt::Ref<KSJsonObject> Unpack(rt::Ref<KSJsonObject> answer) {
  for (size_t length = SIZE_MAX; answer && !answer->IsDictionary();) {
    const std::string* text = answer->GetRaw().TryGet<std::string>();
    if (!text || text->size() >= length) return nullptr;
    length = text->size();
    answer = Kestrum::Brio::KSJson::DeserializeSafeMode(std::string(*text));
  }
  return answer;
}

}  // namespace

void AppGlobal::Initialize() {
  if (std::exchange(_initialized, true)) return;
  DataSave = ZQV::Save::GetRegions()->Get(".nimbo");
  EscapeHandler::Initialize();
}

void AppGlobal::Startup() {
  if (std::exchange(_started, true)) return;
  auto info = ZQV::Sys::GetInfo();
  const bool isForDevelopers = info->IsEditor() || info->IsDebugBuild();
  rt::Tweens::GetSettings().isSafe = !isForDevelopers;
  Kestrum::Nimbo::Product::SwitchSceneADControl::Init();
  Kestrum::Nimbo::Product::InsertADAutoShow::Init();
  SceneTagManager::Initialize();
  SceneLoadReporter::Initialize();
  SubAppDataService::IsRootSubApp = &IsRootSubApp;
  rt::TextSettings::Get().isThai = info->GetLanguage() == "th";
  if (AppCfg3D::IsDozari())
    NativeCallbackInterface::AddHandlerAOT(NativeMessage::CommonAction, kSoundSetting, &OnSoundSetting);
  if (DidavUrezi::CheatEnabled) {
    DebugConsoleSystemInfo::Initialize();
    if (auto& hub = Kestrum::Zaziv::DizerUzevudu::MessengerHub)
      hub->Subscribe(kDebugConsole, "VisibilityChanged", &OnDebuggerVisibilityChanged);
    AppCheats::AddCheats();
    SystemStat::Open();
  }
  if (isForDevelopers) SubAppVersionModifier::Init();
  HybridScriptEngine::SetUnloadValidation(isForDevelopers || DidavUrezi::CheatEnabled);
  CrashReportHelper::SetCrashTag("Lang", info->GetLanguage());
  CrashReportHelper::SetCrashTag("Region", info->GetRegion());
  CrashReportHelper::SetCrashTag("Perf", GetPerfName());
  CheckLastVersion();
  TryRecordBaseInfo();
}

// What the server said to another version of the app no longer counts.
void AppGlobal::CheckLastVersion() {
  const std::string& version = rt::Application::Get().version;
  std::string previous;
  if (!DataSave->Has(kLastVersion)) {
    DataSave->SetValue(kLastVersion, version);
    DataSave->SetValue(kLastVersionData, "");
  } else {
    previous = DataSave->GetValue<std::string>(kLastVersionData);
    const std::string last = DataSave->GetValue<std::string>(kLastVersion);
    if (last != version) {
      DataSave->SetValue(kLastVersion, version);
      DataSave->SetValue(kLastVersionData, last);
      SubAppDataService::DeleteCache();
      previous = last;
    }
  }
  CrashReportHelper::SetCrashTag("LastVer", previous.empty() ? "NO_SET" : previous);
}

void AppGlobal::TryRecordBaseInfo() {
  if (DataSave->Has(kBaseInfoRecorded)) return;
  DataSave->SetValue(kBaseInfoRecorded, true);
  auto info = ZQV::Sys::GetInfo();
  auto channel = info->GetChannelInfo();
  Kestrum::Nimbo::Product::Analytics::GetQastel()->Record(
      "NIMBO_SYS_INFO", {{"PerfLevel", GetPerfName()},
                         {"Language", info->GetLanguage()},
                         {"Region", info->GetRegion()},
                         {"FreeDiskSpace", info->GetFreeDiskSpace()},
                         {"Architecture", info->GetSupport64Bit() ? "64" : "32"},
                         {"FreeMemory", info->GetFreeMemoryMB()},
                         {"IsMainlandChannel", int(channel->IsMainlandChannel())},
                         {"IsMainlandChannelOversea", int(channel->IsMainlandChannelOversea())},
                         {"IsForeignChannel", int(channel->IsForeignChannel())},
                         {"IsPureMainlandChannel", int(channel->IsPureMainlandChannel())}});
}

bool AppGlobal::GetEnableRuntimeInspector() { return DataSave->GetValue<bool>(kEnableRuntimeInspector); }
void AppGlobal::SetEnableRuntimeInspector(bool value) { DataSave->SetValue(kEnableRuntimeInspector, value); }

bool AppGlobal::IsRootSubApp() {
  if (!SubAppSystem::IsCurrentValid()) return false;
  return AppCfg3D::IsDozari() ? AppCfg3D::Default->IsMain()
                              : AppCfg3D::IsDefaultApp(SubAppSystem::GetCurrentSubApp()->GetAppId());
}

void AppGlobal::TryEvaluatePerf(const std::string& subAppId) {
  const auto path = SubAppMan::GetData(subAppId, true)->GetExistingFilePath("perf-whitelist.json");
  if (!path) return;
  auto whitelist = rt::New<ZQV::Impl::Sys::Perf::Nimbo::Whitelist>();
  rt::FillFromJson(ZQV::FiDi::ReadAllText(*path), *whitelist);
  const ZQV::Sys::PerfLevel level = whitelist->TryGetLevel(rt::Device::Get().model);
  if (level != ZQV::Sys::PerfLevel::None) ZQV::Sys::GetPerf()->SetPerfLevel(level);
}

void AppGlobal::LaunchSubApp(const std::string& appId, const std::string& customPath, RelationPaths relationPaths) {
  ZQV::Scene::SetDefaultSwitchSceneAnimation(rt::New<DefaultLoadingAnimation>());
  ZQV::Scene::SetDefaultMinLoadingSceneStayTime(0.25f);
  SubAppSystem::LaunchCustom(appId, customPath, std::move(relationPaths), rt::New<DefaultLoadingAnimation>());
}

std::string AppGlobal::GetOpenID() {
  if (m_OpenID) return *m_OpenID;
  using Keys = rt::OrderedMap<std::string, std::vector<std::string>>;
  Keys keys;
  keys["headKeys"] = {"OpenID"};
  rt::Ref<KSJsonObject> answer;
  if (ZQV::Request::Route("kestrum://account/getBaseHeadInfo", answer, ZQV::Request::RouteArguments(keys)))
    answer = Unpack(answer);
  else
    answer = nullptr;
  m_OpenID = "";
  if (!answer)
    ZQV::Log::Info("无法获取OpenID");
  else if (auto members = answer->AsDictionary(); members->contains("OpenID"))
    m_OpenID = members->at("OpenID")->AsString().value_or("");
  return *m_OpenID;
}

void AppGlobal::Forget() {
  _started = _initialized = false;
  DataSave = nullptr;
  m_OpenID.reset();
}

void AppGlobal::ClearEverything() {
  Forget();
  Kestrum::Zaziv::Core3D::RuntimeInspectorHelper::DestroyInspector();
  EscapeHandler::ClearEverything();
  rt::Tweens::KillAll(true);
  SystemStat::Close();
  Kestrum::Nimbo::Product::SwitchSceneADControl::ClearEverything();
  Kestrum::Nimbo::Product::InsertADAutoShow::ClearEverything();
  SceneTagManager::ClearEverything();
  SceneLoadReporter::ClearEverything();
}

const rt::StateReset AppGlobal::_reset(rt::Until::ProcessEnds, &AppGlobal::Forget);

}  // namespace App::Main
