#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/loading/SceneProvider.h"
#include "engine/tasks/Delay.h"
#include "engine/text/Json.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/ProductUtils.h"
#include "foundation/union/crash-report/CrashReportAgent.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "foundation/union/natives/RouteAsync.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Zaziv {

// A game that writes down what is asked of it.
class TestLauncher : public rt::Object, public Launcher::IFrameworkLauncher {
  RT_OBJECT(TestLauncher)
  static inline std::string steps;
  static inline bool failsToExit = false;
  static inline bool hearsCancel = true;
  static inline double exitTime = 0;
  static inline double preloadTime = 0;
  static inline double loadTime = 0.2;

  std::string GetGameType() const override { return _gameType; }
  void SetGameType(const std::string& value) override { _gameType = value; }
  rt::Task<> PreloadAsync() override {
    steps += "preload ";
    if (preloadTime > 0) co_await rt::Delay(preloadTime, rt::Clock::Scaled);
  }
  rt::Task<> LoadGameAsync(NativeMessage, rt::CancelToken token) override {
    steps += "load ";
    co_await rt::Delay(loadTime, rt::Clock::Scaled, hearsCancel ? token : rt::CancelToken());
    steps += "loaded ";
  }
  rt::Task<> StartGameAsync(NativeMessage, rt::CancelToken) override {
    steps += "start ";
    co_return;
  }
  rt::Task<> ExitGameAsync(NativeMessage) override {
    steps += "exit ";
    if (failsToExit) throw rt::InvalidOperationException("stuck");
    if (exitTime > 0) co_await rt::Delay(exitTime, rt::Clock::Scaled);
  }

 private:
  std::string _gameType;
};

}  // namespace Kestrum::Zaziv

// The frame launcher finds the entry type by this name; the 3D app brings the real one.
namespace App::Launcher {
struct LauncherEntrance {
  RT_RECORD(LauncherEntrance)
 private:
  static rt::Ref<Kestrum::Zaziv::Launcher::IFrameworkLauncher> GetLauncher(
      std::optional<Kestrum::Zaziv::WorldGameData> data) {
    Kestrum::Zaziv::TestLauncher::steps += data.value_or(Kestrum::Zaziv::WorldGameData()).ident + ": ";
    return rt::New<Kestrum::Zaziv::TestLauncher>();
  }
};
}  // namespace App::Launcher

RT_CLASS(Kestrum::Zaziv::TestLauncher, RT_BASES(Kestrum::Zaziv::Launcher::IFrameworkLauncher));
RT_CLASS(App::Launcher::LauncherEntrance, RT_METHOD(GetLauncher).Hidden());

namespace Kestrum::Zaziv {
namespace {

using Natives::RouteAsync;
using Natives::RoutingProtocol;
using rt::ScriptedHost;

const std::string kHall = R"({"ident":"hall","packType":"2","babyID":"child-x","params":"{\"SupportBabyID\":true}"})";

class Union : public testing::Test {
 protected:
  Union() {
    rt::HostApp::Set(host);
    host->Answer("base/getAppConfig", R"({"versionName":"1.2","ram":4096,"language":"en","productId":3001})");
    host->Answer("business/gameSoundSetting", R"({"bgVolume":0.5,"soundEffectVolume":0.8})");
    TestLauncher::steps.clear();
    TestLauncher::failsToExit = false;
    TestLauncher::hearsCancel = true;
    TestLauncher::exitTime = TestLauncher::preloadTime = 0;
    TestLauncher::loadTime = 0.2;
  }
  ~Union() override {
    rt::SceneManager::Reset();
    rt::HostApp::Set(nullptr);
  }
  void Start() {
    DizerUzevudu::InitDizerUzevudu();
    loop.Step();
  }

  test::TempAppFolders folders;
  rt::LogCapture log;
  rt::TestLoop loop;
  rt::Ref<ScriptedHost> host = rt::New<ScriptedHost>();
};

TEST_F(Union, StartLoadStartExitTwiceInTheHostsEyes) {
  Start();
  EXPECT_EQ(host->GetMilestones(),
            (std::vector<std::string>{"10.10.0266 Dozari.Framework.Init.OK", "10.10.0366 DizerUzevudu.Init.OK"}));
  EXPECT_EQ(host->GetStatuses(), std::vector<std::string>{"0"});
  for (int round = 0; round < 2; ++round) {
    host->ClearCalls();
    TestLauncher::steps.clear();
    ScriptedHost::SendAction("LoadGame", kHall);
    ScriptedHost::SendAction("StartGame", "go");
    loop.Pass(1);
    ScriptedHost::SendAction("ExitGame", "bye");
    loop.Pass(1);
    EXPECT_EQ(TestLauncher::steps, "hall: preload load loaded start exit ");
    EXPECT_EQ(host->GetStatuses(), (std::vector<std::string>{"1", "100"}));
    EXPECT_EQ(host->GetMilestones(),
              (std::vector<std::string>{
                  "20.010.0100 LoadGame.Enter", "20.010.0400 LoadGame.Start", "20.020.0100 OnLoadGame.0 | Init",
                  "20.020.0200 OnLoadGame.1 | pack=2", "20.020.0300 OnLoadGame.2 | Preload",
                  "20.020.0400 OnLoadGame.3 | Load.Game",
                  "30.010.0100 StartGame | actionType: CommonAction, action: StartGame, params: go",
                  "30.010.0200 StartGame.Start", "20.800.0100 OnLoadGame.4 | Load.Game.OK",
                  "30.900.9999 StartGame.Over!", "20.800.9999 OnLoadGame.OK", "20.900.9999 LoadGame.Over",
                  "50.010.0100 ExitGame | actionType: CommonAction, action: ExitGame, params: bye",
                  "50.010.0200 ExitGame.Start", "50.010.0300 InvokeExitGame.Start", "50.800.9999 InvokeExitGame.Over!",
                  "50.900.9999 ExitGame.Over!"}));
  }
  EXPECT_EQ(DidavUrezi::SoundVolume, 0.8f);
  EXPECT_EQ(DidavUrezi::GetBabyID(), "child-x");
  EXPECT_TRUE(ProductUtils::IsScience());
  EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());
  for (const std::string& line : log.Lines()) EXPECT_EQ(line.find("child-x"), std::string::npos) << line;
}

TEST_F(Union, SecondLoadsAreIgnoredOrEndTheFirst) {
  Start();
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(0.5);
  host->ClearCalls();
  ScriptedHost::SendAction("LoadGame", kHall);
  EXPECT_EQ(host->GetMilestones().back(), "20.010.0200 LoadGame.Quickly | dt=0.500");
  loop.Pass(3);
  TestLauncher::steps.clear();
  TestLauncher::failsToExit = true;
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(0.4);
  EXPECT_EQ(TestLauncher::steps, "exit ");
  loop.Pass(0.5);
  EXPECT_EQ(TestLauncher::steps, "exit hall: preload load loaded ");
  EXPECT_EQ(host->GetStatuses(), std::vector<std::string>{"1"});

  // A child may go back at once, and tap again.
  for (const char* action : {"ExitGame", "LoadGame", "ExitGame", "LoadGame"}) ScriptedHost::SendAction(action, kHall);
  loop.Pass(1);
  EXPECT_EQ(host->GetStatuses().back(), "1");

  // When a game cannot start, the app goes back to its main world.
  ScriptedHost::SendAction("ExitGame");
  ScriptedHost::SendAction("LoadGame", R"({"ident":"hall","packType":"4"})");
  loop.Step();
  EXPECT_EQ(host->GetStatuses().back(), "404");
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(1);
  EXPECT_EQ(host->GetStatuses().back(), "1");
}

TEST_F(Union, AnUnfoldedPhoneIsNoticedBetweenGamesAndByScriptsOf2DGames) {
  Start();
  std::string heard;
  DizerUzevudu::MessageReceiver->Fallback = [&](const NativeMessage& message) { heard += message.action; };
  auto unfold = [](int width) {
    ScriptedHost::SendMessage("CommonCallback", "ScreenUpdate",
                              R"({"screenHeight":1000,"screenWidth":)" + std::to_string(width) + "}");
    EXPECT_EQ(rt::Screen::Get().width, width);
  };
  unfold(2000);
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(1);
  unfold(1500);
  EXPECT_EQ(heard, "");
  DizerUzevudu::FrameLauncher->Launcher->SetGameType(WorldGameData::PACK_2D);
  unfold(2000);
  EXPECT_EQ(heard, "ScreenUpdate");
}

TEST_F(Union, FailuresReachTheHost) {
  Start();
  host->ClearCalls();
  ScriptedHost::SendAction("LoadGame", R"({"ident":"hall","packType":"4"})");
  EXPECT_EQ(host->GetStatuses().back(), "404");
  EXPECT_TRUE(log.Contains("Unknown pack type: 4"));
  // A start that waits for the failed load ends quietly with the next exit.
  host->ClearCalls();
  ScriptedHost::SendAction("StartGame");
  loop.Pass(2);
  ScriptedHost::SendAction("ExitGame");
  loop.Step();
  EXPECT_EQ(host->GetStatuses(), std::vector<std::string>{"100"});

  // An exit while a load runs ends it quietly.
  log.Clear();
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(0.1);
  ScriptedHost::SendAction("ExitGame");
  loop.Pass(1);
  EXPECT_TRUE(log.Contains("[UN] LoadGame canceled: "));
  EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());

  // A game that would not end is no success, and its handlers go all the same.
  loop.Pass(1);
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(1);
  bool heard = false;
  DizerUzevudu::MessageReceiver->AddWeakHandler("Game", "tap", [&](const NativeMessage&) { heard = true; });
  TestLauncher::failsToExit = true;
  ScriptedHost::SendAction("ExitGame");
  loop.Step();
  EXPECT_EQ(host->GetStatuses().back(), "404");
  ScriptedHost::SendMessage("Game", "tap", "");
  EXPECT_FALSE(heard);
}

TEST_F(Union, AGameThatLoadsOnAfterItsExitIsNotReportedAsLoaded) {
  Start();
  TestLauncher::hearsCancel = false;
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(0.1);
  host->ClearCalls();
  ScriptedHost::SendAction("ExitGame");
  ScriptedHost::SendAction("StartGame");
  loop.Pass(1);
  EXPECT_EQ(TestLauncher::steps, "hall: preload load exit loaded ");
  EXPECT_EQ(host->GetStatuses(), std::vector<std::string>{"100"});
}

TEST_F(Union, LoadsDuringAnExitWaitForItsEndAndTheLastOneCounts) {
  Start();
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(1);
  host->ClearCalls();
  TestLauncher::steps.clear();
  TestLauncher::exitTime = 3;
  ScriptedHost::SendAction("ExitGame");
  loop.Pass(0.5);
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(1.5);
  ScriptedHost::SendAction("LoadGame", R"({"ident":"reef","packType":"2"})");
  EXPECT_EQ(TestLauncher::steps, "exit ");
  loop.Pass(3);
  EXPECT_EQ(TestLauncher::steps, "exit reef: preload load loaded ");
  EXPECT_EQ(host->GetStatuses(), (std::vector<std::string>{"100", "1"}));
}

TEST_F(Union, AFlowThatEndsLateLeavesTheNextGameAlone) {
  Start();
  TestLauncher::hearsCancel = false;
  for (bool isLateInPreload : {false, true}) {
    (isLateInPreload ? TestLauncher::preloadTime : TestLauncher::loadTime) = 3;
    ScriptedHost::SendAction("LoadGame", kHall);
    loop.Pass(1.1);
    ScriptedHost::SendAction("ExitGame");
    host->ClearCalls();
    TestLauncher::steps.clear();
    TestLauncher::preloadTime = 0;
    TestLauncher::loadTime = 0.2;
    ScriptedHost::SendAction("LoadGame", R"({"ident":"reef","packType":"2"})");
    loop.Pass(3);
    EXPECT_EQ(TestLauncher::steps,
              isLateInPreload ? "reef: preload load loaded " : "reef: preload load loaded loaded ");
    EXPECT_EQ(host->GetStatuses(), std::vector<std::string>{"1"});
    rt::Task<bool> started = DizerUzevudu::FrameLauncher->StartGameSource.GetTask();
    ScriptedHost::SendAction("ExitGame");
    EXPECT_EQ(started.GetStatus(), rt::TaskStatus::Cancelled);
  }
}

TEST_F(Union, ALoadWaitsForASecondExitToo) {
  Start();
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(1.1);
  ScriptedHost::SendAction("ExitGame");
  TestLauncher::steps.clear();
  TestLauncher::exitTime = 0.1;
  ScriptedHost::SendAction("ExitGame");
  ScriptedHost::SendAction("LoadGame", kHall);
  ScriptedHost::SendAction("StartGame");
  loop.Pass(2);
  EXPECT_EQ(TestLauncher::steps, "exit hall: preload load loaded start ");
}

class BrokenScenes : public rt::Object, public rt::SceneProvider {
  RT_LOCAL_OBJECT(BrokenScenes, rt::SceneProvider)
  std::optional<rt::SceneSource> Find(std::string_view) override { throw rt::IOException("no scenes today"); }
};

TEST_F(Union, AnEmptySceneThatDoesNotComeFailsTheWait) {
  auto scenes = rt::New<BrokenScenes>();
  rt::SceneManager::AddProvider(scenes);
  rt::Task<> empty = DizerUzevudu::GotoEmptySceneAsync(3);
  loop.Step();
  rt::SceneManager::RemoveProvider(scenes);
  EXPECT_TRUE(empty.IsCompleted() && empty.GetError());
  EXPECT_TRUE(rt::SceneManager::SceneLoaded.IsEmpty());
}

TEST_F(Union, AnAppWithOneKindOfGameBindsItsLauncherAtTheStart) {
  DizerUzevudu::InitNativeHandler();
  auto launcher = rt::New<Launcher::FrameLauncher3D>();
  launcher->Initialize();
  loop.Run(launcher->StartAsync());
  ScriptedHost::SendAction("LoadGame", kHall);
  loop.Pass(1);
  EXPECT_EQ(TestLauncher::steps, ": preload load loaded ");
  EXPECT_EQ(host->GetStatuses(), (std::vector<std::string>{"0", "1"}));
  launcher->Dispose();
}

TEST_F(Union, StartUpRunsOnce) {
  Start();
  auto launcher = DizerUzevudu::FrameLauncher;
  DizerUzevudu::InitDizerUzevudu();
  EXPECT_EQ(DizerUzevudu::FrameLauncher, launcher);
  EXPECT_EQ(log.Lines().back(), "[UN] Call InitDizerUzevudu multiple times: 2");
  rt::Task<> empty = DizerUzevudu::GotoEmptySceneAsync(3);
  loop.Run(empty);
  EXPECT_EQ(rt::SceneManager::GetActiveScene()->GetName(), "__Empty__");
  EXPECT_TRUE(DizerUzevudu::ObjectHandler);
}

TEST_F(Union, MessagesGoStrongThenWeakThenToTheFallback) {
  DizerUzevudu::InitNativeHandler();
  auto& receiver = *DizerUzevudu::MessageReceiver;
  std::string calls;
  auto write = [&](const char* name) { return [&calls, name](const NativeMessage&) { calls += name; }; };
  bool fails = false;
  EXPECT_TRUE(receiver.AddHandler("A", "x", [&](const NativeMessage&) {
    calls += "strong ";
    if (fails) throw rt::InvalidOperationException("no");
  }));
  EXPECT_FALSE(receiver.AddHandler("A", "x", write("second ")));
  EXPECT_FALSE(receiver.AddWeakHandler("A", "x", write("weak ")));
  EXPECT_TRUE(log.Contains("AddWeakHandler: A.x 已存在强回调!"));
  EXPECT_TRUE(receiver.AddWeakHandler("A", "y", write("weak ")));
  receiver.Fallback = write("fallback ");

  ScriptedHost::SendMessage("A", "x", "");
  ScriptedHost::SendMessage("A", "y", "");
  fails = true;
  ScriptedHost::SendMessage("A", "x", "");
  EXPECT_EQ(calls, "strong weak strong fallback ");
  receiver.RemoveWeakHandlers("A", "y");
  ScriptedHost::SendMessage("A", "y", "");
  EXPECT_EQ(calls, "strong weak strong fallback fallback ");

  std::optional<NativeMessage> named;
  receiver.AddHandler(NativeMessage::None, std::nullopt, [&](const NativeMessage& message) { named = message; });
  ScriptedHost::SendCallback("FOLD_SCREEN_CHANGE", "{}");
  EXPECT_EQ(named->action, "FOLD_SCREEN_CHANGE");
  EXPECT_TRUE(named->IsActionNull);

  log.Clear();
  receiver.E3D_NCI("");
  receiver.E3D_NCI("{not json");
  EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>{"传参为空!"});
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
}

TEST_F(Union, HubAndTimersOfTheBridge) {
  DizerUzevudu::InitNativeHandler();
  int total = 0;
  MessengerHub::Callback add = [&](const rt::Box& value) { total += value.Get<int>(); };
  DizerUzevudu::MessengerHub->Subscribe("c", "e", add);
  DizerUzevudu::MessengerHub->Subscribe("c", "e", add);
  DizerUzevudu::ObjectHandler->SendMessage("OnHubMessage", MessengerHub::Message{"c", "e", 5});
  DizerUzevudu::MessengerHub->Unsubscribe("c", "e", add);
  DizerUzevudu::MessengerHub->Broadcast("c", "e", 5);
  EXPECT_EQ(total, 5);

  int three = 0, endless = 0;
  uint32_t loopId = DizerUzevudu::MessageReceiver->AddTimer(
      0.1f, [&] { ++endless; }, -1);
  uint32_t id = DizerUzevudu::MessageReceiver->AddTimer(
      0.1f, [&] { ++three; }, 3);
  uint32_t never = DizerUzevudu::MessageReceiver->AddTimer(
      0.1f, [&] { ++three; }, 0);
  loop.Step();
  EXPECT_FALSE(DizerUzevudu::MessageReceiver->HasTimer(never));
  loop.Pass(2);
  EXPECT_EQ(three, 3);
  EXPECT_GT(endless, 10);
  EXPECT_FALSE(DizerUzevudu::MessageReceiver->HasTimer(id));
  DizerUzevudu::MessageReceiver->RemoveTimer(loopId);
  EXPECT_FALSE(DizerUzevudu::MessageReceiver->HasTimer(loopId));
}

TEST_F(Union, RoutesAnswerOrFail) {
  host->Answer("util/a", " True ");
  host->Answer("util/b", "yes");
  host->Answer("util/none", std::nullopt);
  host->Fail("util/no", 2);
  host->AnswerRaw("util/broken", "<html>");
  host->AnswerRaw("util/empty", "");
  bool value = false;
  EXPECT_TRUE(RoutingProtocol::Route("util/a", value, {{"n", 5}, {"on", true}, {"gone", nullptr}}));
  EXPECT_TRUE(value);
  EXPECT_EQ(host->GetCalls("util/a"), std::vector<std::string>{R"({"n":"5","on":"True","gone":""})"});
  EXPECT_FALSE(RoutingProtocol::Route("kestrum://util/b", value));
  EXPECT_TRUE(RoutingProtocol::Invoke("util/none").success);
  EXPECT_FALSE(RoutingProtocol::Invoke("util/no").success);
  EXPECT_FALSE(RoutingProtocol::Invoke("util/broken").success);
  EXPECT_FALSE(RoutingProtocol::Invoke("util/empty").success);
  EXPECT_TRUE(log.Contains("[Routing] 应用层openprotocol接口返回有误！kestrum://util/empty"));

  for (std::string data : {R"({"ram":4096})", "[1]", "4711", "true"}) {
    log.Clear();
    host->AnswerRaw("util/odd", R"({"status":1,"data":)" + data + "}");
    EXPECT_FALSE(RoutingProtocol::Invoke("util/odd").success) << data;
    EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u) << data;
  }

  host->Answer("account/getBaseHeadInfo", R"({"OpenID":"bear"})");
  EXPECT_TRUE(RoutingProtocol::Invoke("account/getBaseHeadInfo").success);
  EXPECT_FALSE(log.Contains("bear"));

  // What the host does not know is asked for once.
  EXPECT_FALSE(RoutingProtocol::Invoke("util/unknown").success);
  EXPECT_FALSE(RoutingProtocol::Invoke("util/unknown", {{"a", 1}}).success);
  EXPECT_EQ(host->GetCalls("util/unknown").size(), 1u);
  RoutingProtocol::Clear();
  RoutingProtocol::Invoke("util/unknown");
  EXPECT_EQ(host->GetCalls("util/unknown").size(), 2u);
}

TEST_F(Union, QueuedRoutesKeepTheirOrderAndKinds) {
  RouteAsync::Send("util/one", {{"n", 1}, {"on", true}});
  RouteAsync::SendDict("util/two", {{"n", 2}});
  RouteAsync::SendPairs("util/three", {"a", "1", "b", ""});
  RouteAsync::SendPairs("util/three", {"a", "1", "b"});
  RouteAsync::Destory();
  RouteAsync::Send("util/four");
  RouteAsync::Destory();
  std::string calls;
  for (const ScriptedHost::Call& call : host->GetCalls()) {
    calls += call.route + call.arguments + " ";
    EXPECT_FALSE(call.isMainThread);
  }
  EXPECT_EQ(calls, R"(util/one{"n":1,"on":true} util/two{"n":"2"} util/three{"a":"1"} util/four )");
  EXPECT_TRUE(log.Contains("[Route] keyValuePairs is invalid, 3 % 2!= 0"));
}

TEST_F(Union, RoutesQueuedWhileTheSenderStopsAreSentAfterTheOthers) {
  std::atomic<bool> sending = false;
  host->AnswerWith("util/slow", [&](const std::string&) {
    sending = true;
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    RouteAsync::Send("util/late");
    return std::nullopt;
  });
  RouteAsync::Send("util/slow");
  RouteAsync::Send("util/next");
  while (!sending) std::this_thread::yield();
  RouteAsync::Destory();
  RouteAsync::Destory();
  std::string calls;
  for (const ScriptedHost::Call& call : host->GetCalls()) calls += call.route + " ";
  EXPECT_EQ(calls, "util/slow util/next util/late ");
}

TEST(RouteAsync, TheProcessMayEndWithARouteQueued) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  auto sendAndEnd = [] {
    // After the statics that are made from here on, and before the search for leaks, which would find the test itself.
    std::atexit([] { std::_Exit(0); });
    auto host = rt::New<ScriptedHost>();
    rt::HostApp::Set(host);
    RouteAsync::Send("util/one");
    while (host->GetCalls().empty()) std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    RouteAsync::Send("util/two");
    std::exit(0);
  };
  EXPECT_EXIT(sendAndEnd(), testing::ExitedWithCode(0), "");
}

TEST_F(Union, ConfigurationReadsInEveryFormThatHostsSend) {
  struct Case {
    std::optional<std::string> answer;
    int ram;
    std::string language;
  };
  host->Answer("base/getLanguage", "\"fr\"");
  for (const Case& c : {Case{R"({"ram":4096,"language":"en","cpuMaxFreqKHz":2000})", 4096, "en"},
                        Case{R"("{\"ram\":4096,\"language\":\"en\"}")", 4096, "en"},
                        Case{R"({\"ram\":4096,\"language\":\"en\"})", 4096, "en"},
                        Case{R"({"deviceModel":"7\" tablet","ram":1})", 1, "fr"}, Case{"[1]", 2048, "fr"},
                        Case{std::nullopt, 2048, ""}}) {
    DidavUrezi::SetAppConfig(nullptr);
    host->Answer("base/getAppConfig", c.answer);
    Launcher::FrameLauncher::InitAppConfig();
    EXPECT_EQ(DidavUrezi::GetAppConfig()->ram, c.ram) << c.answer.value_or("none");
    EXPECT_EQ(DidavUrezi::GetAppConfig()->language, c.language) << c.answer.value_or("none");
    EXPECT_EQ(DidavUrezi::GetAppConfig()->cpuMaxFreqKHz, 0);
  }
}

TEST_F(Union, LoadParametersReadInEveryKindThatHostsSend) {
  auto data = WorldGameData::Parse(
      R"({"ident":12,"packType":2,"first":"1","isFilterAd":true,"title":null,"pkgPaths":[{"ident":7,"pkgPath":"/a"}]})");
  ASSERT_TRUE(data);
  EXPECT_EQ(data->ident + data->packType + data->isFilterAd + data->title, "122True");
  EXPECT_TRUE(data->NeedClearGameDataCache() && data->IsPack3D());
  EXPECT_EQ(data->pkgPaths.at(0).ident, "7");
  data = WorldGameData::Parse(R"({"ident":"hall","ratio":1e-05,"seed":18446744073709551615,"params":{"LogLevel":2}})");
  ASSERT_TRUE(data);
  EXPECT_EQ(data->params, R"({"LogLevel":2})");
  for (const char* text : {"", "[1]", "{\"ident\":", "hall"}) EXPECT_FALSE(WorldGameData::Parse(text)) << text;
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 3u);
}

TEST_F(Union, ChildIdsAreKeptOnlyWhenValid) {
  DidavUrezi::SetBabyID(" \"123\" ");
  EXPECT_EQ(DidavUrezi::GetBabyID(), "");
  DidavUrezi::SupportBabyID = true;
  DidavUrezi::SetBabyID(" \"123\" ");
  EXPECT_EQ(DidavUrezi::GetBabyID(), "123");
  DidavUrezi::SetBabyID("0");
  EXPECT_EQ(DidavUrezi::GetBabyID(), "");

  host->Answer("account/getBabyID", "4711");
  DidavUrezi::InitBabyID("123");
  EXPECT_EQ(DidavUrezi::GetBabyID(), "4711");
  EXPECT_FALSE(log.Contains("4711"));

  WorldGameData game;
  for (bool knowsChildren : {true, false}) {
    game.params = knowsChildren ? R"({"SupportBabyID":true})" : "";
    DidavUrezi::HandleGameData(game);
    EXPECT_EQ(DidavUrezi::IsValidBabyID(DidavUrezi::GetBabyID()), knowsChildren);
  }
}

TEST_F(Union, TheExitTokenIsFreshAfterEachExit) {
  rt::CancelToken token = DidavUrezi::GetGameExitToken();
  token.Register([] { throw rt::InvalidOperationException("late"); });
  DidavUrezi::BeginGameExit();
  DidavUrezi::BeginGameExit();
  EXPECT_TRUE(token.IsCancelled() && DidavUrezi::GameExiting());
  DidavUrezi::EndGameExit();
  EXPECT_FALSE(DidavUrezi::GameExiting());
  EXPECT_FALSE(token == DidavUrezi::GetGameExitToken());
}

TEST_F(Union, SoundSettingsAreNumbersOrNone) {
  SoundSettings sound;
  EXPECT_TRUE(DidavUrezi::TryParseSoundSettings(R"("{\"bgVolume\":0.5,\"soundEffectVolume\":1}")", sound));
  EXPECT_EQ(sound.bgVolume, 0.5f);
  EXPECT_EQ(sound.soundEffectVolume, 1);
  for (const char* json : {"", "[]", R"({"bgVolume":"loud","soundEffectVolume":1})"}) {
    EXPECT_FALSE(DidavUrezi::TryParseSoundSettings(json, sound)) << json;
    EXPECT_EQ(sound.soundEffectVolume, 0);
  }
}

TEST_F(Union, ScreenSizesAreTakenInLandscape) {
  rt::Screen::Get() = {};
  DidavUrezi::TrySetResolution(R"({"screenWidth":1080,"screenHeight":2340})", 10);
  EXPECT_EQ(rt::Screen::Get().width, 2340);
  DidavUrezi::TrySetResolution(2335, 1085, true, 10);
  EXPECT_EQ(rt::Screen::Get().width, 2340);
  DidavUrezi::TrySetResolution(R"({"screenWidth":"a"})", 10);
  EXPECT_TRUE(log.Contains("JSON格式错误！ {\"screenWidth\":\"a\"}"));
  rt::Screen::Get() = {};
}

TEST_F(Union, LoggedExceptionsReachTheCrashReporter) {
  CrashReport::CrashReportHelper::PrintLog("too early");
  CrashReport::CrashReportHelper::Initialize();
  DidavUrezi::SetAppConfig(rt::New<AppConfig>());
  auto logException = [](const std::string& text, const std::string& trace = "Foo.Bar (System.Int count)") {
    rt::WriteLog(rt::LogType::Exception, text, trace);
  };
  logException("NullReferenceException: Object reference not set");
  logException(
      "something odd",
      "  at rt::Exception::Exception()\n"
      "  at Hall::Open(std::__cxx11::basic_string<char, std::char_traits<char>, std::allocator<char> > const&)");
  logException(
      "BadException: why\n--- Begin StackTrace ---\nA::B (float speed, rt::Vector3 way)\n--- End StackTrace ---");
  logException("IOException: Disk is full");
  rt::LogError("only an error");
  std::string frames;
  for (int i = 0; i < 40; ++i) frames += "Frame" + std::to_string(i) + "\nstd::function<void ()>\n";
  logException("LongException: x", frames);
  RouteAsync::Destory();

  std::vector<std::string> reports = host->GetCalls("crashreport/reportException");
  ASSERT_EQ(reports.size(), 4u);
  EXPECT_NE(reports[0].find(R"("name":"NullReferenceException","reason":"Object reference not set")"),
            std::string::npos);
  EXPECT_NE(reports[1].find(R"("name":"EngineLogException","reason":"something odd")"), std::string::npos);
  EXPECT_NE(reports[1].find(R"("stacktrace":"at Hall..Open(string const&)\n")"), std::string::npos) << reports[1];
  EXPECT_NE(reports[2].find(R"("reason":"why","stacktrace":"A..B (float, E..Vector3)\n")"), std::string::npos)
      << reports[2];
  EXPECT_NE(reports[3].find("Frame14\\n\""), std::string::npos) << reports[3];
  EXPECT_EQ(host->GetCalls("crashreport/printLog").size(), 0u);
}

TEST_F(Union, ReportedErrorsKeepTheirLinesAndLoseTheirSecrets) {
  CrashReport::CrashReportHelper::Initialize();
  DidavUrezi::SetAppConfig(rt::New<AppConfig>());
  DidavUrezi::SupportBabyID = true;
  DidavUrezi::SetBabyID("child-x");
  for (const char* message :
       {"no scene\nname: hall", "cannot write\nthe disk is full", "no files/child-x/save?babyID=y"})
    CrashReport::CrashReportAgent::ReportException(std::make_exception_ptr(rt::IOException(message)));
  RouteAsync::Destory();
  std::vector<std::string> reports = host->GetCalls("crashreport/reportException");
  ASSERT_EQ(reports.size(), 2u);
  EXPECT_NE(reports[0].find(R"("reason":"no scene\nname: hall")"), std::string::npos) << reports[0];
  EXPECT_NE(reports[1].find(R"("reason":"no files/***/save?babyID=***")"), std::string::npos) << reports[1];
}

TEST(HostJson, HidesValuesOfEveryShapeAtEveryDepth) {
  const std::pair<std::string, std::string> cases[] = {
      {R"({"headers":{"Sign":"a}b\"}","Token":"x\\"},"u":1})", R"({"headers":***,"u":1})"},
      {R"({"headers":[["Token","x]"],"y"],"u":1})", R"({"headers":***,"u":1})"},
      {R"({"headers":"{\"Sign\":\"a}b\",\"Token\":\"x\"}","u":1})", R"({"headers":"***","u":1})"},
      {"{\"babyID\"\t:\n\t\"x\",\"u\":1}", "{\"babyID\"\t:\n\t\"***\",\"u\":1}"},
      {R"({"babyID":"a\/x,y","u":1})", R"({"babyID":"***","u":1})"},
      {R"({"babyID":77})", R"({"babyID":***})"},
      {R"({"url":"http://h/p?babyID=x&u=1"})", R"({"url":"http://h/p?babyID=***&u=1"})"},
  };
  for (auto [text, hidden] : cases) {
    for (int depth = 0; depth < 3; ++depth) {
      EXPECT_EQ(HideSecrets(text), hidden);
      for (size_t length = 0; length < text.size(); ++length)
        EXPECT_EQ(HideSecrets(text.substr(0, length)).find('x'), std::string::npos) << text.substr(0, length);
      text = rt::ToJson(text);
      hidden = rt::ToJson(hidden);
    }
  }
}

TEST(HostJson, HidesTheChildsFolderButNotItsNeighbours) {
  SetSecretFolder("77");
  EXPECT_EQ(HideSecrets(R"(cannot make files/77: "files\/77\/a", files/77)"),
            R"(cannot make files/***: "files\/***\/a", files/***)");
  EXPECT_EQ(HideSecrets("files/770/177/77.png 77"), "files/770/177/77.png 77");
  SetSecretFolder("");
}

TEST(HostJson, HidesWhatIsNobodysBusiness) {
  EXPECT_EQ(HideSecrets(R"({"babyID":"77","a":1})"), R"({"babyID":"***","a":1})");
  EXPECT_EQ(HideSecrets(R"({"params":"{\"babyID\":\"77\",\"x\":2}"})"), R"({"params":"{\"babyID\":\"***\",\"x\":2}"})");
  EXPECT_EQ(HideSecrets(R"({"headers":{"Token":"abc","o":{}},"url":"u"})"), R"({"headers":***,"url":"u"})");
  EXPECT_EQ(HideSecrets(R"({"headers":"{\"Token\":\"abc\"}","url":"u"})"), R"({"headers":"***","url":"u"})");
  EXPECT_EQ(HideSecrets(R"({"post_params":"{\"pin\":\"a}b\"}","get_params":"","x":1})"),
            R"({"post_params":"***","get_params":"","x":1})");
  EXPECT_EQ(HideSecrets(R"({"p":"{\"post_params\":\"a=1,\\\"2\",\"x\":2}"})"),
            R"({"p":"{\"post_params\":\"***\",\"x\":2}"})");
  EXPECT_EQ(HideSecrets(R"({"action":"LoginCallback","params":"a,b"})"),
            R"({"action":"LoginCallback","params":"***"})");
  EXPECT_EQ(HideSecrets("title:x, babyID:77, scene:, babyID:, a:1"), "title:x, babyID:***, scene:, babyID:, a:1");
  EXPECT_EQ(HideSecrets("kestrum://account/getBabyID"), "kestrum://account/getBabyID");
}

}  // namespace
}  // namespace Kestrum::Zaziv
