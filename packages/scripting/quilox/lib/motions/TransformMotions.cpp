#include "scripting/quilox/lib/motions/TransformMotions.h"

#include "scripting/quilox/lib/motions/internal/MotionValues.h"
#include "scripting/quilox/lib/motions/internal/Placement.h"

namespace Quillfox::Lib {

RT_CLASS(IN_MotionTransformMove, RT_BASES(IN_ConvMotionVector3), RT_FIELD(transform), RT_FIELD(space),
         RT_FIELD(useTransform), RT_FIELD(fromTransform).With(IgnoreCodeGenerationAttribute),
         RT_FIELD(toTransform).With(IgnoreCodeGenerationAttribute));
RT_CLASS(IN_MotionTransformRotate, RT_BASES(Self::IN_ConvMotionBase), RT_FIELD(transform), RT_FIELD(space));
RT_CLASS(IN_MotionTransformRotateAngles, RT_BASES(IN_ConvMotionVector3), RT_FIELD(transform), RT_FIELD(space));
RT_CLASS(IN_MotionTransformScale, RT_BASES(IN_ConvMotionVector3), RT_FIELD(transform));
RT_CLASS(IN_AxisMotion, RT_BASES(Self::IN_PropertyMotion));
RT_CLASS(IN_TransformAxisMotion, RT_BASES(IN_AxisMotion), RT_FIELD(transform), RT_FIELD(axis));
RT_CLASS(IN_MotionTransformMoveXYZ, RT_BASES(IN_TransformAxisMotion), RT_FIELD(space));
RT_CLASS(IN_MotionTransformRotateAnglesXYZ, RT_BASES(IN_TransformAxisMotion), RT_FIELD(space));
RT_CLASS(IN_MotionTransformScaleXYZ, RT_BASES(IN_TransformAxisMotion));
RT_CLASS(IN_MotionTransformTo, RT_BASES(Self::IN_MotionBaseOf));

namespace {

// A property of the transform that a variable holds at the moment. It does what a member source does, without looking
// the member up by its name at each step. Only the motion that made it uses it, so it announces no changes.
template <class T, auto Get, auto Set>
class TransformSource final : public IReferenceTypeOf<T>, public IStepMemory {
  RT_LOCAL_OBJECT(TransformSource, IReferenceTypeOf<T>, IStepMemory)
  TransformSource(rt::Ref<TransformRef> owner, rt::Space space) : _space(space), _owner(std::move(owner)) {}

  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {
    InitializeAs("variable", _owner, ctx, onlyEssentials);
    _constant = _owner ? rt::Cast<BasicRefType<rt::Ref<rt::Transform>>>(_owner->GetRefType()) : nullptr;
  }
  bool GetIsValid() const override { return VariableReferenceExtensions::CheckValid(_owner); }
  T GetValue() override {
    return Use([&](rt::Transform& transform) { return Get(transform, _space); });
  }
  bool SetValue(const T& value) override {
    Use([&](rt::Transform& transform) { Set(transform, _space, value); });
    return true;
  }
  void NoteStepMemory(TickMemory& memory) override {
    memory.Add(_constant, _space);
    if (!_constant) return NoteVariable(_owner, memory);
    const rt::Ref<rt::Transform>& transform = _constant->val;
    memory.Add(transform);
    if (!transform) return;
    memory.AddWhole(*transform);
  }

 private:
  // A constant need not be held: to read or place a transform calls nobody who could change it.
  template <class F>
  auto Use(F use) const {
    return _constant && _constant->val ? use(*_constant->val) : use(*RequireTransform(_owner));
  }

  rt::Ref<BasicRefType<rt::Ref<rt::Transform>>> _constant;  // the owner's source, if it is one: a shorter way
  rt::Space _space;
  rt::Ref<TransformRef> _owner;
};

template <auto Get, auto Set, class T = std::invoke_result_t<decltype(Get), rt::Transform&, rt::Space>>
rt::Ref<VariableRef<T>> PropertyOf(const rt::Ref<TransformRef>& owner, rt::Space space) {
  return rt::New<VariableRef<T>>(rt::New<TransformSource<T, Get, Set>>(owner, space));
}

float* ComponentOf(rt::Vector3& vector, int axis) {
  return axis == 0 ? &vector.x : axis == 1 ? &vector.y : axis == 2 ? &vector.z : nullptr;
}

}  // namespace

void IN_MotionTransformMove::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (useTransform) InitializeEndsOrTransforms(*this, method, ctx, onlyEssentials);
}

rt::Ref<Vector3Ref> IN_MotionTransformMove::PositionOf(const rt::Ref<TransformRef>& owner) const {
  return PropertyOf<GetPosition, SetPosition>(owner, space);
}

rt::Ref<QuaternionRef> IN_MotionTransformRotate::GetResultRef() {
  return PropertyOf<GetRotation, SetRotation>(transform, space);
}

rt::Ref<VariableReferenceBase> IN_MotionTransformRotateAngles::GetResultRef() {
  return PropertyOf<GetAngles, SetAngles>(transform, space);
}

rt::Ref<VariableReferenceBase> IN_MotionTransformScale::GetResultRef() {
  return PropertyOf<GetScale, SetScale>(transform, rt::Space::Self);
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
  _from = (method == Method::FromTo ? from : result)->GetValue();
  if (!_from) return;
  _fromPose = PoseOf(*_from);
  if (method != Method::FromTo) _fromPose = Capture(_cachePose, _fromPose, updateInitValueEverytime);
}

EvalResult IN_MotionTransformTo::OnEvaluate(const TimeSession& time) {
  return _from && to->GetValue() ? IN_MotionBaseOf::OnEvaluate(time) : EvalResult::Failed;
}

void IN_MotionTransformTo::DoGoto(float normalizedTime) {
  float share = RequireFinite(Eased(ease, normalizedTime));
  Pose target = PoseOf(*to->GetValue());
  rt::Ref<rt::Transform> moved = RequireTransform(result);
  moved->SetPositionAndRotation(rt::LerpUnclamped(_fromPose.position, target.position, share),
                                Turned(_fromPose.rotation, target.rotation, share));
  moved->SetLocalScale(rt::LerpUnclamped(_fromPose.scale, target.scale, share));
}

}  // namespace Quillfox::Lib
