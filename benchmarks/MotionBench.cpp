/*
 * Sets 10,000 objects moving and times whole frames of the main loop while they travel. RunFrames
 * does everything that both benchmarks share, and takes a function that starts one object's move,
 * by a tween or by an instruction.
 */
#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tween/Tweens.h"
#include "scripting/quilox/lib/motions/TransformMotions.h"
#include "scripting/quilox/logics/LogicContainers.h"

// One frame of 10,000 objects on their way, eased by OutQuad: as position motions, each in a logic unit of its own, and
// as the engine's tweens.
namespace {

constexpr int kObjects = 10000;
// Long, so that the objects are still on their way while frames are timed.
constexpr float kSeconds = 100;

void RunFrames(benchmark::State& state, const auto& start) {
  rt::SceneManager::Reset();
  rt::Ref<rt::Transform> last;
  for (int i = 0; i < kObjects; ++i)
    start(last = rt::New<rt::SceneObject>("thing")->GetTransform(), rt::Vector3{1000, 2000, float(i)});
  // These frames stay out of the timing, and with them whatever the moves do only at their start.
  for (int i = 0; i < 2; ++i) rt::MainLoop::RunFrame();
  rt::Vector3 before = last->GetPosition();
  {
    Allocations allocations(state);
    for (auto _ : state) rt::MainLoop::RunFrame();
  }
  // Guards against timing frames in which nothing happens: the last object must have left the
  // place it had before the timed frames.
  if (last->GetPosition() == before) state.SkipWithError("nothing has moved");
  rt::SceneManager::Reset();
}

void MotionFrame_Tweens(benchmark::State& state) {
  RunFrames(state,
            [](const rt::Ref<rt::Transform>& thing, rt::Vector3 end) { rt::Tweens::Move(thing, end, kSeconds); });
}
BENCHMARK(MotionFrame_Tweens)->Unit(benchmark::kMicrosecond);

void MotionFrame_Instructions(benchmark::State& state) {
  RunFrames(state, [](const rt::Ref<rt::Transform>& thing, rt::Vector3 end) {
    auto move = rt::New<Quillfox::Lib::IN_MotionTransformMove>();
    move->transform = Quillfox::VRef::Basic::Transform(thing);
    move->to = Quillfox::VRef::Basic::Vector3(end);
    move->duration->SetValue(kSeconds);
    rt::Ref<rt::SceneObject> object = thing->GetSceneObject();
    // The object is inactive while it is put together, so the container already has its
    // instruction when the object becomes active.
    object->SetActive(false);
    object->AddComponent<Quillfox::SimpleLogicContainer>()->GetInnerLogicUnit()->AddInstruction(move);
    object->SetActive(true);
  });
}
BENCHMARK(MotionFrame_Instructions)->Unit(benchmark::kMicrosecond);

const Comparisons comparisons{
    {"a frame of 10,000 motion instructions", "MotionFrame_Instructions", "the engine's tweens", "MotionFrame_Tweens",
     4},
};

}  // namespace
