// Spawning entities whose records lie in data bags.
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/serializing/DataBagManProcessor.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/stage/SimWorldStage.h"
#include "world/simworld/stage/StageRegistry.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

// Returns the link by which the entity was spawned, on its stage or below its parent, or none.
rt::Ref<EntityChildData> FindLink(const rt::Ref<SWEntity>& entity, const EntitySpawnOptions& options) {
  // Child kind None means that the entity stands on a stage, whose serializer holds the link.
  // Where the stage is not found, the search goes on with the parent below.
  if (options.parentData.ChildKind == EntityChildKind::None) {
    if (rt::Ref<SimWorldStage> stage = SimWorldMan::GetStageRegistry()->GetStage(options.specifyStage)) {
      rt::Ref<IStageSerializer> links = stage->GetSerializer();
      return links ? links->GetEntityData(entity->GetInstanceId(), EntityExtensions::GetStageEntityKind(entity))
                   : nullptr;
    }
  }
  // A parentId other than 0 wins: if the registry does not find it, options.parent is not tried
  // instead.
  rt::Ref<SWEntity> parent =
      options.parentId != 0 ? SimWorldMan::GetEntityRegistry()->GetEntity(options.parentId) : options.parent;
  rt::Ref<EntityData> data = parent ? parent->GetEntityData() : nullptr;
  rt::Ref<EntityData::ChildLinks> children = data ? data->GetChildren() : nullptr;
  rt::Ref<EntityChildData> link;
  if (children) children->TryGetValue(entity->GetInstanceId(), link);
  return link;
}

}  // namespace

// Loads the bag, lets ByData build its root entity and, for a unique pointer, renews the bag's
// hash and the link that FindLink returns. Pointer and options are taken by value, since the
// coroutine still reads them after it has been suspended.
EntitySpawner::SpawnTask EntitySpawner::ByDataBagPointer(DataBagPointerData pointer, Loading loading,
                                                         EntitySpawnOptions options) {
  FindParent(options);
  const std::string id = OrEmpty(pointer.DataBagId);
  rt::Ref<Plainkit::Logger> log = GetWorldLogger();
  rt::Ref<DataBagManProcessor> bags = DataBagManProcessor::GetInstance();
  // Gives the bag back on each way out, exceptions included. It lives until the coroutine ends, so
  // that the reference is still held while ByData builds from the bag's data.
  struct Release {
    rt::Ref<DataBagRC> reference;
    ~Release() {
      if (reference) reference->Dispose();
    }
  } held;
  // A blocking load gets its bag without suspending here; the other one may suspend, and passes
  // its token on.
  if (loading.isBlocking) held.reference = bags->GetDataBag(id, false);
  else held.reference = co_await bags->GetDataBagAsync(id, loading.token, false);

  rt::Ref<DataBagData> bag = held.reference ? held.reference->GetValue() : nullptr;
  if (!bag) {
    log->Error("无法通过PointerData加载id为:" + id + "的DataBag");
    co_return nullptr;
  }
  const bool isOlder = bag->WasRestored();
  // A unique pointer with hash 7 is refused by a bag with hash 9, unless the options ignore the
  // hash or the bag was restored.
  if (pointer.EnsureUniqueness && !options.ignoreDataBagHashCode && !isOlder && pointer.HashCode != bag->GetHashCode()) {
    log->Error("本次加载id为:" + id + "的DataBag,由于唯一性要求且hashCode不匹配，放弃加载。");
    co_return nullptr;
  }
  rt::Ref<EntityData> root = bag->GetRootEntityData();
  if (!root) co_return nullptr;
  rt::Ref<SWEntity> entity = co_await ByData(root, loading, options);
  if (!entity) co_return nullptr;
  rt::Ref<EntityPersistenceConf> conf = entity->entityConf ? entity->entityConf->persistenceConf : nullptr;
  // The entity exists by now, so this is logged and still counts as success; only the new hash is
  // left out.
  if (!conf || !conf->dataBagConf) {
    log->Info("当前Entity:{0}的设定并非保存至 DataBag，但却使用了DataBagPointerData进行实例化", entity);
    co_return entity;
  }
  // Without uniqueness the hash is not compared above, so it may stay as it is and the pointer can
  // be used again.
  if (!pointer.EnsureUniqueness) co_return entity;
  // Without a link to write the new key into, the bag keeps its old one: the pointer would never work again.
  if (rt::Ref<EntityChildData> link = FindLink(entity, options)) {
    rt::Ref<DataBagRC> reference = EntityPersistenceControllerExtensions::GetDataBagRef(entity);
    if (rt::Ref<DataBagData> own = reference ? reference->GetValue() : nullptr) {
      // The bag changes its hash before the link is filled. The other way round the link would
      // keep the old hash, and the next load would fail the comparison above.
      own->UpdateHashCode();
      EntityMoves::FillLink(*link, entity);
    }
  } else {
    log->Error(entity, "nothing points to the data bag {0} of {1} any more", id, entity);
  }
  co_return entity;
}

}  // namespace Kestrum::Nimbo::SimWorld
