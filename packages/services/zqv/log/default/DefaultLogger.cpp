/*
 * Filters messages by level and passes each accepted one first to LogUploader and then to the
 * engine's log. That order matters: the engine's log calls back into the uploader, which looks for
 * the entry just added and completes it with the stack trace instead of adding a second one.
 */
#include "services/zqv/log/default/DefaultLogger.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/log/default/LogUploader.h"

namespace ZQV::Impl::Log::Default {

RT_CLASS(DefaultLogger, RT_BASES(ILogger));

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;

bool DefaultLogger::MatchLevel(LogLevel level) const {
  if (DidavUrezi::CheatEnabled || level >= _logLevel) return true;
  auto config = AppCfg3D::Default;
  // A config level below 0 has no say. With the logger at Error (2) and the config at 1, a Warning
  // (1) passes here though it failed above, while Info (0) does not.
  return config && config->LogLevel >= 0 && int32_t(level) >= config->LogLevel;
}

void DefaultLogger::Info(const rt::Box& content, rt::Color color, rt::Object*) {
  if (!MatchLevel(LogLevel::Info)) return;
  Write(LogLevel::Info, rt::LogType::Log, Stringify(content.IsEmpty() ? "null" : content.ToString(), color));
}
void DefaultLogger::Warning(const rt::Box& content, rt::Object*) {
  if (MatchLevel(LogLevel::Warning)) Write(LogLevel::Warning, rt::LogType::Warning, content);
}
void DefaultLogger::Error(const rt::Box& content, rt::Object*) {
  if (MatchLevel(LogLevel::Error)) Write(LogLevel::Error, rt::LogType::Error, content);
}
void DefaultLogger::Exception(const std::exception_ptr& exception, rt::Object*) {
  if (!MatchLevel(LogLevel::Exception)) return;
  LogUploader::AddEntry(LoggedError{exception}, _tag, LogLevel::Exception);
  rt::LogException(exception);
}

void DefaultLogger::TryLog(LogLevel logLevel, const rt::Delegate<rt::Box()>& onLogGranted) {
  // The launch config is not consulted here, only the logger's own level. Past this line the cheat
  // switch is on, so MatchLevel in the called methods lets the content through.
  if (!DidavUrezi::CheatEnabled || !onLogGranted || logLevel < _logLevel) return;
  rt::Box content = onLogGranted();
  if (logLevel == LogLevel::Info) return Info(content, nullptr);
  if (logLevel == LogLevel::Warning) return Warning(content, nullptr);
  if (logLevel == LogLevel::Error) return Error(content, nullptr);
  auto error = content.TryGet<LoggedError>();
  if (logLevel == LogLevel::Exception && error) Exception(error->error, nullptr);
}

std::string DefaultLogger::Stringify(const std::string& content, rt::Color color) {
  if (color.r * color.r + color.g * color.g + color.b * color.b + color.a * color.a < 9.9999994e-11f) return content;
  std::string text = rt::Replace(content, "\r\n", "\n");
  // Without a line break, find gives npos and the size takes its place, so the whole text is
  // coloured. For "a\r\nb" the text is "a\nb" by now, lineEnd is 1, and "\nb" follows the closing
  // tag uncoloured.
  size_t lineEnd = std::min(text.find('\n'), text.size());
  return "<color=\"#" + color.ToHtmlRGB() + "\">" + text.substr(0, lineEnd) + "</color>" + text.substr(lineEnd);
}

void DefaultLogger::Write(LogLevel level, rt::LogType type, const rt::Box& content) const {
  LogUploader::AddEntry(content, _tag, level);
  const rt::Box args[] = {content.IsEmpty() ? rt::Box("null") : content, _tag};
  // IsEcho in the uploader strips this same prefix of tag, colon and space, so the two have to
  // change together.
  rt::LogFormat(type, nullptr, _tag.empty() ? "{0}" : "{1}: {0}", args);
}

}  // namespace ZQV::Impl::Log::Default
