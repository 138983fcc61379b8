#pragma once
#include "world/simworld/slots/SlotIOControllerBase.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

// Children lie anywhere inside an area or on it: fruit in a bowl, a sticker on a board.
class BoundsAreaIOController : public SlotIOControllerBase {
  RT_OBJECT(BoundsAreaIOController)
  explicit BoundsAreaIOController(const rt::Ref<SWEntity>& entity);
  bool IsReadOnly(const Conf&) override { return false; }
  bool IsCurrentSlot(const Conf& conf, const rt::RayHit& hitInfo) override;
  // NullReferenceException without an area, or for a child without a collider.
  ResultWithOptionTask<bool> TryPlaceEntity(const Conf& conf, const Entity& childEnt, const rt::Ray& ray,
                                            const rt::RayHit& hitInfo) override;
};

class BoundsAreaIOConf : public SlotIOConfBase<BoundsAreaIOController>,
                         public virtual ISlotIOConfTransform,
                         public virtual ISlotIOMaxChildCount {
  RT_OBJECT(BoundsAreaIOConf)
  // Where a child goes: to the far side of the area, seen along the drop ray, and inside it; onto its near side; with
  // its pivot onto the near side; or anywhere.
  enum class Method : int32_t { InsideBounds = 0, OutsideBounds = 1, AtEntryPoint = 2, RandomInsideBounds = 3 };
  RT_NESTED_ENUM(Method, InsideBounds, OutsideBounds, AtEntryPoint, RandomInsideBounds)

  int32_t maxChildCount = -1;
  rt::Ref<rt::Transform> transform;
  Method method = Method::InsideBounds;
  // The area: a box or a sphere, unless places are random.
  rt::Ref<rt::Collider> boundsCollider;
  // Random places lie in the bounds of `randomBounds` instead.
  bool customRandomBounds = false;
  rt::Ref<rt::Collider> randomBounds;
  // Moves a place that is not random by this part of the area's half size.
  rt::Vector3 placementOffsetPct;
  bool useChildColliderToAttach = false;

  bool IsMethodRandom() const { return method == Method::RandomInsideBounds; }
  // The one that hits and random places go by.
  const rt::Ref<rt::Collider>& GetArea() const {
    return IsMethodRandom() && customRandomBounds ? randomBounds : boundsCollider;
  }
  // Never resets the position.
  ResetTransformPolicy GetResetPolicyOnPlaced() const override;
  rt::Ref<rt::Transform> GetContainerTransform() const override { return transform; }
  int32_t GetMaxChildCount() const override { return maxChildCount; }
  bool GetAlsoRemoveChildrenOnDestroy() const override { return true; }
  bool GetUseChildColliderToAttach() const override { return useChildColliderToAttach; }
};

}  // namespace Kestrum::Nimbo::SimWorld::Slots
