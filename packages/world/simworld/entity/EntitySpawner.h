#pragma once
#include "engine/tasks/Task.h"
#include "world/simworld/entity/EntitySpawnOptions.h"
#include "world/simworld/entity/data/EntityData.h"

namespace Kestrum::Nimbo::SimWorld {

// Makes entities: the world's provider gives the scene object, the spawner its data, its place and its start. Each way
// exists in two forms, which do the same: one that blocks, and one that lets the frames go on while templates and data
// load. They give none where the entity could not be made, with the reason in the world's log; and none where the world
// or the parent ended meanwhile. What a failed spawn had made is gone, and what was stored stays stored.
//
//   SimWorldMan::GetEntitySpawner()->SpawnById("cup", "red");
class EntitySpawner : public rt::Object {
  RT_OBJECT(EntitySpawner)
  using SpawnTask = rt::Task<rt::Ref<SWEntity>>;

  // Emits "OnSpawn" on the new entity; the others do not.
  rt::Ref<SWEntity> SpawnById(std::string entityId, std::string variantId, EntitySpawnOptions options = {}) {
    return ById(entityId, variantId, {}, options).GetResult();
  }
  SpawnTask SpawnByIdAsync(std::string entityId, std::string variantId, EntitySpawnOptions options = {}) {
    return ById(entityId, variantId, {false}, options);
  }

  rt::Ref<SWEntity> SpawnByData(rt::Ref<EntityData> data, EntitySpawnOptions options = {}) {
    return ByData(data, {}, options).GetResult();
  }
  SpawnTask SpawnByDataAsync(rt::Ref<EntityData> data, rt::CancelToken token, EntitySpawnOptions options = {}) {
    return ByData(data, {false, token}, options);
  }

  // The link gives the place below the parent and the transform, whatever the options say of them.
  rt::Ref<SWEntity> SpawnByChildData(rt::Ref<EntityChildData> child, EntitySpawnOptions options = {}) {
    return ByChildData(child, nullptr, 0, {}, options).GetResult();
  }
  rt::Ref<SWEntity> SpawnByChildData(rt::Ref<EntityChildData> child, rt::Ref<SWEntity> parent,
                                     EntitySpawnOptions options = {}) {
    return ByChildData(child, parent, 0, {}, options).GetResult();
  }
  rt::Ref<SWEntity> SpawnByChildData(rt::Ref<EntityChildData> child, uint32_t parentId,
                                     EntitySpawnOptions options = {}) {
    return ByChildData(child, nullptr, parentId, {}, options).GetResult();
  }
  SpawnTask SpawnByChildDataAsync(rt::Ref<EntityChildData> child, rt::CancelToken token,
                                  EntitySpawnOptions options = {}) {
    return ByChildData(child, nullptr, 0, {false, token}, options);
  }
  SpawnTask SpawnByChildDataAsync(rt::Ref<EntityChildData> child, rt::Ref<SWEntity> parent, rt::CancelToken token,
                                  EntitySpawnOptions options = {}) {
    return ByChildData(child, parent, 0, {false, token}, options);
  }
  SpawnTask SpawnByChildDataAsync(rt::Ref<EntityChildData> child, uint32_t parentId, rt::CancelToken token,
                                  EntitySpawnOptions options = {}) {
    return ByChildData(child, nullptr, parentId, {false, token}, options);
  }

  // Where the pointer asks for uniqueness, it works only while it has the bag's present hash code. The spawn then gives
  // the bag a new one, and writes it into the one link that the pointer came from.
  rt::Ref<SWEntity> SpawnByDataBagPointer(DataBagPointerData pointer, EntitySpawnOptions options = {}) {
    return ByDataBagPointer(pointer, {}, options).GetResult();
  }
  SpawnTask SpawnByDataBagPointerAsync(DataBagPointerData pointer, rt::CancelToken token,
                                       EntitySpawnOptions options = {}) {
    return ByDataBagPointer(pointer, {false, token}, options);
  }

  // `children` is a map of links by instance id, as EntityData::GetChildren() gives it. Those that are in it now are
  // spawned one after the other; the first failure ends that.
  template <class TChildren>
  void SpawnChildren(const TChildren& children, rt::Ref<SWEntity> parent, EntitySpawnOptions options = {}) {
    SpawnAll(LinksOf(children), std::move(parent), {}, std::move(options)).GetResult();
  }
  template <class TChildren>
  rt::Task<> SpawnChildrenAsync(const TChildren& children, rt::Ref<SWEntity> parent, rt::CancelToken token,
                                EntitySpawnOptions options = {}) {
    return SpawnAll(LinksOf(children), std::move(parent), {false, std::move(token)}, std::move(options));
  }

 private:
  using Links = std::vector<rt::Ref<EntityChildData>>;
  // How a spawn loads what it needs. One that blocks never waits, so that its task has ended when it is returned.
  struct Loading {
    bool isBlocking = true;
    rt::CancelToken token = {};
  };

  template <class TChildren>
  static Links LinksOf(const TChildren& children) {
    Links links;
    for (const auto& [id, link] : children) links.push_back(link);
    return links;
  }
  SpawnTask Spawn(std::string entityId, std::string variantId, rt::Ref<EntityData> data, Loading loading,
                  EntitySpawnOptions options);
  SpawnTask ById(std::string entityId, std::string variantId, Loading loading, EntitySpawnOptions options);
  SpawnTask ByData(rt::Ref<EntityData> data, Loading loading, EntitySpawnOptions options);
  SpawnTask ByChildData(rt::Ref<EntityChildData> child, rt::Ref<SWEntity> parent, uint32_t parentId, Loading loading,
                        EntitySpawnOptions options);
  SpawnTask ByDataBagPointer(DataBagPointerData pointer, Loading loading, EntitySpawnOptions options);
  rt::Task<> SpawnAll(Links links, rt::Ref<SWEntity> parent, Loading loading, EntitySpawnOptions options);
  // Has the options name the parent itself in place of its id, so that its end is noticed while things load.
  static void FindParent(EntitySpawnOptions& options);
  // The world goes on, and so do the parent and the stage, if they were given.
  bool IsStillWanted(const EntitySpawnOptions& options, const rt::Ref<SimWorldStage>& stage) const;
};

}  // namespace Kestrum::Nimbo::SimWorld
