#pragma once
#include <filesystem>

#include "host/desktop/CommandLine.h"
#include "host/desktop/Report.h"
#include "host/stage/Stage.h"

namespace host {

class Window;

// One run of the desktop host: a phone with the hall on it, played in one of three ways. Each of them ends the app.
class Session {
 public:
  static constexpr const char* kHall = "hall";

  // `games` are all that lie in the folder `line.games`.
  Session(CommandLine line, const std::vector<std::string>& games);
  ~Session();

  // Until the user closes the window or leaves the app.
  void PlayInWindow(Window& window, const std::filesystem::path& pictures);
  // Starts the game, and does what the command line asks for.
  void PlayUnseen();
  // A script visits the hall and each sample game, and leaves pictures and the sound in the folder.
  void PlayVisit(const std::filesystem::path& folder);

  bool HasErrors() const { return _report->HasErrors(); }

 private:
  void OnProgress(const std::string& text);
  void Start();
  bool WaitForGame();
  void Touch(CommandLine::Touch touch);
  void RunEvenFrame();
  // To be called after each frame.
  void WatchScene();
  void Leave();

  const CommandLine _line;
  std::atomic<bool> _hasStarted = false, _hasFailed = false;
  std::string _toast;  // that the window has yet to show
  int _framesOfScene = 0;
  Stage _stage;
  const rt::Ref<Report> _report;
};

}  // namespace host
