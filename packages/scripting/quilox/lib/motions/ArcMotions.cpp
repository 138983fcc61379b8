/*
 * Moves a transform along a quadratic Bezier arc, and leads a point to an end that may move by
 * letting it chase a second point. The parabola move fixes its start, middle and target in
 * InitValues, and DoGoto then evaluates the curve between them. The arc traveler lays its base and
 * middle point in PlaceWay, but reads the end anew at each step. A random way must be drawn before
 * it is laid, as PlaceWay asks the randomizers for their last values.
 */
#include "scripting/quilox/lib/motions/ArcMotions.h"

#include "scripting/quilox/lib/motions/internal/MotionValues.h"
#include "scripting/quilox/lib/motions/internal/Placement.h"

namespace Quillfox::Lib {

RT_CLASS(IN_MotionTransformParabolaMove, RT_BASES(IN_MotionBase), RT_FIELD(method), RT_FIELD(updateInitValueEverytime),
         RT_FIELD(transform), RT_FIELD(useTransform), RT_FIELD(space),
         RT_FIELD(from).With(IgnoreCodeGenerationAttribute),
         RT_FIELD(fromTransform).With(IgnoreCodeGenerationAttribute), RT_FIELD(to).With(IgnoreCodeGenerationAttribute),
         RT_FIELD(toTransform).With(IgnoreCodeGenerationAttribute), RT_FIELD(moveDir), RT_FIELD(dirMultiplier),
         RT_FIELD(ease));
RT_CLASS(IN_MotionArcTraveler, RT_BASES(IN_MotionBase), RT_FIELD(obj).Formerly("objPoint"), RT_FIELD(midPoint),
         RT_FIELD(endPoint), RT_FIELD(travelFactor), RT_FIELD(distanceFactor), RT_FIELD(randomizeMidPoint),
         RT_FIELD(midRangeRandomizer), RT_FIELD(midDirectionRandomizer));
RT_CLASS(ArcTraveler, RT_BASES(NonStandardLogicUnitContainer), RT_FIELD(_logic).Hidden().With(rt::Serialized),
         RT_FIELD(arcTraveler), RT_FIELD(playOnStart));

rt::Vector3 IN_MotionTransformParabolaMove::BezierCurve(rt::Vector3 start, rt::Vector3 mid, rt::Vector3 end, float t) {
  // The weights sum to 1, so the curve meets `start` at t = 0 and `end` at t = 1, and is only
  // pulled toward `mid`: at t = 0.5 they are 0.25, 0.5 and 0.25. As t is not clamped, an ease that
  // overshoots carries on past the ends.
  return start * ((1 - t) * (1 - t)) + mid * (2 * (1 - t) * t) + end * (t * t);
}

rt::Vector3 IN_MotionTransformParabolaMove::CalcNormalPoint(rt::Vector3 start, rt::Vector3 end, rt::Vector3 direction) {
  // The double cross product removes the part of the direction that runs along the way. For a way
  // of (2,0,0) and a direction of (1,1,0) it gives (0,0,2), then (0,4,0), hence (0,1,0).
  return rt::Cross(rt::Cross(end - start, direction), end - start).Normalized();
}

void IN_MotionTransformParabolaMove::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  InitializeEndsOrTransforms(*this, IN_MotionBase::Method(method), ctx, onlyEssentials);
}

rt::Vector3 IN_MotionTransformParabolaMove::GetVectorValue(const rt::Ref<Vector3Ref>& v3Ref,
                                                           const rt::Ref<TransformRef>& transRef,
                                                           const char* field) const {
  // `space` applies to transforms only; a plain vector is taken as it is and must already be given
  // in that space.
  return useTransform ? GetPosition(*Require(transRef, field), space) : Require(v3Ref, field);
}

void IN_MotionTransformParabolaMove::InitValues() {
  InitFromTos();
  // Comes second, since the middle point is derived from both ends.
  UpdateMidPoint();
}

void IN_MotionTransformParabolaMove::InitFromTos() {
  const rt::Ref<rt::Transform> moved = Require(transform, "transform");
  const bool isFromTo = method == Method::FromTo;
  const rt::Vector3 start = isFromTo ? GetVectorValue(from, fromTransform, "from") : GetPosition(*moved, space);
  // What is thrown from where it stands is `fromTransform` itself, and must be led back to where it stood.
  _originPos = _cache->Begin(moved, start, _timeCore.IsNewRun(), isFromTo || updateInitValueEverytime);
  _targetPos = GetVectorValue(to, toTransform, "to");
}

void IN_MotionTransformParabolaMove::UpdateMidPoint() {
  rt::Vector3 way = _targetPos - _originPos, side = CalcNormalPoint(_originPos, _targetPos, moveDir->GetValue());
  // With ends 10 apart and a multiplier of 0.5, the middle point lies 5 off the straight line, and
  // the arc itself rises 2.5 at its top.
  _midPoint = _originPos + way * 0.5f + side * (way.Magnitude() * dirMultiplier->GetValue());
}

void IN_MotionTransformParabolaMove::DoGoto(float normalizedTime) {
  const rt::Ref<rt::Transform> moved = Require(transform, "transform");
  SetPosition(*moved, space, BezierCurve(_originPos, _midPoint, _targetPos, Eased(ease, normalizedTime)));
  // Passes on the position as read back from the transform, not the computed one.
  _cache->Leave(GetPosition(*moved, space));
}

IN_MotionArcTraveler::IN_MotionArcTraveler() {
  midRangeRandomizer->minInclusive = VRef::Basic::Float(0.2f);
  midRangeRandomizer->maxInclusive = VRef::Basic::Float(0.5f);
  midDirectionRandomizer->minInclusive = VRef::Basic::Vector3({});
  midDirectionRandomizer->maxInclusive = VRef::Basic::Vector3(rt::Vector3::One());
}

void IN_MotionArcTraveler::OnPrewarm() {
  _isEverPrewarmed = true;
  // The draw and the duration found here are kept for later begins, which do not draw again once
  // the flag is set.
  FindWay();
}

void IN_MotionArcTraveler::OnBegin() {
  // What has run since the prewarming may have moved the point.
  if (_isEverPrewarmed && IsFirstRun()) PlaceWay();
  // Under an owner that does not prewarm, the flag stays false, so each begin draws and lays the
  // way anew.
  if (!_isEverPrewarmed) FindWay();
  IN_MotionBase::OnBegin();
}

void IN_MotionArcTraveler::FindWay() {
  const bool isRandom = randomizeMidPoint->GetValue();
  if (isRandom) {
    midRangeRandomizer->Generate();
    midDirectionRandomizer->Generate();
  }
  PlaceWay();
  // A fixed middle point sets no travel duration; while that is still 0, GetDuration falls back to
  // the one of the base.
  if (!isRandom) return;
  // A point that is at its end already has no detour to measure, and takes the plain duration.
  float direct = rt::Distance(endPoint->GetValue(), _basePoint);
  float detour = direct > 0 ? rt::Distance(endPoint->GetValue(), _midPoint) / direct : 0;
  // With 10 for the direct way, 8 from the middle point to the end, a duration of 2 and a factor
  // of 1.5, the run lasts 2 * 0.8 * 1.5 = 2.4.
  _travelDuration = duration->GetValue() * detour * distanceFactor->GetValue();
}

// Lays the way from where the point is now, with the middle point that was drawn last.
void IN_MotionArcTraveler::PlaceWay() {
  // Kept apart from `obj`, because DoGoto writes there and the start would otherwise wander along
  // with the point.
  _basePoint = obj->GetValue();
  if (!randomizeMidPoint->GetValue()) {
    _midPoint = midPoint->GetValue();
    return;
  }
  rt::Vector3 direction = midDirectionRandomizer->GetLastValue()->GetValue().Normalized();
  float share = midRangeRandomizer->GetLastValue()->GetValue();
  // The direction has been normalized, so the share alone sets the distance: 0.3 of a way of 10
  // puts the middle point 3 from the start.
  _midPoint = _basePoint + direction * (share * rt::Distance(endPoint->GetValue(), _basePoint));
}

void IN_MotionArcTraveler::DoGoto(float normalizedTime) {
  // A negative base with a fractional exponent would make std::pow return NaN.
  float t = rt::Clamp01(normalizedTime);
  // With a factor of 3, at t = 0.5 the chased point has covered 0.125 of its way, and the moved
  // point stands halfway between its base and there. At t = 1 both meet the end exactly, wherever
  // it has moved.
  rt::Vector3 chased = rt::Lerp(_midPoint, Require(endPoint, "endPoint"), std::pow(t, travelFactor->GetValue()));
  Write(obj, rt::Lerp(_basePoint, chased, t));
}

void ArcTraveler::OnStarted() {
  // Relies on OnInitializeContent having made `arcTraveler` the instruction of this unit.
  if (playOnStart) _logic->Run();
}

}  // namespace Quillfox::Lib
