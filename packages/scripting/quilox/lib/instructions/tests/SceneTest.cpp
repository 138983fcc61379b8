#include "engine/animation/Animator.h"
#include "engine/animation/AnimatorController.h"
#include "engine/core/Describe.h"
#include "engine/device/InputFeed.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/ParticleSystem.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/tasks/Time.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "engine/video/VideoPlayer.h"
#include "engine/video/tests/Films.h"
#include "foundation/union/DizerUzevudu.h"
#include "scene-tools/effects/EffectManager.h"
#include "scene-tools/effects/EffectPlayer.h"
#include "scene-tools/effects/tests/Shelf.h"
#include "scripting/quilox/lib/instructions/EffectInstructions.h"
#include "scripting/quilox/lib/instructions/tests/Cases.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "tests/support/Allocations.h"
#include "tests/support/TempAppFolders.h"

namespace instructions_test {
class Bell : public rt::Behaviour {
  RT_OBJECT(Bell)
  void Ring(int times) { rung += times; }
  int rung = 0;
};
class Plaque : public rt::Component {
  RT_OBJECT(Plaque)
};

RT_CLASS(Plaque, RT_BASES(rt::Component));
RT_CLASS(Bell, RT_BASES(rt::Behaviour), RT_METHOD(Ring));

namespace Lib = Quillfox::Lib;
using Basic = Quillfox::VRef::Basic;

class Scene : public InstructionTest {
 protected:
  // The house looks along the world's x axis, and so does its door, which lies at (12,0,0).
  rt::Ref<rt::SceneObject> LoadHouse() {
    auto house = Load(R"(object house
  Transform
    localPosition: 10 0 0
    localScale: 2 2 2
  instructions_test.Bell
  object door
    Transform
      localPosition: 0 0 1
    BoxCollider
    object knob
      Transform
  object window
    Transform
)");
    house->GetTransform()->SetEulerAngles({0, 90, 0});
    return house;
  }
  static rt::Ref<rt::SceneObject> AddBox(const char* name, float z, int layer = 0) {
    auto box = rt::New<rt::SceneObject>(name);
    box->GetTransform()->SetPosition({0, 0, z});
    box->SetLayer(layer);
    box->AddComponent<rt::BoxCollider>();
    return box;
  }
};

TEST_F(Scene, TransformsAreAsked) {
  LoadHouse();
  Find("window")->SetLocalEulerAngles({120, 0, 0});
  Check({
      {"TransformGetChild transformHolder=@house index=99", "Success result=@window"},
      {"TransformGetChild transformHolder=@house index=2 clampIndex=false", "Failed"},
      {"TransformGetChild transformHolder=@house index=-1 clampIndex=false", "Error IndexOutOfRange index"},
      {"TransformGetChild transformHolder=@knob", "Failed"},
      {"TransformGetChild", "Error InvalidCast 类型不合法！目标类型rt.Transform，实际类型NULL"},
      {"TransformGetRotation transformHolder=@door useAngles=true targetAngles=(9,9,9)",
       "Success targetAngles=(0,90,0)"},
      {"TransformGetRotation transformHolder=@door space=Self targetRotation=(1,0,0,0)",
       "Success targetRotation=(0,0,0,1)"},
      {"TransformGetRotation transformHolder=@window space=Self useAngles=true targetAngles=(9,9,9)",
       "Success targetAngles=(120,0,0)"},
      {"TransformGetRotation transformHolder=@door useAngles=true", "Error NullReference targetAngles"},
      {"TransformTransformPoint transformHolder=@house position=(0,0,1)", "Success result=(12,0,0)"},
      {"TransformTransformDirection transformHolder=@house direction=(0,0,1)", "Success result=(1,0,0)"},
      {"TransformInverseTransformPoint transformHolder=@house position=(12,0,0)", "Success result=(0,0,1)"},
      {"TransformInverseTransformDirection transformHolder=@house direction=(1,0,0)", "Success result=(0,0,1)"},
      {"TransfromFind transformHolder=@house path='door/knob'", "Success result=@knob"},
      {"TransfromFind transformHolder=@house path='knob' result=@door", "Failed result=none"},
      {"TransfromFind transformHolder=@house result=@door", "Failed"},
      {"SceneObjectFind query='knob'", "Success result=@knob"},
      {"SceneObjectFind parent=@house query='knob' result=@door alwaysSuccess=true", "Success result=none"},
      {"SceneObjectFind", "Failed"},
  });
}

TEST_F(Scene, TransformsAreMoved) {
  // The door's place and forward axis after half a second.
  const Case moves[] = {
      {"TransformTranslate transformHolder=@door translation=(0,0,1)", "(13,0,0) (1,0,0)"},
      {"TransformTranslate transformHolder=@door translation=(0,0,4) space=World useDeltaTime=true",
       "(12,0,2) (1,0,0)"},
      {"TransformTranslate transformHolder=@door translation=(0,0,1) isUseTranslateSpace=false", "(12,0,1) (1,0,0)"},
      {"TransformTranslate transformHolder=@door useTranslationVector=false useSelfDirection=true selfDirection=Left "
       "distance=3",
       "(12,0,3) (1,0,0)"},
      {"TransformLookAt transformHolder=@door worldPosition=(12,0,-5)", "(12,0,0) (0,0,-1)"},
      {"TransformRotateAngles transformHolder=@door axis=(0,0,1) angles=90", "(12,0,0) (0,1,0)"},
      {"TransformRotateEuler transformHolder=@door euler=(90,0,0) space=Self", "(12,0,0) (0,-1,0)"},
      {"TransformRotateXYZ transformHolder=@door z=-90", "(12,0,0) (0,-1,0)"},
      {"TransformSetParent transformHolder=@door worldPositionStays=null", "(0,0,1) (0,0,1)"},
      {"TransformSetParent transformHolder=@door target=@owner worldPositionStays=true", "(12,0,0) (1,0,0)"},
      {"Spin transform=@door rotationSpeed=(180,0,0)", "(12,0,0) (0,-1,0)"},
      {"Orbit transform=@door orbitCenterTransform=@house orbitRotationSpeed=180", "(12.89,0,-0.7754) (1,0,0)"},
      {"Orbit transform=@door orbitCenterOffset=(-2,4,0) orbitRotationSpeed=0 orbitCorrectionSpeed=1",
       "(12.4,1.584,0) (1,0,0)"},
      {"Orbit transform=@door orbitCenterTransform=@house additiveOrbitRotation=true orbitRotationAxis=(0,0,1) "
       "orbitRadius=0",
       "(10.01,0,0) (1,0,0)"},
  };
  for (auto [line, expected] : moves) {
    auto house = LoadHouse();
    auto door = Find("door");
    EXPECT_EQ(Run(line, 0.5f), "Success") << line;
    EXPECT_EQ(Show(door->GetPosition()) + " " + Show(door->GetForward()), expected) << line;
    rt::DestroyImmediate(door->GetSceneObject());
    rt::DestroyImmediate(house);
  }
  auto house = LoadHouse();
  Check({
      {"TransformSetSiblingIndex transformHolder=@door index=99", "Success"},
      {"TransformTranslate transformHolder=@door translation=(3e38,3e38,3e38)", "Error Argument"},
      {"TransformRotateAngles transformHolder=@door axis=(0,1,0) angles=nan", "Error Argument"},
      {"Orbit transform=@door orbitRadius=nan", "Error Argument"},
      {"Spin transform=@door rotationSpeed=(inf,0,0)", "Error Argument"},
      {"Spin", "Failed"},
  });
  EXPECT_EQ(Find("door")->GetSiblingIndex(), 1);
  EXPECT_EQ(Show(Find("knob")->TransformPoint({0, 0, 1})), "(14,0,0)");
}

TEST_F(Scene, ObjectsAreSwitchedToldAndDestroyed) {
  auto house = LoadHouse();
  auto bell = house->GetComponent<Bell>();
  auto door = Find("door")->GetSceneObject(), window = Find("window")->GetSceneObject();
  house->AddComponent<rt::Animator>();
  auto plaque = house->AddComponent<Plaque>();
  auto picture = rt::New<rt::SceneObject>("sign")->AddComponent<rt::UIImage>();
  Check({
      {"SceneObjectSendMessage target=@knob methodName='Ring' data=1", "Success"},
      {"SceneObjectSendMessage target=@knob methodName='Ring' data=2 sendUpwards=true", "Success"},
      {"SceneObjectSendMessage methodName='Ring'", "Failed"},
      {"SceneObjectSendMessage target=@house methodName=' '", "Error NullReference methodName"},
      {"ComponentSetEnable target=@house:instructions_test.Bell toggleActive=true active=true", "Success"},
      {"ComponentSetEnable target=@house:instructions_test.Plaque", "Success"},
      {"ComponentSetEnable target=@sign:rt.UIImage", "Success"},
      {"ComponentSetEnable target=@door:rt.BoxCollider", "Failed"},
      {"ComponentSetEnable target=@house:rt.Animator", "Failed"},
      {"SceneObjectSetActive target=@window", "Success"},
      {"SceneObjectSetActive", "Success"},
      {"DestroyObject target=@door:rt.BoxCollider alsoDestroyParentGO=true", "Success"},
      {"DestroyObject target=@house:rt.Animator", "Success"},
      {"DestroyObject", "Failed"},
  });
  EXPECT_EQ(bell->rung, 2);
  EXPECT_FALSE(bell->GetEnabled() || plaque->GetEnabled() || picture->GetEnabled() || window->GetActiveSelf());
  EXPECT_TRUE(door);
  loop.Step(0.1);
  EXPECT_FALSE(door || house->GetComponent<rt::Animator>());
  EXPECT_TRUE(house);
}

TEST_F(Scene, CopiesArePlaced) {
  LoadHouse();
  rt::New<rt::SceneObject>("panel")->AddComponent<rt::RectTransform>();
  auto place = [&](const std::string& fields, rt::Ref<Lib::IValueRandomizer> scale = nullptr) {
    auto make = Make("InstantiateSceneObject result=none " + fields);
    Put(make, "scaleRandomizer", scale);
    Step(make);
    auto copy = In<Quillfox::SceneObjectRef>(make, "result")->GetValue()->GetTransform();
    return Show(copy->GetPosition()) + Show(copy->GetEulerAngles()) + Show(copy->GetLocalScale());
  };
  EXPECT_EQ(place("source=@door"), "(0,0,1)(0,0,0)(1,1,1)");
  EXPECT_EQ(place("source=@window parent=@house setPosition=true position=(0,1,0) setRotation=true rotation=(0,10,0)"),
            "(10,2,0)(0,100,0)(1,1,1)");
  EXPECT_EQ(place("source=@window parent=@house setPosition=true position=(0,1,0) setPositionMode=WorldPoition "
                  "setRotation=true setRotationMode=WorldRotation setScale=true scale=(1,2,3)"),
            "(0,1,0)(0,0,0)(1,2,3)");
  EXPECT_EQ(place("source=@panel setPosition=true position=(4,5,6) setPositionMode=AnchorPosition"),
            "(4,5,0)(0,0,0)(1,1,1)");
  auto three = rt::New<Lib::FloatRangeRandomizer>();
  three->minInclusive = three->maxInclusive = Basic::Float(3);
  EXPECT_EQ(place("source=@knob setPosition=true position=(4,5,6) setPositionMode=AnchorPosition setScale=true", three),
            "(0,0,0)(0,0,0)(3,3,3)");
  // Its own script starts from where the copy is put.
  Load(R"(object hopper
  Transform &hopper
  Quillfox.SimpleLogicContainer
    _logicUnit:
      _instructions:
        - !Quillfox.Lib.IN_TransformTranslate
          transformHolder: {_referenceType: !Quillfox.BasicTransformRefType {val: &hopper}}
          translation: {_referenceType: !Quillfox.BasicVector3RefType {val: (0 1 0)}}
)");
  EXPECT_EQ(place("source=@hopper setPosition=true position=(4,5,6)"), "(4,6,6)(0,0,0)(1,1,1)");
  EXPECT_EQ(Run("InstantiateSceneObject"), "Failed");
}

TEST_F(Scene, KeysAreAskedByName) {
  for (rt::KeyCode key : {rt::KeyCode::Alpha1, rt::KeyCode::LeftShift, rt::KeyCode::UpArrow})
    rt::InputFeed::KeyDown(key);
  loop.Step(0.1);
  rt::InputFeed::KeyUp(rt::KeyCode::UpArrow);
  rt::InputFeed::KeyDown(rt::KeyCode::A);
  loop.Step(0.1);
  Check({
      {"KeyboardEvent key='A'", "Success result=true"},
      {"KeyboardEvent key='1'", "Failed"},
      {"KeyboardEvent key='1' eventType=DownAndHold", "Success result=true"},
      {"KeyboardEvent key='left shift' eventType=DownAndHold", "Success result=true"},
      {"KeyboardEvent key='up' eventType=Up", "Success result=true"},
      {"KeyboardEvent", "Failed"},
      {"KeyboardEvent key='any'", "Error Argument"},
  });
}

TEST_F(Scene, RaysHitByLayerAndDistance) {
  AddBox("ignored", 2, 2), AddBox("near", 4, 3), AddBox("far", 8, 8);
  Check({
      {"PhysicsRaycast direction=(0,0,5) resultPoint=(9,9,9) resultDistance=9 resultNormal=(9,9,9) resultTriIndex=9",
       "Success resultDistance=3.5 resultHit=true resultNormal=(0,0,-1) resultPoint=(0,0,3.5) resultTransform=@near "
       "resultTriIndex=-1"},
      {"PhysicsRaycast direction=(0,0,1) maxDistance=3 resultHit=true resultTransform=@far", "Failed resultHit=false"},
      {"PhysicsRaycast direction=(0,0,1) layerMasks=[40]", "Success resultHit=true resultTransform=@far"},
      {"PhysicsRaycast direction=(0,0,1) layerMasks=[3,8] inverseLayerMask=true",
       "Success resultHit=true resultTransform=@ignored"},
      {"PhysicsRaycast direction=(0,0,1) layerMasks=[] inverseLayerMask=true",
       "Success resultHit=true resultTransform=@near"},
      {"PhysicsRaycastAll direction=(0,0,1) maxDistance=5 resultTransforms=[@far:rt.Transform] resultDistances=none",
       "Success hitsCount=1 resultDistances=[3.5] resultTransforms=[@near]"},
      {"PhysicsRaycastAll direction=(0,1,0) resultTransforms=[] resultPoints=[(1,2,3)]", "Failed resultPoints=[]"},
      {"PhysicsRaycastAll direction=(0,0,1) resultTransforms=null", "Success hitsCount=2"},
      {"PhysicsRaycastHit direction=(0,0,1) target=@far", "Failed"},
      {"PhysicsRaycastHit direction=(0,0,1) target=@far raycastAll=true", "Success result=true"},
  });
  auto hit = Make("PhysicsRaycastHit direction=(0,0,1) target=@near");
  EXPECT_EQ(Step(hit), "Success result=true");
  In(hit, "direction")->SetRawValue(rt::Vector3{0, 1, 0});
  EXPECT_EQ(Step(hit), "Failed result=false");

  for (int i = 0; i < 58; ++i) AddBox("more", float(10 + 2 * i));
  for (auto [limit, count] : {std::pair(0, 60), {3, 3}, {80, 50}}) {
    auto all = Make("PhysicsRaycastAll direction=(0,0,1) resultTransforms=[] resultDistances=[] maxHitsCount=" +
                    std::to_string(limit));
    Step(all), Step(all);
    int64_t allocations = test_support::CountAllocations();
    all->Evaluate({});
    if (limit > 0) EXPECT_EQ(test_support::CountAllocations(), allocations);
    auto transforms = In<Quillfox::TransformListRef>(all, "resultTransforms")->GetValue();
    auto distances = In<Quillfox::FloatListRef>(all, "resultDistances")->GetValue();
    ASSERT_EQ(transforms->GetCount(), count);
    for (int i = 0; i < count; ++i) EXPECT_NEAR(distances->Get(i), transforms->Get(i)->GetPosition().z - 0.5f, 1e-3f);
  }
}

TEST_F(Scene, ForcesActByTheirMode) {
  auto body = AddBox("crate", 0)->AddComponent<rt::RigidBody>();
  body->mass = 2;
  body->useGravity = false;
  float step = float(rt::Time::GetPhysicsStep());
  const std::pair<const char*, float> modes[] = {
      {"Impulse", 5}, {"VelocityChange", 10}, {"Force", 5 * step}, {"Acceleration", 10 * step}};
  for (auto [mode, speed] : modes) {
    body->velocity = {};
    EXPECT_EQ(Run(std::string("RigidbodyAddForce componentHolder=@crate:rt.RigidBody force=(10,0,0) mode=") + mode),
              "Success");
    loop.Step(3 * step);
    EXPECT_NEAR(body->velocity.x, speed, 1e-4f) << mode;
  }
  Check({
      {"RigidbodyAddForce componentHolder=@crate:rt.RigidBody force=(nan,0,0)", "Error ArgumentOutOfRange"},
      {"RigidbodyAddForce componentHolder=@crate:rt.BoxCollider",
       "Error InvalidCast 类型不合法！目标类型RigidBody，实际类型BoxCollider"},
      {"RigidbodyAddForce container=@crate", "Failed"},
      {"RigidbodyAddForce useContainer=true containerTrans=@crate componentIndex=-3", "Success"},
      {"RigidbodyAddForce useContainer=true container=@owner containerTrans=@crate", "Failed"},
      {"RigidbodyAddForce useContainer=true container=@crate componentIndex=1", "Failed"},
  });
}

TEST_F(Scene, CamerasConvertPoints) {
  EXPECT_EQ(Run("SetMainCamera"), "Failed");
  auto eye = rt::New<rt::SceneObject>("eye");
  eye->SetTag("MainCamera");
  rt::Vector3 onScreen = eye->AddComponent<rt::Camera>()->WorldToScreenPoint({1, 2, 5});
  EXPECT_EQ(Run("SetMainCamera"), "Success result=@eye");
  EXPECT_EQ(Run("CameraWorldToScreenPoint componentHolder=@eye:rt.Camera position=(1,2,5)"),
            "Success result=" + Show(onScreen));
  auto back = Make("CameraScreenToWorldPoint componentHolder=@eye:rt.Camera");
  Put(back, "position", Basic::Vector3(onScreen));
  EXPECT_EQ(Step(back), "Success result=(1,2,5)");
}

TEST_F(Scene, LinesAreLoggedAndEventsRaised) {
  Run("DebugLog strContent='{plain}' logLevel=Warning");
  Run("DebugLogFormat format='{0}|{1}|{3}' var1='a' var4='d' logLevel=Error");
  EXPECT_EQ(Run("DebugLogFormat format='{0}!' var1='oh' logLevel=Exception"), "Success");
  EXPECT_EQ(log.Lines(rt::LogType::Warning), std::vector<std::string>{"{plain}"});
  EXPECT_EQ(log.Lines(rt::LogType::Error), std::vector<std::string>{"a||d"});
  EXPECT_TRUE(log.Lines(rt::LogType::Exception).at(0).starts_with("DebugInstructionException: oh!"));
  Check({{"DebugLogFormat format='{4}' logLevel=Exception", "Error Format"}, {"EngineEvent", "Success"}});

  auto bell = LoadHouse()->GetComponent<Bell>();
  auto relay = bell->GetSceneObject()->AddComponent(*rt::Type::Find("Quillfox.Lib.CustomEngineEvent"));
  auto relayed = In<rt::AuthoredEvent<>>(relay, "customEvent");
  relayed->calls = {{.target = bell, .method = "Ring", .argument = "3"}};
  auto raise = Make("EngineEvent");
  In<rt::AuthoredEvent<>>(raise, "engineEvent")->calls = {{.target = relay, .method = "Trigger"}};
  Step(raise);
  EXPECT_EQ(bell->rung, 3);

  relayed->calls.resize(4, {.target = relay, .method = "Trigger"});
  Step(raise), Step(raise);
  EXPECT_EQ(bell->rung, 3 + 2 * 200 * 3);
  EXPECT_TRUE(log.Contains("an event triggers itself without end"));
}

TEST_F(Scene, MaterialsAreSharedOrCopied) {
  auto renderer = AddBox("crate", 0)->AddComponent<rt::MeshRenderer>();
  auto red = rt::New<rt::Material>(), blue = rt::New<rt::Material>();
  auto set = Make("RendererSetMaterials renderer=@crate:rt.BoxCollider setSharedMaterials=true");
  Put(set, "materials", Basic::ObjectList(Quillfox::NewList<rt::Ref<rt::EngineObject>>({red, blue})));
  Step(set);
  EXPECT_EQ(renderer->GetSharedMaterials(), (std::vector{red, blue}));
  In(set, "setSharedMaterials")->SetRawValue(false);
  Step(set);
  EXPECT_NE(renderer->GetSharedMaterials().at(1), blue);
  Check({
      {"RendererSetMaterials renderer=@crate materials=[none]",
       "Error Argument materials变量中包含了非Material类型对象"},
      {"RendererSetMaterials renderer=@owner materials=[]",
       "Error NullReference 无法从renderer变量中获取到有效的Renderer组件"},
  });
  EXPECT_EQ(renderer->GetSharedMaterials().size(), 2u);
  Run("RendererSetMaterials renderer=@crate materials=[]");
  EXPECT_TRUE(renderer->GetSharedMaterials().empty());
}

TEST_F(Scene, ParticlesAndFilmsAreControlled) {
  auto object = rt::New<rt::SceneObject>("show");
  auto sparks = object->AddComponent<rt::ParticleSystem>();
  auto particles = [&](const std::string& method) {
    EXPECT_EQ(Run("ParticleSystemOperation particleSystem=@show:rt.ParticleSystem method=" + method), "Success");
    return sparks->IsPaused() ? 'p' : sparks->IsPlaying() ? 'P' : '-';
  };
  EXPECT_EQ((std::string{particles("Stop"), particles("Play"), particles("3"), particles("Pause")}), "-PPp");
  Check({{"ParticleSystemOperation", "Error InvalidOperation particleSystem 必须是ParticleSystem类型"}});

  auto player = object->AddComponent<rt::VideoPlayer>();
  player->output = rt::VideoOutput::None;
  player->SetUrl(test::GetFilm("silent"));
  auto film = [&](const std::string& action) {
    EXPECT_EQ(Run("VideoPlayerAction useContainer=true container=@show action=" + action), "Success");
    if (action == "Prepare") EXPECT_TRUE(loop.RunUntil([&] { return player->IsPrepared(); }));
    loop.Step(0.01);
    return player->IsPlaying() ? 'P' : player->IsPrepared() ? 'p' : '-';
  };
  EXPECT_EQ((std::string{film("Prepare"), film("Play"), film("Pause"), film("Stop")}), "pPp-");
  EXPECT_EQ(Run("VideoPlayerAction useContainer=true container=@show action=4"), "Failed");
}

TEST_F(Scene, AnimatorsAreDriven) {
  using Sort = rt::AnimatorParameter::Sort;
  auto animator = rt::New<rt::SceneObject>("frog")->AddComponent<rt::Animator>();
  auto controller = animator->controller = rt::New<rt::AnimatorController>();
  auto clip = rt::New<rt::AnimationClip>();
  clip->length = 1;
  controller->states = {{"Sit", clip}, {"Hop", clip}};
  controller->parameters = {{"legs", Sort::Int}, {"pace", Sort::Float}, {"wet", Sort::Bool}, {"go", Sort::Trigger}};
  controller->transitions = {{.from = "Sit", .to = "Hop", .conditions = {{"go"}}}};
  auto run = [&](const std::string& line) { return Run("Animator" + line + " componentHolder=@frog:rt.Animator"); };
  auto hops = [&] {
    loop.Step(0.01), loop.Step(0.01);
    return animator->GetCurrentState().pathHash == rt::AnimatorController::HashPath("Base Layer.Hop");
  };
  for (const char* each : {"'legs' parameterValue=4", "'pace' parameterValue=1.5", "'wet' parameterValue=true",
                           "'legs' parameterValue='a'"})
    EXPECT_EQ(run(std::string("SetParameters parameterName=") + each), "Success");
  EXPECT_EQ(run("GetParameters parameterName='legs' result=0"), "Success result=4");
  EXPECT_EQ(run("GetParameters parameterName='pace' result=0.0"), "Success result=1.5");
  EXPECT_EQ(run("GetParameters parameterName='wet' result=false"), "Success result=true");
  EXPECT_EQ(run("GetParameters parameterName='wet'"), "Failed");

  run("SetTrigger parameterName='go'"), run("ResetTrigger parameterName='go'");
  EXPECT_FALSE(hops());
  run("SetTrigger parameterName='go'");
  EXPECT_TRUE(hops());
  run("Play stateName='Sit'");
  EXPECT_FALSE(hops());
  EXPECT_EQ(run("IsInTransition"), "Success");
  run("CrossFade stateName='Hop' normalizedTransitionDuration=0.5");
  EXPECT_TRUE(hops());
  EXPECT_EQ(run("IsInTransition"), "Success result=true");

  run("SetLookAtPosition lookAtPosition=(1,2,3)"), run("SetLookAtWeight weight=0.1 bodyWeight=0.2 eyesWeight=0.3");
  auto [all, body, head, eyes, clamp] = animator->lookAt.weights;
  EXPECT_EQ(Show(animator->lookAt.position) + Show(rt::Vector4{all, body, head, eyes}) + Show(clamp),
            "(1,2,3)(0.1,0.2,1,0.3)0.5");
}

TEST_F(Scene, EffectsArePlayedByPlayerAndByBothHolderInstructions) {
  test::TempAppFolders folders;
  Kestrum::Zaziv::DizerUzevudu::InitNativeHandler();
  ZQV::Impl::ModuleSteps::AddStarts();
  auto shelf = rt::New<effects_test::Shelf>();
  App::Main::EffectManager::Init(shelf);
  App::Main::Effects::EffectPlayer::SetDefault(shelf);
  auto read = [&](const char* text) { return rt::SceneReader(rt::ContentText(text, "t"), shelf).ReadObjects().at(0); };
  shelf->templates["fx/a.template"] = read(
      "object a\n  Transform\n  App.Main.EffectIdentity\n    address: \"fx/a.template\"\n  ParticleSystem\n    "
      "playOnStart: false");
  shelf->asset = rt::DataAsset::Load(rt::ContentText(R"(App.Main.Effects.EffectAsset a
  Groups: [{_name: Hit _clips: [{_id: a _address: "fx/a.template" _nodePath: __root__}]} {_name: ""} {_name: Miss}])",
                                                     "a"),
                                     nullptr);
  auto original = read(R"(object frog
  Transform
  object player
    Transform
    App.Main.Effects.EffectPlayer
      _asset: @"a"
  object holder
    Transform
    App.Main.EffectHolder
      _address: "fx/a.template"
)");
  auto frog = rt::Copy(original);
  // The effect plays, is shown, is hidden, or is not there.
  auto after = [&](const std::string& line) {
    EXPECT_EQ(Run(line), "Success") << line;
    loop.Step(0.01);
    auto system = frog->GetComponentInChildren<rt::ParticleSystem>(true);
    return !system ? '-' : !system->IsActiveAndEnabled() ? 'H' : system->IsPlaying() ? 'P' : 'S';
  };
  const std::string onPlayer = " effectPlayer=@player:App.Main.Effects.EffectPlayer effectKey='Hit'";
  for (int keepsParticles : {1, 0}) {
    Run("Effect.PlayEffect" + onPlayer);
    for (int frame = 0; frame < 5; ++frame) loop.Step(0.1);
    auto sparks = frog->GetComponentInChildren<rt::ParticleSystem>(true);
    Run("Effect.StopEffect particleSystemStopBehavior=" + std::to_string(keepsParticles) + onPlayer);
    EXPECT_EQ(sparks->GetParticleCount() > 0, keepsParticles);
  }
  std::string states;
  for (std::string verb : {"Play", "Stop", "Hide", "Destroy"})
    states += after("Effect." + verb + "Effect effectPlayer=@player:App.Main.Effects.EffectPlayer effectKey='Hit'");
  for (std::string operation : {"0", "1", "3", "2"})
    states += after("EffectHolderOperation effectHolder=@holder:App.Main.EffectHolder operation=" + operation);
  for (std::string operation : {"Hide", "Play"})
    states += after("Effect.EffectHolderOperation effectHolder=@holder operation=" + operation);
  EXPECT_EQ(states, "PSH-PSHSHP");
  Check({
      {"Effect.PlayEffect effectPlayer=@holder:App.Main.EffectHolder", "Failed"},
      {"EffectHolderOperation effectHolder=@holder:App.Main.EffectHolder operation=4", "Failed"},
      {"Effect.EffectHolderOperation effectHolder=@player", "Failed"},
  });
  auto loyal = Make("Effect.EffectHolderOperation effectHolder=@holder");
  Step(loyal);
  In<Quillfox::SceneObjectRef>(loyal, "effectHolder")->SetValue(frog);
  EXPECT_EQ(Step(loyal), "Success");

  using Lib::Effect::EffectPlayerProxy;
  EXPECT_EQ(EffectPlayerProxy::GetGroupNames(frog->GetComponentInChildren<App::Main::Effects::EffectPlayer>()),
            (std::vector<std::string>{"Hit", "Miss"}));
  EXPECT_FALSE(EffectPlayerProxy::GetGroupNames(frog->GetTransform()));
  rt::DestroyImmediate(original);
  rt::DestroyImmediate(shelf->templates["fx/a.template"]);
  ZQV::Impl::Cleaner::Execute();
}

}  // namespace instructions_test
