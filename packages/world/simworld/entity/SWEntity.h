#pragma once
#include <vector>

#include "engine/core/Object.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/Type.h"
#include "scripting/quilox/blackboard/Blackboard.h"
#include "scripting/quilox/core/TimeSession.h"
#include "scripting/quilox/core/errors/ErrorCollectorOwner.h"
#include "world/simworld/Fwd.h"
#include "world/simworld/IPackedRecords.h"
#include "world/simworld/crafting/ICraftInputSource.h"
#include "world/simworld/entity/EntityConf.h"
#include "world/simworld/entity/EntitySpawnOptions.h"

namespace Kestrum::Nimbo::SimWorld {

enum class EntityLifeTimeState : uint8_t {
  Created = 0,
  DoneAssemble = 1,
  DoneInitialize = 2,
  PendingDestroy = 250,  // from here on it counts as destroyed
  Destroyed = 255,
};
RT_ENUM(EntityLifeTimeState, Created, DoneAssemble, DoneInitialize, PendingDestroy, Destroyed)
// Whether an entity follows its parent's clock or region.
enum class EntityTimeZoneMode : int32_t { Inherit = 0, Independent = 1 };
enum class EntityLogicRegionMode : int32_t { Inherit = 0, Independent = 1 };
RT_ENUM(EntityTimeZoneMode, Inherit, Independent)
RT_ENUM(EntityLogicRegionMode, Inherit, Independent)
// How the preset stage name is used.
enum class StageLinkingMode : uint8_t { Auto = 0, CurrentOnly = 1, Custom = 2 };
RT_ENUM(StageLinkingMode, Auto, CurrentOnly, Custom)

// What an entity has to do with others at the moment, beside what its data say. Only EntityRelationship and EntityMoves
// write it.
struct EntityPlace {
  std::vector<rt::WeakRef<SWEntity>> held;  // what lies in its slots and on its mats
  rt::WeakRef<RunningTask> flight;          // its way to a slot
  rt::WeakRef<SWEntity> destination;        // whose slot takes it, until its data name that entity
  int32_t changes = 0;                      // so that a move that fails late does not undo a newer one
  bool isEnding = false;                    // it is being wiped, and takes no new place
};

// A component that lives on an entity's object, as the entity itself does.
class ISWBehavior : public virtual rt::Interface {
  RT_INTERFACE(ISWBehavior)
  virtual rt::Ref<TimeZoneMember> GetTimeZone() = 0;
  virtual rt::Ref<SWEntity> GetEntity() = 0;
};

// Makes a scene object an entity of the simulated world: it has an identity, a configuration, saved data, a clock, and
// controllers, which do the work. One placed in a scene assembles itself when it wakes; others are made by the spawner.
class SWEntity : public Quillfox::ErrorCollectorOwner,
                 public virtual Quillfox::IBlackboardContainer,
                 public virtual Plainkit::IDestroyable,
                 public Quillfox::IHoldsScriptsBack,
                 public virtual ISWBehavior,
                 public virtual Crafting::ICraftInputSource,
                 public PackedOwner<SWEntity> {
  RT_OBJECT(SWEntity)
  SWEntity();
  ~SWEntity() override;

  // Unique among the living entities; 0 until one is given or drawn.
  uint32_t GetInstanceId() const { return _instanceId; }
  std::string GetInstanceIdAsString() const;
  // Returns the id that the entity has in its scene. One whose record lies in a data bag may have another instance id.
  uint32_t GetPresetId() const { return _presetId != 0 ? _presetId : _instanceId; }
  const std::string& GetEntityId() const { return _entityId; }
  const std::string& GetVariantId() const { return _variantId; }
  bool GetIsStatic() const { return _isStatic; }
  // Placed in a scene rather than spawned.
  bool GetIsSceneEntity() const { return _sceneEntityBits & 1; }
  EntityTimeZoneMode GetTimeZoneMode() const { return _timeZoneMode; }
  EntityLogicRegionMode GetLogicRegionMode() const { return _logicRegionMode; }
  EntityLifeTimeState GetLifeTimeState() const { return _state; }
  const rt::Ref<EntityData>& GetEntityData() const { return _entityData; }
  EntityPlace& GetPlace() { return _place; }

  rt::Ref<TimeZoneMember> GetTimeZone() override;
  rt::Ref<SWEntity> GetEntity() override { return this; }
  // Crafts take an entity's own content.
  rt::Ref<rt::Object> GetInput() override { return this; }
  // That of the properties.
  rt::Ref<Quillfox::Blackboard> GetBlackboard() const override;
  rt::Ref<Plainkit::SimpleEvent> GetOnDestroy() const override { return _onDestroyEvent; }
  bool GetDestroyed() const override { return _state >= EntityLifeTimeState::PendingDestroy; }
  // Scripts are to find what was saved.
  bool GetHoldsScriptsBack() const override;

  // For the world's own code, before the entity is assembled; afterwards they throw InvalidOperationException.
  void SetInstanceId(uint32_t id);
  void SetIdentity(std::string entityId, std::string variantId);
  void SetEntityData(rt::Ref<EntityData> data);
  void SetTimeZone(std::string name);
  void SetPresetStage(std::string name);
  void SetLogicRegion(std::string name);

  std::string GetPresetTimeZone() const;
  std::string GetPresetLogicRegion() const;
  // Empty where the entity wants none but the current stage.
  std::string GetPresetStageName() const;
  void SwitchTimeZone(const std::string& name);
  void SwitchLogicRegion(const std::string& name);

  // Returns the controller of that class, else the first one of a derived class, else none.
  rt::Ref<EntityControllerBase> GetController(const rt::Type& type) const;
  template <class T>
  rt::Ref<T> GetController() const {
    return rt::Cast<T>(GetController(T::StaticType()));
  }
  // Returns the controller that the record's class creates, as ControllerConfClassMapper knows it, or none.
  template <class TControllerBase, class TConf>
  rt::Ref<TControllerBase> GetControllerFor(const rt::Ref<TConf>& conf) const {
    if (conf.IsNull()) throw rt::ArgumentNullException("conf");
    return GetControllerFor<TControllerBase>(conf.GetObject()->GetType());
  }
  template <class TControllerBase>
  rt::Ref<TControllerBase> GetControllerFor(const rt::Type& confType) const {
    const auto* mapper = ControllerConfClassMapper::For<TControllerBase>(false);
    const rt::Type* type = mapper ? mapper->Resolve(confType) : nullptr;
    return type ? rt::Cast<TControllerBase>(GetController(*type)) : nullptr;
  }
  // InvalidOperationException where GetController already finds one of its class.
  void RegisterController(rt::Ref<EntityControllerBase> controller);
  // Registers it under T instead of its own class, and returns it.
  template <class T>
  rt::Ref<T> RegisterController(rt::Ref<T> controller) {
    RegisterControllerAs(T::StaticType(), controller);
    return controller;
  }
  // The controllers in the order of their registration. A copy: a call to one may change the list.
  std::vector<rt::Ref<EntityControllerBase>> GetAllControllers() const;

  // Initialises an authored member of the entity, with its error collector.
  void InitializeQuilox(rt::Ref<Quillfox::IRequireInitialize> target, RecordText name, bool onlyEssentials);
  // Assembles the entity if that is still to do, and initialises it if it is not yet.
  void TryInitialize(EntitySpawnOptions options);
  // Does so with what the entity itself names.
  void OnStarted() override;
  void Destroy(bool alsoWipeData);
  // Destroys the entity and keeps its data.
  void Dispose() override { Destroy(false); }
  // Has the engine end the object with this frame. For SimWorldMan::Destroy alone.
  void SelfDestruct();
  std::string ToString() const override;

  // Fetches records that were left in the data pack.
  void AfterLoad() override;
  void MoveToPack(const std::string& key, PackEntries& pack) override;
  void UpdateKey(const std::string& baseKey) override;

  // Every entity has records of its own, also where many are copies of one template.
  rt::Ref<EntityConf> entityConf = rt::New<EntityConf>();
  rt::Ref<EntityProperties> properties;
  rt::Ref<EntityTimers> timers;

 protected:
  void OnInitialize(const Quillfox::InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override;
  void OnParentChanged() override;

 private:
  friend class PackedOwner<SWEntity>;
  void RegisterControllerAs(const rt::Type& type, rt::Ref<EntityControllerBase> controller);
  void ThrowUnlessCreated(const char* text) const;
  void Assemble(bool onlyEssentials);
  // Ends what the assembly has made. A failing part does not stop the others.
  void Disassemble();
  void OnTick(::Quillfox::TimeSession time);
  template <class F>
  void ForEachRecord(F visit) {
    visit(entityConf, "entityConf");
    visit(timers, "timers");
  }
  // Has an entity that finds no configuration in the data pack go on with an empty one.
  void EnsureRecords();

  uint32_t _instanceId = 0;
  uint32_t _presetId = 0;
  std::string _entityId;
  std::string _variantId;
  bool _isStatic = false;
  std::string _customTimeZone;
  EntityTimeZoneMode _timeZoneMode = EntityTimeZoneMode::Inherit;
  std::string _customLogicRegion;
  EntityLogicRegionMode _logicRegionMode = EntityLogicRegionMode::Inherit;
  uint8_t _sceneEntityBits = 0;
  StageLinkingMode _stageLinkingMode = StageLinkingMode::Auto;
  std::string _presetStageName;

  rt::Ref<Plainkit::SimpleEvent> _onDestroyEvent;
  rt::Ref<EntityData> _entityData;
  EntityPlace _place;
  rt::OrderedMap<const rt::Type*, rt::Ref<EntityControllerBase>> _controllers;
  EntityLifeTimeState _state = EntityLifeTimeState::Created;
  rt::Ref<TimeZoneMember> _tz;
};

// Marks an object that is a part of a larger entity. In a scene, it need not lie below that.
class SWEntityRef : public rt::Component {
  RT_OBJECT(SWEntityRef)
  rt::Ref<SWEntity> refEntity;

 protected:
  void OnCreated() override;
};

namespace SWEntityExtensions {
// Returns the entity that the object is, or is a part of, or none.
rt::Ref<SWEntity> GetSWEntity(const rt::Ref<rt::SceneObject>& object);
rt::Ref<SWEntity> GetSWEntity(const rt::Ref<rt::Component>& component);
}  // namespace SWEntityExtensions

namespace SWEntityRefExtensions {
// Makes the object a part of the entity. One that belongs to an entity already is left alone.
void AddEntityRef(const rt::Ref<rt::SceneObject>& object, const rt::Ref<SWEntity>& entity);
void AddEntityRef(const rt::Ref<rt::Component>& component, const rt::Ref<SWEntity>& entity);
}  // namespace SWEntityRefExtensions

}  // namespace Kestrum::Nimbo::SimWorld
