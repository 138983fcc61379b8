/*
 * Makes entities from ids, stored records, links and data bags, and brings them through loading,
 * initialization and start. All ways lead to Spawn: ById calls it directly, ByData reads the ids
 * from the record, and ByChildData goes to ByData or, for a link with a data bag, to
 * ByDataBagPointer, which calls ByData with the bag's root. The world, the parent and the stage
 * can end during a wait, so Spawn checks them before and after the load. A null result means that
 * the spawn was given up; exceptions from the initialization reach the caller.
 */
#include "world/simworld/entity/EntitySpawner.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/serializing/DataBagManProcessor.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/stage/SimWorldStage.h"
#include "world/simworld/stage/StageRegistry.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntitySpawner);

// Parent and id are replaced together, so that an old one does not stay beside the new one, which
// ValidateAndThrow refuses.
EntitySpawnOptions EntitySpawnOptions::ChangeParent(EntityParentData newData, rt::Ref<SWEntity> newParent,
                                                    uint32_t newParentId) const {
  EntitySpawnOptions changed = *this;
  changed.parentData = newData;
  changed.parent = std::move(newParent);
  changed.parentId = newParentId;
  return changed;
}

EntitySpawnOptions EntitySpawnOptions::ChangeTransform(rt::Ref<EntityTransformData> newData) const {
  EntitySpawnOptions changed = *this;
  changed.transformData = std::move(newData);
  return changed;
}

void EntitySpawnOptions::ValidateAndThrow() const {
  if (parentData.ChildKind == EntityChildKind::None) {
    if (parent || parentId != 0)
      throw rt::InvalidOperationException("当设置了parent或parentId以后，必须对parentData也赋值");
    return;
  }
  // A child kind needs exactly one of the two: parentId 7 without a parent passes, while neither
  // or both throw. A parent that has ended counts as missing here.
  if (!parent && parentId == 0)
    throw rt::InvalidOperationException("parentData存在时，parent或parentId中有一个必须要被赋值");
  if (parent && parentId != 0) throw rt::InvalidOperationException("parent和parentId不能同时赋值");
}

using SpawnTask = EntitySpawner::SpawnTask;

void EntitySpawner::FindParent(EntitySpawnOptions& options) {
  // A parent that was given but has ended is not IsNull. It stays in the options, so that
  // IsStillWanted can tell.
  if (!options.parent.IsNull()) return;
  const rt::Ref<SWEntity> parent = EntityMoves::FindEntity(options.parentId);
  // The id goes back to 0, since parent and id must not both be set. An id that is not found
  // stays.
  if (parent) options = options.ChangeParent(options.parentData, parent, 0);
}

bool EntitySpawner::IsStillWanted(const EntitySpawnOptions& options, const rt::Ref<SimWorldStage>& stage) const {
  // A reference that is not IsNull but tests false had an object that has ended. So a parent or
  // stage that was not given is fine, and a lost one is not. The first comparison fails once the
  // world has another spawner or none.
  return SimWorldMan::GetEntitySpawner() == rt::Ref(this) &&
         SimWorldMan::GetState() != LifeCycleState::PrepareTearDown &&
         (options.parent.IsNull() || (options.parent && !options.parent->GetDestroyed())) && (stage.IsNull() || stage);
}

SpawnTask EntitySpawner::Spawn(std::string entityId, std::string variantId, rt::Ref<EntityData> data, Loading loading,
                               EntitySpawnOptions options) {
  FindParent(options);
  const rt::Ref<StageRegistry> stages = SimWorldMan::GetStageRegistry();
  const rt::Ref<SimWorldStage> stage = stages ? stages->GetStage(options.specifyStage) : nullptr;
  if (!IsStillWanted(options, stage)) co_return nullptr;
  rt::Ref<IEntityProvider> provider = SimWorldMan::GetEntityProvider();
  if (!provider) {
    GetWorldLogger()->Error("there is no entity provider to spawn {0}, {1}", entityId, variantId);
    co_return nullptr;
  }
  rt::Ref<SWEntity> entity;
  if (loading.isBlocking)
    entity = provider->LoadEntity(entityId, variantId);
  else
    entity = co_await provider->LoadEntityAsync(entityId, variantId, loading.token);
  if (!entity) co_return nullptr;

  // Until its start is through, nobody else answers for the new entity. One that is given up does not start any more.
  struct Remover {
    rt::Ref<SWEntity> entity;
    // Runs on the early returns below and on an exception. The test skips an entity that has
    // already ended.
    ~Remover() {
      if (entity) entity->SelfDestruct();
    }
  } remover{entity};
  if (!IsStillWanted(options, stage)) co_return nullptr;
  if (data) entity->SetEntityData(data);
  if (!options.specifyTimeZone.empty()) entity->SetTimeZone(options.specifyTimeZone);
  if (!options.specifyStage.empty()) entity->SetPresetStage(options.specifyStage);
  if (!options.specifyLogicRegion.empty()) entity->SetLogicRegion(options.specifyLogicRegion);
  try {
    entity->TryInitialize(options);
  } catch (...) {
    // One that never was must not come back with the next start.
    if (!data && entity && entity->GetEntityData())
      LogFailure([&] { EntityRelationship::DestroyEntity(entity, true); });
    throw;
  }
  // One whose assembly was refused has no place in the world.
  if (EntityMoves::FindEntity(entity->GetInstanceId()) != entity) co_return nullptr;
  // Remover is disarmed only now, so the returns since the load still take the entity away, and
  // nothing in the starts below does.
  remover.entity = nullptr;
  // What hangs in it starts with it. Otherwise the physics may have a step in between, and push it out of there.
  for (const rt::Ref<SWEntity>& part : entity->GetComponentsInChildren<SWEntity>())
    LogFailure([&] { part->OnStarted(); });
  co_return entity;
}

SpawnTask EntitySpawner::ById(std::string entityId, std::string variantId, Loading loading,
                              EntitySpawnOptions options) {
  rt::Ref<SWEntity> entity = co_await Spawn(entityId, variantId, nullptr, loading, options);
  // Spawn has run OnStarted by now, so listeners meet a started entity. Emit throws for a missing
  // one, hence the test.
  if (entity) EntitySignalHelper::Emit(entity, EntityLifeCycleEventNames::OnSpawn);
  co_return entity;
}

SpawnTask EntitySpawner::ByData(rt::Ref<EntityData> data, Loading loading, EntitySpawnOptions options) {
  const EntityIdentityData identity = data->GetIdentity();
  if (rt::IsBlank(OrEmpty(identity.EntityId))) co_return nullptr;
  co_return co_await Spawn(OrEmpty(identity.EntityId), OrEmpty(identity.VariantId), data, loading, options);
}

SpawnTask EntitySpawner::ByChildData(rt::Ref<EntityChildData> child, rt::Ref<SWEntity> parent, uint32_t parentId,
                                     Loading loading, EntitySpawnOptions options) {
  // The caller's parent is overwritten even when none is passed: nullptr and 0 then clear it.
  options = options.ChangeParent(child->GetParent(), parent, parentId).ChangeTransform(child->GetTransform());
  child->ValidateAndThrow();
  const DataBagPointerData pointer = child->GetDataBagPointer();
  if (OrEmpty(pointer.DataBagId).empty()) co_return co_await ByData(child->GetEntityData(), loading, options);
  co_return co_await ByDataBagPointer(pointer, loading, options);
}

rt::Task<> EntitySpawner::SpawnAll(Links links, rt::Ref<SWEntity> parent, Loading loading, EntitySpawnOptions options) {
  for (const rt::Ref<EntityChildData>& link : links) {
    // Stops when the parent ended during an earlier child's load; a parent that was null from the
    // start does not stop it. A child that gives null is passed over, while an exception ends the
    // loop.
    if (!parent.IsNull() && !parent) co_return;
    co_await ByChildData(link, parent, 0, loading, options);
  }
}

// ---- Entities whose records lie in data bags

namespace {

// Returns the link by which the entity was spawned, on its stage or below its parent, or none.
rt::Ref<EntityChildData> FindLink(const rt::Ref<SWEntity>& entity, const EntitySpawnOptions& options) {
  if (options.parentData.ChildKind == EntityChildKind::None) {
    if (rt::Ref<SimWorldStage> stage = SimWorldMan::GetStageRegistry()->GetStage(options.specifyStage)) {
      rt::Ref<IStageSerializer> links = stage->GetSerializer();
      return links ? links->GetEntityData(entity->GetInstanceId(), EntityExtensions::GetStageEntityKind(entity))
                   : nullptr;
    }
  }
  // FindParent has already replaced an id that it could find. One that is still here was unknown
  // then, and is looked up again after the load.
  rt::Ref<SWEntity> parent = options.parentId != 0 ? EntityMoves::FindEntity(options.parentId) : options.parent;
  rt::Ref<EntityData> data = parent ? parent->GetEntityData() : nullptr;
  rt::Ref<EntityData::ChildLinks> children = data ? data->GetChildren() : nullptr;
  rt::Ref<EntityChildData> link;
  if (children) children->TryGetValue(entity->GetInstanceId(), link);
  return link;
}

}  // namespace

EntitySpawner::SpawnTask EntitySpawner::ByDataBagPointer(DataBagPointerData pointer, Loading loading,
                                                         EntitySpawnOptions options) {
  // Done before the bag loads: Spawn would resolve the id only after that wait, and would not
  // notice a parent that ended in between.
  FindParent(options);
  const std::string id = OrEmpty(pointer.DataBagId);
  rt::Ref<Plainkit::Logger> log = GetWorldLogger();
  rt::Ref<DataBagManProcessor> bags = DataBagManProcessor::GetInstance();
  // Gives the bag's reference back on every way out, and not before ByData is through with the
  // root record from that bag.
  struct Release {
    rt::Ref<DataBagRC> reference;
    ~Release() {
      if (reference) reference->Dispose();
    }
  } held;
  if (loading.isBlocking)
    held.reference = bags->GetDataBag(id, false);
  else
    held.reference = co_await bags->GetDataBagAsync(id, loading.token, false);

  rt::Ref<DataBagData> bag = held.reference ? held.reference->GetValue() : nullptr;
  if (!bag) {
    log->Error("无法通过PointerData加载id为:" + id + "的DataBag");
    co_return nullptr;
  }
  const bool isOlder = bag->WasRestored();
  // Say the bag and two copies of a pointer have code A. The first spawn gives the bag code B and
  // writes B into its link; the second copy still has A and is refused. With ignoreDataBagHashCode
  // or a restored bag, the codes are not compared.
  if (pointer.EnsureUniqueness && !options.ignoreDataBagHashCode && !isOlder &&
      pointer.HashCode != bag->GetHashCode()) {
    log->Error("本次加载id为:" + id + "的DataBag,由于唯一性要求且hashCode不匹配，放弃加载。");
    co_return nullptr;
  }
  rt::Ref<EntityData> root = bag->GetRootEntityData();
  if (!root) co_return nullptr;
  rt::Ref<SWEntity> entity = co_await ByData(root, loading, options);
  if (!entity) co_return nullptr;
  rt::Ref<EntityPersistenceConf> conf = entity->entityConf ? entity->entityConf->persistenceConf : nullptr;
  // Such an entity is still returned, but this way skips the renewal of the hash code below.
  if (!conf || !conf->dataBagConf) {
    log->Info("当前Entity:{0}的设定并非保存至 DataBag，但却使用了DataBagPointerData进行实例化", entity);
    co_return entity;
  }
  if (!pointer.EnsureUniqueness) co_return entity;
  // Without a link to write the new key into, the bag keeps its old one: the pointer would never work again.
  if (rt::Ref<EntityChildData> link = FindLink(entity, options)) {
    rt::Ref<DataBagRC> reference = EntityPersistenceControllerExtensions::GetDataBagRef(entity);
    if (rt::Ref<DataBagData> own = reference ? reference->GetValue() : nullptr) {
      // The new code has to exist before FillLink, which writes it into the link.
      own->UpdateHashCode();
      EntityMoves::FillLink(*link, entity);
    }
  } else {
    log->Error(entity, "nothing points to the data bag {0} of {1} any more", id, entity);
  }
  co_return entity;
}

}  // namespace Kestrum::Nimbo::SimWorld
