#include "world/simworld/drag/EntitySlide.h"

#include "engine/render/Camera.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/camera/PlaneUtil.h"
#include "world/simworld/drag/internal/DragHelpers.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntitySlideController, RT_BASES(EntityMoveControllerBase));
RT_CLASS(EntitySlideConf, RT_BASES(EntityMoveConf), STOWBIN_RECORD, STOWBIN_TAG(EntityMoveConf, 1),
         STOWBIN_FIELD(0, useCameraPlane), STOWBIN_FIELD(1, planeOrigin), STOWBIN_FIELD(2, planeTransform),
         STOWBIN_FIELD(3, directions).With(Stowbin::Array));
RT_CLASS(EntitySlideConf::DirectionData, STOWBIN_RECORD, STOWBIN_FIELD(0, direction), STOWBIN_FIELD(1, toleranceAngle),
         STOWBIN_FIELD(2, actions));

EntitySlideController::EntitySlideController(const rt::Ref<SWEntity>& entity)
    : EntityMoveControllerBase(entity), _slideData(FindMoveConf<EntitySlideConf>(entity)) {
  if (_slideData.IsNull()) throw rt::NullReferenceException("无法获取EntitySlideConf");
}

EntitySlideController::SlidePlane EntitySlideController::GetPlane(const Data& data) const {
  if (!_slideData->useCameraPlane)
    return {_slideData->planeTransform->GetPosition(), _slideData->planeTransform->GetUp()};
  return {GetOwnerEntity()->GetTransform()->GetPosition() + _slideData->planeOrigin,
          -GetPressView(data)->GetTransform()->GetForward()};
}

rt::Vector3 EntitySlideController::FindPoint(const SlidePlane& plane, const Data& data) const {
  const rt::Ray ray = GetPressView(data)->ScreenPointToRay({data->position.x, data->position.y, 0});
  return PlaneUtil::GetPointToPlane(ray, plane.origin, plane.normal);
}

void EntitySlideController::OnMouseDown(const Data& data) {
  if (GetOwnerEntity()) _mouseDownPos = FindPoint(GetPlane(data), data);
}

void EntitySlideController::OnDrag(const Data& data) {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  if (!ent || !_mouseDownPos) return;
  const SlidePlane plane = GetPlane(data);
  const rt::Vector3 slide = (FindPoint(plane, data) - *_mouseDownPos).Normalized();
  // A drag may begin with the press, before the finger goes anywhere.
  if (slide == rt::Vector3()) return;
  _mouseDownPos.reset();
  const rt::Quaternion frame = rt::Quaternion::LookRotation(rt::Vector3::Forward(), plane.normal);
  for (const rt::Ref<EntitySlideConf::DirectionData>& entry : OrEmpty(_slideData->directions))
    if (entry && rt::Angle(slide, frame * entry->direction) < entry->toleranceAngle)
      return EntityActionProcessor::GetInstance()->Process(ent, entry->actions);
}

}  // namespace Kestrum::Nimbo::SimWorld
