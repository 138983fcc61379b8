#include "engine/animation/Director.h"
#include "engine/animation/Timeline.h"
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/core/tests/Scripted.h"
#include "scripting/quilox/lib/logics/ConditionalRun.h"
#include "scripting/quilox/lib/logics/CrudeStateMachine.h"
#include "scripting/quilox/lib/logics/InstructionsRunner.h"
#include "scripting/quilox/lib/logics/StackLogicUnit.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"
#include "scripting/quilox/value-sources/BlackboardSources.h"

namespace script {

using namespace Quillfox;
using namespace Quillfox::Lib;
using rt::New;
using rt::Ref;
using Lines = std::vector<std::string>;

// A motion that says its label and the time that it is at: "m0.5".
class IN_Span : public BasicInstruction, public ITimebasedInstruction {
  RT_OBJECT(IN_Span)
  std::string label = "m";
  float length = 1;

  bool GetUseUnscaledDeltaTime() const override { return _isUnscaled; }
  void SetUseUnscaledDeltaTime(bool value) override { _isUnscaled = value; }
  bool GetIsReverse() const override { return _isReverse; }
  void SetIsReverse(bool value) override { _isReverse = value; }
  float GetNormalizedTime() const override { return _timeCore.GetTimeElapsed() / length; }
  float GetDuration() const override { return length; }
  EvalResult Evaluate(float currentTime) override { return _timeCore.EvaluateAt(*this, currentTime); }
  using BasicInstruction::Evaluate;

 protected:
  void OnBegin() override { _timeCore.ResetTime(); }
  EvalResult OnEvaluate(const TimeSession& time) override {
    heard.push_back(fmt::format("{}{:.3g}", label, _timeCore.UpdateTime(time) * length));
    return _timeCore.IsEndOfMotion() ? EvalResult::Success : EvalResult::Running;
  }

 private:
  TimebasedCore _timeCore{*this};
  bool _isUnscaled = false, _isReverse = false;
};

class IN_Read : public BasicInstruction {
  RT_OBJECT(IN_Read)
  Ref<IntRef> coins = New<IntRef>(New<BlackboardVariableRefType<int>>(BlackboardRefInfo{.key = "coins"}));

 protected:
  EvalResult OnEvaluate(const TimeSession&) override {
    return coins->GetValue() == 0 ? EvalResult::Success : EvalResult::Running;
  }
};

class IN_ReadAfterwards : public CompositeInstruction {
  RT_OBJECT(IN_ReadAfterwards)
 protected:
  void StartComposition() override { AddInstruction(New<IN_Read>(), StageFlag::All, StageFlag::Evaluate); }
};

class IN_BreakLater : public BasicInstruction {
  RT_OBJECT(IN_BreakLater)
 protected:
  EvalResult OnEvaluate(const TimeSession& time) override {
    if (time.IsValid()) throw rt::InvalidOperationException("too late");
    return EvalResult::Running;
  }
};

std::string Constant(const std::string& kind, const std::string& value) {
  return "{_referenceType: !Quillfox.Basic" + kind + "RefType {val: " + value + "}}";
}
std::string Say(const std::string& label, const std::string& more = "") {
  return "!script.IN_Say {label: " + label + " " + more + "}";
}

TEST_F(ScriptTest, AChildsFailingVariableIsOneTextWithAllItsLinesInEveryRun) {
  auto world = Load(R"(object World
  object Shop
    Quillfox.SimpleLogicContainer
      _logicUnit: {_name: Till _useRandomId: false _id: till _instructions: [!script.IN_ReadAfterwards]}
)");
  auto unit = LogicUnitMaster::Get("till");
  for (size_t run = 1; run <= 3; ++run) {
    Frames(2);
    EXPECT_EQ(unit->GetState(), LogicUnitState::ErrorEncountered);
    ASSERT_EQ(log.Lines().size(), run);
    EXPECT_EQ(CountLogged("EX: [VariableInvalidException] "), int(run));
    EXPECT_EQ(CountLogged(
                  "\nVAR: coins, REF: BlackboardInt\nIN: IN_Read\nLU: SimpleLogicUnit (Till,till)\nROOT: World/Shop\n"),
              int(run))
        << log.Lines()[0];
    // The third run has a newly composed child.
    if (run == 2) unit->ReInitialize({true});
    unit->Run();
  }
}

TEST_F(ScriptTest, AMotionInALineLoopsWithoutAGapAndIsPutBackWhenDisabled) {
  auto object = Load(R"(object Fan
  Quillfox.OneLineLogicContainer
    _logicUnit: {loop: true instruction: !script.IN_Span {length: 0.6}}
)");
  EXPECT_EQ(Frames(4), "m0 m0.25|m0.5|m0.6 m0|m0.25");
  object->SetActive(false);
  EXPECT_EQ(Heard(), "m0");
  object->SetActive(true);
  Frames(1);
  rt::DestroyImmediate(object);
  EXPECT_EQ(Heard(), "") << "what it moved may be gone as well";

  object = Load(
      "object Fan\n  Quillfox.OneLineLogicContainer\n    playOnEnable: false\n"
      "    _logicUnit: {instruction: !script.IN_Span {}}\n");
  object->SetActive(false);
  EXPECT_EQ(Heard(), "") << "it has not moved yet";
}

class RunnerTest : public ScriptTest {
 protected:
  using enum InstructionRunTracker::CompleteType;
  RunnerTest() { loop.Step(); }
  Ref<InstructionRunTracker> Track(const Ref<IN_Say>& say) {
    auto tracker = unit->AddInstruction(say);
    for (auto kind : {Success, Failure, Cancelled})
      tracker->AddCompleteCallback([kind, label = say->label] { heard.push_back(label + rt::EnumName(kind)); }, kind);
    return tracker;
  }

  Ref<rt::SceneObject> object = New<rt::SceneObject>("Cat");
  Ref<InstructionsRunnerUnit> unit = InstructionsRunner::GetUnit(object);
};

TEST_F(RunnerTest, ATrackerReportsHowItsRunEnded) {
  EXPECT_EQ(InstructionsRunner::GetUnit(Ref<rt::Component>(object->GetTransform())), unit);
  auto a = New<IN_Say>("a", 1), b = New<IN_Say>("b"), broken = New<IN_Say>("x");
  b->result = EvalResult::Failed;
  broken->throws = true;
  auto first = Track(a);
  EXPECT_EQ(unit->AddInstruction(a), first);
  first->AddCompleteCallback([](Ref<Instruction> ended) { throw rt::Exception(rt::Cast<IN_Say>(ended)->label + "?"); },
                             Any);
  Track(b);
  auto endless = Track(New<IN_Say>("c", 99));
  EXPECT_EQ(Frames(2), "a b bSuccess c|a aSuccess c");
  EXPECT_TRUE(first->GetCompleted());
  EXPECT_EQ(CountLogged("<color=\"#ff6600\"指令执行时返回值为Failed：Say</color>"), 1);
  EXPECT_EQ(CountLogged("a?"), 1);

  InstructionsRunner::GetUnit(New<rt::SceneObject>())->Remove(endless);
  EXPECT_EQ(CountLogged("tracker的父容器不是当前RunnerUnit"), 1);
  endless->AddTickCallback([&] { endless->Stop(); });
  Track(broken);
  EXPECT_EQ(Frames(1), "c x xFailure cCancelled");
  Track(broken)->Stop();
  EXPECT_EQ(Heard(), "xFailure xCancelled");
  EXPECT_EQ(CountLogged("重复添加发生错误的、或已经销毁的Instruction:"), 1);
  Track(New<IN_Say>("d"));
  EXPECT_EQ(Frames(1), "d dSuccess") << "an error stops no other run";
}

TEST_F(RunnerTest, AnInactiveObjectsInstructionsWaitForIt) {
  object = New<rt::SceneObject>("Cat");
  object->SetActive(false);
  unit = InstructionsRunner::GetUnit(object);
  auto broken = New<IN_Say>("x");
  broken->throws = true;
  Track(broken);
  EXPECT_EQ(Frames(1), "");
  object->SetActive(true);
  EXPECT_EQ(Frames(2), "x xFailure|");
}

TEST_F(RunnerTest, AnInstructionMaySwitchItsObjectOffAndOnAtTheStart) {
  auto blink = New<IN_Say>("a", 3);
  blink->onEvaluate = [this] { object->SetActive(false), object->SetActive(true); };
  Track(blink);
  EXPECT_EQ(Frames(4), "a|a|a|a aSuccess");
}

TEST_F(RunnerTest, ACallbackMayAddItsInstructionAgain) {
  for (int waits : {1, 0}) {
    auto say = New<IN_Say>("a", waits);
    std::function<void()> add = [&, left = 3]() mutable {
      if (left-- > 0) Track(say)->AddCompleteCallback([&] { add(); }, Any);
    };
    add();
    EXPECT_EQ(Frames(4), waits ? "a|a aSuccess|a|a aSuccess" : "a aSuccess|a aSuccess|a aSuccess|");
    Frames(2);
  }
  auto broken = New<IN_Say>("x");
  broken->throws = true;
  Track(broken)->AddCompleteCallback([&] { EXPECT_TRUE(unit->AddInstruction(broken)->GetCompleted()); }, Any);
  EXPECT_EQ(Frames(2), "x xFailure|");
}

TEST_F(RunnerTest, ACancelledRunIsEndedAndBeginsAnew) {
  auto say = New<IN_Say>("a", 2);
  say->saysHooks = true;
  for (bool isInside : {false, true}) {
    auto tracker = Track(say);
    EXPECT_EQ(Frames(1), "a.begin a");
    if (isInside) tracker->AddTickCallback([tracker = tracker.Get()] { tracker->Stop(); });
    if (!isInside) tracker->Stop();
    EXPECT_EQ(isInside ? Frames(1) : Heard(), isInside ? "a a.end aCancelled" : "a.end aCancelled");
  }
  // From inside the callback it begins in the next frame.
  Track(say)->AddCompleteCallback([&] { Track(say); }, Cancelled)->AddTickCallback([&] {
    unit->GetTracker(say)->Stop();
  });
  EXPECT_EQ(Frames(4), "a.begin a a.end aCancelled|a.begin a|a|a a.end aSuccess");
}

TEST_F(RunnerTest, ASequenceWaitsForItsHeadAndAStopCancelsAll) {
  unit->runningMode = InstructionsRunnerUnit::RunningMode::Sequence;
  Track(New<IN_Say>("a"))->AddCompleteCallback([&] { Track(New<IN_Say>("d")); }, Success);
  Track(New<IN_Say>("b", 99));
  Track(New<IN_Say>("c"));
  EXPECT_EQ(Frames(2), "a aSuccess b|b");
  object->SetActive(false);
  EXPECT_EQ(Frames(1), "");
  object->SetActive(true);
  unit->Stop();
  EXPECT_EQ(Heard(), "b b dCancelled cCancelled bCancelled");

  unit->Run();
  Track(New<IN_Say>("e", 99))->AddTickCallback([&] { unit->Stop(), unit->Run(); });
  EXPECT_EQ(Frames(2), "e eCancelled|");

  auto last = Track(New<IN_Say>("f", 99));
  last->AddTickCallback([&, last] { rt::DestroyImmediate(object); });
  Track(New<IN_Say>("g"));
  EXPECT_EQ(Frames(2), "f|");
}

class StackTest : public ScriptTest {
 protected:
  Ref<StackLogicUnit> Stack(const std::string& settings, const std::string& clips) {
    rt::DestroyImmediate(object);
    Heard();
    rt::Time::SetMaximumDeltaTime(10);
    object = Load("object Stack\n  Quillfox.Lib.StackLogicContainer\n    _source: {_core: {" + settings + " clips: [" +
                  clips + "]}}\n");
    EXPECT_EQ(log.Lines(), Lines{});
    return rt::Cast<StackLogicUnit>(object->GetComponent<StackLogicContainer>()->GetLogicUnit());
  }
  static std::string Loops(const std::string& mode, int count) {
    return "loopMode: " + mode + " loops: " + Constant("Int", std::to_string(count));
  }
  static std::string Clip(const std::string& instruction, const std::string& more = "") {
    return "{" + more + " instruction: " + instruction + "} ";
  }

  const std::string span = Clip("!script.IN_Span {}");
  // An instant at 0, a motion of one second, and an instant at its end.
  const std::string framed = Clip(Say("s")) + span + Clip(Say("e"));
  Ref<rt::SceneObject> object;
};

TEST_F(StackTest, PlacesAndPlaysItsClips) {
  auto unit = Stack("", Clip("!script.IN_Span {label: A length: 2}") + Clip("!script.IN_Span {label: B}") +
                            Clip("!script.IN_Span {label: C length: 3}", "addMode: Join") +
                            Clip("!script.IN_Span {label: D}", "addMode: Insert insertTime: 0.5") +
                            Clip("!script.IN_Span {label: X length: 9}", "ignore: true"));
  std::vector<float> starts;
  for (auto& clip : unit->GetCore()->clips) starts.push_back(clip->startTime);
  EXPECT_EQ(starts, (std::vector<float>{0, 2, 2, 2.5, 0}));
  EXPECT_EQ(unit->GetDuration(), 5);
  EXPECT_EQ(Frames(5, 1.375), "A1.38|A2 B0.75 C0.75 D0.25|B1 C2.12 D1|C3|");
  EXPECT_EQ(unit->GetState(), LogicUnitState::Ready);
}

class TrackTest : public StackTest {
 protected:
  // Returns a director whose one clip names the stack, which waits for it.
  Ref<rt::Director> Direct(const std::string& clip, const std::string& flags) {
    object->GetComponent<StackLogicContainer>()->Stop();
    const std::string text = "TimelineAsset t\n  tracks: [!Quillfox.Lib.LogicUnitTrack {clips: [{" + clip +
                             " asset: !Quillfox.Lib.LogicUnitClip {container: {name: stack} " + flags + "}}]}]";
    auto director = New<rt::SceneObject>()->AddComponent<rt::Director>();
    director->timeline = rt::Cast<rt::TimelineAsset>(rt::DataAsset::Load(rt::ContentText(text, "t.asset"), nullptr));
    director->references = {{"stack", object}};
    return director;
  }
};

TEST_F(TrackTest, AClipTakesTheStacksLengthAndTicksItInPlaceOfTheRunner) {
  auto unit = Stack("", Clip("!script.IN_Span {label: A length: 2}") + Clip("!script.IN_Span {label: B}") +
                            Clip("!script.IN_Span {label: C length: 3}", "addMode: Join") +
                            Clip("!script.IN_Span {label: D}", "addMode: Insert insertTime: 0.5"));
  auto director = Direct("", "manualTick: true");
  EXPECT_EQ(Frames(5, 1.375), "A1.38|A2 B0.75 C0.75 D0.25|B1 C2.12 D1|C3|");
  EXPECT_EQ(director->GetRoot()->duration, 5);
  EXPECT_EQ(unit->GetState(), LogicUnitState::Ready);
  EXPECT_EQ(log.Lines(), Lines{"LogicUnitClip：原逻辑单元的Tick模式为PerFrame，强制设置其为Manual！"});

  auto stranger = New<rt::SceneObject>()->AddComponent<rt::Director>();
  stranger->timeline = director->timeline;
  EXPECT_EQ(Frames(2), "|") << "it shares the clip, and has no container";
  EXPECT_EQ(stranger->GetRoot()->duration, rt::PlayableAsset::kDefaultDuration);
}

TEST_F(TrackTest, LeavingAClipDoesWhatItsFlagsSay) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "||m0.25|m0.5|m0.75|m1|m0.25"},
      {"pauseOnExit: true", "||m0.25|||m0.25|m0.5"},  // running again begins with a tick of no length
      {"stopOnExit: true", "||m0.25||||m0.25"},
      {"runOnEnter: false", "||||||"},
  };
  for (auto [flags, expected] : cases) {
    Stack("", span);
    auto director = Direct("start: 0.5 duration: 0.25", flags);
    director->timeline->duration = 1;
    director->isLooping = true;
    EXPECT_EQ(Frames(7), expected) << flags;
    rt::DestroyImmediate(director);
  }
}

TEST_F(StackTest, PlaysItsPassesAsItsModeSays) {
  struct Case {
    std::string settings, clips;
    double step;
    const char* expected;
    int loopCount;
  };
  const Case cases[] = {
      {"", framed, 0.75, "s m0.75|m1 e||", 1},
      {"reversePlay: true", framed, 0.75, "e m0.25|m0 s||", 1},
      {Loops("Loop", 2), framed, 0.75, "s m0.75|m1 e s m0.5|m1 e|", 2},
      {Loops("Loop", 0), framed, 0.75, "s m0.75|m1 e||", 1},
      {Loops("PingPong", 2), framed, 0.75, "s m0.75|m1 e e m0.5|m0 s|", 2},
      {Loops("PingPongEdge", 2), framed, 0.75, "s m0.75|m1 e m0.5|m0 s|", 2},
      // Long ticks are played pass by pass, and not beyond the last one.
      {Loops("Loop", 3), span, 2.5, "m1 m1 m0.5|m1||", 5},
      {Loops("Loop", 3), Clip(Say("i")), 1, "i i|i||", 3},
      {Loops("Loop", 3), "", 1, "|||", 0},
      {"", Clip(Say("i"), "ignore: true"), 1, "|||", 1},
  };
  for (const Case& each : cases) {
    auto unit = Stack(each.settings, each.clips);
    EXPECT_EQ(Frames(4, each.step), each.expected) << each.settings;
    EXPECT_EQ(unit->GetLoopCount(), each.loopCount) << each.settings;
    EXPECT_EQ(unit->GetState(), LogicUnitState::Ready) << each.settings;
  }
}

TEST_F(StackTest, AnInstantThatTakesLongerBeginsAnewInEachPass) {
  Stack(Loops("Loop", 3), Clip(Say("i", "waits: 1 saysHooks: true")) + span);
  EXPECT_EQ(Frames(3, 1), "i.prewarm i.begin i m1|i.end i.begin i m1|i.end i.begin i m1 i.end");
}

TEST_F(StackTest, RoundingNeitherLosesNorRepeatsAPass) {
  for (const char* length : {"0.1", "0.3", "0.7"}) {
    for (double step : {0.1, 0.05, 0.3, 1 / 60.0}) {
      auto unit = Stack(Loops("Loop", 7), Clip(fmt::format("!script.IN_Span {{length: {}}}", length)) + Clip(Say("e")));
      while (unit->GetState() == LogicUnitState::Running) loop.Step(step);
      EXPECT_EQ(std::ranges::count(heard, "e"), 7) << length << " " << step;
    }
  }
}

TEST_F(StackTest, AFrameHasFewPassesWhateverTheDurationsAndLoops) {
  auto unit = Stack(Loops("Loop", -1), span);
  for (float length : {INFINITY, 1e-7f, 1e-30f}) {
    rt::Cast<IN_Span>(unit->GetCore()->clips[0]->instruction)->length = length;
    unit->Stop();
    unit->Run();
    Frames(2);
    EXPECT_EQ(unit->GetFullCurrentTime(), 0.5f) << length;
  }
  unit = Stack(Loops("Loop", 1 << 30) + " stopPolicy: ToEnd", span);
  Frames(2);
  unit->Stop();
  EXPECT_EQ(unit->GetLoopCount(), 1 << 30);
  unit->Run();
  unit->Stop(NAN);
  EXPECT_EQ(unit->GetFullCurrentTime(), 0);
}

TEST_F(StackTest, JumpsAndStops) {
  auto unit = Stack(Loops("Loop", -1), framed);
  unit->Goto(0.98f, false);
  unit->Goto(1.01f, false);
  unit->Goto(0.5f, true);
  EXPECT_EQ(Frames(1), "m0.98 m1 e s m0.01 m0 s e m0.5 m0 m0.5");
  EXPECT_EQ(unit->GetNormalizedTime(), 0);
  unit->Run();
  EXPECT_EQ(Frames(1), "m0.5 m0.75");
  unit->Stop(StopPolicy::ToEnd, 0);
  EXPECT_EQ(Heard(), "m1 e");

  // It moves the time and plays no clips: meant so, as docs/scripting.md says.
  unit = Stack("stopPolicy: ToStart", framed);
  EXPECT_EQ(Frames(2, 1), "s m1 e|");
  EXPECT_EQ(unit->GetFullCurrentTime(), 0);
  unit->GotoNormalized(0.5, false);
  object->SetActive(false);
  EXPECT_EQ(Heard(), "m0.5 m0");
}

TEST_F(StackTest, AFailingClipDoesWhatThePolicySays) {
  using enum LogicUnitState;
  for (auto [policy, expected, state] : {std::tuple{"Ignore", "f m0.25", Running},
                                         {"Pause", "f", Paused},
                                         {"Stop", "f", Ready},
                                         {"Error", "f", ErrorEncountered}}) {
    auto unit = Stack(std::string("failHandlePolicy: ") + policy, Clip(Say("f", "result: Failed")) + span);
    EXPECT_EQ(Frames(1), expected);
    EXPECT_EQ(unit->GetState(), state);
  }
  EXPECT_EQ(CountLogged("instruction failed"), 1);
}

TEST_F(StackTest, AfterAPauseItGoesOnWithWhatIsLeft) {
  const std::string pause = Clip(Say("p")) + Clip(Say("a"));
  const std::string nested = Clip("!Quillfox.Lib.IN_NestedInstructionStack {_core: {clips: [" + span + pause + "]}}");
  for (const std::string& clips : {span + pause, span + pause + span, pause, nested, nested + span}) {
    auto unit = Stack("", clips);
    auto core = unit->GetCore();
    if (auto line = rt::Cast<IN_NestedInstructionStack>(core->clips[0]->instruction)) core = line->GetCore();
    size_t place = clips == pause ? 0 : 1;
    rt::Cast<IN_Say>(core->clips[place]->instruction)->onEvaluate = [&] { unit->Pause(); };
    if (clips == pause) unit->Run();
    EXPECT_TRUE(Frames(3, 0.75).ends_with(clips == pause ? "p||" : "m1 p|")) << clips;
    EXPECT_EQ(unit->GetState(), LogicUnitState::Paused);
    unit->Run();
    EXPECT_NE(Heard().find('a'), std::string::npos) << clips;
    Frames(2);
    unit->Stop();
  }
}

TEST_F(StackTest, AGotoAfterAPauseMovesWhatWasLeftToo) {
  auto unit = Stack("", Clip(Say("p")) + span + span);
  rt::Cast<IN_Say>(unit->GetCore()->clips[0]->instruction)->onEvaluate = [&] { unit->Pause(); };
  EXPECT_EQ(Frames(1, 1.5), "p");
  unit->Goto(1.75f, false);
  EXPECT_EQ(Heard(), "m1 m0.5 m0.75");
}

TEST_F(StackTest, IsPutBackWhenDisabledWhateverAStopDoes) {
  for (const char* policy : {"DoNothing", "ToStart", "ToEnd"}) {
    Stack(std::string("stopPolicy: ") + policy, span);
    auto container = object->GetComponent<StackLogicContainer>();
    container->stopOnDisable = container->resetOnDisable = true;
    Frames(2);
    object->SetActive(false);
    EXPECT_EQ(Heard(), "m0") << policy;
  }
}

TEST_F(StackTest, AClipMayPauseAndResumeItsUnit) {
  auto unit = Stack("", framed + span);
  rt::Cast<IN_Say>(unit->GetCore()->clips[2]->instruction)->onEvaluate = [&] { unit->Pause(), unit->Run(); };
  EXPECT_EQ(Frames(4, 0.75), "s m0.75|m1 e m0.5|m1|");
}

TEST_F(StackTest, BeginsAfreshAfterAnError) {
  auto unit = Stack("", Clip(Say("x")) + span);
  auto broken = rt::Cast<IN_Say>(unit->GetCore()->clips[0]->instruction);
  broken->throws = true;
  EXPECT_EQ(Frames(2), "x|");
  EXPECT_EQ(unit->GetState(), LogicUnitState::ErrorEncountered);
  object->SetActive(false);
  broken->throws = false;
  object->SetActive(true);
  EXPECT_EQ(Frames(2), "x m0.25|m0.5");
}

TEST_F(StackTest, AnEndlessLineHasPlacesToGoTo) {
  auto unit = Stack(Loops("Loop", -1), framed);
  unit->GotoNormalized(0.25f, false);
  EXPECT_EQ(unit->GetFullCurrentTime(), 0.25f);
  EXPECT_THROW(unit->Goto(INFINITY, false), rt::ArgumentException);
  unit->Run();
  EXPECT_EQ(Frames(1), "m0.25 m0.25 m0.5");
}

TEST_F(StackTest, AClipMayMoveItsOwnTimeLine) {
  auto unit = Stack("", framed + span);
  auto middle = rt::Cast<IN_Say>(unit->GetCore()->clips[2]->instruction);
  middle->onEvaluate = [&] { unit->Stop(), unit->Run(); };
  EXPECT_EQ(Frames(3, 0.75), "s m0.75|m1 e|s m0.75");
  middle->onEvaluate = [&] { unit->Goto(1.75, true); };
  EXPECT_EQ(Frames(2, 0.75), "m1 e m1 m0.75|");
  EXPECT_EQ(unit->GetFullCurrentTime(), 1.75);
}

TEST_F(StackTest, ANestedStackIsAClipOrAStep) {
  auto nested = [&](const std::string& settings) {
    return "!Quillfox.Lib.IN_NestedInstructionStack {_core: {" + settings + " clips: [" + framed + "]}}";
  };
  auto unit = Stack("", Clip("!script.IN_Span {label: A}") + Clip(nested(Loops("Loop", 2))));
  EXPECT_EQ(unit->GetDuration(), 3);
  EXPECT_EQ(Frames(4, 0.75), "A0.75|A1 s m0.5|m1 e s m0.25|m1 e");
  unit->Goto(2.5, false);
  unit->ReInitialize({true});
  EXPECT_TRUE(Heard().ends_with("m0.5"));
  EXPECT_EQ(log.Lines(), Lines{});

  Load("object Plain\n  Quillfox.SimpleLogicContainer\n    _logicUnit: {_instructions: [" + nested(Loops("Loop", -1)) +
       " " + Say("z") + "]}\n");
  EXPECT_EQ(Frames(3, 0.75), "s m0.75|m1 e z|");
  EXPECT_EQ(CountLogged("嵌套动效栈不支持无限循环！已自动设置成1。"), 1);
}

TEST_F(StackTest, ANestedStackIsMeasuredWhenItBegins) {
  auto object = Load("object Plain\n  Quillfox.SimpleLogicContainer\n    playOnEnable: false\n");
  auto unit = object->GetComponent<SimpleLogicContainer>()->GetInnerLogicUnit();
  auto outer = New<IN_NestedInstructionStack>(), inner = New<IN_NestedInstructionStack>();
  auto setLoops = New<IN_Say>("set");
  setLoops->onEvaluate = [&] { inner->GetCore()->loops->SetValue(3); };
  inner->GetCore()->loopMode = LoopMode::Loop;
  inner->GetCore()->clips = {New<InstructionStackClip>(AddMode::Append, 0.f, New<IN_Span>())};
  outer->GetCore()->clips = {New<InstructionStackClip>(AddMode::Append, 0.f, inner)};
  for (Ref<Instruction> each : {Ref<Instruction>(setLoops), Ref<Instruction>(outer)}) {
    unit->AddInstruction(each);
    InstructionExtensions::TryInitialize(each, unit, {object, unit->GetErrorCollector()}, false);
  }
  rt::Time::SetMaximumDeltaTime(1);
  unit->Run();
  EXPECT_EQ(Frames(4, 1), "set m1|m1|m1|");
}

TEST_F(StackTest, ANestedStacksClipsBeginAnewAndEndWithIt) {
  auto unit =
      Stack("", Clip("!Quillfox.Lib.IN_NestedInstructionStack {_core: {clips: [" +
                     Clip(Say("a", "waits: 9 saysHooks: true")) + Clip(Say("b", "throws: true")) + span + "]}}"));
  EXPECT_EQ(Frames(1), "a.prewarm a.begin a b");
  unit->Run();
  EXPECT_EQ(Frames(1), "a.end a.prewarm a.begin a b");
  auto nested = rt::Cast<IN_NestedInstructionStack>(unit->GetCore()->clips[0]->instruction);
  rt::Cast<IN_Say>(nested->GetCore()->clips[1]->instruction)->throws = false;
  unit->Run();
  EXPECT_EQ(Frames(1), "a.end a.prewarm a.begin a b m0.25");
  unit->Stop();
  EXPECT_EQ(Heard(), "a.end");
}

class ConditionalTest : public ScriptTest {
 protected:
  Ref<ConditionalRunLogicUnit> Conditional(const std::string& fields) {
    object = Load("object If\n  Quillfox.Lib.ConditionalRunLogicContainer\n    _logicUnit: {" + fields + "}\n");
    return rt::Cast<ConditionalRunLogicUnit>(object->GetComponent<BaseLogicContainer>()->GetLogicUnit());
  }
  static std::string Variable(const std::string& kind, const std::string& value) {
    return " condition: !Quillfox.Lib.VarRefCondition {variable: !Quillfox." + kind + "Ref " + Constant(kind, value) +
           "}";
  }
  static std::string Action(const std::string& field, const std::string& instruction) {
    return " " + field + ": !Quillfox.Lib.RunInstrAction {_instruction: " + instruction + "}";
  }

  const std::string actions = Action("actionOnSuccess", Say("yes")) + Action("actionOnFailure", Say("no"));
  Ref<rt::SceneObject> object;
};

TEST_F(ConditionalTest, ReadsAVariableAsATruthValue) {
  for (auto [kind, value, expected] : {std::tuple{"Bool", "true", "yes"},
                                       {"Int", "0", "no"},
                                       {"Int", "-1", "no"},
                                       {"Float", "0.1", "yes"},
                                       {"String", "\"  \"", "no"},
                                       {"String", "a", "yes"}}) {
    EXPECT_EQ(Conditional(Variable(kind, value) + actions)->GetState(), LogicUnitState::Ready);
    EXPECT_EQ(Frames(1), expected) << kind << value;
  }
  Conditional(Variable("Int", "0") + actions + Action("actionAfterCheck", Say("first")) +
              " inverseResult: " + Constant("Bool", "true"));
  EXPECT_EQ(Heard(), "first yes");
  EXPECT_EQ(log.Lines(), Lines{});

  Conditional(Variable("Vector2", "(1 1)") + actions);
  EXPECT_EQ(CountLogged("不支持的变量类型：Quillfox.Vector2Ref"), 1);
  Conditional(Variable("Bool", "false"));
  EXPECT_EQ(CountLogged("[NullReferenceException] actionOnSuccess"), 1);
  Conditional(Variable("Bool", "true") + " actionOnSuccess: !Quillfox.Lib.RunLogicUnitAction {}");
  EXPECT_EQ(CountLogged("无法找到可运行的逻辑单元"), 1);
}

TEST_F(ConditionalTest, WaitsForAnInstructionAndCancelsTheOtherAction) {
  auto unit = Conditional("condition: !Quillfox.Lib.RunInstrCondition {_instruction: " + Say("ask", "waits: 2") + "}" +
                          actions);
  EXPECT_EQ(Frames(4), "ask ask|ask|yes|");
  unit->Run();
  EXPECT_EQ(Frames(4), "ask ask|ask|yes|");

  unit = Conditional(Variable("Bool", "true") + Action("actionOnSuccess", Say("long", "waits: 99")) +
                     " cancelOther: " + Constant("Bool", "true"));
  EXPECT_EQ(Frames(2), "long long|long");
  unit->inverseResult->SetValue(true);
  unit->Run();
  EXPECT_EQ(Frames(1), "");
  unit->inverseResult->SetValue(false);
  unit->Run();
  rt::DestroyImmediate(object);
  EXPECT_EQ(Frames(1), "long");
  EXPECT_EQ(CountLogged("disposing: "), 1);

  Load("object If\n  Quillfox.OneLineLogicContainer &other\n    playOnEnable: false\n    _logicUnit: {instruction: " +
       Say("other") + "}\n  Quillfox.Lib.ConditionalRunLogicContainer\n    _logicUnit: {" + Variable("Bool", "true") +
       " actionOnSuccess: !Quillfox.Lib.RunLogicUnitAction {_logicUnit: {_referenceType: "
       "!Quillfox.BasicLogicUnitRefType {targetObject: &other}}}}\n");
  EXPECT_EQ(Heard(), "other");
}

TEST_F(ConditionalTest, ACheckOutlastsAPauseAndNoStop) {
  auto unit = Conditional("condition: !Quillfox.Lib.RunInstrCondition {_instruction: " + Say("ask", "waits: 2") + "}" +
                          actions);
  object->SetActive(false);
  EXPECT_EQ(Frames(3), "ask ask|ask|");
  object->SetActive(true);
  EXPECT_EQ(Heard(), "yes");

  unit->Run();
  EXPECT_EQ(Frames(1), "ask ask");
  unit->Stop();
  unit->Run();
  EXPECT_EQ(Frames(3), "ask ask|ask|yes");
}

TEST_F(ConditionalTest, ACheckThatMeetsAnErrorHasFailedWheneverItDoes) {
  auto unit = Conditional("condition: !Quillfox.Lib.RunInstrCondition {_instruction: !script.IN_BreakLater}" + actions);
  for (int run = 1; run <= 2; ++run) {
    EXPECT_EQ(Frames(2), "|no");
    EXPECT_EQ(CountLogged("too late"), run);
    EXPECT_EQ(unit->GetState(), LogicUnitState::Ready);
    unit->Run();
  }
  Conditional("condition: !Quillfox.Lib.RunInstrCondition {_instruction: " + Say("ask", "throws: true") + "}" +
              actions);
  EXPECT_EQ(Heard(), "ask no");
}

class Button : public rt::Object, public ITrigger {
  RT_OBJECT(Button)
  static inline Button* last = nullptr;
  void Initialize(const InitializeContext&, bool) override { last = this; }
  Ref<Plainkit::SimpleEvent> GetOnTriggered() const override { return _onTriggered; }
  void Trigger() override { _onTriggered->Trigger(); }

 private:
  Ref<Plainkit::SimpleEvent> _onTriggered = New<Plainkit::SimpleEvent>();
};

class Fuse : public rt::Object, public CSM::ICondition {
  RT_OBJECT(Fuse)
  static inline bool isBlown = false;
  void Initialize(const InitializeContext&, bool) override {}
  bool GetResult() override { return isBlown ? throw rt::InvalidOperationException("blown") : true; }
};

class MachineTest : public ScriptTest {
 protected:
  using Method = CSM::ConditionInfo::Method;
  // A is left by two instructions of two ticks each; B and C have one of a single tick on either side.
  void Machine(const std::string& conditions = "", const std::string& enterA = "") {
    rt::DestroyImmediate(object);
    object = Load(R"(object Machine
  Quillfox.Lib.CSM.CrudeStateMachine
    _stateMachine:
      _defaultStateId: a
      _states:
        - {_id: a _name: A _onEnter: [)" +
                  enterA + "] _onExit: [" + Say("x", "waits: 1") + Say("y", "waits: 1") + R"(]}
        - {_id: b _name: Bee _onEnter: [)" +
                  Say("inB") + "] _onExit: [" + Say("outB") + R"(]}
        - {_id: c _name: C _onEnter: [)" +
                  Say("inC") + "] _onExit: [" + Say("outC") + R"(]}
      _conditions:)" +
                  (conditions.empty() ? " []" : conditions) + "\n");
    machine = object->GetComponent<CSM::CrudeStateMachine>()->GetStateMacheLU();
    machine->Run();
    EXPECT_EQ(log.Lines(), Lines{});
  }
  // Returns, for each frame, what was said and the state afterwards.
  std::string Watch(int frames) {
    Lines seen;
    while (frames--) {
      std::string said = Frames(1);
      seen.push_back(said + ">" + machine->GetCurrentStateId().value_or(""));
    }
    return rt::Join("|", seen);
  }
  static std::string When(const std::string& way, const std::string& condition) {
    return "\n        - {" + way + " condition: " + (condition[0] == '!' ? "" : "!Quillfox.Lib.CSM.") + condition + "}";
  }

  const std::string always = "BoolCheckCondition {reverseResult: true}";
  Ref<rt::SceneObject> object;
  Ref<CSM::CrudeStateMachineLU> machine;
};

TEST_F(MachineTest, LeavesAStateByATrigger) {
  for (const char* target : {"_stateId: b", "stateName: Bee"}) {
    Machine("", std::string("!Quillfox.Lib.IN_CSM_TransitionTo {trigger: {") + target + "}}");
    EXPECT_EQ(machine->GetCurrentState(), "A");
    EXPECT_EQ(Watch(2), "x>a|x y>a") << target;
    EXPECT_TRUE(machine->GetIsTransitioning());
    EXPECT_EQ(Watch(2), "y inB>b|>b");
    EXPECT_FALSE(machine->GetIsTransitioning());
  }

  machine->SetNextState("nowhere");
  EXPECT_EQ(Watch(1), ">b");
  EXPECT_EQ(log.Lines(), Lines{"无法找到名为: nowhere的状态"});
  machine->SetNextState("BEE");
  EXPECT_EQ(Watch(1), "outB inB>b");
}

TEST_F(MachineTest, ATriggerSatisfiesItsConditionOnce) {
  Machine(R"(
        - fromStateId: "*ANY*"
          toStateId: c
          anyIncludeSelf: true
          condition: !Quillfox.Lib.CSM.TriggerCheckCondition
            trigger: !Quillfox.Lib.CSM.CrudeStateMachineTrigger &go)",
          "!Quillfox.Lib.IN_CSM_TransitionTo {trigger: &go}");
  EXPECT_EQ(Watch(4), "x>a|x y>a|y inC>c|>c");
}

TEST_F(MachineTest, ARequestDuringATransitionWaitsOrInterrupts) {
  for (auto [method, expected] : {std::pair{Method::Weak, "x y>a|y inB outB inC>c|>c"},
                                  {Method::Strong, "x>a|x y>a|y inC>c"},
                                  {Method::Force, "inC>c|>c|>c"}}) {
    Machine();
    machine->SetNextStateById("B");
    EXPECT_EQ(Watch(1), "x>a");
    machine->SetNextState("c", method);
    EXPECT_EQ(Watch(3), expected);
  }
  // Enter instructions that still run do not count as the exit instructions behind them.
  Machine("", Say("inA", "waits: 1") + Say("more"));
  machine->SetNextState("C");
  EXPECT_EQ(Watch(3), "inA inA more x>a|x y>a|y inC>c");
}

TEST_F(MachineTest, TheFirstTrueConditionLeadsOnOnce) {
  for (const char* method : {"Weak", "Strong"}) {
    Machine(When(fmt::format("fromStateId: a toStateId: b transitionMethod: {}", method), always) +
            When("fromStateId: a toStateId: c", always));
    EXPECT_EQ(Watch(4), "x>a|x y>a|y inB>b|>b");
    EXPECT_EQ(machine->GetTransitionLogs(), std::vector{0});
  }
  Machine(When("fromStateId: \"*ANY*\" toStateId: c", always));
  EXPECT_EQ(Watch(4), "x>a|x y>a|y inC>c|>c");

  Machine(When("fromStateId: b toStateId: c", always) + When("fromStateId: \"*ANY*\" toStateId: b", always));
  Watch(8);
  EXPECT_EQ(machine->GetTransitionLogs(), (std::vector{0, 1, 0, 1, 0}));
}

TEST_F(MachineTest, AStateThatLeadsToItselfIsEnteredOnceAtATime) {
  for (auto [method, first] : {std::pair{"Weak", "inA "}, {"Strong", ""}}) {
    Machine(When(fmt::format("fromStateId: \"*ANY*\" toStateId: a anyIncludeSelf: true transitionMethod: {}", method),
                 "!script.Fuse"),
            Say("inA", "waits: 1"));
    EXPECT_EQ(Watch(5), first + std::string("inA x>a|x y>a|y inA>a|inA>a|x>a")) << method;
  }
}

TEST_F(MachineTest, AForcedConditionCutsShortTheWayToItsOwnTarget) {
  Machine(
      When("fromStateId: a toStateId: b transitionMethod: Force", "TriggerCheckCondition {trigger: !script.Button}"));
  machine->SetNextStateById("b");
  EXPECT_EQ(Watch(1), "x>a");
  Button::last->Trigger();
  EXPECT_EQ(Watch(1), "inB>b");
}

TEST_F(MachineTest, AnErrorCostsOneTransition) {
  Machine("", "!script.IN_BreakLater");
  Watch(1);
  for (const char* state : {"b", "a"}) {
    machine->SetNextStateById(state);
    EXPECT_TRUE(Watch(5).ends_with(state));
  }
  EXPECT_EQ(CountLogged("too late"), 2) << "it is tried again";
}

TEST_F(MachineTest, ItWorksAgainWhenEnabledAfterABrokenCondition) {
  Fuse::isBlown = true;
  Machine(When("fromStateId: a toStateId: b", "!script.Fuse"));
  EXPECT_EQ(Watch(2), ">a|>a");
  EXPECT_EQ(machine->GetState(), LogicUnitState::ErrorEncountered);
  Fuse::isBlown = false;
  object->SetActive(false);
  object->SetActive(true);
  EXPECT_EQ(Watch(3), "x x y>a|y inB>b|>b");
}

TEST_F(MachineTest, ConditionsCompareAndAsk) {
  auto compare = [](const std::string& kind, const std::string& name, const char* other) {
    return kind + "CheckCondition {operator: " + name + " value: " + Constant(kind, "2") +
           " other: " + Constant(kind, other) + "}";
  };
  auto fires = [&](const std::string& condition) {
    Machine(When("fromStateId: a toStateId: b transitionMethod: Force", condition));
    return Watch(1).ends_with("b") ? "1" : "0";
  };
  // Against 1, 2 and 3.
  for (auto [kind, name, expected] : {std::tuple{"Int", "Equal", "010"},
                                      {"Int", "NotEqual", "101"},
                                      {"Int", "LessThan", "001"},
                                      {"Int", "LessThanOrEqual", "011"},
                                      {"Int", "GreaterThan", "100"},
                                      {"Int", "GreaterThanOrEqual", "110"},
                                      {"Float", "LessThan", "001"},
                                      {"Float", "GreaterThan", "100"}}) {
    std::string results;
    for (const char* other : {"1", "2", "3"}) results += fires(compare(kind, name, other));
    EXPECT_EQ(results, expected) << kind << name;
  }
  EXPECT_STREQ(fires("RunInstrCondition {_instruction: " + Say("q") + "}"), "1");
  EXPECT_STREQ(fires("RunInstrCondition {_instruction: " + Say("q", "waits: 1") + "}"), "0");
  fires(compare("Int", "9", "2"));
  EXPECT_EQ(CountLogged("不支持的操作符：9"), 1);
  EXPECT_EQ(machine->GetState(), LogicUnitState::ErrorEncountered);
}

RT_CLASS(IN_Span, RT_BASES(Quillfox::BasicInstruction, Quillfox::ITimebasedInstruction), RT_FIELD(label),
         RT_FIELD(length));
RT_CLASS(IN_BreakLater, RT_BASES(Quillfox::BasicInstruction));
RT_CLASS(Button, RT_BASES(Quillfox::ITrigger));
RT_CLASS(Fuse, RT_BASES(Quillfox::Lib::CSM::ICondition));
RT_CLASS(IN_Read, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(coins));
RT_CLASS(IN_ReadAfterwards, RT_BASES(Quillfox::CompositeInstruction));

}  // namespace script
