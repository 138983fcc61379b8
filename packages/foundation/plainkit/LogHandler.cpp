/*
 * Maps a logger's level to an engine log type and writes the message with the logger's name in
 * brackets.
 */
#include "foundation/plainkit/LogHandler.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace Plainkit {
namespace {

rt::LogType ToLogType(LogLevel level) {
  // Debug and Info share one engine type; a value above Exception, such as 5, reaches the default
  // and throws.
  if (level <= LogLevel::Info) return rt::LogType::Log;
  switch (level) {
    case LogLevel::Warning:
      return rt::LogType::Warning;
    case LogLevel::Error:
      return rt::LogType::Error;
    case LogLevel::Exception:
      return rt::LogType::Exception;
    default:
      throw rt::NotSupportedException("logLevel");
  }
}

}  // namespace

void DefaultLogHandler::Log(const std::string& tag, LogLevel logLevel, std::string_view format,
                            std::optional<std::span<const rt::Box>> messageObjs, rt::Object* obj) {
  if (format.empty()) return;
  const std::string& name = tag.empty() ? "Default" : tag;
  rt::LogType type = ToLogType(logLevel);
  if (messageObjs) {
    // The name joins the format, not the arguments, so {0} still means the first of messageObjs.
    rt::LogFormat(type, obj, "[" + name + "] " + std::string(format), *messageObjs);
  } else {
    // Passed as an argument, the text keeps its braces.
    const rt::Box line[] = {name, format};
    rt::LogFormat(type, obj, "[{0}] {1}", line);
  }
}

RT_CLASS(ILogHandler);
RT_CLASS(DefaultLogHandler, RT_BASES(ILogHandler));

}  // namespace Plainkit
