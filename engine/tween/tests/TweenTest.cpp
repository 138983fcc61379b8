#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "engine/tween/Tweens.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {
class TweenStarter : public Behaviour {
  RT_OBJECT(TweenStarter)
  std::function<void()> start;
  void OnFrame() override { std::exchange(start, [] {})(); }
};
}  // namespace rt
RT_CLASS(rt::TweenStarter, RT_BASES(rt::Behaviour));

namespace rt {
namespace {

struct TweenTest : testing::Test {
  TestLoop loop;
  float value = 0;
  int completed = 0, killed = 0;
  ~TweenTest() { SceneManager::Reset(); }
  Ref<Tween> Move(float to, float duration) {
    Ref<Tween> tween = Tweens::To([this] { return value; }, [this](float v) { value = v; }, to, duration);
    tween->SetEase(Ease::Linear);
    tween->onComplete.Add([this] { ++completed; });
    tween->onKill.Add([this] { ++killed; });
    return tween;
  }
};

TEST_F(TweenTest, MovesFromTheNextFrameOnAndEndsExactly) {
  auto starter = New<SceneObject>()->AddComponent<TweenStarter>();
  starter->start = [this] { Move(10, 1); };
  loop.Step(0.25);
  EXPECT_EQ(value, 0);
  loop.Step(0.25);
  EXPECT_FLOAT_EQ(value, 2.5f);
  EXPECT_EQ(completed, 0);
  loop.Step(0.3);
  loop.Step(0.3);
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
  loop.Step(0.25);
  EXPECT_EQ(value, 6);
  loop.Step(0.25);
  EXPECT_FLOAT_EQ(value, 7);
}

TEST_F(TweenTest, Loops) {
  auto back = Move(10, 1)->SetLoops(2, LoopType::BackAndForth);
  back->Pause();
  struct {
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
  endless->Complete();
  EXPECT_EQ(completed, 0);
  EXPECT_EQ(killed, 2);
}

TEST_F(TweenTest, TimeScaleCountsUnlessSwitchedOff) {
  Time::SetTimeScale(0);
  Move(10, 1);
  loop.Step(0.2);
  EXPECT_EQ(value, 0);
  Tweens::KillAll();
  Move(10, 1)->SetUnscaled();
  loop.Step(0.2);
  loop.Step(0.2);
  EXPECT_GT(value, 0);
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
  loop.Step(0.1);
  EXPECT_EQ(value, 0);
  EXPECT_EQ(killed, 1);
  EXPECT_EQ(Tweens::GetActiveCount(), 0);
}

TEST_F(TweenTest, AFailingSetterEndsItsTweenAlone) {
  for (bool safe : {true, false}) {
    Tweens::GetSettings().isSafe = safe;
    Tweens::To([] { return 0.f; }, [](float) { throw InvalidOperationException("gone"); }, 1.f, 1);
    Move(value + 10, 1);
    LogCapture log;
    float before = value;
    loop.Step(0.1);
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
      if (calls.size() < 3) calls += 'a', Tweens::KillAll(complete);
    });
    // A listener that holds its tween must not keep it for ever.
    tween->onComplete.Add([&calls, tween] { calls += 'b'; });
    tween->onKill.Add([&] { calls += 'k'; });
    WeakRef<Tween> weak = std::exchange(tween, nullptr);
    loop.Pass(0.2);
    EXPECT_EQ(calls, "abk");
    EXPECT_FALSE(weak.Lock());
  }
}

TEST_F(TweenTest, TheDriverCanBeDestroyedByName) {
  Move(10, 1);
  EXPECT_TRUE(Tweens::GetRoot());
  Type::Find("rt.TweenDriver")->FindMethod("DestroyInstance")->invoke(nullptr, {});
  EXPECT_FALSE(Tweens::GetRoot());
  EXPECT_EQ(killed, 1);
  Move(5, 0.1f);
  loop.Pass(0.3);
  EXPECT_EQ(value, 5) << "a new one takes over";
}

TEST(Ease, ShapesOfAllCurves) {
  for (const EnumValue& named : TypeOf<Ease>().GetValues()) {
    Ease ease = Ease(named.value);
    EXPECT_NEAR(Evaluate(ease, 0), 0, 1e-6f) << named.name;
    EXPECT_NEAR(Evaluate(ease, 1), 1, 1e-6f) << named.name;
  }
  struct {
    Ease ease;
    float time, value;
  } cases[] = {
      {Ease::InQuad, 0.25f, 0.0625f},
      {Ease::OutCubic, 0.5f, 0.875f},
      {Ease::InOutSine, 0.25f, 0.1464466f},
      {Ease::InExpo, 0.5f, 0.03125f},
      {Ease::InBack, 0.5f, -0.0876975f},
      {Ease::InOutBack, 0.25f, -0.0996818f},
      {Ease::OutElastic, 0.1f, 1.25f},
      {Ease::OutBounce, 0.5f, 0.765625f},
      {Ease::InOutBounce, 0.25f, 0.1171875f},
  };
  for (auto& c : cases) EXPECT_NEAR(Evaluate(c.ease, c.time), c.value, 1e-4f) << EnumName(c.ease);
}

}  // namespace
}  // namespace rt
