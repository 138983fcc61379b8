// How an entity comes into being and ends.
#include "foundation/plainkit/SimpleEvent.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/EntityEventNames.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntityTimers.h"
#include "world/simworld/entity/IEntityLifeCycleMan.h"
#include "world/simworld/entity/LogicRegionMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityLayerController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

namespace Kestrum::Nimbo::SimWorld {

SWEntity::SWEntity() : properties(rt::New<EntityProperties>()), _onDestroyEvent(rt::New<Plainkit::SimpleEvent>()) {}
SWEntity::~SWEntity() = default;

std::string SWEntity::GetInstanceIdAsString() const { return std::string(SimWorldUtil::InstanceIdToSpan(_instanceId)); }

rt::Ref<TimeZoneMember> SWEntity::GetTimeZone() { return _tz; }

void SWEntity::SetEntityData(rt::Ref<EntityData> data) {
  if (_state == EntityLifeTimeState::Destroyed) throw rt::ObjectDisposedException("entity已销毁");
  ThrowUnlessCreated("entity已经初始化，不能再设置entityData");
  const rt::Ref<SWEntity> owner = EntityMoves::FindAlive(data->GetInstanceId());
  if (owner && owner != rt::Ref(this) && owner->GetEntityData() == data) {
    // It may stand in the room that is just being left.
    owner->GetOnDestroy()->AddListener([waiting = rt::WeakRef(this)] {
      const rt::Ref<SWEntity> next = waiting.Lock();
      if (next && SimWorldMan::GetState() == LifeCycleState::Initialized) next->OnStarted();
    });
    throw rt::ArgumentException("the data are those of " + owner->ToString() + ", which is alive");
  }
  if (GetIsSceneEntity()) _presetId = GetPresetId();
  SetInstanceId(data->GetInstanceId());
  // It may come from an entity that is gone, with that one's parent and stage.
  data->Reset();
  _entityData = std::move(data);
}

std::string SWEntity::GetPresetTimeZone() const {
  return TimeZoneNames::FixErrorName(_customTimeZone, TimeZoneNames::Game);
}

std::string SWEntity::GetPresetLogicRegion() const {
  return LogicRegionNames::FixErrorName(_customLogicRegion, LogicRegionNames::Default);
}

void SWEntity::SwitchTimeZone(const std::string& name) {
  SimWorldMan::GetTimeZones()->SwitchTimeZone(_tz, name);
  EntitySignalHelper::Emit(rt::Ref(this), CommonEventNames::OnTimeZoneChange);
}

void SWEntity::SwitchLogicRegion(const std::string& name) {
  if (!_entityData) throw rt::InvalidOperationException("entity或许还没有初始化完成，不能调用此方法");
  _entityData->logicRegionName = name;
  SimWorldMan::GetLogicRegions()->RefreshGroup(this);
  EntitySignalHelper::Emit(rt::Ref(this), CommonEventNames::OnLogicRegionChange);
}

void SWEntity::OnInitialize(const Quillfox::InitializeContext& ctx, bool onlyEssentials) {
  // One that fails tries again when it starts. A listener may have ended it.
  if (GetIsSceneEntity()) LogFailure([&] { Assemble(onlyEssentials); });
  if (properties) properties->Initialize(this, ctx, onlyEssentials);
}

void SWEntity::OnStarted() {
  EntitySpawnOptions options;
  options.specifyStage = GetPresetStageName();
  options.specifyTimeZone = GetPresetTimeZone();
  TryInitialize(options);
}

void SWEntity::OnParentChanged() {
  if (const auto layers = GetController<EntityLayerController>()) layers->Refresh();
}

void SWEntity::Assemble(bool onlyEssentials) {
  if (_state != EntityLifeTimeState::Created) return;
  const rt::Ref self(this);
  if (!onlyEssentials) {
    EnsureRecords();
    if (_instanceId == 0) _instanceId = EntityRegistry::GenerateId();
    try {
      _tz = rt::New<TimeZoneMember>();
      SimWorldMan::GetTimeZones()->SwitchTimeZone(_tz, GetPresetTimeZone());
      // Most entities have no timers, and rest in most frames.
      if (!timers->IsEmpty()) _tz->GetOnUpdate()->AddListener({rt::WeakRef(this), &SWEntity::OnTick});
      SimWorldMan::GetLifeCycleMan()->Assemble(this);
      timers->Initialize(this);
    } catch (...) {
      // The entity stays as it was, so that its start can try again.
      Disassemble();
      throw;
    }
  }
  // A listener may have destroyed it.
  if (_state == EntityLifeTimeState::Created) _state = EntityLifeTimeState::DoneAssemble;
}

void SWEntity::TryInitialize(EntitySpawnOptions options) {
  const rt::Ref self(this);
  Assemble(false);
  if (_state != EntityLifeTimeState::DoneAssemble) return;
  SimWorldMan::GetLifeCycleMan()->Initialize(this, std::move(options));
  if (_state != EntityLifeTimeState::DoneAssemble) return;
  _state = EntityLifeTimeState::DoneInitialize;
  const auto saved = properties ? properties->GetSavedValues() : decltype(properties->GetSavedValues()){};
  Quillfox::BaseLogicContainer::LetBegin(GetSceneObject());
  // A script that gives a property its first value does so at every start.
  for (const auto& [property, value] : saved)
    if (property->GetRawValue() != value) property->SetRawValue(value);
}

bool SWEntity::GetHoldsScriptsBack() const {
  return _state < EntityLifeTimeState::DoneInitialize && SimWorldMan::GetLifeCycleMan();
}

void SWEntity::OnTick(::Quillfox::TimeSession time) {
  if (const rt::Ref<EntityTimers> all = timers) all->Update(time.GetDeltaTime());
}

void SWEntity::Destroy(bool alsoWipeData) { SimWorldMan::Destroy(this, alsoWipeData); }

void SWEntity::SelfDestruct() {
  if (_state != EntityLifeTimeState::Destroyed) _state = EntityLifeTimeState::PendingDestroy;
  rt::Destroy(GetSceneObject());
  // The engine releases only what has woken.
  if (!GetErrorCollector()) OnRelease();
}

void SWEntity::OnRelease() {
  if (_state == EntityLifeTimeState::Destroyed) return;
  const rt::Ref self(this);
  // One that a listener ends on the spot during its assembly is registered already.
  const bool wasAssembled = _state != EntityLifeTimeState::Created || !_tz.IsNull();
  GetWorldLogger()->Debug(wasAssembled ? "Entity:{0} OnRelease" : "Entity:{0} Release Without Initializing",
                          _instanceId);
  if (wasAssembled) Disassemble();
  if (const auto all = std::exchange(properties, nullptr)) LogFailure([&] { all->Dispose(); });
  _state = EntityLifeTimeState::Destroyed;
  if (const auto event = std::exchange(_onDestroyEvent, nullptr)) {
    event->Trigger();
    event->RemoveAllListeners();
  }
}

void SWEntity::Disassemble() {
  // The world may be gone already.
  if (const auto registry = SimWorldMan::GetEntityRegistry()) LogFailure([&] { registry->UnregisterEntity(this); });
  for (const rt::Ref<EntityControllerBase>& controller : GetAllControllers()) LogFailure([&] { controller->Dispose(); });
  const auto gone = std::exchange(_controllers, {});
  if (const auto clock = std::exchange(_tz, nullptr)) LogFailure([&] { clock->Dispose(); });
  LogFailure([&] { Quillfox::SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this)); });
}

}  // namespace Kestrum::Nimbo::SimWorld
