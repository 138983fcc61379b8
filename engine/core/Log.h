#pragma once
#include <span>
#include <string>
#include <string_view>

#include "engine/core/Box.h"
#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"
#include "engine/core/Exception.h"
#include "engine/core/StackTrace.h"

namespace rt {

enum class LogType { Error = 0, Assert = 1, Warning = 2, Log = 3, Exception = 4 };
RT_ENUM(LogType, Error, Assert, Warning, Log, Exception)

// Where the engine's log ends up. Replaceable as a whole; a plain text arrives as the only argument of "{0}".
class LogHandler : public Interface {
 public:
  RT_INTERFACE(LogHandler)
  virtual void LogFormat(LogType type, Object* context, std::string_view format, std::span<const Box> args) = 0;
  virtual void LogException(const std::exception_ptr& error, Object* context) = 0;
};

// The engine's console, under all loggers of the system.
void Log(std::string_view text, Object* context = nullptr);
void LogWarning(std::string_view text, Object* context = nullptr);
void LogError(std::string_view text, Object* context = nullptr);
void LogFormat(LogType type, Object* context, std::string_view format, std::span<const Box> args);
// Passes one finished line on: to the events below and to the console. Handlers end here.
void WriteLog(LogType type, std::string_view text, std::string_view trace);

// The trace that the engine's own handler gives to lines of a type: at first none to plain lines, and ScriptOnly to all
// others. A logged exception brings its own, which is passed on whole unless the mode is None.
StackTraceMode GetStackTraceMode(LogType type);
void SetStackTraceMode(LogType type, StackTraceMode mode);

Ref<LogHandler> GetLogHandler();
// None restores the engine's own.
void SetLogHandler(Ref<LogHandler> handler);

using LogListener = Action<const std::string& /*text*/, const std::string& /*trace*/, LogType>;
// Called at once on the thread that logs. Listeners may log themselves.
void AddLogListener(LogListener listener);
void RemoveLogListener(const LogListener& listener);

// Sets whether lines go to standard output as well, and returns the setting that held until now.
bool SetLogToConsole(bool on);

}  // namespace rt
