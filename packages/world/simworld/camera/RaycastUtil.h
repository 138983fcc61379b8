#pragma once
#include <functional>

#include "world/simworld/camera/PhysicsCasters.h"

// Finds entities along a ray. Those of a layer with a higher priority come first, then those with a higher offset in
// their configuration, then the nearer ones. Where no caster is given, a thin ray serves; a distance of 0 or less means
// that of the physics settings.
//
//   if (rt::Ref<SWEntity> toy = RaycastUtil::CastByPriority(camera->ScreenPointToRay(point)).Entity) ...
namespace Kestrum::Nimbo::SimWorld::RaycastUtil {

struct RaycastResult {
  rt::Ref<SWEntity> Entity;  // none only where a filter has let in a hit without one
  rt::RayHit HitInfo;
};
using Results = std::vector<RaycastResult>;
// Says which hits count; without a filter, those with an entity do. The entity may be absent.
using Filter = std::function<bool(const rt::Ref<SWEntity>&, const rt::RayHit&)>;

// Adds to what is in `results` and brings all of it into order. Sees 32 hits at most.
void CastByPriorityAll(const rt::Ref<IPhysicsCaster>& caster, const rt::Ray& ray, Results& results,
                       const Filter& filter = {}, float distance = 0);
void CastByPriorityAll(const rt::Ray& ray, Results& results, const Filter& filter = {}, float distance = 0);
// Return the first, or an empty one.
RaycastResult CastByPriority(const rt::Ref<IPhysicsCaster>& caster, const rt::Ray& ray, const Filter& filter = {},
                             float distance = 0);
RaycastResult CastByPriority(const rt::Ray& ray, const Filter& filter = {}, float distance = 0);
// Ask the checker about one after the other until it accepts one. Return false when it accepts none.
bool CastByPriorityAdvance(const rt::Ref<IPhysicsCaster>& caster, const rt::Ray& ray, const Filter& checker,
                           const Filter& filter = {}, float distance = 0);
bool CastByPriorityAdvance(const rt::Ray& ray, const Filter& checker, const Filter& filter = {}, float distance = 0);

// The same for everything that pointer events at that point of the screen would find. The hits have only a distance.
// Without an event system, they find nothing.
void CastByPriorityAllUI(rt::Vector2 pointPos, Results& results, const Filter& filter = {});
bool CastByPriorityAdvanceUI(rt::Vector2 pointPos, const Filter& checker, const Filter& filter = {});

// Hits without an entity come last.
void SortEntitiesByRaycastPriority(Results& hitInfos);

// Give the nearest thing of any kind, in the layers that the physics settings let ordinary rays meet, or in those given.
bool NormalCast(const rt::Ray& ray, rt::RayHit& hitInfo, float distance = 0);
bool NormalCast(const rt::Ray& ray, rt::RayHit& hitInfo, int layerMask, float distance);
bool NormalCast(const rt::Ref<IPhysicsCaster>& caster, const rt::Ray& ray, rt::RayHit& hitInfo, int layerMask,
                float distance);

// Returns the nearest solid thing that can hold something up, or none. What is dragged will be gone, and a toy does not
// lie on itself or on what lies in it.
std::optional<rt::RayHit> FindGround(const rt::Ray& ray, float distance, int layerMask,
                                     const rt::Ref<rt::Transform>& toy = nullptr);

}  // namespace Kestrum::Nimbo::SimWorld::RaycastUtil
