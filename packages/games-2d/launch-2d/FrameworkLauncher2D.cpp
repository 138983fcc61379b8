#include <optional>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/GuardedAsync.h"
#include "engine/text/Json.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/WorldGameData.h"
#include "foundation/union/launcher/IFrameworkLauncher.h"
#include "games-2d/launch-2d/LanncherEvent.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::E2d::Launcher {
namespace {

using Zaziv::NativeMessage;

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

// Runs one 2D game for the frame launcher. It finds the framework's start and end by name, as static methods of
// "Kestrum.App.LaunchGame2D", and the framework takes the host's actions from LanncherEvent. A load that nobody takes,
// or that fails, fails here too.
class FrameworkLauncher2D : public rt::Object, public Zaziv::Launcher::IFrameworkLauncher {
  RT_OBJECT(FrameworkLauncher2D)
  FrameworkLauncher2D() : log(Log::LogManager::GetLogger<FrameworkLauncher2D>()) {}

  std::string GetGameType() const override { return _gameType; }
  void SetGameType(const std::string& value) override { _gameType = value; }

  rt::Task<> PreloadAsync() override {
    log->Debug("PreloadAsync");
    co_await StartSystemAsync();
  }

  rt::Task<> LoadGameAsync(NativeMessage message, rt::CancelToken token) override {
    return _load = TriggerLoad(std::move(message), std::move(token));
  }

  rt::Task<> StartGameAsync(NativeMessage message, rt::CancelToken) override {
    log->Debug("StartGameAsync");
    co_await Trigger("StartGame", message);
  }

  // Waits for a load that is under way, and then takes every step. One that fails is logged, and stops no other.
  rt::Task<> ExitGameAsync(NativeMessage message) override {
    if (const rt::Task<> load = std::exchange(_load, nullptr)) co_await load.End();
    log->Debug("ExitGameAsync1");
    co_await rt::GuardedAsync([this] { return PreExitGameAsync(); });
    co_await rt::GuardedAsync([] { return Zaziv::DizerUzevudu::GotoEmptySceneAsync(kEmptySceneCode); });
    log->Debug("ExitGameAsync2");
    co_await Trigger("ExitGame", message);
    co_await rt::GuardedAsync([this] { return ExitGameAsync(); });
  }

 protected:
  rt::Task<> StartSystemAsync() { return CallFramework("OnStartSystemAsync"); }
  rt::Task<> PreExitGameAsync() { return CallFramework("OnPreExitGameAsync"); }
  rt::Task<> ExitGameAsync() { return CallFramework("OnExitGameAsync"); }

  rt::Task<> TriggerLoad(NativeMessage message, rt::CancelToken token) {
    log->Debug("LoadGameAsync");
    const bool isLoaded = co_await Trigger("LoadGame", message);
    token.ThrowIfCancelled();
    if (!isLoaded) throw rt::InvalidOperationException("the 2D framework has not loaded the game");
  }

  const rt::Ref<Log::ILog> log;
  rt::Task<> _load;
  std::string _gameType;
};
RT_CLASS(FrameworkLauncher2D, RT_BASES(Zaziv::Launcher::IFrameworkLauncher));

// The launcher of apps that have 2D and 3D games.
class FrameworkLauncherDozari2D : public FrameworkLauncher2D {
  RT_OBJECT(FrameworkLauncherDozari2D)
  rt::Task<> PreloadAsync() override { return rt::Task<>::Completed(); }

  rt::Task<> LoadGameAsync(NativeMessage message, rt::CancelToken token) override {
    return _load = StartAndLoad(std::move(message), std::move(token));
  }

 private:
  rt::Task<> StartAndLoad(NativeMessage message, rt::CancelToken token) {
    co_await StartSystemAsync();
    token.ThrowIfCancelled();
    co_await TriggerLoad(std::move(message), token);
  }
};
RT_CLASS(FrameworkLauncherDozari2D, RT_BASES(FrameworkLauncher2D));

// The door to the 2D games. The frame launcher finds it by its name when the host loads one.
class LauncherEntrance {
 public:
  RT_RECORD(LauncherEntrance)

  // Without the host's parameters the framework starts up while it preloads, else with the load.
  static rt::Ref<Zaziv::Launcher::IFrameworkLauncher> GetLauncher(std::optional<Zaziv::WorldGameData> gameData) {
    if (gameData) return rt::New<FrameworkLauncherDozari2D>();
    return rt::New<FrameworkLauncher2D>();
  }
};
RT_CLASS(LauncherEntrance, RT_METHOD(GetLauncher));

}  // namespace Kestrum::E2d::Launcher
