#include "world/simworld/SimWorldMan.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/automations/EntityEventProcessor.h"
#include "world/simworld/crafting/CompositeRecipe.h"
#include "world/simworld/drag/EntityTouchProcessor.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/IEntityLifeCycleMan.h"
#include "world/simworld/entity/LogicRegionMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/mono-events/MonoEventsExtensions.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"
#include "world/simworld/serializing/DataBagManProcessor.h"
#include "world/simworld/settings/SimWorldSettings.h"
#include "world/simworld/stage/InMemoryDatabase.h"
#include "world/simworld/stage/StageData.h"
#include "world/simworld/stage/StageEntitiesProcessor.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/swmp/Library.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(SetupOptions);
RT_CLASS(ISimworldStarter);

namespace {

struct World {
  LifeCycleState state = LifeCycleState::NotInitialized;
  bool isTearDownRequested = false;
  rt::Ref<SetupOptions> setupOptions;
  rt::OrderedMap<const rt::Type*, rt::Ref<IProcessor>> processors;
  rt::Ref<rt::SceneObject> root;
  rt::Ref<Plainkit::Logger> logger;
  rt::Ref<InMemoryDatabase> inMemoryDB;
  rt::Ref<TimeZoneMan> timeZones;
  rt::Ref<LogicRegionMan> logicRegions;
  rt::Ref<IEntityLifeCycleMan> lifeCycleMan;
  rt::Ref<EntityRegistry> entityRegistry;
  rt::Ref<StageRegistry> stageRegistry;
  rt::Ref<IEntityProvider> entityProvider;
  rt::Ref<Matters::IMatterProvider> matterProvider;
  rt::Ref<EntitySpawner> entitySpawner;
  std::vector<rt::Ref<SWEntity>> inDestruction;  // to stop a listener that destroys its entity once more
};
World world;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { world = {}; });
const rt::StateReset gameReset([] { world.inMemoryDB = nullptr; });

// Sets the state when a phase is over, however it ends.
class Phase {
 public:
  explicit Phase(LifeCycleState after) : _after(after) {}
  ~Phase() { world.state = _after; }

 private:
  const LifeCycleState _after;
};

// Ends a service, if it has an end, and forgets it. The service is still there for whom it calls meanwhile.
template <class T>
void Dispose(rt::Ref<T>& service) {
  if (const auto disposable = rt::Cast<rt::IDisposable>(service)) LogFailure([&] { disposable->Dispose(); });
  service = nullptr;
}

void ResetNames() {
  EntityStates::ResetToDefaults();
  TimeZoneNames::ResetToDefaults();
  LogicRegionNames::ResetToDefaults();
}

SimWorldMan::SetupCallback Call(const rt::Ref<ISimworldStarter>& starter,
                                void (ISimworldStarter::*phase)(rt::Ref<SetupOptions>)) {
  if (starter.IsNull()) throw rt::ArgumentNullException("starter");
  return {starter, phase};
}

}  // namespace

void SimWorldMan::RunSetupProcedure(rt::Ref<ISimworldStarter> starter) {
  PreSetup(starter);
  Setup(starter);
}

void SimWorldMan::RunSetupProcedure(rt::Ref<SetupOptions> options, SetupCallback onPreSetup, SetupCallback onSetup) {
  PreSetup(options, onPreSetup);
  Setup(options, onSetup);
}

void SimWorldMan::PreSetup(rt::Ref<ISimworldStarter> starter) {
  const SetupCallback callback = Call(starter, &ISimworldStarter::PreSetup);
  PreSetup(starter->GetSetupOptions(), callback);
}

void SimWorldMan::Setup(rt::Ref<ISimworldStarter> starter) {
  const SetupCallback callback = Call(starter, &ISimworldStarter::OnSetup);
  Setup(starter->GetSetupOptions(), callback);
}

void SimWorldMan::PreSetup(const rt::Ref<SetupOptions>& options, const SetupCallback& callback) {
  if (world.state != LifeCycleState::NotInitialized) return;
  Keelmoor::KmIdConverter::RegisterConverter<uint32_t>(rt::New<InstanceIdConverter>());
  ResetNames();
  world.logger = GetWorldLogger();
  if (options) {
    TimeZoneNames::AddCustomNames(options->CustomTimeZoneNames);
    EntityStates::AddCustomStates(options->CustomEntityStates);
    LogicRegionNames::AddCustomNames(options->CustomLogicRegionNames);
  }
  const Phase phase(LifeCycleState::PreInitialized);
  if (callback) callback(options);
}

void SimWorldMan::Setup(const rt::Ref<SetupOptions>& options, const SetupCallback& callback) {
  if (!world.logger.IsNull()) world.logger->Info("Setup check");
  if (world.state != LifeCycleState::PreInitialized) return;
  world.logger->Info("Setup start");
  world.setupOptions = options;
  {
    const Phase phase(LifeCycleState::Initialized);
    CreateServices();
    if (callback) callback(options);
  }
  world.logger->Info("Setup end");
}

void SimWorldMan::CreateServices() {
  if (world.inMemoryDB.IsNull()) world.inMemoryDB = rt::New<InMemoryDatabase>();
  Stowbin::SceneObjectFormatting::StowbinDataLibraryMan::RegisterLibrary(SWMP::Library::NAME, rt::New<SWMP::Library>());
  world.root = rt::New<rt::SceneObject>("SimWorld");
  world.root->SetHideFlags(rt::HideFlags::NotSaved);
  rt::KeepForApp(world.root);
  world.stageRegistry = rt::New<StageRegistry>();
  world.entityRegistry = rt::New<EntityRegistry>();
  world.timeZones = rt::New<TimeZoneMan>(world.root);
  world.logicRegions = rt::New<LogicRegionMan>(world.entityRegistry);
  world.entitySpawner = rt::New<EntitySpawner>();
  // They end in the reverse order.
  RegisterProcessor<CentralSaveProcessor>();
  RegisterProcessor<DataBagManProcessor>();
  RegisterProcessor<StageEntitiesProcessor>();
  RegisterProcessor<EntityActionProcessor>();
  RegisterProcessor<EntityEventProcessor>();
  RegisterProcessor<EntityMessageProcessor>();
  RegisterProcessor<EntityTouchProcessor>();
}

void SimWorldMan::RequestTearDown() {
  if (world.isTearDownRequested) return;
  if (world.state < LifeCycleState::Initialized) return rt::LogError("SimWorldMan 尚未初始化");
  rt::Log("SimWorldTearDownProcedure Run");
  world.isTearDownRequested = true;
  try {
    PrepareTearDown();
  } catch (...) {
    // It can be asked for again.
    world.isTearDownRequested = false;
    throw;
  }
  // A listener may have ended the world meanwhile.
  if (world.isTearDownRequested) MonoEventsExtensions::HandleLateUpdateEvent(world.root, &SimWorldMan::TryTearDown);
}

void SimWorldMan::TryTearDown() {
  if (IsEmpty()) {
    rt::Log("SimWorldTearDownProcedure TryTearDown success");
    return TearDown();
  }
  rt::Log("SimWorldTearDownProcedure TryTearDown but failed");
  // A spawn that was under way may have ended since.
  DestroyEverything();
}

bool SimWorldMan::PrepareTearDown() {
  if (!world.logger.IsNull()) world.logger->Info("PrepareTearDown check");
  if (world.state < LifeCycleState::Initialized) return false;
  world.logger->Info("PrepareTearDown start");
  world.state = LifeCycleState::PrepareTearDown;
  DestroyEverything();
  world.logger->Info("PrepareTearDown end");
  return true;
}

bool SimWorldMan::IsEmpty() {
  // A set-up that has failed may have made neither.
  return (world.stageRegistry.IsNull() || world.stageRegistry->GetStages().GetCount() == 0) &&
         (world.entityRegistry.IsNull() || world.entityRegistry->GetEntities()->size() == 0);
}

void SimWorldMan::DestroyEverything() {
  // Copies, for a set-up that has failed half-way and for listeners that end the world.
  const rt::Ref<StageRegistry> stages = world.stageRegistry;
  const rt::Ref<EntityRegistry> entities = world.entityRegistry;
  if (!entities.IsNull()) EntityRelationship::FinishMoves(entities->GetEntities()->Copy());
  if (!stages.IsNull()) {
    for (const auto& [name, stage] : stages->GetStages()) {
      if (stage) rt::Destroy(stage->GetSceneObject());
    }
  }
  // Farewells may bring new entities, but not for ever.
  bool isAnyLeft = !entities.IsNull();
  for (int round = 0; isAnyLeft && round < 10; ++round) {
    isAnyLeft = false;
    for (const rt::Ref<SWEntity>& entity : entities->GetEntities()->Copy()) {
      if (entity->GetDestroyed()) continue;
      isAnyLeft = true;
      LogFailure([&] { entity->Destroy(false); });
      // One whose farewell has failed goes all the same.
      if (!entity->GetDestroyed()) LogFailure([&] { entity->SelfDestruct(); });
    }
  }
}

void SimWorldMan::TearDown() {
  // A start that has got no further than its first phase has left names and converters.
  if (world.state == LifeCycleState::PreInitialized) world.state = LifeCycleState::Initialized;
  if (!PrepareTearDown()) return;
  const rt::Ref<Plainkit::Logger> logger = world.logger;
  logger->Info("TearDown check");
  if (world.state < LifeCycleState::PrepareTearDown) return;
  logger->Info("TearDown start");
  world.state = LifeCycleState::NotInitialized;
  if (std::exchange(world.isTearDownRequested, false))
    MonoEventsExtensions::UnHandleLateUpdateEvent(world.root, &SimWorldMan::TryTearDown);
  Dispose(world.lifeCycleMan);
  Dispose(world.entityProvider);
  Dispose(world.matterProvider);
  Dispose(world.entitySpawner);
  const std::vector processors(world.processors.begin(), world.processors.end());
  for (size_t i = processors.size(); i-- > 0;) {
    rt::Ref<IProcessor> processor = processors[i].second;
    logger->Debug("disposing: {0}", processor.GetObject()->GetType().GetName());
    Dispose(processor);
  }
  world.processors.clear();
  Crafting::CompositeRecipe::ForgetConvertersOfGames();
  Dispose(world.logicRegions);
  Dispose(world.timeZones);
  Dispose(world.entityRegistry);
  Dispose(world.stageRegistry);
  ResetNames();
  Settings::SimWorldSettings::Unload();
  Stowbin::SceneObjectFormatting::StowbinDataLibraryMan::UnRegisterLibrary(SWMP::Library::NAME);
  Keelmoor::KmIdConverter::UnregisterConverter<uint32_t>();
  const rt::Ref<SetupOptions> options = std::exchange(world.setupOptions, nullptr);
  if (options && options->PurgeInMemoryDatabaseOnTearDown) world.inMemoryDB = nullptr;
  rt::Destroy(std::exchange(world.root, nullptr));
  logger->Info("TearDown end");
}

rt::Ref<IProcessor> SimWorldMan::GetProcessor(const rt::Type& type) {
  if (!type.IsSubclassOf(IProcessor::StaticType()))
    throw rt::InvalidCastException("不支持的类型，参数t必须实现IProcessor类");
  if (const auto found = world.processors.find(&type); found != world.processors.end()) return found->second;
  for (const auto& [key, processor] : world.processors) {
    if (key->IsSubclassOf(type)) return processor;
  }
  return nullptr;
}

void SimWorldMan::ThrowOnDuplicate(const rt::Type& type) {
  if (!GetProcessor(type).IsNull())
    throw rt::InvalidOperationException("已有相同的Processor被注册了: " + std::string(type.GetFullName()));
}

void SimWorldMan::RegisterProcessor(rt::Ref<IProcessor> processor) {
  if (processor.IsNull()) throw rt::ArgumentNullException("processor");
  const rt::Type& type = processor.GetObject()->GetType();
  ThrowOnDuplicate(type);
  world.processors[&type] = std::move(processor);
}

void SimWorldMan::SetInstance(rt::Ref<IEntityLifeCycleMan> lifeCycleMan) {
  world.lifeCycleMan = std::move(lifeCycleMan);
}
void SimWorldMan::SetInstance(rt::Ref<IEntityProvider> provider) { world.entityProvider = std::move(provider); }
void SimWorldMan::SetInstance(rt::Ref<Matters::IMatterProvider> provider) {
  world.matterProvider = std::move(provider);
}

void SimWorldMan::Destroy(rt::Ref<SWEntity> entity, bool alsoWipeData) {
  const rt::Ref<IEntityLifeCycleMan> lifeCycleMan = world.lifeCycleMan;
  if (lifeCycleMan.IsNull())
    throw rt::NullReferenceException("You must First call SimWorldMan.SetInstance(IEntityLifeCycleMan) first");
  if (!entity || !entity->GetSceneObject() || entity->GetDestroyed()) return;
  if (std::ranges::find(world.inDestruction, entity) != world.inDestruction.end()) return;
  world.logger->Debug("destroying: {0}", entity);
  world.inDestruction.push_back(entity);
  struct Done {
    const rt::Ref<SWEntity>& entity;
    ~Done() { std::erase(world.inDestruction, entity); }
  } done{entity};
  try {
    lifeCycleMan->Destroy(entity, alsoWipeData);
  } catch (...) {
    // Its stored data may be gone already, and it must not go on without.
    entity->SelfDestruct();
    throw;
  }
  entity->SelfDestruct();
}

LifeCycleState SimWorldMan::GetState() { return world.state; }
rt::Ref<rt::SceneObject> SimWorldMan::GetRoot() { return world.root; }
rt::Ref<Plainkit::Logger> SimWorldMan::GetLogger() { return world.logger; }
rt::Ref<InMemoryDatabase> SimWorldMan::GetInMemoryDB() { return world.inMemoryDB; }
rt::Ref<TimeZoneMan> SimWorldMan::GetTimeZones() { return world.timeZones; }
rt::Ref<LogicRegionMan> SimWorldMan::GetLogicRegions() { return world.logicRegions; }
rt::Ref<IEntityLifeCycleMan> SimWorldMan::GetLifeCycleMan() { return world.lifeCycleMan; }
rt::Ref<EntityRegistry> SimWorldMan::GetEntityRegistry() { return world.entityRegistry; }
rt::Ref<StageRegistry> SimWorldMan::GetStageRegistry() { return world.stageRegistry; }
rt::Ref<IEntityProvider> SimWorldMan::GetEntityProvider() { return world.entityProvider; }
rt::Ref<Matters::IMatterProvider> SimWorldMan::GetMatterProvider() { return world.matterProvider; }
rt::Ref<EntitySpawner> SimWorldMan::GetEntitySpawner() { return world.entitySpawner; }
rt::Ref<SimWorldStage> SimWorldMan::GetCurrentStage() {
  return world.stageRegistry.IsNull() ? nullptr : world.stageRegistry->GetActiveStage();
}

}  // namespace Kestrum::Nimbo::SimWorld
