#pragma once
#include "engine/core/Log.h"

namespace Kestrum::Nimbo::AppStarter {

// Stands before the engine's log handler: nothing is logged unless the cheat switch is on, and error lines about a
// game's code count as exceptions. The host's crash reporter hears of exceptions all the same.
class AppLogHandler : public rt::Object, public rt::LogHandler {
  RT_OBJECT(AppLogHandler)
  // Puts one in place, over the handler that the engine then has. A second call does nothing.
  static void Initialize();
  // Puts the engine's former handler back.
  static void ClearEverything();

  explicit AppLogHandler(rt::Ref<rt::LogHandler> previous) : _previous(std::move(previous)) {}
  void LogFormat(rt::LogType type, rt::Object* context, std::string_view format,
                 std::span<const rt::Box> args) override;
  void LogException(const std::exception_ptr& error, rt::Object* context) override;

  // One of the texts among them begins as the lines of the part that loads games' code do.
  static bool CheckIsHotUpdateRuntimeError(std::span<const rt::Box> args);

 private:
  static rt::Ref<AppLogHandler> _installed;
  const rt::Ref<rt::LogHandler> _previous;
};

}  // namespace Kestrum::Nimbo::AppStarter
