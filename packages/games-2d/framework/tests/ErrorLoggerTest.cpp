#include "games-2d/framework/ErrorLogger.h"

#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "games-2d/framework/Global.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace GameEngine::Framework::Scripts {
namespace {

struct ErrorLoggerTest : testing::Test {
  // Ends the logger, and returns all that it has written. On a busy machine its thread goes on after Dispose.
  std::string TakeText() {
    logger->Dispose();
    std::string text;
    size_t files = 0;
    for (int quiet = 0, looks = 0; quiet < 8 && looks < 600; ++looks) {
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      std::string now;
      for (const std::string& file : GetFiles()) now += rt::File::ReadAllText(file);
      quiet = now.empty() || now != text || GetFiles().size() != files ? 0 : quiet + 1;
      text = std::move(now);
      files = GetFiles().size();
    }
    return text;
  }
  std::vector<std::string> GetFiles() const { return rt::Directory::GetFiles(ErrorLogger::GetLogDir(), "*.log"); }

  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders app;
  rt::Ref<ErrorLogger> logger = rt::New<ErrorLogger>();
};

TEST_F(ErrorLoggerTest, WritesErrorsWithTheirPlace) {
  ::Kestrum::Framework::App::RunningModule::CurrentModuleKey = "farm";
  std::thread([] {
    for (int i = 0; i < 5; ++i) rt::LogError("same");
  }).join();
  rt::LogWarning("ignored");
  rt::LogError("other");
  ::Kestrum::Framework::App::RunningModule::CurrentModuleKey = "";
  logger->WriteLog("started", true);
  const std::string text = TakeText();
  rt::LogError("too late");
  const size_t first = text.find("\nsame\nStack Trace:\n"), count = text.find("[Repeat Count: 5]\n"),
               second = text.find("] Error: ModuleName: farm SceneName:");
  ASSERT_NE(count, std::string::npos) << text;
  EXPECT_LT(first, count);
  EXPECT_LT(count, text.find("\nother\nStack Trace:\n"));
  EXPECT_NE(second, std::string::npos) << text;
  EXPECT_NE(text.find("\nModuleName: Unknown | SceneName: "), std::string::npos) << text;
  EXPECT_NE(text.find("\nMessage: started\nStack Trace: "), std::string::npos) << text;
  EXPECT_EQ(text.find("ignored") & text.find("too late"), std::string::npos);
}

TEST_F(ErrorLoggerTest, LosesNothingWhileTheDiskRefuses) {
  rt::Directory::Delete(ErrorLogger::GetLogDir());
  app.Write("data/qzv/logs/error", "no folder");
  for (int i = 0; i < 250; ++i) logger->WriteLog("entry " + std::to_string(i) + ";", false);
  // Reported once, whatever the number of attempts.
  ASSERT_TRUE(loop.RunUntil([&] { return log.Contains("Log write failed: "); }, 1000000));
  std::this_thread::sleep_for(std::chrono::milliseconds(250));
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);
  rt::File::Delete(ErrorLogger::GetLogDir());
  const std::string text = TakeText();
  for (int i = 0; i < 250; ++i) EXPECT_NE(text.find("entry " + std::to_string(i) + ";"), std::string::npos) << i;

  // It does not keep a game from starting either.
  rt::Directory::Delete(ErrorLogger::GetLogDir());
  app.Write("data/qzv/logs/error", "no folder");
  EXPECT_NO_THROW(rt::New<ErrorLogger>()->Dispose());
}

TEST_F(ErrorLoggerTest, KeepsTheNewestFilesAndBeginsNewOnes) {
  for (int i = 10; i < 30; ++i)
    app.Write("data/qzv/logs/error/CrashLog_20200101_0000" + std::to_string(i) + ".log", "");
  logger->WriteLog(std::string(ErrorLogger::MAX_FILE_SIZE, 'x'), false);
  const std::string text = TakeText();
  EXPECT_GT(text.size(), size_t(ErrorLogger::MAX_FILE_SIZE));
  EXPECT_EQ(GetFiles().size(), 15u);
  EXPECT_TRUE(GetFiles().front().ends_with("000016.log")) << GetFiles().front();
}

}  // namespace
}  // namespace GameEngine::Framework::Scripts
