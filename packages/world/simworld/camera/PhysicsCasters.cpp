/*
 * Puts the casters' common interface onto the physics queries: RayCaster asks for a thin ray, the
 * others for a sweep of the shape that their TakeShape returns. SweepingCasterBase holds both
 * kinds of cast for all shapes with a width, so a new one only has to supply its shape. BoxCaster
 * alone carries state from call to call, as it needs a Prepare before each cast.
 */
#include "world/simworld/camera/PhysicsCasters.h"

#include "engine/core/Exception.h"
#include "engine/scene/Transform.h"
#include "saving/stowbin-hybrid/Marks.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IPhysicsCaster, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(IPhysicsCasterRequirePrepare);
RT_CLASS(SweepingCasterBase, RT_BASES(IPhysicsCaster));
RT_CLASS(RayCaster, RT_BASES(IPhysicsCaster), STOWBIN_RECORD, STOWBIN_TAG(IPhysicsCaster, 0));
// The prepared rotation is not among the recorded fields.
RT_CLASS(BoxCaster, RT_BASES(SweepingCasterBase, IPhysicsCasterRequirePrepare), STOWBIN_RECORD,
         STOWBIN_TAG(IPhysicsCaster, 1), STOWBIN_FIELD(0, halfExtent), STOWBIN_FIELD(1, orientation));
RT_CLASS(SphereCaster, RT_BASES(SweepingCasterBase), STOWBIN_RECORD, STOWBIN_TAG(IPhysicsCaster, 2),
         STOWBIN_FIELD(0, radius));
RT_CLASS(CapsuleCaster, RT_BASES(SweepingCasterBase), STOWBIN_RECORD, STOWBIN_TAG(IPhysicsCaster, 3),
         STOWBIN_FIELD(0, pt1Offset), STOWBIN_FIELD(1, pt2Offset), STOWBIN_FIELD(2, radius));

namespace {

bool Give(std::optional<rt::RayHit> found, rt::RayHit& hitInfo) {
  // Read before the value is moved out. On a miss the caller's hit is overwritten with an empty
  // one, so that none from an earlier cast remains.
  const bool isThere = found.has_value();
  hitInfo = std::move(found).value_or(rt::RayHit());
  return isThere;
}

}  // namespace

const rt::Ref<IPhysicsCaster>& RayCaster::GetShared() {
  // One instance can serve all callers because a RayCaster has no state. It is made at the first
  // call.
  static const rt::Ref<IPhysicsCaster> shared = rt::New<RayCaster>();
  return shared;
}

bool RayCaster::Cast(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask, rt::RayHit& hitInfo) {
  // The conversion keeps the bits of the mask: -1 becomes a mask with all 32 bits set.
  return Give(rt::Physics::Raycast({start, direction}, distance, uint32_t(layerMask)), hitInfo);
}
void RayCaster::CastAll(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask,
                        std::vector<rt::RayHit>& hits, size_t limit) {
  rt::Physics::RaycastInto(hits, limit, {start, direction}, distance, uint32_t(layerMask));
}

bool SweepingCasterBase::Cast(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask,
                              rt::RayHit& hitInfo) {
  return Give(rt::Physics::Sweep(TakeShape(), {start, direction}, distance, uint32_t(layerMask)), hitInfo);
}
void SweepingCasterBase::CastAll(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask,
                                 std::vector<rt::RayHit>& hits, size_t limit) {
  rt::Physics::SweepInto(hits, limit, TakeShape(), {start, direction}, distance, uint32_t(layerMask));
}

void BoxCaster::Prepare(const rt::Ref<rt::Transform>& self) {
  // The rotation is fixed here; if the caster's owner turns before the cast, the box does not
  // follow.
  _preparedRotation = rt::Quaternion::LookRotation(orientation, self->GetUp());
  _prepared = true;
}

rt::SweptShape BoxCaster::TakeShape() {
  // Taking the shape uses up the preparation, even if the cast then hits nothing. Prepare, Cast
  // and CastAll in a row therefore throw at the CastAll.
  if (!std::exchange(_prepared, false)) throw rt::InvalidOperationException("must call Prepare before Cast");
  return rt::SweptBox{halfExtent, _preparedRotation};
}

}  // namespace Kestrum::Nimbo::SimWorld
