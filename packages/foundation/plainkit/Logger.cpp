/*
 * The constructors all end in the one that takes name, handler and level; it registers the logger
 * last, so a null handler throws before LoggerMan holds it.
 */
#include "foundation/plainkit/Logger.h"

#include "engine/core/Describe.h"

namespace Plainkit {

Logger::Logger(const std::string& name) : Logger(name, LoggerMan::MakeHandler(name)) {}
// The default level is copied here; changing it later leaves this logger as it is.
Logger::Logger(const std::string& name, rt::Ref<ILogHandler> handler)
    : Logger(name, std::move(handler), LogFactory::defaultLogLevel) {}
Logger::Logger(const std::string& name, LogLevel logLevel) : Logger(name, LoggerMan::MakeHandler(name), logLevel) {}
Logger::Logger(const std::string& name, rt::Ref<ILogHandler> handler, LogLevel logLevel)
    : _name(name), _logLevel(logLevel) {
  LoggerMan::CheckName(name);
  SetLogHandler(std::move(handler));
  LoggerMan::Add(rt::Ref<Logger>(this));
}

// The temporary reference keeps the logger alive until Remove returns.
void Logger::Dispose() { LoggerMan::Remove(rt::Ref<Logger>(this)); }

void Logger::SetLogHandler(rt::Ref<ILogHandler> value) {
  if (value.IsNull()) throw rt::ArgumentNullException("value");
  _logHandler = std::move(value);
}

void Logger::Exception(const std::exception_ptr& ex, rt::Object* obj) {
  // The level is tested first, so an unwanted error's text is never built.
  if (CheckCanLog(LogLevel::Exception)) Write(LogLevel::Exception, obj, std::string_view(rt::ToText(ex)));
}

RT_CLASS(Logger, RT_BASES(rt::IDisposable), RT_GETTER(Name), RT_PROPERTY(LogLevel));

}  // namespace Plainkit
