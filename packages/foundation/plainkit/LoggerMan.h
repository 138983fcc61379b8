#pragma once
#include "engine/core/ThreadSafeEvent.h"
#include "foundation/plainkit/LogHandler.h"

namespace Plainkit {

class Logger;

using LogHandlerCreater = rt::Delegate<rt::Ref<ILogHandler>(const std::string& /*name*/)>;

// What new loggers get when nothing else is said.
class LogFactory {
 public:
  static LogHandlerCreater defaultHandlerCreater;
  static LogLevel defaultLogLevel;
};

// All loggers of the process, and the switch above them.
class LoggerMan {
 public:
  static rt::ThreadSafeEvent<const rt::Ref<Logger>&> LoggerCreated;
  static rt::ThreadSafeEvent<const rt::Ref<Logger>&> LoggerDestroyed;
  static rt::ThreadSafeEvent<> GlobalEnableChanged;

  // While it is off, no message of any logger reaches its handler.
  static bool GetGlobalEnabled() { return _globalEnabled; }
  static void SetGlobalEnabled(bool value);

  // In the order of registration. Names may repeat; look-ups find the first.
  static std::vector<rt::Ref<Logger>> GetLoggers();
  static rt::Ref<Logger> GetLogger(const std::string& name);
  // The level and the creator serve a new logger alone.
  static rt::Ref<Logger> GetOrCreateLogger(const std::string& name,
                                           const LogHandlerCreater& logHandlerCreater = nullptr);
  static rt::Ref<Logger> GetOrCreateLogger(const std::string& name, LogLevel defaultLogLevel,
                                           const LogHandlerCreater& logHandlerCreater = nullptr);

  // Loggers do this themselves.
  static void Add(const rt::Ref<Logger>& logger);
  static void Remove(const rt::Ref<Logger>& logger);

  // Disposes every logger, the last one first.
  static void Cleanup();

 private:
  friend class Logger;
  static void CheckName(const std::string& name);
  // By the creator, or by LogFactory's where there is none or it gives none.
  static rt::Ref<ILogHandler> MakeHandler(const std::string& name, const LogHandlerCreater& creater = nullptr);

  static bool _globalEnabled;
  static std::vector<rt::Ref<Logger>> _loggers;
};

}  // namespace Plainkit
