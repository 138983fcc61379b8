/*
 * Runs logic units through the registry, the runner and the signal bus, and checks what they say
 * and which state they reach. Instructions note their label in a shared list at each evaluation;
 * Heard empties it, and Frames steps the loop and parts the frames by a bar. What a Run says at
 * once therefore stands in the first part of the next Frames. The helpers of the fixture
 * initialise and register a unit, which it needs before the runner can tick it.
 */
#include "engine/device/Application.h"
#include "engine/scene/content/SceneWriter.h"
#include "scripting/quilox/blackboard/BlackboardContainers.h"
#include "scripting/quilox/blackboard/VariablesConfig.h"
#include "scripting/quilox/core/errors/ErrorCollectors.h"
#include "scripting/quilox/core/tests/Scripted.h"
#include "scripting/quilox/logics/CentralizedLogicUnitRunnerScript.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"
#include "scripting/quilox/logics/QuillfoxStartup.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "scripting/quilox/variables/VRef.h"
#include "tests/support/Allocations.h"

namespace script {

using namespace Quillfox;
using enum LogicUnitState;
using rt::New;
using rt::Ref;

// A component whose unit fails to be built.
class BrokenContainer : public NonStandardLogicUnitContainer {
  RT_LOCAL_OBJECT(BrokenContainer, NonStandardLogicUnitContainer)
  Ref<IBasicLogicUnit> GetLogicUnit() const override { return nullptr; }
  void OnInitializeContent(const InitializeContext&, bool) override { throw rt::NotSupportedException("no parts"); }
};

class WatchedUnit : public OneLineInstrLogicUnit, public ITimeSettings {
  RT_LOCAL_OBJECT(WatchedUnit, OneLineInstrLogicUnit, ITimeSettings)
  Ref<ITimeSettings> GetTimeSettings() const override { return const_cast<WatchedUnit*>(this); }
  Ref<TimeWatch> GetWatch() const override { return TimeCtrl::GetWatch("Battle", "hero", false); }
};

class Lamp : public QuiloxBehaviour {
  RT_LOCAL_OBJECT(Lamp, QuiloxBehaviour)
  void OnIntialize() override { throw rt::Exception("no bulb"); }
  void DoEnable() override { heard.push_back("on"); }
};

class LogicUnitTest : public ScriptTest {
 protected:
  template <class T>
  Ref<T> Register(Ref<T> unit) {
    unit->Initialize(ctx, false);
    LogicUnitMaster::Register(unit, ctx, true);
    return unit;
  }
  // The fields are filled before Register, since SetInstructions initialises nothing and leaves
  // that to the unit's Initialize.
  Ref<SimpleLogicUnit> Simple(std::vector<Ref<Instruction>> instructions, bool loops = false) {
    auto unit = New<SimpleLogicUnit>();
    unit->loop = loops;
    unit->SetInstructions(std::move(instructions));
    return Register(unit);
  }
  Ref<OneLineInstrLogicUnit> OneLine(Ref<Instruction> instruction, bool loops = false) {
    auto unit = New<OneLineInstrLogicUnit>();
    unit->loop = loops;
    unit->instruction = instruction;
    return Register(unit);
  }
  // The + matches any id, so one subscription hears all units. In
  // Quilox/LogicUnit/door/StateChange, segment 2, counted from 0, is door and must agree with the
  // signal.
  void HearStates() {
    SignalBus::ProbeWeak<LogicUnitStateChangeSignal>(
        "Quilox/LogicUnit/+/StateChange", root,
        [](const SignalTopicInfo& topic, const LogicUnitStateChangeSignal& signal) {
          EXPECT_EQ(topic.GetSegment(2), signal.Id);
          heard.push_back(rt::EnumName(signal.State));
        });
  }
  static size_t CountUnits() { return LogicUnitMaster::GetRunnerScript()->CountUnits(); }

  Ref<rt::SceneObject> root = New<rt::SceneObject>("Root");
  InitializeContext ctx{root, CentralErrorProcessor::CreateCollector(root)};
};

std::string Door(const std::string& containerFields = "", const std::string& unitFields = "") {
  return R"(object Door
  Quillfox.SimpleLogicContainer
    )" + containerFields +
         R"(
    _logicUnit:
      )" +
         unitFields + R"(
      _useRandomId: false
      _id: door
      _instructions:
        - !script.IN_Say {label: a waits: 1}
        - !script.IN_Say {label: b waits: 2}
        - !script.IN_Say {label: c}
)";
}

// a waits 1 and is evaluated twice, b waits 2 and is evaluated three times. The first frame ends a
// and begins b in the same tick. Disabling only pauses, so enabling says the second b at once, and
// the next frame says the third b and then c.
TEST_F(LogicUnitTest, AnAuthoredSequenceFollowsItsComponent) {
  auto door = Load(Door());
  auto container = door->GetComponent<SimpleLogicContainer>();
  EXPECT_EQ(ILogicUnitContainerExtensions::GetIdString(container), "SimpleLogicUnit (door)");
  EXPECT_EQ(Heard(), "a");
  EXPECT_EQ(Frames(1), "a b");
  door->SetActive(false);
  EXPECT_EQ(Frames(2), "|");
  door->SetActive(true);
  EXPECT_EQ(Heard(), "b");
  EXPECT_EQ(Frames(2), "b c|");
  Ref<IBasicLogicUnit> unit = LogicUnitMaster::Get("door");
  EXPECT_EQ(unit->GetState(), Ready);

  auto again = Load(rt::SceneWriter(nullptr).WriteObjects(std::vector{door}));
  EXPECT_EQ(Heard(), "a");
  EXPECT_EQ(LogicUnitMaster::GetAll("door").size(), 2u);
  rt::DestroyImmediate(again);
  rt::DestroyImmediate(door);
  EXPECT_EQ(unit->GetState(), Destroyed);
  EXPECT_EQ(CountUnits(), 0u);
  EXPECT_FALSE(LogicUnitMaster::Get("door"));
  EXPECT_EQ(CentralErrorProcessor::GetAllCollectors().size(), 1u);
  EXPECT_EQ(LogicUnitMaster::CountIds(), 0u);
  EXPECT_EQ(log.Lines(), std::vector<std::string>{});
}

// The bars in expected part the four stages. With Parallel, loading says a b c and the frame a b,
// which ends a; enabling says b for the third and last time, and the last frame says nothing.
TEST_F(LogicUnitTest, TheSettingsSayWhenAndHowItPlays) {
  struct Case {
    const char *container, *unit, *expected;
  };
  // On loading; in a frame; on being disabled and enabled; in another frame.
  for (const Case& each :
       {Case{"restartOnPlay: true", "", "a|a b|a|a b"}, Case{"stopOnDisable: true", "", "a|a b|a|a b"},
        Case{"playOnEnable: false\n    playOnStart: true", "", "|a a b||"},  // meant so: see docs/scripting.md

        Case{"", "playMode: Parallel", "a b c|a b|b|"}, Case{"", "_tickMode: 3", "a||a b|"}}) {
    auto door = Load(Door(each.container, each.unit));
    std::string said = Heard() + "|";
    said += Frames(1) + "|";
    door->SetActive(false);
    door->SetActive(true);
    said += Heard() + "|";
    EXPECT_EQ(said + Frames(1), each.expected) << each.container << each.unit;
    rt::DestroyImmediate(door);
  }
  EXPECT_EQ(log.Lines(), std::vector<std::string>{});
}

TEST_F(LogicUnitTest, FaultsOfContentAreNamedWithTheirPlace) {
  Load(rt::Replace(rt::Replace(Door(), "IN_Say {label: c}", "IN_Sing"), "waits: 2", "wait: 2"));
  EXPECT_EQ(CountLogged("test.scene:10"), 1) << log.Lines().at(0);
  EXPECT_EQ(CountLogged("test.scene:11"), 1);

  root->AddComponent<BrokenContainer>();
  EXPECT_EQ(CountLogged("EX: [NotSupportedException] no parts\nCOMP: Root\n"), 1);
}

// The first three loads pass, because in each pair at least one side still allows duplicates. The
// fourth is strict and meets the strict second, so it is logged and the count stays at 3.
TEST_F(LogicUnitTest, ADuplicateIdIsRefusedWhenBothSidesForbidIt) {
  const std::string strict = Door("", "allowDuplicateId: false");
  for (const std::string& text : {Door(), strict, Door()}) Load(text);
  EXPECT_TRUE(log.Lines().empty());
  Load(strict);
  EXPECT_EQ(CountLogged("duplicate id: door, root: Door"), 1);
  EXPECT_EQ(LogicUnitMaster::GetAll("door").size(), 3u);
}

// Calls that change nothing stay silent: Run before initialising, Initialize with only the
// essentials, Pause and Stop while Ready, and whatever follows the first Dispose. Run alone gives
// Running, Stopped and Ready, since the first tick comes within Run and a passive unit stops in
// it.
TEST_F(LogicUnitTest, AnnouncesEveryChangeOfState) {
  HearStates();
  auto unit = New<PassiveLogicUnit>();
  unit->Run();
  unit->Initialize({}, false);
  EXPECT_EQ(CountLogged("ctx is invalid"), 1);
  unit->Initialize(ctx, true);
  EXPECT_EQ(Heard(), "");
  unit->Initialize(ctx, false);
  EXPECT_EQ(unit->GetId().size(), 32u);
  unit->Pause();
  unit->Stop();
  unit->Run();
  unit->Dispose();
  unit->Dispose();
  unit->Run();
  EXPECT_EQ(Heard(), "Ready Running Stopped Ready Destroyed");
}

// The first run takes the failure for an end and goes on to b, the second stops at a. An exception
// stops the unit even without stopOnFailed, yet it can be run again. The count must equal run: one
// error for each run, none from the frames after it.
TEST_F(LogicUnitTest, AFailureMayStopItAndAnErrorDoesEachTime) {
  auto a = New<IN_Say>("a");
  auto unit = Simple({a, New<IN_Say>("b")});
  EXPECT_THROW(unit->AddInstruction(a), rt::ArgumentException);
  a->result = EvalResult::Failed;
  unit->Run();
  unit->stopOnFailed = true;
  unit->Run();
  EXPECT_EQ(Heard(), "a b a");

  unit->stopOnFailed = false;
  a->throws = true;
  for (int run = 1; run <= 2; ++run) {
    unit->Run();
    EXPECT_EQ(Frames(2), "a|");
    EXPECT_EQ(unit->GetState(), ErrorEncountered);
    EXPECT_EQ(
        CountLogged("a broke\nIN: IN_Say\nLU: SimpleLogicUnit (SimpleLogicUnit," + unit->GetId() + ")\nROOT: Root\n"),
        run);
  }
}

// d waits 1, so a pass takes two evaluations: Run says the first, then each frame ends one pass
// and begins the next, which gives d d. The instant loops must not begin again in the tick that
// ended them, or that tick would never end.
TEST_F(LogicUnitTest, ALoopOfInstantsMakesOnePassInATick) {
  auto simple = Simple({New<IN_Say>("a"), New<IN_Say>("b")}, true);
  auto instant = OneLine(New<IN_Say>("c"), true), slow = OneLine(New<IN_Say>("d", 1), true);
  Simple({}, true)->Run();
  for (auto [unit, expected] :
       {std::pair<Ref<LogicUnitBase>, const char*>{simple, "a b|a b|a b"}, {instant, "c|c|c"}, {slow, "d|d d|d d"}}) {
    unit->Run();
    std::string first = Heard();
    EXPECT_EQ(first + "|" + Frames(2), expected);
    unit->Stop();
  }
}

TEST_F(LogicUnitTest, ABrokenListenerStopsNoScript) {
  auto fail = [](const SignalTopicInfo&) { throw rt::InvalidOperationException("no label"); };
  for (const char* topic : {"Quilox/LogicUnit/+/StateChange", "Quilox/Blackboard/+/VariableChanged"})
    SignalBus::ProbeWeak(topic, root, fail);
  auto board = root->AddComponent<SimplyBlackboard>()->GetBlackboard();
  board->Share("coins", VRef::Basic::Int(0));
  auto pay = New<IN_Say>("pay");
  // The change is made during the evaluation, so the listener throws while the instruction is
  // still at work, and b must be said all the same.
  pay->onEvaluate = [&] { board->Set<int>("coins", 1); };
  auto unit = Simple({pay, New<IN_Say>("b", 1)});
  unit->Run();
  EXPECT_EQ(Frames(2), "pay b b|");
  EXPECT_EQ(unit->GetState(), Ready);
  EXPECT_EQ(CountLogged("no label"), 5) << "initialised, run, paid, stopped and ready";
}

// Meant so, as docs/scripting.md says.
TEST_F(LogicUnitTest, ALoopWaitsForWhatItMisses) {
  // A looping unit is not stopped by an exception, as a single run is: once the cause is removed
  // after 200 frames, it says a again without a new Run.
  for (bool isOneLine : {true, false}) {
    auto say = New<IN_Say>("a");
    Ref<LogicUnitBase> unit = isOneLine ? Ref<LogicUnitBase>(OneLine(say, true)) : Simple({say}, true);
    say->throws = true;
    unit->Run();
    Frames(200);
    say->throws = false;
    EXPECT_EQ(Frames(2), "a|a");
    unit->Stop();
  }
}

TEST_F(LogicUnitTest, SurvivesEveryCommandFromInsideItself) {
  using Command = std::function<void(LogicUnitBase&)>;
  const std::pair<Command, std::optional<LogicUnitState>> commands[] = {
      {[](auto& unit) { unit.Stop(); }, Ready},
      {[](auto& unit) { unit.Pause(); }, std::nullopt},
      {[](auto& unit) { unit.Stop(), unit.Run(); }, std::nullopt},
      {[](auto& unit) { unit.Pause(), unit.Run(); }, std::nullopt},
      {[](auto& unit) { unit.ReInitialize({true}); }, std::nullopt},
      {[](auto& unit) { unit.Dispose(); }, Destroyed},
      {[](auto& unit) { LogicUnitMaster::Unregister(&unit, true); }, Destroyed},
      {[](auto& unit) { Util::Cleanup(), LogicUnitMaster::Cleanup(); }, std::nullopt},
  };
  for (auto& [command, expected] : commands) {
    // The bits of variant choose the case: 1 loops, 2 takes the one-line unit, 4 holds the command
    // back until a frame, and the rest is the place, from evaluation, end and prewarm to the state
    // signal. So 13, which is 8 + 4 + 1, is a looping sequence that gets its command in a frame,
    // at the end of a.
    for (int variant = 0; variant < 32; ++variant) {
      bool loops = variant & 1, isOneLine = variant & 2, inAFrame = variant & 4;
      int place = variant / 8;
      auto say = New<IN_Say>("a", inAFrame);
      Ref<LogicUnitBase> unit =
          isOneLine ? Ref<LogicUnitBase>(OneLine(say, loops)) : Simple({New<IN_Say>("b"), say}, loops);
      // Only the registry and the runner keep the unit, and only the unit its instruction.
      bool isArmed = !inAFrame;
      rt::WeakRef seen(unit);
      // The unit holds the instruction and the instruction holds this function, so a Ref here
      // would close a cycle and keep the unit alive.
      auto act = [&, raw = unit.Get()] {
        if (isArmed) command(*raw);
      };
      auto listener = New<Plainkit::SimpleDestroyable>();
      if (place == 3)
        SignalBus::Probe(LogicUnitStateChangeSignal::BuildTopic(unit->GetId()), listener, [&] {
          // Disarmed before the command runs, since the command may change the state itself and so
          // call this listener again from within.
          if (std::exchange(isArmed, false)) command(*seen.Lock());
        });
      else
        (place == 0 ? say->onEvaluate : place == 1 ? say->onEnd : say->onPrewarm) = act;
      say = nullptr;
      // The temporary keeps the unit until Run returns. During the frames the test has no strong
      // reference, so a command may end the unit's life in the middle of its own tick.
      std::exchange(unit, nullptr)->Run();
      isArmed = true;
      Frames(3);
      unit = seen.Lock();
      if (expected && place < 2 && unit) EXPECT_EQ(unit->GetState(), *expected) << variant;
      isArmed = false;
      listener->Dispose();
      LogicUnitMaster::Unregister(unit, true);
    }
  }
  EXPECT_EQ(log.Lines(), std::vector<std::string>{});
}

TEST_F(LogicUnitTest, TheRunnerTicksEachInItsPhase) {
  std::map<std::string, Ref<IN_Say>> says;
  std::map<std::string, Ref<OneLineInstrLogicUnit>> units;
  for (const char* name : {"late", "z", "y", "x", "step"})
    (units[name] = OneLine(says[name] = New<IN_Say>(name, 99)))->Run();
  units["late"]->SetTickMode(LogicUnitTickMode::Late);
  units["step"]->SetTickMode(LogicUnitTickMode::PhysicsStep);
  rt::Time::SetPhysicsStep(0.125);
  Heard();
  // A frame lasts 0.25, so the physics step of 0.125 fits in twice. z, y and x were registered in
  // this order and are heard in reverse.
  EXPECT_EQ(Frames(1), "step step x y z late");
  EXPECT_EQ(says["step"]->lastTime, TimeSession(1, 1, 0.125, 0.125));
  EXPECT_EQ(says["x"]->lastTime, TimeSession(1, 1, 0.25, 0.25));

  // Whoever stands behind a removed unit keeps its turn.
  units["step"]->SetTickMode(LogicUnitTickMode::Manual);
  says["y"]->onEvaluate = [&] { LogicUnitMaster::Unregister(units["x"], false); };
  EXPECT_EQ(Frames(2), "x y z late|y z late");
  units["y"]->SetTickMode(LogicUnitTickMode::Late);
  EXPECT_EQ(Frames(1), "z late y");

  auto allocationsInAFrame = [&] {
    heard.reserve(100);
    int64_t before = test_support::CountAllocations();
    loop.Step();
    return test_support::CountAllocations() - before;
  };
  // With the runner off, a step shows what the engine allocates by itself. After each switch the
  // count of one step is dropped, so that one-time allocations stay out. Equal counts then mean
  // that the runner and its units allocate nothing in a frame.
  LogicUnitMaster::GetRunnerScript()->SetEnabled(false);
  allocationsInAFrame();
  int64_t ofTheEngine = allocationsInAFrame();
  LogicUnitMaster::GetRunnerScript()->SetEnabled(true);
  allocationsInAFrame();
  EXPECT_EQ(allocationsInAFrame(), ofTheEngine);

  Heard();
  rt::DestroyImmediate(root);
  EXPECT_EQ(Frames(1), "");
  EXPECT_EQ(CountUnits(), 0u);
  EXPECT_EQ(units["z"]->GetState(), Running);
  LogicUnitMaster::CheckOrphanUnits();
  // Five units were made and x was unregistered, which leaves 4.
  EXPECT_EQ(CountLogged("发现父对象已经删除了的逻辑单元: "), 4);
  EXPECT_GT(LogicUnitMaster::CountIds(), 0u);
  loop.Pass(30);
  EXPECT_EQ(LogicUnitMaster::CountIds(), 0u);
}

TEST_F(LogicUnitTest, AUnitGoesByItsWatchOnceItHasOne) {
  auto unit = New<WatchedUnit>();
  auto say = New<IN_Say>("a", 99);
  unit->instruction = say;
  Register(unit)->Run();
  Frames(1);
  EXPECT_EQ(say->lastTime, TimeSession(1, 1, 0.25, 0.25));
  // From here on the 0.25 of a frame is multiplied by the watch's 2, which gives 0.5, while the
  // unscaled 0.25 stays.
  TimeCtrl::GetWatch("Battle", "hero", true)->timeScale = 2;
  Frames(1);
  EXPECT_EQ(say->lastTime, TimeSession(1, 2, 0.25, 0.5));
}

TEST_F(LogicUnitTest, RealTimePassesAlikeInEveryPhase) {
  for (LogicUnitTickMode mode : {LogicUnitTickMode::PerFrame, LogicUnitTickMode::PhysicsStep}) {
    auto say = New<IN_Say>("a", 9999);
    auto unit = OneLine(say);
    unit->SetTickMode(mode);
    unit->Run();
    float passed = 0;
    say->onEvaluate = [&, raw = say.Get()] { passed += raw->lastTime.GetUnscaledDeltaTime(); };
    rt::Time::SetTimeScale(0.5f);
    // Each rate runs for one second, such as 10 frames of 1/10, so 3 seconds pass in all. The time
    // scale of 0.5 must not show in them.
    for (double rate : {10, 30, 120}) Frames(int(rate), 1 / rate);
    EXPECT_NEAR(passed, 3, 0.05) << rt::EnumName(mode);
    // The app comes back after ten minutes.
    rt::Application::SetPaused(true);
    // passed stands near 3 by now. The frame after the return may add its own second, but the 600
    // of the pause would take it far beyond 5.
    rt::Time::MoveManualClock(600);
    rt::Application::SetPaused(false);
    Frames(1, 1);
    EXPECT_LT(passed, 5) << rt::EnumName(mode);
    // The unit stays registered and runs on in the next round, while the function refers to
    // passed, which ends with this one.
    say->onEvaluate = nullptr;
  }
}

TEST_F(LogicUnitTest, ABehaviourPreparesItselfOnceEvenIfThatFails) {
  root->AddComponent<Lamp>();
  // The failed preparation is logged once and not tried again, yet DoEnable still comes when the
  // object is switched on.
  for (bool active : {false, true, false, true}) root->SetActive(active);
  EXPECT_EQ(Heard(), "on on");
  EXPECT_EQ(CountLogged("no bulb"), 1);
}

TEST_F(LogicUnitTest, TheSceneBlackboardFollowsTheActiveSceneInEveryGame) {
  loop.Run(QuillfoxStartup::Initialize());
  Ref<rt::Scene> shop;
  for (int game = 0; game < 3; ++game) {
    Ref<BlackboardDomain> domain = BlackboardDomain::GetCurrent();
    ASSERT_TRUE(domain && domain->GetLongTerm() && domain->GetCurrentScene());
    shop = rt::SceneManager::CreateScene("shop");
    auto object = New<rt::SceneObject>("Board");
    rt::SceneManager::MoveToScene(object, shop);
    Ref<Blackboard> board = object->AddComponent<SceneBlackboard>()->GetBlackboard();
    EXPECT_NE(domain->GetCurrentScene(), board);
    rt::SceneManager::SetActiveScene(shop);
    EXPECT_EQ(domain->GetCurrentScene(), board);

    std::string id = Simple({})->GetId();
    QuillfoxStartup::CleanupOnDomainUnload();
    EXPECT_FALSE(BlackboardDomain::GetCurrent() || LogicUnitMaster::Get(id));
    loop.Run(QuillfoxStartup::RestoreAfterDomainUnload());
  }
  // Solvers are registered by Initialize and not by a restore, so three games later there is still
  // one.
  EXPECT_EQ(VariablesConfig::GetBBRefSolvers().size(), 1u);

  auto runner = LogicUnitMaster::GetRunnerScript();
  QuillfoxStartup::Cleanup();
  QuillfoxStartup::Cleanup();
  loop.Run(QuillfoxStartup::RestoreAfterDomainUnload());
  // runner is still held here but tests false, because its object has been destroyed.
  EXPECT_FALSE(runner || BlackboardDomain::GetCurrent() || VariablesConfig::GetSceneBBLoader());
  EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>{});
}

}  // namespace script
