/*
 * Tests the loggers, their levels, the screen printer hook and the debug console's level page
 * against the real modules, with the engine's log captured. The fixture starts the module before
 * each test and cleans it up afterwards, so the static switches and the preferences do not leak
 * from one test to the next. Tests that need a restart run the same Cleaner themselves and ask for
 * their loggers anew.
 */
#include "engine/assets/Resources.h"
#include "engine/core/Log.h"
#include "engine/device/Preferences.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/log/default/DebugConsoleLoggerSettings.h"
#include "services/zqv/save/Save.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace log_test {
using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::DizerUzevudu;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::Kestrum::Zaziv::Core3D::CoreObject;
using rt::LogType;
using rt::New;
using rt::Ref;
using ZQV::ILogger;
using ZQV::Log;
using ZQV::LogLevel;
using Lines = std::vector<std::string>;

class LogTest : public testing::Test {
 protected:
  void SetUp() override {
    DizerUzevudu::InitNativeHandler();
    CoreObject::Initialize();
    ZQV::Impl::ModuleSteps::AddStarts();
    Log::CheckInit();
    // Makes a logger now, so that whatever the start and the opening of the settings write is gone
    // with the Clear that follows.
    Log::GetDefaultLogger();
    log.Clear();
  }
  void TearDown() override {
    // Both this and the configuration are static and could let more through in the next test.
    DidavUrezi::CheatEnabled = false;
    AppCfg3D::Default = nullptr;
    ZQV::Impl::Cleaner::Execute();
    rt::Preferences::DeleteAll();
  }
  rt::TestLoop loop;
  test::TempAppFolders folders;
  rt::LogCapture log;
};

TEST_F(LogTest, LoggersWriteTheirTagAndColourTheFirstLine) {
  Log::Info("plain");
  Log::Info({});
  Ref<ILogger> music = Log::GetLogger("Music");
  music->Info(5);
  music->Warning("low");
  music->Error({});
  music->Info("one\r\ntwo", rt::Color{1, 0.5f, 0, 1});
  music->SetInfoColor({0, 0, 1, 1});
  music->Info("blue");
  EXPECT_EQ(log.Lines(),
            (Lines{"plain", "null", "Music: 5", "Music: low", "Music: null",
                   "Music: <color=\"#FF8000\">one</color>\ntwo", "Music: <color=\"#0000FF\">blue</color>"}));
  music->Exception(std::make_exception_ptr(rt::IOException("lost")));
  // An exception goes to the log without a tag, so its text starts with the type's name.
  EXPECT_EQ(log.Lines(LogType::Exception)[0].find("IOException: lost"), 0u);
}

TEST_F(LogTest, TheLevelDecidesUnlessTheLaunchLetsMoreThrough) {
  Ref<ILogger> music = Log::GetLogger("Music", LogLevel::Error);
  auto pass = [&] {
    log.Clear();
    music->Info("i");
    music->Warning("w");
    music->Error("e");
    return log.Lines();
  };
  EXPECT_EQ(pass(), Lines{"Music: e"});
  AppCfg3D::Default = New<AppCfg3D>();
  EXPECT_EQ(pass(), Lines{"Music: e"});
  // Launch level 1 adds Warning to the logger's Error, but not Info.
  AppCfg3D::Default->LogLevel = 1;
  EXPECT_EQ(pass(), (Lines{"Music: w", "Music: e"}));
  // A higher launch level takes nothing away: Error passes by the logger's own level.
  AppCfg3D::Default->LogLevel = 3;
  EXPECT_EQ(pass(), Lines{"Music: e"});
  DidavUrezi::CheatEnabled = true;
  EXPECT_EQ(pass().size(), 3u);
}

TEST_F(LogTest, CostlyTextsAreOnlyMadeWhenTheyAreLogged) {
  Ref<ILogger> music = Log::GetLogger("Music", LogLevel::Warning);
  int made = 0;
  auto tryAll = [&] {
    for (LogLevel level : {LogLevel::Info, LogLevel::Warning, LogLevel::Error, LogLevel::Exception}) {
      music->TryLog(level, [&] {
        ++made;
        return rt::Box("text");
      });
    }
  };
  tryAll();
  EXPECT_EQ(made, 0);
  DidavUrezi::CheatEnabled = true;
  tryAll();
  // Info lies below the logger's Warning and makes no text. The other three do, but a plain text
  // at Exception level is not a LoggedError, hence three made and two written.
  EXPECT_EQ(made, 3);
  EXPECT_EQ(log.Lines(), (Lines{"Music: text", "Music: text"}));
  music->TryLog(LogLevel::Exception,
                [] { return rt::Box(ZQV::LoggedError{std::make_exception_ptr(rt::IOException("lost"))}); });
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);
}

// Keeps the options it is given, so the test can compare type and timeout as well as text.
struct Printer : rt::Object, ZQV::IScreenPrinter {
  RT_LOCAL_OBJECT(Printer, ZQV::IScreenPrinter)
  void PrintScreen(const ZQV::PrintScreenOptions& options) override { printed.push_back(options); }
  void Clear(std::optional<ZQV::PrintScreenType>) override {}
  std::vector<ZQV::PrintScreenOptions> printed;
};

TEST_F(LogTest, ScreenTextsGoToThePrinter) {
  // With no printer set the text is lost, not kept for later: the list below starts with "5".
  Log::PrintScreen("nobody sees it");
  auto printer = New<Printer>();
  Log::SetScreenPrinter(printer);
  Log::PrintScreen(5);
  Log::LogScreen("hi", 1, 7);
  EXPECT_EQ(printer->printed, (std::vector<ZQV::PrintScreenOptions>{{"5"}, {"hi", ZQV::PrintScreenType::Subtitle, 7}}));
  // An empty value throws here, whereas Info writes it as "null".
  EXPECT_THROW(Log::PrintScreen(rt::Box()), rt::ArgumentNullException);
}

TEST_F(LogTest, ATagHasOneLoggerAsLongAsItIsKept) {
  Ref<ILogger> music = Log::GetLogger("Music", LogLevel::Error);
  EXPECT_EQ(Log::GetLogger("Music", LogLevel::Info), music);
  EXPECT_EQ(music->GetLogLevel(), LogLevel::Error);
  // Drops the last reference, so the next call makes a new logger that takes the level asked for.
  music = nullptr;
  EXPECT_EQ(Log::GetLogger("Music", LogLevel::Info)->GetLogLevel(), LogLevel::Info);

  // Holding the old logger across the cleaning also keeps its address from being reused, so the
  // comparison at the end really tells two objects apart.
  Ref<ILogger> standard = Log::GetDefaultLogger();
  ZQV::Impl::Cleaner::Execute();
  standard->Info("still works");
  EXPECT_TRUE(log.Contains("still works"));
  EXPECT_FALSE(Log::GetDefaultLogger() == standard);
}

TEST_F(LogTest, LevelsSetInTheDebugConsoleAreRemembered) {
  std::vector<uint8_t> image = ReadGame("console");
  folders.Write("app/base.apk/assets/resources/android/com.kestrum.e3d.debug-console.dll.bytes",
                {(const char*)image.data(), image.size()});
  rt::Resources::Clear();
  ::Kestrum::Zaziv::Core3D::DebugConsoleHelper::Initialize();
  auto ask = [](const char* operation, std::vector<rt::Box> arguments = {}) {
    const rt::Type* console = rt::Type::Find("Kestrum.E3D.DebugConsole.DebugConsoleUtils");
    return console->FindMethod(operation)->invoke(nullptr, arguments);
  };

  Ref<ILogger> music = Log::GetLogger("music"), art = Log::GetLogger("Art");
  ZQV::Impl::Log::Default::DebugConsoleLoggerSettings::ShowSettings();
  // "music" was made before "Art", so the order shows the sorting by tag.
  EXPECT_EQ(ask("Describe").ToString(),
            "Options[] pinned[] page[bool.裁剪=False bool.Token=True action.全部重置 enum.Default=Info enum.Art=Info "
            "enum.music=Info ]");
  ask("Use", {"music", LogLevel::Error});
  ask("Use", {"Default", LogLevel::Warning});
  ask("Use", {"裁剪", true});
  EXPECT_EQ(rt::Preferences::GetInt("LogUploader_noContentTrucating"), 1);
  EXPECT_EQ(music->GetLogLevel(), LogLevel::Error);

  // Cleaning forgets the loggers and the settings region, so the level has to come from the store
  // again.
  auto restart = [&] {
    music = nullptr;
    ZQV::Impl::Cleaner::Execute();
    music = Log::GetLogger("music");
  };
  restart();
  EXPECT_EQ(music->GetLogLevel(), LogLevel::Error);
  EXPECT_EQ(Log::GetDefaultLogger()->GetLogLevel(), LogLevel::Warning);
  // A text where a number belongs makes the read fail, and the level asked for stays.
  ZQV::Save::GetRegions()->Get(".nimbo", "appLoggerSettings")->SetValue("odd", "no number");
  EXPECT_EQ(Log::GetLogger("odd", LogLevel::Error)->GetLogLevel(), LogLevel::Error);
  ZQV::Impl::Log::Default::DebugConsoleLoggerSettings::ShowSettings();
  ask("Use", {"Default", LogLevel::Info});
  ask("Use", {"全部重置", nullptr});
  EXPECT_TRUE(log.Contains("重置完毕"));
  restart();
  // After the reset no stored level is left for this tag, so the logger is back at Info.
  EXPECT_EQ(music->GetLogLevel(), LogLevel::Info);
  ask("ClearEverything");
  rt::Resources::Clear();
}

}  // namespace log_test
