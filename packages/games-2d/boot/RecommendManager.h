#pragma once
#include "games-2d/boot/SubManager.h"

namespace Kestrum::App {

// Launches a recommended game beside the host's own. It speaks to the host as SubManager does, but says less.
class RecommendManager : public Framework::Base::Singleton::Singleton<RecommendManager> {
  RT_OBJECT(RecommendManager)
  using Callback = SubManager::Callback;

  RecommendManager();
  void Dispose() override {}

  // Ends when the game's first scene is there. A message that cannot be read fails the task.
  rt::Task<> LoadGameAsync(std::string data);
  void StartGame(const std::string& data);
  void ExitGame(const std::string& data);
  // Returns to the main module.
  void LoadMainModule();

  void noticeStartGame();
  void clickSceneBack() { OnExitModule(); }
  void gameExit() { OnExitModule(); }
  void gameComplete();
  void recordComplete();
  // Asks the host for the exit, and calls nobody back.
  void OnExitModule();
  void setStartGameCallback(Callback callback);
  void setExitGameCallback(Callback callback);
  void reset() { startGameAct = exitGameAct = nullptr; }
  static std::string GetLanguageRootPath(const std::string& code) { return SubManager::GetLanguageRootPath(code); }

  std::string loadGameParams = "{}";
  std::string curSubName;

 private:
  // Gives an error's text, or none.
  rt::Task<std::string> LoadModuleAsync(std::string name, std::string path);

  const rt::Ref<Log::ILog> _log;
  Callback startGameAct;
  Callback exitGameAct;
};

}  // namespace Kestrum::App
