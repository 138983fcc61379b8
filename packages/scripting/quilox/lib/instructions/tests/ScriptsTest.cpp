#include "engine/audio/tests/Ear.h"
#include "engine/core/text/Text.h"
#include "scripting/quilox/lib/instructions/LoopInstructions.h"
#include "scripting/quilox/lib/instructions/audio/AudioOptions.h"
#include "scripting/quilox/lib/instructions/audio/ChannelMediator.h"
#include "scripting/quilox/lib/instructions/tests/Cases.h"
#include "scripting/quilox/lib/motions/TransformMotions.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/logics/QuillfoxStartup.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/aud/tests/Tones.h"

namespace instructions_test {

namespace Lib = Quillfox::Lib;
using Basic = Quillfox::VRef::Basic;
using Lib::Audio::ChannelMediator;
using Quillfox::LogicUnitState;
using ZQV::Aud;

class Scripts : public InstructionTest {
 protected:
  Scripts() {
    Quillfox::QuillfoxStartup::Initialize().Forget();
    ZQV::Impl::ModuleSteps::AddStarts();
    ZQV::Bootstrapper::Add("Sys", [] {});
    Aud::SetAudioLoader(rt::New<aud_test::Tones>());
    channel = Aud::GetChannel("hall.sound");
    ChannelMediator::RegisterChannel("", "replaced");
    ChannelMediator::RegisterChannel("", "hall.sound");
  }
  ~Scripts() override {
    Aud::ClearEverything();
    Quillfox::QuillfoxStartup::Cleanup();
  }

  static rt::Ref<Quillfox::IBasicLogicUnit> UnitOf(const std::string& path) {
    return Find(path)->GetComponent<Quillfox::ILogicUnitContainer>()->GetLogicUnit();
  }
  std::string Problems() const {
    return rt::Join("\n", log.Lines(rt::LogType::Error)) + rt::Join("\n", log.Lines(rt::LogType::Exception));
  }

  rt::Ref<Aud::IAudioChannel> channel;
};

TEST_F(Scripts, AUnitWalksAListAndStartsAnotherForEachItem) {
  LoadScript(R"(object shop &board
  Transform
  Quillfox.SimplyBlackboard
    _val:
      _variables:
        - {name: prices variable: <FloatList {items: [1.5 2 10]}>}
        - {name: price variable: <Float 0>}
        - {name: label variable: <String "">}
        - {name: receipt variable: <String "">}
  object walker
    Transform
    Quillfox.SimpleLogicContainer
      playOnEnable: false
      _logicUnit:
        _instructions:
          - !Quillfox.Lib.IN_ListForeachLoop
            list: <FloatList $prices>
            item: <Float $price>
            _core:
              clips:
                - instruction: !Quillfox.Lib.IN_StringFormat
                    format: <String "{0:F2};">
                    list:
                      - <Float $price>
                    result: <String $label>
                - instruction: !Quillfox.Lib.IN_LogicUnitActionObject
                    source: <Object &printer>
  object printer &printer
    Transform
    Quillfox.SimpleLogicContainer
      playOnEnable: false
      _logicUnit:
        _instructions:
          - !Quillfox.Lib.IN_StringConcat
            str: <String $receipt>
            target: <String $label>
            result: <String $receipt>
)");
  UnitOf("walker")->Run();
  EXPECT_EQ(Show(BoardOf("shop")->Get("receipt")), "'1.50;2.00;10.00;'");
  EXPECT_EQ(Problems(), "");

  // The list changes under the walk, which ends after the first item.
  BoardOf("shop")->Set("receipt", "");
  auto prices = BoardOf("shop")->Get<rt::Ref<Quillfox::List<float>>>("prices");
  BoardOf("shop")->GetVariable("label")->GetOnValueChanged()->AddListener([prices] { prices->Add(4); });
  UnitOf("walker")->Run();
  EXPECT_EQ(Show(BoardOf("shop")->Get("receipt")), "'1.50;'");
  EXPECT_EQ(UnitOf("walker")->GetState(), LogicUnitState::ErrorEncountered);
  EXPECT_TRUE(log.Contains("the list was changed while it was walked"));
}

TEST_F(Scripts, AUnitCopiesACrateHitsItPushesItAndWaitsForItsSound) {
  LoadScript(R"(object yard &board
  Transform
  Quillfox.SimplyBlackboard
    _val:
      _variables:
        - {name: hit variable: <Transform none>}
  object crate &crate
    Transform
      localPosition: 0 50 0
    BoxCollider
    RigidBody
      useGravity: false
  object thrower
    Transform
    Quillfox.SimpleLogicContainer
      playOnEnable: false
      _logicUnit:
        stopOnFailed: true
        _instructions:
          - !Quillfox.Lib.IN_InstantiateSceneObject
            source: <SceneObject &crate>
            setPosition: <Bool true>
            position: <Vector3 (0 0 5)>
          - !Quillfox.Lib.IN_PhysicsRaycast
            direction: <Vector3 (0 0 1)>
            resultTransform: <Transform $hit>
          - !Quillfox.Lib.IN_RigidbodyAddForce
            useContainer: true
            containerTrans: <Transform $hit>
            force: <Vector3 (0 0 2)>
            mode: Impulse
          - !Quillfox.Lib.Audio.IN_PlayAudio
            audioKey: <String "500 0.5">
            isCompleteOnPlay: <Bool false>
          - !Quillfox.Lib.IN_DestroyRoot
)");
  auto thrower = Find("thrower");
  UnitOf("thrower")->Run();
  EXPECT_GT(test::Listen(loop, 0.4).At(500), 0.1);
  EXPECT_TRUE(thrower);
  test::Listen(loop, 0.6);
  EXPECT_FALSE(thrower);
  EXPECT_NEAR(BoardOf("yard")->Get<rt::Ref<rt::Transform>>("hit")->GetPosition().z, 7, 0.1);
  EXPECT_FALSE(log.Contains("EX:"));
}

TEST_F(Scripts, AnObjectThatCopiesItselfAtOnceEndsInAnError) {
  LoadScript(R"(object rabbit &rabbit
  Transform
  Quillfox.SimpleLogicContainer
    _logicUnit:
      _instructions:
        - !Quillfox.Lib.IN_InstantiateSceneObject
          source: <SceneObject &rabbit>
        - !Quillfox.Lib.IN_InstantiateSceneObject
          source: <SceneObject &rabbit>
        - !Quillfox.Lib.IN_InstantiateSceneObject
          source: <SceneObject &rabbit>
)");
  EXPECT_TRUE(log.Contains("StackOverflowException"));
}

TEST_F(Scripts, ADivisionByZeroNeverReachesATransform) {
  auto kite = LoadScript(R"(object kite
  Transform &place
  Quillfox.OneLineLogicContainer
    _logicUnit:
      instruction: !Quillfox.Lib.IN_Vector2Operation
        method: Divide
        a: <Vector2 (0 1)>
        b: <Vector2 (0 0)>
        resultVec: !Quillfox.Vector3Ref
          _referenceType: !Quillfox.CompValVector3RefType {targetObject: &place propertyName: localPosition}
)");
  EXPECT_EQ(Show(kite->GetTransform()->GetPosition()), "(0,0,0)");
  EXPECT_TRUE(log.Contains("\"localPosition\" of a transform cannot be infinite or not a number"));
}

TEST_F(Scripts, AUnitComputesClampsAndGoesOnOnlyWhenTheAnswerIsRight) {
  LoadScript(R"(object till &board
  Transform
  Quillfox.SimplyBlackboard
    _val:
      _variables:
        - {name: coins variable: <Int 3>}
  Quillfox.SimpleLogicContainer
    playOnEnable: false
    _logicUnit:
      stopOnFailed: true
      _instructions:
        - !Quillfox.Lib.IN_Number2Operation
          method: Multiply
          a: <Int $coins>
          b: <Float 2.5>
          result: <Int $coins>
        - !Quillfox.Lib.IN_NumberMinMaxOperation
          origin: <Int $coins>
          min: <Int 0>
          max: <Int 10>
          result: <Int $coins>
        - !Quillfox.Lib.IN_NumberComparison
          a: <Int $coins>
          b: <Int 10>
        - !Quillfox.Lib.IN_DebugLog
          strContent: <String "the till is full">
)");
  for (auto [coins, isFull] : {std::pair(7, false), {10, true}}) {
    UnitOf("till")->Run();
    EXPECT_EQ(BoardOf("till")->Get<int>("coins"), coins);
    EXPECT_EQ(log.Contains("the till is full"), isFull);
  }
}

TEST_F(Scripts, ALoopsBodyEndsAndBeginsAnewWithTheLoop) {
  auto choir = LoadScript(R"(object choir &board
  Transform
  Quillfox.SimplyBlackboard
    _val:
      _variables:
        - {name: place variable: <Int -1>}
        - {name: key variable: <String "">}
  Quillfox.SimpleLogicContainer
    playOnEnable: false
    _logicUnit:
      _instructions:
        - !Quillfox.Lib.IN_ListForLoop
          _core:
            clips:
              - instruction: !Quillfox.Lib.IN_ListGetItem
                  list: <StringList {items: ["500" "700" "900"]}>
                  index: <Int $place>
                  result: <String $key>
              - instruction: !Quillfox.Lib.Audio.IN_PlayAudio
                  audioKey: <String $key>
                  isAsync: <Bool true>
)");
  auto sing = [&](int place) {
    BoardOf("choir")->Set("place", place);
    UnitOf("choir")->Run();
  };
  sing(-1);
  EXPECT_EQ(UnitOf("choir")->GetState(), LogicUnitState::ErrorEncountered);
  log.Clear();
  for (auto [place, key] : {std::pair(0, "500"), {1, "700"}}) {
    sing(place);
    loop.Step(0.01);
    EXPECT_TRUE(channel->GetInfo(key)) << key;
  }
  sing(2);
  rt::DestroyImmediate(choir);
  loop.Step(0.01);
  EXPECT_FALSE(channel->GetInfo("900")) << "its load was abandoned";
  EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>());
}

TEST_F(Scripts, LoopsTakeTheTimeOfTheirPasses) {
  // The body counts at the end of each of three passes, which are so many seconds long.
  rt::Ref<Quillfox::IntRef> count;
  auto makeLoop = [&](const std::string& line, float seconds) {
    auto repeat = Make<Lib::BasicLoopInstruction>(line);
    auto add = Make("Number2Operation b=1");
    count = Basic::Int(0);
    for (const char* field : {"a", "result"}) Put(add, field, count);
    auto body = repeat->GetCore();
    body->clips = {rt::New<Lib::InstructionStackClip>(Lib::AddMode::Append, 0, Make("EngineEvent")),
                   rt::New<Lib::InstructionStackClip>(Lib::AddMode::Insert, 0, add)};
    body->clips[1]->insertTime = seconds;
    body->loopMode = Lib::LoopMode::Loop;
    body->loops = Basic::Int(3);
    return repeat;
  };
  auto ticks = [&](rt::Ref<Lib::BasicLoopInstruction> repeat) {
    std::string counts;
    for (bool runs = true; runs && counts.size() < 20;) {
      runs = Step(repeat, 0.75f).starts_with("Running");
      counts += std::to_string(count->GetValue());
    }
    return counts + "/" + std::to_string(repeat->loopIndex->GetValue());
  };
  EXPECT_EQ(ticks(makeLoop("ListForLoop", 0)), "1/1");
  auto timed = makeLoop("ListForLoop", 1);
  EXPECT_EQ(ticks(timed), "0123/3");
  EXPECT_EQ(ticks(timed), "3456/3") << "a second run begins anew";
  timed->ReInitialize({});
  EXPECT_EQ(timed->Evaluate(1.5f), Quillfox::EvalResult::Running);
  EXPECT_EQ(timed->GetNormalizedTime(), 0.5f);
  EXPECT_EQ(count->GetValue(), 7);
  EXPECT_EQ(ticks(makeLoop("ListForeachLoop list=[5,6] item=0", 1)), "0246/3");
  EXPECT_EQ(ticks(makeLoop("ListForeachLoop list=[]", 1)), "0000/0");
  auto backwards = makeLoop("ListForLoop", 1);
  backwards->SetIsReverse(true);
  EXPECT_TRUE(ticks(backwards).ends_with("3/0"));
  EXPECT_EQ(Problems(), "");
}

rt::Ref<Lib::InstructionStackClip> Clip(const rt::Ref<Quillfox::Instruction>& instruction) {
  return rt::New<Lib::InstructionStackClip>(Lib::AddMode::Append, 0, instruction);
}

TEST_F(Scripts, ALineWithinAnotherTakesItsChosenTimeIfThereIsRoom) {
  struct Case {
    float before, chosen;
    const char* beside;
    int frames;
  };
  for (const Case& each :
       {Case{1, 0.5, "Wait duration=0", 2}, {0.5, 1, "Wait duration=0", 2}, {0.5, 1, "Wait duration=3", 4}}) {
    auto choose = Make("Number2Operation b=0"), think = Make("Wait"), hop = Make("Number2Operation b=1");
    const auto seconds = Basic::Float(each.before);
    const auto hops = Basic::Int(0);
    Put(choose, "a", Basic::Float(each.chosen));
    Put(choose, "result", seconds);
    Put(think, "duration", seconds);
    for (const char* field : {"a", "result"}) Put(hop, field, hops);
    auto frog = Make<Lib::BasicLoopInstruction>("ListForLoop"), line = Make<Lib::BasicLoopInstruction>("ListForLoop");
    frog->GetCore()->clips = {Clip(think), Clip(hop)};
    line->GetCore()->clips = {Clip(Make(each.beside)), Clip(choose), Clip(frog)};
    line->GetCore()->clips[1]->addMode = line->GetCore()->clips[2]->addMode = Lib::AddMode::Join;
    line->OnValidate();
    int frames = 0;
    for (; hops->GetValue() == 0 && frames < 9; ++frames) Step(line, 0.25f);
    EXPECT_EQ(frames, each.frames) << each.before << " " << each.chosen << " " << each.beside;
  }
}

TEST_F(Scripts, EachItemOfALoopTakesItsOwnTime) {
  // Each balloon pops after a delay, in a time line within the loop. The one around it counts them then. Before the
  // loop it reads the variable that the loop uses.
  auto wait = Make("Wait"), pop = Make("Number2Operation b=1"), look = Make("Number2Operation b=0");
  auto read = Make("Number2Operation b=0");
  auto each = Make<Lib::IN_ListForeachLoop>("ListForeachLoop list=[0.0,1.5,0.5]");
  const auto popped = Basic::Int(0), seen = Basic::Int(0);
  Put(wait, "duration", each->item = Basic::Float(0));
  for (const char* field : {"a", "result"}) Put(pop, field, popped);
  Put(look, "a", popped);
  Put(look, "result", seen);
  const auto before = Basic::Float(0);
  Put(read, "a", each->item);
  Put(read, "result", before);
  auto inside = Make<Lib::BasicLoopInstruction>("ListForLoop"), around = Make<Lib::BasicLoopInstruction>("ListForLoop");
  inside->GetCore()->clips = {Clip(wait), Clip(pop)};
  each->GetCore()->clips = {Clip(inside)};
  around->GetCore()->clips = {Clip(read), Clip(each), Clip(look)};
  around->OnValidate();
  for (int run = 0; run < 2; ++run) {
    std::string counts;
    popped->SetValue(0);
    each->item->SetRawValue(7.0f);
    for (bool runs = true; runs && counts.size() < 20;) {
      runs = Step(around, 0.6f).starts_with("Running");
      counts += std::to_string(popped->GetValue());
    }
    EXPECT_EQ(counts + "/" + std::to_string(seen->GetValue()), "223/3") << run;
    EXPECT_EQ(before->GetValue(), 7);
  }
  EXPECT_EQ(Problems(), "");
}

TEST_F(Scripts, EachThingOfALoopHopsInItsOwnPlaceWhateverHasLeftTheList) {
  using Things = Quillfox::List<rt::Ref<rt::Transform>>;
  auto things = rt::New<Things>();
  for (float x : {0, 1, 2, 3}) {
    things->Add(rt::New<rt::SceneObject>("thing")->GetTransform());
    things->Get(int(x))->SetPosition({x, 0, 0});
  }
  auto hop = rt::New<Lib::IN_MotionTransformMove>();
  hop->method = Lib::IN_MotionBase::Method::AlongCurve;
  rt::AnimationCurve hump{{{0, 0}, {0.5f, 1}, {1, 0}}};
  hop->ease = Basic::EaseEval(rt::New<Lib::AnimationCurveEaseEvaluator>(hump));
  auto loopOfHops = rt::New<Lib::IN_ListForeachLoop>();
  loopOfHops->list = Basic::TransformList(things);
  loopOfHops->item = hop->transform = Basic::Transform(nullptr);
  loopOfHops->GetCore()->clips = {rt::New<Lib::InstructionStackClip>(Lib::AddMode::Append, 0, hop)};
  const std::function<void(Things&)> changes[] = {
      [](Things&) {},
      [](Things& all) { all.RemoveAt(0); },
      [](Things& all) { all.Insert(0, all.Get(2)), all.RemoveAt(3); },
      [](Things& all) { all.Add(rt::New<rt::SceneObject>("new")->GetTransform()); },
  };
  for (const auto& change : changes) {
    change(*things);
    std::vector<rt::Vector3> before, after;
    for (const auto& thing : things->ToVector()) before.push_back(thing->GetPosition());
    while (Step(loopOfHops, 0.3f).starts_with("Running")) {
    }
    for (const auto& thing : things->ToVector()) after.push_back(thing->GetPosition());
    EXPECT_EQ(before, after);
  }
  EXPECT_EQ(Problems(), "");
}

TEST_F(Scripts, AScriptThatDrivesItsOwnUnitGoesWithItsObject) {
  const std::pair<const char*, const char*> containers[] = {
      {"SimpleLogicContainer\n    _logicUnit: {_instructions: [", "]}"},
      {"OneLineLogicContainer\n    _logicUnit: {instruction: ", "}"},
      {"Lib.StackLogicContainer\n    _source: {_core: {clips: [{instruction: ", "}]}}"},
  };
  for (auto [start, end] : containers) {
    auto toy = LoadScript(std::string("object toy &toy\n  Transform\n  Quillfox.") + start +
                          "!Quillfox.Lib.IN_LogicUnitActionObject {source: <Object &toy>}" + end + "\n");
    rt::WeakRef script(toy->GetComponent<Quillfox::BaseLogicContainer>());
    loop.Step(0.1);
    rt::DestroyImmediate(toy);
    toy = nullptr;
    EXPECT_FALSE(script.IsAlive()) << start;
  }
  EXPECT_EQ(Problems(), "");
}

TEST_F(Scripts, ABubbleIsHeardToPopWhenItIsGone) {
  auto bubble = LoadScript(R"(object bubble
  Transform
  Quillfox.Lib.StackLogicContainer
    _source:
      _core:
        clips: [{instruction: !Quillfox.Lib.Audio.IN_PlayAudio {audioKey: <String "500"> isAsync: <Bool true>}}]
)");
  rt::DestroyImmediate(bubble);
  loop.Step(0.01);
  EXPECT_TRUE(channel->GetInfo("500"));
}

TEST_F(Scripts, UnitsAreDrivenByTheirState) {
  LoadScript(R"(object clock
  Transform
  Quillfox.SimpleLogicContainer
    playOnEnable: false
    _logicUnit:
      _name: Ticking
      _instructions:
        - !Quillfox.Lib.IN_DebugLog
          strContent: <String "started">
        - !Quillfox.Lib.IN_ForeverRunning
)");
  // What happens to a unit that is ready, running and paused; "+" says that it started anew.
  const Case actions[] = {
      {"LogicUnitAction logicUnit=@clock successIfSo=false", "Success Running+, Failed Running, Success Running"},
      {"LogicUnitAction logicUnit=@clock restartIfRunning=true", "Success Running+, Success Running+, Success Running"},
      {"LogicUnitAction logicUnit=@clock action=Pause successIfSo=null", "Failed Ready, Success Paused, Failed Paused"},
      {"LogicUnitAction logicUnit=@clock action=Stop", "Success Ready, Success Ready, Success Ready"},
      {"LogicUnitAction logicUnit=@clock action=5", "Success Ready, Error NotSupported 5 Running, Success Paused"},
      {"LogicUnitRun logicUnit=@clock", "Success Running+, Success Running, Failed Paused"},
      {"LogicUnitRun logicUnit=@clock restartIfIsRunning=true successIfNotRunable=true",
       "Success Running+, Success Running+, Success Paused"},
      {"WaitLogicUnitComplete logicUnit=@clock", "Success Ready, Running Running, Success Paused"},
      {"CheckLogicState logicUnit=@clock targetState=Paused",
       "Failed Ready, Failed Running, Success result=true Paused"},
      {"LogicUnitActionObject source=@clock:rt.Transform useFirst=false targetName='TICKING' action=Stop "
       "successIfSo=false",
       "Failed Ready, Success Ready, Success Ready"},
      {"LogicUnitActionObject source=@clock useFirst=false targetName='other'",
       "Failed Ready, Failed Running, Failed Paused"},
  };
  auto unit = UnitOf("clock");
  for (auto [line, expected] : actions) {
    std::vector<std::string> outcomes;
    for (int state = 0; state < 3; ++state) {
      unit->Stop();
      if (state > 0) unit->Run();
      if (state > 1) unit->Pause();
      log.Clear();
      std::string result = Run(line);
      outcomes.push_back(result + " " + rt::EnumName(unit->GetState()) + (log.Contains("started") ? "+" : ""));
    }
    EXPECT_EQ(rt::Join(", ", outcomes), expected) << line;
  }
  Check({{"LogicUnitAction", "Failed"},
         {"WaitLogicUnitComplete", "Failed"},
         {"CheckLogicState targetState=Destroyed", "Failed"}});
}

TEST_F(Scripts, VariablesAreSetSentAndKeptInStep) {
  auto town = LoadScript(R"(object town &board
  Transform
  Quillfox.SimplyBlackboard
    _val:
      _variables:
        - {name: coins variable: <Int 3>}
        - {name: shown variable: <Int 0>}
        - {name: year variable: <Int 1 _isReadOnly: true>}
  object sign
    Transform
    Quillfox.Lib.MonoVariableSync
      sourceVar: <Int $coins>
      targetVar: <Int $shown>
      syncOnAwake: <Bool true>
  object shop
    Transform
    Quillfox.SimplyBlackboard
      _val:
        _variables:
          - {name: shown variable: <Int 0>}
)");
  auto board = BoardOf("town"), shop = BoardOf("shop");
  EXPECT_EQ(board->Get<int>("shown"), 3);
  Check({
      {"BlackboardSetVariable source=4 target=@town variableName='coins'", "Success"},
      {"BlackboardSetVariable source=4 target=@town variableName='year'", "Failed"},
      {"BlackboardSetVariable source=4 target=@shop variableName='coins'", "Failed"},
      {"BlackboardSetVariable source=4 target=@town variableName=' '", "Error Argument 目标变量名为null"},
      {"BlackboardSetVariableIfAny source=4 target=@owner variableName='coins'", "Failed"},
      {"BlackboardSetVariableIfAny source=4 variableName='coins'", "Error ArgumentNull"},
      {"SendVariable source=@town target=@shop variableName='coins'", "Success"},
      {"SendVariable source=@town target=@shop variableName='shown'", "Failed"},
      {"SendVariable source=@town target=@shop variableName='debts'", "Failed"},
      {"SendVariableIfAny source=@town target=@owner variableName='coins'", "Failed"},
  });
  for (const std::string& line : {"目标黑板" + board->GetId() + "中名为\"year\"的变量不可写",
                                  "无法在目标黑板" + shop->GetId() + "中找到名为\"coins\"的变量",
                                  "无法从源黑板（id：" + board->GetId() + "）中获取到名为\"debts\"的变量",
                                  std::string("目标对象owner无法找到任何有效的黑板容器")})
    EXPECT_TRUE(log.Contains(line)) << line;
  EXPECT_EQ(board->Get<int>("shown"), 4);
  EXPECT_EQ(shop->Get<int>("shown"), 0);
  EXPECT_EQ(Run("SendVariableIfAny source=@town target=@shop variableName='shown' overwrite=true"), "Success");
  EXPECT_EQ(shop->Get<int>("shown"), 4);

  rt::DestroyImmediate(Find("sign")->GetSceneObject());
  EXPECT_EQ(Run("BlackboardSetVariableIfAny source=5 target=@shop variableName='coins'"), "Success");
  EXPECT_EQ(board->Get<int>("coins"), 5);
  board->Set("coins", 6);
  EXPECT_EQ(board->Get<int>("shown"), 4);
}

TEST_F(Scripts, PlayAudioEndsAfterItsStart) {
  auto twice = [&](rt::Ref<Quillfox::Instruction> play) {
    std::string first = Step(play);
    return first + " " + Step(play);
  };
  auto play = Make("Audio.PlayAudio audioKey='500'");
  EXPECT_EQ(twice(play), "Running Success");
  EXPECT_EQ(twice(play), "Running Success") << "turned down, since it still plays";
  EXPECT_EQ(twice(Make("Audio.PlayAudio audioKey='unknown'")), "Running Success");
  channel->Purge();
  Step(play);
  EXPECT_TRUE(channel->GetInfo("500"));

  auto later = Make("Audio.PlayAudio audioKey='700' isAsync=true");
  EXPECT_EQ(twice(later), "Running Running");
  loop.Step(0.01);
  EXPECT_EQ(Step(later), "Success");
  EXPECT_TRUE(channel->GetInfo("700"));

  auto given = Make("Audio.PlayAudio audioKey='given'");
  Put(given, "audioClip", Basic::Object(rt::New<rt::AudioClip>(test::Tone(900, 1))));
  Step(given);
  EXPECT_GT(test::ListenSettled(loop).At(900), 0.1);

  ChannelMediator::RegisterChannel("Voice", "never made");
  log.Clear();
  EXPECT_EQ(Run("Audio.PlayAudio channelName='Voice'"), "Failed");
  EXPECT_EQ(Problems(), "");
  EXPECT_EQ(Run("Audio.PlayAudio channelName='voice'"), "Failed");
  EXPECT_TRUE(log.Contains("当前没有频道映射"));
  Check({{"Audio.PlayAudio channelName=none", "Error ArgumentNull"}});
}

TEST_F(Scripts, PlayAudioFailsWithItsLoadAndErrsWhenThatIsCancelled) {
  struct Broken : aud_test::Tones {
    RT_LOCAL_OBJECT(Broken, aud_test::Tones)
    rt::Task<rt::Ref<rt::AudioClip>> LoadAsync(std::string key, std::string, bool, rt::CancelToken) override {
      co_await rt::NextFrame();
      if (key == "cancelled") throw rt::OperationCanceledException();
      throw rt::InvalidOperationException("the disk is gone");
    }
  };
  Aud::SetAudioLoader(rt::New<Broken>());
  for (auto [key, outcome] : {Case{"faulted", "Failed"}, {"cancelled", "Error"}}) {
    auto play = Make(fmt::format("Audio.PlayAudio audioKey='{}' isAsync=true", key));
    EXPECT_EQ(Step(play), "Running");
    loop.Step(0.01);
    EXPECT_TRUE(Step(play).starts_with(outcome)) << key;
  }
}

TEST_F(Scripts, PlayOptionsFollowTheirVariables) {
  auto script = LoadScript(R"(object radio &radio
  Transform &place
  AudioSource &source
    minDistance: 7
  Quillfox.OneLineLogicContainer
    _logicUnit:
      instruction: !Quillfox.Lib.Audio.IN_PlayAudio
        audioKey: <String "500">
        playOptions: !Quillfox.Lib.Audio.PlayOptionsProxy
          loop: <Bool true>
          playPolicy: Multiple
          maxNumAllowed: <Int 70000>
          fadeOptions: !Quillfox.Lib.Audio.FadeOptionsProxy
            fadeOutTime: <Float 2>
          spatialSettings: !Quillfox.Lib.Audio.SpatialSettingsProxy
            target: <Transform &place>
            minDistance: <Float 3>
            audioSourceRef: <Component &source>
)");
  EXPECT_TRUE(channel->GetInfo("500")->GetLoop());
  auto proxy = In<Lib::Audio::PlayOptionsProxy>(rt::Cast<Quillfox::OneLineInstrLogicUnit>(UnitOf("radio"))->instruction,
                                                "playOptions");
  auto options = proxy->GetPlayOptions();
  EXPECT_EQ(options->PlayPolicy, Aud::PlayPolicy::Multiple);
  EXPECT_EQ(options->MaxNumAllowed, 4464);
  EXPECT_EQ(options->FadeOptions->FadeOutTime, 2);
  EXPECT_EQ(options->SpacialSettings.Target, script->GetTransform());
  EXPECT_EQ(options->SpacialSettings.MinDistance, 7);
  proxy->spatialSettings->audioSourceRef->SetValue(script->GetTransform());
  EXPECT_EQ(proxy->GetPlayOptions()->SpacialSettings.MinDistance, 3);
  EXPECT_EQ(proxy->GetPlayOptions()->SpacialSettings.MaxDistance, 500) << "which is left out";
  EXPECT_EQ(options->SpacialSettings.MinDistance, 7) << "a sound that is loading keeps what it was given";
}

// Meant so, as docs/scripting.md says.
TEST_F(Scripts, ANewSoundEndsTheOneBeforeOnItsChannel) {
  auto play = [&](const char* key, const char* policy) {
    LoadScript(
        fmt::format("object bell\n  Quillfox.OneLineLogicContainer\n    _logicUnit: {{instruction: "
                    "!Quillfox.Lib.Audio.IN_PlayAudio {{audioKey: <String {}> playOptions: "
                    "!Quillfox.Lib.Audio.PlayOptionsProxy {{playPolicy: {}}}}}}}\n",
                    key, policy));
    loop.Step(0.01);
  };
  play("500", "Default");
  play("700", "Default");
  EXPECT_TRUE(channel->GetInfo("700") && !channel->GetInfo("500"));
  play("900", "Multiple");
  EXPECT_TRUE(channel->GetInfo("700") && channel->GetInfo("900"));
}

TEST_F(Scripts, SoundsAndChannelsAreControlled) {
  channel->Play("500 9", Aud::PlayPolicy::Multiple);
  channel->Play("900 9", Aud::PlayPolicy::Multiple);
  // The tones that are heard afterwards.
  const Case steps[] = {
      {"PauseAudio audioKey='500 9'", "-9"},
      {"PauseAudio isPauseAll=true", "--"},
      {"UnPauseAudio audioKey='500 9'", "5-"},
      {"UnPauseAudio isUnPauseAll=true", "59"},
      {"SetAudioChannelData mute=true", "--"},
      {"SetAudioChannelData mute=false volume=0.75 defaultPlayPolicy=3", "59"},
      {"RestartAudio audioKey='900 9' delay=5", "5-"},
      {"RestartAudio audioKey='900 9'", "59"},
      {"StopAudio audioKey='other'", "59"},
      {"StopAudio audioKey='500 9'", "-9"},
      {"SetAudioData audioKey='900 9' mute=true loop=true volume=0.5", "--"},
  };
  for (auto [line, expected] : steps) {
    EXPECT_EQ(Run(std::string("Audio.") + line), "Success") << line;
    test::Heard heard = test::ListenSettled(loop);
    EXPECT_EQ((std::string{heard.At(500) > 0.05 ? '5' : '-', heard.At(900) > 0.05 ? '9' : '-'}), expected) << line;
  }
  Check({
      {"Audio.GetAudioData audioKey='900 9' mute=false loop=false volume=0 length=0 isPlaying=false",
       "Success isPlaying=true length=9 loop=true mute=true volume=0.5"},
      {"Audio.GetAudioChannelData volume=0 isPaused=true defaultPlayPolicy=0",
       "Success defaultPlayPolicy=3 isPaused=false volume=0.75"},
      {"Audio.SetAudioData audioKey='500 9'", "Failed"},
      {"Audio.PurgeAudio", "Success"},
      {"Audio.GetAudioData audioKey='900 9'", "Failed"},
  });
}

}  // namespace instructions_test
