/*
 * Lets children come to rest at free positions in or on the area of a collider. A slot is meant
 * when the hit struck the very collider that GetArea returns. TryPlaceEntity then draws a random
 * point, or cuts the drop ray with the area, shifts the point found and, for InsideBounds, pushes
 * it back until the child's bounds fit. The conf keeps the position out of its reset policy, so
 * the place worked out here is not undone.
 */
#include "world/simworld/slots/BoundsAreaSlot.h"

#include "engine/math/Random.h"
#include "world/simworld/camera/RayIntersections.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

RT_CLASS(BoundsAreaIOController, RT_BASES(SlotIOControllerBase));
RT_CLASS(BoundsAreaIOConf, RT_BASES(SlotIOConfBase<BoundsAreaIOController>, ISlotIOConfTransform, ISlotIOMaxChildCount),
         STOWBIN_RECORD, STOWBIN_TAG(ISlotIOConf, 1), STOWBIN_FIELD(20, maxChildCount), STOWBIN_FIELD(21, transform),
         STOWBIN_FIELD(22, boundsCollider), STOWBIN_FIELD(23, customRandomBounds), STOWBIN_FIELD(24, randomBounds),
         STOWBIN_FIELD(25, placementOffsetPct), STOWBIN_FIELD(26, useChildColliderToAttach),
         STOWBIN_FIELD(222, method));

namespace {

using Method = BoundsAreaIOConf::Method;

// The normal is the way TryPlaceEntity pushes the child off the point. InsideBounds needs one that
// leads inward, so FindSurface turns the hit's normal around when it falls back on the hit.
struct Surface {
  rt::Vector3 point, normal;
};

// Finds where the child is to rest.
Surface FindSurface(const BoundsAreaIOConf& conf, const rt::Ray& ray, const rt::RayHit& hitInfo) {
  RaycastUtil::IntersectInfo info;
  bool isHit = false;
  if (auto sphere = rt::Cast<rt::SphereCollider>(conf.boundsCollider))
    isHit = RaycastUtil::TryIntersectSphere(ray, sphere, info);
  else if (auto box = rt::Cast<rt::BoxCollider>(conf.boundsCollider))
    isHit = RaycastUtil::TryIntersectBox(ray, box, info);
  else
    throw rt::NotSupportedException("不支持的碰撞体类型:" + std::string(conf.boundsCollider->GetType().GetName()));
  bool isInside = conf.method == Method::InsideBounds;
  // At the very edge, rounding may let the ray miss what it has hit.
  if (!isHit) return {hitInfo.point, isInside ? -hitInfo.normal : hitInfo.normal};
  return isInside ? Surface{info.Far, info.FarNormal} : Surface{info.Near, info.NearNormal};
}

// Returns the middle of a box of that size that lies in the area and is as near to the point as it can be. One that is
// too large begins where the area does.
rt::Vector3 FitBoundsInside(rt::Vector3 size, const rt::Bounds& area, rt::Vector3 desirePt) {
  // Works on one axis. With length 2 in an area from 0 to 10, a desired 9.5 gives min(8.5, 8) = 8
  // as the lower edge and 9 as the middle. The outer max comes last, so with length 12 the lower
  // edge is 0 and the far end sticks out.
  auto fit = [](float length, float min, float max, float desired) {
    return std::max(std::min(desired - length / 2, max - length), min) + length / 2;
  };
  rt::Vector3 min = area.Min(), max = area.Max();
  return {fit(size.x, min.x, max.x, desirePt.x), fit(size.y, min.y, max.y, desirePt.y),
          fit(size.z, min.z, max.z, desirePt.z)};
}

rt::Vector3 RandomPointIn(const rt::Bounds& area) {
  rt::Vector3 min = area.Min(), max = area.Max();
  float x = rt::Random::Range(min.x, max.x), y = rt::Random::Range(min.y, max.y);
  return {x, y, rt::Random::Range(min.z, max.z)};
}

}  // namespace

ResetTransformPolicy BoundsAreaIOConf::GetResetPolicyOnPlaced() const {
  // Clears the position's bit and leaves the other flags as configured.
  return ResetTransformPolicy(int32_t(_resetTransformOnPlaced) & ~int32_t(ResetTransformPolicy::Position));
}

BoundsAreaIOController::BoundsAreaIOController(const rt::Ref<SWEntity>& entity) : SlotIOControllerBase(entity) {
  for (const auto& conf : GetSlotsOf<BoundsAreaIOConf>()) {
    if (!conf) continue;
    ReferTo(entity, conf->boundsCollider);
    if (conf->customRandomBounds) ReferTo(entity, conf->randomBounds);
  }
}

bool BoundsAreaIOController::IsCurrentSlot(const Conf& conf, const rt::RayHit& hitInfo) {
  const auto& area = EnsureConf<BoundsAreaIOConf>(conf)->GetArea();
  // Without the first test, a hit without a collider would match a slot without an area.
  return area && hitInfo.collider == area;
}

ResultWithOptionTask<bool> BoundsAreaIOController::TryPlaceEntity(const Conf& conf, const Entity& childEnt,
                                                                  const rt::Ray& ray, const rt::RayHit& hitInfo) {
  auto slot = EnsureConf<BoundsAreaIOConf>(conf);
  // Ray and hit play no part here, and just the bounds are read, so the collider may be of another
  // kind than box or sphere.
  if (slot->IsMethodRandom())
    return {true, MoveToPositionAndAddChild(conf, childEnt, RandomPointIn(slot->GetArea()->GetBounds()))};

  Surface surface = FindSurface(*slot, ray, hitInfo);
  const rt::Bounds area = slot->boundsCollider->GetBounds();
  const rt::Bounds child = EntityExtensions::GetBounds(childEnt);
  float offset =
      slot->method == Method::AtEntryPoint ? 0 : EntityExtensions::GetPlaceOffset(childEnt, surface.normal);
  // Extents are half sizes: an extent of 2 and a part of 0.5 move the place by 1.
  rt::Vector3 shift = {area.extents.x * slot->placementOffsetPct.x, area.extents.y * slot->placementOffsetPct.y,
                       area.extents.z * slot->placementOffsetPct.z};
  rt::Vector3 target = surface.point + surface.normal * offset + shift;
  // Fitted after the shift, so the shift cannot push a child that fits out of the area. The result
  // is the middle of the child's bounds, and taking off the distance from pivot to middle gives
  // the pivot: a middle at height 3 that lies 0.5 above the pivot puts the pivot at 2.5.
  if (slot->method == Method::InsideBounds)
    target = FitBoundsInside(child.GetSize(), area, target) - (child.center - childEnt->GetTransform()->GetPosition());
  return {true, MoveToPositionAndAddChild(conf, childEnt, target)};
}

}  // namespace Kestrum::Nimbo::SimWorld::Slots
