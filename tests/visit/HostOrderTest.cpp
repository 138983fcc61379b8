#include <random>

#include "engine/audio/AudioOutput.h"
#include "engine/device/Application.h"
#include "host/stage/Remains.h"
#include "host/stage/Visit.h"
#include "sub-apps/script-engine/HybridScriptEngine.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

// The host's messages in any order and at any moment. The suite plays a few scripts; KESTRUM_SWEEP=0-3110 plays
// all that there are and a smaller range its share of them, with pauses that --gtest_random_seed settles.
namespace {

using Kestrum::Nimbo::ScriptEngine::HybridScriptEngine;
using Kestrum::Nimbo::SubAppSys::SubApp;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using host::Remains;

enum Move { kHall, kPond, kStart, kExit, kPause, kSwitch, kMoves };
constexpr const char* kMoveNames[] = {"kHall", "kPond", "kStart", "kExit", "kPause", "kSwitch"};
constexpr int kMany = 70;  // frames: more than the second in which another load is one tap too many

struct Step {
  Move move;
  int frames = 0;  // until the next one
};
struct Script {
  bool hallRuns;  // when it begins
  std::vector<Step> steps;
};

class HostOrderTest : public testing::Test {
 protected:
  HostOrderTest() {
    stage.Start();
    loop.Step();
    stage.GetHost().ClearCalls();
    // The first switch loads what is kept for the life of the app.
    EnterTheHall();
    Make(kSwitch);
    Settle();
    Leave();
    VisitTheHall();
    loop.Step(10);  // whatever an exit left waiting would be gone by now, and shows after the next ones
    clean = Remains();
  }

  void Play(const Script& script) {
    std::string text = script.hallRuns ? "in the hall:" : "idle:";
    for (auto [move, frames] : script.steps)
      text += std::string(" {") + kMoveNames[move] + ", " + std::to_string(frames) + "}";
    SCOPED_TRACE(text);
    log.Clear();
    if (script.hallRuns) EnterTheHall();
    for (auto [move, frames] : script.steps) {
      Make(move);
      for (int i = 0; i < frames; ++i) RunFrame();
    }
    if (paused) Make(kPause);
    Settle();
    Leave();
    VisitTheHall();
    EXPECT_EQ(Remains(), *clean);
    // A switch that an exit breaks off logs its cancellation.
    for (const std::string& line : log.Lines(rt::LogType::Exception))
      EXPECT_TRUE(line.starts_with("OperationCanceledException")) << line;
  }

  // Whether each unload looks through the whole heap for addresses of the game, which takes most of a script's time.
  bool searchesMemory = true;

 private:
  void Make(Move move) {
    switch (move) {
      case kHall:
      case kPond:
        return Load(move == kHall ? "hall" : "pond");
      case kStart:
        // One that comes while nothing is asked for may be kept for the next load, or dropped.
        mayStart = true;
        mustStart = !game.empty();
        rt::ScriptedHost::SendAction("StartGame");
        break;
      case kExit:
        ++exits;
        game.clear();
        mayStart = mustStart = false;
        rt::ScriptedHost::SendAction("ExitGame");
        break;
      case kPause:
        return rt::Application::SetPaused(paused = !paused);
      default:
        if (!started || !Runs(game)) return;
        game = game == "hall" ? "pond" : "hall";
        SubAppSystem::Launch(game);
    }
    Listen();
  }

  void Load(const std::string& id) {
    rt::ScriptedHost::SendAction("LoadGame", stage.WriteLoadMessage(id));
    if (!stage.GetHost().GetMilestones().back().starts_with("20.010.0200 LoadGame.Quickly")) {
      if (!game.empty()) mayStart = false;
      game = id;
      loaded = started = mustStart = false;
    }
    Listen();
  }

  // Every status has to fit what the host sent last.
  void Listen() {
    // The app sets this anew at each start.
    if (!searchesMemory) HybridScriptEngine::SetUnloadValidation(false);
    for (const std::string& status : stage.GetHost().GetStatuses()) {
      if (status == "100")
        EXPECT_GE(--exits, 0);
      else if (status == "1")
        EXPECT_TRUE(!game.empty() && !std::exchange(loaded, true) && exits == 0) << "loaded";
      else if (status == "2")
        EXPECT_TRUE(!game.empty() && loaded && mayStart && !std::exchange(started, true)) << "started";
      else
        EXPECT_TRUE(status != "404" && (started || status == "3" || status == "4")) << status;
    }
    stage.GetHost().ClearCalls();
  }

  void RunFrame() {
    loop.StepWithWorkers();
    Listen();
  }
  template <class F>
  bool RunUntil(F isOver) {
    return loop.RunUntil([&] { return Listen(), isOver(); });
  }
  static bool Runs(const std::string& id) {
    const auto& current = SubAppSystem::GetCurrentSubApp();
    return current && current->GetAppId() == id && current->GetState() == SubApp::StateValue::Running &&
           !ZQV::Scene::HasSession();
  }
  // What the host asked for last comes true.
  void Settle() {
    EXPECT_TRUE(RunUntil([&] { return exits == 0 && (game.empty() || loaded); }));
    if (mustStart) EXPECT_TRUE(RunUntil([&] { return started && Runs(game); }));
    // Long enough for a load that should not come.
    for (int i = 0; i < 11; ++i) loop.Step(0.1);
    Listen();
  }
  void EnterTheHall() {
    Make(kHall);
    Make(kStart);
    Settle();
  }
  void Leave() {
    Make(kExit);
    Settle();
  }
  void VisitTheHall() {
    EnterTheHall();
    const auto voices = rt::AudioOutput::GetVoiceCount();
    host::Visit(
        stage, [&] { RunFrame(); }, nullptr)
        .Touch("/Friends/Bunny");
    EXPECT_TRUE(RunUntil([&] { return rt::AudioOutput::GetVoiceCount() > voices; })) << "the bunny answers";
    Leave();
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage{{.games = GetBuiltGames(), .installed = {"hall", "pond"}, .cheats = true}};
  std::optional<Remains> clean;

  // The host's view: the game that it has asked for, what it has sent, and what it has heard since.
  std::string game;
  bool mayStart = false, mustStart = false, paused = false;
  bool loaded = false, started = false;
  int exits = 0;  // that are not answered yet
};

TEST_F(HostOrderTest, MessagesThatOverlap) {
  const Script scripts[] = {
      {true, {{kPond}, {kStart}}},        {true, {{kPond, 1}, {kExit}}},   {true, {{kPond, 30}, {kExit}}},
      {false, {{kHall, kMany}, {kExit}}}, {true, {{kSwitch, 5}, {kExit}}}, {true, {{kSwitch, 34}, {kHall}}},
  };
  for (const Script& script : scripts) Play(script);
}

TEST_F(HostOrderTest, AnyFourMessages) {
  std::vector<Script> scripts = {{false, {}}, {true, {}}};
  for (size_t i = 0; scripts[i].steps.size() < 4; ++i) {
    for (int move = 0; move < kMoves; ++move) {
      Script longer = scripts[i];
      longer.steps.push_back({Move(move)});
      scripts.push_back(longer);
    }
  }
  const char* sweep = std::getenv("KESTRUM_SWEEP");
  std::mt19937 random(sweep ? testing::UnitTest::GetInstance()->random_seed() : 13);
  std::ranges::shuffle(scripts, random);
  for (Script& script : scripts) {
    for (Step& step : script.steps) step.frames = std::array{0, 1, int(2 + random() % 40), kMany}[random() % 4];
  }
  size_t first = 0, end = 8;
  if (sweep) ASSERT_EQ(std::sscanf(sweep, "%zu-%zu", &first, &end), 2);
  searchesMemory = false;
  for (size_t i = first; i < end; ++i) {
    SCOPED_TRACE(i);
    Play(scripts.at(i));
    if (HasFailure()) return;
  }
}

}  // namespace
