/*
 * Checks by worked numbers how instructions move a variable over time: easing curves, motions to a
 * target, trips that stay and return, wave movers and the jelly effect. A test builds an
 * instruction, puts it in the fixture's unit with Host or Play, and compares the values read at
 * each step with a trace. Play with only a getter runs the instruction that is already hosted, so
 * later calls see the state left by earlier ones. Unless a step is given, the samples lie 0.25 s
 * apart, beginning at time 0. Many tests turn on the start value a motion keeps: when it is taken,
 * when it is taken anew, and that a stopped run must not replace it.
 */
#include "scripting/quilox/core/errors/Exceptions.h"
#include "scripting/quilox/lib/motions/JellyEffect.h"
#include "scripting/quilox/lib/motions/StayBackMotions.h"
#include "scripting/quilox/lib/motions/WaveMovers.h"
#include "scripting/quilox/lib/motions/tests/MotionTest.h"

namespace Quillfox::Lib {
namespace {

TEST(EasingTest, EveryNameHasItsCurve) {
  // At 0.3 and at 0.8, in the order of the enumeration.
  const float expected[][2] = {
      {0.3000, 0.8000},  {0.1090, 0.6910},   {0.4540, 0.9511}, {0.2061, 0.9045}, {0.0900, 0.6400},  {0.5100, 0.9600},
      {0.1800, 0.9200},  {0.0270, 0.5120},   {0.6570, 0.9920}, {0.1080, 0.9680}, {0.0081, 0.4096},  {0.7599, 0.9984},
      {0.0648, 0.9872},  {0.0024, 0.3277},   {0.8319, 0.9997}, {0.0389, 0.9949}, {0.0078, 0.2500},  {0.8750, 0.9961},
      {0.0312, 0.9922},  {0.0461, 0.4000},   {0.7141, 0.9798}, {0.1000, 0.9583}, {-0.0802, 0.2942}, {0.9071, 1.0465},
      {-0.0788, 1.0926}, {-0.0039, -0.1250}, {0.8750, 1.0020}, {0.0239, 1.0039}, {0.0694, 0.6975},  {0.6806, 0.9400},
      {0.0450, 0.8862},
  };
  // Default is number 0 and has no row, so row i belongs to Ease(i + 1). A curve added to the end
  // of the enumeration without a row stops the build here.
  static_assert(std::size(expected) == size_t(Ease::InOutBounce));
  for (size_t i = 0; i < std::size(expected); ++i) {
    SCOPED_TRACE(rt::EnumName(Ease(i + 1)));
    EXPECT_NEAR(Tween::Get(Ease(i + 1), false)->Evaluate(0.3f), expected[i][0], 1e-4);
    // A reversed curve is 1 minus the plain one at the same time, not the plain one read
    // backwards: InQuad at 0.8 gives 1 - 0.64 = 0.36.
    EXPECT_NEAR(Tween::Get(Ease(i + 1), true)->Evaluate(0.8f), 1 - expected[i][1], 1e-4);
  }
  // The reversal is applied after the range: 2 + (4 - 2) * 0.5 = 3, and 1 - 3 = -2.
  EXPECT_EQ(Tween::GetLinearReversed()->Evaluate(2, 4, 0.5f), -2);
  EXPECT_EQ(Tween::GetInOutBounceReversed().GetObject()->ToString(), "TweenInOutBounce/R");
}

TEST(EasingTest, TheDefaultIsLookedUpAtEachCall) {
  // Made before the default changes, so the second reading shows that the evaluator keeps no curve
  // of its own. The first default gives 0.4375 at 0.25, which is OutQuad, and reversed 0.5625.
  auto ease = rt::New<TweenEaseEvaluator>(Ease::Default, true);
  EXPECT_EQ(ease->Evaluate(0.25f), 0.5625f);
  Tween::SetDefault(Ease::Linear);
  // Default cannot stand for itself. The refused call leaves Linear in place, as the 0.75 below
  // shows.
  EXPECT_THROW(Tween::SetDefault(Ease::Default), rt::InvalidOperationException);
  EXPECT_EQ(ease->Evaluate(0.25f), 0.75f);
  // The nearest numbers outside the valid range, which runs from 0 to 31.
  for (int number : {-1, 32}) EXPECT_THROW(Tween::Get(Ease(number), false), rt::ArgumentException);
  // The curve made without arguments is a smooth step: 3 * 0.0625 - 2 * 0.015625 = 0.15625 at
  // 0.25, so 2 + 2 * 0.15625 = 2.3125.
  EXPECT_EQ(rt::New<AnimationCurveEaseEvaluator>()->Evaluate(2, 4, 0.25f), 2.3125f);
  EXPECT_THROW(rt::New<AnimationCurveEaseEvaluator>(std::nullopt)->Evaluate(0), rt::NullReferenceException);
}

class ValueMotionTest : public MotionTest {
 protected:
  // `from` is 6 while the variable stands at 2, so the first number of a trace tells which of the
  // two the motion set out from.
  rt::Ref<IN_MotionFloat> FloatTo(float to) {
    auto move = Linear<IN_MotionFloat>();
    move->from = Basic::Float(6);
    move->to = Basic::Float(to);
    move->result = value;
    return move;
  }
  // With these times a round trip lasts 0.625 + 0.5 + 0.625 = 1.75 s, and the way back begins at
  // 1.125 s, between two samples.
  rt::Ref<IN_MotionMoveStayBackFloat> Trip(MoveStayBackMethod method, Method moveMethod = Method::FromTo) {
    auto trip = rt::New<IN_MotionMoveStayBackFloat>();
    trip->method = method;
    trip->moveMethod = moveMethod;
    trip->moveDuration = Basic::Float(0.625f);
    trip->stayDuration = Basic::Float(0.5f);
    trip->moveEase = NewEaseRef(Ease::Linear);
    trip->from = Basic::Float(0);
    trip->to = Basic::Float(10);
    trip->result = value;
    return trip;
  }
  rt::Ref<FloatRef> value = Basic::Float(2);
};

// To starts at the variable's value, FromTo at `from`. AlongCurve ignores `to` and writes the
// curve's value, added to the start if relative. With 0.625 s the samples fall at 0.4 and 0.8 of
// the way, 2 + 8 * 0.4 = 5.2 and 8.4, and the last one is held to the end. A duration of 0 or less
// writes the end value at once, which is the start when reversed.
TEST_F(ValueMotionTest, MethodsDirectionsAndDurations) {
  const struct {
    Method method;
    bool relative, reverse;
    float duration;
    const char* trace;
  } cases[] = {
      {Method::To, true, false, 0.625f, "2 5.2 8.4 10"},
      {Method::FromTo, true, false, 0.5f, "6 8 10"},
      {Method::AlongCurve, true, false, 0.5f, "2 2.5 3"},
      {Method::AlongCurve, false, false, 0.5f, "0 0.5 1"},
      {Method::To, true, true, 0.5f, "10 6 2"},
      {Method::To, true, false, 0, "10"},
      {Method::To, true, false, -1, "10"},
      {Method::FromTo, true, true, 0, "6"},
  };
  for (const auto& each : cases) {
    // The case before has moved the variable, and To and AlongCurve read it as their start.
    value->SetValue(2);
    auto move = FloatTo(10);
    move->method = each.method;
    move->relative->SetValue(each.relative);
    move->duration->SetValue(each.duration);
    move->SetIsReverse(each.reverse);
    EXPECT_EQ(Play(move, ValueOf(value)), each.trace);
    EXPECT_EQ(Outcome(), "Success");
  }
}

// Meant so, as docs/scripting.md says.
TEST_F(ValueMotionTest, TheStartValueIsThatOfTheFirstRunUntilItIsAskedAnew) {
  auto move = FloatTo(10);
  move->duration->SetValue(0.25f);
  EXPECT_EQ(Play(move, ValueOf(value)), "2 10");
  // A plain ReInitialize keeps the start of 2 although the variable now stands at 10; only Force
  // makes the motion read it again.
  unit->ReInitialize({});
  EXPECT_EQ(Play(ValueOf(value)), "2 10");
  value->SetValue(4);
  unit->ReInitialize({.Force = true});
  EXPECT_EQ(Play(ValueOf(value)), "4 10");
  move->updateInitValueEverytime = true;
  // The start is now read at this run, when the variable already stands at the target, so nothing
  // moves.
  EXPECT_EQ(Play(ValueOf(value)), "10 10");
}

TEST_F(ValueMotionTest, ACountThatIsBrokenOffComesBackToWhereItWas) {
  auto count = rt::New<IN_MotionInt>();
  count->method = Method::AlongCurve;
  count->updateInitValueEverytime = true;
  // The curve ends at 0, so a relative run must finish on its start value; any other result means
  // that the start was lost.
  rt::AnimationCurve hump{{{0, 0}, {0.5f, 8}, {1, 0}}};
  count->ease = Basic::EaseEval(rt::New<AnimationCurveEaseEvaluator>(hump));
  count->result = Basic::Int(3);
  Host(count);
  // Each round stops on the hump. Were the start read from the variable after a stop, the count
  // would climb with each round.
  for (int i = 0; i < 3; ++i) unit->Run(), loop.Step(0.5), unit->Stop();
  EXPECT_GT(count->result->GetValue(), 3);
  Play(ValueOf(value));
  EXPECT_EQ(count->result->GetValue(), 3);
}

TEST_F(ValueMotionTest, AnOwnerPutsItAtAnyTime) {
  auto move = FloatTo(10);
  move->duration->SetValue(2);
  // Evaluate needs a hosted instruction and throws before that.
  EXPECT_THROW(move->Evaluate(0.5f), InvalidStateException);
  Host(move);
  EXPECT_EQ(move->Evaluate(0.5f), EvalResult::Running);
  EXPECT_EQ(value->GetValue(), 4);
  // Times past the end are extrapolated and still count as running: 2 + 8 * 1.5 = 14. Success
  // comes at exactly the duration, as the last check shows.
  EXPECT_EQ(move->Evaluate(3.f), EvalResult::Running);
  EXPECT_EQ(value->GetValue(), 14);
  // At 1.5 the circle formula takes the root of 1 - 2.25, which is not a number, so the end value
  // is written instead.
  move->ease->SetValue(Tween::GetInCirc());
  move->Evaluate(3.f);
  EXPECT_EQ(value->GetValue(), 10) << "a circle has no value out there";
  EXPECT_EQ(move->Evaluate(2.f), EvalResult::Success);
}

TEST_F(ValueMotionTest, APauseKeepsTheMomentAndAMovingTargetIsFollowed) {
  auto move = FloatTo(10);
  Host(move);
  unit->Run();
  loop.Step(0.25);
  unit->Pause();
  // Time that passes during the pause does not count, so the run goes on from 0.25 s.
  loop.Step(0.25);
  // The target is read at each step: 2 + (6 - 2) * 0.25 = 3, where the old target would have given
  // 4.
  move->to->SetValue(6);
  EXPECT_EQ(Play(ValueOf(value)), "3 4 5 6");
}

TEST_F(ValueMotionTest, WhatIsMissingOrWrongIsAnErrorAndWritesNothing) {
  const std::function<void(IN_MotionFloat&)> damages[] = {
      [](auto& move) { move.to = nullptr; },
      [](auto& move) { move.ease = rt::New<EaseEvalRef>(); },
      [](auto& move) { move.ease = NewEaseRef(Ease(32)); },
      [](auto& move) { move.duration->SetValue(NAN); },
      [](auto& move) { move.result = Basic::Float(0, true); },
  };
  // The damage is done before Host, so that initialization can already find it; what it lets
  // through must fail in the run.
  for (const auto& damage : damages) {
    auto move = FloatTo(10);
    damage(*move);
    Host(move);
    // An instruction that failed to initialize is not played, and its outcome is an error already.
    if (move->CanEvaluate()) Play(ValueOf(value));
    EXPECT_EQ(Outcome(), "Error");
    EXPECT_EQ(value->GetValue(), 2);
  }
  EXPECT_TRUE(WasLogged("Invalid ease value: 32"));
  EXPECT_TRUE(WasLogged("变量result无法满足可写的要求"));
}

TEST_F(ValueMotionTest, IntegersRoundUpAndEndExactlyWithEveryEase) {
  auto count = Linear<IN_MotionInt>();
  count->result = Basic::Int(0);
  count->to = Basic::Int(10);
  // The exact values are 2.5 and 7.5 at the second and fourth sample, and they become 3 and 8.
  EXPECT_EQ(Play(count, [&] { return float(count->result->GetValue()); }), "0 3 5 8 10");
  // 16777217 is the first whole number a float cannot hold, and INT32_MAX as a float becomes
  // 2147483648, which overflows an int. The end value must therefore not pass through a float.
  for (int to : {10, -7, 16777217, INT32_MAX}) {
    // Begins at 0, so Default is covered too.
    for (int ease = 0; ease <= int(Ease::InOutBounce); ++ease) {
      count->to->SetValue(to);
      count->ease->SetValue(Tween::Get(Ease(ease), false));
      count->Evaluate(1.f);
      EXPECT_EQ(count->result->GetValue(), to) << rt::EnumName(Ease(ease));
    }
  }
}

// The short way to 270 degrees is 90 degrees backwards. At 0.58 OutBack stands at about 1.1, and a
// linear blend by that amount, then normalized, turns by 97.9 degrees, hence 262.1. Without
// normalizing, the squared length would be about 1.06, which the last check would catch.
TEST_F(ValueMotionTest, ARotationOvershootsAndStaysARotation) {
  auto turn = rt::New<IN_MotionQuaternion>();
  turn->ease = NewEaseRef(Ease::OutBack);
  turn->result = Basic::Quaternion(rt::Quaternion::Identity());
  turn->to = Basic::Quaternion(rt::Quaternion::Euler(0, 270, 0));
  Host(turn);
  turn->Evaluate(0.58f);
  rt::Quaternion now = turn->result->GetValue();
  EXPECT_NEAR(now.GetEulerAngles().y, 262.1, 0.1);
  EXPECT_NEAR(rt::Dot(now, now), 1, 1e-5);
}

TEST_F(ValueMotionTest, ChannelsThatAreNotAnimatedKeepTheirValues) {
  auto tint = rt::New<IN_MotionColor>();
  tint->method = Method::FromTo;
  tint->result = Basic::Color({0.1f, 0.2f, 0.3f, 1});
  tint->from = Basic::Color({1, 1, 1, 0});
  tint->to = Basic::Color({0, 0, 0, 1});
  tint->duration->SetValue(0.5f);
  // With animateAll off, a channel moves only if its own flag is set, and by its own ease: alpha
  // is 0.5 * 0.5 = 0.25 halfway.
  tint->animateAll->SetValue(false);
  tint->animateA = Basic::Bool(true);
  tint->easeA = NewEaseRef(Ease::InQuad);
  EXPECT_EQ(Play(tint, ValueOf(tint->result)), "(0.1 0.2 0.3 0) (0.1 0.2 0.3 0.25) (0.1 0.2 0.3 1)");

  auto move = Linear<IN_MotionVector>();
  auto point = Basic::Vector4({1, 2, 3, 4});
  move->method = Method::FromTo;
  move->result = point;
  // The two ends may have fewer channels than the result; those they lack count as 0.
  move->from = Basic::Vector2({0, 10});
  move->to = Basic::Vector3({4, 6, 8});
  move->duration->SetValue(0.5f);
  move->animateAll->SetValue(false);
  move->animateY = Basic::Bool(true);
  move->easeY = NewEaseRef(Ease::InQuad);
  EXPECT_EQ(Play(move, ValueOf(point)), "(1 10 3 4) (1 9 3 4) (1 6 3 4)");
  // Now the common ease drives y as well, giving 8 halfway instead of 9. The z and w channels are
  // written too, so w drops from 4 to 0.
  move->animateAll->SetValue(true);
  EXPECT_EQ(Play(ValueOf(point)), "(0 10 0 0) (2 8 4 0) (4 6 8 0)");
  // A colour is refused as the end of a vector motion.
  move->to = Basic::Color({});
  Play(ValueOf(point));
  EXPECT_EQ(Outcome(), "Error");
}

TEST_F(ValueMotionTest, TripsGoOutStayAndComeBack) {
  EXPECT_EQ(Play(Trip(MoveStayBackMethod::RoundTrip), ValueOf(value)), "0 4 8 10 10 8 4 0");
  EXPECT_EQ(Outcome(), "Success");
  EXPECT_EQ(Play(Trip(MoveStayBackMethod::ToOnly), ValueOf(value)), "0 4 8 10");
  EXPECT_EQ(Play(Trip(MoveStayBackMethod::BackOnly), ValueOf(value)), "10 6 2 0");
  auto reversed = Trip(MoveStayBackMethod::RoundTrip);
  // Reversing a round trip changes nothing, since its way back mirrors its way out.
  reversed->SetIsReverse(true);
  EXPECT_EQ(Play(reversed, ValueOf(value)), "0 4 8 10 10 8 4 0");
  for (bool isReverse : {false, true}) {
    auto jump = Trip(MoveStayBackMethod::RoundTrip);
    // Without moving time only the stay of 0.5 s is left: 10 at 0 and 0.25 s, then straight back
    // to 0.
    jump->moveDuration->SetValue(0);
    jump->SetIsReverse(isReverse);
    EXPECT_EQ(Play(jump, ValueOf(value)), "10 10 0");
  }

  auto jumpBack = Trip(MoveStayBackMethod::BackOnly);
  jumpBack->moveDuration->SetValue(0);
  EXPECT_EQ(Play(jumpBack, ValueOf(value)), "0");
  // It sets out from where the value stands, and steps fall on both ends of the stay.
  value->SetValue(2);
  auto hop = Trip(MoveStayBackMethod::RoundTrip);
  // `from` and `result` are the same variable here, so the start must be remembered; read live, it
  // would follow the motion and the trip could not return to 2.
  hop->from = value;
  hop->moveDuration->SetValue(0.5f);
  hop->stayDuration->SetValue(0.25f);
  EXPECT_EQ(Play(hop, ValueOf(value)), "2 6 10 10 6 2");

  auto broken = Trip(MoveStayBackMethod::RoundTrip);
  broken->stayDuration = nullptr;
  Play(broken, ValueOf(value));
  EXPECT_EQ(Outcome(), "Error");
}

// The start is taken once for the whole trip, not for each leg. Taken again at the far end it
// would be 10, and the way back would stand still.
TEST_F(ValueMotionTest, ATripThatTakesItsStartAnewStillComesBack) {
  auto trip = Trip(MoveStayBackMethod::RoundTrip, Method::To);
  trip->updateInitValueEverytime = true;
  Play(trip, ValueOf(value));
  value->SetValue(5);
  EXPECT_EQ(Play(ValueOf(value)), "5 7 9 10 10 9 7 5");
  unit->ReInitialize({});
  EXPECT_EQ(Play(ValueOf(value)), "5 7 9 10 10 9 7 5");
  EXPECT_TRUE(log.Lines().empty());
}

TEST_F(ValueMotionTest, AHopThatIsBrokenOffAgainAndAgainComesBackToWhereItBegan) {
  auto ownPlace = Trip(MoveStayBackMethod::RoundTrip);
  ownPlace->from = value;
  auto anew = Trip(MoveStayBackMethod::RoundTrip, Method::To);
  auto hump = Basic::EaseEval(rt::New<AnimationCurveEaseEvaluator>(rt::AnimationCurve{{{0, 0}, {0.5f, 1}, {1, 0}}}));
  auto number = FloatTo(0);
  number->method = Method::AlongCurve;
  number->ease = hump;
  auto place = Basic::Vector2({2, 0});
  auto vector = rt::New<IN_MotionVector>();
  vector->method = Method::AlongCurve;
  vector->ease = hump;
  vector->result = place;
  anew->updateInitValueEverytime = number->updateInitValueEverytime = vector->updateInitValueEverytime = true;
  // Four ways to depend on a start value: `from` being the result itself, a start read at each
  // run, and a curve added to a number or a vector.
  for (rt::Ref<Instruction> hop : {rt::Ref<Instruction>(ownPlace), rt::Ref<Instruction>(anew),
                                   rt::Ref<Instruction>(number), rt::Ref<Instruction>(vector)}) {
    Host(hop);
    for (int i = 0; i < 3; ++i) unit->Run(), loop.Step(0.3), unit->Stop();
    Play(ValueOf(value));
    // Both variables are checked after each hop; the one it does not write must keep its value
    // too.
    EXPECT_EQ(Show(value->GetValue()) + Show(place->GetValue()), "2(2 0)") << hop->GetType().GetName();
  }
}

// Its value is its time.
class Ramp : public rt::Object, public IWaveGenerator {
  RT_LOCAL_OBJECT(Ramp, IWaveGenerator)
  float Evaluate(float t) override { return t; }
};

class WaveMoverTest : public MotionTest {
 protected:
  // Turns off fading and starts the wave's time at 0, so that a trace shows the generator's plain
  // output.
  template <class T>
  static rt::Ref<T> Mover() {
    auto mover = rt::New<T>();
    mover->duration->SetValue(0.5f);
    mover->useAttenuation = Basic::Bool(false);
    mover->alwaysStartFrom0->SetValue(true);
    return mover;
  }
};

// The wave replaces the target's value instead of being added to it. The trace fits amplitude *
// (offset + frequency * time) with an offset of 1: 2 * (1 + 4 * 0.25) = 4.
TEST_F(WaveMoverTest, AFloatTakesTheBareWave) {
  auto mover = Mover<IN_MotionWaveMoverFloat>();
  mover->target = Basic::Float(5);
  mover->waveGenerator = rt::New<Ramp>();
  auto value = ValueOf(mover->target);
  EXPECT_EQ(Play(mover, value), "1 1.25 5");
  mover->masterAmplitude->SetValue(2);
  mover->masterFrequency->SetValue(4);
  // Until now the last sample went back to the start value 5; from here on the wave's own last
  // value stays.
  mover->gotoInitValOnEnd->SetValue(false);
  EXPECT_EQ(Play(value), "2 4 6");
  // Fading multiplies by the cube of the time left: halfway 4 * 0.125 = 0.5, and 0 at the end.
  mover->useAttenuation->SetValue(true);
  EXPECT_EQ(Play(value), "2 0.5 0");
  mover->alwaysStartFrom0->SetValue(false);
  // The wave now starts from the game's clock, which this offset cancels down to 3: 2 * 3 = 6,
  // then 2 * (3 + 1) * 0.125 = 1.
  mover->masterOffset->SetValue(-rt::Time::GetTime() + 3);
  EXPECT_EQ(Play(value), "6 1 0");

  Host(Mover<IN_MotionWaveMoverFloat>());
  EXPECT_TRUE(Outcome() == "Error" && WasLogged("waveGenerator"));
}

TEST_F(WaveMoverTest, VectorsAndColoursSwingAroundTheirStart) {
  auto mover = Mover<IN_MotionWaveMoverVector>();
  auto color = Basic::Color({0, 5, 0, 1});
  mover->target = color;
  mover->xWaveGenerator = rt::New<Ramp>();
  mover->moveZ->SetValue(false);
  // Unlike the float mover, this one adds the wave to the start. One generator drives x, y and w,
  // and the third channel stays as it is.
  EXPECT_EQ(Play(mover, ValueOf(color)), "(1 6 0 2) (1.25 6.25 0 2.25) (0 5 0 1)");
  // The start is still the same when a run was broken off.
  unit->Run(), unit->Stop();
  EXPECT_EQ(Play(ValueOf(color)), "(1 6 0 2) (1.25 6.25 0 2.25) (0 5 0 1)");

  auto flat = Basic::Vector2({0, 5});
  mover->target = flat;
  // A Vector2 has no z, so the missing z generator does no harm until the target becomes a Vector3
  // below.
  mover->moveZ->SetValue(true);
  mover->useSameWave->SetValue(false);
  mover->yWaveGenerator = rt::New<ConstantNumberGenerator>();
  EXPECT_EQ(Play(ValueOf(flat)), "(1 5) (1.25 5) (0 5)");
  mover->target = Basic::Vector3({});
  unit->Run();
  EXPECT_TRUE(Outcome() == "Error" && WasLogged("zWaveGenerator"));
}

class JellyTest : public MotionTest {
 protected:
  rt::Ref<IN_MotionJellyEffect> Jelly(int mode) {
    auto jelly = rt::New<IN_MotionJellyEffect>();
    // `scale` keeps hold of the variable, so a test can still check it after giving the jelly
    // another target.
    jelly->target = scale = Basic::Vector3({1, 2, 3});
    jelly->changeVal = Basic::Float(0.2f);
    jelly->mode = IN_MotionJellyEffect::Mode(mode);
    return jelly;
  }
  rt::Ref<Vector3Ref> scale;
};

TEST_F(JellyTest, EachModeDeformsItsAxesAndEndsExactlyAtTheStart) {
  // Three modes for each axis that shrinks, x, y and z in turn. Within each three, the first other
  // axis grows, then the second, then both. The amounts are added, not scaled: 1 - 0.2 and 2 +
  // 0.088.
  const char* atThePeak[] = {"(0.8 2.088 3)", "(0.8 2 3.088)", "(0.8 2.088 3.088)",
                             "(1.088 1.8 3)", "(1 1.8 3.088)", "(1.088 1.8 3.088)",
                             "(1.088 2 2.8)", "(1 2.088 2.8)", "(1.088 2.088 2.8)"};
  for (int mode = 0; mode < 9; ++mode) {
    auto jelly = Jelly(mode);
    Host(jelly);
    jelly->Evaluate(0.15f);
    EXPECT_EQ(Show(scale->GetValue()), atThePeak[mode]);
    EXPECT_NEAR(jelly->GetDuration(), 0.46485, 1e-6);
    // The duration is no multiple of 0.1, so the exact match needs the start to be written back at
    // the end, not just a wave that has nearly died away.
    Play(ValueOf(scale), 0.1);
    EXPECT_EQ(scale->GetValue(), (rt::Vector3{1, 2, 3}));
    EXPECT_EQ(Outcome(), "Success");
  }
}

TEST_F(JellyTest, SetsOutFromWhereTheTargetIsByThen) {
  for (bool isEachTime : {false, true}) {
    auto jelly = Jelly(0);
    jelly->updateInitValueEverytime = isEachTime;
    Host(jelly);
    // Something that ran before it in the unit has made it grow, and wants it slow.
    jelly->Prewarm();
    scale->SetValue({4, 4, 4});
    jelly->cycleTime->SetValue(0.6f);
    // The start and the settings are taken here, not at Prewarm. Twice the cycle time gives twice
    // the duration, 2 * 0.46485 = 0.9297.
    jelly->Evaluate(TimeSession());
    EXPECT_NEAR(jelly->GetDuration(), 0.9297, 1e-6);
    // Stops in mid-swing; the later return to 4 shows that no deformed scale became the new start.
    for (int i = 0; i < 3; ++i) unit->Run(), loop.Step(0.1), unit->Stop();
    EXPECT_NE(scale->GetValue(), (rt::Vector3{4, 4, 4}));
    Play(ValueOf(scale), 0.1);
    EXPECT_EQ(scale->GetValue(), (rt::Vector3{4, 4, 4})) << "also when it was broken off";
  }
}

TEST_F(JellyTest, ExtremeSettings) {
  const struct {
    std::function<void(IN_MotionJellyEffect&)> change;
    float duration;  // Below 0 for an error.
  } cases[] = {
      {[](auto& jelly) { jelly.stopThreashold->SetValue(0.9f); }, 0.3297f},
      {[](auto& jelly) { jelly.damping->SetValue(2), jelly.stopThreashold->SetValue(0); }, 14.6288f},
      {[](auto& jelly) { jelly.cycleTime->SetValue(0); }, 0},
      {[](auto& jelly) { jelly.stopThreashold->SetValue(1); }, -1},
      {[](auto& jelly) { jelly.mode = IN_MotionJellyEffect::Mode(9); }, -1},
      {[](auto& jelly) { jelly.target = Basic::Vector4({}); }, -1},
  };
  // Error cases must leave the scale alone, and the others must bring it back, so one distance
  // check serves both. A stop threshold of 0 still gives a finite duration, and a cycle time of 0
  // ends at once.
  for (const auto& each : cases) {
    auto jelly = Jelly(0);
    each.change(*jelly);
    Play(jelly, ValueOf(scale));
    EXPECT_EQ(Outcome() == "Error", each.duration < 0);
    if (each.duration >= 0) EXPECT_NEAR(jelly->GetDuration(), each.duration, 1e-3);
    EXPECT_LT(rt::Distance(scale->GetValue(), {1, 2, 3}), 0.01);
  }
  EXPECT_TRUE(WasLogged("invalid mode:9"));
  EXPECT_TRUE(WasLogged("不支持的变量类型:Quillfox.Vector4Ref"));
}

}  // namespace
}  // namespace Quillfox::Lib
