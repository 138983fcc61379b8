/*
 * Sends shake and zoom requests by radio to a camera read from a scene text, and compares its
 * place or angle with a written trace. A test makes an emitter with Shaker or Zoomer, and Send
 * runs it within an instruction in a new unit. The components of kEye that listen on that channel
 * then move `eye` while the loop steps, and Places or Angles record it. A later request in the
 * same test meets whatever the earlier ones left behind.
 */
#include "engine/render/Camera.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scripting/quilox/lib/motions/camera/CameraSignals.h"
#include "scripting/quilox/lib/motions/tests/MotionTest.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"

namespace Quillfox::Lib {
namespace {

// The shake is a square wave along x: at amplitude and frequency 1, +1 for half a second and -1 for the next half.
constexpr const char* kEye = R"(object Eye
  Transform &eye
    localPosition: 10 0 0
  Camera &lens
    fieldOfView: 60
  Quillfox.Lib.CameraShaker
    _receiver:
      channelName: {_referenceType: !Quillfox.BasicStringRefType {val: quake}}
      isRangedReceiver: {_referenceType: !Quillfox.BasicBoolRefType {val: true}}
      transform: {_referenceType: !Quillfox.BasicTransformRefType {val: &eye}}
    _shaker:
      masterAmplitude: {_referenceType: !Quillfox.BasicFloatRefType {val: 0.5}}
      masterOffset: {_referenceType: !Quillfox.BasicFloatRefType {val: 0.01}}
      alwaysStartFrom0: {_referenceType: !Quillfox.BasicBoolRefType {val: true}}
      moveY: {_referenceType: !Quillfox.BasicBoolRefType {val: false}}
      xWaveGenerator: !Quillfox.Lib.SquareWaveGenerator {_squareCycle: 1}
      target: !Quillfox.Vector3Ref
        _referenceType: !Quillfox.CompValVector3RefType {targetObject: &eye propertyName: localPosition}
  Quillfox.Lib.CameraZoomerFOV
    changeValue: -20
    _receiver: {channelName: {_referenceType: !Quillfox.BasicStringRefType {val: look}}}
    _zoomer:
      from: {_referenceType: none}
      moveDuration: {_referenceType: !Quillfox.BasicFloatRefType {val: 0.4}}
      stayDuration: {_referenceType: !Quillfox.BasicFloatRefType {val: 0.2}}
      moveEase: {_referenceType: !Quillfox.BasicEaseEvalRefType {val: !Quillfox.Lib.TweenEaseEvaluator {ease: Linear}}}
      result: {_referenceType: !Quillfox.CompValFloatRefType {targetObject: &lens propertyName: fieldOfView}}
  Quillfox.Lib.CameraZoomerPosition
    _directionMode: Backward
    distance: 4
    _direction: {_referenceType: !Quillfox.BasicVector3RefType {val: (0 0 1)}}
    _receiver: {channelName: {_referenceType: !Quillfox.BasicStringRefType {val: step}}}
    _zoomer:
      method: ToOnly
      moveDuration: {_referenceType: !Quillfox.BasicFloatRefType {val: 0.25}}
      result: !Quillfox.Vector3Ref
        _referenceType: !Quillfox.CompValVector3RefType {targetObject: &eye propertyName: localPosition}
)";

class CameraRadioTest : public MotionTest {
 protected:
  CameraRadioTest() {
    auto original = rt::SceneReader(rt::ContentText(kEye, "eye.scene"), nullptr).ReadObjects().at(0);
    eye = rt::Copy(original);
    // The original goes at once, so references such as &eye have to lead to the copy's own parts:
    // one that still led to the original would move nothing in the traces.
    rt::DestroyImmediate(original);
    loop.Step();
  }
  // This runs before the base destructor resets the scene, so it judges what was logged during the
  // test itself.
  ~CameraRadioTest() override { EXPECT_EQ(log.Lines(), std::vector<std::string>()); }

  // A duration of 0 overrides nothing: the receiver keeps the length it had.
  rt::Ref<CameraShakerRadioEmitter> Shaker(float amplitude, float frequency, float duration = 0) {
    auto emitter = rt::New<CameraShakerRadioEmitter>();
    emitter->channel = Basic::String("quake");
    emitter->ampMultiplier = Basic::Float(amplitude), emitter->freqMultiplier = Basic::Float(frequency);
    emitter->durationOverride = Basic::Float(duration);
    return emitter;
  }
  rt::Ref<CameraZoomerRadioEmitter> Zoomer(const char* channel, float intensity) {
    auto emitter = rt::New<CameraZoomerRadioEmitter>();
    emitter->channel = Basic::String(channel);
    emitter->intensity->SetValue(intensity);
    return emitter;
  }
  template <class TInstruction>
  void Send(auto emitter) {
    auto instruction = rt::New<TInstruction>();
    instruction->emitter = emitter;
    Host(instruction);
    unit->Run();
    EXPECT_EQ(Outcome(), "Success");
  }
  // Returns the value now and after each of so many quarters of a second.
  std::string Watch(int frames, auto read) {
    std::string trace = Show(read());
    while (frames-- > 0) loop.Step(0.25), trace += " " + Show(read());
    return trace;
  }
  // Places(0) reads without letting time pass. Reading x is enough, as the shake runs along x and
  // the zoom by position is turned onto that axis.
  std::string Places(int frames) {
    return Watch(frames, [&] { return eye->GetTransform()->GetLocalPosition().x; });
  }
  std::string Angles(int frames) {
    return Watch(frames, [&] { return eye->GetComponent<rt::Camera>()->GetFieldOfView(); });
  }

  rt::Ref<rt::SceneObject> eye;
};

TEST_F(CameraRadioTest, AShakeMovesTheCameraAndPutsItBack) {
  Send<IN_CameraShaker>(Shaker(2, 2, 0.75f));
  // The master amplitude 0.5 times 2 gives 10 + 1 = 11. At frequency 2 the sign turns every
  // quarter of a second, and at 0.75 s the camera is back at 10.
  EXPECT_EQ(Places(4), "11 9 11 10 10");
  // The multipliers do not add up; the duration stays.
  Send<IN_CameraShaker>(Shaker(1, 1));
  EXPECT_EQ(Places(4), "10.5 10.5 9.5 10 10");
  auto plain = rt::New<CameraShakerRadioEmitter>();
  plain->channel = Basic::String("quake");
  plain->durationOverride = Basic::Float(0);
  Send<IN_CameraShaker>(plain);
  EXPECT_EQ(Places(4), "10.5 10.5 9.5 10 10");
}

TEST_F(CameraRadioTest, AShakeDuringAShakeRestartsOnlyWhenForcedAndLeavesNoDrift) {
  Send<IN_CameraShaker>(Shaker(2, 1));
  EXPECT_EQ(Places(2), "11 11 9");
  auto gentle = Shaker(4, 1);
  gentle->forceRestart->SetValue(false);
  Send<IN_CameraShaker>(gentle);
  // Without a restart the wave goes on in its negative half, but the next frame has the new
  // strength: 10 - 0.5 * 4 = 8.
  EXPECT_EQ(Places(1), "9 8");
  Send<IN_CameraShaker>(Shaker(2, 1));
  // The rest position is still 10, not the 8 where the restart found the camera.
  EXPECT_EQ(Places(5), "11 11 9 9 10 10");
}

TEST_F(CameraRadioTest, ARangedShakeReachesOnlyANearCamera) {
  // The eye is at x = 10, so 6 is 4 away and 7 is exactly 3 away, which still counts as in range.
  // The miss has to come first, because the hit leaves a shake running.
  for (auto [x, expected] : {std::pair{6.f, "10"}, {7.f, "10.5"}}) {
    auto emitter = Shaker(1, 1);
    emitter->range->SetValue(3);
    emitter->affectAxisY = Basic::Bool(false);
    emitter->transform = Basic::Transform(Place({x, 50, 0}));
    Send<IN_CameraShaker>(emitter);
    EXPECT_EQ(Places(0), expected);
  }
}

TEST_F(CameraRadioTest, AZoomGoesFromTheStartValueAndBack) {
  Send<IN_CameraZoomer>(Zoomer("look", 0.5f));
  // The target is 60 - 20 * 0.5 = 50. After 0.25 of the 0.4 s the angle is 60 - 10 * 0.625 =
  // 53.75, it stays at 50 until 0.6 s, and at 0.75 s it is 0.15 s into the way back.
  EXPECT_EQ(Angles(5), "60 53.75 50 53.75 60 60");
  auto oneWay = Zoomer("look", 1);
  oneWay->changeMethod = Basic::Bool(true);
  oneWay->moveMethod = MoveStayBackMethod::ToOnly;
  Send<IN_CameraZoomer>(oneWay);
  EXPECT_EQ(Angles(3), "60 47.5 40 40");

  // Backwards is where the eye's back is, however the rig stands that carries it.
  auto rig = Place();
  rig->SetEulerAngles({0, 180, 0});
  eye->GetTransform()->SetParent(rig, false);
  eye->GetTransform()->SetLocalEulerAngles({0, 90, 0});
  Send<IN_CameraZoomer>(Zoomer("step", 0.5f));
  // The yaw of 90 turns the eye's forward to +x in the rig's space, so backwards by 4 * 0.5 = 2
  // leads from 10 to 8. A direction taken in world space would be flipped by the rig and lead to
  // 12.
  EXPECT_EQ(Places(1), "10 8");
}

TEST_F(CameraRadioTest, ADisabledZoomerIsDeafAndTheShakerBesideItIsNot) {
  auto zoomer = rt::Cast<rt::Behaviour>(eye->GetComponent(*rt::Type::Find("Quillfox.Lib.CameraZoomerFOV")));
  zoomer->SetEnabled(false);
  Send<IN_CameraZoomer>(Zoomer("look", 1));
  Send<IN_CameraShaker>(Shaker(1, 1));
  EXPECT_EQ(Places(0) + ", " + Angles(1), "10.5, 60 60");
  zoomer->SetEnabled(true);
  Send<IN_CameraZoomer>(Zoomer("look", 1));
  EXPECT_EQ(Angles(1), "60 47.5");

  // Destroyed in the middle of their motions, they leave no unit behind: that would be logged.
  rt::DestroyImmediate(eye);
  LogicUnitMaster::CheckOrphanUnits();
  loop.Step(0.25);
}

TEST_F(CameraRadioTest, AnUnboundMultiplierIsRefused) {
  auto emitter = Shaker(1, 1);
  emitter->freqMultiplier = nullptr;
  emitter->SetUp();
  EXPECT_THROW(emitter->Emit(), VariableInvalidException);
}

}  // namespace
}  // namespace Quillfox::Lib
