#include "scripting/quilox/core/DLog.h"

#include "foundation/plainkit/Logger.h"

namespace Quillfox {
namespace {

// Looked up each time, because the app's exit disposes all loggers.
rt::Ref<Plainkit::Logger> GetLogger() { return Plainkit::LoggerMan::GetOrCreateLogger("Quillfox"); }

}  // namespace

void DLog::Log(std::string_view message, rt::Object* context) { GetLogger()->Info(context, message); }
void DLog::LogWarning(std::string_view message, rt::Object* context) { GetLogger()->Warning(context, message); }
void DLog::LogError(std::string_view message, rt::Object* context) { GetLogger()->Error(context, message); }
void DLog::LogException(const std::exception_ptr& exception, rt::Object* context) {
  GetLogger()->Exception(exception, context);
}

}  // namespace Quillfox
