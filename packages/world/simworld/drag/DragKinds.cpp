#include "world/simworld/drag/DragKinds.h"

#include "engine/device/Screen.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/camera/CameraManProcessor.h"
#include "world/simworld/camera/PlaneUtil.h"
#include "world/simworld/camera/RaycastUtil.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/entity/running-tasks/RunningTask.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/slots/SlotConf.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(DefaultDragCalculator, RT_BASES(IDragPositionCalculator), STOWBIN_RECORD,
         STOWBIN_TAG(IDragPositionCalculator, 0), STOWBIN_FIELD(0, cameraTag));
RT_CLASS(PlanesDragCalculator, RT_BASES(IDragPositionCalculator), STOWBIN_RECORD,
         STOWBIN_TAG(IDragPositionCalculator, 1), STOWBIN_FIELD(0, dragPlanes).With(Stowbin::Array));
RT_CLASS(AreaDragLimit, RT_BASES(IDragPositionLimit), STOWBIN_RECORD, STOWBIN_TAG(IDragPositionLimit, 0),
         STOWBIN_FIELD(0, cameraTag), STOWBIN_FIELD(1, areaLimitBoxCollider));
RT_CLASS(ScreenDragLimit, RT_BASES(IDragPositionLimit), STOWBIN_RECORD, STOWBIN_TAG(IDragPositionLimit, 1),
         STOWBIN_FIELD(0, cameraTag), STOWBIN_FIELD(1, left), STOWBIN_FIELD(2, right), STOWBIN_FIELD(3, up),
         STOWBIN_FIELD(4, down), STOWBIN_FIELD(5, screenAdapterType), STOWBIN_FIELD(6, bannerLimitAreaScale));
RT_CLASS(DefaultDragReleaseHandler, RT_BASES(IDragReleaseHandler), STOWBIN_RECORD, STOWBIN_TAG(IDragReleaseHandler, 0));
RT_CLASS(LifeLikeDragResultHandler, RT_BASES(IDragResultHandler), STOWBIN_RECORD, STOWBIN_TAG(IDragResultHandler, 0),
         STOWBIN_FIELD(0, customDropDistance), STOWBIN_FIELD(1, dropDistance));

namespace {

rt::Vector3 At(rt::Vector2 screenPosition) { return {screenPosition.x, screenPosition.y, 0}; }

using Arrive = std::function<void(const rt::Ref<SWEntity>&)>;

// Takes some time. An entity that is switched off cannot move: it is put there at once, or it would hang in the air when
// it is switched on again.
void MoveTo(const rt::Ref<SWEntity>& ent, rt::Vector3 position, bool regulatePivot, const Arrive& arrive) {
  constexpr float kDuration = 0.15f;
  const auto putThere = [weak = rt::WeakRef(ent), position, arrive] {
    const rt::Ref<SWEntity> hidden = weak.Lock();
    if (!Plainkit::IsValid(hidden) || hidden->GetSceneObject()->GetActiveInHierarchy()) return;
    hidden->GetTransform()->SetPosition(position);
    EntityTransformExtensions::SaveTransform(hidden);
    arrive(hidden);
  };
  if (!ent->GetSceneObject()->GetActiveInHierarchy()) return putThere();
  const rt::Ref<RunningTask> task = EntityExtensions::GotoPosition(ent, position, kDuration, regulatePivot);
  task->AddFinishCallback(
      [weak = rt::WeakRef(ent), arrive] {
        if (const rt::Ref<SWEntity> moved = weak.Lock(); Plainkit::IsValid(moved)) arrive(moved);
      },
      RunningTask::CallbackPolicy::OnSucess);
  task->AddFinishCallback(putThere, RunningTask::CallbackPolicy::OnCancelled);
}

// Returns the place at that distance from the surface. A leaning one, as of a ball, must not push what is put on it into
// the wall beside: there it comes to lie straight above the point.
rt::Vector3 StandOff(const rt::RayHit& surface, float distance) {
  const rt::Vector3 place = surface.point + surface.normal * distance;
  const rt::Vector3 down = rt::Ray::Towards(place, PhysicsSettings::GetCurrent()->gravity).direction;
  const rt::Vector3 above = surface.point + down * rt::Dot(down, place - surface.point), aside = place - above;
  const float way = aside.Magnitude();
  const bool isBlocked =
      way > 1e-3f && std::ranges::any_of(rt::Physics::RaycastAll(rt::Ray::Towards(above, aside), way),
                                         [](const rt::RayHit& hit) { return !hit.collider->GetIsTrigger(); });
  return isBlocked ? above : place;
}

Arrive Enter(const char* state) {
  return [state](const rt::Ref<SWEntity>& ent) { EntityStateExtensions::GotoState(ent, state); };
}

// Puts the entity back into its slot, if that still takes it.
void ReturnTo(const rt::Ref<SWEntity>& ent, const EntityParentRefInfo& place) {
  const rt::Ref<SWEntity> parent =
      place.parentId != 0 ? SimWorldMan::GetEntityRegistry()->GetEntity(place.parentId) : nullptr;
  const auto slot =
      Plainkit::IsValid(parent) ? Slots::InputSlotExtensions::GetSlotData(parent, place.parentData.SlotIndex) : nullptr;
  if (slot)
    EntityRelationship::DirectlySetParent(ent, parent, place.parentData.SlotIndex,
                                          slot->ioConf->GetResetPolicyOnPlaced(), false);
}

}  // namespace

void LayDown(const rt::Ref<SWEntity>& entity) {
  const auto body = entity->GetComponent<LifeLikeEntityRigidbodyComponent>();
  EntityStateExtensions::GotoState(entity, body && !body->HasGround() ? EntityStates::Drop : EntityStates::Settle);
}

rt::Ref<rt::Camera> FindCamera(const RecordText& tag) {
  const auto cameras = SimWorldMan::GetProcessor<CameraManProcessor>();
  return cameras ? cameras->GetCamera(OrEmpty(tag), true) : rt::Camera::GetMain();
}

rt::Vector3 DefaultDragCalculator::Calcuate(const rt::Ref<SWEntity>& ent, const DragInfo& dragInfo,
                                            const rt::Ref<rt::PointerEventData>& eventData) {
  if (!_camera) _camera = FindCamera(cameraTag);
  const rt::Ref<rt::Transform>& view = _camera->GetTransform();
  const auto plane = rt::Plane::Through(view->GetForward(), ent->GetTransform()->GetPosition());
  const rt::Ray ray = _camera->ScreenPointToRay(At(eventData->position + dragInfo.MouseOffset));
  float distance = 0;
  if (!plane.Raycast(ray, distance)) return {};
  return ray.GetPoint(distance) + view->TransformDirection(dragInfo.DragConf->pivotOffset);
}

rt::Vector3 PlanesDragCalculator::Calcuate(const rt::Ref<SWEntity>&, const DragInfo& dragInfo,
                                           const rt::Ref<rt::PointerEventData>& eventData) {
  const rt::Ray ray = rt::Camera::GetMain()->ScreenPointToRay(At(eventData->position + dragInfo.MouseOffset));
  float nearest = std::numeric_limits<float>::max();
  for (const rt::Ref<rt::Transform>& place : OrEmpty(dragPlanes))
    if (place) nearest = std::min(nearest, PlaneUtil::GetDistanceToPlane(ray, place));
  rt::Vector3 offset = dragInfo.DragConf->pivotOffset;
  if (dragInfo.TransReg) offset += dragInfo.TransReg->pivotOffset;
  return ray.GetPoint(nearest) + offset;
}

void ScreenDragLimit::MeasureMargins() {
  const int64_t width = rt::Screen::Get().width, height = rt::Screen::Get().height;
  const int64_t meantWidth = screenAdapterType == ScreenAdapterType::Adapter16x9 ? 1366 : 1024, meantHeight = 768;
  _left = int(left * width / meantWidth);
  _right = int(right * width / meantWidth);
  _up = int(up * height / meantHeight);
  _down = int(down * height / meantHeight);
}

rt::Vector3 ScreenDragLimit::LimitPos(rt::Vector3 pos) {
  if (!_camera) {
    _camera = FindCamera(cameraTag);
    MeasureMargins();
  }
  const float width = float(rt::Screen::Get().width), height = float(rt::Screen::Get().height);
  rt::Vector3 screen = _camera->WorldToScreenPoint(pos);
  if (screen.x > width - _right)
    screen.x = width - _right;
  else if (screen.x < _left)
    screen.x = float(_left);
  if (screen.y > height - _up)
    screen.y = height - _up;
  else if (screen.y < _down)
    screen.y = float(_down);
  const float banner = bannerLimitAreaScale * (width / height > 1.5f ? height * 0.25f : height / 5);
  screen.y = std::min(screen.y, height - banner);
  return _camera->ScreenToWorldPoint(screen);
}

bool DefaultDragReleaseHandler::TryRelease(const EntityDropContext& dropContext, rt::RayHit& hitInfo) {
  const auto found = rt::Physics::Raycast(rt::Camera::GetMain()->ScreenPointToRay(At(dropContext.MousePosition)),
                                          PhysicsSettings::GetCurrent()->maxRaycastDistance);
  hitInfo = found.value_or(rt::RayHit());
  return found.has_value();
}

void LifeLikeDragResultHandler::Handle(const EntityDropContext& dropContext, EntityDragResult result,
                                       const rt::RayHit& hitInfo) {
  if (result == EntityDragResult::Reset) GoBack(dropContext);
  if (result == EntityDragResult::Released) Release(dropContext, hitInfo);
}

void LifeLikeDragResultHandler::GoBack(const EntityDropContext& dropContext) {
  MoveTo(dropContext.Entity, dropContext.OriginPosition, false,
         [place = dropContext.OriginParent](const rt::Ref<SWEntity>& ent) {
           ReturnTo(ent, place);
           if (ent->GetEntityData()->GetCurrentState() == EntityStates::Drag) LayDown(ent);
         });
}

void LifeLikeDragResultHandler::Release(const EntityDropContext& dropContext, const rt::RayHit& hitInfo) const {
  const rt::Ref<SWEntity>& ent = dropContext.Entity;
  const auto conf = FindMoveConf<EntityDragConfBase>(ent);
  if (!conf || !conf->releasable) return;
  const float offset = EntityExtensions::GetPlaceOffset(ent, hitInfo) + GetDropDistance(ent);
  const rt::Vector3 above = StandOff(hitInfo, offset);
  if (ent->GetController<LifeLikeRigidbodyController>()) return MoveTo(ent, above, true, Enter(EntityStates::Drop));

  const auto down = rt::Ray::Towards(above, PhysicsSettings::GetCurrent()->gravity);
  rt::RayHit ground;
  if (!RaycastUtil::NormalCast(down, ground, 0)) return GoBack(dropContext);
  MoveTo(ent, StandOff(ground, EntityExtensions::GetPlaceOffset(ent, ground)), true, Enter(EntityStates::Settle));
}

float LifeLikeDragResultHandler::GetDropDistance(const rt::Ref<SWEntity>& ent) const {
  if (customDropDistance) return dropDistance;
  const rt::Ref<SimWorldStage> stage = EntityExtensions::GetStage(ent);
  const auto ofStage = stage ? stage->GetConf<EntityDragSettingsConf>() : nullptr;
  for (const auto& handler :
       {ofStage ? ofStage->dragResultHandler : nullptr, EntityDragDefaultSettings::GetCurrent()->dragResultHandler}) {
    const auto lifeLike = rt::Cast<LifeLikeDragResultHandler>(handler);
    if (lifeLike && lifeLike->customDropDistance) return lifeLike->dropDistance;
  }
  return PhysicsSettings::GetCurrent()->commonDropDistance;
}

}  // namespace Kestrum::Nimbo::SimWorld
