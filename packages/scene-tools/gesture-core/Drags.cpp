#include "scene-tools/gesture-core/Drags.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/ui/Canvas.h"

namespace GestureCore {

RT_CLASS(PointerDrag,
         RT_BASES(rt::Behaviour, rt::IPointerDownHandler, rt::IPointerUpHandler, rt::IDragHandler,
                  rt::IBeginDragHandler),
         RT_METHOD(CancelEvent));
RT_CLASS(CanvasDrag, RT_BASES(PointerDrag));
RT_CLASS(PlaneDrag, RT_BASES(PointerDrag));

void PointerDrag::OnPointerDown(const Pointer& pointer) {
  if (!pointer) return;
  const rt::Ref self(this);
  EndLostPress();
  if (IsDestroyed() || !_followed.Take(pointer)) return;
  Raise(DragMoment::Offset);
  if (IsDestroyed()) return;
  if (!IsOffset) {
    if (auto grabbed = FindWorldPoint(pointer->position)) InitOffset = GetTransform()->GetPosition() - *grabbed;
  }
  Move(pointer);
  Raise(DragMoment::Down);
}

void PointerDrag::Step(const Pointer& pointer, DragMoment moment) {
  if (!_followed.Is(pointer)) return;
  Move(pointer);
  Raise(moment);
}

void PointerDrag::Move(const Pointer& pointer) {
  _pointer = pointer;
  if (!IsUpdatePosition) return;
  const auto point = FindWorldPoint(IsOffset ? pointer->position + Offset : pointer->position);
  if (!point) return;
  PlaceAt(*GetTransform(), GetTarget(IsOffset ? *point : *point + InitOffset));
  LimitPosition();
}

void PointerDrag::LimitPosition() {
  if (!_limit.IsOn()) return;
  const rt::Vector3 onScreen = WorldPointToScreen(GetTransform()->GetPosition());
  PlaceAt(*GetTransform(), GetLimitedTarget(_limit.Clamp(onScreen, AreaLimitCamera)));
}

void PointerDrag::OnPointerUp(const Pointer& pointer) {
  if (!_followed.Is(pointer)) return;
  // What was hidden under the finger is not clicked.
  if (!pointer->dragging && pointer->eligibleForClick && IsActiveAndEnabled() && IsClickWanted())
    End(DragMoment::Click);
  else
    Up();
}

void PointerDrag::End(DragMoment moment) {
  _followed.LetGo();
  Raise(moment);
}

void PointerDrag::EndLostPress() {
  if (_followed.IsLost()) Up();
}

void PointerDrag::OnPaused(bool paused) {
  if (!paused && _followed && _pointer) OnPointerUp(Pointer(_pointer));
}

void PointerDrag::CircleLimit(rt::Vector3 center, float radius) {
  const rt::Vector3 position = GetTransform()->GetPosition();
  const float distance = rt::Distance(position, center);
  if (distance > radius) PlaceAt(*GetTransform(), rt::Lerp(center, position, radius / distance));
}

std::array<rt::Vector3, 8> PointerDrag::GetBoxPoints(const rt::Ref<rt::BoxCollider>& box) {
  return GestureCore::GetBoxPoints(box);
}

void CanvasDrag::SetCanvas(const rt::Ref<rt::Canvas>& canvas) {
  _canvas = canvas;
  if (canvas && canvas->GetWorldCamera()) AreaLimitCamera = canvas->GetWorldCamera();
}

rt::Ref<rt::Canvas> CanvasDrag::FindCanvas() const {
  return _canvas ? _canvas : GetComponentInParent<rt::Canvas>(true);
}

rt::Vector3 CanvasDrag::WorldPointToScreen(rt::Vector3 point) {
  const rt::Ref<rt::Camera> camera = FindCanvas()->GetEventCamera();
  return camera ? camera->WorldToScreenPoint(point) : point;
}

rt::Vector3 CanvasDrag::ScreenPointToWorld(rt::Vector3 point) {
  const rt::Ref<rt::Canvas> canvas = FindCanvas();
  if (const rt::Ref<rt::Camera> camera = canvas->GetEventCamera()) return camera->ScreenToWorldPoint(point);
  const rt::Vector2 pixel = canvas->PixelAdjustPoint(point.XY());
  return {pixel.x, pixel.y, 0};
}

std::optional<rt::Vector3> CanvasDrag::FindWorldPoint(rt::Vector2 screenPoint) {
  const rt::Ref<rt::Canvas> canvas = FindCanvas();
  if (!canvas) return std::nullopt;
  const rt::Ref<rt::Camera> camera = canvas->GetEventCamera();
  const rt::Vector3 point{screenPoint.x, screenPoint.y, 0};
  if (!camera) return ScreenPointToWorld(point);
  if (!AreaLimitCamera) AreaLimitCamera = camera;
  const rt::Ray ray = camera->ScreenPointToRay(point);
  float distance;
  if (!rt::Plane::Through(canvas->GetTransform()->GetForward(), GetTransform()->GetPosition()).Raycast(ray, distance))
    return std::nullopt;
  return ray.GetPoint(distance);
}

rt::Vector3 CanvasDrag::GetTarget(rt::Vector3 wanted) const {
  using enum GestureCore::LimitShaft;
  const rt::Vector3 present = GetTransform()->GetPosition();
  const auto& plane = FindCanvas()->GetTransform();
  const rt::Vector3 way = plane->InverseTransformVector(wanted - present);
  return present + plane->TransformVector(LockAxes(LimitShaft == X ? XZ : LimitShaft == Y ? YZ : Z, {}, way));
}

rt::Vector3 CanvasDrag::GetLimitedTarget(rt::Vector3 screenPoint) {
  return FindWorldPoint(screenPoint.XY()).value_or(GetTransform()->GetPosition());
}

bool PlaneDrag::IsRayCorrect(rt::Vector2 screenPoint) {
  if (!_camera) {
    rt::LogError(
        "相机为空！可能是预制体或者场景里的物体静态挂上了该组件未初始化导致，也可能是使用了Camera.main进行传值导致",
        this);
    _camera = rt::Camera::GetMain();
    if (!_camera) return false;
    if (!AreaLimitCamera) AreaLimitCamera = _camera;
  }
  _ray = _camera->ScreenPointToRay({screenPoint.x, screenPoint.y, 0});
  return _plane.Raycast(_ray, _distance) && _distance <= _maxDistance;
}

std::optional<rt::Vector3> PlaneDrag::FindWorldPoint(rt::Vector2 screenPoint) {
  if (!IsRayCorrect(screenPoint)) return std::nullopt;
  return _ray.GetPoint(_distance);
}

rt::Vector3 PlaneDrag::GetTarget(rt::Vector3 wanted) const {
  return LockAxes(LimitShaft, GetTransform()->GetPosition(), wanted + _3dOffset);
}

rt::Vector3 PlaneDrag::GetLimitedTarget(rt::Vector3 screenPoint) {
  return MoveOnPlane(GetTransform()->GetPosition(), _plane.normal, LimitShaft, screenPoint, *_camera);
}

}  // namespace GestureCore
