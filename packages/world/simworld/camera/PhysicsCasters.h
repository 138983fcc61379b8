#pragma once
#include "engine/physics/Physics.h"
#include "world/simworld/Fwd.h"

// What is sent along a ray to find things: a thin ray, or a body with a width. Configurations choose one.
namespace Kestrum::Nimbo::SimWorld {

// A union, to which games can add shapes of their own.
class IPhysicsCaster : public virtual rt::Interface {
  RT_INTERFACE(IPhysicsCaster)
  // Gives the nearest thing on the way. Returns false, and an empty hit, when there is none.
  virtual bool Cast(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask, rt::RayHit& hitInfo) = 0;
  // Refills `hits` with at most `limit` of all things on the way, in no order, and uses the room that it has.
  virtual void CastAll(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask,
                       std::vector<rt::RayHit>& hits, size_t limit) = 0;
};

// Implemented by casters that have to know who casts. Each cast needs a preparation of its own.
class IPhysicsCasterRequirePrepare : public virtual rt::Interface {
  RT_INTERFACE(IPhysicsCasterRequirePrepare)
  virtual void Prepare(const rt::Ref<rt::Transform>& self) = 0;
};

class RayCaster : public rt::Object, public virtual IPhysicsCaster {
  RT_OBJECT(RayCaster)
  // Serves wherever no caster is chosen.
  static const rt::Ref<IPhysicsCaster>& GetShared();
  bool Cast(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask, rt::RayHit& hitInfo) override;
  void CastAll(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask, std::vector<rt::RayHit>& hits,
               size_t limit) override;
};

// The base of casters with a width. They also find what they overlap at the start.
class SweepingCasterBase : public rt::Object, public virtual IPhysicsCaster {
  RT_OBJECT(SweepingCasterBase)
  bool Cast(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask, rt::RayHit& hitInfo) final;
  void CastAll(rt::Vector3 start, rt::Vector3 direction, float distance, int layerMask, std::vector<rt::RayHit>& hits,
               size_t limit) final;

 protected:
  // Called once for each cast.
  virtual rt::SweptShape TakeShape() = 0;
};

class BoxCaster : public SweepingCasterBase, public virtual IPhysicsCasterRequirePrepare {
  RT_OBJECT(BoxCaster)
  rt::Vector3 halfExtent;
  rt::Vector3 orientation;  // where its front looks; its upper side is that of who casts

  void Prepare(const rt::Ref<rt::Transform>& self) override;

 protected:
  // InvalidOperationException for a cast without preparation.
  rt::SweptShape TakeShape() override;

 private:
  bool _prepared = false;
  rt::Quaternion _preparedRotation = rt::Quaternion::Identity();
};

class SphereCaster : public SweepingCasterBase {
  RT_OBJECT(SphereCaster)
  float radius = 0;

 protected:
  rt::SweptShape TakeShape() override { return rt::SweptCapsule{radius}; }
};

class CapsuleCaster : public SweepingCasterBase {
  RT_OBJECT(CapsuleCaster)
  // The centres of its ends, from the start of the cast.
  rt::Vector3 pt1Offset;
  rt::Vector3 pt2Offset;
  float radius = 0;

 protected:
  rt::SweptShape TakeShape() override { return rt::SweptCapsule{radius, pt1Offset, pt2Offset}; }
};

}  // namespace Kestrum::Nimbo::SimWorld
