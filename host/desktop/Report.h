#pragma once
#include <map>
#include <mutex>

#include "engine/core/Log.h"

namespace host {

// Tells a game's author what goes wrong, at once and on the standard error stream:
//
//   stars: error: NullReferenceException: ...
//     on /Star (Hotfix_stars.Draggable)
//     at Hotfix_stars::Draggable::OnFrame()  games/stars/Draggable.cpp:12
//
// What comes again is only counted. Any thread may log. The system logs nothing without its cheat switch.
class Report : public rt::Object, public rt::LogHandler {
  RT_LOCAL_OBJECT(Report, rt::LogHandler)
 public:
  // `game` is the one that is started first. With `isWhole` plain lines and whole traces are printed too.
  Report(std::string game, std::string installedGames, bool isWhole);

  // Takes the place of the engine's console until End(), which prints what has come more than once.
  void Begin();
  void End();

  // An error that the host has met itself.
  void Fail(const std::string& text) { Hear(text, "", rt::LogType::Error); }
  bool HasErrors() const { return _hasErrors; }

  void LogFormat(rt::LogType type, rt::Object* context, std::string_view format,
                 std::span<const rt::Box> args) override;
  void LogException(const std::exception_ptr& error, rt::Object* context) override;

 private:
  void Hear(const std::string& text, const std::string& trace, rt::LogType type);

  struct Told {
    std::string line;
    int count = 0;
  };
  const std::string _installedGames;
  const bool _isWhole;
  const rt::Ref<rt::LogHandler> _engine = rt::GetLogHandler();
  std::atomic<bool> _hasErrors = false;
  std::recursive_mutex _lock;
  std::string _game;                  // the one that runs, or that ran last
  std::map<std::string, Told> _told;  // by text and trace
};

}  // namespace host
