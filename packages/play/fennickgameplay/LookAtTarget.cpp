#include "play/fennickgameplay/LookAtTarget.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Input.h"
#include "engine/render/Gizmos.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "rendering/corvane/debug/GizmosHelper.h"

namespace Kestrum::GamePlay {

using rt::Quaternion;
using rt::Vector3;

namespace {
// Without a width or a height it has no axes.
bool ShowsItsRotation(const rt::Transform& pivot) {
  return pivot.GetLocalScale().x != 0 && pivot.GetLocalScale().y != 0;
}
}  // namespace

void LookAtTarget::SetDelayFrame(int32_t steps) {
  _frameCount = _delayFrame = std::max(steps, 0);
  _delayBuffer.clear();
}

Vector3 LookAtTarget::GetTargetPos() const {
  if (LookMode == LookType::Object) return Target->GetPosition();
  const rt::Vector2 pointer = rt::Input::GetMousePosition();
  if (pointer == rt::Vector2()) return Pivot->GetPosition();  // Nobody has touched the screen yet.
  return MouseCamera->ScreenToWorldPoint({pointer.x, pointer.y, CameraDepth});
}

rt::Matrix4x4 LookAtTarget::GetObjectToVirtual() const {
  auto getAxis = [&](Vector3 authored, Vector3 own) {
    if (!IndirectlyVirtualSpace) return authored.Normalized();
    return ReferenceSpace ? ReferenceSpace->InverseTransformDirection(Pivot->TransformDirection(own)) : own;
  };
  const Vector3 forward = getAxis(VirtualForward, Vector3::Forward()), up = getAxis(VirtualUp, Vector3::Up()),
                right = Cross(up, forward);
  return {{right.x, right.y, right.z, 0, up.x, up.y, up.z, 0, forward.x, forward.y, forward.z, 0, 0, 0, 0, 1}};
}

void LookAtTarget::OnDataModify() {
  if (!ShowsItsRotation(*Pivot))
    throw rt::InvalidOperationException("无法获取" + Pivot->GetSceneObject()->GetName() + "旋转信息,缩放不能为0");
  const Quaternion present = Pivot->GetLocalRotation();
  if (present != _shown) _initRotation = present;
  _objectToVirtual = GetObjectToVirtual().GetRotation();
  // The pivot's own axes count as they are at rest.
  if (IndirectlyVirtualSpace) _objectToVirtual = *_objectToVirtual * Inverse(present) * _initRotation;
  SetDelayFrame(_delayFrame);
}

void LookAtTarget::DoFadeIn(bool restart) {
  SetEnabled(true);
  _localRotation = Pivot->GetLocalRotation();
  if (restart) _weight = 0;
  _isStopping = false;
}

void LookAtTarget::OnCreated() {
  if (Pivot) _localRotation = Pivot->GetLocalRotation();
}

void LookAtTarget::OnStarted() {
  if (!CheckValid()) rt::LogWarning(GetSceneObject()->GetName() + ":未正确配置信息!");
  if (Pivot) TakeRest();
}

void LookAtTarget::TakeRest() {
  // Code that has added the component has named the pivot only since.
  if (_weight == 0) OnCreated();
  // A copy's pivot may have come as the original had turned it.
  if (Pivot->GetLocalRotation() == _shown) Pivot->SetLocalRotation(_initRotation);
  OnDataModify();
}

void LookAtTarget::OnFrame() {
  if (Mode == UpdateMode::Update) Rotate(rt::Time::GetDeltaTime());
}

void LookAtTarget::OnPhysicsStep() {
  if (Mode == UpdateMode::Fixed) Rotate(rt::Time::GetDeltaTime());
}

void LookAtTarget::OnLateFrame() {
  if (Mode == UpdateMode::Late) Rotate(rt::Time::GetDeltaTime());
  if (ShowGizmos && rt::Gizmos::Get().isShown && CheckValid()) DrawGizmos();
}

void LookAtTarget::Rotate(float deltaTime) {
  if (IndirectlyVirtualSpace && !ReferenceSpace) throw rt::NullReferenceException("ReferenceSpace is null");
  if (!CheckValid()) return;
  if (!_objectToVirtual) {
    // The pivot was named, or grew out of nothing, only after the start.
    if (!ShowsItsRotation(*Pivot)) return;
    TakeRest();
  }
  _delayBuffer.push_back(GetTargetPos());
  if (_frameCount > 0) {
    --_frameCount;
    return;
  }
  const Vector3 target = _delayBuffer.front();
  _delayBuffer.pop_front();
  _weight = rt::Clamp01(_weight + (_isStopping ? -deltaTime : deltaTime) / (_fadeInOutTime + 1e-6f));
  Pivot->SetLocalRotation(rt::Lerp(Pivot->GetLocalRotation(), _localRotation, _weight));
  _shown = Pivot->GetLocalRotation();
  if (const auto goal = FindGoal(target)) _localRotation = Approach(*goal, _rotateSpeed * deltaTime);
  if (_isStopping && _weight == 0) SetEnabled(false);
}

std::optional<Quaternion> LookAtTarget::FindGoal(Vector3 target) const {
  if (!Look) return AutoRotateBack ? std::optional(_initRotation) : std::nullopt;
  const auto parent = Pivot->GetParent();
  const rt::Matrix4x4 toParent = parent ? parent->GetWorldToLocalMatrix() : rt::Matrix4x4::Identity();
  const Vector3 way = target - Pivot->GetPosition();
  Vector3 forward = toParent.MultiplyVector(way).Normalized();
  if (forward == Vector3()) return std::nullopt;

  const Vector3 polar = SPolar::FromDecare(*_objectToVirtual * (Inverse(_initRotation) * forward));
  const float turn = NormalizeRad(polar.y - rt::kPi / 2), maxTurn = _maxHorizontalAngle * rt::kDegToRad,
              maxTilt = _maxVerticalAngle * rt::kDegToRad;
  if (std::abs(turn) > maxTurn || std::abs(polar.z) > maxTilt || way.SqrMagnitude() > _maxDistance * _maxDistance) {
    if (AutoRotateBack) return _initRotation;
    auto limit = [](float angle, float most) { return std::abs(angle) > most ? std::copysign(most, angle) : angle; };
    forward =
        _initRotation * (Inverse(*_objectToVirtual) *
                         SPolar::ToDecare({polar.x, limit(turn, maxTurn) + rt::kPi / 2, limit(polar.z, maxTilt)}));
  }
  const Vector3 up = toParent.GetColumn(1).XYZ();
  const bool isUpright = Cross(up.Normalized(), forward).SqrMagnitude() < 1e-12f;
  return (isUpright ? Quaternion::Identity() : Quaternion::LookRotation(forward, up)) * *_objectToVirtual;
}

Quaternion LookAtTarget::Approach(Quaternion goal, float step) const {
  if (IgnoreSpeed) return goal;
  if (Slerp) return rt::Slerp(_localRotation, goal, rt::Clamp01(step));
  const Quaternion missing = Subtract(goal, _localRotation);
  const Vector3 angles = missing.GetEulerAngles();
  const Vector3 degrees{NormalizeDeg(angles.x), NormalizeDeg(angles.y), NormalizeDeg(angles.z)};
  const Quaternion next = Quaternion::Euler(rt::MoveTowards({}, degrees, step)) * _localRotation;
  return rt::Dot(Subtract(goal, next), missing) < 0 ? goal : next;
}

void LookAtTarget::DrawGizmos() const {
  rt::Gizmos& gizmos = rt::Gizmos::Get();
  const Vector3 middle = Pivot->GetPosition();
  const rt::Matrix4x4 axes = Pivot->GetLocalToWorldMatrix() * GetObjectToVirtual().Inverse();
  for (int axis = 0; axis < 3; ++axis) {
    gizmos.color = {float(axis == 0), float(axis == 1), float(axis == 2), 1};
    gizmos.DrawLine(middle, middle + axes.GetColumn(axis).XYZ().Normalized() * 5);
  }
  Corvane::GizmosHelper::DrawSphere(middle, _maxDistance, {1, 1, 0, 1});
  if (LookMode == LookType::Screen) Corvane::GizmosHelper::DrawSphere(GetTargetPos(), 0.125f, {1, 0, 0, 1});
}

RT_CLASS(LookAtTarget, RT_BASES(rt::Behaviour), RT_FIELD(Pivot), RT_FIELD(LookMode), RT_FIELD(Target),
         RT_FIELD(MouseCamera), RT_FIELD(CameraDepth), RT_FIELD(Look), RT_FIELD(Sync), RT_FIELD(IndirectlyVirtualSpace),
         RT_FIELD(ReferenceSpace), RT_FIELD(VirtualForward), RT_FIELD(VirtualUp), RT_FIELD(_fadeInOutTime),
         RT_FIELD(_maxHorizontalAngle), RT_FIELD(_maxVerticalAngle), RT_FIELD(_maxDistance), RT_FIELD(_rotateSpeed),
         RT_FIELD(IgnoreSpeed), RT_FIELD(Slerp), RT_FIELD(AutoRotateBack), RT_FIELD(Mode), RT_FIELD(_delayFrame),
         RT_FIELD(ShowGizmos), RT_FIELD(_initRotation).Hidden().With(rt::Serialized),
         RT_FIELD(_shown).Hidden().With(rt::Serialized));

}  // namespace Kestrum::GamePlay
