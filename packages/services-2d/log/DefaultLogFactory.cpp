/*
 * Makes the named loggers, filters their lines and sends each to its destination. The factory owns
 * the loggers through its map, while a logger holds it weakly and asks it for the level and the
 * destination each time, so a changed setting applies to loggers already handed out. Crash-report
 * lines go to the factory's handlers and not to a log.
 */
#include "services-2d/log/DefaultLogFactory.h"

#include <cstdio>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/text/DateTime.h"

// Each kind has several overloads, so the registration must name the one that takes a single box.
#define LINE_METHOD(Kind) RT_OVERLOAD(Kind, void (Self::*)(const rt::Box&))

namespace Kestrum::Log {

RT_CLASS(LogImpl, LINE_METHOD(Debug), LINE_METHOD(Info), LINE_METHOD(Warn), LINE_METHOD(Error), LINE_METHOD(Fatal),
         LINE_METHOD(CrashReport), RT_METHOD(IsDebugEnabled), RT_METHOD(IsInfoEnabled), RT_METHOD(IsWarnEnabled),
         RT_METHOD(IsErrorEnabled), RT_METHOD(IsFatalEnabled), RT_GETTER(Name));
RT_CLASS(DefaultLogFactory, RT_PROPERTY(Level), RT_PROPERTY(InEngine));

LogImpl::LogImpl(std::string name, const rt::Ref<DefaultLogFactory>& factory)
    : name(std::move(name)), _factory(factory) {}

// A null error still leaves the label: "no index Exception:".
std::string LogImpl::Join(const rt::Box& message, const std::exception_ptr& error) {
  return message.ToString() + " Exception:" + (error ? rt::ToText(error) : "");
}

// The lock covers both the search and the insertion, so two threads that ask for one key get the
// same logger. The name counts only when the logger is first made.
rt::Ref<ILog> DefaultLogFactory::GetOrMake(const std::string& key, std::string_view name) {
  std::lock_guard guard(_lock);
  rt::Ref<ILog>& logger = repositories[key];
  if (!logger) logger = rt::New<LogImpl>(std::string(name), this);
  return logger;
}

void DefaultLogFactory::AddCrashReportMessageReceived(CrashReportLogCallback handler) {
  CrashReportMessageReceived.Add(std::move(handler));
}

void DefaultLogFactory::RemoveCrashReportMessageReceived(const CrashReportLogCallback& handler) {
  CrashReportMessageReceived.Remove(handler);
}

void DefaultLogFactory::OnCrashReportMessageReceived(int type, const std::string& message) {
  CrashReportMessageReceived.Raise(type, message);
}

void DefaultLogFactory::ResetSettings() {
  _level = Level::ALL;
  inEngine = true;
  CrashReportMessageReceived.Clear();
}

std::string LogImpl::Format(const rt::Box& message, std::string_view level) const {
  return rt::DateTime::Now().ToText("yyyy-MM-dd HH:mm:ss.fff") + " [" + std::string(level) + "] " + name + " - " +
         message.ToString();
}

// Relies on the order of the enum: at WARN, the kinds ERROR, FATAL and CrashReport pass too, and
// at OFF none of the kinds does.
bool LogImpl::IsEnabled(Level level) const {
  rt::Ref<DefaultLogFactory> factory = _factory.Lock();
  return factory && factory->GetLevel() <= level;
}

void LogImpl::Write(Level kind, const rt::Box& message) const {
  // Locked again, since the factory may have gone after IsEnabled looked.
  rt::Ref<DefaultLogFactory> factory = _factory.Lock();
  if (!factory) return;
  const std::string line = Format(message, rt::EnumName(kind));
  // Must come first: CrashReport ranks above ERROR and would otherwise be written as an error.
  if (kind == Level::CrashReport)
    factory->OnCrashReportMessageReceived(0, line);
  else if (!factory->GetInEngine())
    std::puts(line.c_str());
  else if (kind >= Level::ERROR)
    rt::LogError(line);
  else if (kind == Level::WARN)
    rt::LogWarning(line);
  else
    rt::Log(line);
}

}  // namespace Kestrum::Log
