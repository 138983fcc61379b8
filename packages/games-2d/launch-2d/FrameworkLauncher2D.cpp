#include "games-2d/launch-2d/FrameworkLauncher2D.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/GuardedAsync.h"
#include "engine/text/Json.h"
#include "foundation/union/DizerUzevudu.h"
#include "games-2d/launch-2d/LanncherEvent.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::E2d::Launcher {

RT_CLASS(LauncherEntrance, RT_METHOD(GetLauncher));
RT_CLASS(FrameworkLauncher2D, RT_BASES(Zaziv::Launcher::IFrameworkLauncher));
RT_CLASS(FrameworkLauncherDozari2D, RT_BASES(FrameworkLauncher2D));

using Zaziv::NativeMessage;

namespace {

constexpr const char* kFramework = "Kestrum.App.LaunchGame2D";
constexpr int kEmptySceneCode = 20;

rt::Task<> CallFramework(const char* method) {
  const rt::Type* type = rt::Type::Find(kFramework);
  const auto found = type ? type->FindMember(method, rt::MemberKind::StaticMethod) : rt::Type::Found();
  if (!found) throw rt::MissingMemberException(std::string(kFramework) + "." + method);
  return found->invoke(nullptr, {}).Get<rt::Task<>>();
}

rt::Task<bool> Trigger(const char* action, const NativeMessage& message) {
  return LanncherEvent::TryTrigger(NativeMessage::CommonAction, action, rt::ToJson(message));
}

}  // namespace

rt::Ref<Zaziv::Launcher::IFrameworkLauncher> LauncherEntrance::GetLauncher(
    std::optional<Zaziv::WorldGameData> gameData) {
  if (gameData) return rt::New<FrameworkLauncherDozari2D>();
  return rt::New<FrameworkLauncher2D>();
}

FrameworkLauncher2D::FrameworkLauncher2D() : log(Log::LogManager::GetLogger<FrameworkLauncher2D>()) {}

rt::Task<> FrameworkLauncher2D::PreloadAsync() {
  log->Debug("PreloadAsync");
  co_await StartSystemAsync();
}

rt::Task<> FrameworkLauncher2D::StartSystemAsync() { return CallFramework("OnStartSystemAsync"); }
rt::Task<> FrameworkLauncher2D::PreExitGameAsync() { return CallFramework("OnPreExitGameAsync"); }
rt::Task<> FrameworkLauncher2D::ExitGameAsync() { return CallFramework("OnExitGameAsync"); }

rt::Task<> FrameworkLauncher2D::LoadGameAsync(NativeMessage message, rt::CancelToken token) {
  return _load = TriggerLoad(std::move(message), std::move(token));
}

rt::Task<> FrameworkLauncher2D::TriggerLoad(NativeMessage message, rt::CancelToken token) {
  log->Debug("LoadGameAsync");
  const bool isLoaded = co_await Trigger("LoadGame", message);
  token.ThrowIfCancelled();
  if (!isLoaded) throw rt::InvalidOperationException("the 2D framework has not loaded the game");
}

rt::Task<> FrameworkLauncher2D::StartGameAsync(NativeMessage message, rt::CancelToken) {
  log->Debug("StartGameAsync");
  co_await Trigger("StartGame", message);
}

rt::Task<> FrameworkLauncher2D::ExitGameAsync(NativeMessage message) {
  if (const rt::Task<> load = std::exchange(_load, nullptr)) co_await load.End();
  log->Debug("ExitGameAsync1");
  co_await rt::GuardedAsync([this] { return PreExitGameAsync(); });
  co_await rt::GuardedAsync([] { return Zaziv::DizerUzevudu::GotoEmptySceneAsync(kEmptySceneCode); });
  log->Debug("ExitGameAsync2");
  co_await Trigger("ExitGame", message);
  co_await rt::GuardedAsync([this] { return ExitGameAsync(); });
}

rt::Task<> FrameworkLauncherDozari2D::LoadGameAsync(NativeMessage message, rt::CancelToken token) {
  return _load = StartAndLoad(std::move(message), std::move(token));
}

rt::Task<> FrameworkLauncherDozari2D::StartAndLoad(NativeMessage message, rt::CancelToken token) {
  co_await StartSystemAsync();
  token.ThrowIfCancelled();
  co_await TriggerLoad(std::move(message), token);
}

}  // namespace Kestrum::E2d::Launcher
