#include "scene-tools/scene-helpers/SmallComponents.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Describe.h"
#include "engine/device/Input.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Transform.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "scene-tools/ks-math/VectorMath.h"

namespace App::Main {

using ::Kestrum::Nimbo::Math::VectorMath;
using rt::Quaternion;
using rt::Vector3;

Quaternion QuaternionUtils::Inverse(Quaternion q) { return {-q.x, -q.y, -q.z, q.w}; }

void AutoHide::StartHide() {
  StopHide();
  CallLater({rt::WeakRef(this), &AutoHide::Hide}, Time);
}

// Only the swing itself is known, so whoever moves the object moves its place.
void Floating::MoveTo(Vector3 offset) {
  const auto& transform = GetTransform();
  const auto parent = IsLocalPosition ? nullptr : transform->GetParent();
  if (parent) offset = parent->InverseTransformVector(offset);
  transform->SetLocalPosition(transform->GetLocalPosition() - _offset + offset);
  _offset = offset;
}

void Floating::Stop(bool reset) {
  _state = false;
  if (!reset) return;
  _timer = _xRadian = _yRadian = _zRadian = 0;
  MoveTo({});
}

void Floating::OnFrame() {
  if (!_state) return;
  const float seconds = rt::Time::GetDeltaTime();
  if (_timer < delay) {
    _timer += seconds;
    return;
  }
  auto swing = [&](float amplitude, float speed, float& angle) {
    return amplitude != 0 ? amplitude * std::sin(angle += speed * seconds) : 0;
  };
  MoveTo({swing(_xMoveDis, _xMoveRadian, _xRadian), swing(_yMoveDis, _yMoveRadian, _yRadian),
          swing(_zMoveDis, _zMoveRadian, _zRadian)});
}

Vector3 LookToTarget::SeenFromBody(Vector3 way) const {
  const auto body = pivot->GetParent();
  return (body ? body->InverseTransformVector(way) : way).Normalized();
}

void LookToTarget::OnStarted() {
  if (!pivot) pivot = GetTransform();
  originRotation = pivot->GetLocalRotation() * lastTurn.Inverse();
  if (useCustomOriginRotation) {
    const Quaternion inverse = Quaternion::Euler(customOriginRotation).Inverse();
    horizontalAxis = inverse * SeenFromBody(Vector3::Up());
    forward = inverse * SeenFromBody(Vector3::Forward());
    verticalAxis = inverse * SeenFromBody(Vector3::Right());
  }
  lastDirection = originForward = originRotation * forward;
  originHorizontalAxis = originRotation * horizontalAxis;
  originVerticalAxis = originRotation * verticalAxis;
}

// With neither a target nor a camera it rests, and so it does until the first touch.
Vector3 LookToTarget::GetTargetPoint() const {
  if (lookTo && target) return target->GetPosition();
  const rt::Vector2 pointer = rt::Input::GetMousePosition();
  if (!lookTo || !mouseCamera || pointer == rt::Vector2()) {
    const auto body = pivot->GetParent();
    return pivot->GetPosition() + (body ? body->TransformVector(originForward).Normalized() : originForward);
  }
  const float distance = rt::Distance(pivot->GetPosition(), mouseCamera->GetTransform()->GetPosition());
  return mouseCamera->ScreenToWorldPoint({pointer.x, pointer.y, distance * mouseCameraZOffset});
}

void LookToTarget::OnLateFrame() {
  if (!pivot) return;
  const Vector3 wanted = Limit(SeenFromBody(GetTargetPoint() - pivot->GetPosition()));
  lastDirection = rt::Slerp(lastDirection, wanted.Normalized(), rotateSpeed);
  Turn(lastDirection.Normalized());
}

Vector3 LookToTarget::Limit(Vector3 direction) const {
  auto within = [](float angle, float limit) { return std::max(-limit, std::min(angle, limit)); };
  const float sideways = VectorMath::GetProjectionAngle(originForward, direction, originHorizontalAxis);
  const Quaternion free = Quaternion::AngleAxis(sideways, originHorizontalAxis);
  const Quaternion limited = Quaternion::AngleAxis(within(sideways, maxHorizontalAngle), originHorizontalAxis);
  const float upwards = VectorMath::GetProjectionAngle(free * originForward, direction, free * originVerticalAxis);
  return Quaternion::AngleAxis(within(upwards, maxVerticalAngle), limited * originVerticalAxis) *
         (limited * originForward);
}

void LookToTarget::Turn(Vector3 direction) {
  const float sideways = VectorMath::GetProjectionAngle(originForward, direction, originHorizontalAxis);
  const Quaternion turned = Quaternion::AngleAxis(sideways, originHorizontalAxis);
  const float upwards = VectorMath::GetProjectionAngle(turned * originForward, direction, turned * originVerticalAxis);
  lastTurn = Quaternion::AngleAxis(sideways, horizontalAxis) * Quaternion::AngleAxis(upwards, verticalAxis);
  pivot->SetLocalRotation(originRotation * lastTurn);
}

#define AUTHORED(field) RT_FIELD(field).Hidden().With(rt::Serialized)
RT_CLASS(UIExporter, RT_BASES(rt::Component));
RT_CLASS(PrefabTracer, RT_BASES(rt::Component), RT_FIELD(GUID));
RT_CLASS(AutoDestroy, RT_BASES(rt::Behaviour), AUTHORED(_time));
RT_CLASS(AutoHide, RT_BASES(rt::Behaviour), RT_FIELD(Time), RT_METHOD(StartHide), RT_METHOD(StopHide), RT_METHOD(Hide));
RT_CLASS(Floating, RT_BASES(rt::Behaviour), AUTHORED(_xMoveDis), AUTHORED(_xMoveRadian), AUTHORED(_xRadian),
         AUTHORED(_yMoveDis), AUTHORED(_yMoveRadian), AUTHORED(_yRadian), AUTHORED(_zMoveDis), AUTHORED(_zMoveRadian),
         AUTHORED(_zRadian), AUTHORED(_offset), RT_FIELD(IsLocalPosition), RT_FIELD(delay), RT_METHOD(Play),
         RT_METHOD(Stop));
RT_CLASS(LookToTarget, RT_BASES(rt::Behaviour), RT_FIELD(target), RT_FIELD(pivot), RT_FIELD(lookTo),
         RT_FIELD(mouseCamera), RT_FIELD(mouseCameraZOffset), RT_FIELD(rotateSpeed), RT_FIELD(maxHorizontalAngle),
         RT_FIELD(maxVerticalAngle), RT_FIELD(useCustomOriginRotation), RT_FIELD(customOriginRotation),
         RT_FIELD(forward), RT_FIELD(horizontalAxis), RT_FIELD(verticalAxis), AUTHORED(lastTurn));
RT_CLASS(CanvasRaycastFilter, RT_BASES(rt::Component, rt::ICanvasRaycastFilter));
RT_CLASS(PlayableNotifier, RT_BASES(rt::Component, rt::NotificationReceiver));
RT_CLASS(AnimatorStateMachineBehaviour, RT_BASES(rt::StateMachineBehaviour));

}  // namespace App::Main
