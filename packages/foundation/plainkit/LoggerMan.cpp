/*
 * Holds the process-wide list of loggers, makes new ones on demand and keeps the defaults they
 * start with. A look-up walks the list; when it finds nothing, a handler is chosen and a Logger is
 * built, which enters itself through Add and leaves through Remove. Nothing here takes a lock
 * around the list or the switch. Two reset hooks at the end dispose the loggers and put the
 * defaults back.
 */
#include "foundation/plainkit/LoggerMan.h"

#include "engine/core/StateReset.h"
#include "foundation/plainkit/Logger.h"

namespace Plainkit {

namespace {
rt::Ref<ILogHandler> MakeDefaultHandler(const std::string&) { return rt::New<DefaultLogHandler>(); }
}  // namespace

LogHandlerCreater LogFactory::defaultHandlerCreater = &MakeDefaultHandler;
LogLevel LogFactory::defaultLogLevel = LogLevel::Debug;

rt::ThreadSafeEvent<const rt::Ref<Logger>&> LoggerMan::LoggerCreated;
rt::ThreadSafeEvent<const rt::Ref<Logger>&> LoggerMan::LoggerDestroyed;
rt::ThreadSafeEvent<> LoggerMan::GlobalEnableChanged;
bool LoggerMan::_globalEnabled = true;
std::vector<rt::Ref<Logger>> LoggerMan::_loggers;

void LoggerMan::SetGlobalEnabled(bool value) {
  // The new value is stored before the event is raised, so listeners already read it; setting the
  // same value again raises nothing.
  if (std::exchange(_globalEnabled, value) != value) GlobalEnableChanged.Raise();
}

// Returns a copy, so the caller can walk it while loggers come and go.
std::vector<rt::Ref<Logger>> LoggerMan::GetLoggers() { return _loggers; }

rt::Ref<Logger> LoggerMan::GetLogger(const std::string& name) {
  CheckName(name);
  for (const rt::Ref<Logger>& logger : _loggers) {
    if (logger->GetName() == name) return logger;
  }
  return nullptr;
}

rt::Ref<Logger> LoggerMan::GetOrCreateLogger(const std::string& name, const LogHandlerCreater& logHandlerCreater) {
  return GetOrCreateLogger(name, LogFactory::defaultLogLevel, logHandlerCreater);
}
rt::Ref<Logger> LoggerMan::GetOrCreateLogger(const std::string& name, LogLevel defaultLogLevel,
                                             const LogHandlerCreater& logHandlerCreater) {
  // An existing logger wins as it is: the level and the creator passed in are ignored, and the
  // creator is not called.
  if (auto logger = GetLogger(name)) return logger;
  return rt::New<Logger>(name, MakeHandler(name, logHandlerCreater), defaultLogLevel);
}

void LoggerMan::Add(const rt::Ref<Logger>& logger) {
  if (logger.IsNull()) throw rt::ArgumentNullException("logger");
  // Stored before the event, so that a listener of LoggerCreated already finds the logger by name.
  _loggers.push_back(logger);
  LoggerCreated.Raise(logger);
}

void LoggerMan::Remove(const rt::Ref<Logger>& logger) {
  if (logger.IsNull()) return;
  auto found = std::find(_loggers.begin(), _loggers.end(), logger);
  if (found != _loggers.end()) _loggers.erase(found);
  // Raised even when the logger was no longer in the list, so disposing one twice reports it
  // twice.
  LoggerDestroyed.Raise(logger);
}

void LoggerMan::Cleanup() {
  // Walks a copy, because each Dispose takes its logger out of _loggers and would invalidate the
  // iterators.
  auto loggers = _loggers;
  for (auto logger = loggers.rbegin(); logger != loggers.rend(); ++logger) (*logger)->Dispose();
}

void LoggerMan::CheckName(const std::string& name) {
  if (name.empty()) throw rt::ArgumentNullException("name");
}

rt::Ref<ILogHandler> LoggerMan::MakeHandler(const std::string& name, const LogHandlerCreater& creater) {
  CheckName(name);
  if (rt::Ref<ILogHandler> handler = creater ? creater(name) : nullptr) return handler;
  // A creator whose owner has gone gives none either.
  if (rt::Ref<ILogHandler> handler = LogFactory::defaultHandlerCreater(name)) return handler;
  // The last resort, for when LogFactory's creator gives no handler either.
  return MakeDefaultHandler(name);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &LoggerMan::Cleanup);
// Registered loggers stay; only the switch and the defaults go back. If the switch was off,
// GlobalEnableChanged is raised.
static const rt::StateReset gameReset([] {
  LoggerMan::SetGlobalEnabled(true);
  LogFactory::defaultHandlerCreater = &MakeDefaultHandler;
  LogFactory::defaultLogLevel = LogLevel::Debug;
});

}  // namespace Plainkit
