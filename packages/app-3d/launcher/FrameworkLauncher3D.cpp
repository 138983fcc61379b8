#include "app-3d/launcher/FrameworkLauncher3D.h"

#include "app-3d/launcher/AppCleaner.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/render/SortingLayers.h"
#include "engine/tasks/Time.h"
#include "foundation/app-starter/AppStartupSystem.h"
#include "foundation/union/DidavUrezi.h"

namespace App::Main {

using namespace Kestrum::Nimbo::AppStarter;

FrameworkLauncher3D::FrameworkLauncher3D(std::string appId, std::string customPath,
                                         AppStartupster::RelationPaths relationPaths)
    : m_AppId(std::move(appId)), m_CustomPath(std::move(customPath)), m_RelationPaths(std::move(relationPaths)) {}

void FrameworkLauncher3D::SetupProjectSettings() {
  rt::Time::SetMaximumDeltaTime(1.f / 3);
  Kestrum::Zaziv::DidavUrezi::ResetAllCollisionRelations();
  rt::SortingLayers::SetNames({"Bottom Layer", "Full Layer", "Window Layer", "Popup Layer", "Guide Layer",
                               "Toast Layer", "System Layer", "Loading Layer", "Top Layer"});
}

void FrameworkLauncher3D::ForgetGame() {
  rt::Guarded([] { rt::StateReset::RunAll(rt::Until::GameEnds); });
  SetupProjectSettings();
}

rt::Task<> FrameworkLauncher3D::RunStartup(rt::CancelToken token) {
  // An exit that comes before the first game has begun leaves the services as they are.
  if (AppStartupSystem::IsPlaying()) co_await AppCleaner::StartAsync();
  AppStartupSystem::State = AppStartupSystem::StateValue::Starting;
  AppCleanerSystem::State = AppCleanerSystem::Status::Unknown;
  co_await rt::New<AppStartupster>()->RunAsync(m_AppId, m_CustomPath, m_RelationPaths, std::move(token));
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

}  // namespace App::Main

RT_CLASS(App::Main::FrameworkLauncher3D, RT_BASES(Kestrum::Zaziv::Launcher::IFrameworkLauncher));
