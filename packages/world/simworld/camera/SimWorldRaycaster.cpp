#include "world/simworld/camera/SimWorldRaycaster.h"

#include "engine/core/Describe.h"
#include "engine/device/Displays.h"
#include "engine/device/Screen.h"
#include "engine/render/Camera.h"
#include "engine/tasks/Pools.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/camera/RaycastUtil.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/settings/PhysicsSettings.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(SimWorldRaycaster, RT_BASES(rt::BaseRaycaster));

rt::Ref<rt::Camera> SimWorldRaycaster::GetEventCamera() const {
  if (!_cam) _cam = GetComponent<rt::Camera>();
  return _cam ? _cam : rt::Camera::GetMain();
}

rt::Vector3 SimWorldRaycaster::RelativeMouseAtScaled(rt::Vector2 position) {
  const rt::Displays& displays = rt::Displays::Get();
  const rt::Vector2Int drawn = displays.GetRenderingSize(), system = displays.GetSystemSize();
  if (drawn == system) return displays.RelativeMouseAt(position);

  // In full screen the picture keeps its proportions, with bars at two of its sides.
  const rt::Screen& screen = rt::Screen::Get();
  const rt::Vector2 size{float(drawn.x), float(drawn.y)}, panel{float(system.x), float(system.y)};
  rt::Vector2 area = size, bar;
  if (screen.isFullScreen) {
    if (size.x / size.y * panel.y < panel.x)
      area.x = panel.x / panel.y * size.y;
    else
      area.y = size.x / (panel.x / panel.y);
    bar = (area - size) * 0.5f;
  }
  const bool isOutside = position.x > area.x - bar.x || position.x < -bar.x || position.y < -bar.y ||
                         position.y > area.y - bar.y;
  if (isOutside) {
    rt::Vector2 place = position - (size - panel) * 0.5f;
    if (screen.isFullScreen)
      place = {(position.x + bar.x) * panel.x / area.x, (position.y + bar.y) * panel.y / area.y};
    // The main panel has the index 0.
    if (const rt::Vector3 other = displays.RelativeMouseAt(place); other.z != 0) return other;
  }
  return {position.x, position.y, 0};
}

std::optional<SimWorldRaycaster::Aim> SimWorldRaycaster::ComputeRayAndDistance(rt::Vector2 position) const {
  const rt::Ref<rt::Camera> camera = GetEventCamera();
  if (!camera || !camera->IsActiveAndEnabled()) return {};
  Aim aim;
  const rt::Vector3 place = RelativeMouseAtScaled(position);
  if (place.SqrMagnitude() >= 1e-10f) {
    position = {place.x, place.y};
    aim.displayIndex = int(place.z);
    if (aim.displayIndex != camera->targetDisplay) return {};
  }
  if (!camera->GetPixelRect().Contains(position)) return {};
  aim.ray = camera->ScreenPointToRay({position.x, position.y, 0});
  return aim;
}

void SimWorldRaycaster::Raycast(const rt::Ref<rt::PointerEventData>& eventData,
                                std::vector<rt::RaycastResult>& resultAppendList) {
  // The scene may outlive its world for a moment, whose settings must not come back with it.
  if (SimWorldMan::GetState() == LifeCycleState::NotInitialized) return;
  const std::optional<Aim> aim = ComputeRayAndDistance(eventData->position);
  if (!aim) return;
  rt::RaycastResult result;
  rt::RayHit hit;
  rt::PooledList<RaycastUtil::RaycastResult> found;
  RaycastUtil::CastByPriorityAll(aim->ray, *found);
  if (!found->empty()) {
    // Who stands on a mat is touched before it, though the mat's region reaches up around him.
    const rt::Ref<SWEntity> first = found->front().Entity;
    const auto stander = std::ranges::find_if(*found, [&](const RaycastUtil::RaycastResult& other) {
      return EntityExtensions::GetParentId(other.Entity) == first->GetInstanceId() &&
             !other.Entity->GetTransform()->IsChildOf(first->GetTransform());
    });
    const RaycastUtil::RaycastResult& touched = stander == found->end() ? found->front() : *stander;
    result.object = touched.Entity->GetSceneObject();
    hit = touched.HitInfo;
  } else if (auto other = rt::Physics::Raycast(aim->ray)) {
    result.object = other->collider->GetSceneObject();
    hit = *other;
  } else {
    return;
  }
  result.module = this;
  result.distance = hit.distance;
  result.worldPosition = hit.point;
  result.worldNormal = hit.normal;
  result.screenPosition = eventData->position;
  result.displayIndex = aim->displayIndex;
  result.index = int(resultAppendList.size());
  resultAppendList.push_back(std::move(result));
}

}  // namespace Kestrum::Nimbo::SimWorld
