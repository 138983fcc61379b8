/*
 * Reads, moves and turns transforms for scripted instructions, and hands what it reads to
 * variables. The orbit and the spin scale their motion by the tick's length and report a missing
 * transform as a failure. The others go through a shared base, whose evaluation fetches the
 * transform, throws without one, and passes it to the instruction's own `Execute`. Inputs are read
 * anew at each run and no progress is stored, so a motion goes on from wherever the transform lies
 * then. Values that move or turn it pass `Finite` first, while questions write only to their
 * result.
 */
#include "engine/scene/Transform.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"

// Moving, turning and asking transforms, one step with each run; angles are in degrees. A step that is infinite or not
// a number is an error, and leaves the transform as it is.
namespace Quillfox::Lib {

using Fields::Finite;
using rt::Transform;
using rt::Vector3;

// Pulls a transform towards a circle, and on along it. Without a transform it fails.
class IN_Orbit : public BasicInstruction, public IDrawGizmosSelected {
  RT_OBJECT(IN_Orbit)
  rt::Ref<TransformRef> transform;
  rt::Ref<BoolRef> additiveOrbitRotation;      // The axis turns with the centre.
  rt::Ref<TransformRef> orbitCenterTransform;  // Without one, the transform is its own centre.
  // Added along the world's axes. It does not turn with the centre, even when
  // `additiveOrbitRotation` turns the axis.
  rt::Ref<Vector3Ref> orbitCenterOffset;
  rt::Ref<Vector3Ref> orbitRotationAxis = VRef::Basic::Vector3({0, 1, 0});
  // Degrees a second before the correction share is applied, so the real speed also depends on
  // `orbitCorrectionSpeed`.
  rt::Ref<FloatRef> orbitRotationSpeed = VRef::Basic::Float(10);
  rt::Ref<FloatRef> orbitRadius = VRef::Basic::Float(3);
  // Times the tick's seconds, this is the share of the way to the circle that one step goes.
  rt::Ref<FloatRef> orbitCorrectionSpeed = VRef::Basic::Float(10);
  // The interface asks for this method, but nothing is drawn.
  void OnDrawGizmosSelected() override {}

  // Only the position is set; the transform's own rotation stays. No angle is remembered, so other
  // code may move the transform between two runs and the orbit goes on from there.
  EvalResult OnEvaluate(const TimeSession& time) override {
    rt::Ref<Transform> moving = transform->GetValue(), anchor = orbitCenterTransform->GetValue();
    if (!moving) return EvalResult::Failed;
    // The centre is then taken from the moving transform at each run, and so travels along with
    // it.
    if (!anchor) anchor = moving;
    Vector3 center = anchor->GetPosition() + Require(orbitCenterOffset, "orbitCenterOffset");
    Vector3 axis = Require(orbitRotationAxis, "orbitRotationAxis");
    if (additiveOrbitRotation->GetValue()) axis = anchor->TransformDirection(axis);

    Vector3 position = moving->GetPosition(), normal = axis.Normalized();
    // Takes away the part along the axis, which leaves the way from the axis to the transform.
    // With the axis (0, 1, 0) and a transform at (4, 2, 0) from the centre, the dot product is 2
    // and (4, 0, 0) is left. A radius of 3 then gives (3, 0, 0), so the circle lies in the plane
    // of the centre and the height of 2 is pulled away too.
    Vector3 outwards = position - center - normal * Dot(normal, position - center);
    Vector3 radius = outwards.Normalized() * Require(orbitRadius, "orbitRadius");
    float seconds = time.GetDeltaTime();
    // Of each angle and each distance to the circle, only this share was gone in a frame of a sixtieth of a second, to
    // which the speeds of content are tuned.
    float share = rt::Clamp01(Require(orbitCorrectionSpeed, "orbitCorrectionSpeed") / 60),
          angle = seconds * Require(orbitRotationSpeed, "orbitRotationSpeed");
    // The turn is scaled by the share as well. With both speeds at 10, the share is 1/6 and the
    // transform turns by about 1.67 degrees a second, not 10. From a correction speed of 60 on,
    // the share is 1 and the full speed applies; at 0 or below, nothing moves.
    rt::Quaternion turn = rt::Quaternion::AngleAxis(share * angle, axis);
    // Both points get the same turn, so the blend between them changes only the distance and the
    // height, not the progress around the axis.
    Vector3 wanted = center + turn * radius, turned = center + turn * (position - center);
    // The power makes the pull independent of the frame rate. With a share of 1/6, a tick of 1/60
    // second covers 1/6 of the gap, and one of 1/30 covers 1 - (5/6)^2 = 11/36, just as two short
    // ticks do. A plain product with the time would overshoot in long ticks. A tick of no length
    // gives 0 and leaves the transform in place.
    moving->SetPosition(Finite(rt::Lerp(turned, wanted, 1 - std::pow(1 - share, 60 * seconds)), "the orbit"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_Orbit, RT_BASES(BasicInstruction), RT_BASES(IDrawGizmosSelected), RT_FIELD(transform),
         RT_FIELD(additiveOrbitRotation), RT_FIELD(orbitCenterTransform), RT_FIELD(orbitCenterOffset),
         RT_FIELD(orbitRotationAxis), RT_FIELD(orbitRotationSpeed), RT_FIELD(orbitRadius),
         RT_FIELD(orbitCorrectionSpeed));

// Turns a transform by the tick's share of `rotationSpeed`. Without a transform it fails.
class IN_Spin : public BasicInstruction {
  RT_OBJECT(IN_Spin)
  rt::Ref<TransformRef> transform;
  rt::Space rotationSpace = rt::Space::Self;
  // Degrees a second about each axis. At the default, a tick of 0.02 seconds turns by 2 degrees
  // about x.
  rt::Ref<Vector3Ref> rotationSpeed = VRef::Basic::Vector3({100, 0, 0});

  EvalResult OnEvaluate(const TimeSession& time) override {
    rt::Ref<Transform> turning = transform->GetValue();
    if (!turning) return EvalResult::Failed;
    // The product is checked, not the speed alone, so a bad tick length is caught too.
    turning->Rotate(Finite(Require(rotationSpeed, "rotationSpeed") * time.GetDeltaTime(), "rotationSpeed"),
                    rotationSpace);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_Spin, RT_BASES(BasicInstruction), RT_FIELD(transform), RT_FIELD(rotationSpace), RT_FIELD(rotationSpeed));

// The base of the instructions for which a missing transform is an error.
class IN_TransformBase : public BasicInstruction {
  RT_OBJECT(IN_TransformBase)
  rt::Ref<TransformRef> transformHolder;

  // Final, so that no derived instruction can skip the check. They override `Execute` instead and
  // need not test the transform themselves.
  EvalResult OnEvaluate(const TimeSession& time) final {
    if (rt::Ref<Transform> transform = transformHolder->GetValue()) return Execute(time, *transform);
    // An exception and not `Failed`, unlike the orbit and the spin. The message names the expected
    // type and gives NULL as the actual one.
    throw rt::InvalidCastException(
        fmt::format("类型不合法！目标类型{}，实际类型NULL", Transform::StaticType().GetFullName()));
  }
  virtual EvalResult Execute(const TimeSession& time, rt::Transform& transform) = 0;
};
RT_CLASS(IN_TransformBase, RT_BASES(BasicInstruction), RT_FIELD(transformHolder));

// Fails when there is no such child. A negative index that is not clamped is an error.
class IN_TransformGetChild : public IN_TransformBase {
  RT_OBJECT(IN_TransformGetChild)
  rt::Ref<IntRef> index;
  rt::Ref<TransformRef> result;
  rt::Ref<BoolRef> clampIndex = VRef::Basic::Bool(true);
  rt::Ref<IntRangeRandomizer> randomizer;  // When it is there, it draws the index.

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    int count = transform.GetChildCount();
    // Must come before the clamp, whose upper bound would be -1 without children; `std::clamp` is
    // undefined when its bounds are crossed. `result` keeps its old value here.
    if (count == 0) return EvalResult::Failed;
    int place = randomizer ? Fields::DrawIndex(*randomizer, count) : index->GetValue();
    // A drawn index is clamped as well. With 3 children, 5 becomes 2 and -1 becomes 0; unclamped,
    // 5 fails and -1 throws.
    if (IsOn(clampIndex)) place = std::clamp(place, 0, count - 1);
    if (place < 0) throw rt::IndexOutOfRangeException("index");
    if (place >= count) return EvalResult::Failed;
    result->SetValue(rt::Ref(transform.GetChild(place)));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformGetChild, RT_BASES(IN_TransformBase), RT_FIELD(index), OUTPUT(result), RT_FIELD(clampIndex),
         BY_REFERENCE(randomizer));

class IN_TransformGetRotation : public IN_TransformBase {
  RT_OBJECT(IN_TransformGetRotation)
  bool useAngles = false;
  rt::Ref<QuaternionRef> targetRotation;
  rt::Ref<Vector3Ref> targetAngles;
  // `Self` asks for the rotation relative to the parent, `World` for the one in the scene.
  rt::Space space = rt::Space::World;

  // Checks only the target that `useAngles` selects, so that a wrong setup shows at initialization
  // and not at the first run. The other target may be absent, as `Execute` never touches it.
  void OnInitialize(const InitializeContext&, bool) final {
    if (useAngles && !targetAngles) throw rt::NullReferenceException("targetAngles");
    if (!useAngles && !targetRotation) throw rt::NullReferenceException("targetRotation");
  }
  EvalResult Execute(const TimeSession&, Transform& transform) override {
    bool isLocal = space == rt::Space::Self;
    if (useAngles)
      targetAngles->SetValue(isLocal ? transform.GetLocalEulerAngles() : transform.GetEulerAngles());
    else
      targetRotation->SetValue(isLocal ? transform.GetLocalRotation() : transform.GetRotation());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformGetRotation, RT_BASES(IN_TransformBase), RT_FIELD(useAngles), BY_REFERENCE(targetRotation),
         BY_REFERENCE(targetAngles), RT_FIELD(space));

// Turns a world direction into the transform's own axes. Here and in the three conversions below,
// the transform is only asked, so the input does not go through `Finite`.
class IN_TransformInverseTransformDirection : public IN_TransformBase {
  RT_OBJECT(IN_TransformInverseTransformDirection)
  rt::Ref<Vector3Ref> direction, result;

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    result->SetValue(transform.InverseTransformDirection(Require(direction, "direction")));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformInverseTransformDirection, RT_BASES(IN_TransformBase), RT_FIELD(direction), RT_FIELD(result));

// Does the same for a point, for which the transform's position counts too.
class IN_TransformInverseTransformPoint : public IN_TransformBase {
  RT_OBJECT(IN_TransformInverseTransformPoint)
  rt::Ref<Vector3Ref> position, result;

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    result->SetValue(transform.InverseTransformPoint(Require(position, "position")));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformInverseTransformPoint, RT_BASES(IN_TransformBase), RT_FIELD(position), RT_FIELD(result));

// The way back: from the transform's own axes to the world's.
class IN_TransformTransformDirection : public IN_TransformBase {
  RT_OBJECT(IN_TransformTransformDirection)
  rt::Ref<Vector3Ref> direction, result;

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    result->SetValue(transform.TransformDirection(Require(direction, "direction")));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformTransformDirection, RT_BASES(IN_TransformBase), RT_FIELD(direction), RT_FIELD(result));

// Takes a point given relative to the transform into the world.
class IN_TransformTransformPoint : public IN_TransformBase {
  RT_OBJECT(IN_TransformTransformPoint)
  rt::Ref<Vector3Ref> position, result;

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    result->SetValue(transform.TransformPoint(Require(position, "position")));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformTransformPoint, RT_BASES(IN_TransformBase), RT_FIELD(position), RT_FIELD(result));

class IN_TransformLookAt : public IN_TransformBase {
  RT_OBJECT(IN_TransformLookAt)
  rt::Ref<Vector3Ref> worldPosition;
  // Settles the roll about the line of sight, which the point alone leaves open.
  rt::Ref<Vector3Ref> worldUp = VRef::Basic::Vector3({0, 1, 0});

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    // Both arguments are checked before the call, so a bad up vector cannot leave a half-made
    // turn.
    transform.LookAt(Finite(worldPosition, "worldPosition"), Finite(worldUp, "worldUp"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformLookAt, RT_BASES(IN_TransformBase), RT_FIELD(worldPosition), RT_FIELD(worldUp));

class IN_TransformRotateAngles : public IN_TransformBase {
  RT_OBJECT(IN_TransformRotateAngles)
  rt::Ref<Vector3Ref> axis;
  rt::Ref<FloatRef> angles;
  rt::Space space = rt::Space::World;

  // The whole angle is applied at each run, without regard to the tick's length: 90 degrees run
  // twice make 180. `IN_Spin` is the one that scales by time.
  EvalResult Execute(const TimeSession&, Transform& transform) override {
    transform.Rotate(Finite(axis, "axis"), Finite(angles, "angles"), space);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformRotateAngles, RT_BASES(IN_TransformBase), RT_FIELD(axis), RT_FIELD(angles), RT_FIELD(space));

class IN_TransformRotateEuler : public IN_TransformBase {
  RT_OBJECT(IN_TransformRotateEuler)
  rt::Ref<Vector3Ref> euler;
  // The default differs from that of `IN_Spin`, which turns about the transform's own axes.
  rt::Space space = rt::Space::World;

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    transform.Rotate(Finite(euler, "euler"), space);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformRotateEuler, RT_BASES(IN_TransformBase), RT_FIELD(euler), RT_FIELD(space));

// The same turn as `IN_TransformRotateEuler`, with each angle from a variable of its own.
class IN_TransformRotateXYZ : public IN_TransformBase {
  RT_OBJECT(IN_TransformRotateXYZ)
  rt::Ref<FloatRef> x, y, z;
  rt::Space space = rt::Space::World;

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    transform.Rotate({Finite(x, "x"), Finite(y, "y"), Finite(z, "z")}, space);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformRotateXYZ, RT_BASES(IN_TransformBase), RT_FIELD(x), RT_FIELD(y), RT_FIELD(z), RT_FIELD(space));

class IN_TransformSetParent : public IN_TransformBase {
  RT_OBJECT(IN_TransformSetParent)
  rt::Ref<TransformRef> target;  // The new parent; none stands for the scene's root.
  rt::Ref<BoolRef> worldPositionStays;

  // The transform from `transformHolder` is the one that changes its place in the hierarchy;
  // `target` only says where it goes.
  EvalResult Execute(const TimeSession&, Transform& transform) override {
    transform.SetParent(target->GetValue(), IsOn(worldPositionStays));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformSetParent, RT_BASES(IN_TransformBase), OUTPUT(target), RT_FIELD(worldPositionStays));

class IN_TransformSetSiblingIndex : public IN_TransformBase {
  RT_OBJECT(IN_TransformSetSiblingIndex)
  rt::Ref<IntRef> index;

  // The index goes on as it is, without the clamping that `IN_TransformGetChild` offers.
  EvalResult Execute(const TimeSession&, Transform& transform) override {
    transform.SetSiblingIndex(index->GetValue());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_TransformSetSiblingIndex, RT_BASES(IN_TransformBase), RT_FIELD(index));

class IN_TransformTranslate : public IN_TransformBase {
  RT_OBJECT(IN_TransformTranslate)
  enum class SelfDirection { Forward, Backward, Left, Right, Up, Down };
  RT_NESTED_ENUM(SelfDirection, Forward, Backward, Left, Right, Up, Down)
  // The way is `translation`, or else `distance` times a direction.
  rt::Ref<BoolRef> useTranslationVector = VRef::Basic::Bool(true);
  // The direction is that axis of the transform as it lies in the world, or else `direction`.
  rt::Ref<BoolRef> useSelfDirection = VRef::Basic::Bool(false);
  // Not normalized, so its length counts: (0, 0, 2) with a distance of 3 goes 6 units.
  rt::Ref<Vector3Ref> direction;
  SelfDirection selfDirection = SelfDirection::Forward;
  rt::Ref<FloatRef> distance;
  rt::Ref<Vector3Ref> translation;
  // The way lies along the axes of `space`, or else along those of `relativeTransform`.
  rt::Ref<BoolRef> isUseTranslateSpace = VRef::Basic::Bool(true);
  rt::Space space = rt::Space::Self;
  rt::Ref<TransformRef> relativeTransform;
  rt::Ref<BoolRef> useDeltaTime;  // The way is that of a second, and the tick goes its share.

  EvalResult Execute(const TimeSession& time, Transform& transform) override {
    // `GetDirection` runs only without a translation vector, so the direction fields and
    // `distance` are not read when there is one.
    Vector3 way = useTranslationVector->GetValue() ? Require(translation, "translation")
                                                   : GetDirection(transform) * Require(distance, "distance");
    // Scaled first and checked afterwards, so the test covers the step really taken. A distance of
    // 6 along an own axis goes 3 units in a tick of half a second.
    way = Finite(useDeltaTime->GetValue() ? way * time.GetDeltaTime() : way, "the way");
    // `useSelfDirection` may be on while a translation vector is used. It then has no say, and the
    // vector still follows `space` or `relativeTransform`.
    bool isOwnDirection = !useTranslationVector->GetValue() && useSelfDirection->GetValue();
    // An own axis is already given in world terms, so `space` is ignored. Taking it as `Self`
    // would apply the rotation twice: a transform turned by 90 degrees about its up axis would
    // head 180 degrees from its unturned forward.
    if (isOwnDirection)
      transform.Translate(way, rt::Space::World);
    else if (isUseTranslateSpace->GetValue())
      transform.Translate(way, space);
    else
      transform.Translate(way, relativeTransform->GetValue());
    return EvalResult::Success;
  }

 private:
  // An own axis is read at each run, so the way follows the transform as it turns. Left, backward
  // and down are the negated opposites.
  rt::Vector3 GetDirection(const Transform& transform) {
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
    // Reached only by a number that is none of the enumerators, since each of them returns above.
    throw rt::NotSupportedException(rt::EnumName(selfDirection));
  }
};
RT_CLASS(IN_TransformTranslate, RT_BASES(IN_TransformBase), RT_FIELD(useTranslationVector), RT_FIELD(useSelfDirection),
         RT_FIELD(direction), RT_FIELD(selfDirection), RT_FIELD(distance), RT_FIELD(translation),
         RT_FIELD(isUseTranslateSpace), RT_FIELD(space), RT_FIELD(relativeTransform), RT_FIELD(useDeltaTime));

// Looks for a child by name or "slash/path", and fails when there is none.
class IN_TransfromFind : public IN_TransformBase {
  RT_OBJECT(IN_TransfromFind)
  rt::Ref<StringRef> path;
  rt::Ref<TransformRef> result;

  EvalResult Execute(const TimeSession&, Transform& transform) override {
    std::string sought = Fields::TextOf(path);
    // Leaves before the search, so `result` keeps its old value.
    if (sought.empty()) return EvalResult::Failed;
    rt::Ref<Transform> found = transform.Find(sought);
    // Written before success is known: a search without a find clears `result` and then fails, so
    // an earlier find does not linger.
    result->SetValue(found);
    return Fields::SuccessIf(bool(found));
  }
};
RT_CLASS(IN_TransfromFind, RT_BASES(IN_TransformBase), RT_FIELD(path), OUTPUT(result));

}  // namespace Quillfox::Lib
