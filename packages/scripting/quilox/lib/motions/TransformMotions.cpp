/*
 * Lets motions move the position, rotation, angles or scale of a transform. Motions of a whole
 * value hand their base a variable made over a TransformSource, so each read and write reaches the
 * transform that is held at that moment. Motions of one axis instead read the vector, replace one
 * component and write the vector back. IN_MotionTransformTo takes a start pose when it begins,
 * blends it at each step with the target's present pose, and tells its three caches what it left
 * behind.
 */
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
class TransformSource : public IReferenceTypeOf<T>, public IStepMemory {
  RT_LOCAL_OBJECT(TransformSource, IReferenceTypeOf<T>, IStepMemory)
  TransformSource(rt::Ref<TransformRef> owner, rt::Space space) : _space(space), _owner(std::move(owner)) {}

  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {
    InitializeAs("variable", _owner, ctx, onlyEssentials);
    // Stays null when the owner has another kind of source. Use and NoteStepMemory then go through
    // the variable itself.
    _constant = _owner ? rt::Cast<BasicRefType<rt::Ref<rt::Transform>>>(_owner->GetRefType()) : nullptr;
  }
  rt::Ref<rt::Object> GetTarget() const override { return _owner ? _owner->GetValue() : nullptr; }
  bool GetIsValid() const override { return VariableReferenceExtensions::CheckValid(_owner); }
  T GetValue() override {
    return Use([&](rt::Transform& transform) { return Get(transform, _space); });
  }
  bool SetValue(const T& value) override {
    Use([&](rt::Transform& transform) { Set(transform, _space, value); });
    return true;
  }
  // Hands over what a step reads here: the space and, for a constant, the transform with its
  // content. Any other source is noted through its variable, as the transform behind it may be
  // another one next time.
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
    // An empty constant takes the longer way too, so that Require deals with it under the name
    // "transform".
    return _constant && _constant->val ? use(*_constant->val) : use(*Require(_owner, "transform"));
  }

  rt::Ref<BasicRefType<rt::Ref<rt::Transform>>> _constant;  // the owner's source, if it is one: a shorter way
  rt::Space _space;
  rt::Ref<TransformRef> _owner;
};

// Wraps a getter and a setter as a variable of the getter's result type. The two are template
// arguments, so each pair has a source class of its own and the source stores no function
// pointers.
template <auto Get, auto Set, class T = std::invoke_result_t<decltype(Get), rt::Transform&, rt::Space>>
rt::Ref<VariableRef<T>> PropertyOf(const rt::Ref<TransformRef>& owner, rt::Space space) {
  return rt::New<VariableRef<T>>(rt::New<TransformSource<T, Get, Set>>(owner, space));
}

// Returns the form of an angle, which may be below zero, that is nearer to the target.
float Towards(float target, float angle) {
  // With -90 and a target of 270 the shifted form 270 is nearer and is returned. With a target of
  // 0 the distances are 270 and 90, so -90 stays. A tie keeps the negative form, and angles from
  // zero up are never changed.
  return angle < 0 && std::abs(angle + 360 - target) < std::abs(angle - target) ? angle + 360 : angle;
}

// The angles as they lead to a target.
class AnglesSource final : public TransformSource<rt::Vector3, GetAngles, SetAngles> {
  RT_LOCAL_OBJECT(AnglesSource, TransformSource)
  AnglesSource(rt::Ref<TransformRef> owner, rt::Space space, rt::Ref<Vector3Ref> target)
      : TransformSource(std::move(owner), space), _target(std::move(target)) {}
  rt::Vector3 GetValue() override {
    // Without a target the angles are their own target, a distance of 0 that no shifted form can
    // beat, so they come back unchanged. Only reading is adjusted: values are written as they are
    // given.
    const rt::Vector3 angles = TransformSource::GetValue(), target = _target ? _target->GetValue() : angles;
    return {Towards(target.x, angles.x), Towards(target.y, angles.y), Towards(target.z, angles.z)};
  }

 private:
  rt::Ref<Vector3Ref> _target;
};

// The pointer leads into the caller's vector and is valid no longer than that. Any other axis
// gives null, which Read and Apply take as nothing to move.
float* ComponentOf(rt::Vector3& vector, int axis) {
  return axis == 0 ? &vector.x : axis == 1 ? &vector.y : axis == 2 ? &vector.z : nullptr;
}

}  // namespace

void IN_MotionTransformMove::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (useTransform) InitializeEndsOrTransforms(*this, method, ctx, onlyEssentials);
}

// The source copies `space` when it is made, so variables that already exist keep the old one.
rt::Ref<Vector3Ref> IN_MotionTransformMove::PositionOf(const rt::Ref<TransformRef>& owner) const {
  return PropertyOf<GetPosition, SetPosition>(owner, space);
}

rt::Ref<QuaternionRef> IN_MotionTransformRotate::GetResultRef() {
  return PropertyOf<GetRotation, SetRotation>(transform, space);
}

// A motion along a curve has no target to lean towards, so its source gets none and returns the
// angles as the transform tells them.
rt::Ref<VariableReferenceBase> IN_MotionTransformRotateAngles::GetResultRef() {
  return rt::New<Vector3Ref>(
      rt::New<AnglesSource>(transform, space, method == IN_MotionBase::Method::AlongCurve ? nullptr : to));
}

rt::Ref<VariableReferenceBase> IN_MotionTransformScale::GetResultRef() {
  return PropertyOf<GetScale, SetScale>(transform, rt::Space::Self);
}

std::optional<float> IN_AxisMotion::Read() {
  std::optional<rt::Vector3> vector = ReadVector();
  float* component = vector ? ComponentOf(*vector, GetAxis()) : nullptr;
  return component ? std::optional(*component) : std::nullopt;
}

// Reads the vector afresh, so that changes made by others to the remaining components are not
// undone. On axis Y, the value 5 turns (1, 2, 3) into (1, 5, 3).
void IN_AxisMotion::Apply(float value) {
  std::optional<rt::Vector3> vector = ReadVector();
  float* component = vector ? ComponentOf(*vector, GetAxis()) : nullptr;
  if (!component) return;
  *component = value;
  WriteVector(*vector);
}

std::optional<rt::Vector3> IN_MotionTransformMoveXYZ::ReadVector() {
  return GetPosition(*Require(transform, "transform"), space);
}

void IN_MotionTransformMoveXYZ::WriteVector(rt::Vector3 value) {
  SetPosition(*Require(transform, "transform"), space, value);
}

// Adjusts only the value that the motion sets out from: with `to` at 270, an angle of -90 is read
// as 270. Apply goes through ReadVector instead, so the other two angles are written back without
// this shift.
std::optional<float> IN_MotionTransformRotateAnglesXYZ::Read() {
  std::optional<float> angle = IN_TransformAxisMotion::Read();
  return angle && method != IN_MotionBase::Method::AlongCurve ? Towards(Require(to, "to"), *angle) : angle;
}

std::optional<rt::Vector3> IN_MotionTransformRotateAnglesXYZ::ReadVector() {
  return GetAngles(*Require(transform, "transform"), space);
}

void IN_MotionTransformRotateAnglesXYZ::WriteVector(rt::Vector3 value) {
  SetAngles(*Require(transform, "transform"), space, value);
}

std::optional<rt::Vector3> IN_MotionTransformScaleXYZ::ReadVector() {
  return Require(transform, "transform")->GetLocalScale();
}

void IN_MotionTransformScaleXYZ::WriteVector(rt::Vector3 value) {
  Require(transform, "transform")->SetLocalScale(value);
}

IN_MotionTransformTo::Pose IN_MotionTransformTo::PoseOf(const rt::Transform& transform) {
  return {transform.GetPosition(), transform.GetRotation(), transform.GetLocalScale()};
}

void IN_MotionTransformTo::InitValues() {
  _from = (method == Method::FromTo ? from : result)->GetValue();
  // Leaves `_from` empty, which OnEvaluate tests before any step.
  if (!_from) return;
  _fromPose = PoseOf(*_from);
  auto takeStart = [&](MotionValueCache& cache, auto& value) {
    // What the cache returns takes the place of the value just read. The last argument is true
    // when the start comes from `from` or must be taken anew every time.
    value = cache.Begin(_from, value, _timeCore.IsNewRun(), method == Method::FromTo || updateInitValueEverytime);
  };
  takeStart(_cachePos, _fromPose.position);
  takeStart(_cacheRot, _fromPose.rotation);
  takeStart(_cacheScale, _fromPose.scale);
}

// DoGoto uses the target without a test of its own, so start and target are checked here before
// the base can call it.
EvalResult IN_MotionTransformTo::OnEvaluate(const TimeSession& time) {
  return _from && to->GetValue() ? IN_MotionBaseOf::OnEvaluate(time) : EvalResult::Failed;
}

void IN_MotionTransformTo::DoGoto(float normalizedTime) {
  // An ease may overshoot, hence the unclamped blends: from 2 to 4, a share of 1.1 gives 4.2. A
  // share that is not finite must not reach the transform.
  float share = RequireFinite(Eased(ease, normalizedTime));
  // Read at each step, so a moving target is followed. It is a copy, which placing `moved` cannot
  // change even if both are the same transform.
  Pose target = PoseOf(*to->GetValue());
  rt::Ref<rt::Transform> moved = Require(result, "result");
  moved->SetPositionAndRotation(rt::LerpUnclamped(_fromPose.position, target.position, share),
                                Turned(_fromPose.rotation, target.rotation, share));
  moved->SetLocalScale(rt::LerpUnclamped(_fromPose.scale, target.scale, share));
  // Reads the pose back instead of reusing the computed one, because the caches have to know the
  // values that the transform itself now tells.
  const Pose left = PoseOf(*moved);
  _cachePos.Leave(left.position);
  _cacheRot.Leave(left.rotation);
  _cacheScale.Leave(left.scale);
}

}  // namespace Quillfox::Lib
