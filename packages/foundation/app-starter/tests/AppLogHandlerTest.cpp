/*
 * Exercises the installed log handler through the engine's global log functions. The fixture
 * captures what reaches the former handler, so an empty capture means that the wrapper held a line
 * back. The tests flip the static cheat switch to compare both ways, and one of them uses a
 * scripted host to read the crash reports.
 */
#include "foundation/app-starter/AppLogHandler.h"
#include "foundation/app-starter/HotUpdateRuntime.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/RouteAsync.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"

namespace app_starter_test {
using namespace Kestrum::Nimbo::AppStarter;
using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::CrashReport::CrashReportHelper;
using Kestrum::Zaziv::Natives::RouteAsync;
using rt::LogType;
using Lines = std::vector<std::string>;

class AppLogHandlers : public testing::Test {
 protected:
  rt::LogCapture log;
  // Declared after the capture, so it is read once the capture has been constructed.
  rt::Ref<rt::LogHandler> before = rt::GetLogHandler();
  // The switch is static and would otherwise stay on for the next test.
  void TearDown() override { DidavUrezi::CheatEnabled = false; }
};

TEST_F(AppLogHandlers, KeepTheLogSilentWithoutTheCheatSwitch) {
  AppLogHandler::Initialize();
  auto installed = rt::GetLogHandler();
  EXPECT_NE(installed, before);
  // A second call must not wrap the handler in another one.
  AppLogHandler::Initialize();
  EXPECT_EQ(rt::GetLogHandler(), installed);

  rt::Log("a");
  rt::LogError("b");
  rt::LogException(std::make_exception_ptr(rt::Exception("c")));
  // Even the exception is absent here, since it bypasses the former handler while the switch is
  // off.
  EXPECT_EQ(log.Lines(), Lines{});
  DidavUrezi::CheatEnabled = true;
  rt::Log("d");
  rt::LogException(std::make_exception_ptr(rt::Exception("e")));
  EXPECT_EQ(log.Lines(LogType::Log), Lines{"d"});
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);

  AppLogHandler::ClearEverything();
  EXPECT_EQ(rt::GetLogHandler(), before);
}

TEST_F(AppLogHandlers, LeaveExceptionsToTheCrashReporter) {
  auto host = rt::New<rt::ScriptedHost>();
  rt::HostApp::Set(host);
  CrashReportHelper::Initialize();
  DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
  AppLogHandler::Initialize();
  for (bool isLogged : {false, true}) {
    DidavUrezi::CheatEnabled = isLogged;
    // Forgets the calls of the round before, so that the count below covers one exception.
    host->ClearCalls();
    rt::LogException(std::make_exception_ptr(rt::InvalidOperationException("stuck")));
    RouteAsync::Destory();
    std::vector<std::string> reports = host->GetCalls("crashreport/reportException");
    // Exactly one report in both rounds: logging the exception must neither lose the report nor
    // double it.
    ASSERT_EQ(reports.size(), 1u) << isLogged;
    EXPECT_NE(reports[0].find(R"("name":"InvalidOperationException","reason":"stuck")"), std::string::npos);
  }
  CrashReportHelper::ClearEverything();
  DidavUrezi::ClearEverything();
  rt::HostApp::Set(nullptr);
}

TEST_F(AppLogHandlers, TurnErrorsAboutGameCodeIntoExceptions) {
  DidavUrezi::CheatEnabled = true;
  AppLogHandler::Initialize();
  std::string line = HotUpdateRuntimeLogPrefix + std::string("held by a timer");
  rt::LogError(line);
  rt::LogWarning(line);
  rt::LogError("other");
  // The prefix stands in the middle here, so the line stays an error.
  rt::LogError("about " + line);
  EXPECT_EQ(log.Lines(LogType::Exception), Lines{line});
  EXPECT_EQ(log.Lines(LogType::Warning), Lines{line});
  EXPECT_EQ(log.Lines(LogType::Error), (Lines{"other", "about " + line}));
}

}  // namespace app_starter_test
