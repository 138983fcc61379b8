/*
 * Turns the pointer events of the input module into steps of the camera over the floor. A press
 * fixes a floor point, and each drag measures how far the camera still has to go to bring that
 * point back under the finger. This remaining way is shared state: drags overwrite it, a glide
 * adds to it, and Go moves the camera and takes the same step off it. Speeds and fractions are
 * scaled by CountFrames, so that the movement hardly depends on the frame rate.
 */
#include "world/simworld/camera/CameraMovers.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/tasks/Time.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/camera/PlaneUtil.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(BaseCameraMover, RT_BASES(rt::Behaviour, IFallbackInputHandler), RT_FIELD(inputModule));
RT_CLASS(FloorBasedCameraMover, RT_BASES(BaseCameraMover), RT_FIELD(movableAxes), RT_FIELD(tweenMethod),
         RT_FIELD(followMode), RT_FIELD(lerpIntensity), RT_FIELD(attenuation), RT_FIELD(floor));
RT_CLASS(CameraMovingSignal, RT_FIELD(PointerId), RT_FIELD(IsMoving));
RT_CLASS(CameraMovingProcessor, RT_BASES(IProcessor));

namespace {

// Returns how many frames of a sixtieth of a second this one lasts, since what content says of a frame is tuned to those.
// It is never 0.
float CountFrames() { return std::max(60 * rt::Time::GetUnscaledDeltaTime(), 0.25f); }

}  // namespace

CameraMovingProcessor::CameraMovingProcessor() {
  Quillfox::SignalBus::Constraint(CameraMovingSignal::TOPIC, rt::TypeOf<CameraMovingSignal>(), true);
}

void BaseCameraMover::OnEnabled() { inputModule->RegisterFallbackIputHandler(rt::Ref<IFallbackInputHandler>(this)); }

void BaseCameraMover::OnDisabled() {
  if (!inputModule.IsNull()) inputModule->RemoveFallbackIputHandler(rt::Ref<IFallbackInputHandler>(this));
}

void FloorBasedCameraMover::OnDisabled() {
  BaseCameraMover::OnDisabled();
  // A drag that is cut off here must leave nothing behind, or the camera would go on moving when
  // it is enabled again.
  _dragStart = {};
  _inertia = _wayLeft = {};
  _dragging = false;
}

std::optional<rt::Vector3> FloorBasedCameraMover::FindFloorPoint(const Data& eventData) const {
  const rt::Ray ray = _cam->ScreenPointToRay({eventData->position.x, eventData->position.y, 0});
  // Just below the horizon a finger's width is hundreds of units of floor.
  constexpr float kFlattest = 0.1f;
  const float distance = PlaneUtil::GetDistanceToPlane(ray, floor);
  // A ray along the floor has an infinite distance, which passes the first test and is caught by
  // the second. With a direction of length 1, a camera 10 units up reaches at most 10 / 0.1 = 100
  // units along the ray.
  if (distance < 0 || std::abs(rt::Dot(ray.direction, floor->GetUp())) < kFlattest) return {};
  return ray.GetPoint(distance);
}

rt::Vector3 FloorBasedCameraMover::MeasureDrag(const Data& eventData) {
  const std::optional<rt::Vector3> point = FindFloorPoint(eventData);
  if (!point) return {};
  // A press above the horizon has no floor point, so the first one that the drag finds takes its
  // place.
  if (!_dragStart) _dragStart = point;
  // The camera goes against the finger: with the start at x = 2 and the finger now over x = 5, it
  // has to move by -3.
  const rt::Vector3 way = *_dragStart - *point;
  return {movableAxes.x * way.x, movableAxes.y * way.y, movableAxes.z * way.z};
}

void FloorBasedCameraMover::OnPointerDown(const Data& eventData) {
  _dragStart = FindFloorPoint(eventData);
  _inertia = _wayLeft = {};  // a glide ends under the finger
  rt::Log(rt::Format("{0}", _dragStart.value_or(rt::Vector3())), this);
}

void FloorBasedCameraMover::BeginDrag(const Data& eventData) {
  _dragging = true;
  // Kept after the release, so that CheckIsMoving can still match the pointer during a glide.
  _pointerId = eventData->pointerId;
  rt::Log(rt::Format("{0}", _dragStart.value_or(rt::Vector3())), this);
}

void FloorBasedCameraMover::OnDrag(const Data& eventData) {
  const rt::Vector3 way = MeasureDrag(eventData);
  // What the camera had yet to go is not the finger's doing and is taken off. With 0.5 left before
  // and 0.8 now, in a frame that counts as 2, the speed is 0.3 / 2 = 0.15.
  _speed = (way - std::exchange(_wayLeft, way)) / CountFrames();
  _dragFrame = rt::Time::GetFrameCount();
  if (followMode == FollowMode::Immediate) Go(_wayLeft);
}

void FloorBasedCameraMover::EndDrag(const Data& eventData) {
  _dragging = false;
  // Without inertia the way left stays, and OnFrame covers the rest of it when following by Lerp.
  if (tweenMethod != TweenMethod::Inertia) return;
  _inertia = (MeasureDrag(eventData) - std::exchange(_wayLeft, {})) / CountFrames();
  // A finger that goes up where it was last may have been fast until then.
  constexpr int kFramesBetweenMoves = 3;
  // After a last drag in frame 100, a release in frame 103 can still take over its speed; one in
  // frame 104 counts as a stop.
  const bool hasStopped = rt::Time::GetFrameCount() - _dragFrame > kFramesBetweenMoves;
  if (!hasStopped && _inertia.SqrMagnitude() <= EQUAL_TOLERANCE) _inertia = _speed;
}

bool FloorBasedCameraMover::Glide() {
  if (_dragging || tweenMethod != TweenMethod::Inertia || _inertia.SqrMagnitude() < 1e-10f) return false;
  if (_inertia.SqrMagnitude() <= EQUAL_TOLERANCE) {
    _inertia = {};
    return false;
  }
  // At 30 frames a second CountFrames gives 2, and 0.9 * 0.9 = 0.81 of the speed is left, as after
  // two short frames.
  _inertia *= std::pow(attenuation, CountFrames());
  _wayLeft += _inertia * CountFrames();
  return true;
}

rt::Vector3 FloorBasedCameraMover::GetNextStep() const {
  // An intensity of 0.3 covers 0.3 of the way in one frame and 1 - 0.7 * 0.7 = 0.51 in a double
  // one. The clamp keeps the base from going negative, for which a fractional power is undefined.
  return _wayLeft * (1 - std::pow(1 - rt::Clamp01(lerpIntensity), CountFrames()));
}

void FloorBasedCameraMover::Go(rt::Vector3 step) {
  _cam->GetTransform()->SetPosition(_cam->GetTransform()->GetPosition() + step);
  _wayLeft -= step;
}

void FloorBasedCameraMover::OnFrame() {
  // Glide stands first because it has to run in both modes. Without a glide, Immediate has nothing
  // to do here, since OnDrag has already moved the camera.
  if (Glide() || followMode != FollowMode::Immediate) Go(GetNextStep());
}

bool FloorBasedCameraMover::GetIsMoving() const {
  if (_dragging) return true;
  // This limit is above the one that ends the glide, so the camera counts as still shortly before
  // it stops.
  if (tweenMethod == TweenMethod::Inertia) return _inertia.SqrMagnitude() > MOVE_TOLERANCE;
  if (followMode == FollowMode::Immediate) return false;
  return _wayLeft.SqrMagnitude() >= 1e-10f && (_wayLeft - GetNextStep()).SqrMagnitude() > MOVE_TOLERANCE;
}

}  // namespace Kestrum::Nimbo::SimWorld
