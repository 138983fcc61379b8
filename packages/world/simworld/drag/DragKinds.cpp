#include "world/simworld/drag/DragKinds.h"

#include "engine/device/Screen.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/camera/CameraManProcessor.h"
#include "world/simworld/camera/PlaneUtil.h"
#include "world/simworld/camera/RaycastUtil.h"
#include "world/simworld/camera/SimWorldRaycaster.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/entity/running-tasks/RunningTask.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/slots/EntityPlacementController.h"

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
void MoveTo(const rt::Ref<SWEntity>& ent, rt::Vector3 position, const Arrive& arrive) {
  constexpr float kDuration = 0.15f;
  const auto putThere = [weak = rt::WeakRef(ent), position, arrive] {
    const rt::Ref<SWEntity> hidden = weak.Lock();
    if (!Plainkit::IsValid(hidden) || hidden->GetSceneObject()->GetActiveInHierarchy()) return;
    hidden->GetTransform()->SetPosition(position);
    EntityTransformExtensions::SaveTransform(hidden);
    arrive(hidden);
  };
  if (!ent->GetSceneObject()->GetActiveInHierarchy()) return putThere();
  const rt::Ref<RunningTask> task = EntityExtensions::GotoPosition(ent, position, kDuration, false);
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
  const int layers = PhysicsSettings::GetCurrent()->GetLayerMask();
  return way > 1e-3f && RaycastUtil::FindGround(rt::Ray::Towards(above, aside), way, layers) ? above : place;
}

Arrive Enter(const char* state) {
  return [state](const rt::Ref<SWEntity>& ent) { EntityStateExtensions::GotoState(ent, state); };
}

}  // namespace

std::optional<rt::RayHit> FindPlace(const rt::Ray& ray, float distance, const rt::Ref<rt::Transform>& toy) {
  const int layers = PhysicsSettings::GetCurrent()->GetLayerMask();
  const auto ground = RaycastUtil::FindGround(ray, distance, layers, toy);
  return ground ? ground : rt::Physics::Raycast(ray, distance, uint32_t(layers));
}

bool IsInHand(const rt::Ref<SWEntity>& entity) {
  return entity->GetEntityData()->GetCurrentState() == EntityStates::Drag && !EntityRelationship::IsMoving(entity);
}

void LayDown(const rt::Ref<SWEntity>& entity) {
  const auto body = entity->GetController<LifeLikeRigidbodyController>();
  const bool falls = body && !LifeLikeEntityRigidbodyComponent::HasGround(entity->GetTransform());
  EntityStateExtensions::GotoState(entity, falls ? EntityStates::Drop : EntityStates::Settle);
  // It may have had this state in its slot already.
  if (body) body->FollowState();
}

bool DropFrom(const rt::Ref<SWEntity>& entity, rt::Vector3 place) {
  if (entity->GetController<LifeLikeRigidbodyController>()) {
    MoveTo(entity, place, Enter(EntityStates::Drop));
    return true;
  }
  const rt::Ref<PhysicsSettings> settings = PhysicsSettings::GetCurrent();
  const auto find = [down = rt::Ray::Towards(place, settings->gravity), reach = settings->maxRaycastDistance](
                        const rt::Ref<SWEntity>& toy) { return FindPlace(down, reach, toy->GetTransform()); };
  const auto ground = find(entity);
  if (!ground) return false;
  const float offset = EntityExtensions::GetPlaceOffset(entity, *ground);
  MoveTo(entity, StandOff(*ground, offset), [place, find, way = ground->distance](const rt::Ref<SWEntity>& toy) {
    // What it was to lie on may have gone meanwhile.
    constexpr float kGap = 0.1f;
    const auto now = find(toy);
    if (now && now->distance > way + kGap)
      DropFrom(toy, place);
    else
      EntityStateExtensions::GotoState(toy, EntityStates::Settle);
  });
  return true;
}

float GetReachOfDrag(const rt::Ray& ray, const rt::Ref<SWEntity>& dragged) {
  return std::max(PhysicsSettings::GetCurrent()->maxRaycastDistance,
                  2 * rt::Distance(ray.origin, dragged->GetTransform()->GetPosition()));
}

rt::Ref<rt::Camera> FindCamera(const RecordText& tag) {
  const auto cameras = SimWorldMan::GetProcessor<CameraManProcessor>();
  return cameras ? cameras->GetCamera(OrEmpty(tag), true) : rt::Camera::GetMain();
}

rt::Ref<rt::Camera> GetPressView(const rt::Ref<rt::PointerEventData>& pointer) {
  const rt::Ref<rt::Camera> camera = pointer->GetPressEventCamera();
  return camera ? camera : rt::Camera::GetMain();
}

rt::Ref<rt::Camera> GetView(const rt::Ref<rt::PointerEventData>& pointer) {
  const rt::Ref<rt::Camera> pressed = GetPressView(pointer), main = rt::Camera::GetMain();
  const auto over = rt::Cast<SimWorldRaycaster>(pointer->pointerCurrentRaycast.module);
  // A picture with a background of its own hides the others.
  const bool hidesOthers = pressed && pressed->GetClearFlags() < rt::CameraClear::Depth &&
                           pressed->GetPixelRect().Contains(pointer->position);
  const bool hasLeft = over && over->GetEventCamera() != pressed && !hidesOthers;
  return main && (hasLeft || !pressed->IsActiveAndEnabled()) ? main : pressed;
}

rt::Vector3 DefaultDragCalculator::Calcuate(const rt::Ref<SWEntity>& ent, const DragInfo& dragInfo,
                                            const rt::Ref<rt::PointerEventData>& eventData) {
  const rt::Ref<rt::Camera> camera = OrEmpty(cameraTag).empty() ? GetView(eventData) : FindCamera(cameraTag);
  const rt::Ref<rt::Transform>& view = camera->GetTransform();
  const auto plane = rt::Plane::Through(view->GetForward(), ent->GetTransform()->GetPosition());
  const rt::Ray ray = camera->ScreenPointToRay(At(eventData->position + dragInfo.MouseOffset));
  float distance = 0;
  if (!plane.Raycast(ray, distance)) return {};
  // The next call begins where the entity has come to: an offset along the view would add up.
  const rt::Vector3 offset = dragInfo.DragConf->pivotOffset;
  return ray.GetPoint(distance) + view->TransformDirection({offset.x, offset.y, 0});
}

rt::Vector3 PlanesDragCalculator::Calcuate(const rt::Ref<SWEntity>& ent, const DragInfo& dragInfo,
                                           const rt::Ref<rt::PointerEventData>& eventData) {
  const rt::Ray ray = GetView(eventData)->ScreenPointToRay(At(eventData->position + dragInfo.MouseOffset));
  constexpr float kNone = std::numeric_limits<float>::infinity();
  float nearest = kNone;
  for (const rt::Ref<rt::Transform>& place : OrEmpty(dragPlanes)) {
    // Above the horizon a floor lies behind the camera.
    const float distance = place ? PlaneUtil::GetDistanceToPlane(ray, place) : kNone;
    if (distance > 0) nearest = std::min(nearest, distance);
  }
  if (nearest == kNone) return ent->GetTransform()->GetPosition();
  rt::Vector3 offset = dragInfo.DragConf->pivotOffset;
  if (dragInfo.TransReg) offset += dragInfo.TransReg->pivotOffset;
  return ray.GetPoint(nearest) + offset;
}

rt::Vector3 ScreenDragLimit::LimitPos(rt::Vector3 pos) {
  const rt::Ref<rt::Camera> camera = FindCamera(cameraTag);
  const int64_t pixelsWide = rt::Screen::Get().width, pixelsHigh = rt::Screen::Get().height;
  const int64_t meantWidth = screenAdapterType == ScreenAdapterType::Adapter16x9 ? 1366 : 1024, meantHeight = 768;
  const float width = float(pixelsWide), height = float(pixelsHigh);
  // Keeps a place between two margins; on a screen that is too small for both, the second one counts.
  const auto fit = [](float& place, int64_t first, float size, int64_t second) {
    place = std::min(std::max(place, float(first)), size - float(second));
  };
  rt::Vector3 screen = camera->WorldToScreenPoint(pos);
  fit(screen.x, left * pixelsWide / meantWidth, width, right * pixelsWide / meantWidth);
  fit(screen.y, down * pixelsHigh / meantHeight, height, up * pixelsHigh / meantHeight);
  const float banner = bannerLimitAreaScale * (width / height > 1.5f ? height * 0.25f : height / 5);
  screen.y = std::min(screen.y, height - banner);
  return camera->ScreenToWorldPoint(screen);
}

bool DefaultDragReleaseHandler::TryRelease(const EntityDropContext& dropContext, rt::RayHit& hitInfo) {
  const rt::Ray ray = dropContext.View->ScreenPointToRay(At(dropContext.MousePosition));
  const auto found = FindPlace(ray, GetReachOfDrag(ray, dropContext.Entity));
  hitInfo = found.value_or(rt::RayHit());
  return found.has_value();
}

void LifeLikeDragResultHandler::Handle(const EntityDropContext& dropContext, EntityDragResult result,
                                       const rt::RayHit& hitInfo) {
  // Over the slot or the mat that still holds it, nothing has moved it there.
  const bool isStillHeld = EntityExtensions::GetParentId(dropContext.Entity) != 0;
  const bool hangsInAir = result == EntityDragResult::Parented && isStillHeld && IsInHand(dropContext.Entity);
  if (result == EntityDragResult::Reset || hangsInAir) GoBack(dropContext);
  if (result == EntityDragResult::Released) Release(dropContext, hitInfo);
}

void LifeLikeDragResultHandler::GoBack(const EntityDropContext& dropContext) {
  MoveTo(dropContext.Entity, dropContext.OriginPosition,
         [place = dropContext.OriginParent, hadGround = dropContext.HadGround](const rt::Ref<SWEntity>& ent) {
           const rt::Ref<SWEntity> parent = EntityMoves::FindEntity(place.parentId);
           Slots::EntityPlacementController::PutIntoOrOnto(ent, parent, place.parentData.SlotIndex);
           if (ent->GetEntityData()->GetCurrentState() != EntityStates::Drag) return;
           // What it stood on may have gone meanwhile.
           if (hadGround && !LifeLikeEntityRigidbodyComponent::HasGround(ent->GetTransform()))
             DropFrom(ent, ent->GetTransform()->GetPosition());
           else
             LayDown(ent);
         });
}

void LifeLikeDragResultHandler::Release(const EntityDropContext& dropContext, const rt::RayHit& hitInfo) const {
  const rt::Ref<SWEntity>& ent = dropContext.Entity;
  const auto conf = FindMoveConf<EntityDragConfBase>(ent);
  if (!conf || !conf->releasable) return;
  const float offset = EntityExtensions::GetPlaceOffset(ent, hitInfo) + GetDropDistance(ent);
  // A slot still holds what may not lie on the stage.
  if (EntityMoves::IsHeld(ent) || !DropFrom(ent, StandOff(hitInfo, offset))) GoBack(dropContext);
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
