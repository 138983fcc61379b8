#include "scripting/quilox/lib/motions/TransformMotions.h"

#include "scripting/quilox/lib/motions/internal/MemberVariable.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"
#include "scripting/quilox/lib/motions/internal/Placement.h"

RT_CLASS(Quillfox::Lib::IN_MotionTransformMove, RT_BASES(Quillfox::Lib::IN_ConvMotionVector3), RT_FIELD(transform),
         RT_FIELD(space), RT_FIELD(useTransform), RT_FIELD(fromTransform).With(Quillfox::IgnoreCodeGenerationAttribute),
         RT_FIELD(toTransform).With(Quillfox::IgnoreCodeGenerationAttribute));
RT_CLASS(Quillfox::Lib::IN_MotionTransformRotate, RT_BASES(Self::IN_ConvMotionBase), RT_FIELD(transform),
         RT_FIELD(space));
RT_CLASS(Quillfox::Lib::IN_MotionTransformRotateAngles, RT_BASES(Quillfox::Lib::IN_ConvMotionVector3),
         RT_FIELD(transform), RT_FIELD(space));
RT_CLASS(Quillfox::Lib::IN_MotionTransformScale, RT_BASES(Quillfox::Lib::IN_ConvMotionVector3), RT_FIELD(transform));
RT_CLASS(Quillfox::Lib::IN_AxisMotion, RT_BASES(Self::IN_PropertyMotion));
RT_CLASS(Quillfox::Lib::IN_TransformAxisMotion, RT_BASES(Quillfox::Lib::IN_AxisMotion), RT_FIELD(transform),
         RT_FIELD(axis));
RT_CLASS(Quillfox::Lib::IN_MotionTransformMoveXYZ, RT_BASES(Quillfox::Lib::IN_TransformAxisMotion), RT_FIELD(space));
RT_CLASS(Quillfox::Lib::IN_MotionTransformRotateAnglesXYZ, RT_BASES(Quillfox::Lib::IN_TransformAxisMotion),
         RT_FIELD(space));
RT_CLASS(Quillfox::Lib::IN_MotionTransformScaleXYZ, RT_BASES(Quillfox::Lib::IN_TransformAxisMotion));
RT_CLASS(Quillfox::Lib::IN_MotionTransformTo, RT_BASES(Self::IN_MotionBaseOf));

namespace Quillfox::Lib {
namespace {

float* ComponentOf(rt::Vector3& vector, int axis) {
  return axis == 0 ? &vector.x : axis == 1 ? &vector.y : axis == 2 ? &vector.z : nullptr;
}

}  // namespace

void IN_MotionTransformMove::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (useTransform) InitializeEndsOrTransforms(*this, method, ctx, onlyEssentials);
}

rt::Ref<Vector3Ref> IN_MotionTransformMove::PositionOf(const rt::Ref<TransformRef>& owner) const {
  return MemberVariable<VariablePropValVector3RefType>(owner, space == rt::Space::Self ? "localPosition" : "position");
}

rt::Ref<QuaternionRef> IN_MotionTransformRotate::GetResultRef() {
  return MemberVariable<VariablePropValQuaternionRefType>(transform,
                                                          space == rt::Space::Self ? "localRotation" : "rotation");
}

rt::Ref<VariableReferenceBase> IN_MotionTransformRotateAngles::GetResultRef() {
  return MemberVariable<VariablePropValVector3RefType>(transform,
                                                       space == rt::Space::Self ? "localEulerAngles" : "eulerAngles");
}

rt::Ref<VariableReferenceBase> IN_MotionTransformScale::GetResultRef() {
  return MemberVariable<VariablePropValVector3RefType>(transform, "localScale");
}

std::optional<float> IN_AxisMotion::Read() {
  std::optional<rt::Vector3> vector = ReadVector();
  float* component = vector ? ComponentOf(*vector, GetAxis()) : nullptr;
  return component ? std::optional(*component) : std::nullopt;
}

void IN_AxisMotion::Apply(float value) {
  std::optional<rt::Vector3> vector = ReadVector();
  float* component = vector ? ComponentOf(*vector, GetAxis()) : nullptr;
  if (!component) return;
  *component = value;
  WriteVector(*vector);
}

std::optional<rt::Vector3> IN_MotionTransformMoveXYZ::ReadVector() {
  return GetPosition(*RequireTransform(transform), space);
}

void IN_MotionTransformMoveXYZ::WriteVector(rt::Vector3 value) {
  SetPosition(*RequireTransform(transform), space, value);
}

std::optional<rt::Vector3> IN_MotionTransformRotateAnglesXYZ::ReadVector() {
  return GetAngles(*RequireTransform(transform), space);
}

void IN_MotionTransformRotateAnglesXYZ::WriteVector(rt::Vector3 value) {
  SetAngles(*RequireTransform(transform), space, value);
}

std::optional<rt::Vector3> IN_MotionTransformScaleXYZ::ReadVector() {
  return RequireTransform(transform)->GetLocalScale();
}

void IN_MotionTransformScaleXYZ::WriteVector(rt::Vector3 value) { RequireTransform(transform)->SetLocalScale(value); }

IN_MotionTransformTo::Pose IN_MotionTransformTo::PoseOf(const rt::Transform& transform) {
  return {transform.GetPosition(), transform.GetRotation(), transform.GetLocalScale()};
}

void IN_MotionTransformTo::InitValues() {
  IN_MotionBaseOf::InitValues();
  if (!_from) return;
  _fromPose = method == Method::FromTo
                  ? PoseOf(*_from)
                  : Capture(_cachePose, PoseOf(*RequireTransform(result)), updateInitValueEverytime);
}

EvalResult IN_MotionTransformTo::OnEvaluate(const TimeSession& time) {
  return _from && to->GetValue() ? IN_MotionBaseOf::OnEvaluate(time) : EvalResult::Failed;
}

void IN_MotionTransformTo::DoGoto(float normalizedTime) {
  float share = Eased(ease, normalizedTime);
  Pose target = PoseOf(*to->GetValue());
  rt::Ref<rt::Transform> moved = RequireTransform(result);
  moved->SetPositionAndRotation(rt::LerpUnclamped(_fromPose.position, target.position, share),
                                Turned(_fromPose.rotation, target.rotation, share));
  moved->SetLocalScale(rt::LerpUnclamped(_fromPose.scale, target.scale, share));
}

}  // namespace Quillfox::Lib
