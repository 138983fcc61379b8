#include <gtest/gtest.h>

#include "engine/text/Regex.h"
#include "services-2d/log/LogManager.h"
#include "tests/support/LogCapture.h"

namespace Kestrum::Log {
namespace {

using Lines = std::vector<std::string>;

Lines WithoutTime(Lines lines) {
  for (std::string& line : lines) line.erase(0, line.find('['));
  return lines;
}

TEST(LogManager, EachLevelLetsItsKindsThroughToTheirOutlets) {
  rt::LogCapture capture;
  Lines reported;
  LogManager::GetDefault()->AddCrashReportMessageReceived(
      [&](int, const std::string& line) { reported.push_back(line); });
  auto log = LogManager::GetLogger("door");
  const size_t written[] = {5, 5, 4, 3, 2, 1, 0, 0};
  for (int level = 7; level >= 0; --level) {
    capture.Clear();
    reported.clear();
    LogManager::GetDefault()->SetLevel(Level(level));
    log->Debug({});
    log->InfoFormat("{0}/{1}", 1, true);
    log->Warn("w");
    log->Error(5);
    log->Fatal("f");
    log->CrashReport("c");
    EXPECT_EQ(capture.Lines().size(), written[level]) << level;
    EXPECT_EQ(WithoutTime(reported), level == 7 ? Lines() : Lines{"[CrashReport] door - c"});
  }
  EXPECT_EQ(WithoutTime(capture.Lines(rt::LogType::Log)), (Lines{"[DEBUG] door - ", "[INFO] door - 1/True"}));
  EXPECT_EQ(WithoutTime(capture.Lines(rt::LogType::Error)), (Lines{"[ERROR] door - 5", "[FATAL] door - f"}));
  EXPECT_TRUE(rt::Regex(R"(^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3} \[WARN\] door - w$)")
                  .IsMatch(capture.Lines(rt::LogType::Warning).at(0)));
}

TEST(LogManager, ErrorsAreAppendedAndBadFormatsThrowEvenWhenSilent) {
  rt::LogCapture capture;
  auto log = LogManager::GetLogger<LogManager>();
  EXPECT_EQ(log, LogManager::GetLogger("Kestrum.Log.LogManager"));
  log->Warn("lost", std::make_exception_ptr(rt::IOException("disk")));
  EXPECT_TRUE(capture.Contains("[WARN] LogManager - lost Exception:IOException: disk"));
  LogManager::GetDefault()->SetLevel(Level::OFF);
  EXPECT_THROW(log->DebugFormat("{0}"), rt::FormatException);
}

TEST(LogManager, TheFirstRegisteredFactoryStays) {
  auto first = rt::New<DefaultLogFactory>();
  LogManager::Registry(first);
  LogManager::Registry(first);
  EXPECT_THROW(LogManager::Registry(rt::New<DefaultLogFactory>()), rt::Exception);
  EXPECT_EQ(LogManager::GetLogger("a"), first->GetLogger("a"));
  EXPECT_NE(LogManager::GetDefault(), first);

  first->SetInEngine(false);
  testing::internal::CaptureStdout();
  LogManager::GetLogger("a")->Error("plain");
  EXPECT_TRUE(testing::internal::GetCapturedStdout().ends_with("[ERROR] a - plain\n"));
}

}  // namespace
}  // namespace Kestrum::Log
