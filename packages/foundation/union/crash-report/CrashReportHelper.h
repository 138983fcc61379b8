#pragma once
#include <string>

namespace Kestrum::Zaziv::CrashReport {

// Feeds the host app's crash reporter. Until Initialize nothing is sent; lines still reach the engine's log.
// The child's id and request headers are left out of lines.
class CrashReportHelper {
 public:
  static void Initialize();
  static void PrintLog(const std::string& message) { PrintLog(0, message); }
  static void PrintLog(int logType, const std::string& message);
  static void PutUserData(const std::string& key, const std::string& value);
  static void SetCustomInfo(const std::string& key, const std::string& value) { PutUserData(key, value); }
  static void SetUserId(const std::string& userId);
  static void SetCrashTag(const std::string& key, const std::string& value);
  static void ReportException(int type, const std::string& name, const std::string& reason,
                              const std::string& stackTrace);
  static void ReportException(const std::string& name, const std::string& reason, const std::string& stackTrace) {
    ReportException(4, name, reason, stackTrace);
  }
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::CrashReport
