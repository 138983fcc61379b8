#include "world/simworld/entity/SWEntity.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "foundation/plainkit/SimpleEvent.h"
#include "saving/stowbin-hybrid/scene-objects/SerializationHelper.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntityTimers.h"
#include "world/simworld/entity/IEntityLifeCycleMan.h"
#include "world/simworld/entity/LogicRegionMan.h"
#include "world/simworld/entity/controllers/EntityLayerController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

#define AUTHORED(field) RT_FIELD(field).Hidden().With(rt::Serialized)

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(ISWBehavior);
RT_CLASS(SWEntity,
         RT_BASES(Quillfox::ErrorCollectorOwner, Quillfox::IBlackboardContainer, Plainkit::IDestroyable,
                  Quillfox::IHoldsScriptsBack, ISWBehavior, IPackedRecords, Crafting::ICraftInputSource,
                  rt::ISaveCallbacks, Stowbin::SceneObjectFormatting::ILibraryStowbinable),
         AUTHORED(_instanceId), AUTHORED(_entityId), AUTHORED(_variantId), AUTHORED(_isStatic),
         AUTHORED(_customTimeZone), AUTHORED(_timeZoneMode), AUTHORED(_customLogicRegion), AUTHORED(_logicRegionMode),
         AUTHORED(_sceneEntityBits), AUTHORED(_stageLinkingMode), AUTHORED(_presetStageName),
         RT_FIELD(entityConf).With(rt::ByReference), RT_FIELD(timers).With(rt::ByReference),
         RT_FIELD(properties).With(rt::ByReference), RT_FIELD(_serializeCtx).Hidden().With(rt::ByReference));
RT_CLASS(SWEntityRef, RT_BASES(rt::Component), RT_FIELD(refEntity));

rt::Ref<Quillfox::Blackboard> SWEntity::GetBlackboard() const {
  return properties ? properties->GetBlackboard() : nullptr;
}

rt::Ref<EntityControllerBase> SWEntity::GetController(const rt::Type& type) const {
  if (!type.IsSubclassOf(EntityControllerBase::StaticType()))
    throw rt::InvalidCastException("不支持的类型，参数t必须继承EntityControllerBase类");
  if (auto exact = _controllers.find(&type); exact != _controllers.end()) return exact->second;
  for (const auto& [key, controller] : _controllers)
    if (key->IsSubclassOf(type)) return controller;
  return nullptr;
}

void SWEntity::RegisterController(rt::Ref<EntityControllerBase> controller) {
  if (!controller) throw rt::ArgumentNullException("controller");
  if (auto found = GetController(controller->GetType()))
    throw rt::InvalidOperationException("已有相同的Contrlller" + std::string(found->GetType().GetFullName()) +
                                        "被注册了");
  _controllers[&controller->GetType()] = controller;
  DataDriven::Analyze(rt::Ref(this), controller);
}

void SWEntity::RegisterControllerAs(const rt::Type& type, rt::Ref<EntityControllerBase> controller) {
  if (!controller) throw rt::ArgumentNullException("controller");
  if (GetController(type))
    throw rt::InvalidOperationException("已有相同的Controller:" + std::string(type.GetFullName()) + "被注册了");
  _controllers[&type] = controller;
  DataDriven::Analyze(rt::Ref(this), controller);
}

std::vector<rt::Ref<EntityControllerBase>> SWEntity::GetAllControllers() const {
  std::vector<rt::Ref<EntityControllerBase>> controllers;
  for (const auto& [type, controller] : _controllers) controllers.push_back(controller);
  return controllers;
}

void SWEntity::InitializeQuilox(rt::Ref<Quillfox::IRequireInitialize> target, RecordText name, bool onlyEssentials) {
  target->Initialize({this, GetErrorCollector(), std::move(name)}, onlyEssentials);
}

void SWEntity::ThrowUnlessCreated(const char* text) const {
  if (_state != EntityLifeTimeState::Created) throw rt::InvalidOperationException(text);
}

void SWEntity::SetInstanceId(uint32_t id) {
  ThrowUnlessCreated("entity已经初始化，不能再设置InstanceId");
  _instanceId = id;
}

void SWEntity::SetIdentity(std::string entityId, std::string variantId) {
  ThrowUnlessCreated("entity已经初始化，不能再设置EntityId");
  _entityId = std::move(entityId);
  _variantId = std::move(variantId);
}

void SWEntity::SetTimeZone(std::string name) {
  ThrowUnlessCreated("entity已经初始化，不能再设置Area");
  _customTimeZone = std::move(name);
}

void SWEntity::SetPresetStage(std::string name) {
  ThrowUnlessCreated("entity已经初始化，不能再设置PresetStageName");
  _presetStageName = std::move(name);
}

void SWEntity::SetLogicRegion(std::string name) {
  ThrowUnlessCreated("entity已经初始化，不能再设置LogicRegion");
  _customLogicRegion = std::move(name);
}

std::string SWEntity::GetPresetStageName() const {
  return _stageLinkingMode == StageLinkingMode::CurrentOnly ? std::string() : _presetStageName;
}

std::string SWEntity::ToString() const {
  if (_instanceId == 0 && _entityId.empty() && _variantId.empty()) return ErrorCollectorOwner::ToString();
  constexpr size_t kLongest = 256;  // UTF-16 units
  std::string text;
  size_t length = 0;
  auto add = [&](const std::string& piece) {
    size_t more = rt::ToUtf16(piece).size();
    if (length + more > kLongest) return;
    length += more;
    text += piece;
  };
  add(ErrorCollectorOwner::ToString());
  add("(");
  if (!_entityId.empty()) add("eid: "), add(_entityId), add(", ");
  if (!_variantId.empty()) add("vid: "), add(_variantId), add(", ");
  if (_instanceId != 0) add("iid: "), add(GetInstanceIdAsString());
  add(")");
  return text;
}

void SWEntity::UpdateKey(const std::string& baseKey) {
  PackedOwner::UpdateKey(baseKey);
  if (properties)
    properties->UpdateKey(Stowbin::SceneObjectFormatting::SerializationHelper::BuildKey(baseKey, "properties"));
}

void SWEntity::MoveToPack(const std::string& key, PackEntries& pack) {
  UpdateKey(key);
  if (properties) properties->MoveToPack(properties->GetKey(), pack);
  if (HasTextOnlyMembers(entityConf)) return;
  WriteRecords(key, pack);
  entityConf = nullptr;
  timers = nullptr;
}

void SWEntity::AfterLoad() {
  if (!entityConf && CanReadRecords()) ReadRecords();
}

void SWEntity::EnsureRecords() {
  if (!entityConf && _serializeCtx) ReadRecords();
  if (!timers) timers = rt::New<EntityTimers>();
  if (entityConf) return;
  GetWorldLogger()->Error(this, "the data pack has no configuration of {0} under \"{1}\"", rt::Ref(this), GetKey());
  entityConf = rt::New<EntityConf>();
}

void SWEntityRef::OnCreated() {
  // In the layer that all things begin with, no finger would find it.
  if (refEntity && refEntity->entityConf && GetSceneObject()->GetLayer() == 0)
    GetSceneObject()->SetLayer(EntityExtensions::GetRaycastableLayer(refEntity));
}

rt::Ref<SWEntity> SWEntityExtensions::GetSWEntity(const rt::Ref<rt::SceneObject>& object) {
  if (!object) return nullptr;
  if (auto entity = object->GetComponent<SWEntity>()) return entity;
  auto reference = object->GetComponent<SWEntityRef>();
  return reference ? reference->refEntity : nullptr;
}

rt::Ref<SWEntity> SWEntityExtensions::GetSWEntity(const rt::Ref<rt::Component>& component) {
  return component ? GetSWEntity(component->GetSceneObject()) : nullptr;
}

void SWEntityRefExtensions::AddEntityRef(const rt::Ref<rt::SceneObject>& object, const rt::Ref<SWEntity>& entity) {
  if (!object) return;
  if (SWEntityExtensions::GetSWEntity(object)) {
    GetWorldLogger()->Info(object, "想要给{0}添加SWEntityRef,但它自身已经是一个SWEntity了，不支持此操作", object);
    return;
  }
  auto reference = object->GetComponent<SWEntityRef>();
  if (!reference) reference = object->AddComponent<SWEntityRef>();
  reference->refEntity = entity;
}

void SWEntityRefExtensions::AddEntityRef(const rt::Ref<rt::Component>& component, const rt::Ref<SWEntity>& entity) {
  if (component) AddEntityRef(component->GetSceneObject(), entity);
}

// ---- How an entity comes into being and ends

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
      // First: reactions to the assembly may start and stop them.
      timers->Initialize(this);
      SimWorldMan::GetLifeCycleMan()->Assemble(this);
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
  for (const rt::Ref<EntityControllerBase>& controller : GetAllControllers())
    LogFailure([&] { controller->Dispose(); });
  const auto gone = std::exchange(_controllers, {});
  if (const auto clock = std::exchange(_tz, nullptr)) LogFailure([&] { clock->Dispose(); });
  LogFailure([&] { Quillfox::SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this)); });
}

}  // namespace Kestrum::Nimbo::SimWorld
