#include <filesystem>
#include <fstream>

#include "engine/core/Log.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Preferences.h"
#include "engine/device/Screen.h"
#include "engine/files/FileStream.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {
namespace {

struct PreferencesTest : testing::Test {
  std::filesystem::path folder = std::filesystem::temp_directory_path() / ("prefs" + std::to_string(getpid()));
  std::string path = folder / "store";
  PreferencesTest() {
    std::filesystem::create_directories(folder);
    Preferences::Open(path);
  }
  ~PreferencesTest() {
    Preferences::Open("");
    std::filesystem::remove_all(folder);
  }
};

TEST_F(PreferencesTest, ValuesSurviveARestart) {
  Preferences::SetInt("[Nimbo]level", -7);
  Preferences::SetFloat("volume", 0.1f);
  Preferences::SetString("a\tkey\\t", "two\nlines\tand \\n 中文");
  Preferences::SetString("empty", "");
  Preferences::SetInt("gone", 1);
  Preferences::DeleteKey("gone");
  Preferences::Save();
  Preferences::Open(path);
  EXPECT_EQ(Preferences::GetInt("[Nimbo]level"), -7);
  EXPECT_EQ(Preferences::GetFloat("volume"), 0.1f);
  EXPECT_EQ(Preferences::GetString("a\tkey\\t"), "two\nlines\tand \\n 中文");
  EXPECT_EQ(Preferences::GetString("empty", "fallback"), "");
  EXPECT_FALSE(Preferences::HasKey("gone"));
  EXPECT_EQ(Preferences::GetInt("volume", 3), 3) << "stored as another type";
}

TEST_F(PreferencesTest, DamagedLinesCostOnlyThemselves) {
  std::ofstream(path) << "i\tgood\t5\ni\tbad\tx\n\ni\nq\tkind\t1\nf\tlast\t2.5";
  LogCapture log;
  Preferences::Open(path);
  EXPECT_EQ(Preferences::GetInt("good"), 5);
  EXPECT_EQ(Preferences::GetFloat("last"), 2.5f);
  EXPECT_FALSE(Preferences::HasKey("bad"));
  EXPECT_EQ(log.Lines(LogType::Warning),
            std::vector<std::string>{path + ":2: the preferences are damaged; lines left out: 4"});

  log.Clear();
  Preferences::Open(folder / "none");
  EXPECT_TRUE(log.Lines().empty()) << "as at the first start";
  Preferences::Open(folder);
  EXPECT_TRUE(log.Contains(folder.string())) << "it cannot be read";
}

TEST_F(PreferencesTest, AFailedSaveIsAnErrorAndKeepsTheOldFile) {
  Preferences::SetInt("x", 1);
  Preferences::Save();
  auto inTheWay = New<FileStream>(path, FileMode::Open, FileAccess::Read, FileSharing::Exclusive);
  Preferences::SetInt("x", 2);
  EXPECT_THROW(Preferences::Save(), IOException);
  inTheWay = nullptr;
  Preferences::Open(path);
  EXPECT_EQ(Preferences::GetInt("x"), 1);
}

TEST_F(PreferencesTest, AFileThatCannotBeReadForAMomentKeepsItsValues) {
  for (const char* key : {"stars", "volume", "gone"}) Preferences::SetInt(key, 120);
  Preferences::Save();
  auto inTheWay = New<FileStream>(path, FileMode::Open, FileAccess::Read, FileSharing::Exclusive);
  LogCapture log;
  Preferences::Open(path);
  EXPECT_EQ(log.Lines(LogType::Warning).size(), 1u);
  EXPECT_EQ(Preferences::GetInt("stars"), 0);
  Preferences::SetInt("volume", 3);
  Preferences::DeleteKey("gone");
  EXPECT_THROW(Preferences::Save(), IOException);
  inTheWay = nullptr;
  Preferences::Save();
  Preferences::Open(path);
  EXPECT_EQ(Preferences::GetInt("stars"), 120);
  EXPECT_EQ(Preferences::GetInt("volume"), 3);
  EXPECT_FALSE(Preferences::HasKey("gone"));
}

TEST_F(PreferencesTest, QuittingRaisesOnceAndSaves) {
  int quits = 0;
  Action<> listener = [&] { Preferences::SetInt("quits", ++quits); };
  Application::onQuit.Add(listener);
  Application::Quit();
  Application::Quit();
  Application::onQuit.Remove(listener);
  EXPECT_TRUE(Application::IsQuitting());
  Application::Reset();
  EXPECT_FALSE(Application::IsQuitting());
  Preferences::Open(path);
  EXPECT_EQ(Preferences::GetInt("quits"), 1);
}

TEST_F(PreferencesTest, GoingToTheBackgroundSaves) {
  Action<bool> listener = [](bool paused) { Preferences::SetInt("paused", paused); };
  Application::onPause.Add(listener);
  Application::SetPaused(true);
  Application::onPause.Remove(listener);
  Application::Reset();
  Preferences::Open(path);
  EXPECT_EQ(Preferences::GetInt("paused"), 1);
}

TEST(Application, PauseAndFocusAreToldOnChange) {
  std::vector<std::string> events;
  Action<bool> pause = [&](bool on) { events.push_back(on ? "pause" : "resume"); };
  Action<bool> focus = [&](bool on) { events.push_back(on ? "focus" : "blur"); };
  Application::onPause.Add(pause);
  Application::onFocus.Add(focus);
  Application::SetFocused(true);
  Application::SetFocused(false);
  Application::SetPaused(true);
  Application::SetPaused(true);
  Application::SetPaused(false);
  Application::SetFocused(true);
  Application::onPause.Remove(pause);
  Application::onFocus.Remove(focus);
  EXPECT_EQ(events, (std::vector<std::string>{"blur", "pause", "resume", "focus"}));
}

TEST(Application, TimeInTheBackgroundIsForgottenWithTheClocks) {
  for (const bool isPaused : {true, false}) {
    TestLoop loop;
    EXPECT_EQ(Time::GetAwakeTime(), Time::GetRealTime());
    Application::SetPaused(isPaused);
    Time::MoveManualClock(30);
    Application::SetPaused(false);
  }
}

TEST(Device, LanguageNumbersAndMemory) {
  EXPECT_EQ(int(SystemLanguage::English), 10);
  EXPECT_EQ(int(SystemLanguage::Vietnamese), 39);
  EXPECT_EQ(int(SystemLanguage::ChineseTraditional), 41);
  EXPECT_GT(GetMemoryUse().allocated, 0);
  EXPECT_GT(GetMemoryUse().reserved, 0);
  Device::Get().memoryUse = MemoryUse{.heap = 5 << 20};
  EXPECT_EQ(GetMemoryUse().heap, 5 << 20);
  Device::Get() = {};
}

TEST(Screen, SafeAreaFollowsTheSizeUntilItHasItsOwn) {
  Screen screen;
  screen.SetResolution(2340, 1080);
  EXPECT_EQ(screen.GetSafeArea(), (Rect{0, 0, 2340, 1080}));
  screen.safeArea = Rect{80, 0, 2180, 1080};
  EXPECT_EQ(screen.GetSafeArea().x, 80);
  EXPECT_THROW(screen.SetResolution(0, 1080), ArgumentOutOfRangeException);
}

TEST(AndroidDevice, AnswersAsToldAndRecords) {
  AndroidDevice device;
  device.deniedPermissions = {"CAMERA"};
  device.missingActivities = {"VIEW"};
  device.RequestPermissions({"CAMERA", "RECORD_AUDIO"}, 7);
  EXPECT_FALSE(device.HasPermission("CAMERA"));
  EXPECT_TRUE(device.HasPermission("RECORD_AUDIO"));
  device.StartActivity("SETTINGS", 3);
  EXPECT_THROW(device.StartActivity("VIEW"), NotSupportedException);
  ASSERT_EQ(device.starts.size(), 1u);
  EXPECT_EQ(device.starts[0].code, 3);
}

}  // namespace
}  // namespace rt
