#pragma once
#include "engine/tasks/Task.h"
#include "services-2d/base/Singleton.h"
#include "services-2d/log/DefaultLogFactory.h"

namespace Kestrum::App {

// Launches the 2D games that the host asks for. What it learns of a game is kept by SubManager.
class WorldManager : public Framework::Base::Singleton::Singleton<WorldManager> {
  RT_OBJECT(WorldManager)
  WorldManager();
  bool Init() override;
  void Dispose() override {}

  // Ends when the game's first scene is there. The host hears of a game that is damaged (PackError) or does not launch
  // (Error); a message that cannot be read fails the task.
  rt::Task<> LoadGameAsync(std::string data);
  void StartGame(const std::string& data);
  void WillPauseGame(const std::string& data);
  void ExitGame(const std::string&) {}

  static bool IsAudioExist(const std::string& path, const std::string& language);
  static std::string GetLanguageRootPath(const std::string& code);

 private:
  // Gives an error's text, or none.
  rt::Task<std::string> LoadModuleAsync(std::string name, std::string path, std::string language);
  // Says why a game does not start, to whoever made it.
  static void Explain(const std::string& game, const std::string& reason);

  const rt::Ref<Log::ILog> _log;
};

class ScienceManger : public Framework::Base::Singleton::Singleton<ScienceManger> {
  RT_OBJECT(ScienceManger)
  void Dispose() override {}
};

}  // namespace Kestrum::App
