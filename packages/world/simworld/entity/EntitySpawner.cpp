#include "world/simworld/entity/EntitySpawner.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityEventNames.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/stage/StageRegistry.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntitySpawner);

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
  if (!parent && parentId == 0)
    throw rt::InvalidOperationException("parentData存在时，parent或parentId中有一个必须要被赋值");
  if (parent && parentId != 0) throw rt::InvalidOperationException("parent和parentId不能同时赋值");
}

using SpawnTask = EntitySpawner::SpawnTask;

void EntitySpawner::FindParent(EntitySpawnOptions& options) {
  if (options.parentId == 0 || !options.parent.IsNull()) return;
  rt::Ref<EntityRegistry> registry = SimWorldMan::GetEntityRegistry();
  rt::Ref<SWEntity> parent = registry ? registry->GetEntity(options.parentId) : nullptr;
  if (parent) options = options.ChangeParent(options.parentData, parent, 0);
}

bool EntitySpawner::IsStillWanted(const EntitySpawnOptions& options, const rt::Ref<SimWorldStage>& stage) const {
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
  remover.entity = nullptr;
  co_return entity;
}

SpawnTask EntitySpawner::ById(std::string entityId, std::string variantId, Loading loading,
                              EntitySpawnOptions options) {
  rt::Ref<SWEntity> entity = co_await Spawn(entityId, variantId, nullptr, loading, options);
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
  options = options.ChangeParent(child->GetParent(), parent, parentId).ChangeTransform(child->GetTransform());
  child->ValidateAndThrow();
  const DataBagPointerData pointer = child->GetDataBagPointer();
  if (OrEmpty(pointer.DataBagId).empty()) co_return co_await ByData(child->GetEntityData(), loading, options);
  co_return co_await ByDataBagPointer(pointer, loading, options);
}

rt::Task<> EntitySpawner::SpawnAll(Links links, rt::Ref<SWEntity> parent, Loading loading, EntitySpawnOptions options) {
  for (const rt::Ref<EntityChildData>& link : links) {
    if (!parent.IsNull() && !parent) co_return;
    co_await ByChildData(link, parent, 0, loading, options);
  }
}

rt::Ref<SWEntity> EntitySpawner::SpawnById(std::string entityId, std::string variantId, EntitySpawnOptions options) {
  return ById(entityId, variantId, {}, options).GetResult();
}
SpawnTask EntitySpawner::SpawnByIdAsync(std::string entityId, std::string variantId, EntitySpawnOptions options) {
  return ById(entityId, variantId, {false}, options);
}
rt::Ref<SWEntity> EntitySpawner::SpawnByData(rt::Ref<EntityData> data, EntitySpawnOptions options) {
  return ByData(data, {}, options).GetResult();
}
SpawnTask EntitySpawner::SpawnByDataAsync(rt::Ref<EntityData> data, rt::CancelToken token, EntitySpawnOptions options) {
  return ByData(data, {false, token}, options);
}
rt::Ref<SWEntity> EntitySpawner::SpawnByChildData(rt::Ref<EntityChildData> child, EntitySpawnOptions options) {
  return ByChildData(child, nullptr, 0, {}, options).GetResult();
}
rt::Ref<SWEntity> EntitySpawner::SpawnByChildData(rt::Ref<EntityChildData> child, rt::Ref<SWEntity> parent,
                                                  EntitySpawnOptions options) {
  return ByChildData(child, parent, 0, {}, options).GetResult();
}
rt::Ref<SWEntity> EntitySpawner::SpawnByChildData(rt::Ref<EntityChildData> child, uint32_t parentId,
                                                  EntitySpawnOptions options) {
  return ByChildData(child, nullptr, parentId, {}, options).GetResult();
}
SpawnTask EntitySpawner::SpawnByChildDataAsync(rt::Ref<EntityChildData> child, rt::CancelToken token,
                                               EntitySpawnOptions options) {
  return ByChildData(child, nullptr, 0, {false, token}, options);
}
SpawnTask EntitySpawner::SpawnByChildDataAsync(rt::Ref<EntityChildData> child, rt::Ref<SWEntity> parent,
                                               rt::CancelToken token, EntitySpawnOptions options) {
  return ByChildData(child, parent, 0, {false, token}, options);
}
SpawnTask EntitySpawner::SpawnByChildDataAsync(rt::Ref<EntityChildData> child, uint32_t parentId, rt::CancelToken token,
                                               EntitySpawnOptions options) {
  return ByChildData(child, nullptr, parentId, {false, token}, options);
}
rt::Ref<SWEntity> EntitySpawner::SpawnByDataBagPointer(DataBagPointerData pointer, EntitySpawnOptions options) {
  return ByDataBagPointer(pointer, {}, options).GetResult();
}
SpawnTask EntitySpawner::SpawnByDataBagPointerAsync(DataBagPointerData pointer, rt::CancelToken token,
                                                    EntitySpawnOptions options) {
  return ByDataBagPointer(pointer, {false, token}, options);
}

}  // namespace Kestrum::Nimbo::SimWorld
