#pragma once
#include <optional>

#include "engine/core/Delegate.h"
#include "engine/tasks/Routine.h"
#include "games-2d/framework/Global.h"
#include "services-2d/app-data/LoadGameData.h"
#include "services-2d/base/Singleton.h"
#include "services-2d/log/DefaultLogFactory.h"

namespace Kestrum::App {

// What a game is told of its launch, and by what it tells the host how far it is.
//
//   local game = Kestrum.App.SubManager.Instance
//   game:setStartGameCallback(function() deal() end)
//   game:noticeStartGame()                                the host lifts its cover, and lets the child begin
//   game:gameComplete()
class SubManager : public Framework::Base::Singleton::Singleton<SubManager>, public Framework::App::LaunchedGame {
  RT_OBJECT(SubManager)
  using Callback = rt::Action<const std::string&>;  // gets an empty text
  using UnloadDelegate = rt::Action<>;
  using Message = rt::Ref<LoadGameData>;

  SubManager();
  bool Init() override;
  void Dispose() override {}

  // ---- The host's actions. They never fail: the host hears of an error.

  // Launches the game of the load message, by way of the scene that switches modules.
  rt::Task<> LoadGame(std::string data);
  void StartGame(const std::string& data);
  // Unloads the game.
  void ExitGame(const std::string& data);
  // Allows the host a pause, unless the game forbids it or is between two modules.
  void WillPauseGame(const std::string& data);

  // ---- What the game calls

  // Reports at the end of the frame that the game has loaded.
  void noticeStartGame();
  void clickSceneBack();
  void gameExit();
  // Tells the host of an exit (10), in spite of its name: hosts and scripts may go by that.
  void gamePause();
  // Ends the game, with a scene for the reward where the host wants one. That scene calls the second.
  void gameComplete();
  void realGameComplete();
  // Reports once in each launch that the game is won, while it goes on.
  void recordComplete();
  // Each is called once.
  void setStartGameCallback(Callback callback);
  void setExitGameCallback(Callback callback);
  void reset();
  bool GetIsAllowExit() const;
  void SetIsAllowExit(bool value);
  // What lower packages read of the launch, for scripts.
  const std::string& GettitleAudioPath() const { return titleAudioPath; }
  void SettitleAudioPath(const std::string& value) { titleAudioPath = value; }
  bool GethasStart() const { return hasStart; }
  void SethasStart(bool value) { hasStart = value; }

  // ---- For the other managers

  static bool IsAudioExist(const std::string& path, const std::string& language);
  static std::string GetLanguageRootPath(const std::string& code);
  // Keeps what the launch says, here and in the preferences.
  void saveInfo(const std::string& strParams, const std::string& name, const std::string& path,
                const std::string& language, const std::string& title, const std::string& titleImagePath,
                const std::string& titleAudioPath, bool endReward);
  // Makes the module of a game ready to be launched, from the folder or from where modules are installed, and takes it
  // for the current one. It needs a language, where one is named. Gives an error's text, or none.
  rt::Task<std::string> loadModule(std::string name, std::string path, std::optional<std::string> language);
  // Ends sounds and tweens, calls, and unloads the game.
  void unloadModule(const UnloadDelegate& dele);

  std::string curSubName;  // the id of the game's module, until it is unloaded
  std::string title;
  std::string titleImagePath;
  std::string language = "zh";
  bool endReward = false;
  bool hasClickSkipButton = false;
  std::string loadGameParams = "{}";
  int courseIndex = 0;

 private:
  rt::Routine sendGameLoaded();

  const rt::Ref<Log::ILog> _log;
  Callback startGameAct;
  Callback exitGameAct;
  bool subComplete = false;
};

// ---- What the managers share

// Calls it, and forgets it first.
void CallOnce(SubManager::Callback& callback);
// Ends all that a game has left running, and unloads its module from the system.
void UnloadGame(std::string& id, SubManager::Callback& exitCallback, const rt::Action<>& dele, Log::ILog& log);

}  // namespace Kestrum::App
