#pragma once
#include <optional>

#include "foundation/union/WorldGameData.h"
#include "foundation/union/launcher/IFrameworkLauncher.h"
#include "services-2d/log/DefaultLogFactory.h"

namespace Kestrum::E2d::Launcher {

// The door to the 2D games. The frame launcher finds it by its name when the host loads one.
class LauncherEntrance {
 public:
  RT_RECORD(LauncherEntrance)
  // Without the host's parameters the framework starts up while it preloads, else with the load.
  static rt::Ref<Zaziv::Launcher::IFrameworkLauncher> GetLauncher(std::optional<Zaziv::WorldGameData> gameData);
};

// Runs one 2D game for the frame launcher. It finds the framework's start and end by name, as static methods of
// "Kestrum.App.LaunchGame2D", and the framework takes the host's actions from LanncherEvent. A load that nobody takes,
// or that fails, fails here too.
class FrameworkLauncher2D : public rt::Object, public Zaziv::Launcher::IFrameworkLauncher {
  RT_OBJECT(FrameworkLauncher2D)
  using NativeMessage = Zaziv::NativeMessage;
  FrameworkLauncher2D();

  std::string GetGameType() const override { return _gameType; }
  void SetGameType(const std::string& value) override { _gameType = value; }
  rt::Task<> PreloadAsync() override;
  rt::Task<> LoadGameAsync(NativeMessage message, rt::CancelToken token) override;
  rt::Task<> StartGameAsync(NativeMessage message, rt::CancelToken token) override;
  // Waits for a load that is under way, and then takes every step. One that fails is logged, and stops no other.
  rt::Task<> ExitGameAsync(NativeMessage message) override;

 protected:
  rt::Task<> StartSystemAsync();
  rt::Task<> PreExitGameAsync();
  rt::Task<> ExitGameAsync();
  rt::Task<> TriggerLoad(NativeMessage message, rt::CancelToken token);

  const rt::Ref<Log::ILog> log;
  rt::Task<> _load;

 private:
  std::string _gameType;
};

// The launcher of apps that have 2D and 3D games.
class FrameworkLauncherDozari2D : public FrameworkLauncher2D {
  RT_OBJECT(FrameworkLauncherDozari2D)
  rt::Task<> PreloadAsync() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadGameAsync(NativeMessage message, rt::CancelToken token) override;

 private:
  rt::Task<> StartAndLoad(NativeMessage message, rt::CancelToken token);
};

}  // namespace Kestrum::E2d::Launcher
