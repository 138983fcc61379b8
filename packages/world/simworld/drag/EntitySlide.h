#pragma once
#include "engine/math/Shapes.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/drag/EntityMove.h"

namespace Kestrum::Nimbo::SimWorld {

class EntitySlideConf;

// Runs actions when the finger slides over the entity, by the direction in which it starts. Nothing moves.
class EntitySlideController : public EntityMoveControllerBase {
  RT_OBJECT(EntitySlideController)
  // NullReferenceException for an entity whose touch section has no such record.
  explicit EntitySlideController(const rt::Ref<SWEntity>& entity);
  void Update(::Quillfox::TimeSession) override {}

 protected:
  void OnMouseDown(const Data& data) override;
  void OnMouseUp(const Data&) override {}
  void BeginDrag(const Data& data) override { OnDrag(data); }
  void OnDrag(const Data& data) override;
  void EndDrag(const Data&) override {}
  void ResetDrag() override {}

 private:
  struct SlidePlane {
    rt::Vector3 origin, normal;
  };
  SlidePlane GetPlane(const Data& data) const;
  rt::Vector3 FindPoint(const SlidePlane& plane, const Data& data) const;

  const rt::Ref<EntitySlideConf> _slideData;
  std::optional<rt::Vector3> _mouseDownPos;  // on the plane, until the finger has slid somewhere
};

class EntitySlideConf : public EntityMoveConf, public ICreateEntityControllerSimpleOf<EntitySlideController> {
  RT_OBJECT(EntitySlideConf)
  class DirectionData : public rt::Object {
    RT_OBJECT(DirectionData)
    // In a frame whose z is the world's and whose y is as near to the plane's normal as that allows. Before a camera
    // that looks along z and down, x is to the right and y up.
    rt::Vector3 direction;
    float toleranceAngle = 0;  // in degrees
    RecordList<rt::Ref<IEntityActionConf>> actions = std::vector<rt::Ref<IEntityActionConf>>();
  };

  // The finger slides on a plane that faces its camera, through the entity's place and this offset.
  bool useCameraPlane = false;
  rt::Vector3 planeOrigin;
  // Otherwise the plane goes through this place and across its up.
  rt::Ref<rt::Transform> planeTransform;
  // The first one that fits counts.
  RecordList<rt::Ref<DirectionData>> directions;

  Type GetMoveType() const override { return Type::Slide; }
};

}  // namespace Kestrum::Nimbo::SimWorld
