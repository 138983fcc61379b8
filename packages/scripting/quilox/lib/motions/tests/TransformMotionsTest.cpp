#include "scripting/quilox/lib/instructions/LoopInstructions.h"
#include "scripting/quilox/lib/logics/StackLogicUnit.h"
#include "scripting/quilox/lib/motions/ArcMotions.h"
#include "scripting/quilox/lib/motions/TransformMotions.h"
#include "scripting/quilox/lib/motions/TweenedMotions.h"
#include "scripting/quilox/lib/motions/tests/MotionTest.h"

namespace Quillfox::Lib {
namespace {

// The thing stands at (1 2 3) below a parent that stands at (10 0 0).
class TransformMotionTest : public MotionTest {
 protected:
  TransformMotionTest() { thing->SetParent(parent, false); }

  // Makes a linear motion of the thing that lasts two frames.
  template <class T>
  rt::Ref<T> Of() {
    auto made = Linear<T>();
    made->transform = Basic::Transform(thing);
    made->duration->SetValue(0.5f);
    return made;
  }
  template <class T, class To>
  rt::Ref<T> Of(To to, rt::Space space = rt::Space::World) {
    auto made = Of<T>();
    made->to = to;
    if constexpr (requires { made->space; }) made->space = space;
    if constexpr (requires { made->axis; }) made->axis = T::Axis::Y;
    return made;
  }

  // Goes on for an eighth of a second, and notes where the thing is then.
  void StepAndNote() {
    loop.Step(0.125);
    trace += Show(thing->GetPosition().x) + " ";
  }

  std::string trace;
  rt::Ref<rt::Transform> parent = Place({10, 0, 0}), thing = Place({1, 2, 3});
  std::function<rt::Vector3()> position = [this] { return thing->GetLocalPosition(); },
                               angles = [this] { return thing->GetLocalEulerAngles(); },
                               scale = [this] { return thing->GetLocalScale(); };
};

TEST_F(TransformMotionTest, EachMovesItsPropertyInItsSpace) {
  using enum rt::Space;
  auto turned = [](float degrees) { return Basic::Quaternion(rt::Quaternion::Euler(0, degrees, 0)); };
  // In the world the thing stands at (13 22 -1), turned by 90 degrees.
  parent->SetPositionAndRotation({10, 20, 0}, rt::Quaternion::Euler(0, 90, 0));
  const struct {
    rt::Ref<Instruction> motion;
    std::function<rt::Vector3()> read;
    const char* trace;
  } cases[] = {
      {Of<IN_MotionTransformMove>(Basic::Vector3({3, 2, 1}), Self), position, "(1 2 3) (2 2 2) (3 2 1)"},
      {Of<IN_MotionTransformMove>(Basic::Vector3({10, 20, 0})), position, "(1 2 3) (0.5 1 1.5) (0 0 0)"},
      {Of<IN_MotionTransformMoveXYZ>(Basic::Float(4), Self), position, "(1 2 3) (1 3 3) (1 4 3)"},
      {Of<IN_MotionTransformMoveXYZ>(Basic::Float(20)), position, "(1 2 3) (1 1 3) (1 0 3)"},
      {Of<IN_MotionTransformRotate>(turned(60), Self), angles, "(0 0 0) (0 30 0) (0 60 0)"},
      {Of<IN_MotionTransformRotate>(turned(150)), angles, "(0 0 0) (0 30 0) (0 60 0)"},
      {Of<IN_MotionTransformRotateAngles>(Basic::Vector3({0, 400, 0}), Self), angles, "(0 0 0) (0 200 0) (0 40 0)"},
      {Of<IN_MotionTransformRotateAngles>(Basic::Vector3({0, 150, 0})), angles, "(0 0 0) (0 30 0) (0 60 0)"},
      {Of<IN_MotionTransformRotateAnglesXYZ>(Basic::Float(60), Self), angles, "(0 0 0) (0 30 0) (0 60 0)"},
      {Of<IN_MotionTransformRotateAnglesXYZ>(Basic::Float(150)), angles, "(0 0 0) (0 30 0) (0 60 0)"},
      {Of<IN_MotionTransformScale>(Basic::Vector3({3, 1, 0})), scale, "(1 1 1) (2 1 0.5) (3 1 0)"},
      {Of<IN_MotionTransformScaleXYZ>(Basic::Float(3)), scale, "(1 1 1) (1 2 1) (1 3 1)"},
  };
  for (const auto& each : cases) {
    thing->SetLocalPosition({1, 2, 3});
    thing->SetLocalEulerAngles({});
    thing->SetLocalScale({1, 1, 1});
    // An angle just below 360 is one of 0.
    auto read = [&] {
      rt::Vector3 value = each.read();
      for (float* part : {&value.x, &value.y, &value.z}) *part = *part > 359.99f ? 0 : *part;
      return value;
    };
    EXPECT_EQ(Play(each.motion, read), each.trace) << each.motion->GetType().GetName();
    EXPECT_EQ(Outcome(), "Success");
  }
}

TEST_F(TransformMotionTest, ASomersaultGoesRoundWithoutFlipping) {
  auto roll = Of<IN_MotionTransformRotateAnglesXYZ>(Basic::Float(300));
  roll->axis = IN_AxisMotion::Axis::X;
  roll->duration->SetValue(1.25f);
  auto up = [&] { return thing->TransformDirection({0, 1, 0}); };
  const char* round = "(0 1 0) (0 0.5 0.866) (0 -0.5 0.866) (0 -1 0) (0 -0.5 -0.866) (0 0.5 -0.866)";
  EXPECT_EQ(Play(roll, up), round);
  EXPECT_EQ(Play(up), round);
  // What somebody else does to another axis stays.
  unit->Run();
  thing->SetEulerAngles({0, 1, 0});
  loop.Step(0.25);
  EXPECT_EQ(Show(angles()), "(60 1 0)");

  // Another motion goes on from the angles that this one has written.
  thing->SetEulerAngles({120, 0, 0});
  auto close = Of<IN_MotionTransformRotateAnglesXYZ>(Basic::Float(0));
  close->axis = IN_AxisMotion::Axis::X;
  EXPECT_EQ(Play(close, up), "(0 -0.5 0.866) (0 0.5 0.866) (0 1 0)");
}

TEST_F(TransformMotionTest, WhatIsNotANumberIsAnErrorAndLeavesTheTransformAlone) {
  for (float bad : {NAN, INFINITY}) {
    auto parabola = Of<IN_MotionTransformParabolaMove>(Basic::Vector3({bad, 0, 0}));
    parabola->method = IN_MotionTransformParabolaMove::Method::To;
    parabola->useTransform = false;
    auto path = Of<IN_MotionTransformScalePath>();
    path->useTransform = false;
    path->pathsNodesList = Basic::Vector3List(NewList<rt::Vector3>({{1, 1, 1}, {bad, 0, 0}}));
    const rt::Ref<Instruction> motions[] = {Of<IN_MotionTransformMove>(Basic::Vector3({0, bad, 0})),
                                            Of<IN_MotionTransformRotateAngles>(Basic::Vector3({0, bad, 0})),
                                            Of<IN_MotionTransformScaleXYZ>(Basic::Float(bad)), parabola, path};
    for (const auto& each : motions) {
      EXPECT_EQ(Play(each, [&] { return Show(position()) + Show(angles()) + Show(scale()); }), "(1 2 3)(0 0 0)(1 1 1)");
      EXPECT_EQ(Outcome(), "Error") << each->GetType().GetName();
    }
  }
}

TEST_F(TransformMotionTest, ATimeLinePlaysMotionsThereAndBack) {
  auto line = rt::New<IN_NestedInstructionStack>();
  const rt::Ref<InstructionStackCore>& core = line->GetCore();
  core->loopMode = LoopMode::PingPong;
  core->loops->SetValue(2);
  // Its start is taken anew for each way there, but not for the way back.
  auto move = Of<IN_MotionTransformMove>(Basic::Vector3({13, 2, 3}));
  move->updateInitValueEverytime = true;
  core->clips = {rt::New<InstructionStackClip>(AddMode::Append, 0, move),
                 rt::New<InstructionStackClip>(AddMode::Append, 0, Of<IN_MotionTransformScaleXYZ>(Basic::Float(3)))};
  line->OnValidate();
  auto read = [&] { return rt::Vector2{position().x, scale().y}; };
  EXPECT_EQ(Play(line, read), "(1 1) (2 1) (3 1) (3 2) (3 3) (3 2) (3 1) (2 1) (1 1)");
  EXPECT_EQ(Outcome(), "Success");
}

TEST_F(TransformMotionTest, AForeachMovesEachItemFromWhereItStands) {
  auto balls = NewList<rt::Ref<rt::Transform>>({Place(), Place({10, 0, 0}), Place({20, 0, 0})});
  auto each = rt::New<IN_ListForeachLoop>();
  auto move = Of<IN_MotionTransformMove>(Basic::Vector3({0, 8, 0}));
  each->list = Basic::TransformList(balls);
  each->item = move->transform = Basic::Transform(nullptr);
  each->GetCore()->clips = {rt::New<InstructionStackClip>(AddMode::Append, 0, move)};
  auto read = [&] {
    std::string places;
    for (int i = 0; i < 3; ++i) places += Show(balls->Get(i)->GetPosition().XY());
    return places;
  };
  EXPECT_EQ(Play(each, read), "(0 0)(10 0)(20 0) (0 4)(5 4)(10 4) (0 8)(0 8)(0 8)");
  EXPECT_EQ(Outcome(), "Success");
}

TEST_F(TransformMotionTest, AMotionInUnscaledTimeGoesOnWhileTheGameStandsStill) {
  auto move = Of<IN_MotionTransformMove>(Basic::Vector3({13, 2, 3}));
  Host(move);
  unit->Run();
  unit->Tick(TimeSession(0, 0, 0, 0.25f));
  EXPECT_EQ(position().x, 1);
  move->SetUseUnscaledDeltaTime(true);
  unit->Tick(TimeSession(0, 0, 0, 0.25f));
  EXPECT_EQ(position().x, 2);
}

TEST_F(TransformMotionTest, ATargetIsFollowedUntilItIsDestroyed) {
  auto target = Place({19, 2, 3});
  auto move = Of<IN_MotionTransformMove>();
  move->duration->SetValue(1);
  move->useTransform = true;
  move->toTransform = Basic::Transform(target);
  Host(move);
  unit->Run();
  loop.Step(0.25);
  target->SetPosition({11, 6, 3});
  EXPECT_EQ(Play(position), "(3 2 3) (1 4 3) (1 5 3) (1 6 3)");

  unit->Run();
  loop.Step(0.25);
  rt::DestroyImmediate(target->GetSceneObject());
  EXPECT_EQ(Play(position), "(1 3 3) (1 3 3)");
  EXPECT_EQ(Outcome(), "Error");
}

TEST_F(TransformMotionTest, AMoveUnderWayFollowsItsVariables) {
  auto move = Linear<IN_MotionTransformMove>();
  const rt::Ref<rt::Transform> other = Place();
  thing = Place();
  move->transform = Basic::Transform(thing);
  move->to = Basic::Vector3({8, 0, 0});
  Host(move);
  unit->Run();
  StepAndNote();
  StepAndNote();
  move->to->SetValue({16, 0, 0});
  StepAndNote();
  move->ease->SetValue(rt::New<TweenEaseEvaluator>(Ease::InQuad));
  StepAndNote();
  move->transform->SetValue(other);
  thing = other;
  StepAndNote();
  move->duration->SetValue(2);
  StepAndNote();
  move->animateAll->SetValue(false);
  StepAndNote();
  EXPECT_EQ(trace, "1 2 6 4 6.25 2.25 0 ");
}

TEST_F(TransformMotionTest, AMoveUnderWayFollowsTheDefaultEase) {
  auto move = rt::New<IN_MotionTransformMove>();
  thing = Place();
  move->transform = Basic::Transform(thing);
  move->to = Basic::Vector3({8, 0, 0});
  Host(move);
  unit->Run();
  StepAndNote();
  Tween::SetDefault(Ease::Linear);
  StepAndNote();
  Tween::SetDefault(rt::New<AnimationCurveEaseEvaluator>(rt::AnimationCurve::Linear(0, 1, 1, 0)));
  StepAndNote();
  Tween::SetDefault(Ease::OutQuad);
  StepAndNote();
  EXPECT_EQ(trace, "1.875 2 5 6 ");
}

TEST_F(TransformMotionTest, TheMovedThingIsDestroyedHalfWay) {
  auto parabola = Of<IN_MotionTransformParabolaMove>();
  parabola->fromTransform = parabola->toTransform = Basic::Transform(parent);
  auto path = Of<IN_MotionTransformMovePath>();
  path->useTransform = false;
  path->pathsNodesList = Basic::Vector3List(NewList<rt::Vector3>({{}, {1, 0, 0}}));
  auto check = [&](auto made, const char* outcome) {
    made->transform->SetValue(thing = Place());
    Host(made);
    unit->Run();
    loop.Step(0.25);
    rt::DestroyImmediate(thing->GetSceneObject());
    loop.Step(0.25);
    EXPECT_EQ(Outcome(), outcome) << made->GetType().GetName();
  };
  check(Of<IN_MotionTransformMove>(Basic::Vector3({1, 1, 1})), "Error");
  check(Of<IN_MotionTransformScaleXYZ>(Basic::Float(2)), "Error");
  check(parabola, "Error");
  check(path, "Success");
}

TEST_F(TransformMotionTest, ARelativeCurveIsAddedOncePerRun) {
  auto hop = Of<IN_MotionTransformMove>();
  hop->method = Method::AlongCurve;
  hop->updateInitValueEverytime = true;
  hop->animateAll->SetValue(false);
  hop->animateY = Basic::Bool(true);
  hop->easeY = hop->ease;
  EXPECT_EQ(Play(hop, position), "(1 2 3) (1 2.5 3) (1 3 3)");
  EXPECT_EQ(Play(position), "(1 3 3) (1 3.5 3) (1 4 3)");
  hop->SetIsReverse(true);
  EXPECT_EQ(Play(position), "(1 5 3) (1 4.5 3) (1 4 3)");
  EXPECT_EQ(hop->Evaluate(0.f), EvalResult::Success);
}

TEST_F(TransformMotionTest, AReInitialisationTakesUpSpaceAndMethod) {
  for (bool force : {false, true}) {
    auto move = Of<IN_MotionTransformMove>(Basic::Vector3({4, 0, 0}));
    Host(move);
    move->space = rt::Space::Self;
    move->method = Method::FromTo;
    // This variable reads nothing until it is initialised.
    move->from = rt::New<Vector3Ref>();
    move->from->SetRawValue(rt::Vector3{2, 0, 0});
    unit->ReInitialize({force});
    EXPECT_EQ(Play(position), "(2 0 0) (3 0 0) (4 0 0)");
  }
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(TransformMotionTest, AWholePoseGoesToAnother) {
  auto target = Place({13, 2, 3});
  target->SetEulerAngles({0, 90, 0});
  target->SetLocalScale({3, 3, 3});
  auto move = Linear<IN_MotionTransformTo>();
  move->duration->SetValue(0.5f);
  move->result = Basic::Transform(thing);
  move->to = Basic::Transform(target);
  auto pose = [&] { return rt::Vector3{position().x, angles().y, scale().z}; };
  EXPECT_EQ(Play(move, pose), "(1 0 1) (2 45 2) (3 90 3)");
  EXPECT_EQ(Play(pose), "(1 0 1) (2 45 2) (3 90 3)");
  move->method = Method::FromTo;
  move->from = Basic::Transform(nullptr);
  EXPECT_EQ(Play(pose), "(3 90 3)");
  EXPECT_EQ(Outcome(), "Failed");
}

TEST_F(TransformMotionTest, AParabolaBulgesSquareToItsWay) {
  // Without a direction it is a straight line: meant so, as docs/scripting.md says.
  const std::pair<rt::Vector3, const char*> cases[] = {
      {{0, 1, 0}, "(2 1 0)"}, {{5, 0, -5}, "(2 0 -1)"}, {{1, 0, 0}, "(2 0 0)"}, {{}, "(2 0 0)"}};
  for (auto [direction, middle] : cases) {
    auto throw_ = Of<IN_MotionTransformParabolaMove>(Basic::Vector3({4, 0, 0}), rt::Space::Self);
    throw_->useTransform = false;
    throw_->from = Basic::Vector3({});
    throw_->moveDir->SetValue(direction);
    EXPECT_EQ(Play(throw_, position), fmt::format("(0 0 0) {} (4 0 0)", middle));
  }
  auto back = Of<IN_MotionTransformParabolaMove>();
  back->method = IN_MotionTransformParabolaMove::Method::To;
  back->toTransform = Basic::Transform(parent);
  EXPECT_EQ(Play(back, position), "(4 0 0) (2 0 0) (0 0 0)");
  EXPECT_EQ(Play(position), "(4 0 0) (2 0 0) (0 0 0)");
}

TEST_F(TransformMotionTest, WhatSetsOutFromWhereItStandsIsLedBackThereWhenItIsHidden) {
  const std::string ball = ": {_referenceType: !Quillfox.BasicTransformRefType {val: &ball}} ",
                    goal = ": {_referenceType: !Quillfox.BasicTransformRefType {val: &goal}}";
  for (const std::string& motion : {"ParabolaMove {transform" + ball + "fromTransform" + ball + "toTransform" + goal,
                                    "To {method: FromTo result" + ball + "from" + ball + "to" + goal}) {
    auto thrown = Load(R"(object Ball
  Transform &ball
    localPosition: 0 2 0
  object Goal
    Transform &goal
      localPosition: 4 0 0
  Quillfox.OneLineLogicContainer
    _logicUnit: {instruction: !Quillfox.Lib.IN_MotionTransform)" +
                       motion + "}}\n");
    loop.Step(0.25);
    EXPECT_GT(thrown->GetTransform()->GetPosition().x, 0) << motion;
    thrown->SetActive(false);
    EXPECT_EQ(Show(thrown->GetTransform()->GetPosition()), "(0 2 0)") << motion;
  }
}

TEST_F(TransformMotionTest, ARandomDetourTakesLonger) {
  auto arc = rt::New<IN_MotionArcTraveler>();
  arc->obj = Basic::Vector3({});
  arc->endPoint = Basic::Vector3({10, 0, 0});
  arc->randomizeMidPoint->SetValue(true);
  arc->midRangeRandomizer->minInclusive = arc->midRangeRandomizer->maxInclusive = Basic::Float(0.3f);
  arc->midDirectionRandomizer->maxInclusive->SetValue({0, 1, 0});
  arc->midDirectionRandomizer->minInclusive->SetValue({0, 0.5f, 0});
  EXPECT_EQ(Play(arc, ValueOf(arc->obj), 0.7830230 / 3).substr(0, 71),
            "(0 0 0) (0.008 0.498 0) (0.123 0.963 0) (0.625 1.313 0) (1.975 1.407 0)");
  EXPECT_NEAR(arc->GetDuration(), 1.566, 1e-3);
  EXPECT_EQ(Play(ValueOf(arc->obj), 0.25), "(10 0 0) (10 0 0) (10 0 0) (10 0 0) (10 0 0)");
}

TEST_F(TransformMotionTest, AnArcStartsWhereTheMotionBeforeItHasEnded) {
  auto point = Basic::Vector3({});
  auto move = Linear<IN_MotionVector>();
  move->result = point;
  move->to = Basic::Vector3({8, 0, 0});
  auto arc = rt::New<IN_MotionArcTraveler>();
  arc->obj = point;
  arc->midPoint = arc->endPoint = Basic::Vector3({8, 8, 0});
  move->duration = arc->duration = Basic::Float(0.5f);
  auto line = rt::New<IN_NestedInstructionStack>();
  line->GetCore()->clips = {rt::New<InstructionStackClip>(AddMode::Append, 0, move),
                            rt::New<InstructionStackClip>(AddMode::Append, 0, arc)};
  line->OnValidate();
  EXPECT_EQ(Play(line, ValueOf(point)), "(0 0 0) (4 0 0) (8 0 0) (8 4 0) (8 8 0)");
  // Also when they take longer the next time.
  point->SetValue({});
  move->duration->SetValue(1);
  EXPECT_EQ(Play(ValueOf(point)), "(0 0 0) (2 0 0) (4 0 0) (6 0 0) (8 0 0) (8 2 0) (8 4 0) (8 6 0) (8 8 0)");
}

TEST_F(TransformMotionTest, AuthoredMotionsPlayOneAfterAnother) {
  auto ball = Load(R"(
object Ball
  Transform &ball
  Quillfox.SimpleLogicContainer
    _logicUnit:
      _instructions:
        - !Quillfox.Lib.IN_MotionTransformMove
          transform: {_referenceType: !Quillfox.BasicTransformRefType {val: &ball}}
          to: {_referenceType: !Quillfox.BasicVector3RefType {val: (0 2 0)}}
          ease:
            _referenceType: !Quillfox.BasicEaseEvalRefType
              val: !Quillfox.Lib.TweenEaseEvaluator
                ease: InQuad
        - !Quillfox.Lib.IN_Wait
        - !Quillfox.Lib.IN_MotionTransformMoveXYZ
          transform: {_referenceType: !Quillfox.BasicTransformRefType {val: &ball}}
          axis: Y
          method: AlongCurve
          ease:
            _referenceType: !Quillfox.BasicEaseEvalRefType
              val: !Quillfox.Lib.AnimationCurveEaseEvaluator
                curve: {keys: [{time: 0 value: 0} {time: 1 value: -2}]}
)");
  unit = ball->GetComponent<SimpleLogicContainer>()->GetInnerLogicUnit();
  EXPECT_EQ(Play([&] { return ball->GetTransform()->GetPosition().y; }), "0 0.125 0.5 1.125 2 2 2 1.688 1 0.313 0");
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(TransformMotionTest, EveryMotionEndsWhenItIsAuthoredWithNothingBound) {
  int count = 0;
  for (const rt::Type* type : rt::Type::FindSubclasses(ITimebasedInstruction::StaticType())) {
    bool isMotion = type->GetName().starts_with("IN_Motion") && !type->IsAbstract();
    if (!isMotion) continue;
    ++count;
    auto object =
        Load(fmt::format("object A\n  Quillfox.SimpleLogicContainer\n    _logicUnit:\n"
                         "      _instructions:\n        - !{}\n",
                         type->GetFullName()));
    for (int i = 0; i < 9; ++i) loop.Step(0.25);
    EXPECT_NE(object->GetComponent<SimpleLogicContainer>()->GetLogicUnit()->GetState(), LogicUnitState::Running)
        << type->GetName();
  }
  EXPECT_GT(count, 50);
  EXPECT_FALSE(WasLogged("test.scene"));
}

TEST_F(TransformMotionTest, WhatIsBrokenOffOrCopiedOnTheWayLeadsBackToTheSameStart) {
  const char* motions[] = {
      R"(IN_MotionWaveMoverVector
          target: *Place
          xWaveGenerator: !Quillfox.Lib.SineWaveGenerator {})",
      R"(IN_MotionWaveMoverVector
          target: *Turn
          xWaveGenerator: !Quillfox.Lib.ConstantNumberGenerator {number: -20})",
      R"(IN_MotionJellyEffect
          target: *Size
          changeVal: {_referenceType: !Quillfox.BasicFloatRefType {val: 0.5}})",
      R"(IN_MotionMoveStayBackVector
          moveMethod: To
          moveDuration: {_referenceType: !Quillfox.BasicFloatRefType {val: 0.5}}
          to: !Quillfox.Vector3Ref {_referenceType: !Quillfox.BasicVector3RefType {val: (0 5 0)}}
          result: *Place)",
      R"(IN_MotionTransformMove
          transform: {_referenceType: !Quillfox.BasicTransformRefType {val: &thing}}
          method: AlongCurve
          ease: *ThereAndBack)",
      R"(IN_MotionTransformScale
          transform: {_referenceType: !Quillfox.BasicTransformRefType {val: &thing}}
          to: {_referenceType: !Quillfox.BasicVector3RefType {val: (2 2 2)}}
          ease: *ThereAndBack)",
      R"(IN_MotionTransformRotate
          transform: {_referenceType: !Quillfox.BasicTransformRefType {val: &thing}}
          updateInitValueEverytime: true
          to: {_referenceType: !Quillfox.BasicQuaternionRefType {val: (0.6 0 0 0.8)}}
          ease: *ThereAndBack)",
  };
  auto member = [](const char* name) {
    return fmt::format("!Quillfox.Vector3Ref {{_referenceType: !Quillfox.CompValVector3RefType "
                       "{{targetObject: &thing propertyName: {}}}}}",
                       name);
  };
  const std::pair<std::string, std::string> shorthands[] = {
      {"*Place", member("localPosition")},
      {"*Size", member("localScale")},
      {"*Turn", member("localEulerAngles")},
      {"*ThereAndBack",
       "{_referenceType: !Quillfox.BasicEaseEvalRefType {val: !Quillfox.Lib.AnimationCurveEaseEvaluator "
       "{curve: {keys: [{time: 0 value: 0} {time: 0.5 value: 1} {time: 1 value: 0}]}}}}"}};
  for (std::string motion : motions) {
    for (const auto& [name, text] : shorthands) {
      if (size_t at = motion.find(name); at != motion.npos) motion.replace(at, name.size(), text);
    }
    auto object = Load(
        "object Thing\n  Transform &thing\n    localPosition: 0 2 0\n  Quillfox.SimpleLogicContainer\n"
        "    _logicUnit:\n      _instructions:\n        - !Quillfox.Lib." +
        motion + "\n");
    auto placement = [](const rt::Ref<rt::SceneObject>& of) {
      rt::Ref<rt::Transform> at = of->GetTransform();
      return Show(at->GetLocalPosition()) + Show(at->GetLocalScale()) + Show(at->GetUp());
    };
    for (int i = 0; i < 3; ++i) {
      object->GetComponent<SimpleLogicContainer>()->Stop();
      object->GetComponent<SimpleLogicContainer>()->Run();
      loop.Step(0.2);
    }
    EXPECT_NE(placement(object), "(0 2 0)(1 1 1)(0 1 0)") << motion;
    auto copy = rt::Copy(object), copyOfCopy = rt::Copy(copy);
    for (int run = 0; run < 2; ++run) {
      for (int i = 0; i < 20; ++i) loop.Step(0.1);
      for (const auto& each : {object, copy, copyOfCopy}) {
        EXPECT_EQ(placement(each), "(0 2 0)(1 1 1)(0 1 0)") << motion << run;
        each->GetComponent<SimpleLogicContainer>()->Run();
      }
    }
  }
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(TransformMotionTest, OneMotionServesSeveralThingsInTurn) {
  rt::Ref<rt::Transform> purse = Place({4, 0, 0});
  auto fly = Linear<IN_MotionTransformTo>();
  fly->result = Basic::Transform(nullptr);
  fly->to = Basic::Transform(purse);
  auto walk = Linear<IN_MotionTransformMovePath>();
  walk->useTransform = false;
  walk->pathsNodesList = Basic::Vector3List(NewList<rt::Vector3>({{1, 0, 0}, {4, 0, 0}}));
  walk->transform = fly->result;
  for (rt::Ref<Instruction> each : {rt::Ref<Instruction>(fly), rt::Ref<Instruction>(walk)}) {
    Host(each);
    rt::Ref<rt::Transform> last;
    for (int i = 0; i < 3; ++i) {
      rt::Ref<rt::Transform> coin = Place();
      fly->result->SetValue(coin);
      EXPECT_TRUE(Play([&] { return coin->GetPosition(); }).ends_with(" (4 0 0)"));
      if (!last) last = coin;
      EXPECT_EQ(Show(last->GetPosition()), "(4 0 0)") << "it stays where it was brought";
      if (i == 1) rt::DestroyImmediate(std::exchange(last, nullptr)->GetSceneObject());
      if (i == 1) rt::DestroyImmediate(coin->GetSceneObject());
    }
  }
}

TEST_F(TransformMotionTest, AHopThatIsDraggedSidewaysLandsOnTheGround) {
  rt::Ref<rt::Transform> toy = Place({0, 2, 0});
  auto hop = rt::New<IN_MotionTransformMove>();
  hop->transform = Basic::Transform(toy);
  hop->method = Method::AlongCurve;
  hop->updateInitValueEverytime = true;
  hop->animateAll->SetValue(false);
  hop->animateX = hop->animateZ = Basic::Bool(false);
  hop->animateY = Basic::Bool(true);
  hop->easeY = Basic::EaseEval(rt::New<AnimationCurveEaseEvaluator>(rt::AnimationCurve{{{0, 0}, {0.5f, 1}, {1, 0}}}));
  Host(hop);
  for (int i = 0; i < 3; ++i) {
    unit->Run(), loop.Step(0.3), unit->Stop();
    toy->SetPosition(toy->GetPosition() + rt::Vector3{1, 0, 0});
  }
  Play([&] { return toy->GetPosition(); });
  EXPECT_EQ(Show(toy->GetPosition()), "(3 2 0)");
}

TEST_F(TransformMotionTest, AnAuthoredArcTravelerStartsWhereItsPointIs) {
  auto bee = Load(R"(
object Bee
  Transform &bee
    localPosition: 2 0 0
  Quillfox.Lib.ArcTraveler
    playOnStart: true
    arcTraveler:
      objPoint:
        _referenceType: !Quillfox.CompValVector3RefType
          targetObject: &bee
          propertyName: "position"
      midPoint:
        _referenceType: !Quillfox.BasicVector3RefType
          val: 2 8 0
      endPoint:
        _referenceType: !Quillfox.BasicVector3RefType
          val: 10 0 0
)");
  std::string trace;
  for (int i = 0; i < 4; ++i) {
    loop.Step(0.25);
    trace += Show(bee->GetTransform()->GetPosition());
  }
  EXPECT_EQ(trace, "(2.031 1.969 0)(2.5 3.5 0)(4.531 3.469 0)(10 0 0)");
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(TransformMotionTest, PathsLeadThroughTheirWaypoints) {
  auto nodes = Place();
  for (rt::Vector3 point : {rt::Vector3{10, 0, 0}, {13, 0, 0}, {13, 1, 0}}) Place(point)->SetParent(nodes);
  auto walk = Of<IN_MotionTransformMovePath>();
  walk->pathsNodePre = Basic::Transform(nodes);
  EXPECT_EQ(Play(walk, position), "(0 0 0) (2 0 0) (3 1 0)");
  walk->pathType = rt::PathType::CatmullRom;
  std::string curved = Play(position);
  EXPECT_TRUE(curved.starts_with("(0 0 0) (") && curved.ends_with(" (3 1 0)") && curved.find("(2 0 0)") == curved.npos);
  EXPECT_EQ(rt::Tweens::GetActiveCount(), 1);
  unit->Dispose();
  EXPECT_EQ(rt::Tweens::GetActiveCount(), 0);

  auto byList = [&](auto path, std::vector<rt::Vector3> points) {
    path->useTransform = false;
    path->pathsNodesList = Basic::Vector3List(NewList(points));
    return path;
  };
  EXPECT_EQ(Play(byList(Of<IN_MotionTransformScalePath>(), {{2, 2, 2}, {4, 2, 2}}), scale), "(2 2 2) (3 2 2) (4 2 2)");
  EXPECT_EQ(Play(byList(Of<IN_MotionTransformRotatePath>(), {{0, 10, 0}, {0, 50, 0}}), angles),
            "(0 10 0) (0 30 0) (0 50 0)");
  EXPECT_EQ(Play(byList(Of<IN_MotionTransformRotatePath>(), {{0, -90, 0}, {0, 0, 0}}), angles),
            "(0 270 0) (0 315 0) (0 0 0)");
  auto bow = byList(Of<IN_MotionTransformScalePath>(), {{4, 0, 0}, {0, 4, 0}, {4, 4, 0}});
  bow->pathType = rt::PathType::CubicBezier;
  EXPECT_TRUE(Play(bow, scale).ends_with(" (4 0 0)"));
  EXPECT_EQ(Play(byList(Of<IN_MotionTransformMovePath>(), {}), position), "(3 1 0) (3 1 0) (3 1 0)");
  EXPECT_EQ(Outcome(), "Success");
}

}  // namespace
}  // namespace Quillfox::Lib
