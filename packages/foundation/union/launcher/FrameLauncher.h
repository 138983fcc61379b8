#pragma once
#include <optional>

#include "engine/tasks/TaskSource.h"
#include "foundation/union/WorldGameData.h"
#include "foundation/union/launcher/IFrameworkLauncher.h"

namespace Kestrum::Zaziv::Launcher {

// Turns the host's "LoadGame", "StartGame" and "ExitGame" into the life of one game, which a launcher of its pack type
// runs. No flow passes an error on: failures are logged, and the host hears the game status Error.
class FrameLauncher : public rt::Object {
  RT_OBJECT(FrameLauncher)

  virtual bool CanAutoResolution() const { return true; }
  virtual rt::Task<> StartAsync() = 0;
  virtual void Initialize();

  // Who waits for a load, start or exit awaits these. They are renewed after every exit.
  rt::TaskSource<bool> PreloadSource{nullptr};
  rt::TaskSource<bool> LoadGameSource{nullptr};
  rt::TaskSource<bool> StartGameSource{nullptr};
  rt::TaskSource<bool> ExitGameSource{nullptr};
  bool IsLoadGame = false;
  bool IsStartGame = false;
  bool IsExitGame = false;
  std::optional<NativeMessage> LoadGameMessage;
  std::optional<NativeMessage> StartGameMessage;
  std::optional<NativeMessage> ExitGameMessage;
  rt::Ref<IFrameworkLauncher> Launcher;

  // Asks the entry type's factory. Without a type, a factory or a result this throws.
  static rt::Ref<IFrameworkLauncher> TryGetLauncher(const rt::Type* launcherType,
                                                    const std::optional<WorldGameData>& gameData);
  // Asks the host for its configuration; there always is one afterwards.
  static void InitAppConfig();
  // The next load is no tap too many, however soon it comes: this game has ended, or could not begin.
  void AcceptNextLoad() { m_LoadGameTime = -1; }
  // Lets go of the process: handlers and subscriptions.
  void Dispose();

 protected:
  virtual rt::Task<> OnLoadGame(NativeMessage message, std::optional<WorldGameData> gameData,
                                rt::CancelToken token) = 0;
  virtual rt::Task<> OnStartGame(NativeMessage message);
  virtual rt::Task<> OnExitGame(NativeMessage message);

  rt::Task<> RunSingleAsync(rt::Ref<IFrameworkLauncher> launcher);
  // A game is left once: who asks for it meanwhile waits for the same end.
  rt::Task<> InvokeExitGameAsync(NativeMessage message);
  void ResetAll();

  const rt::Type* m_2DLauncherType = nullptr;
  const rt::Type* m_3DLauncherType = nullptr;
  rt::CancelToken m_Token;

 private:
  void OnActionLoadGame(const NativeMessage& message) { LoadAsync(message).Forget(); }
  void OnActionStartGame(const NativeMessage& message) { StartGameAsync(message).Forget(); }
  void OnActionExitGame(const NativeMessage& message) { ExitAsync(message).Forget(); }
  rt::Task<> LoadAsync(NativeMessage message);
  bool AcceptLoad();
  rt::Task<> LoadSteps(NativeMessage message, std::optional<WorldGameData> gameData);
  rt::Task<> LeaveForNextLoad();
  rt::Task<> StartGameAsync(NativeMessage message);
  rt::Task<> StartSteps(NativeMessage message);
  rt::Task<> ExitAsync(NativeMessage message);
  rt::Task<> ExitSteps(NativeMessage message);
  rt::Task<> ExitLauncherAsync(NativeMessage message);
  bool IsExiting() const { return m_Exit && !m_Exit.IsCompleted(); }
  void EndTurn();
  void ReportFailure(const std::exception_ptr& error, const char* flow, uint32_t turn) const;
  // The phone has been unfolded, say: during a game, or between two.
  void OnScreenUpdate(const NativeMessage& message);
  void OnAppFocus(bool focused);

  rt::Ref<rt::CancelSource> m_TokenSource;
  rt::Task<> m_Exit;
  // An exit ends a turn, and so does a load that replaces another. The host hears nothing more of the loads and starts
  // of a turn that is over.
  uint32_t m_Turn = 0;
  // It is there while an accepted load waits for the game before it to leave, and completes when that load begins.
  rt::TaskSource<> m_NextLoad{nullptr};
  double m_LoadGameTime = -1;
};

// The one that start-up makes: the launcher is chosen at each load, by the pack's type.
class FrameLauncherDozari : public FrameLauncher {
  RT_OBJECT(FrameLauncherDozari)
  rt::Task<> StartAsync() override;

 protected:
  rt::Task<> OnLoadGame(NativeMessage message, std::optional<WorldGameData> gameData, rt::CancelToken token) override;
};

// These bind one launcher at start-up, for apps with one kind of game.
class FrameLauncher2D : public FrameLauncher {
  RT_OBJECT(FrameLauncher2D)
  rt::Task<> StartAsync() override;

 protected:
  rt::Task<> OnLoadGame(NativeMessage message, std::optional<WorldGameData> gameData, rt::CancelToken token) override;
};

class FrameLauncher3D : public FrameLauncher {
  RT_OBJECT(FrameLauncher3D)
  bool CanAutoResolution() const override { return false; }
  rt::Task<> StartAsync() override;

 protected:
  rt::Task<> OnLoadGame(NativeMessage message, std::optional<WorldGameData> gameData, rt::CancelToken token) override;
};

}  // namespace Kestrum::Zaziv::Launcher
