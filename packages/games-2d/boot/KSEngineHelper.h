#pragma once
#include "engine/core/Delegate.h"
#include "engine/tasks/TaskSource.h"
#include "foundation/union/natives/GameStatus.h"
#include "services-2d/base/Singleton.h"
#include "services-2d/log/DefaultLogFactory.h"

namespace Kestrum::App {

using GameStatusValue = Zaziv::Natives::GameStatus;

// What a product does with the host's actions. Each gets the host's message as JSON.
class BaseProductEngineListener : public rt::Object {
  RT_OBJECT(BaseProductEngineListener)
  // Launches the framework, once the boot has prepared it.
  const rt::Action<>& GetLaunchAction() const { return LaunchAction; }
  void SetLaunchAction(rt::Action<> action) { LaunchAction = std::move(action); }
  virtual void OnPostPreLaunch() {}
  virtual void OnPostLaunch() {}
  virtual rt::Task<> OnLoadGame(std::string) { return rt::Task<>::Completed(); }
  virtual rt::Task<> OnStartGame(std::string) { return rt::Task<>::Completed(); }
  virtual rt::Task<> OnExitGame(std::string) { return rt::Task<>::Completed(); }
  virtual rt::Task<> OnWillPauseGame(std::string) { return rt::Task<>::Completed(); }
  virtual void OnTestInit() {}
  virtual void OnTestGameStatus(GameStatusValue status, const std::string& data);
  virtual void OnReset() {}

 private:
  rt::Action<> LaunchAction;
};
using IEngineListener = BaseProductEngineListener;

// The one that games use: it leaves the host's actions to WorldManager.
class WorldProductEngineListener : public BaseProductEngineListener {
  RT_OBJECT(WorldProductEngineListener)
  void OnPostPreLaunch() override;
  rt::Task<> OnLoadGame(std::string data) override;
  rt::Task<> OnStartGame(std::string data) override;
  rt::Task<> OnExitGame(std::string data) override;
  rt::Task<> OnWillPauseGame(std::string data) override;
  // Plays the host: EngineStart loads a game with these parameters, and GameLoaded starts it.
  void OnTestGameStatus(GameStatusValue status, const std::string& data) override;
  // Returns a load message for the module that the configuration names.
  static std::string GetTestLoadGameInfo();
};

// Where the 2D framework and the host app meet: the host's actions go to the product's listener, and the game's
// statuses to the host.
//
//   KSEngineHelper::GetInstance()->GameLoaded();
class KSEngineHelper : public Framework::Base::Singleton::Singleton<KSEngineHelper> {
  RT_OBJECT(KSEngineHelper)
  KSEngineHelper();
  // Takes the host's actions over from the helper before.
  bool Init() override;
  void Dispose() override {}

  void SetGameLauncher(rt::Ref<IEngineListener> listener) { _engineListener = std::move(listener); }
  void BindLaunchAction(rt::Action<> action) { _engineListener->SetLaunchAction(std::move(action)); }
  void OnPostPreLaunch();
  void OnPostLaunch();
  void OnReset();
  // Launches the module that the configuration names.
  void Test();
  void OnTestGameStatus(GameStatusValue, const std::string&) {}

  void EngineStart() {}
  void ExitSuccess() {}
  void GameStart();
  void GameExit();
  void GameLoaded() { EndLoad(GameStatusValue::GameLoaded); }
  void GamePause() { OnGameStatus(GameStatusValue::GamePause); }
  void GameAllowPause() { OnGameStatus(GameStatusValue::GameAllowPause); }
  void GameCompleted() { OnGameStatus(GameStatusValue::GameCompleted); }
  void GameCompletedNExit() { OnGameStatus(GameStatusValue::GameCompletedNExit); }
  void Error() { EndLoad(GameStatusValue::Error); }
  void PackError() { EndLoad(GameStatusValue::PackError); }

 private:
  void InitListener();
  rt::Task<> LoadGameAsync(std::string data);
  rt::Task<> StartGameAsync(std::string data);
  rt::Task<> ExitGameAsync(std::string data);
  rt::Task<> WillPauseGameAsync(std::string data);
  void OnWillPauseGame(const std::optional<std::string>& data) { WillPauseGameAsync(data.value_or("")).Forget(); }
  void OnGameStatus(GameStatusValue status);
  void EndLoad(GameStatusValue status);

  // How the latest load ended: whether the game has loaded, or was refused or left before. "StartGame" waits for it.
  rt::TaskSource<bool> _load{nullptr};
  const rt::Ref<Log::ILog> _log;
  rt::Ref<IEngineListener> _engineListener;
};

}  // namespace Kestrum::App
