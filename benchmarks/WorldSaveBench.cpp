/*
 * Times how a simulated world saves and loads a stage whose entities are kept in a file. ToyRoom
 * sets up a world in a scratch folder, opens the stage and spawns toys, which Toys supplies as
 * copies of one template. The benchmarks then change one property and force it out, or tear the
 * world down and build it again over the same files. The order is fixed: folders first, then
 * Begin, then Open, and End before the next Begin.
 */
#include <benchmark/benchmark.h>

#include "benchmarks/Comparisons.h"
#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/CommonEntityLifeCycleMan.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"
#include "world/simworld/stage/StageSerializers.h"

// A world whose stage keeps its entities in a file.
namespace {

using namespace Kestrum::Nimbo::SimWorld;

constexpr const char* kFolder = "/tmp/kestrum-bench-world";

constexpr const char* kStage =
    "object Room\n"
    "  Kestrum.Nimbo.SimWorld.SimWorldStage\n"
    "    _stageName: room\n";
constexpr const char* kToy =
    "object Toy\n"
    "  Kestrum.Nimbo.SimWorld.SWEntity\n"
    "    _entityId: toy\n"
    "    entityConf:\n"
    "      persistenceConf: {mode: Normal}\n"
    "    properties:\n"
    "      _properties:\n"
    "        - !Kestrum.Nimbo.SimWorld.EntityProps.IntProperty\n"
    "          _name: Score\n"
    "      _blackboard:\n"
    "        _variables:\n"
    "          -\n"
    "            name: Score\n"
    "            variable: !Quillfox.IntRef\n";

// Hands out toys whatever is asked for: both ids are ignored, and each call returns a new copy of
// the template.
class Toys : public rt::Object, public virtual IEntityProvider {
  RT_LOCAL_OBJECT(Toys, IEntityProvider)
  rt::Ref<SWEntity> LoadEntity(std::string, std::string) override {
    return rt::Copy(_template)->GetComponent<SWEntity>();
  }
  rt::Task<rt::Ref<SWEntity>> LoadEntityAsync(std::string id, std::string variantId, rt::CancelToken) override {
    co_return LoadEntity(id, variantId);
  }
  rt::Ref<EntitProviderInfo> GetInfo(const std::string&, const std::string&) const override { return nullptr; }
  ~Toys() override { rt::DestroyImmediate(_template); }

 private:
  // The template is read once for each provider, so loading an entity costs a copy and no parsing.
  rt::Ref<rt::SceneObject> _template = rt::SceneReader(rt::ContentText(kToy, "toy"), nullptr).ReadObjects().at(0);
};

// A world whose stage keeps its toys in a file.
struct ToyRoom {
  explicit ToyRoom(int toys) {
    rt::SetLogToConsole(false);
    // Files left by a run that broke off would otherwise be there for the new stage to find.
    rt::Directory::Delete(kFolder);
    rt::AppFolders::Set(std::string(kFolder) + "/app.apk", std::string(kFolder) + "/data",
                        std::string(kFolder) + "/cache");
    rt::Time::UseManualClock(true);
    rt::MainLoop::Reset();
    Begin();
    Open();
    for (int i = 0; i < toys; ++i) {
      // A frame runs at toys 0, 100, 200 and so on: 5,000 toys grow over 50 frames, 50 toys in
      // one.
      SimWorldMan::GetEntitySpawner()->SpawnById("toy", "");
      // A world grows over many frames, in which its container is renewed when it becomes too small.
      if (i % 100 == 0) rt::MainLoop::RunFrame();
    }
    // Draining and frames take turns, so that whatever a frame hands to the file queue is forced
    // through in the next round and not in the measured part.
    for (int i = 0; i < 5; ++i) {
      Drain();
      rt::MainLoop::RunFrame();
    }
  }
  ~ToyRoom() {
    End();
    provider = nullptr;
    rt::Directory::Delete(kFolder);
    rt::Time::UseManualClock(false);
    rt::MainLoop::Reset();
  }
  // Also used to start the world again after End. The same provider goes in each time, so its
  // template outlives the worlds.
  void Begin() {
    SimWorldMan::RunSetupProcedure(rt::New<SetupOptions>(), nullptr, [this](rt::Ref<SetupOptions>) {
      SimWorldMan::SetInstance(rt::Ref<IEntityLifeCycleMan>(rt::New<CommonEntityLifeCycleMan>()));
      SimWorldMan::SetInstance(rt::Ref<IEntityProvider>(provider));
    });
  }
  // Leaves the files in place. Only the constructor and the destructor delete the folder, which is
  // why a world begun again can load what the last one saved.
  void End() {
    SimWorldMan::TearDown();
    rt::SceneManager::Reset();
  }
  // The time that it takes is not counted.
  void BeginAgain(benchmark::State& state) {
    state.PauseTiming();
    End();
    Begin();
    state.ResumeTiming();
  }
  // The object that was read serves only as a pattern: its copy stays in the scene as the stage,
  // and the pattern is destroyed before the frame runs.
  static void Open() {
    rt::Ref<rt::SceneObject> written = rt::SceneReader(rt::ContentText(kStage, "room"), nullptr).ReadObjects().at(0);
    rt::Copy(written);
    rt::DestroyImmediate(written);
    rt::MainLoop::RunFrame();
  }
  static void Drain() {
    for (int i = 0; i < 3; ++i) CentralSaveProcessor::GetInstance()->GetAsyncIO()->ForceComplete();
  }
  rt::Ref<Toys> provider = rt::New<Toys>();
};

// Until the change is on the disk.
void SaveOneProperty(benchmark::State& state) {
  ToyRoom room(int(state.range(0)));
  rt::Ref<SWEntity> toy = SimWorldMan::GetEntityRegistry()->GetEntities()->Copy().front();
  // The name and the type must agree with the property that kToy declares.
  auto score = rt::Cast<EntityProps::ValueProperty<int>>(toy->properties->GetProperty("Score"));
  for (auto _ : state) {
    // Each pass writes a value that differs from the last, so there is always a change to save. No
    // frame runs in the loop: the time holds the change and the forced writing alone.
    score->SetValue(score->GetValue() + 1);
    ToyRoom::Drain();
  }
}
BENCHMARK(SaveOneProperty)->Arg(50)->Arg(5000)->Unit(benchmark::kMicrosecond);

void LoadStageOf5000(benchmark::State& state) {
  ToyRoom room(5000);
  for (auto _ : state) {
    // The first pass tears down the world that the constructor filled, later ones the world that
    // the pass before loaded.
    room.BeginAgain(state);
    ToyRoom::Open();
  }
  // Without this check, a load that lost its toys would pass for a fast one.
  if (SimWorldMan::GetEntityRegistry()->GetEntities()->size() != 5000) state.SkipWithError("toys are missing");
}
BENCHMARK(LoadStageOf5000)->Unit(benchmark::kMillisecond);

// What a stage cannot do without: its records, and copies of the templates.
void ReadAndCopy5000(benchmark::State& state) {
  ToyRoom room(5000);
  for (auto _ : state) {
    room.BeginAgain(state);
    // Opens the records by the stage name that kStage gives, without a stage in the scene.
    auto stored = rt::New<StageSerializerToFile>("room");
    // One copy for each stored record, so the work follows what was really saved. The copies stay
    // until the next End, which is not timed.
    for (size_t i = stored->GetCommonInstances().size(); i > 0; --i) room.provider->LoadEntity("toy", "");
    state.PauseTiming();
    stored->Dispose();
    state.ResumeTiming();
  }
}
BENCHMARK(ReadAndCopy5000)->Unit(benchmark::kMillisecond);

// The part after the slash is the argument given to Arg.
const Comparisons comparisons{
    {"a change saved among 5,000 entities", "SaveOneProperty/5000", "among 50", "SaveOneProperty/50", 2},
    {"a stage of 5,000 entities loaded", "LoadStageOf5000", "read and copied by hand", "ReadAndCopy5000", 2},
};

}  // namespace
