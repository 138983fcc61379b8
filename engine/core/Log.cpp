/*
 * Carries log lines and errors to the console and to listeners. The logging functions hand them to
 * the current handler; the built-in one adds a stack trace as the mode asks and calls WriteLog,
 * which prints and then calls the listeners. Another handler has to call WriteLog itself to reach
 * them. One shared State holds the handler, the listeners and the settings.
 */
#include "engine/core/Log.h"

#include <cstdio>

#include "engine/core/Describe.h"
#include "engine/core/ErrorText.h"
#include "engine/core/Event.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Format.h"

namespace rt {
namespace {

// The lock guards the listeners and the handler; the atomics are read and set without it.
struct State {
  std::recursive_mutex lock;
  std::vector<LogListener> listeners;
  Ref<LogHandler> handler;
  std::atomic<bool> console{true};
  std::atomic<StackTraceMode> traces[5];  // by the number of the type

  State() { ResetTraces(); }
  void ResetTraces() {
    for (auto& mode : traces) mode = StackTraceMode::ScriptOnly;
    traces[size_t(LogType::Log)] = StackTraceMode::None;
  }
};
State& Instance() {
  // Never deleted, so that destructors of static objects can still log at exit.
  static State* state = new State;
  return *state;
}
const StateReset reset([] { Instance().ResetTraces(); });

std::atomic<StackTraceMode>& TraceModeOf(LogType type) {
  auto& modes = Instance().traces;
  // The cast turns a negative type into a huge number, so one comparison catches both ends.
  if (size_t(type) >= std::size(modes)) throw ArgumentOutOfRangeException("type");
  return modes[size_t(type)];
}

class ConsoleHandler : public Object, public LogHandler {
  RT_LOCAL_OBJECT(ConsoleHandler, LogHandler)
  void LogFormat(LogType type, Object*, std::string_view format, std::span<const Box> args) override {
    bool plain = format == "{0}" && args.size() == 1;
    WriteLog(type, plain ? args[0].ToString() : Format(format, args), GetCurrentStackTrace(TraceModeOf(type)));
  }
  void LogException(const std::exception_ptr& error, Object*) override {
    const auto [head, trace] = ErrorText::Of(error);
    // The trace is the error's own, from where it was made; the mode only decides whether it is
    // passed on.
    WriteLog(LogType::Exception, head, TraceModeOf(LogType::Exception) != StackTraceMode::None ? trace : "");
  }
};

// A log that fails, as on a full disk, costs the line and nothing else.
template <class F>
void Try(const char* who, F call) {
  try {
    call();
  } catch (...) {
    std::fprintf(stderr, "%s failed: %s\n", who, MessageOf(std::current_exception()).c_str());
  }
}

void CallListeners(LogType type, const std::string& text, const std::string& trace) {
  std::vector<LogListener> listeners;
  {
    // Calling from a copy, outside the lock, lets listeners change the list; one removed meanwhile
    // may still get this line.
    std::lock_guard guard(Instance().lock);
    listeners = Instance().listeners;
  }
  // A failing listener must not log its own failure for ever.
  static thread_local int depth = 0;
  // Depths 0 to 8 go through, so nine nested calls on one thread reach the listeners and the tenth
  // returns.
  if (depth > 8) return;
  ++depth;
  for (const LogListener& listener : listeners) Try("a log listener", [&] { listener(text, trace, type); });
  --depth;
}

void LogText(LogType type, std::string_view text, Object* context) {
  Box arg(text);
  Try("the log", [&] { GetLogHandler()->LogFormat(type, context, "{0}", std::span(&arg, 1)); });
}

}  // namespace

void Log(std::string_view text, Object* context) { LogText(LogType::Log, text, context); }
void LogWarning(std::string_view text, Object* context) { LogText(LogType::Warning, text, context); }
void LogError(std::string_view text, Object* context) { LogText(LogType::Error, text, context); }
void LogException(const std::exception_ptr& error, Object* context) {
  Try("the log", [&] { GetLogHandler()->LogException(error, context); });
}
void LogFormat(LogType type, Object* context, std::string_view format, std::span<const Box> args) {
  // Without Try, unlike above: what the handler throws, as for an unknown type, reaches the
  // caller.
  GetLogHandler()->LogFormat(type, context, format, args);
}

void WriteLog(LogType type, std::string_view text, std::string_view trace) {
  const std::string line(text), lineTrace(trace);
  if (Instance().console) {
    std::FILE* out = type == LogType::Log ? stdout : stderr;
    // Under every line a trace would bury the log.
    const bool traces = !trace.empty() && type != LogType::Log && type != LogType::Warning;
    // One write for line and trace keeps output of other threads from coming between them.
    std::string whole = line + (traces ? "\n" + lineTrace : "") + "\n";
    std::fwrite(whole.data(), 1, whole.size(), out);
  }
  CallListeners(type, line, lineTrace);
}

StackTraceMode GetStackTraceMode(LogType type) { return TraceModeOf(type); }
void SetStackTraceMode(LogType type, StackTraceMode mode) { TraceModeOf(type) = mode; }

Ref<LogHandler> GetLogHandler() {
  std::lock_guard guard(Instance().lock);
  // Setting a null handler thus brings the console handler back on the next use.
  if (Instance().handler.IsNull()) Instance().handler = New<ConsoleHandler>();
  return Instance().handler;
}
void SetLogHandler(Ref<LogHandler> handler) {
  std::lock_guard guard(Instance().lock);
  // The old handler now sits in the parameter, which dies after the guard has unlocked.
  std::swap(Instance().handler, handler);
}

void AddLogListener(LogListener listener) {
  std::lock_guard guard(Instance().lock);
  // Those of unloaded games and of owners that are gone make room at the same time.
  TakeOut(Instance().listeners, [](const LogListener& other) { return other.IsSilent(); });
  Instance().listeners.push_back(std::move(listener));
}
void RemoveLogListener(const LogListener& listener) {
  LogListener removed;  // dies last: what it held may come back to the list
  std::lock_guard guard(Instance().lock);
  std::vector<LogListener>& list = Instance().listeners;
  auto found = std::find(list.rbegin(), list.rend(), listener);
  if (found == list.rend()) return;
  removed = std::move(*found);
  // A reverse iterator's base lies one past its item: for index 1, found.base() is at 2 and
  // next(found).base() at 1.
  list.erase(std::next(found).base());
}

bool SetLogToConsole(bool on) { return Instance().console.exchange(on); }

RT_CLASS(LogHandler);

}  // namespace rt
