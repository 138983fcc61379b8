#pragma once
#include "engine/scene/Transform.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"

// Moving, turning and asking transforms, one step with each run; angles are in degrees. A step that is infinite or not
// a number is an error, and leaves the transform as it is.
namespace Quillfox::Lib {

// Pulls a transform towards a circle, and on along it. Without a transform it fails.
class IN_Orbit : public BasicInstruction, public IDrawGizmosSelected {
  RT_OBJECT(IN_Orbit)
  rt::Ref<TransformRef> transform;
  rt::Ref<BoolRef> additiveOrbitRotation;      // The axis turns with the centre.
  rt::Ref<TransformRef> orbitCenterTransform;  // Without one, the transform is its own centre.
  rt::Ref<Vector3Ref> orbitCenterOffset;
  rt::Ref<Vector3Ref> orbitRotationAxis = VRef::Basic::Vector3({0, 1, 0});
  rt::Ref<FloatRef> orbitRotationSpeed = VRef::Basic::Float(10);
  rt::Ref<FloatRef> orbitRadius = VRef::Basic::Float(3);
  // Times the tick's seconds, this is the share of the way to the circle that one step goes.
  rt::Ref<FloatRef> orbitCorrectionSpeed = VRef::Basic::Float(10);
  void OnDrawGizmosSelected() override {}

 protected:
  EvalResult OnEvaluate(const TimeSession& time) override;
};

// Turns a transform by the tick's share of `rotationSpeed`. Without a transform it fails.
class IN_Spin : public BasicInstruction {
  RT_OBJECT(IN_Spin)
  rt::Ref<TransformRef> transform;
  rt::Space rotationSpace = rt::Space::Self;
  rt::Ref<Vector3Ref> rotationSpeed = VRef::Basic::Vector3({100, 0, 0});

 protected:
  EvalResult OnEvaluate(const TimeSession& time) override;
};

// The base of the instructions for which a missing transform is an error.
class IN_TransformBase : public BasicInstruction {
  RT_OBJECT(IN_TransformBase)
  rt::Ref<TransformRef> transformHolder;

 protected:
  EvalResult OnEvaluate(const TimeSession& time) final;
  virtual EvalResult Execute(const TimeSession& time, rt::Transform& transform) = 0;
};

// Fails when there is no such child. A negative index that is not clamped is an error.
class IN_TransformGetChild : public IN_TransformBase {
  RT_OBJECT(IN_TransformGetChild)
  rt::Ref<IntRef> index;
  rt::Ref<TransformRef> result;
  rt::Ref<BoolRef> clampIndex = VRef::Basic::Bool(true);
  rt::Ref<IntRangeRandomizer> randomizer;  // When it is there, it draws the index.

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformGetRotation : public IN_TransformBase {
  RT_OBJECT(IN_TransformGetRotation)
  bool useAngles = false;
  rt::Ref<QuaternionRef> targetRotation;
  rt::Ref<Vector3Ref> targetAngles;
  rt::Space space = rt::Space::World;

 protected:
  void OnInitialize(const InitializeContext&, bool) final;
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformInverseTransformDirection : public IN_TransformBase {
  RT_OBJECT(IN_TransformInverseTransformDirection)
  rt::Ref<Vector3Ref> direction, result;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformInverseTransformPoint : public IN_TransformBase {
  RT_OBJECT(IN_TransformInverseTransformPoint)
  rt::Ref<Vector3Ref> position, result;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformTransformDirection : public IN_TransformBase {
  RT_OBJECT(IN_TransformTransformDirection)
  rt::Ref<Vector3Ref> direction, result;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformTransformPoint : public IN_TransformBase {
  RT_OBJECT(IN_TransformTransformPoint)
  rt::Ref<Vector3Ref> position, result;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformLookAt : public IN_TransformBase {
  RT_OBJECT(IN_TransformLookAt)
  rt::Ref<Vector3Ref> worldPosition;
  rt::Ref<Vector3Ref> worldUp = VRef::Basic::Vector3({0, 1, 0});

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformRotateAngles : public IN_TransformBase {
  RT_OBJECT(IN_TransformRotateAngles)
  rt::Ref<Vector3Ref> axis;
  rt::Ref<FloatRef> angles;
  rt::Space space = rt::Space::World;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformRotateEuler : public IN_TransformBase {
  RT_OBJECT(IN_TransformRotateEuler)
  rt::Ref<Vector3Ref> euler;
  rt::Space space = rt::Space::World;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformRotateXYZ : public IN_TransformBase {
  RT_OBJECT(IN_TransformRotateXYZ)
  rt::Ref<FloatRef> x, y, z;
  rt::Space space = rt::Space::World;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformSetParent : public IN_TransformBase {
  RT_OBJECT(IN_TransformSetParent)
  rt::Ref<TransformRef> target;  // The new parent; none stands for the scene's root.
  rt::Ref<BoolRef> worldPositionStays;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformSetSiblingIndex : public IN_TransformBase {
  RT_OBJECT(IN_TransformSetSiblingIndex)
  rt::Ref<IntRef> index;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

class IN_TransformTranslate : public IN_TransformBase {
  RT_OBJECT(IN_TransformTranslate)
  enum class SelfDirection { Forward, Backward, Left, Right, Up, Down };
  RT_NESTED_ENUM(SelfDirection, Forward, Backward, Left, Right, Up, Down)
  // The way is `translation`, or else `distance` times a direction.
  rt::Ref<BoolRef> useTranslationVector = VRef::Basic::Bool(true);
  // The direction is that axis of the transform as it lies in the world, or else `direction`.
  rt::Ref<BoolRef> useSelfDirection = VRef::Basic::Bool(false);
  rt::Ref<Vector3Ref> direction;
  SelfDirection selfDirection = SelfDirection::Forward;
  rt::Ref<FloatRef> distance;
  rt::Ref<Vector3Ref> translation;
  // The way lies along the axes of `space`, or else along those of `relativeTransform`.
  rt::Ref<BoolRef> isUseTranslateSpace = VRef::Basic::Bool(true);
  rt::Space space = rt::Space::Self;
  rt::Ref<TransformRef> relativeTransform;
  rt::Ref<BoolRef> useDeltaTime;  // The way is that of a second, and the tick goes its share.

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;

 private:
  rt::Vector3 GetDirection(const rt::Transform& transform);
};

// Looks for a child by name or "slash/path", and fails when there is none.
class IN_TransfromFind : public IN_TransformBase {
  RT_OBJECT(IN_TransfromFind)
  rt::Ref<StringRef> path;
  rt::Ref<TransformRef> result;

 protected:
  EvalResult Execute(const TimeSession& time, rt::Transform& transform) override;
};

}  // namespace Quillfox::Lib
