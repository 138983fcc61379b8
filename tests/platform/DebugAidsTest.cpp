#include <filesystem>

#include "app-3d/app-services/AutomationHook.h"
#include "app-3d/app-services/PlainkitLogSettings.h"
#include "app-3d/app-services/SystemStat.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Preferences.h"
#include "engine/device/Shell.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/ui/Gui.h"
#include "engine/ui/Text.h"
#include "foundation/plainkit/Logger.h"
#include "foundation/union/StartupState.h"
#include "rendering/performance-control/PerformanceController.h"
#include "services/ads/Ads.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/log/default/LogUploader.h"
#include "services/zqv/log/screen/NimboScreenPrinter.h"
#include "services/zqv/sys/Sys.h"
#include "tests/platform/RunningApp.h"

namespace test {
namespace {

using App::Main::PlainkitLogSettings;
using App::Main::SystemStat;
using Kestrum::Nimbo::PerformanceControl::PerformanceController;
using ZQV::Cheat;
using ZQV::Log;
using ZQV::PrintScreenType;
using ZQV::Impl::Log::Default::LogUploader;

class DebugAidsTest : public RunningApp {
 protected:
  DebugAidsTest() : RunningApp(Build::Debug) {}
  static std::string GetScreenLog() {
    Lines lines;
    for (const auto& line : rt::SceneObject::Find("/__Core3D__")->GetComponentsInChildren<rt::Text>())
      lines.push_back(line->GetText());
    return rt::Join(" ", lines);
  }
  const rt::Gui::DrawnText* FindDrawn(const std::string& part) {
    drawsGui = true;
    loop.Step();
    drawsGui = false;
    for (const auto& text : rt::Gui::GetDrawnTexts())
      if (Holds(text.text, part)) return &text;
    return nullptr;
  }
  void Tap(const std::string& label) {
    const rt::Gui::DrawnText* button = FindDrawn(label);
    ASSERT_TRUE(button) << label;
    const rt::Rect place = button->place;
    rt::InputFeed::TouchDown(0, {place.x + 5, float(rt::Screen::Get().height) - place.y - 5});
    drawsGui = true;
    loop.Step();
    rt::InputFeed::TouchUp(0);
    loop.Step();
    drawsGui = false;
  }
  std::string ReadLogFiles() {
    std::string text;
    if (const std::string folder = stage.GetStorage() + "/files/logs"; rt::Directory::Exists(folder))
      for (const std::string& file : rt::Directory::GetFiles(folder)) text += rt::File::ReadAllText(file);
    return text;
  }
  void PassWithWorkers(double seconds) {
    for (const double end = rt::Time::GetRealTime() + seconds; rt::Time::GetRealTime() < end;) loop.StepWithWorkers();
  }
};

TEST_F(DebugAidsTest, TheConsoleSwitchesTheScreenLogWhoseLinesWaitUntilTheyMayShow) {
  Enter();
  for (int line = 1; line <= 25; ++line) Log::PrintScreen(line);
  rt::InputFeed::KeyDown(rt::KeyCode::BackQuote);
  rt::InputFeed::KeyUp(rt::KeyCode::BackQuote);
  loop.Pass(0.1);
  EXPECT_TRUE(FindDrawn("子包id: hall") && FindDrawn("子包版本: 1.0.0 (1)"));
  Tap("Enable Screen Log: False");
  EXPECT_EQ(GetScreenLog(), "17 16 15 14 13 12 11 10 9 8 7 6");
  Log::LogScreen("analytics", 0, 8);
  Log::LogScreen("common", 0, 1);
  EXPECT_EQ(GetScreenLog(), "common 17 16 15 14 13 12 11 10 9 8 7");
  Tap("Screen Log Options");
  Tap("Qastel: False");
  EXPECT_EQ(GetScreenLog(), "analytics common 17 16 15 14 13 12 11 10 9 8");
  Tap("Back");
  Draw("console");
  Tap("Close");
  EXPECT_FALSE(Cheat::IsShown());
}

TEST_F(DebugAidsTest, LogSubtitleStatisticsAndTheBannersMarkAreSeen) {
  Enter();
  loop.Pass(1);
  ASSERT_TRUE(FindDrawn("Loading:"));
  EXPECT_TRUE(FindDrawn("FPS:  60.0") && log.Contains("[EndLoading] 加载场景scenes/hall.scene耗时"));
  for (auto [seconds, blue, green] : {std::tuple(7.9, 1.0f, 1.0f), {8.2, 0.015686275f, 0.92156863f}, {15.1, 0, 0}}) {
    SystemStat::GetInstance()->BeginLoading();
    for (int step = 0; step < 50; ++step) loop.Step(seconds / 50);
    SystemStat::GetInstance()->EndLoading("slow");
    loop.Step();
    EXPECT_EQ(FindDrawn("Loading:")->style.textColor, (rt::Color{1, green, blue, 1})) << seconds;
  }
  SystemStat::Toggle();
  rt::Screen::Get().SetResolution(1280, 720);
  const rt::Image plain = Draw("plain");

  for (const char* name : {"Enable Screen Log", "Display Subtitles"}) EXPECT_TRUE(Cheat::SetValue("NIMBO", name, true));
  Log::PrintScreen("The frog has woken up");
  Log::PrintScreen(ZQV::PrintScreenOptions{"Hello, little friend!", PrintScreenType::Subtitle, 0, 0.3f});
  const rt::Image printed = Draw("printed");
  const rt::Rect band{0.2f, 0.06f, 0.2f, 0.06f};
  EXPECT_GT(Difference(plain, printed, {0.01f, 0.96f, 0.2f, 0.02f}), 0.5f);
  EXPECT_GT(Difference(plain, printed, band), 0.5f);
  loop.Step(0.3);
  EXPECT_TRUE(Cheat::Invoke("NIMBO", "开关系统监视"));
  loop.Run(Kestrum::Nimbo::Product::Ads::GetBannerAD()->ShowAsync({}));
  const rt::Image later = Draw("statistics");
  EXPECT_LT(Difference(plain, later, band), 0.1f);
  EXPECT_GT(Difference(plain, later, {0.34f, 0.83f, 0.14f, 0.04f}), 0.5f);
  EXPECT_GT(Difference(plain, later, {0.55f, 0.9f, 0.1f, 0.05f}), 0.5f);
}

TEST_F(DebugAidsTest, TheLogReachesItsServerOrElseAFile) {
  rt::LocalServer& server = stage.GetServer();
  server.Answer("/log/send", rt::LocalAnswer{.body = R"({"code":0})"});
  LogUploader::LOG_SERVER = "http://127.0.0.1:" + std::to_string(server.GetPort());
  Enter();
  auto getPosted = [&] {
    std::string all;
    for (const rt::LocalRequest& request : server.GetRequests("/log/send")) all += request.body;
    return all;
  };
  Log::GetLogger("Frog")->Warning("<color=\"#FF0000\">a <b>red</b></color>\r\nline, 1 <i 2");
  rt::LogWarning("from the engine");
  PassWithWorkers(3);
  const std::string posted = getPosted();
  EXPECT_TRUE(Holds(posted, R"("Level":1,"Tag":"Frog","Time":"20)") &&
              Holds(posted, R"("a red\nline, 1 <i 2","StackTrace":")"));
  EXPECT_EQ(rt::Split(posted, "a red").size(), 2u);
  EXPECT_TRUE(Holds(posted, R"("Level":1,"Tag":"Engine")"));
  EXPECT_EQ(ReadLogFiles(), "");

  Log::Info("before the post");
  const rt::Task<> post = LogUploader::UploadEntriesAsync();
  Log::Info("during the post");
  loop.Run(post);
  PassWithWorkers(1.1);
  EXPECT_TRUE(Holds(getPosted(), "during the post"));
  Cheat::Invoke("NIMBO", "在线日志");
  EXPECT_EQ(rt::Shell::Get().openedUrls, Lines{LogUploader::GetLogUrl()});

  server.Answer("/log/send", rt::LocalAnswer{.body = R"({"code":5})"});
  Log::Info("refused");
  PassWithWorkers(3.2);
  EXPECT_TRUE(log.Contains(R"(日志文件上传错误：{"code":5})"));
  EXPECT_FALSE(Holds(getPosted(), R"(code\":5)"));

  server.Misbehave("/log/send", {.status = 503});
  Log::Error(std::string(4001, 'x'));
  PassWithWorkers(2.1);
  EXPECT_TRUE(Holds(ReadLogFiles(), "| NOTAG | E |\n" + std::string(4000, 'x') + "\n --- Truncated ---\n"));

  LogUploader::LOG_SERVER = rt::LocalServer().GetUrl("");
  Log::Info("the server is gone");
  PassWithWorkers(2.1);
  EXPECT_TRUE(Holds(ReadLogFiles(), "| I |\nthe server is gone\n"));
}

TEST_F(DebugAidsTest, OutsideTheLocalNetworkTheLogGoesIntoPartsOfWhichTwoStay) {
  namespace fs = std::filesystem;
  const std::string folder = stage.GetStorage() + "/files/logs/";
  rt::Directory::Create(folder);
  for (const auto& [name, age] : {std::pair("older", 2), {"newer", 1}}) {
    rt::File::WriteAllText(folder + name, "");
    fs::resize_file(folder + name, 600'000'000);  // a hole, which takes no room
    fs::last_write_time(folder + name, fs::file_time_type::clock::now() - std::chrono::hours(age));
  }
  LogUploader::LOG_SERVER = stage.GetServer().GetUrl("");
  rt::Device::Get().reachability = rt::NetworkReachability::Carrier;
  Enter();
  EXPECT_TRUE(!fs::exists(folder + "older") && fs::exists(folder + "newer"));

  auto part = [&](int index) { return folder + LogUploader::GetLogName() + "[part-" + std::to_string(index) + "]"; };
  PassWithWorkers(3);
  for (int full : {0, 1}) {
    fs::resize_file(part(full), LogUploader::LOCAL_SINGLE_FILE_SIZE + 1);
    Log::Info("one more");
    loop.Run(LogUploader::UploadEntriesAsync());
    EXPECT_TRUE(Holds(rt::File::ReadAllText(part(full + 1)), "one more"));
    EXPECT_EQ(fs::exists(part(0)), full == 0);
  }
  EXPECT_TRUE(stage.GetServer().GetRequests("/log/send").empty());
}

struct ReleasedApp : RunningApp {
  ReleasedApp() : RunningApp(Build::Release) {}
};

TEST_F(ReleasedApp, WithoutCheatsNothingIsUploadedOrKept) {
  LogUploader::LOG_SERVER = "http://127.0.0.1:" + std::to_string(stage.GetServer().GetPort());
  Enter();
  Log::Error("a secret");
  loop.Pass(3);
  EXPECT_TRUE(stage.GetServer().GetRequests("/log/send").empty() && !SystemStat::GetInstance());
  EXPECT_FALSE(rt::Directory::Exists(stage.GetStorage() + "/files/logs"));
}

TEST_F(DebugAidsTest, LoggersKeepTheirLevelsUntilAFileSaysOtherwise) {
  using Plainkit::LoggerMan;
  using Plainkit::LogLevel;
  auto restart = [&] {
    Exit();
    Enter();
    return LoggerMan::GetOrCreateLogger("Frog", LogLevel::Info)->GetLogLevel();
  };
  Enter();
  PlainkitLogSettings::SetLogLevel("Frog", LogLevel::Error);
  EXPECT_FALSE(rt::Preferences::HasKey("PlainkitLogSettings"));
  LoggerMan::GetOrCreateLogger("Frog", LogLevel::Info);
  PlainkitLogSettings::SetLogLevel("Frog", LogLevel::Error);
  EXPECT_EQ(rt::Preferences::GetString("PlainkitLogSettings"),
            R"({"globalEnabled":true,"logLevels":{"entries":[{"key":"Frog","value":3}]}})");
  EXPECT_EQ(restart(), LogLevel::Error);
  rt::File::WriteAllText(stage.GetStorage() + "/files/PlainkitLogSettings", "");
  EXPECT_EQ(restart(), LogLevel::Info);
  rt::Preferences::SetString("PlainkitLogSettings", "{torn");
  EXPECT_EQ(restart(), LogLevel::Info);
  PlainkitLogSettings::SetGlobalEnabled(false);
  Kestrum::Zaziv::StartupState::ForgetGame();  // the next game starts
  EXPECT_FALSE(LoggerMan::GetGlobalEnabled());
}

TEST_F(DebugAidsTest, ATestProgramRewritesTheVersion) {
  Enter();
  App::Main::AutomationHook::Initialize(false);
  App::Main::AutomationHook::Initialize(true);
  const std::string file = stage.GetInstalledGames() + "/hall/app.version.json";
  for (const char* version : {"2.0", "2.0.15"}) {
    rt::ScriptedHost::Send("AutomationAgent", "Command", std::string(R"(["NIMBO","主体版本号",")") + version + "\"]");
    rt::ScriptedHost::Send("AutomationAgent", "Command", R"(["NIMBO","修改版本号"])");
    EXPECT_EQ(Holds(rt::File::ReadAllText(file), version), version != std::string("2.0"));
  }
  EXPECT_TRUE(Holds(stage.GetHost().GetCalls("util/showToast").at(0), "版本号格式错误"));
}

TEST_F(RunningApp, AWeakDeviceGetsLessQualityAndHeatOrSlownessFewerFrames) {
  using Kestrum::Nimbo::PerformanceControl::ThrottlingStatusType;
  Enter();
  PerformanceController::ClearEverything();
  ZQV::Sys::GetPerf()->SetPerfLevel(ZQV::Sys::PerfLevel::Poor);
  PerformanceController::Initialize();
  EXPECT_TRUE(rt::Application::Get().qualityLevel == 1 && rt::Time::GetTargetFrameRate() == 30);
  EXPECT_EQ(rt::Screen::Get().sleepTimeout, rt::Screen::kNeverSleep);
  EXPECT_TRUE(ZQV::DL::downloadBufferSize == 8196 && ZQV::DL::defaultRequestTimeout == 10);

  const auto controller = PerformanceController::GetInstance();
  controller->SetupFps(15, 24, 60, 6);
  auto play = [&](int seconds, int fps) {
    for (int frame = 0; frame < seconds * fps; ++frame) loop.Step(1.001 / fps);
    return rt::Time::GetTargetFrameRate();
  };
  controller->OnStatus(1);
  EXPECT_EQ(play(1, 30), 60);
  PerformanceController::Open();
  EXPECT_EQ(play(1, 30), 24);
  controller->OnStatus(-4);
  EXPECT_EQ(play(5, 21), 60);
  EXPECT_EQ(play(1, 21), 15);
  EXPECT_EQ(play(1, 22), 60);

  rt::BuildConstants::Get().is3D = controller->ResolutionEnabled = true;
  const int width = rt::Screen::Get().width;
  controller->SetResolutionScaleTime(0);
  controller->OnStatus(7);
  play(1, 30);
  EXPECT_EQ(rt::Screen::Get().width, width / 2);
  PerformanceController::BeforeClear();
  rt::BuildConstants::Get().is3D = false;
  Exit();
  EXPECT_TRUE(rt::Application::Get().qualityLevel == 2 && rt::Screen::Get().width == width);
  EXPECT_EQ(rt::Screen::Get().sleepTimeout, rt::Screen::kSystemSleep);
  EXPECT_TRUE(ZQV::DL::downloadBufferSize == 81920 && ZQV::DL::defaultRequestTimeout == 30);
}

}  // namespace
}  // namespace test
