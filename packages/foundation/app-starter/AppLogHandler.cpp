/*
 * Filters log traffic through a handler that wraps the one installed before it. While the cheat
 * switch is off, formatted lines are dropped and exceptions go straight to the crash report agent;
 * while it is on, both reach the wrapped handler.
 */
#include "foundation/app-starter/AppLogHandler.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "foundation/app-starter/HotUpdateRuntime.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportAgent.h"

namespace Kestrum::Nimbo::AppStarter {

using ::Kestrum::Zaziv::DidavUrezi;

rt::Ref<AppLogHandler> AppLogHandler::_installed;

void AppLogHandler::Initialize() {
  if (_installed) return;
  auto clocker = ::Kestrum::Zaziv::Sampler::TimeSampler::Get("AppLogHandler 初始化");
  // The current handler must be fetched before the new one is set, or the wrapper would forward to
  // itself.
  _installed = rt::New<AppLogHandler>(rt::GetLogHandler());
  rt::SetLogHandler(_installed);
  clocker->Dispose();
}

void AppLogHandler::ClearEverything() {
  // The exchange empties _installed first, so a second call does nothing and Initialize can
  // install a handler again.
  if (auto handler = std::exchange(_installed, nullptr)) rt::SetLogHandler(handler->_previous);
}

void AppLogHandler::LogFormat(rt::LogType type, rt::Object* context, std::string_view format,
                              std::span<const rt::Box> args) {
  if (!DidavUrezi::CheatEnabled) return;
  // Only the arguments are searched, not the format; warnings and plain lines keep their type.
  if (type == rt::LogType::Error && CheckIsHotUpdateRuntimeError(args)) type = rt::LogType::Exception;
  _previous->LogFormat(type, context, format, args);
}

void AppLogHandler::LogException(const std::exception_ptr& error, rt::Object* context) {
  if (DidavUrezi::CheatEnabled)
    _previous->LogException(error, context);
  else
    ::Kestrum::Zaziv::CrashReport::CrashReportAgent::ReportException(error);
}

bool AppLogHandler::CheckIsHotUpdateRuntimeError(std::span<const rt::Box> args) {
  return std::any_of(args.begin(), args.end(), [](const rt::Box& arg) {
    // Arguments that are not strings are passed over.
    const std::string* text = arg.TryGet<std::string>();
    return text && text->starts_with(HotUpdateRuntimeLogPrefix);
  });
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &AppLogHandler::ClearEverything);

RT_CLASS(AppLogHandler, RT_BASES(rt::LogHandler));

}  // namespace Kestrum::Nimbo::AppStarter
