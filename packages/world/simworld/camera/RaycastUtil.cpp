/*
 * Casts rays, shapes or a screen position and turns what they hit into entities in order of
 * priority. These casts share one path: the hits are collected, Add finds the entity of each and
 * applies the filter, and the sort puts the most important first, after which callers take the
 * front or search the list with a checker. NormalCast and FindGround do without priorities and
 * yield plain hits. Nothing here calls Prepare, so a caster that requires it has to be prepared
 * before each call.
 */
#include "world/simworld/camera/RaycastUtil.h"

#include <tuple>

#include "engine/tasks/Pools.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/settings/PhysicsSettings.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using RaycastUtil::Filter;
using RaycastUtil::RaycastResult;
using RaycastUtil::Results;

float ResolveDistance(float distance) {
  // Zero and negative distances both stand for the maximum of the settings.
  return distance > 0 ? distance : PhysicsSettings::GetCurrent()->maxRaycastDistance;
}

void Add(Results& results, const rt::Ref<rt::SceneObject>& object, const rt::RayHit& hit, const Filter& filter) {
  rt::Ref<SWEntity> entity = SWEntityExtensions::GetSWEntity(object);
  // A filter decides alone and has to cope with a missing entity; without one, hits that belong to
  // no entity are dropped. An entity with several colliders can be added once for each.
  if (filter ? filter(entity, hit) : bool(entity)) results.push_back({std::move(entity), hit});
}

bool FindAccepted(const Results& results, const Filter& checker) {
  // Stops at the first result that the checker accepts. Unlike a filter, the checker is called
  // without a test, so there has to be one.
  return std::ranges::any_of(results,
                             [&](const RaycastResult& result) { return checker(result.Entity, result.HitInfo); });
}

}  // namespace

void RaycastUtil::SortEntitiesByRaycastPriority(Results& hitInfos) {
  const rt::Ref<PhysicsSettings> settings = PhysicsSettings::GetCurrent();
  // Sorts by ascending keys: hits with an entity before those without, then higher layer priority,
  // then higher offset, then the smaller distance. Equal keys end up in no particular order.
  std::ranges::sort(hitInfos, {}, [&](const RaycastResult& result) {
    const rt::Ref<SWEntity>& entity = result.Entity;
    if (!entity) return std::tuple(true, 0, 0, result.HitInfo.distance);
    // An entity without a configuration ranks as if its offset were -32768, behind the usual ones
    // of its layer priority.
    const int offset = entity->entityConf.IsNull() ? INT16_MIN : entity->entityConf->priorityOffset;
    const auto priority = int(settings->GetLayerPriority(entity->GetSceneObject()->GetLayer()));
    // An offset may be as low as an integer can be.
    return std::tuple(false, -priority, ~offset, result.HitInfo.distance);
  });
}

void RaycastUtil::CastByPriorityAll(const rt::Ref<IPhysicsCaster>& caster, const rt::Ray& ray, Results& results,
                                    const Filter& filter, float distance) {
  // The limit applies before the filter and the sort, and the caster gives its hits in no order.
  // Of 40 colliders on the way, 32 are looked at, not necessarily the nearest.
  constexpr size_t kMaxHits = 32;
  rt::PooledList<rt::RayHit> hits;
  caster->CastAll(ray.origin, ray.direction, ResolveDistance(distance),
                  PhysicsSettings::GetCurrent()->GetInteractableLayerMask(), *hits, kMaxHits);
  // Results are appended, and the sort then covers the whole list, including what the caller
  // already had in it.
  for (const rt::RayHit& hit : *hits) Add(results, hit.collider->GetSceneObject(), hit, filter);
  SortEntitiesByRaycastPriority(results);
}
void RaycastUtil::CastByPriorityAll(const rt::Ray& ray, Results& results, const Filter& filter, float distance) {
  CastByPriorityAll(RayCaster::GetShared(), ray, results, filter, distance);
}

RaycastUtil::RaycastResult RaycastUtil::CastByPriority(const rt::Ref<IPhysicsCaster>& caster, const rt::Ray& ray,
                                                       const Filter& filter, float distance) {
  rt::PooledList<RaycastResult> results;
  CastByPriorityAll(caster, ray, *results, filter, distance);
  // A default result stands for no hit, so callers have to check its entity before they use it.
  return results->empty() ? RaycastResult() : results->front();
}
RaycastUtil::RaycastResult RaycastUtil::CastByPriority(const rt::Ray& ray, const Filter& filter, float distance) {
  return CastByPriority(RayCaster::GetShared(), ray, filter, distance);
}

bool RaycastUtil::CastByPriorityAdvance(const rt::Ref<IPhysicsCaster>& caster, const rt::Ray& ray,
                                        const Filter& checker, const Filter& filter, float distance) {
  rt::PooledList<RaycastResult> results;
  CastByPriorityAll(caster, ray, *results, filter, distance);
  return FindAccepted(*results, checker);
}
bool RaycastUtil::CastByPriorityAdvance(const rt::Ray& ray, const Filter& checker, const Filter& filter,
                                        float distance) {
  return CastByPriorityAdvance(RayCaster::GetShared(), ray, checker, filter, distance);
}

void RaycastUtil::CastByPriorityAllUI(rt::Vector2 pointPos, Results& results, const Filter& filter) {
  const rt::Ref<rt::EventSystem> events = rt::EventSystem::GetCurrent();
  // Without an event system the list stays as it was, unsorted.
  if (!events) return;
  const auto pointer = rt::New<rt::PointerEventData>(events);
  pointer->position = pointPos;
  std::vector<rt::RaycastResult> found;
  events->RaycastAll(pointer, found);
  for (const rt::RaycastResult& each : found) {
    // Only the distance is filled in for UI, so filters and checkers cannot rely on the other
    // fields, such as the collider.
    rt::RayHit hit;
    hit.distance = each.distance;
    Add(results, each.object, hit, filter);
  }
  SortEntitiesByRaycastPriority(results);
}
bool RaycastUtil::CastByPriorityAdvanceUI(rt::Vector2 pointPos, const Filter& checker, const Filter& filter) {
  Results results;
  CastByPriorityAllUI(pointPos, results, filter);
  return FindAccepted(results, checker);
}

bool RaycastUtil::NormalCast(const rt::Ray& ray, rt::RayHit& hitInfo, float distance) {
  // Uses the general layer mask, whereas the casts by priority use that of the interactable
  // layers.
  return NormalCast(ray, hitInfo, PhysicsSettings::GetCurrent()->GetLayerMask(), distance);
}
bool RaycastUtil::NormalCast(const rt::Ray& ray, rt::RayHit& hitInfo, int layerMask, float distance) {
  return NormalCast(RayCaster::GetShared(), ray, hitInfo, layerMask, distance);
}
bool RaycastUtil::NormalCast(const rt::Ref<IPhysicsCaster>& caster, const rt::Ray& ray, rt::RayHit& hitInfo,
                             int layerMask, float distance) {
  return caster->Cast(ray.origin, ray.direction, ResolveDistance(distance), layerMask, hitInfo);
}

std::optional<rt::RayHit> RaycastUtil::FindGround(const rt::Ray& ray, float distance, int layerMask,
                                                  const rt::Ref<rt::Transform>& toy) {
  // The distance is used as given here; zero does not stand for the maximum of the settings.
  std::vector<rt::RayHit> hits = rt::Physics::RaycastAll(ray, distance, uint32_t(layerMask));
  // Removed before the nearest is chosen, since the toy's own colliders, triggers and dragged
  // things may lie closer than the ground and would hide it.
  std::erase_if(hits, [&](const rt::RayHit& hit) {
    return hit.collider->GetIsTrigger() || (toy && hit.collider->GetTransform()->IsChildOf(toy)) ||
           EntityExtensions::IsDragged(hit.collider->GetSceneObject());
  });
  const auto nearest = std::ranges::min_element(hits, {}, &rt::RayHit::distance);
  return nearest == hits.end() ? std::nullopt : std::optional(*nearest);
}

}  // namespace Kestrum::Nimbo::SimWorld
