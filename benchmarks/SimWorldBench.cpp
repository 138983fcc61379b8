#include "benchmarks/Allocations.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/IEntityLifeCycleMan.h"
#include "world/simworld/entity/SWEntity.h"

using namespace Kestrum::Nimbo::SimWorld;

namespace {

// Entities of a simulated world that have nothing to do, and components that get each call of a frame.
class PlainLife : public rt::Object, public IEntityLifeCycleMan {
  RT_LOCAL_OBJECT(PlainLife)
  void Assemble(rt::Ref<SWEntity> entity) override { SimWorldMan::GetEntityRegistry()->RegisterEntity(entity); }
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

template <class T>
void FrameOf5000(benchmark::State& state) {
  rt::SetLogToConsole(false);
  rt::Time::UseManualClock(true);
  rt::MainLoop::Reset();
  SimWorldMan::RunSetupProcedure(nullptr, nullptr, [](rt::Ref<SetupOptions>) {
    SimWorldMan::SetInstance(rt::Ref<IEntityLifeCycleMan>(rt::New<PlainLife>()));
  });
  for (int i = 0; i < 5000; ++i) rt::New<rt::SceneObject>("thing")->AddComponent<T>();
  auto runFrame = [] {
    rt::Time::MoveManualClock(rt::Time::GetPhysicsStep());
    rt::MainLoop::RunFrame();
  };
  for (int i = 0; i < 5; ++i) runFrame();
  {
    Allocations allocations(state);
    for (auto _ : state) runFrame();
  }
  SimWorldMan::TearDown();
  rt::SceneManager::Reset();
  rt::Time::UseManualClock(false);
  rt::MainLoop::Reset();
}
BENCHMARK(FrameOf5000<SWEntity>)->Name("FrameOf5000RestingEntities")->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameOf5000<Bare>)->Name("FrameOf5000BareComponents")->Unit(benchmark::kMicrosecond);

}  // namespace
