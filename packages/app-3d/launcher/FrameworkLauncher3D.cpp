#include "app-3d/launcher/FrameworkLauncher3D.h"

#include "app-3d/app-services/AutoAdverts.h"
#include "app-3d/launcher/AppCleaner.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/render/SortingLayers.h"
#include "engine/tasks/Time.h"
#include "foundation/app-starter/AppStartupSystem.h"
#include "foundation/plainkit/LoggerMan.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/StartupState.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/scene/Scene.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/asset-toolkit/AssetKitTelemetry.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

namespace App::Main {

using namespace Kestrum::Nimbo::AppStarter;
using Kestrum::Zaziv::StartupState;

static void RememberStartupState() {
  using Kestrum::Nimbo::AssetToolkit::AssetKitTelemetry;
  StartupState::Remember();
  StartupState::Keep(&Plainkit::LoggerMan::GetGlobalEnabled, &Plainkit::LoggerMan::SetGlobalEnabled);
  StartupState::Keep(ZQV::Log::GlobalEnabled);
  StartupState::Keep(&ZQV::Log::GetScreenPrinter, &ZQV::Log::SetScreenPrinter);
  StartupState::Keep(ZQV::DL::defaultRequestTimeout);
  StartupState::Keep(ZQV::DL::defaultThreadCount);
  StartupState::Keep(ZQV::DL::downloadBufferSize);
  StartupState::Keep([] { return ZQV::Sys::GetPerf()->GetOverall(); },
                     [](ZQV::Sys::PerfLevel level) { ZQV::Sys::GetPerf()->SetPerfLevel(level); });
  StartupState::Keep(&ZQV::Scene::GetDefaultSwitchSceneAnimation, &ZQV::Scene::SetDefaultSwitchSceneAnimation);
  StartupState::Keep(Kestrum::Nimbo::Product::InsertADAutoShow::Disable);
  StartupState::Keep(&ZQV::Scene::GetDefaultMinLoadingSceneStayTime, &ZQV::Scene::SetDefaultMinLoadingSceneStayTime);
  StartupState::Keep(Kestrum::Nimbo::SubAppSys::SubAppSystem::OnLaunchFailed);
  StartupState::Keep(&AssetKitTelemetry::GetReporter, &AssetKitTelemetry::SetReporter);
  StartupState::Keep(&ZQV::Save::GetEncryptionProvider, &ZQV::Save::SetEncryptionProvider);
  StartupState::Keep([] { return ZQV::Save::GetProvider()->GetSavingPolicy(); },
                     [](ZQV::Save::SavingPolicy policy) { ZQV::Save::GetProvider()->SetSavingPolicy(policy); });
  static const auto getQueue = &Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadMan::GetCurrent;
  StartupState::Keep([] { return getQueue()->GetConcurrentDownloadNumber(); },
                     [](int32_t number) { getQueue()->SetConcurrentDownloadNumber(number); });
  StartupState::Keep([] { return getQueue()->GetPriorityTag(); },
                     [](const std::optional<std::string>& tag) { getQueue()->SetPriorityTag(tag); });
  StartupState::Keep([] { return getQueue()->IsPaused(); }, [](bool paused) { getQueue()->SetIsPaused(paused); });
}

FrameworkLauncher3D::FrameworkLauncher3D(std::string appId, std::string customPath,
                                         AppStartupster::RelationPaths relationPaths)
    : m_AppId(std::move(appId)), m_CustomPath(std::move(customPath)), m_RelationPaths(std::move(relationPaths)) {}

void FrameworkLauncher3D::SetupProjectSettings() {
  rt::Time::SetMaximumDeltaTime(1.f / 3);
  Kestrum::Zaziv::DidavUrezi::ResetAllCollisionRelations();
  rt::SortingLayers::SetNames({"Bottom Layer", "Full Layer", "Window Layer", "Popup Layer", "Guide Layer",
                               "Toast Layer", "System Layer", "Loading Layer", "Top Layer"});
}

rt::Task<> FrameworkLauncher3D::RunStartup(rt::CancelToken token) {
  // An exit that comes before the first game has begun leaves the services as they are.
  if (AppStartupSystem::IsPlaying()) co_await AppCleaner::StartAsync();
  AppStartupSystem::State = AppStartupSystem::StateValue::Starting;
  AppCleanerSystem::State = AppCleanerSystem::Status::Unknown;
  co_await rt::New<AppStartupster>()->RunAsync(m_AppId, m_CustomPath, m_RelationPaths, std::move(token));
  RememberStartupState();
  AppStartupSystem::State = AppStartupSystem::StateValue::Started;
}

rt::Task<> FrameworkLauncher3D::PreloadAsync() {
  SetupProjectSettings();
  rt::Log("[StartAsync] AppStartupSystem.Run");
  return RunStartup({});
}
rt::Task<> FrameworkLauncher3D::LoadGameAsync(NativeMessage, rt::CancelToken) { return rt::Task<>::Completed(); }
rt::Task<> FrameworkLauncher3D::StartGameAsync(NativeMessage, rt::CancelToken) { return rt::Task<>::Completed(); }
rt::Task<> FrameworkLauncher3D::ExitGameAsync(NativeMessage) { return rt::Task<>::Completed(); }

RT_CLASS(FrameworkLauncher3D, RT_BASES(Kestrum::Zaziv::Launcher::IFrameworkLauncher));

}  // namespace App::Main
