/*
 * Times a frame with 10,000 moving objects in four ways: two kinds of tween, each set against a
 * hand-written loop over an array of movers. Every benchmark builds its objects first, then gives
 * RunFrames the work to do after each main loop frame. For the tweens that work is empty, since
 * the main loop itself advances them; for the loops it is the whole movement. The table at the end
 * pairs each tween benchmark with its loop.
 */
#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "scene-tools/qmrt-tween/QMRTTweens.h"

// A frame of 10,000 running tweens, components or the engine's, against a plain loop that does the same sums and sets
// the same transforms.
namespace {

using ::QMRT::Tween::QMRTTweenPosition;
constexpr int kTweens = 10000;

// One frame runs before anything is measured, so first-frame work of the new objects stays out of
// the figures. The plain loops pay for RunFrame too, so both sides of a comparison carry the main
// loop and 10,000 scene objects.
void RunFrames(benchmark::State& state, const auto& work) {
  rt::MainLoop::RunFrame();
  {
    // The inner block ends this object's life before the scene is reset, which keeps the tear-down
    // apart from the measured frames.
    Allocations allocations(state);
    for (auto _ : state) {
      rt::MainLoop::RunFrame();
      work();
    }
  }
  rt::SceneManager::Reset();
}

void TweenComponentsFrame(benchmark::State& state) {
  for (int i = 0; i < kTweens; ++i) {
    const auto tween = rt::New<rt::SceneObject>()->AddComponent<QMRTTweenPosition>();
    tween->style = QMRTTweenPosition::TweenerStyle::Loop;
    tween->Init({}, {1, 2, float(i)}, 2, 0, true);
  }
  RunFrames(state, [] {});
}
BENCHMARK(TweenComponentsFrame)->Unit(benchmark::kMicrosecond);

void TweenComponentsFrame_PlainLoop(benchmark::State& state) {
  struct Mover {
    rt::Ref<rt::Transform> target;
    rt::AnimationCurve x, y, z;
    rt::Vector3 from, way;
    // The initializer list below stops at the way, so each mover starts with these defaults.
    float time = 0, duration = 2;
  };
  const auto ramp = rt::AnimationCurve::Linear(0, 0, 1, 1);
  std::vector<Mover> movers;
  for (int i = 0; i < kTweens; ++i)
    movers.push_back({rt::New<rt::SceneObject>()->GetTransform(), ramp, ramp, ramp, {}, {1, 2, float(i)}});
  RunFrames(state, [&] {
    const float delta = rt::Time::GetDeltaTime();
    for (Mover& mover : movers) {
      // Time moves on only after the position is set, so the first frame shows t = 0. The test is
      // strict: a time of exactly 2 still gives t = 1, while 2.1 wraps to 0.1 and gives t = 0.05.
      if (mover.time > mover.duration) mover.time -= mover.duration;
      const float t = mover.time / mover.duration;
      mover.target->SetLocalPosition(mover.from + rt::Vector3{mover.x.Evaluate(t) * mover.way.x,
                                                              mover.y.Evaluate(t) * mover.way.y,
                                                              mover.z.Evaluate(t) * mover.way.z});
      mover.time += delta;
    }
  });
}
BENCHMARK(TweenComponentsFrame_PlainLoop)->Unit(benchmark::kMicrosecond);

void EngineTweensFrame(benchmark::State& state) {
  for (int i = 0; i < kTweens; ++i)
    rt::Tweens::LocalMove(rt::New<rt::SceneObject>()->GetTransform(), {1, 2, float(i)}, 2)->SetLoops(-1);
  RunFrames(state, [] {});
}
BENCHMARK(EngineTweensFrame)->Unit(benchmark::kMicrosecond);

void EngineTweensFrame_PlainLoop(benchmark::State& state) {
  struct Mover {
    rt::Ref<rt::Transform> target;
    rt::Vector3 from, to;
    float time = 0, duration = 2;
    rt::Ease ease = rt::Ease::OutQuad;
  };
  std::vector<Mover> movers;
  for (int i = 0; i < kTweens; ++i)
    movers.push_back({rt::New<rt::SceneObject>()->GetTransform(), {}, {1, 2, float(i)}});
  RunFrames(state, [&] {
    const float delta = rt::Time::GetDeltaTime();
    for (Mover& mover : movers) {
      // Unlike the loop above, this one adds the frame's time first, so the first position already
      // lies one delta along the way.
      mover.time += delta;
      if (mover.time > mover.duration) mover.time -= mover.duration;
      mover.target->SetLocalPosition(mover.from +
                                     (mover.to - mover.from) * rt::Evaluate(mover.ease, mover.time / mover.duration));
    }
  });
}
BENCHMARK(EngineTweensFrame_PlainLoop)->Unit(benchmark::kMicrosecond);

// The strings repeat the names that BENCHMARK registers, so a renamed function needs its row
// changed too.
const Comparisons comparisons{
    {"a frame of 10,000 tween components", "TweenComponentsFrame", "a plain loop", "TweenComponentsFrame_PlainLoop", 2},
    {"a frame of 10,000 engine tweens", "EngineTweensFrame", "a plain loop", "EngineTweensFrame_PlainLoop", 2},
};

}  // namespace
