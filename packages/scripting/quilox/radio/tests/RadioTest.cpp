#include "engine/render/Camera.h"
#include "engine/scene/content/DataAsset.h"
#include "scripting/quilox/core/tests/Scripted.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/logics/QuillfoxStartup.h"
#include "scripting/quilox/radio/RadioComponents.h"
#include "scripting/quilox/signal-system/SignalBus.h"

namespace Quillfox::Lib {
namespace {

using Basic = VRef::Basic;
using Emitter = LowLevelRadioEmitter;
using script::Heard;
const rt::Vector3 kAll = rt::Vector3::One();

void Hear(const rt::Box& data) { script::heard.push_back(data.IsEmpty() ? "none" : data.ToString()); }

// Returns the content of a constant variable.
std::string Is(const char* kind, const char* value) {
  return fmt::format("{{_referenceType: !Quillfox.Basic{}RefType {{val: {}}}}}", kind, value);
}

class RadioTest : public script::ScriptTest {
 protected:
  rt::Ref<rt::Transform> At(rt::Vector3 position, const rt::Ref<rt::Transform>& parent = nullptr) {
    auto place = Load("object Place")->GetTransform();
    place->SetParent(parent);
    place->SetPosition(position);
    return place;
  }
  rt::Ref<rt::Canvas> NewCanvas(float scale) {
    auto canvas = Load("object Sheet\n  Canvas\n    mode: World")->GetComponent<rt::Canvas>();
    canvas->GetTransform()->SetLocalScale({scale, scale, 1});
    return canvas;
  }
  template <class Receiver = LowLevelRadioReceiver>
  rt::Ref<Receiver> Listen(std::string_view channel, rt::Ref<rt::Transform> place = nullptr,
                           rt::Ref<rt::Canvas> canvas = nullptr) {
    auto receiver = rt::New<Receiver>();
    receiver->SetUp(channel, owner, place, canvas, [](const rt::Box& data) { Hear(data); });
    return receiver;
  }
  template <class F>
  static std::string Failure(F call) {
    try {
      call();
    } catch (const rt::ArgumentNullException& e) {
      return e.GetParamName();
    } catch (const rt::Exception& e) {
      return e.GetMessage();
    }
    return "no failure";
  }

  rt::Ref<rt::SceneObject> home = Load("object Home");
  rt::Ref<EngineDestroyable> owner = EngineDestroyableExtensions::GetDestroyable(home);
};

TEST_F(RadioTest, AWorldRangeCountsTheChosenAxes) {
  const struct {
    rt::Vector3 place, axes;
    float range;
    bool isHeard;
  } cases[] = {{{4, 5, 1}, kAll, 5, true},  {{4, 5, 1.1}, kAll, 5, false},      {{4, 100, 5}, {0.5, -1, 2}, 5, true},
               {{1, 1, 1}, kAll, 0, false}, {{90, 0, 0}, kAll, -1, true},       {{90, 0, 0}, kAll, NAN, true},
               {{90, 0, 0}, {}, 1, true},   {{90, 1, 1}, {NAN, 1, 1}, 5, false}};
  for (const auto& [place, axes, range, isHeard] : cases) {
    auto receiver = Listen("door", At(place));
    Emitter::Emit("door", range, axes, At(kAll), nullptr);
    EXPECT_EQ(Heard(), isHeard ? "none" : "") << place.x << " " << place.y << " " << place.z << " within " << range;
  }
}

TEST_F(RadioTest, ACanvasRangeIsInTheCanvasUnits) {
  auto canvas = NewCanvas(2), other = NewCanvas(2);
  auto origin = At({20, 0, 0}, canvas->GetTransform());
  const struct {
    rt::Ref<rt::Canvas> canvas;
    rt::Vector3 place;
    float range;
    bool isHeard;
  } cases[] = {{canvas, {26, 8, 99}, 5, true}, {canvas, {26, 9, 0}, 5, false}, {canvas, {20, 0, 0}, 0, true},
               {other, {20, 0, 0}, 5, false},  {nullptr, {13, 4, 0}, 5, true}, {nullptr, {20, 0, 0}, 5, false}};
  for (const auto& each : cases) {
    auto receiver = Listen("door", At(each.place, each.canvas ? each.canvas->GetTransform() : nullptr), each.canvas);
    Emitter::Emit("door", each.range, kAll, origin, canvas);
    EXPECT_EQ(Heard(), each.isHeard ? "none" : "") << each.place.x << " " << each.place.y;
  }
  EXPECT_EQ(Failure([&] { Emitter::Emit("door", 1, kAll, origin, other); }), "trans不属于uiCanvas之下");
  EXPECT_EQ(Failure([&] { Listen("door", origin, other); }), "trans不属于uiCanvas之下");
  EXPECT_THROW(Emitter::Emit("door", 1, kAll, nullptr, nullptr), rt::NullReferenceException);
}

TEST_F(RadioTest, ACanvasWithACameraMeasuresOnTheScreen) {
  auto canvas = NewCanvas(2);
  auto camera = At({0, 0, -10})->GetSceneObject()->AddComponent<rt::Camera>();
  canvas->SetWorldCamera(camera);
  // Seen from the camera, this receiver stands right behind the emitter.
  auto behind = Listen("door", At({2, 0, 10}, canvas->GetTransform()), canvas);
  Emitter::Emit("door", 0.01f, kAll, At({1, 0, 0}, canvas->GetTransform()), canvas);
  EXPECT_EQ(Heard(), "none");
  Emitter::Emit("door", 1, kAll, At({2, 0, 0}, canvas->GetTransform()), canvas);
  EXPECT_EQ(Heard(), "");
}

TEST_F(RadioTest, TypedAndUntypedDoNotHearEachOther) {
  auto untyped = Listen("door");
  auto ints = Listen<LowLevelRadioReceiverOf<int>>("door");
  auto texts = Listen<LowLevelRadioReceiverOf<Text>>("+");
  Emitter::Emit("door", 1);
  Emitter::Emit("door", rt::Box(2));
  Emitter::Emit("door", 3.5f);
  Emitter::Emit("door", "four");
  Emitter::Emit("window", Text());
  EXPECT_EQ(Heard(), "1 2 four none");
  EXPECT_EQ(CountLogged("不匹配的Data类型"), 9);
  // Without a place, only a typed receiver hears ranged signals.
  Emitter::Emit("door", 5, 1, kAll, At({99, 0, 0}), nullptr);
  Emitter::Emit("door", rt::Box(6), 999, kAll, At({}), nullptr);
  EXPECT_EQ(Heard(), "5");
}

TEST_F(RadioTest, TearDownEndsItsOwnSubscriptionsAlone) {
  size_t nodes = SignalBus::CountNodes();
  auto first = rt::New<LowLevelRadioReceiver>(), second = rt::New<LowLevelRadioReceiver>();
  first->SetUp("door", owner, [&] { Hear("first"), second->TearDown(); });
  second->SetUp("door", owner, [] { Hear("second"); });
  EXPECT_EQ(Failure([&] { first->SetUp("door", owner, [] {}); }), "当前RadioReceiver已经在接收了");
  Emitter::Emit("door");
  Emitter::Emit("door");
  EXPECT_EQ(Heard(), "first first");
  first->TearDown();
  EXPECT_EQ(SignalBus::CountNodes(), nodes);

  // The receiver keeps the handle of its object, and leaves from inside its own callback.
  first->SetUp("bell", EngineDestroyableExtensions::GetDestroyable(home), [&] { first->TearDown(), Hear("bell"); });
  second->SetUp("bell", owner, [] { Hear("again"); });
  Emitter::Emit("bell");
  rt::DestroyImmediate(home);
  Emitter::Emit("bell");
  EXPECT_EQ(Heard(), "bell again");
}

TEST_F(RadioTest, AFailedSetUpLeavesItIdle) {
  size_t nodes = SignalBus::CountNodes();
  auto receiver = rt::New<LowLevelRadioReceiverOf<int>>();
  auto gone = EngineDestroyableExtensions::GetDestroyable(nullptr);
  EXPECT_EQ(Failure([&] { receiver->SetUp("door", nullptr, [] {}); }), "refObj");
  EXPECT_EQ(Failure([&] { receiver->SetUp("door", owner, rt::Action<int>()); }), "onDataReceived");
  EXPECT_ANY_THROW(receiver->SetUp(std::string(493, 'x'), owner, [] {}));
  receiver->SetUp("door", gone, [] {});
  EXPECT_EQ(SignalBus::CountNodes(), nodes);
  receiver->SetUp(std::string(492, 'x'), owner, [](int value) { Hear(value); });
  Emitter::Emit(std::string(492, 'x'), 7);
  EXPECT_EQ(Heard(), "7");
}

TEST_F(RadioTest, SettingsSayWhatIsMissing) {
  InitializeContext ctx{home};
  auto emitter = rt::New<RadioEmitter>();
  emitter->Emit();
  EXPECT_EQ(CountLogged("RadioEmitter尚未初始化！"), 1);
  emitter->range->SetValue(0);
  emitter->Initialize(ctx, false);
  EXPECT_EQ(Failure([&] { emitter->SetUp(); }), "transform");

  auto receiver = rt::New<RadioReceiverFloat>();
  receiver->channelName = Basic::String(" ");
  receiver->isRangedReceiver = receiver->isRangedByCanvas = Basic::Bool(true);
  receiver->transform = Basic::Transform(home->GetTransform());
  EXPECT_TRUE(Failure([&] { receiver->Initialize({rt::New<rt::DataAsset>()}, false); }).ends_with("作为refObj"));
  receiver->Initialize(ctx, false);
  EXPECT_EQ(Failure([&] { receiver->SetUp(); }), "channelName.Value");
  receiver->channelName->SetValue("door");
  EXPECT_EQ(Failure([&] { receiver->SetUp(); }), "canvas");
}

TEST_F(RadioTest, ARangeMayBeginAndItsPlaceBeReplacedWhileTheEmitterIsInUse) {
  auto player = At({});
  auto emitter = rt::New<RadioEmitter>();
  emitter->channel = Basic::String("door");
  emitter->transform = Basic::Transform(player);
  emitter->Initialize({home}, false);
  emitter->SetUp();
  auto near = Listen("door", At({1, 0, 0})), far = Listen("door", At({9, 0, 0}));
  emitter->Emit(rt::Box(1));
  emitter->range->SetValue(5);
  emitter->Emit(rt::Box(2));
  EXPECT_EQ(Heard(), "1 1 2");
  emitter->transform->SetValue(At({8, 0, 0}));
  rt::DestroyImmediate(player->GetSceneObject());
  emitter->Emit(rt::Box(3));
  EXPECT_EQ(Heard(), "3");
}

// Authored arguments are texts, and the emitter's methods send its fields: meant so, as docs/scripting.md says.
TEST_F(RadioTest, ComponentsSendAndHearThroughAuthoredEvents) {
  auto ear = Load(R"(object Ear
  Quillfox.Lib.MonoRadioReceiver
    channelName: door
    isRangedReceiver: true
    _dataReceivedEvent: {calls: [{target: &relay method: Emit argument: "opened"}]}
  Quillfox.Lib.MonoRadioEmitter &relay
    channelName: news
  Quillfox.Lib.MonoRadioReceiver
    channelName: door
    isRangedReceiver: true
    isRangedByCanvas: true
)");
  EXPECT_EQ(CountLogged("无法找到父级Canvas"), 1);
  auto mouth = Load("object Mouth\n  Quillfox.Lib.MonoRadioEmitter\n    range: 2\n    dataFloat: 2.5")
                   ->GetComponent<MonoRadioEmitter>();
  EXPECT_EQ(Failure([&] { mouth->EmitNoData(); }), "channelName");
  mouth->channelName = "door";
  auto news = Listen<LowLevelRadioReceiverOf<std::string>>("news");
  Frames(1);
  mouth->EmitNoData();
  EXPECT_EQ(Heard(), "opened");
  ear->GetTransform()->SetPosition({0, 0, 3});
  mouth->EmitNoData();
  EXPECT_EQ(Heard(), "");

  auto floats = rt::New<RadioReceiverFloat>();
  floats->channelName = Basic::String("door");
  floats->Initialize({home}, false);
  floats->SetUp();
  floats->DataReceived->AddListener([](float value) { Hear(value); });
  mouth->affectAxisZ = false;
  mouth->EmitDataFloat();
  EXPECT_EQ(Heard(), "2.5");

  auto relay = ear->GetComponent<MonoRadioEmitter>();
  relay->channelName = "door";
  relay->range = 1;
  relay->EmitDataFloat();
  EXPECT_EQ(Heard(), "0") << "it had no range at first";
}

TEST_F(RadioTest, AFloatIsWrittenIntoAnotherObjectOnlyWithinRange) {
  auto sender = Load(fmt::format(R"(object Dimmer
  Transform &here
  Quillfox.Lib.MonoRadioEmitterPropSync
    radioEmitter:
      channel: {0}
      range: {1}
      affectAxisX: {2}
      transform: {3}
      property: !Quillfox.FloatRef {{}}
      emitOnPropertyChanged: {2}
)",
                                 Is("String", "level"), Is("Float", "5"), Is("Bool", "true"), Is("Transform", "&here")))
                    ->GetComponent<MonoRadioEmitterPropSync>();
  auto lamp = [&](const char* kind) {
    return Load(fmt::format(R"(object Lamp
  Transform &here
  Quillfox.Lib.MonoRadioPropSync
    receiver: {{channelName: {} isRangedReceiver: {} transform: {} property: !Quillfox.{}Ref {{}}}}
)",
                            Is("String", "level"), Is("Bool", "true"), Is("Transform", "&here"), kind))
        ->GetComponent<MonoRadioPropSync>();
  };
  sender->radioEmitter->property->SetRawValue(0.25f);
  sender->Emit();
  auto near = lamp("Float"), far = lamp("Float"), counter = lamp("Int");
  far->GetTransform()->SetPosition({6, 0, 0});
  auto level = [](const auto& each) { return each->receiver->property->GetRawValue().ToString(); };
  Frames(1);
  EXPECT_EQ(level(near), "0.25") << "was sent before it had started";
  auto source = sender->radioEmitter->property;
  source->SetRawValue(0.5f);
  EXPECT_EQ(level(near) + " " + level(far) + " " + level(counter), "0.5 0 0");

  // Setting either side up again doubles nothing, and a destroyed sender is silent.
  sender->SetUp();
  near->SetUp();
  near->receiver->advanceDataHandler = &Hear;
  sender->GetTransform()->SetPosition({3, 0, 0});
  source->SetRawValue(2.f);
  rt::DestroyImmediate(sender);
  source->SetRawValue(3.f);
  EXPECT_EQ(Heard() + " " + level(near) + " " + level(far), "2 0.5 2");
}

TEST_F(RadioTest, TheAdvancedSyncRunsItsInstructionsOncePerValue) {
  QuillfoxStartup::Initialize().Forget();
  auto sync = Load(fmt::format(R"(object Gauge
  Quillfox.Lib.MonoRadioPropSyncAdvance &self
    receiver: {{channelName: {} property: !Quillfox.FloatRef {}}}
    _blackboard: {{_variables: [{{name: radioInitValue variable: !Quillfox.IntRef {{}}}}]}}
    instructions:
      - !Quillfox.Lib.IN_RadioEmitterData
        emitter: {{channel: {}}}
        data: !Quillfox.FloatRef
          _referenceType: !Quillfox.BlackboardFloatRefType
            refInfo: {{place: Target targetObject: &self key: radioData}}
      - !script.IN_Say {{label: busy waits: 2}}
)",
                               Is("String", "level"), Is("Float", "7"), Is("String", "echo")))
                  ->GetComponent<MonoRadioPropSyncAdvance>();
  EXPECT_EQ(CountLogged("当前黑板中的数据变量的值类型为"), 1);
  auto echo = Listen("echo");
  auto board = sync->GetBlackboard();
  board->GetVariableChanged()->AddListener([](std::string key) { Hear(key); });
  Frames(1);
  Emitter::Emit("level", 1.f);
  Emitter::Emit("level", 2.f);
  EXPECT_EQ(Heard(), "radioData 1 busy radioData");
  EXPECT_EQ(Frames(3), "busy|busy|");
  Emitter::Emit("level", 3.f);
  EXPECT_EQ(Heard(), "radioData 3 busy");
  EXPECT_EQ(board->Get<float>("radioInitValue"), 7);
  EXPECT_EQ(board->GetVariable("radioProp"), sync->receiver->property);
  rt::DestroyImmediate(sync);
  Emitter::Emit("level", 4.f);
  EXPECT_EQ(Frames(1), "");
  QuillfoxStartup::Cleanup();
}

TEST_F(RadioTest, ATriggerRunsTheUnitsOfItsObject) {
  auto unit = [](const char* label) {
    return fmt::format(
        "  Quillfox.SimpleLogicContainer\n    playOnEnable: false\n"
        "    _logicUnit: {{_useRandomId: false _id: \"{0}+\" _instructions: [!script.IN_Say {{label: {0} waits: "
        "1}}]}}\n",
        label);
  };
  // Two of a kind, whose units have the same ids.
  for (int i = 0; i < 2; ++i)
    Load("object Door\n" + unit("creak") + unit("swing") +
         "  Quillfox.Lib.MonoRadioLogicUnitTrigger\n    triggerSelfLogicUnits: true\n    receiver: {channelName: " +
         Is("String", "door") + "}\n");
  Load("object Wall\n  Quillfox.Lib.MonoRadioLogicUnitTrigger\n    receiver: {channelName: " + Is("String", "door") +
       "}\n");
  auto plain = Listen("door");
  Frames(1);
  EXPECT_EQ(CountLogged("logicUnits"), 1);
  auto trigger = rt::New<RadioEmitterLogicUnitTrigger>();
  trigger->channel = Basic::String("door");
  trigger->Initialize({home}, false);
  Emitter::Emit("door");
  trigger->Emit();
  trigger->Emit();
  EXPECT_EQ(Heard(), "none creak swing creak swing");
}

// Meant so, as docs/scripting.md says.
TEST_F(RadioTest, InstructionsSendUntyped) {
  auto run = [&](const std::string& name, const std::string& emitter, const std::string& fields) {
    return Load(fmt::format("object Unit\n  Quillfox.OneLineLogicContainer\n    _logicUnit:\n"
                            "      instruction: !Quillfox.Lib.{} {{emitter: {{channel: {} {}}} {}}}\n",
                            name, Is("String", "door"), emitter, fields))
        ->GetComponent<OneLineLogicContainer>();
  };
  std::vector<rt::Box> got;
  auto receiver = rt::New<LowLevelRadioReceiver>();
  receiver->SetUp("door", owner, [&](const rt::Box& data) { got.push_back(data); });
  std::string three = "!Quillfox.FloatRef " + Is("Float", "3");
  run("IN_RadioEmitter", "", "");
  run("IN_RadioEmitterData", "", "data: " + three);
  run("IN_RadioEmitterList", "", "datas: [" + three + " !Quillfox.IntRef {_referenceType: none} " + three + "]")->Run();
  ASSERT_EQ(got.size(), 4);
  EXPECT_TRUE(got[0].IsEmpty() && got[1] == rt::Box(3.f) && got[2] == got[3]);
  EXPECT_EQ(got[2].Get<rt::Ref<RadioDataArray>>()->items, (std::vector<rt::Box>{3.f, {}, 3.f}));
  EXPECT_EQ(log.Lines(), std::vector<std::string>());

  run("IN_RadioEmitter", "range: " + Is("Float", "5"), "");
  EXPECT_GE(CountLogged("] transform"), 1);
  EXPECT_EQ(got.size(), 4);
}

}  // namespace
}  // namespace Quillfox::Lib
