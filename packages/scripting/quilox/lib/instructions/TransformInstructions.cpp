#include "scripting/quilox/lib/instructions/TransformInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(IN_Orbit, RT_BASES(BasicInstruction), RT_BASES(IDrawGizmosSelected), RT_FIELD(transform),
         RT_FIELD(additiveOrbitRotation), RT_FIELD(orbitCenterTransform), RT_FIELD(orbitCenterOffset),
         RT_FIELD(orbitRotationAxis), RT_FIELD(orbitRotationSpeed), RT_FIELD(orbitRadius),
         RT_FIELD(orbitCorrectionSpeed));
RT_CLASS(IN_Spin, RT_BASES(BasicInstruction), RT_FIELD(transform), RT_FIELD(rotationSpace), RT_FIELD(rotationSpeed));
RT_CLASS(IN_TransformBase, RT_BASES(BasicInstruction), RT_FIELD(transformHolder));
RT_CLASS(IN_TransformGetChild, RT_BASES(IN_TransformBase), RT_FIELD(index), OUTPUT(result), RT_FIELD(clampIndex),
         BY_REFERENCE(randomizer));
RT_CLASS(IN_TransformGetRotation, RT_BASES(IN_TransformBase), RT_FIELD(useAngles), BY_REFERENCE(targetRotation),
         BY_REFERENCE(targetAngles), RT_FIELD(space));
RT_CLASS(IN_TransformInverseTransformDirection, RT_BASES(IN_TransformBase), RT_FIELD(direction), RT_FIELD(result));
RT_CLASS(IN_TransformInverseTransformPoint, RT_BASES(IN_TransformBase), RT_FIELD(position), RT_FIELD(result));
RT_CLASS(IN_TransformTransformDirection, RT_BASES(IN_TransformBase), RT_FIELD(direction), RT_FIELD(result));
RT_CLASS(IN_TransformTransformPoint, RT_BASES(IN_TransformBase), RT_FIELD(position), RT_FIELD(result));
RT_CLASS(IN_TransformLookAt, RT_BASES(IN_TransformBase), RT_FIELD(worldPosition), RT_FIELD(worldUp));
RT_CLASS(IN_TransformRotateAngles, RT_BASES(IN_TransformBase), RT_FIELD(axis), RT_FIELD(angles), RT_FIELD(space));
RT_CLASS(IN_TransformRotateEuler, RT_BASES(IN_TransformBase), RT_FIELD(euler), RT_FIELD(space));
RT_CLASS(IN_TransformRotateXYZ, RT_BASES(IN_TransformBase), RT_FIELD(x), RT_FIELD(y), RT_FIELD(z), RT_FIELD(space));
RT_CLASS(IN_TransformSetParent, RT_BASES(IN_TransformBase), OUTPUT(target), RT_FIELD(worldPositionStays));
RT_CLASS(IN_TransformSetSiblingIndex, RT_BASES(IN_TransformBase), RT_FIELD(index));
RT_CLASS(IN_TransformTranslate, RT_BASES(IN_TransformBase), RT_FIELD(useTranslationVector), RT_FIELD(useSelfDirection),
         RT_FIELD(direction), RT_FIELD(selfDirection), RT_FIELD(distance), RT_FIELD(translation),
         RT_FIELD(isUseTranslateSpace), RT_FIELD(space), RT_FIELD(relativeTransform), RT_FIELD(useDeltaTime));
RT_CLASS(IN_TransfromFind, RT_BASES(IN_TransformBase), RT_FIELD(path), OUTPUT(result));

using Fields::Finite;
using rt::Transform;
using rt::Vector3;

EvalResult IN_Orbit::OnEvaluate(const TimeSession& time) {
  rt::Ref<Transform> moving = transform->GetValue(), anchor = orbitCenterTransform->GetValue();
  if (!moving) return EvalResult::Failed;
  if (!anchor) anchor = moving;
  Vector3 center = anchor->GetPosition() + Require(orbitCenterOffset, "orbitCenterOffset");
  Vector3 axis = Require(orbitRotationAxis, "orbitRotationAxis");
  if (additiveOrbitRotation->GetValue()) axis = anchor->TransformDirection(axis);

  Vector3 position = moving->GetPosition(), normal = axis.Normalized();
  Vector3 outwards = position - center - normal * Dot(normal, position - center);
  Vector3 radius = outwards.Normalized() * Require(orbitRadius, "orbitRadius");
  float seconds = time.GetDeltaTime();
  // Of each angle and each distance to the circle, only this share was gone in a frame of a sixtieth of a second, to
  // which the speeds of content are tuned.
  float share = rt::Clamp01(Require(orbitCorrectionSpeed, "orbitCorrectionSpeed") / 60),
        angle = seconds * Require(orbitRotationSpeed, "orbitRotationSpeed");
  rt::Quaternion turn = rt::Quaternion::AngleAxis(share * angle, axis);
  Vector3 wanted = center + turn * radius, turned = center + turn * (position - center);
  moving->SetPosition(Finite(rt::Lerp(turned, wanted, 1 - std::pow(1 - share, 60 * seconds)), "the orbit"));
  return EvalResult::Success;
}

EvalResult IN_Spin::OnEvaluate(const TimeSession& time) {
  rt::Ref<Transform> turning = transform->GetValue();
  if (!turning) return EvalResult::Failed;
  turning->Rotate(Finite(Require(rotationSpeed, "rotationSpeed") * time.GetDeltaTime(), "rotationSpeed"),
                  rotationSpace);
  return EvalResult::Success;
}

EvalResult IN_TransformBase::OnEvaluate(const TimeSession& time) {
  if (rt::Ref<Transform> transform = transformHolder->GetValue()) return Execute(time, *transform);
  throw rt::InvalidCastException(
      fmt::format("类型不合法！目标类型{}，实际类型NULL", Transform::StaticType().GetFullName()));
}

EvalResult IN_TransformGetChild::Execute(const TimeSession&, Transform& transform) {
  int count = transform.GetChildCount();
  if (count == 0) return EvalResult::Failed;
  int place = randomizer ? Fields::DrawIndex(*randomizer, count) : index->GetValue();
  if (IsOn(clampIndex)) place = std::clamp(place, 0, count - 1);
  if (place < 0) throw rt::IndexOutOfRangeException("index");
  if (place >= count) return EvalResult::Failed;
  result->SetValue(rt::Ref(transform.GetChild(place)));
  return EvalResult::Success;
}

void IN_TransformGetRotation::OnInitialize(const InitializeContext&, bool) {
  if (useAngles && !targetAngles) throw rt::NullReferenceException("targetAngles");
  if (!useAngles && !targetRotation) throw rt::NullReferenceException("targetRotation");
}

EvalResult IN_TransformGetRotation::Execute(const TimeSession&, Transform& transform) {
  bool isLocal = space == rt::Space::Self;
  if (useAngles)
    targetAngles->SetValue(isLocal ? transform.GetLocalEulerAngles() : transform.GetEulerAngles());
  else
    targetRotation->SetValue(isLocal ? transform.GetLocalRotation() : transform.GetRotation());
  return EvalResult::Success;
}

EvalResult IN_TransformInverseTransformDirection::Execute(const TimeSession&, Transform& transform) {
  result->SetValue(transform.InverseTransformDirection(Require(direction, "direction")));
  return EvalResult::Success;
}

EvalResult IN_TransformInverseTransformPoint::Execute(const TimeSession&, Transform& transform) {
  result->SetValue(transform.InverseTransformPoint(Require(position, "position")));
  return EvalResult::Success;
}

EvalResult IN_TransformTransformDirection::Execute(const TimeSession&, Transform& transform) {
  result->SetValue(transform.TransformDirection(Require(direction, "direction")));
  return EvalResult::Success;
}

EvalResult IN_TransformTransformPoint::Execute(const TimeSession&, Transform& transform) {
  result->SetValue(transform.TransformPoint(Require(position, "position")));
  return EvalResult::Success;
}

EvalResult IN_TransformLookAt::Execute(const TimeSession&, Transform& transform) {
  transform.LookAt(Finite(worldPosition, "worldPosition"), Finite(worldUp, "worldUp"));
  return EvalResult::Success;
}

EvalResult IN_TransformRotateAngles::Execute(const TimeSession&, Transform& transform) {
  transform.Rotate(Finite(axis, "axis"), Finite(angles, "angles"), space);
  return EvalResult::Success;
}

EvalResult IN_TransformRotateEuler::Execute(const TimeSession&, Transform& transform) {
  transform.Rotate(Finite(euler, "euler"), space);
  return EvalResult::Success;
}

EvalResult IN_TransformRotateXYZ::Execute(const TimeSession&, Transform& transform) {
  transform.Rotate({Finite(x, "x"), Finite(y, "y"), Finite(z, "z")}, space);
  return EvalResult::Success;
}

EvalResult IN_TransformSetParent::Execute(const TimeSession&, Transform& transform) {
  transform.SetParent(target->GetValue(), IsOn(worldPositionStays));
  return EvalResult::Success;
}

EvalResult IN_TransformSetSiblingIndex::Execute(const TimeSession&, Transform& transform) {
  transform.SetSiblingIndex(index->GetValue());
  return EvalResult::Success;
}

Vector3 IN_TransformTranslate::GetDirection(const Transform& transform) {
  if (!useSelfDirection->GetValue()) return Require(direction, "direction");
  switch (selfDirection) {
    case SelfDirection::Forward:
      return transform.GetForward();
    case SelfDirection::Backward:
      return -transform.GetForward();
    case SelfDirection::Left:
      return -transform.GetRight();
    case SelfDirection::Right:
      return transform.GetRight();
    case SelfDirection::Up:
      return transform.GetUp();
    case SelfDirection::Down:
      return -transform.GetUp();
  }
  throw rt::NotSupportedException(rt::EnumName(selfDirection));
}

EvalResult IN_TransformTranslate::Execute(const TimeSession& time, Transform& transform) {
  Vector3 way = useTranslationVector->GetValue() ? Require(translation, "translation")
                                                 : GetDirection(transform) * Require(distance, "distance");
  way = Finite(useDeltaTime->GetValue() ? way * time.GetDeltaTime() : way, "the way");
  bool isOwnDirection = !useTranslationVector->GetValue() && useSelfDirection->GetValue();
  if (isOwnDirection)
    transform.Translate(way, rt::Space::World);
  else if (isUseTranslateSpace->GetValue())
    transform.Translate(way, space);
  else
    transform.Translate(way, relativeTransform->GetValue());
  return EvalResult::Success;
}

EvalResult IN_TransfromFind::Execute(const TimeSession&, Transform& transform) {
  std::string sought = Fields::TextOf(path);
  if (sought.empty()) return EvalResult::Failed;
  rt::Ref<Transform> found = transform.Find(sought);
  result->SetValue(found);
  return Fields::SuccessIf(bool(found));
}

}  // namespace Quillfox::Lib
