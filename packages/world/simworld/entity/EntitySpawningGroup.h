#pragma once
#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/entity/ControllerConf.h"

// Entities that make others: each has a list of spawning records, which say what, where and how.
namespace Kestrum::Nimbo::SimWorld {

// A union, to which games can add areas of their own.
class IEntitySpawnArea : public virtual rt::Interface {
  RT_INTERFACE(IEntitySpawnArea)
  // Gives a place in the world; false where there is none, and the spawning entity's own place is taken.
  virtual bool TryGetPosition(rt::Vector3& position) const = 0;
};

class SpawnAreaSinglePoint : public rt::Object, public virtual IEntitySpawnArea {
  RT_OBJECT(SpawnAreaSinglePoint)
  bool TryGetPosition(rt::Vector3& position) const override;
  rt::Ref<rt::Transform> targetPoint;
};

class EntitySpawningConf : public rt::Object {
  RT_OBJECT(EntitySpawningConf)
  // Where a vector of the new entity comes from. A random one has each axis between its bounds, both included.
  enum class ValueMode : int32_t { None = 0, FixedValue = 1, MinMaxRandomize = 2 };
  RT_NESTED_ENUM(ValueMode, None, FixedValue, MinMaxRandomize)

  RecordText name;
  RecordText entityId;
  RecordText variantId;
  rt::Ref<IEntitySpawnArea> spawnArea = rt::New<SpawnAreaSinglePoint>();
  rt::Ref<IEntityCondition> condition;  // of the spawning entity, as are the actions
  RecordList<rt::Ref<IEntityActionConf>> actionsOnEntitySpawn = std::vector<rt::Ref<IEntityActionConf>>();
  ValueMode setRotationMode = ValueMode::None;
  rt::Vector3 rotationEuler, minRotationEuler, maxRotationEuler;  // in degrees
  ValueMode setScaleMode = ValueMode::None;
  rt::Vector3 scale, minScale, maxScale;
};

class EntitySpawningController : public EntityControllerBase {
  RT_OBJECT(EntitySpawningController)
  explicit EntitySpawningController(rt::Ref<SWEntity> entity);

  // These return none where no record fits, its condition does not hold, or the entity cannot be made. What the world's
  // spawner throws reaches the caller.
  rt::Ref<SWEntity> TrySpawnRandom(bool disablePersistence = false);
  // Takes the first record of that name, in any letter case; the first one of all for an empty name.
  rt::Ref<SWEntity> TrySpawn(std::string_view name, bool disablePersistence = false);

 private:
  rt::Ref<SWEntity> Execute(rt::Ref<EntitySpawningConf> conf, bool disablePersistence);

  rt::Ref<class EntitySpawningGroupConf> _grpConf;
};

class EntitySpawningGroupConf : public rt::Object,
                                public virtual IEntityConfSection,
                                public virtual ICreateEntityControllerSimpleOf<EntitySpawningController> {
  RT_OBJECT(EntitySpawningGroupConf)
  RecordList<rt::Ref<EntitySpawningConf>> confs = std::vector<rt::Ref<EntitySpawningConf>>();
};

}  // namespace Kestrum::Nimbo::SimWorld
