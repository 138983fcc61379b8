/*
 * Forwards static log calls to one shared default logger and hands out tagged loggers, both made
 * by a factory that is set from outside. CheckInit stands in front of making loggers and printing
 * on the screen; when it fails or the factory is absent, callers get null and the message is
 * dropped without an error. The default logger is made on first use and kept here, while screen
 * texts go to a separately set printer.
 */
#include "services/zqv/log/Log.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "services/zqv/InitUtil.h"

namespace ZQV {

RT_CLASS(LoggedError);
RT_CLASS(PrintScreenOptions, RT_FIELD(content), RT_FIELD(type), RT_FIELD(filter), RT_FIELD(timeout));
RT_CLASS(ILogger);
RT_CLASS(ILoggerFactory);
RT_CLASS(IScreenPrinter);

namespace {
bool _initialized = false;
rt::Ref<ILogger> m_Logger;
rt::Ref<ILoggerFactory> m_Factory;
rt::Ref<IScreenPrinter> _screenPrinter;
}  // namespace

rt::Ref<ILogger> Log::GetDefaultLogger() {
  if (!CheckInit()) return nullptr;
  // Kept after the first call, so a level set on it later lasts. While it is still null, the next
  // call tries again.
  if (!m_Logger && m_Factory) m_Logger = m_Factory->CreateLogger("", LogLevel::Info);
  return m_Logger;
}

rt::Ref<ILogger> Log::GetLogger(const std::string& tagName, LogLevel logLevel) {
  return CheckInit() && m_Factory ? m_Factory->CreateLogger(tagName, logLevel) : nullptr;
}

void Log::Info(const rt::Box& content, rt::Object* context) {
  if (auto logger = GetDefaultLogger()) logger->Info(content, context);
}
void Log::Info(const rt::Box& content, rt::Color color, rt::Object* context) {
  if (auto logger = GetDefaultLogger()) logger->Info(content, color, context);
}
void Log::Warning(const rt::Box& content, rt::Object* context) {
  if (auto logger = GetDefaultLogger()) logger->Warning(content, context);
}
void Log::Error(const rt::Box& content, rt::Object* context) {
  if (auto logger = GetDefaultLogger()) logger->Error(content, context);
}
void Log::Exception(const std::exception_ptr& exception, rt::Object* context) {
  if (auto logger = GetDefaultLogger()) logger->Exception(exception, context);
}

const rt::Ref<IScreenPrinter>& Log::GetScreenPrinter() { return _screenPrinter; }
void Log::SetScreenPrinter(rt::Ref<IScreenPrinter> screenPrinter) { _screenPrinter = std::move(screenPrinter); }

void Log::PrintScreen(const rt::Box& content) {
  if (content.IsEmpty()) throw rt::ArgumentNullException("content");
  PrintScreen(PrintScreenOptions{content.ToString()});
}
void Log::PrintScreen(const PrintScreenOptions& options) {
  if (CheckInit() && _screenPrinter) _screenPrinter->PrintScreen(options);
}
void Log::LogScreen(const std::string& logContent, int32_t logType, int32_t logFilter) {
  // The number is cast as it is, so 1 gives Subtitle, and the timeout keeps its default of 0.
  PrintScreen(PrintScreenOptions{logContent, PrintScreenType(logType), logFilter});
}

void Log::TrySetLoggerFactory(rt::Ref<ILoggerFactory> factory) { InitUtil::SetIfAbsent(m_Factory, std::move(factory)); }

bool Log::CheckInit() {
  if (InitUtil::CheckInit(_initialized, "Log")) InitUtil::CheckNull(m_Factory, "Log", "m_Factory");
  // Returns the flag and not the outcome of the null check, which is why callers test m_Factory or
  // _screenPrinter themselves.
  return _initialized;
}

void Log::ClearEverything() {
  _initialized = false;
  m_Factory = nullptr;
  // Has to go with its factory: GetDefaultLogger would otherwise keep returning it after a new
  // factory is set.
  m_Logger = nullptr;
  _screenPrinter = nullptr;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &Log::ClearEverything);
static const rt::StateReset gameReset([] { Log::GlobalEnabled = true; });

}  // namespace ZQV
