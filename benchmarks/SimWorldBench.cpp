/*
 * Measures what a simulated world adds to a frame, at rest and while a finger drags a toy. World
 * sets up the shared static services in its constructor and takes them down in its destructor, so
 * each benchmark holds one as its first local and runs its frames through it. FrameOf5000 compares
 * entities with bare components under the same set-up, while DragAmong alternates resting and
 * dragging frames and reports the difference of their medians.
 */
#include <unistd.h>

#include <algorithm>
#include <ctime>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/core/Log.h"
#include "engine/device/InputFeed.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"
#include "engine/ui/events/EventSystem.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/camera/SimWorldInputModule.h"
#include "world/simworld/camera/SimWorldRaycaster.h"
#include "world/simworld/drag/DragHoverDetection.h"
#include "world/simworld/drag/EntityDropProcessor.h"
#include "world/simworld/drag/EntityTouchConf.h"
#include "world/simworld/entity/CommonEntityLifeCycleMan.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/IEntityLifeCycleMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/stage/SimWorldStage.h"

using namespace Kestrum::Nimbo::SimWorld;

namespace {

// Entities of a simulated world that have nothing to do, and components that get each call of a frame.
class PlainLife : public rt::Object, public IEntityLifeCycleMan {
  RT_LOCAL_OBJECT(PlainLife)
  void Assemble(rt::Ref<SWEntity> entity) override { SimWorldMan::GetEntityRegistry()->RegisterEntity(entity); }
  // This and Destroy stay empty, so an entity costs its registration and what SWEntity does by
  // itself.
  void Initialize(rt::Ref<SWEntity>, EntitySpawnOptions) override {}
  void Destroy(rt::Ref<SWEntity>, bool) override {}
};

class Bare : public rt::Behaviour {
  RT_LOCAL_OBJECT(Bare, rt::Behaviour)
 protected:
  void OnPhysicsStep() override { ++_calls; }
  void OnFrame() override { ++_calls; }
  void OnLateFrame() override { ++_calls; }

 private:
  int _calls = 0;
};

struct World {
  explicit World(rt::Ref<IEntityLifeCycleMan> life) {
    rt::AppFolders::Set(folder, folder, folder);
    rt::SetLogToConsole(false);
    rt::Time::UseManualClock(true);
    rt::MainLoop::Reset();
    SimWorldMan::RunSetupProcedure(nullptr, nullptr, [&](rt::Ref<SetupOptions>) { SimWorldMan::SetInstance(life); });
  }
  ~World() {
    SimWorldMan::TearDown();
    rt::SceneManager::Reset();
    rt::Time::UseManualClock(false);
    rt::MainLoop::Reset();
    rt::Directory::Delete(folder);
  }
  static void RunFrame() {
    // Each frame moves the manual clock by exactly one physics step, so simulated time does not
    // depend on how fast the machine is.
    rt::Time::MoveManualClock(rt::Time::GetPhysicsStep());
    rt::MainLoop::RunFrame();
  }
  // The process id keeps two runs at once from sharing a folder, which the destructor deletes.
  const std::string folder = "/tmp/kestrum-bench-world-" + std::to_string(getpid());
};

template <class T>
void FrameOf5000(benchmark::State& state) {
  World world(rt::New<PlainLife>());
  for (int i = 0; i < 5000; ++i) rt::New<rt::SceneObject>("thing")->AddComponent<T>();
  for (int i = 0; i < 5; ++i) World::RunFrame();
  // Created after the warm-up frames and, being declared after the world, destroyed before the
  // world is torn down.
  Allocations allocations(state);
  for (auto _ : state) World::RunFrame();
}
BENCHMARK(FrameOf5000<SWEntity>)->Name("FrameOf5000RestingEntities")->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameOf5000<Bare>)->Name("FrameOf5000BareComponents")->Unit(benchmark::kMicrosecond);

// A toy on a floor that is full of them.
rt::Ref<SWEntity> MakeToy(rt::Vector3 position) {
  auto object = rt::New<rt::SceneObject>("toy");
  // The toy is held inactive until its collider, identity and touch settings are in place; then it
  // is activated and initialised.
  object->SetActive(false);
  object->GetTransform()->SetPosition(position);
  object->AddComponent<rt::BoxCollider>();
  auto toy = object->AddComponent<SWEntity>();
  toy->SetIdentity("toy", "");
  auto touch = rt::New<EntityTouchConf>();
  touch->touchMode = EntityTouchConf::TouchMode::MoveOnly;
  touch->moveConf = rt::New<EntityDragConf>();
  toy->entityConf->AddSection(touch);
  object->SetActive(true);
  toy->TryInitialize({});
  return toy;
}

// What a moving finger with a toy adds to a frame, in a world of so many entities.
void DragAmong(benchmark::State& state) {
  World world(rt::New<CommonEntityLifeCycleMan>());
  SimWorldMan::RegisterProcessor<EntityDropProcessorV1>();
  SimWorldMan::RegisterProcessor<DefaultDragHoverDetectionProcessor>();
  rt::New<rt::SceneObject>("stage")->AddComponent<SimWorldStage>();
  auto view = rt::New<rt::SceneObject>("view");
  view->SetTag("MainCamera");
  view->GetTransform()->SetPosition({0, 5, -8});
  view->GetTransform()->SetLocalRotation(rt::Quaternion::Euler(30, 0, 0));
  auto camera = view->AddComponent<rt::Camera>();
  view->AddComponent<SimWorldRaycaster>();
  auto events = rt::New<rt::SceneObject>("events");
  events->AddComponent<rt::EventSystem>();
  events->AddComponent<SimWorldInputModule>();
  const auto toy = MakeToy({});
  // The dragged toy stands at the origin and counts as the first, so the loop starts at 1. The
  // others fill rows of 50, two units apart: number 1 lands at x -48, z 2, and number 1999 at x
  // 48, z 80.
  for (int i = 1; i < state.range(0); ++i) MakeToy({float(i % 50 - 25) * 2, 0, float(i / 50 + 1) * 2});

  rt::InputFeed::SetMousePresent(false);  // a phone has none, and spares itself its rays
  constexpr int kDrags = 50, kFrames = 30;
  const rt::Vector2 start = camera->WorldToScreenPoint({}).XY();
  std::vector<double> resting, dragging;
  // The thread's own time and its median: what a busy machine disturbs least.
  auto getTime = [] {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
  };
  auto measure = [&](std::vector<double>& times) {
    const double before = getTime();
    World::RunFrame();
    times.push_back(getTime() - before);
  };
  // Needs at least one sample. With an even count it takes the upper of the two middle values:
  // index 750 of 1500. The samples get reordered, but their order is not used.
  auto getMedian = [](std::vector<double>& times) {
    const auto middle = times.begin() + times.size() / 2;
    std::ranges::nth_element(times, middle);
    return *middle;
  };
  for (int i = 0; i < kFrames; ++i) World::RunFrame();
  for (auto _ : state) {
    for (int drag = 0; drag < kDrags; ++drag) {
      for (int i = 0; i < kFrames; ++i) measure(resting);
      rt::InputFeed::TouchDown(0, start);
      World::RunFrame();
      for (int i = 0; i < kFrames; ++i) {
        // The offset across runs from 0 to 72 pixels and starts over every ten frames, so the
        // finger changes its place in each measured frame.
        rt::InputFeed::TouchMove(0, start + rt::Vector2{float(i % 10) * 8, 60});
        measure(dragging);
      }
      // It flies back.
      toy->GetController<EntityDragController>()->InvokeResetDrag();
      rt::InputFeed::TouchUp(0);
      // These frames are not measured. They give the toy time to return to the origin, where the
      // next touch at `start` expects it, and keep its flight out of the resting samples.
      for (int i = 0; i < kFrames; ++i) World::RunFrame();
    }
    // SetIterationTime takes seconds, as getTime gives them. The figure is the extra time of one
    // frame, not of the 50 drags.
    state.SetIterationTime(getMedian(dragging) - getMedian(resting));
  }
  rt::InputFeed::Reset();
}
BENCHMARK(DragAmong)->Arg(20)->Arg(2000)->UseManualTime()->Iterations(1)->Unit(benchmark::kMicrosecond);

const Comparisons comparisons{
    {"a frame of 5,000 resting entities", "FrameOf5000RestingEntities", "5,000 bare components",
     "FrameOf5000BareComponents", 3},
    {"a finger's drag among 2,000 entities", "DragAmong/2000", "among 20", "DragAmong/20", 2},
};

}  // namespace
