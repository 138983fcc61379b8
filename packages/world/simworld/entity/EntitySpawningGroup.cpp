/*
 * Makes new entities from the spawning records of an owner entity. The controller takes the list
 * from the owner's configuration when it is built; TrySpawnRandom and TrySpawn pick a record and
 * hand it to Execute. That asks the record's condition, works out place, rotation and scale, and
 * has the world's spawner make the entity by its id. Only then do the record's actions run and the
 * owner's signal go out, so a refused or failed spawn has neither.
 */
#include "world/simworld/entity/EntitySpawningGroup.h"

#include "engine/core/text/Text.h"
#include "engine/math/Random.h"
#include "engine/scene/Transform.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IEntitySpawnArea, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(SpawnAreaSinglePoint, RT_BASES(IEntitySpawnArea), STOWBIN_RECORD, STOWBIN_TAG(IEntitySpawnArea, 0),
         STOWBIN_FIELD(0, targetPoint));
RT_CLASS(EntitySpawningConf, STOWBIN_RECORD, STOWBIN_FIELD(0, name), STOWBIN_FIELD(2, entityId),
         STOWBIN_FIELD(3, variantId), STOWBIN_FIELD(5, spawnArea), STOWBIN_FIELD(6, condition),
         STOWBIN_FIELD(7, actionsOnEntitySpawn).With(Stowbin::Array), STOWBIN_FIELD(8, setRotationMode),
         STOWBIN_FIELD(9, rotationEuler), STOWBIN_FIELD(10, minRotationEuler), STOWBIN_FIELD(11, maxRotationEuler),
         STOWBIN_FIELD(12, setScaleMode), STOWBIN_FIELD(13, scale), STOWBIN_FIELD(14, minScale),
         STOWBIN_FIELD(15, maxScale));
RT_CLASS(EntitySpawningController, RT_BASES(EntityControllerBase));
RT_CLASS(EntitySpawningGroupConf, RT_BASES(IEntityConfSection, ICreateEntityControllerSimple), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 4), STOWBIN_FIELD(0, confs).With(Stowbin::Array));

namespace {

// Returns the fixed vector, a random one, or the neutral value that the caller passes as none: 0
// on each axis for angles, 1 for scale. A random rotation from {0, 0, 0} to {0, 90, 0} turns about
// y alone.
rt::Vector3 Choose(EntitySpawningConf::ValueMode mode, rt::Vector3 fixed, rt::Vector3 min, rt::Vector3 max,
                   rt::Vector3 none) {
  switch (mode) {
    case EntitySpawningConf::ValueMode::FixedValue:
      return fixed;
    case EntitySpawningConf::ValueMode::MinMaxRandomize: {
      // Drawn one after the other as x, y, z, so that the same random sequence gives the same
      // vector.
      float x = rt::Random::Range(min.x, max.x), y = rt::Random::Range(min.y, max.y);
      return {x, y, rt::Random::Range(min.z, max.z)};
    }
    default:
      return none;
  }
}

}  // namespace

// Writes the position in either case. Without a target it is the origin, which the caller must not
// use, as the result is false.
bool SpawnAreaSinglePoint::TryGetPosition(rt::Vector3& position) const {
  position = targetPoint ? targetPoint->GetPosition() : rt::Vector3();
  return bool(targetPoint);
}

// The entity must have its entityConf already. The section may be missing, which both ways of
// spawning check.
EntitySpawningController::EntitySpawningController(rt::Ref<SWEntity> entity)
    : EntityControllerBase(entity), _grpConf(entity->entityConf->GetSection<EntitySpawningGroupConf>()) {}

rt::Ref<SWEntity> EntitySpawningController::TrySpawnRandom(bool disablePersistence) {
  // An empty list must end here, since it has no index to draw. With three records the call is
  // Range(0, 3), and at() needs 0, 1 or 2 from it.
  if (!_grpConf || OrEmpty(_grpConf->confs).empty()) return nullptr;
  return Execute(_grpConf->confs->at(rt::Random::Range(0, int(_grpConf->confs->size()))), disablePersistence);
}

rt::Ref<SWEntity> EntitySpawningController::TrySpawn(std::string_view name, bool disablePersistence) {
  if (!_grpConf) return nullptr;
  // Empty entries are passed over. The first match decides: if its condition fails, a later record
  // of the same name is not tried.
  for (const auto& conf : OrEmpty(_grpConf->confs))
    if (conf && (name.empty() || rt::EqualsIgnoringCase(OrEmpty(conf->name), name)))
      return Execute(conf, disablePersistence);
  GetWorldLogger()->Warning(GetOwnerEntity(), "There is no spawner \"{0}\".", std::string(name));
  return nullptr;
}

rt::Ref<SWEntity> EntitySpawningController::Execute(rt::Ref<EntitySpawningConf> conf, bool disablePersistence) {
  // Keeps the controller alive while spawning and actions run, which may end the owner. The record
  // is held by its own parameter.
  rt::Ref self(this);
  rt::Ref<SWEntity> owner = GetOwnerEntity();
  if (!owner || !conf) return nullptr;
  const std::string name = OrEmpty(conf->name);
  GetWorldLogger()->Debug(owner, "准备执行SpawnConf:{0}", name);
  // Asked before anything is drawn or made. To the caller a refusal looks the same as a missing
  // record.
  if (conf->condition && !conf->condition->Check(owner)) return nullptr;

  rt::Vector3 position;
  if (!conf->spawnArea || !conf->spawnArea->TryGetPosition(position)) position = owner->GetTransform()->GetPosition();
  rt::Vector3 angles =
      Choose(conf->setRotationMode, conf->rotationEuler, conf->minRotationEuler, conf->maxRotationEuler, {0, 0, 0});
  rt::Vector3 scale = Choose(conf->setScaleMode, conf->scale, conf->minScale, conf->maxScale, {1, 1, 1});
  EntitySpawnOptions options;
  options.transformData = rt::New<EntityTransformData>(position, rt::Quaternion::Euler(angles), scale);
  options.disablePersistence = disablePersistence;

  rt::Ref<SWEntity> spawned =
      SimWorldMan::GetEntitySpawner()->SpawnById(OrEmpty(conf->entityId), OrEmpty(conf->variantId), options);
  if (!spawned) {
    GetWorldLogger()->Error(owner, "entity: {0}的EntitySpawningConf设置的实体id:{1}不在注册表内", owner,
                            OrEmpty(conf->entityId));
    return nullptr;
  }
  // The new entity's start, or one of the actions, may have ended the owner, or the world.
  RunActions(owner, conf->actionsOnEntitySpawn);
  // An owner that has ended sends no signal, but the new entity is still returned.
  if (Plainkit::IsValid(owner))
    EntitySignalHelper::EmitWithArg(owner->GetInstanceId(), "OnSpawnsEntity", SimWorldUtil::GetSignalArgument(name));
  GetWorldLogger()->Debug("SpawnConf:{0}执行完成", name);
  return spawned;
}

}  // namespace Kestrum::Nimbo::SimWorld
