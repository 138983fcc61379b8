#pragma once
#include <atomic>
#include <memory>

#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "host/stage/GameShelf.h"
#include "stand-ins/LocalServer.h"
#include "stand-ins/ScriptedHost.h"

namespace host {

// Everything around the system on a phone: the folders of an installed app, the host app with its usual answers, and
// the server that content comes from. Make one before the first frame, then Start().
//
//   host::Stage stage({.games = "build/asan/games", .installed = {"hall"}, .offered = {"pond"}});
//   stage.Start();  ...  stage.LoadGame("hall");  rt::MainLoop::RunFrame();
class Stage {
 public:
  struct Options {
    std::string package;  // the installed app: an archive, or a folder with "assets/" in it; none is a bare one
    std::string content;  // what the server serves
    std::string storage;  // where the app keeps its files; a temporary folder when empty
    std::string language = "en";
    std::string modules;  // the folder that those are built into which the 2D games share; none: beside the games
    std::string games;    // the folder that games are built into; none: there are no games
    std::vector<std::string> installed;  // those that the phone has, the main world first
    std::vector<std::string> offered;    // those that it can install from the server
    std::vector<std::string> inStore;    // those of them that the app's store has too; none: the store delivers nothing
    double downloadSeconds = 0;          // so long each of them takes
    bool cheats = false;                 // the app logs
    bool isDebugBuild = false;           // it has its debug console, and shows its statistics
  };
  explicit Stage(Options options);
  ~Stage();
  Stage(const Stage&) = delete;

  rt::ScriptedHost& GetHost() { return *_host; }
  rt::LocalServer& GetServer() { return *_server; }
  // The app's own files, which last as long as the storage folder.
  const std::string& GetStorage() const { return _storage; }
  // The folder in it that has one for each installed game.
  std::string GetInstalledGames() const;

  // Loads the first scene, on which the system starts itself.
  void Start();

  // What the host app sends. As soon as a game is loaded it also sends that it may start. It loads the game that
  // another one asks it to open, and when a 2D game ends or any game fails it goes back to the main world.
  void LoadGame(const std::string& id);
  void ExitGame();
  // The parameters of "LoadGame", for tests that play the host app themselves.
  // Works for 2D and 3D games alike.
  std::string WriteLoadMessage(const std::string& id) const;
  // On the phone, or offered by the server.
  bool HasGame(const std::string& id) const;
  // The child has left the app, at the host's wish or its own.
  bool HasExited() const { return _hasExited; }

  // Hears every milestone and status as it comes, on the thread that reports it.
  std::function<void(const std::string& text)> onProgress;

 private:
  const std::string& GetMainWorld() const { return _options.installed.at(0); }
  // These two call the action in the next frame, or when the task has ended well, if the stage is still there.
  void Post(rt::Action<> action);
  void After(rt::Task<> task, rt::Action<> action);
  // As a running game has asked for. A 2D game may have to be installed first.
  void OpenGame(const std::string& id);
  // Ends the game that runs, and loads another.
  void SwitchTo(const std::string& id);
  void OnProgress(const std::string& text);
  void OnGameOver();
  void OnExited();

  std::string _storage;
  bool _isTemporary;
  rt::Ref<rt::ScriptedHost> _host;
  std::unique_ptr<rt::LocalServer> _server;
  std::unique_ptr<GameShelf> _games;
  const Options _options;
  bool _playsHostApp = false;   // else a test does
  std::string _running, _next;  // the game that was loaded last, and the one to load when it has ended
  bool _isLeaving = false;      // the child leaves the app, whatever a game wishes
  std::atomic<bool> _isMainWorldSound = true, _hasExited = false;
  const rt::Ref<rt::CancelSource> _end = rt::New<rt::CancelSource>();
};

}  // namespace host
