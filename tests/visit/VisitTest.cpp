#include "app-3d/hotfix-core/AppCore.h"
#include "engine/assets/Assets.h"
#include "engine/audio/AudioListener.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/render/RenderPipeline.h"
#include "engine/render/SortingLayers.h"
#include "engine/text/Json.h"
#include "host/stage/Remains.h"
#include "host/stage/Stage.h"
#include "scene-tools/coding-tools/SceneTrans.h"
#include "scene-tools/scroll-panel/TimerSystem.h"
#include "scene-tools/simple-animation/SimpleAnimationDatabase.h"
#include "scripting/quilox/blackboard/BlackboardDomain.h"
#include "scripting/quilox/blackboard/BlackboardMaster.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "services/zqv/cheat/Cheat.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "tests/support/BusyWorkers.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace {

using host::Remains;
using Hotfix::Core::AppCore;
using Kestrum::Nimbo::SubAppSys::SubApp;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using Lines = std::vector<std::string>;

// A phone with games on it, and the host app's part in a visit.
class VisitTest : public testing::Test {
 protected:
  VisitTest() {
    Install("isle", "beach.scene");
    Install("reef", "cave.scene");
    stage.Start();
    loop.Step();
  }

  std::string GetPath(const std::string& game, const std::string& file = "") {
    return rt::Path::Combine(stage.GetStorage(), "games", game, file);
  }
  void Install(const std::string& game, const std::string& scene) {
    const std::string built = rt::Path::Combine(GetBuiltGames(), game);
    rt::Directory::Delete(GetPath(game));
    rt::Directory::Create(GetPath(game));
    for (const std::string& file : rt::Directory::GetFiles(built))
      rt::File::Copy(file, GetPath(game, rt::Path::GetFileName(file)));
    rt::File::WriteAllBytes(GetPath(game, "hotfix.dll.bytes"), ReadGame(game));
    rt::File::WriteAllText(GetPath(game, "app.struct.json"), R"({"appId":")" + game + R"("})");
    rt::File::WriteAllText(GetPath(game, "app.version.json"), R"({"version":"1.2.0","revision":"7"})");
    rt::File::WriteAllText(GetPath(game, "app.settings.json"),
                           R"({"entries":[{"label":"Home","resKey":")" + scene + R"("}]})");
  }

  void Load(const std::string& game, const std::string& params = R"({"ratio":1e-05,"CheatEnabled":true})") {
    loop.Pass(1.1);  // no second tap
    stage.GetHost().ClearCalls();
    using Values = rt::OrderedMap<std::string, rt::Box>;
    std::vector<rt::Box> folders;
    for (const char* other : {"isle", "reef"})
      folders.push_back(Values{{"ident", std::string(other)}, {"pkgPath", GetPath(other)}});
    rt::ScriptedHost::SendAction("LoadGame", rt::ToJson(Values{{"ident", game},
                                                               {"packType", std::string("2")},
                                                               {"subpkgPath", GetPath(game)},
                                                               {"params", params},
                                                               {"pkgPaths", folders}}));
  }
  [[nodiscard]] bool RunUntilHeard(const std::string& start) {
    return loop.RunUntil([&] {
      return std::ranges::any_of(stage.GetHost().GetMilestones(),
                                 [&](const std::string& text) { return text.starts_with(start); });
    });
  }
  [[nodiscard]] bool RunUntilStatus(const std::string& status) {
    return loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), status) > 0; });
  }
  // What the host has heard, without the times.
  Lines GetMilestones() {
    Lines milestones = stage.GetHost().GetMilestones();
    for (std::string& text : milestones) {
      const size_t comma = text.rfind(", ");
      if (text.find("AppStartup.Step") != text.npos && text.ends_with("ms")) text.replace(comma, text.npos, ", done");
    }
    return milestones;
  }

  void Exit() {
    rt::ScriptedHost::SendAction("ExitGame");
    EXPECT_TRUE(RunUntilStatus("100"));
    EXPECT_TRUE(RunUntilHeard("50.900.9999 ExitGame.Over!"));
    loop.Pass(1);
  }
  void Enter(const std::string& game = "isle") {
    Load(game);
    EXPECT_TRUE(RunUntilHeard("20.070.0000 SceneSwitch.Middlewares.Ended | BeforeLoadTarget"));
    loop.Pass(1);
    EXPECT_EQ(stage.GetHost().GetStatuses(), Lines{"1"});
    rt::ScriptedHost::SendAction("StartGame");
    EXPECT_TRUE(RunUntilHeard("20.999.9999 AppLauncher.LoadSubApp.OK"));
    loop.Pass(1);
  }
  void Play() {
    Enter();
    Exit();
    // Loaded, started, on its home page, under the welcome overlay, gone.
    EXPECT_EQ(stage.GetHost().GetStatuses(), (Lines{"1", "2", "6", "5", "100"}));
  }
  // The statuses that the host hears when the child goes on to another game.
  Lines GoTo(const std::string& game, rt::Action<> launch) {
    stage.GetHost().ClearCalls();
    launch();
    EXPECT_TRUE(loop.RunUntil([&] {
      const auto& current = SubAppSystem::GetCurrentSubApp();
      return current && current->GetAppId() == game && current->GetState() == SubApp::StateValue::Running;
    }));
    loop.Pass(1);
    return stage.GetHost().GetStatuses();
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage{{}};
};

TEST_F(VisitTest, LoadedAnimationsAndRunningTimersEndWithTheVisit) {
  Play();
  const Remains before;
  Enter();
  Kestrum::Nimbo::SimpleAnim::SimpleAnimationDatabase::Load(R"([{"name": "Hop"}])", "isle");
  Kestrum::Nimbo::ScrollPanel::TimerSystem::FrameLoop([] {});
  Exit();
  EXPECT_EQ(Remains(), before);
}

TEST_F(VisitTest, TheSecondVisitIsLikeTheFirst) {
  Play();
  const Remains first;
  const Lines milestones = GetMilestones();
  EXPECT_EQ(milestones.front(), "20.010.0100 LoadGame.Enter");
  EXPECT_EQ(milestones.back(), "50.900.9999 ExitGame.Over!");
  EXPECT_EQ(first.modules, 1u);
  EXPECT_EQ(first.mappedCode, 0);
  EXPECT_FALSE(rt::Assets::GetBundleLoader());
  EXPECT_EQ(first.sceneObjects, Lines{"NativePluginEventHandler"});
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
  EXPECT_EQ(std::ranges::count(log.Lines(), "the isle is seen"), 1);
  EXPECT_EQ(std::ranges::count(log.Lines(), "the isle sinks"), 1);
  EXPECT_EQ(std::ranges::count(log.Lines(), "StowbinCleaner.Cleanup end"), 1);

  Play();
  EXPECT_EQ(GetMilestones(), milestones);
  EXPECT_EQ(Remains(), first);
}

TEST_F(VisitTest, AGameThatAsksForThePipelineIsDrawnByItAndTakesItAlong) {
  rt::File::WriteAllText(GetPath("reef", "launchOptions.json"), R"({"render_pipeline":true})");
  auto countPassesOfACamera = [&] {
    auto eye = rt::New<rt::SceneObject>("eye");
    eye->AddComponent<rt::Camera>()->SetRect({0, 0, 0.5f, 1});
    loop.Pass(0.1);
    const auto samples = rt::RenderLoop::GetCommands().Find<rt::command::BeginSample>();
    return std::ranges::count(samples, "Final Pass", &rt::command::BeginSample::name);
  };
  std::optional<Remains> first;
  for (int visit = 0; visit < 2; ++visit) {
    Enter("reef");
    EXPECT_EQ(countPassesOfACamera(), 1);
    Exit();
    EXPECT_TRUE(rt::RenderLoop::GetDefaultPipeline().IsNull());
    Enter("isle");
    EXPECT_EQ(countPassesOfACamera(), 0);
    Exit();
    if (!first) first.emplace();
  }
  EXPECT_EQ(Remains(), *first);
  EXPECT_FALSE(log.Contains("Not find valid global settings."));
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
}

// Its own instruction counts up a variable of its scene's blackboard, and listens to the bus.
TEST_F(VisitTest, AScriptedGameRunsAlikeEachTimeAndLeavesNothing) {
  Install("grove", "glade.scene");
  auto expectPlayed = [&](int times) {
    EXPECT_EQ(std::ranges::count(log.Lines(), "the grove has 7 trees"), times);
    ASSERT_TRUE(Quillfox::BlackboardDomain::GetCurrent());
    EXPECT_TRUE(Quillfox::BlackboardDomain::GetCurrent()->GetLongTerm());
    EXPECT_EQ(Quillfox::BlackboardDomain::GetCurrent()->GetCurrentScene(), Quillfox::BlackboardMaster::Get("glade"));
    EXPECT_EQ(Quillfox::LogicUnitMaster::GetAll("planting").size(), 1u);
  };
  std::optional<Remains> first;
  for (int visit = 0; visit < 2; ++visit) {
    log.Clear();
    Enter("grove");
    expectPlayed(1);
    GoTo("reef", [] { SubAppSystem::Launch("reef"); });
    GoTo("grove", [] { SubAppSystem::Launch("grove"); });
    expectPlayed(2);
    Exit();
    EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
    EXPECT_EQ(Remains().mappedCode, 0);
    EXPECT_EQ(Remains().sceneObjects, Lines{"NativePluginEventHandler"});
    EXPECT_EQ(Quillfox::SignalBus::CountNodes(), 0u);
    EXPECT_FALSE(Quillfox::BlackboardDomain::GetCurrent());
    if (first) EXPECT_EQ(Remains(), *first);
    first = Remains();
  }
}

TEST_F(VisitTest, AVariableOutlivesTheGameThatFirstListenedToIt) {
  Install("grove", "glade.scene");
  Enter("grove");
  EXPECT_TRUE(log.Contains("a leaf falls"));
  auto fence = Quillfox::BlackboardMaster::Get("glade")->GetVariable<Quillfox::RectRef>("fence");
  Exit();
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
  EXPECT_EQ(Remains().mappedCode, 0);
  int heard = 0;
  fence->GetOnValueChanged()->AddListener([&](rt::Rect) { ++heard; });
  fence->SetValue({1, 2, 3, 4});
  EXPECT_EQ(heard, 1);
}

// One that is built as games are, with windows, texts, saves and a way to start.
TEST_F(VisitTest, AWholeGameLeavesNothing) {
  Install("meadow", "field.scene");
  std::optional<Remains> first;
  for (int visit = 0; visit < 2; ++visit) {
    log.Clear();
    Enter("meadow");
    for (const char* window : {"basket", "tip"}) {
      EXPECT_TRUE(ZQV::Cast::TrySend("meadow", window));
      loop.Pass(1);
    }
    EXPECT_TRUE(log.Contains("picked 3"));
    int below = rt::SortingLayers::GetOrder(0);
    for (int layer :
         {AppCore::GetBottomSortingLayerID(), AppCore::GetFullSortingLayerID(), AppCore::GetWindowSortingLayerID(),
          AppCore::GetPopupSortingLayerID(), AppCore::GetGuideSortingLayerID(), AppCore::GetToastSortingLayerID(),
          AppCore::GetSystemSortingLayerID(), AppCore::GetLoadingSortingLayerID(), AppCore::GetTopSortingLayerID()})
      EXPECT_EQ(rt::SortingLayers::GetOrder(layer), ++below);
    Exit();
    EXPECT_TRUE(log.Contains("purse goes with 3"));
    if (first) EXPECT_EQ(Remains(), *first);
    first = Remains();
  }
  EXPECT_EQ(first->modules, 1u);
  EXPECT_EQ(first->mappedCode, 0);
}

// The phone is so slow that the child has left before the window's content has come.
TEST_F(VisitTest, AWindowThatIsStillBeingLoadedHoldsNoGame) {
  Install("meadow", "field.scene");
  Enter("meadow");
  {
    const test::BusyWorkers busy;
    EXPECT_TRUE(ZQV::Cast::TrySend("meadow", "tip"));
    rt::ScriptedHost::SendAction("ExitGame");
    loop.Pass(5);
    EXPECT_EQ(rt::Module::All().size(), 1u);
  }
  EXPECT_TRUE(RunUntilHeard("50.900.9999 ExitGame.Over!"));
  EXPECT_FALSE(log.Contains("Failed to unload assembly"));
  loop.Pass(1);

  Enter("meadow");
  EXPECT_TRUE(ZQV::Cast::TrySend("meadow", "tip"));
  EXPECT_TRUE(loop.RunUntil([] { return bool(rt::SceneObject::Find("/UI_Root/Container/PopupLayer/UI_Pop_Tip")); }));
  Exit();
}

TEST_F(VisitTest, AScreenThatAGameHasClosedDoesNotCoverTheNext) {
  Enter();
  Kestrum::Brio::Lib::SceneTrans::Shrink();
  loop.Pass(1);
  EXPECT_TRUE(rt::SceneObject::Find("(SceneTrans)"));
  GoTo("reef", [] { SubAppSystem::Launch("reef"); });
  EXPECT_FALSE(rt::SceneObject::Find("(SceneTrans)"));
  Exit();
}

TEST_F(VisitTest, TheHostHearsOfAGameThatCannotRun) {
  Play();
  const Remains clean;
  const std::vector<uint8_t> withoutEntryClass = ReadGame("reef");
  struct {
    const char* file;
    std::string text;
  } cases[] = {{"hotfix.dll.bytes", "no code"},
               {"hotfix.dll.bytes", {withoutEntryClass.begin(), withoutEntryClass.end()}},
               {"app.settings.json", R"({"entries":[{"label":"Moon","resKey":"moon.scene"}]})"},
               {"app.settings.json", R"({"ignorePairs":[]})"},
               {"app.settings.json", "["},
               {"integrity.dat", R"({"default":"!","code":"C2"})"}};
  for (const auto& damage : cases) {
    SCOPED_TRACE(damage.file + damage.text.substr(0, 40));
    rt::File::WriteAllText(GetPath("isle", damage.file), damage.text);
    Load("isle");
    rt::ScriptedHost::SendAction("StartGame");
    EXPECT_TRUE(RunUntilStatus("404"));
    Exit();
    EXPECT_EQ(stage.GetHost().GetStatuses(), (Lines{"1", "404", "100"}));

    Install("isle", "beach.scene");
    Play();
    EXPECT_EQ(Remains(), clean);
  }
}

TEST_F(VisitTest, ABrokenServiceDoesNotKeepTheGameAway) {
  rt::File::WriteAllText(GetPath("isle", "daemon.dll.bytes"), "no code");
  Play();
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
}

TEST_F(VisitTest, AServiceThatNeverGetsReadyDoesNotHoldTheChild) {
  Play();
  const Remains clean;
  rt::File::WriteAllBytes(GetPath("isle", "daemon.dll.bytes"), ReadGame("lighthouse"));
  Load("isle");
  EXPECT_TRUE(RunUntilHeard("20.030.2300 AppStartup.Step"));
  loop.Pass(1);
  Exit();
  // It goes before another game comes.
  Enter("reef");
  Exit();
  EXPECT_EQ(Remains(), clean);
}

TEST_F(VisitTest, WhatAChildLeavesUnsavedDoesNotBecomeTheNextOnes) {
  const std::string knowsChildren = R"({"SupportBabyID":true})";
  auto saves = [&](const char* child) {
    return rt::File::Exists(rt::Path::Combine(rt::AppFolders::GetPersistentData(), child, "appdata/.nimbo.zqvd"));
  };
  stage.GetHost().Answer("account/getBabyID", "ann");
  Load("isle", knowsChildren);
  EXPECT_TRUE(RunUntilHeard("20.030.2300 AppStartup.Step"));
  Exit();
  EXPECT_TRUE(saves("ann"));
  stage.GetHost().Answer("account/getBabyID", "ben");
  Load("isle", knowsChildren);
  EXPECT_TRUE(RunUntilHeard("20.030.1010 AppStartup.Procedure"));
  EXPECT_FALSE(saves("ben"));
  Exit();
}

TEST_F(VisitTest, TheChildMayLeaveAtAnyMoment) {
  Play();
  const Remains clean;
  for (int frames : {0, 1, 2, 3, 5, 8, 12, 20}) {
    SCOPED_TRACE(frames);
    Load("isle");
    for (int i = 0; i < frames; ++i) loop.StepWithWorkers();
    Exit();
    Play();
    EXPECT_EQ(Remains(), clean);
  }
}

TEST_F(VisitTest, TheHostAndTheTestersAreHeardAfterAChangeOfGames) {
  rt::Application::Get().isDebugBuild = true;
  Enter();
  GoTo("reef", [] { SubAppSystem::Launch("reef"); });
  const rt::Screen screen = rt::Screen::Get();
  rt::ScriptedHost::SendMessage("CommonCallback", "ScreenUpdate", R"({"screenWidth":2340,"screenHeight":1080})");
  EXPECT_EQ(rt::Screen::Get().width, 2340);
  rt::Screen::Get() = screen;
  EXPECT_EQ(GoTo("isle", [] { EXPECT_TRUE(ZQV::Cheat::GetGroupNIMBO()->Invoke("返回主体子包")); }), (Lines{"6", "5"}));
  Exit();
  rt::Application::Get().isDebugBuild = false;
}

TEST_F(VisitTest, TheChildGoesFromGameToGame) {
  std::optional<Remains> first;
  for (int visit = 0; visit < 2; ++visit) {
    Enter();
    // The overlay goes, and the home page; then they are back.
    EXPECT_EQ(GoTo("reef", [] { SubAppSystem::Launch("reef"); }), (Lines{"4", "3"}));
    EXPECT_EQ(GoTo("isle", [] { SubAppSystem::Launch("isle"); }), (Lines{"6", "5"}));

    // A game that the host opens on its own.
    const SubAppSystem::RelationPaths paths = {{"isle", GetPath("isle")}};
    EXPECT_EQ(GoTo("reef", [&] { SubAppSystem::LaunchCustom("reef", GetPath("reef"), paths); }),
              (Lines{"4", "3", "3"}));
    EXPECT_EQ(stage.GetHost().GetCalls("game/embedGameStatus"), Lines{R"({"value":"3"})"});
    float quietest = 1;
    rt::MainLoop::AddLast(rt::MainLoop::kUpdate,
                          {"Ear", [&] { quietest = std::min(quietest, rt::AudioListener::GetVolume()); }});
    EXPECT_EQ(GoTo("isle", [] { SubAppSystem::Launch("isle"); }), (Lines{"6", "6", "5"}));
    rt::MainLoop::Remove(rt::MainLoop::kUpdate, "Ear");
    EXPECT_TRUE(quietest == 0 && rt::AudioListener::GetVolume() == 1) << "silent while it is left";
    EXPECT_EQ(stage.GetHost().GetCalls("game/embedGameStatus"), Lines{R"({"value":"10"})"});
    Exit();
    if (first) EXPECT_EQ(Remains(), *first);
    first = Remains();
  }
}

}  // namespace
