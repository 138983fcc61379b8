#include "foundation/union/crash-report/CrashReportHelper.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/crash-report/CrashReportAgent.h"
#include "foundation/union/natives/RouteAsync.h"

namespace Kestrum::Zaziv::CrashReport {

using Natives::RouteAsync;

static std::atomic<bool> s_initialized{false};

void CrashReportHelper::Initialize() {
  if (s_initialized) return;
  CrashReportAgent::Initialize();
  s_initialized = true;
  SetUserId("init");
  rt::Log("[UN] CrashReport. Initialize OK");
}

void CrashReportHelper::PrintLog(int logType, const std::string& message) {
  std::string line = HideSecrets(message);
  rt::Log(line);
  if (s_initialized) RouteAsync::Send("kestrum://crashreport/printLog", {{"logType", logType}, {"message", line}});
}

void CrashReportHelper::PutUserData(const std::string& key, const std::string& value) {
  if (s_initialized) RouteAsync::Send("kestrum://crashreport/putUserData", {{"key", key}, {"value", value}});
}

void CrashReportHelper::SetUserId(const std::string& userId) {
  if (s_initialized) RouteAsync::Send("kestrum://crashreport/setUserId", {{"userId", userId}});
}

void CrashReportHelper::SetCrashTag(const std::string& key, const std::string& value) {
  if (s_initialized) RouteAsync::Send("kestrum://util/setCrashTag", {{"key", key}, {"value", value}});
}

void CrashReportHelper::ReportException(int type, const std::string& name, const std::string& reason,
                                        const std::string& stackTrace) {
  if (!s_initialized) return;
  RouteAsync::Send(
      "kestrum://crashreport/reportException",
      {{"type", type}, {"name", name}, {"reason", HideSecrets(reason)}, {"stacktrace", HideSecrets(stackTrace)}});
}

void CrashReportHelper::ClearEverything() {
  s_initialized = false;
  CrashReportAgent::ClearEverything();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &CrashReportHelper::ClearEverything);

}  // namespace Kestrum::Zaziv::CrashReport
