#include "scene-tools/gesture-core/Rotations.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Time.h"
#include "engine/ui/ScreenPoint.h"

namespace GestureCore {

RT_CLASS(Turn, RT_BASES(rt::Behaviour, rt::IPointerDownHandler, rt::IDragHandler, rt::IPointerUpHandler),
         RT_FIELD(TurnDirection), RT_FIELD(TurnShaft), RT_METHOD(InIt));
RT_CLASS(Arc, RT_BASES(rt::Behaviour, rt::IPointerDownHandler, rt::IBeginDragHandler, rt::IDragHandler,
                       rt::IPointerUpHandler));
RT_CLASS(Spin, RT_BASES(rt::Behaviour, rt::IPointerDownHandler, rt::IPointerUpHandler));

namespace {

// A larger step of a turn is the jump between 180 and -180 degrees. It is dropped, and not made up for: existing games
// are tuned to these steps, as they are to where an arc ends.
constexpr float kLargestStep = 100;
constexpr float kGlideStartsAbove = 3, kGlideEndsAt = 0.5f, kGlideKeeps = 0.9f;
constexpr float kRestsAfter = 0.1f;  // seconds
constexpr float kSpinPerPixel = 0.05f;
// A spin loses this much, divided by the length of its last motion, of its speed in each frame.
constexpr float kSpinFriction = 0.08f, kSpinEndsBelow = 0.001f;

float WrapNegative(float angle) { return angle < 0 ? angle + 360 : angle; }

}  // namespace

void Turn::InIt() {
  _isGliding = _isContinue = false;
  _followed.LetGo();
}

void Turn::FindOrigin(const Pointer& pointer) {
  _originPosition =
      rt::WorldToScreenPoint(_camera ? _camera : pointer->GetPressEventCamera(), GetTransform()->GetPosition());
}

void Turn::OnPointerDown(const Pointer& pointer) {
  const rt::Ref self(this);
  EndLostPress();
  if (IsDestroyed() || !_followed.Take(pointer)) return;
  FindOrigin(pointer);
  _isGliding = false;
  _disAngle = _restTime = 0;
  _previousDragPosition = pointer->position;
  RaiseDown();
}

void Turn::OnDrag(const Pointer& pointer) {
  if (!_followed.Is(pointer)) return;
  if (_isSynchronizeCamera) FindOrigin(pointer);
  const rt::Vector2 to = pointer->position, from = std::exchange(_previousDragPosition, to);
  // The centre itself has no angle.
  if (from == _originPosition || to == _originPosition) {
    _disAngle = 0;
    return;
  }
  _disAngle = Arc::GetAngle180(to, _originPosition) - Arc::GetAngle180(from, _originPosition);
  if (IsStepAccepted()) ApplyStep();
}

void Turn::OnPointerUp(const Pointer& pointer) {
  if (_followed.Is(pointer)) Release();
}

void Turn::OnPaused(bool paused) {
  if (!paused && _followed) Release();
}

void Turn::Release() {
  _followed.LetGo();
  _isGliding = _isContinue && IsActiveAndEnabled() && _restTime < kRestsAfter && IsStepAccepted() &&
               std::abs(_disAngle) > kGlideStartsAbove;
  RaiseDragEnd();
}

void Turn::EndLostPress() {
  if (!_followed.IsLost()) return;
  _disAngle = 0;
  Release();
}

void Turn::OnFrame() {
  EndLostPress();
  _restTime = _followed.GetMotion() == rt::Vector2() ? _restTime + rt::Time::GetUnscaledDeltaTime() : 0;
  _isGliding = _isGliding && std::abs(_disAngle) > kGlideEndsAt;
  if (!_isGliding) return;
  _disAngle *= kGlideKeeps;
  ApplyStep();
}

bool Turn::IsStepAccepted() const {
  using enum TurnDirectionType;
  return std::abs(_disAngle) < kLargestStep && (TurnDirection == 无方向 || (TurnDirection == 顺时针 && _disAngle < 0) ||
                                                (TurnDirection == 逆时针 && _disAngle > 0));
}

void Turn::ApplyStep() {
  using enum TurnShaftType;
  const rt::Vector3 axis{float(TurnShaft == x轴), float(TurnShaft == y轴), float(TurnShaft == z轴)};
  GetTransform()->Rotate(axis * (float(_dir) * _disAngle));
  RaiseUpdate(_disAngle);
}

rt::Vector2 Arc::GetCenterPoint(rt::Vector2 p1, rt::Vector2 p2, rt::Vector2 p3) {
  const rt::Vector2 u = p2 - p1, v = p3 - p1;
  const float su = p2.SqrMagnitude() - p1.SqrMagnitude(), sv = p3.SqrMagnitude() - p1.SqrMagnitude();
  return rt::Vector2{u.y * sv - v.y * su, v.x * su - u.x * sv} / (2 * (u.y * v.x - u.x * v.y));
}

float Arc::GetAngle180(rt::Vector2 from, rt::Vector2 to) {
  return std::atan2(to.y - from.y, to.x - from.x) * 180 / rt::kPi;
}
float Arc::GetAngle360(rt::Vector2 from, rt::Vector2 to) { return WrapNegative(GetAngle180(from, to)); }

rt::Vector2 Arc::GetCirclePoint(rt::Vector2 center, float radius, float angle) {
  return center + rt::Vector2{std::cos(angle * rt::kDegToRad), std::sin(angle * rt::kDegToRad)} * radius;
}

void Arc::Measure(const Marker& point1, const Marker& point2, const Marker& point3,
                  const rt::Ref<rt::Camera>& uiCamera) {
  const rt::Vector2 start = point1->GetAnchoredPosition(), end = point3->GetAnchoredPosition();
  const rt::Vector2 center = GetCenterPoint(start, point2->GetAnchoredPosition(), end);
  _hasArc = std::isfinite(center.x + center.y);
  if (!_hasArc) return rt::LogError("The three markers of an arc lie on one line: " + GetName(), this);
  _uiCamera = uiCamera;
  _centerPoint = center;
  _radius = rt::Distance(center, start);
  _minAngle = GetAngle360(center, start);
  _maxAngle = GetAngle360(center, end);
  _totalMoveAngle = WrapNegative(_maxAngle - _minAngle);
}

float Arc::GetCurrentAngle(rt::Vector2 screenPoint) const {
  const rt::Ref<rt::Transform> parent = GetTransform()->GetParent();
  const auto local = parent ? rt::ScreenPointToLocalPoint(*parent, screenPoint, _uiCamera) : std::nullopt;
  return local ? GetAngle360(_centerPoint, *local) : _prevAngle;
}

void Arc::OnPointerDown(const Pointer& pointer) {
  if (_followed.Take(pointer)) _prevAngle = GetCurrentAngle(pointer->position);
  RaiseDown(pointer);
}

void Arc::OnDrag(const Pointer& pointer) {
  if (!_hasArc || !_followed.Is(pointer)) return;
  const float angle = GetCurrentAngle(pointer->position);
  const bool isClockwise = std::sin((angle - _prevAngle) * rt::kDegToRad) < 0;
  if (_direction == (isClockwise ? Direction::逆时针 : Direction::顺时针)) return;
  const rt::Ref self(this);
  UpdatePosition(angle - std::exchange(_prevAngle, angle));
  RaiseDrag(pointer);
}

float Arc::KeepOnArc(float angle) const {
  if (_minAngle <= _maxAngle) return std::clamp(angle, _minAngle, _maxAngle);
  // The arc passes 0 degrees.
  if ((angle >= _minAngle && angle <= 360) || (angle >= 0 && angle <= _maxAngle)) return angle;
  return std::abs(angle - _minAngle) < std::abs(angle - _maxAngle) ? _minAngle : _maxAngle;
}

void Arc::UpdatePosition(float addAngle) {
  const float sum = _controlAngle + addAngle;
  if (!_hasArc || !std::isfinite(sum)) return;
  const rt::Ref self(this);
  const float angle = _controlAngle = KeepOnArc(WrapNegative(sum > 360 ? sum - 360 : sum));
  RaiseAngle(angle);
  if (!IsDestroyed()) RaiseProgress(WrapNegative(angle - _minAngle) / _totalMoveAngle);
  if (!IsDestroyed()) Place();
}

void Arc::PlaceAtProgress(float progress) {
  const float angle = _minAngle + _totalMoveAngle * progress;
  if (!_hasArc || !std::isfinite(angle)) return;
  _controlAngle = angle;
  Place();
}

void Arc::Place() {
  rt::RectTransform::Of(*GetSceneObject()).SetAnchoredPosition(GetCirclePoint(_centerPoint, _radius, _controlAngle));
}

void Spin::OnPointerDown(const Pointer& pointer) {
  if (!_followed.Take(pointer)) return;
  _motion = {};
  _isRotating = true;
}

void Spin::OnPointerUp(const Pointer& pointer) {
  if (_followed.Is(pointer)) _followed.LetGo();
}

void Spin::OnFrame() {
  if (!_isRotating) return;
  if (_followed) {
    const rt::Vector2 motion = _followed.GetMotion() * kSpinPerPixel;
    if (_rotateDirection != RotateDirection::上下) _motion.x = -motion.x;
    if (_rotateDirection != RotateDirection::左右) _motion.y = motion.y;
    _dampingSpeed = _speed;
  } else {
    _dampingSpeed *= 1 - kSpinFriction / std::max(_motion.Magnitude(), kSpinFriction);
  }
  _isRotating = std::abs(_dampingSpeed) >= kSpinEndsBelow;
  const rt::Vector3 step = rt::Vector3{_motion.y, _motion.x, 0} * _dampingSpeed;
  RaiseUpdate(step);
  if (!IsDestroyed()) GetTransform()->Rotate(step, rt::Space::World);
}

}  // namespace GestureCore
