#pragma once
#include <string>
#include <vector>

#include "engine/core/Enum.h"
#include "engine/core/OrderedMap.h"
#include "foundation/plainkit/Logger.h"
#include "world/simworld/Processors.h"

namespace Kestrum::Nimbo::SimWorld {

enum class LifeCycleState : uint8_t { NotInitialized = 0, PreInitialized = 1, Initialized = 2, PrepareTearDown = 3 };
RT_ENUM(LifeCycleState, NotInitialized, PreInitialized, Initialized, PrepareTearDown)

// What a game asks of its world.
class SetupOptions : public rt::Object {
  RT_OBJECT(SetupOptions)
  std::vector<std::string> CustomTimeZoneNames;
  std::vector<std::string> CustomEntityStates;
  std::vector<std::string> CustomLogicRegionNames;
  bool PurgeInMemoryDatabaseOnTearDown = false;
};

// Implemented by the game's code that starts a world.
class ISimworldStarter : public rt::Interface {
  RT_INTERFACE(ISimworldStarter)
  virtual rt::Ref<SetupOptions> GetSetupOptions() const = 0;
  virtual void PreSetup(rt::Ref<SetupOptions> options) = 0;
  // The place to install the life-cycle manager and the providers, and to register further processors.
  virtual void OnSetup(rt::Ref<SetupOptions> options) = 0;
};

// The one simulated world: its set-up, its services and its end. Main thread only.
//
//   SimWorldMan::RunSetupProcedure(starter);
//   SimWorldMan::RequestTearDown();             // ends it once all stages and entities have gone
class SimWorldMan {
 public:
  using SetupCallback = rt::Action<rt::Ref<SetupOptions>>;

  static void RunSetupProcedure(rt::Ref<ISimworldStarter> starter);
  static void RunSetupProcedure(rt::Ref<SetupOptions> options, SetupCallback onPreSetup, SetupCallback onSetup);
  static void PreSetup(rt::Ref<ISimworldStarter> starter);
  static void Setup(rt::Ref<ISimworldStarter> starter);
  // Has everything destroyed, and ends the world in the first late frame in which no stage and no entity is left.
  static void RequestTearDown();
  // Ends the world at once. Stored data stays.
  static void TearDown();
  // Has all stages and entities destroyed. Returns false when there is no world.
  static bool PrepareTearDown();
  static LifeCycleState GetState();
  static int32_t GetSetupStage() { return static_cast<int32_t>(GetState()); }

  // Returns the processor of that type, else the first registered one of a type derived from it, else none.
  static rt::Ref<IProcessor> GetProcessor(const rt::Type& type);
  template <class T>
  static rt::Ref<T> GetProcessor() {
    return rt::Cast<T>(GetProcessor(T::StaticType()));
  }
  // InvalidOperationException where the look-up already finds one of its type.
  static void RegisterProcessor(rt::Ref<IProcessor> processor);
  template <class T>
  static void RegisterProcessor() {
    ThrowOnDuplicate(T::StaticType());
    RegisterProcessor(rt::New<T>());
  }

  static void SetInstance(rt::Ref<IEntityLifeCycleMan> lifeCycleMan);
  static void SetInstance(rt::Ref<IEntityProvider> provider);
  static void SetInstance(rt::Ref<Matters::IMatterProvider> provider);

  static void Destroy(rt::Ref<SWEntity> entity, bool alsoWipeData);

  // These are absent while there is no world.
  static rt::Ref<rt::SceneObject> GetRoot();
  static rt::Ref<Plainkit::Logger> GetLogger();
  static rt::Ref<InMemoryDatabase> GetInMemoryDB();
  static rt::Ref<TimeZoneMan> GetTimeZones();
  static rt::Ref<LogicRegionMan> GetLogicRegions();
  static rt::Ref<IEntityLifeCycleMan> GetLifeCycleMan();
  static rt::Ref<EntityRegistry> GetEntityRegistry();
  static rt::Ref<StageRegistry> GetStageRegistry();
  static rt::Ref<IEntityProvider> GetEntityProvider();
  static rt::Ref<Matters::IMatterProvider> GetMatterProvider();
  static rt::Ref<EntitySpawner> GetEntitySpawner();
  // The active stage. One that was destroyed tests as absent.
  static rt::Ref<SimWorldStage> GetCurrentStage();

 private:
  static void PreSetup(const rt::Ref<SetupOptions>& options, const SetupCallback& callback);
  static void Setup(const rt::Ref<SetupOptions>& options, const SetupCallback& callback);
  static void CreateServices();
  static void ThrowOnDuplicate(const rt::Type& type);
  static void TryTearDown();
  // Neither a stage nor an entity is left.
  static bool IsEmpty();
  // Asks the engine to destroy all stages and entities at the end of the frame. Stored data stays.
  static void DestroyEverything();
};

}  // namespace Kestrum::Nimbo::SimWorld
