#pragma once
#include "engine/scene/Transform.h"
#include "scripting/quilox/lib/motions/ConvMotions.h"

// Motions of a transform. A `transform` that holds none, or a destroyed one, is an error. In content:
//
//   - !Quillfox.Lib.IN_MotionTransformMove
//     transform: {_referenceType: !Quillfox.BasicTransformRefType {val: &ball}}
//     to: {_referenceType: !Quillfox.BasicVector3RefType {val: (0 2 0)}}
namespace Quillfox::Lib {

// A change of `space` takes effect at the next re-initialisation.
class IN_MotionTransformMove : public IN_ConvMotionVector3 {
  RT_OBJECT(IN_MotionTransformMove)
  rt::Ref<TransformRef> transform;
  rt::Space space = rt::Space::World;
  // Takes the ends from the positions of the two transforms below, and follows the target while it moves.
  bool useTransform = false;
  rt::Ref<TransformRef> fromTransform, toTransform;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  Variable GetFromRef() override { return useTransform ? PositionOf(fromTransform) : from; }
  Variable GetToRef() override { return useTransform ? PositionOf(toTransform) : to; }
  Variable GetResultRef() override { return PositionOf(transform); }

 private:
  rt::Ref<Vector3Ref> PositionOf(const rt::Ref<TransformRef>& owner) const;
};

// A change of `space` takes effect at the next forced re-initialisation.
class IN_MotionTransformRotate : public IN_ConvMotionBase<IN_MotionQuaternion> {
  RT_OBJECT(IN_MotionTransformRotate)
  rt::Ref<TransformRef> transform;
  rt::Space space = rt::Space::World;

 protected:
  Variable GetResultRef() override;
};

// Moves the Euler angles as plain numbers, so it can make whole turns. An angle that was set below zero sets out from
// the side that is nearer to the target: a door that has opened to -90 degrees closes by the same way.
class IN_MotionTransformRotateAngles : public IN_ConvMotionVector3 {
  RT_OBJECT(IN_MotionTransformRotateAngles)
  rt::Ref<TransformRef> transform;
  rt::Space space = rt::Space::World;

 protected:
  Variable GetResultRef() override;
};

class IN_MotionTransformScale : public IN_ConvMotionVector3 {
  RT_OBJECT(IN_MotionTransformScale)
  rt::Ref<TransformRef> transform;

 protected:
  Variable GetResultRef() override;
};

// Moves one component of a vector property, and leaves the others as it finds them at each step. An axis that the
// vector does not have moves nothing.
class IN_AxisMotion : public IN_PropertyMotion<IN_MotionFloat> {
  RT_OBJECT(IN_AxisMotion)
  enum class Axis { X, Y, Z };
  RT_NESTED_ENUM(Axis, X, Y, Z)
  enum class Axis2D { X, Y };
  RT_NESTED_ENUM(Axis2D, X, Y)

 protected:
  virtual int GetAxis() const = 0;
  // Returns the property, or none when there is nothing to move.
  virtual std::optional<rt::Vector3> ReadVector() = 0;
  virtual void WriteVector(rt::Vector3 value) = 0;

  std::optional<float> Read() override;
  void Apply(float value) override;
};

class IN_TransformAxisMotion : public IN_AxisMotion {
  RT_OBJECT(IN_TransformAxisMotion)
  rt::Ref<TransformRef> transform;
  Axis axis = Axis::X;

 protected:
  int GetAxis() const final { return int(axis); }
  rt::Ref<rt::Object> GetOwner() const final { return transform->GetValue(); }
};

class IN_MotionTransformMoveXYZ : public IN_TransformAxisMotion {
  RT_OBJECT(IN_MotionTransformMoveXYZ)
  rt::Space space = rt::Space::World;

 private:
  std::optional<rt::Vector3> ReadVector() override;
  void WriteVector(rt::Vector3 value) override;
};

class IN_MotionTransformRotateAnglesXYZ : public IN_TransformAxisMotion {
  RT_OBJECT(IN_MotionTransformRotateAnglesXYZ)
  rt::Space space = rt::Space::World;

 private:
  std::optional<float> Read() override;
  std::optional<rt::Vector3> ReadVector() override;
  void WriteVector(rt::Vector3 value) override;
};

class IN_MotionTransformScaleXYZ : public IN_TransformAxisMotion {
  RT_OBJECT(IN_MotionTransformScaleXYZ)
 private:
  std::optional<rt::Vector3> ReadVector() override;
  void WriteVector(rt::Vector3 value) override;
};

// Brings the transform in `result` to the world position, world rotation and local scale of the one in `to`. Without
// a living start or target it fails quietly. AlongCurve does the same as To.
class IN_MotionTransformTo : public IN_MotionBaseOf<rt::Ref<rt::Transform>> {
  RT_OBJECT(IN_MotionTransformTo)
 protected:
  void InitValues() override;
  EvalResult OnEvaluate(const TimeSession& time) override;
  void DoGoto(float normalizedTime) override;

 private:
  struct Pose {
    rt::Vector3 position;
    rt::Quaternion rotation;
    rt::Vector3 scale;
  };
  static Pose PoseOf(const rt::Transform& transform);

  Pose _fromPose;
  MotionValueCache _cachePos, _cacheRot, _cacheScale;  // they outlive a forced re-initialisation
};

}  // namespace Quillfox::Lib
