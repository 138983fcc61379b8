#include "app-3d/launcher/StageHandlers.h"

#include <cmath>

#include "engine/assets/Assets.h"
#include "engine/audio/AudioListener.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/device/Input.h"
#include "engine/render/RenderPipeline.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "foundation/union/StartupState.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"
#include "rendering/marpin/pipeline/MarpinRenderPipelineGlobalSettings.h"
#include "scene-tools/coding-tools/SceneTrans.h"
#include "services/ads/Ads.h"
#include "services/product/ParentVerification.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Nimbo::AssetToolkit::CatalogKit;
using Kestrum::Zaziv::CrashReport::CrashReportHelper;
using Kestrum::Zaziv::Natives::EmbedGameStatus;
using Kestrum::Zaziv::Natives::GameStatus;
using Kestrum::Zaziv::Natives::GameStatusSender;

namespace {

using Option = rt::Ref<Kestrum::Brio::KSJsonObject>;

// None where the sub-app has no such option.
Option FindOption(const rt::Ref<SubAppLaunchArgs>& args, const char* name) {
  if (!args || !args->Options || !args->Options->contains(name)) return nullptr;
  return args->Options->at(name);
}

std::string ToText(const Option& option) { return option ? option->AsString().value_or("") : ""; }

bool ToBool(const Option& option) {
  try {
    return option->AsBool();
  } catch (const rt::Exception&) {
    return ToText(option) == "1";
  }
}

void SendEmbedGameStatus(EmbedGameStatus status) {
  ZQV::Request::Route("kestrum://game/embedGameStatus", {{"value", int(status)}});
}

// The titles are those of the arguments, of one option, and of arguments without any.
void LogLaunchArgs(const rt::Ref<SubAppLaunchArgs>& args, const std::string& title, const std::string& option,
                   const std::string& noOptions) {
  ZQV::Log::Info(rt::Format("{0}: AppId={1}, Options={2}", title, args->AppId,
                            args->Options ? rt::New<Kestrum::Brio::KSJsonObject>(args->Options)->ToString() : ""));
  if (!args->Options) return ZQV::Log::Info(noOptions);
  for (const auto& [key, value] : *args->Options)
    ZQV::Log::Info(rt::Format("{0}: {1} = {2}", option, key, ToText(value)));
}

// Nothing is heard while it exists. The volume that the game has set, before or meanwhile, is kept: also 0, from which
// the sign tells its own.
struct Silence {
  Silence() { rt::AudioListener::SetVolume(-0.0f); }
  ~Silence() {
    if (std::signbit(rt::AudioListener::GetVolume())) rt::AudioListener::SetVolume(before);
  }
  const float before = rt::AudioListener::GetVolume();
};

void SetPipelineSettings(const rt::Ref<rt::RenderPipelineGlobalSettings>& settings) {
  using Settings = ::Marpin::Rendering::MarpinRenderPipelineGlobalSettings;
  Settings::Helper<::Marpin::Rendering::MarpinRenderPipeline, Settings>::UpdateGraphicsSettings(
      rt::Cast<Settings>(settings));
}

void SetPipeline(const rt::Ref<rt::RenderPipelineAsset>& asset) {
  SetPipelineSettings(nullptr);
  rt::RenderLoop::SetDefaultPipeline(asset);
}

}  // namespace

void SetupRenderPipelineHandler::Handle(const rt::Ref<SubApp>& subApp) {
  bool isWanted = false;
  if (Option option = FindOption(subApp->GetLaunchArgs(), "render_pipeline")) {
    isWanted = ToBool(option);
    rt::Log(rt::Format("Read render_pipeline from launch args: {0}", isWanted));
  }
  CrashReportHelper::PrintLog("[3D] " + subApp->GetAppId() + " useRenderPipeline: " + (isWanted ? "true" : "false"));
  if (!isWanted) {
    if (rt::RenderLoop::GetDefaultPipeline()) SetPipeline(nullptr);
    return;
  }
  m_Res = ZQV::Res::GetOrNewManager("RenderPipeline", subApp->GetAppId());
  if (!m_Res) return;
  const auto manual = ZQV::Res::ReleasePolicy::Manual;
  auto asset = m_Res->Load<rt::RenderPipelineAsset>(PIPELINE_PATH, manual)->GetResult<rt::RenderPipelineAsset>();
  if (!asset) return rt::LogError(std::string("[RenderPipeline] load render pipeline asset failed: ") + PIPELINE_PATH);
  rt::Log("[RenderPipeline] load render pipeline asset ok: " + asset->GetName());
  SetPipeline(asset);
  using Settings = rt::RenderPipelineGlobalSettings;
  auto settings = m_Res->Load<Settings>(SETTINGS_PATH, manual)->GetResult<Settings>();
  if (!settings)
    return rt::LogError(std::string("[RenderPipeline] load render pipeline settings failed: ") + SETTINGS_PATH);
  SetPipelineSettings(settings);
}

// Hosts hear their full names.
class SubAppStartingStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppStartingStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Starting; }
  void Handle(const rt::Ref<SubApp>& subApp) override {
    // A game whose code never ran has ended without this. One that is launched beside others leaves them what they
    // have.
    if (subApp->GetLaunchMode() == SubAppLaunchMode::Single) Kestrum::Zaziv::StartupState::ForgetGame();
    rt::Input::SetMultiTouchEnabled(true);
    rt::Assets::Start(subApp->GetAppId());
    CatalogKit::StartUp();
    CrashReportHelper::PrintLog("[3D] Addressables and Catalog Init: " + subApp->GetAppId());
  }
};

class SubAppStartedStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppStartedStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Started; }
  void Handle(const rt::Ref<SubApp>& subApp) override {
    const std::string tag = "[SubAppStartedStageHandler]SubApp ";
    ZQV::Log::Info(tag + subApp->GetAppId() + " started.");
    const rt::Ref<SubAppLaunchArgs>& args = subApp->GetLaunchArgs();
    if (!args) return ZQV::Log::Info(tag + "Launch Args is null.");
    LogLaunchArgs(args, tag + "Launch Args", tag + "Option", tag + "Launch Args Options is null.");
    Option customPath = FindOption(args, "custom_path");
    if (!customPath) return;
    // The host has opened it directly.
    GameStatusSender::SendGameStatus(GameStatus::IntoGame);
    const std::string path = ToText(customPath);
    if (path.empty()) return;
    SendEmbedGameStatus(EmbedGameStatus::IntoGame);
    ZQV::Log::Info("SubApp " + subApp->GetAppId() + " started with custom path: " + path);
  }
};

// Tells the host when the child has left a game that the host itself had opened.
class SubAppPrepareStartedStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppPrepareStartedStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::PrepareStarted; }
  bool IsAsync() const override { return true; }
  rt::Task<> HandleAsync(rt::Ref<SubApp> subApp, rt::CancelToken token) override {
    const std::string tag = "[SubAppPrepareStartedStageHandler]";
    ZQV::Log::Info(tag + "SubApp " + subApp->GetAppId() + " started.");
    token.ThrowIfCancelled();
    const rt::Ref<SubAppLaunchArgs> last = SubAppSystem::GetLastLaunchArgs();
    if (!last) {
      ZQV::Log::Info(tag + "No Last Launch Args found.");
      co_return;
    }
    LogLaunchArgs(last, tag + "Last Launch Args", tag + "Option", tag + "Last Launch Args Options is null.");
    const std::string path = ToText(FindOption(last, "custom_path"));
    if (path.empty() || last->AppId == subApp->GetAppId()) co_return;
    const Silence silence;
    SendEmbedGameStatus(EmbedGameStatus::GameExit);
    ZQV::Log::Info("SubApp " + last->AppId + " exited with custom path: " + path);
    co_await rt::Delay(0.2, rt::Clock::Real, token);
    co_await rt::Delay(0.2, rt::Clock::Real, token);
    GameStatusSender::SendGameStatus(GameStatus::GoBackToHomePage);
  }
};

class SubAppDestroyingStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppDestroyingStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Destroying; }
  void Handle(const rt::Ref<SubApp>& subApp) override {
    Kestrum::Brio::Lib::SceneTrans::Kill();
    rt::Tweens::KillAll();
    Kestrum::Nimbo::Product::ParentVerification::Clear();
    Kestrum::Nimbo::Product::Ads::GetRewardVideo()->Clear();
    if (SubAppSystem::IsBesideOthers(subApp)) return;
    CatalogKit::ClearEverything();
    rt::Assets::TearDown();
  }
};

class SubAppDestroyedStageHandler : public AppStageHandler {
  RT_OBJECT(SubAppDestroyedStageHandler)
  SubAppStageValue GetStage() const override { return SubAppStageValue::Destroyed; }
  void Handle(const rt::Ref<SubApp>&) override {
    rt::Ref<rt::RenderPipelineAsset> pipeline = rt::RenderLoop::GetDefaultPipeline();
    if (!pipeline) return;
    ZQV::Log::Info("卸载渲染管线:" + pipeline->GetName());
    SetPipeline(nullptr);
  }
};

void AddStageHandlers() {
  SubAppSystem::AddGlobalStageHandler(rt::New<SetupRenderPipelineHandler>());
  SubAppSystem::AddGlobalStageHandler(rt::New<SubAppStartingStageHandler>());
  SubAppSystem::AddGlobalStageHandler(rt::New<SubAppStartedStageHandler>());
  SubAppSystem::AddGlobalStageHandler(rt::New<SubAppPrepareStartedStageHandler>());
  SubAppSystem::AddGlobalStageHandler(rt::New<SubAppDestroyingStageHandler>());
  SubAppSystem::AddGlobalStageHandler(rt::New<SubAppDestroyedStageHandler>());
}

RT_CLASS(AppStageHandler, RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppStageHandler));
RT_CLASS(SetupRenderPipelineHandler, RT_BASES(AppStageHandler));
RT_CLASS(SubAppStartingStageHandler, RT_BASES(AppStageHandler));
RT_CLASS(SubAppStartedStageHandler, RT_BASES(AppStageHandler));
RT_CLASS(SubAppPrepareStartedStageHandler, RT_BASES(AppStageHandler));
RT_CLASS(SubAppDestroyingStageHandler, RT_BASES(AppStageHandler));
RT_CLASS(SubAppDestroyedStageHandler, RT_BASES(AppStageHandler));

}  // namespace App::Main
