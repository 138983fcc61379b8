/*
 * Plays tweens on a stepped test loop and checks the values, the calls and the order in which they
 * end. Most tests make tweens with the fixture's Move, which drives one float and counts
 * completions and kills, and then either step frames or jump with GoTo, which needs no frame. The
 * list of tweens and the settings are shared by the whole program, so what a test starts or
 * changes has to be undone before the next one. The last test checks the easing curves alone,
 * without the loop.
 */
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/scene/SceneManager.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/UIImage.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {
// Runs start in its first frame only, so that a tween can be made in the middle of an update.
// start has to be set before that frame, as calling an empty std::function throws.
class TweenStarter : public Behaviour {
  RT_OBJECT(TweenStarter)
  std::function<void()> start;
  void OnFrame() override {
    std::exchange(start, [] {})();
  }
};

RT_CLASS(TweenStarter, RT_BASES(Behaviour));

namespace {

struct TweenTest : testing::Test {
  TestLoop loop;
  float value = 0;
  int completed = 0, killed = 0;
  // Resetting the scenes ends the driver and its tweens. It has to happen in the destructor's
  // body, while the members that the listeners write to still exist.
  ~TweenTest() { SceneManager::Reset(); }
  Ref<Tween> Move(float to, float duration) {
    Ref<Tween> tween = Tweens::To([this] { return value; }, [this](float v) { value = v; }, to, duration);
    // Linear, so that the expected values can be worked out by hand: a quarter of the time is a
    // quarter of the way.
    tween->SetEase(Ease::Linear);
    tween->onComplete.Add([this] { ++completed; });
    tween->onKill.Add([this] { ++killed; });
    return tween;
  }
};

TEST_F(TweenTest, MovesFromTheNextFrameOnAndEndsExactly) {
  auto starter = New<SceneObject>()->AddComponent<TweenStarter>();
  starter->start = [this] { Move(10, 1); };
  // The tween is made within this frame, so _createdFrame equals the frame count and Update leaves
  // it alone.
  loop.Step(0.25);
  EXPECT_EQ(value, 0);
  loop.Step(0.25);
  EXPECT_FLOAT_EQ(value, 2.5f);
  EXPECT_EQ(completed, 0);
  loop.Step(0.3);
  loop.Step(0.3);
  // The steps add up to 1.15 s, which GoTo cuts to the total of 1. Progress is then exactly 1 and
  // the setter gets the end itself, hence EXPECT_EQ.
  loop.Step(0.3);
  EXPECT_EQ(value, 10);
  EXPECT_EQ(completed, 1);
  EXPECT_EQ(killed, 1);
  EXPECT_EQ(Tweens::GetActiveCount(), 0);
}

TEST_F(TweenTest, ReadsItsStartAfterTheDelay) {
  Move(10, 1)->SetDelay(0.5f);
  loop.Step(0.25);
  value = 6;
  // The first step leaves 0.25 s of delay. This one uses it up and shows moment 0, where Begin
  // reads the 6; a quarter of the way from 6 to 10 is then 7.
  loop.Step(0.25);
  EXPECT_EQ(value, 6);
  loop.Step(0.25);
  EXPECT_FLOAT_EQ(value, 7);
}

TEST_F(TweenTest, Loops) {
  auto back = Move(10, 1)->SetLoops(2, LoopType::BackAndForth);
  back->Pause();
  struct {
    // 1.25 lies a quarter into the backward loop, so progress is 0.75 and the value 7.5. 9 is cut
    // to the total of 2, where the way back ends at 0. The tween stays active, so it can still go
    // to 0 afterwards.
    double time;
    float value;
  } cases[] = {{0.5, 5}, {1, 10}, {1.25, 7.5f}, {2, 0}, {9, 0}, {0, 0}};
  for (auto& c : cases) {
    back->GoTo(c.time);
    EXPECT_FLOAT_EQ(value, c.value) << c.time;
  }
  loop.Step(0.25);
  EXPECT_EQ(value, 0) << "paused";
  back->Kill();

  auto endless = Move(10, 1)->SetLoops(-1);
  loop.Pass(2.25);
  EXPECT_NEAR(value, 2.5f, 0.01f);
  // An endless tween has no end to jump to, so this is a plain kill: completed stays 0, and killed
  // counts this one and the one before.
  endless->Complete();
  EXPECT_EQ(completed, 0);
  EXPECT_EQ(killed, 2);
}

TEST_F(TweenTest, TimeScaleCountsUnlessSwitchedOff) {
  Time::SetTimeScale(0);
  Move(10, 1);
  // The tween is still advanced, but by 0 seconds, so it only shows its start.
  loop.Step(0.2);
  EXPECT_EQ(value, 0);
  Tweens::KillAll();
  Move(10, 1)->SetUnscaled();
  loop.Step(0.2);
  loop.Step(0.2);
  EXPECT_GT(value, 0);
}

TEST_F(TweenTest, AnUnscaledOneRestsWhileTheAppIsPaused) {
  Move(10, 1)->SetUnscaled();
  loop.Step(0.25);
  Application::SetPaused(true);
  // If these 60 seconds counted, the next step would land on the end, 10, instead of half way.
  Time::MoveManualClock(60);
  Application::SetPaused(false);
  loop.Step(0.25);
  EXPECT_NEAR(value, 5, 0.01f);
  loop.Step(0.25);
  EXPECT_NEAR(value, 7.5f, 0.01f);
}

TEST_F(TweenTest, KillingWithAndWithoutTheEnd) {
  auto object = New<SceneObject>();
  Move(10, 1)->SetTarget(object);
  Move(20, 1);
  EXPECT_TRUE(Tweens::IsTweening(object));
  Tweens::Kill(object, true);
  EXPECT_EQ(value, 10);
  EXPECT_EQ(completed, 1);
  EXPECT_FALSE(Tweens::IsTweening(object));
  // The second tween has not begun and is killed without its end, so the value stays at 10 rather
  // than going to 20.
  Tweens::KillAll();
  EXPECT_EQ(value, 10);
  EXPECT_EQ(completed, 1);
  EXPECT_EQ(killed, 2);
}

TEST_F(TweenTest, EndsWithItsTargetOrLink) {
  auto target = New<SceneObject>(), link = New<SceneObject>();
  Tweens::Scale(target->GetTransform(), {3, 3, 3}, 1)->SetEase(Ease::Linear);
  Move(10, 1)->SetLink(link);
  loop.Step(0.1);
  loop.Step(0.1);
  EXPECT_GT(target->GetTransform()->GetLocalScale().x, 1);
  target->DestroyImmediate();
  link->DestroyImmediate();
  value = 0;
  // Update looks for lost objects before it advances, so the setter is not called once more. Only
  // the linked tween has a counter on onKill, hence one kill for two ended tweens.
  loop.Step(0.1);
  EXPECT_EQ(value, 0);
  EXPECT_EQ(killed, 1);
  EXPECT_EQ(Tweens::GetActiveCount(), 0);
}

TEST_F(TweenTest, AFailingSetterEndsItsTweenAlone) {
  for (bool safe : {true, false}) {
    Tweens::GetSettings().isSafe = safe;
    Tweens::To([] { return 0.f; }, [](float) { throw InvalidOperationException("gone"); }, 1.f, 1);
    // The end is relative to the present value, since the second round starts from where the first
    // one stopped.
    Move(value + 10, 1);
    LogCapture log;
    float before = value;
    loop.Step(0.1);
    // The failing tween is over after its first error, so a second step adds no further line to
    // the log.
    loop.Step(0.1);
    EXPECT_GT(value, before);
    EXPECT_EQ(log.Lines(LogType::Warning).size(), safe ? 1u : 0u);
    EXPECT_EQ(log.Lines(LogType::Exception).size(), safe ? 0u : 1u);
    EXPECT_EQ(Tweens::GetActiveCount(), 1);
    Tweens::KillAll();
  }
  Tweens::GetSettings() = {};
}

TEST_F(TweenTest, CompletingAllGoesOnAfterOneThatFailsOrHasLostItsObject) {
  Tweens::To([] { return 0.f; }, [](float) { throw InvalidOperationException("gone"); }, 1.f, 1);
  auto link = New<SceneObject>();
  Move(99, 1)->SetLink(link);
  link->DestroyImmediate();
  Move(10, 1);
  LogCapture log;
  // The first tween fails on its way to the end and is killed with a warning. The second has lost
  // its link and ends without completing. Only the third reaches its end, so completed is 1 while
  // killed counts the two made by Move.
  EXPECT_NO_THROW(Tweens::KillAll(true));
  EXPECT_EQ(log.Lines(LogType::Warning).size(), 1u);
  EXPECT_EQ(value, 10);
  EXPECT_EQ(completed, 1);
  EXPECT_EQ(killed, 2);
  EXPECT_EQ(Tweens::GetActiveCount(), 0);
}

TEST_F(TweenTest, CompletesOnceAndThenIsKilledWhateverListenersDo) {
  for (bool complete : {false, true}) {
    std::string calls;
    Ref<Tween> tween = Move(10, 0.1f);
    tween->onComplete.Add([&] {
      // The limit stops the recursion should the tween complete again from within its own
      // listener. As End clears _isActive first, KillAll passes it over and a single 'a' is
      // written.
      if (calls.size() < 3) calls += 'a', Tweens::KillAll(complete);
    });
    // A listener that holds its tween must not keep it for ever.
    tween->onComplete.Add([&calls, tween] { calls += 'b'; });
    tween->onKill.Add([&] { calls += 'k'; });
    // From here on the test holds no strong reference. The listener above still does, in a cycle
    // that End breaks by clearing the events.
    WeakRef<Tween> weak = std::exchange(tween, nullptr);
    loop.Pass(0.2);
    EXPECT_EQ(calls, "abk");
    EXPECT_FALSE(weak.Lock());
  }
}

TEST_F(TweenTest, TheDriverCanBeDestroyedByName) {
  Move(10, 1);
  EXPECT_TRUE(Tweens::GetRoot());
  // DestroyInstance empties the root before it destroys the object, whose driver then kills all
  // tweens. The next tween finds no root and makes a new one.
  Type::Find("rt.TweenDriver")->FindMethod("DestroyInstance")->invoke(nullptr, {});
  EXPECT_FALSE(Tweens::GetRoot());
  EXPECT_EQ(killed, 1);
  Move(5, 0.1f);
  loop.Pass(0.3);
  EXPECT_EQ(value, 5) << "a new one takes over";
}

TEST_F(TweenTest, ATweenThatStartsWhileTheDriverEndsGetsOneNewDriver) {
  // This runs while the old driver is going. The walk that kills the tweens fixed its count
  // beforehand, so the new tween is left out and lives on under a new root.
  Move(1, 1)->onKill.Add([this] { Move(10, 1); });
  TweenDriver::DestroyInstance();
  loop.Step(0.25);
  EXPECT_FLOAT_EQ(value, 2.5f);
  // Were this to make a second driver, the list would be advanced twice in the next frame and the
  // value would be 7.5 instead of 5.
  Tweens::DelayedCall(1, [] {});
  loop.Step(0.25);
  EXPECT_FLOAT_EQ(value, 5);
}

TEST_F(TweenTest, AMissingTargetNamesNoTween) {
  Move(10, 1);
  // The tween has no target, yet null must not match it: it is neither found, paused nor killed,
  // and moves on to 2.5.
  EXPECT_FALSE(Tweens::IsTweening(nullptr));
  Tweens::Pause(nullptr);
  Tweens::Kill(nullptr);
  loop.Step(0.25);
  EXPECT_FLOAT_EQ(value, 2.5f);
}

TEST_F(TweenTest, APartOfASequenceThatHasLostItsObjectDoesNotComplete) {
  auto owner = New<SceneObject>();
  Tweens::Sequence()->Append(Move(10, 1)->SetTarget(owner))->Append(Move(20, 1));
  owner->DestroyImmediate();
  // The sequence still takes the full second of the lost part, which is neither moved nor
  // completed. The second part then runs from 1 to 2 s and is the one completion.
  loop.Pass(2.5);
  EXPECT_EQ(completed, 1);
  EXPECT_EQ(value, 20);
}

TEST_F(TweenTest, ASequencePlaysItsPartsInOrderInEveryLoop) {
  auto thing = New<SceneObject>()->GetTransform();
  std::string calls;
  Ref<Tween> first = Move(10, 1);
  Ref<TweenSequence> row = Tweens::Sequence();
  row->AppendCallback([&] { calls += 'a'; })->Append(first);
  // Join places this part at 0 beside the first one; with its delay it runs from 0.25 to 0.75. The
  // interval then fills 1 to 1.5, the move to 30 takes until 2, and 'z' sits at 2, the length of
  // one loop.
  row->Join(Tweens::LocalMove(thing, {0, 4, 0}, 0.5f)->SetEase(Ease::Linear)->SetDelay(0.25f)->SetRelative());
  row->AppendInterval(0.5f)->Append(Move(30, 0.5f))->AppendCallback([&] { calls += 'z'; })->SetLoops(3);
  // The tween already belongs to row.
  EXPECT_THROW(Tweens::Sequence()->Append(first), ArgumentException);
  struct {
    float value, height;
    const char* calls;
  } frames[] = {{2.5f, 0, "a"}, {5, 2, "a"},  {7.5f, 4, "a"}, {10, 4, "a"},    {10, 4, "a"},
                {10, 4, "a"},   {20, 4, "a"}, {0, 0, "aza"},  {2.5f, 0, "aza"}};
  for (auto& frame : frames) {
    loop.Step(0.25);
    EXPECT_FLOAT_EQ(value, frame.value);
    EXPECT_FLOAT_EQ(thing->GetLocalPosition().y, frame.height);
    EXPECT_EQ(calls, frame.calls);
  }
  EXPECT_THROW(row->AppendInterval(1), InvalidOperationException);
  thing->GetSceneObject()->DestroyImmediate();
  loop.Pass(4);
  EXPECT_EQ(calls, "azazaz");
  EXPECT_EQ(value, 30);
  // Two counted parts complete in each of three loops, but each is killed only once, when the
  // sequence ends.
  EXPECT_EQ(completed, 6);
  EXPECT_EQ(killed, 2);
}

TEST_F(TweenTest, ASequenceInALoopBeginsWithItsFirstCallEachTime) {
  std::string calls;
  auto say = [&](char what) { return [&calls, what] { calls += what; }; };
  Ref<TweenSequence> inner = Tweens::Sequence();
  // Both calls lie at moment 0 of their sequences. They come again only because the rewind sets
  // the inner sequences to -1 as well; left at 0, they would count as passed and the second loop
  // would lack 'a' and 'b'.
  inner->Append(Tweens::Sequence()->AppendCallback(say('a')))->AppendCallback(say('b'))->Append(Move(1, 0.5f));
  Tweens::Sequence()->Append(inner)->AppendInterval(0.25f)->AppendCallback(say('.'))->SetLoops(3);
  loop.Pass(3);
  EXPECT_EQ(calls, "ab.ab.ab.");
}

TEST_F(TweenTest, ASequenceRunsBackAndEndsFromItsOwnCall) {
  Ref<Tween> swing = Tweens::Sequence()->Append(Move(10, 1))->Append(Move(30, 1))->SetLoops(2, LoopType::BackAndForth);
  // The second part reads its start, 10, after the first has been shown at its end. At 2.25 the
  // way back stands at 1.75 of 2 s, so the value is 10 + 20 * 0.75 = 25. Going from 3.5 to 0.25
  // changes the loop backwards, which plays no passes.
  for (auto [time, expected] : {std::pair{1.5, 20.f}, {2.25, 25}, {3.5, 5}, {0.25, 2.5f}, {4, 0}}) {
    swing->GoTo(time);
    EXPECT_FLOAT_EQ(value, expected) << time;
  }
  swing->Kill();
  Tweens::Sequence()->Append(Move(5, 0.1f))->AppendCallback([] { Tweens::Clear(); })->Append(Move(99, 0.1f));
  // One step crosses all three entries. The call kills the sequence that is being walked, which
  // empties its entries, so the move to 99 does not begin.
  loop.Step(0.3);
  EXPECT_EQ(value, 5);
  EXPECT_EQ(Tweens::GetActiveCount(), 0);
}

TEST_F(TweenTest, ADelayedCallIgnoresTheTimeScaleAndPausesByTarget) {
  Time::SetTimeScale(0);
  auto owner = New<SceneObject>();
  Tweens::DelayedCall(0.5f, [this] { ++completed; })->SetTarget(owner);
  loop.Step(0.25);
  Tweens::Pause(owner);
  loop.Step(0.25);
  EXPECT_EQ(completed, 0);
  Tweens::Play(owner);
  // With the paused step left out, this makes 0.5 s in all.
  loop.Step(0.25);
  EXPECT_EQ(completed, 1);
}

TEST_F(TweenTest, PathsPassTheirWaypointsAtAnEvenSpeed) {
  // Times are shares of the path's length. The first path is 3 + 1 long, so 0.5 is 2 along, and
  // the repeated points add nothing. The last two have no length at all and must stay at the
  // start.
  struct {
    PathType type;
    std::vector<Vector3> points;
    double time;
    Vector3 place;
  } cases[] = {
      {PathType::Linear, {{0, 0, 0}, {3, 0, 0}, {3, 0, 0}, {3, 1, 0}}, 0.5, {2, 0, 0}},
      {PathType::Linear, {{3, 0, 0}, {3, 1, 0}}, 0.875, {3, 0.5f, 0}},
      {PathType::CatmullRom, {{1, 1, 0}, {2, 0, 0}}, 0.5, {1, 1, 0}},
      {PathType::CatmullRom, {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, 0.5, {1.125f, 0.5f, 0}},
      {PathType::CubicBezier, {{2, 0, 0}, {0, 4, 0}, {2, 4, 0}}, 0.5, {1, 3, 0}},
      {PathType::CubicBezier, {{2, 0, 0}, {0, 4, 0}, {2, 4, 0}, {7, 7, 7}, {2, 0, 0}, {3, 0, 0}}, 1, {7, 7, 7}},
      {PathType::CatmullRom, {}, 0.5, {}},
      {PathType::CatmullRom, {{}, {}}, 0.5, {}},
  };
  for (auto& c : cases) {
    Vector3 place;
    Tweens::Path([&] { return place; }, [&](Vector3 v) { place = v; }, c.points, 1, c.type)
        ->SetEase(Ease::Linear)
        ->GoTo(c.time);
    EXPECT_LT(Distance(place, c.place), 1e-3f) << &c - cases;
    // The tween refers to this round's place and must be over before that goes out of scope.
    Tweens::KillAll();
  }
}

TEST_F(TweenTest, TextIsTypedByCharactersAndKeepsItsTagsWhole) {
  // In the first case the tags do not count, so half of four characters is "a" and one star, with
  // the open tag closed. In the third, one of two characters is typed while the length is half way
  // from 6 to 2, which gives 4. "<2>" is no tag and is typed like other text.
  struct {
    const char *start, *end;
    double time;
    const char* shown;
  } cases[] = {{"", "a<b>星星</b>d", 0.5, "a<b>星</b>"},
               {"wxyz", "abcd", 0.25, "axyz"},
               {"uvwxyz", "ab", 0.5, "avwx"},
               {"", "1<2>", 0.5, "1<"},
               {"<i>old</i>", "n", 0, "<i>old</i>"}};
  for (auto& c : cases) {
    std::string text = c.start;
    Tweens::Text([&] { return text; }, [&](std::string t) { text = t; }, c.end, 1)->SetEase(Ease::Linear)->GoTo(c.time);
    EXPECT_EQ(text, c.shown);
    // Killing with completion also shows that each text ends as written, without added tags or
    // remains of the old one.
    Tweens::KillAll(true);
    EXPECT_EQ(text, c.end);
  }
}

TEST_F(TweenTest, ObjectsTurnJumpShakeAndFade) {
  auto thing = New<SceneObject>()->GetTransform();
  // Shows one moment and kills without completing, so the object keeps that state for the next
  // check.
  auto show = [](Ref<Tween> tween, double time) { tween->SetEase(Ease::Linear)->GoTo(time), tween->Kill(); };
  show(Tweens::Rotate(thing, {0, 0, 300}, 1), 0.5);
  // The short way to 300 is -60, and half of it is -30, which reads as 330. Below, a quarter of
  // -760 is -190, which reads as 170.
  EXPECT_NEAR(thing->GetEulerAngles().z, 330, 0.01f);
  thing->SetEulerAngles({});
  show(Tweens::Rotate(thing, {0, 0, -760}, 1, RotateMode::Full), 0.25);
  EXPECT_NEAR(thing->GetEulerAngles().z, 170, 0.01f);
  show(Tweens::Jump(thing, {8, 0, 0}, 3, 2, 1), 0.75);
  // Two jumps take half the time each, so 0.75 is the top of the second.
  EXPECT_EQ(thing->GetPosition(), (Vector3{6, 3, 0}));

  Tweens::ShakePosition(thing, 1, {.strength = {0.5f, 0, 0.5f}});
  float furthest = 0;
  for (int i = 0; i < 41; ++i) {
    loop.Step(0.025);
    furthest = std::max(furthest, Distance(thing->GetPosition(), {6, 3, 0}));
    EXPECT_EQ(thing->GetPosition().y, 3);
  }
  // x and z each have a strength of 0.5, yet the whole offset must stay within 0.5. The 41 steps
  // last 1.025 s, so the shake is over and the place is restored exactly.
  EXPECT_TRUE(furthest > 0.3f && furthest < 0.501f) << furthest;
  EXPECT_EQ(thing->GetPosition(), (Vector3{6, 3, 0}));

  auto image = New<SceneObject>()->AddComponent<UIImage>();
  show(Tweens::Tint(image, {0, 0, 1, 1}, 1), 0.5);
  show(Tweens::Fade(image, 0, 1), 0.75);
  show(Tweens::AnchoredMove(image->GetRectTransform(), {10, 0}, 1), 0.5);
  // Tint went half way to blue, and Fade then took a quarter of alpha's way short of 0 without
  // touching the colour.
  EXPECT_EQ(image->GetColor(), (Color{0.5f, 0.5f, 1, 0.25f}));
  EXPECT_EQ(image->GetRectTransform()->GetAnchoredPosition(), (Vector2{5, 0}));
}

TEST(Ease, ShapesOfAllCurves) {
  // Goes through the enum's own values, so a curve added there is checked at both ends too.
  for (const EnumValue& named : TypeOf<Ease>().GetValues()) {
    Ease ease = Ease(named.value);
    EXPECT_NEAR(Evaluate(ease, 0), 0, 1e-6f) << named.name;
    EXPECT_NEAR(Evaluate(ease, 1), 1, 1e-6f) << named.name;
  }
  // Back and elastic curves leave the range from 0 to 1. InOutBounce at 0.25 follows from
  // OutBounce at 0.5: (1 - 0.765625) / 2 = 0.1171875.
  struct {
    Ease ease;
    float time, value;
  } cases[] = {
      {Ease::InQuad, 0.25f, 0.0625f},  {Ease::OutCubic, 0.5f, 0.875f},     {Ease::InOutSine, 0.25f, 0.1464466f},
      {Ease::InExpo, 0.5f, 0.03125f},  {Ease::InBack, 0.5f, -0.0876975f},  {Ease::InOutBack, 0.25f, -0.0996818f},
      {Ease::OutElastic, 0.1f, 1.25f}, {Ease::OutBounce, 0.5f, 0.765625f}, {Ease::InOutBounce, 0.25f, 0.1171875f},
  };
  for (auto& c : cases) EXPECT_NEAR(Evaluate(c.ease, c.time), c.value, 1e-4f) << EnumName(c.ease);
}

}  // namespace
}  // namespace rt
