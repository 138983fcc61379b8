#pragma once
#include <string>

#include "engine/core/Enum.h"
#include "engine/core/Log.h"

namespace Kestrum::Zaziv::CrashReport {

enum class LogSeverity { Log, LogDebug, LogInfo, LogWarning, LogAssert, LogError, LogException };
RT_ENUM(LogSeverity, Log, LogDebug, LogInfo, LogWarning, LogAssert, LogError, LogException)

// Listens to the engine's log and reports logged exceptions, with their stack traces shortened, to the host.
class CrashReportAgent {
 public:
  static void Initialize();
  // For one that is kept out of the log.
  static void ReportException(const std::exception_ptr& error);
  static void PrintLog(LogSeverity severity, const std::string& format, std::vector<rt::Box> args = {});
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::CrashReport
