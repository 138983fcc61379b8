#pragma once
#include <memory>

#include "engine/host/ScriptedHost.h"
#include "engine/net/LocalServer.h"

namespace host {

// Everything around the system on a phone: the folders of an installed app, the host app with its usual answers, and
// the server that content comes from. Make one before the first frame, then Start().
//
//   host::Stage stage({.package = "build/asan/app"});
//   stage.Start();  ...  rt::ScriptedHost::SendAction("LoadGame", ...);  rt::MainLoop::RunFrame();
class Stage {
 public:
  struct Options {
    std::string package;  // the installed app: an archive, or a folder with "assets/" in it; none is a bare one
    std::string content;  // what the server serves
    std::string storage;  // where the app keeps its files; a temporary folder when empty
    std::string language = "en";
  };
  explicit Stage(Options options);
  ~Stage();
  Stage(const Stage&) = delete;

  rt::ScriptedHost& GetHost() { return *_host; }
  rt::LocalServer& GetServer() { return *_server; }
  // The app's own files, which last as long as the storage folder.
  const std::string& GetStorage() const { return _storage; }

  // Loads the first scene, on which the system starts itself.
  void Start();

 private:
  std::string _storage;
  bool _isTemporary;
  rt::Ref<rt::ScriptedHost> _host;
  std::unique_ptr<rt::LocalServer> _server;
};

}  // namespace host
