#pragma once
#include "engine/core/Disposable.h"
#include "foundation/plainkit/LoggerMan.h"

namespace Plainkit {

// A named channel of messages with a minimum level and a handler of its own. Made, it is registered with LoggerMan,
// which keeps it until Dispose(). A message that is not wanted costs a test: its arguments are not even looked at.
//
//   auto logger = LoggerMan::GetOrCreateLogger("Quests");
//   logger->Info("started");                      any value or object; braces stay as they are
//   logger->Warning("{0} of {1} steps", done, all);
//   logger->Error(door, "stuck");                 about an object; so can all others begin
class Logger : public rt::Object, public rt::IDisposable {
  RT_OBJECT(Logger)
  // What is left out comes from LogFactory.
  explicit Logger(const std::string& name);
  Logger(const std::string& name, rt::Ref<ILogHandler> handler);
  Logger(const std::string& name, LogLevel logLevel);
  Logger(const std::string& name, rt::Ref<ILogHandler> handler, LogLevel logLevel);
  // Unregisters it.
  void Dispose() override;

  const std::string& GetName() const { return _name; }
  const rt::Ref<ILogHandler>& GetLogHandler() const { return _logHandler; }
  void SetLogHandler(rt::Ref<ILogHandler> value);
  // Messages below it are dropped.
  LogLevel GetLogLevel() const { return _logLevel; }
  void SetLogLevel(LogLevel value) { _logLevel = value; }
  bool CheckCanLog(LogLevel level) const { return LoggerMan::GetGlobalEnabled() && _logLevel <= level; }

  template <class... A>
  void Debug(const A&... message) {
    Log(LogLevel::Debug, message...);
  }
  template <class... A>
  void Info(const A&... message) {
    Log(LogLevel::Info, message...);
  }
  template <class... A>
  void Warning(const A&... message) {
    Log(LogLevel::Warning, message...);
  }
  template <class... A>
  void Error(const A&... message) {
    Log(LogLevel::Error, message...);
  }
  // The error's full text.
  void Exception(const std::exception_ptr& ex, rt::Object* obj = nullptr);

  template <class First, class... Rest>
  void Log(LogLevel logLevel, const First& first, const Rest&... rest) {
    if (!CheckCanLog(logLevel)) return;
    if constexpr (sizeof...(Rest) > 0 && requires { ContextOf(first); })
      Write(logLevel, ContextOf(first), rest...);
    else
      Write(logLevel, nullptr, first, rest...);
  }

 private:
  static rt::Object* ContextOf(rt::Object* obj) { return obj; }
  template <class T>
  static rt::Object* ContextOf(const rt::Ref<T>& obj) {
    return obj.GetObject();
  }

  // A handler may put another in its place while it writes: each call holds its own.
  void Write(LogLevel logLevel, rt::Object* obj, std::string_view message) {
    rt::Ref(_logHandler)->Log(_name, logLevel, message, std::nullopt, obj);
  }
  template <class T>
  requires(!std::is_convertible_v<const T&, std::string_view>) void Write(LogLevel logLevel, rt::Object* obj,
                                                                          const T& message) {
    Write(logLevel, obj, std::string_view(rt::Box(message).ToString()));
  }
  void Write(LogLevel logLevel, rt::Object* obj, std::string_view format, const std::vector<rt::Box>& objs) {
    rt::Ref(_logHandler)->Log(_name, logLevel, format, objs, obj);
  }
  template <class... A>
  void Write(LogLevel logLevel, rt::Object* obj, std::string_view format, const A&... args) {
    const rt::Box boxes[] = {rt::Box(args)...};
    rt::Ref(_logHandler)->Log(_name, logLevel, format, boxes, obj);
  }

  std::string _name;
  rt::Ref<ILogHandler> _logHandler;
  LogLevel _logLevel;
};

}  // namespace Plainkit
