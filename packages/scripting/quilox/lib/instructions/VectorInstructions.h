#pragma once
#include <array>

#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/instructions/NumberInstructions.h"

// Vectors and rotations; angles are in degrees. A field of any kind takes a Vector2Ref, Vector3Ref or Vector4Ref here.
// An operation has the size of its first operand. What is too short for its place gains zeros, what is too long loses
// its last components.
namespace Quillfox::Lib {

class IN_Vector1Operation : public BasicInstruction {
  RT_OBJECT(IN_Vector1Operation)
  enum class Method { Normalized, Magnitude, SqrMagnitude };
  RT_NESTED_ENUM(Method, Normalized, Magnitude, SqrMagnitude)
  Method method = Method::Normalized;
  rt::Ref<VariableReferenceBase> vec;
  rt::Ref<FloatRef> resultFloat;
  rt::Ref<VariableReferenceBase> resultVec;  // Receives the normalized vector, and must have its size.

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_Vector2FloatOperation : public BasicInstruction {
  RT_OBJECT(IN_Vector2FloatOperation)
  // There is no angle in four dimensions.
  enum class Method { Angle, Distance, Dot };
  RT_NESTED_ENUM(Method, Angle, Distance, Dot)
  rt::Ref<VariableReferenceBase> a, b;
  Method method = Method::Angle;
  rt::Ref<FloatRef> resultFloat;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_Vector2Operation : public BasicInstruction {
  RT_OBJECT(IN_Vector2Operation)
  // Cross and ProjectOnPlane need three dimensions, Project three or four, Reflect two or three; `b` is the normal.
  // Dividing by a component of 0 gives 0, except in two dimensions.
  enum class Method { Add, Minus, Multiply, Divide, Cross, Max, Min, Project, ProjectOnPlane, Reflect };
  RT_NESTED_ENUM(Method, Add, Minus, Multiply, Divide, Cross, Max, Min, Project, ProjectOnPlane, Reflect)
  rt::Ref<VariableReferenceBase> a, b;
  Method method = Method::Add;
  rt::Ref<VariableReferenceBase> resultVec;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_VectorLerp : public BasicInstruction {
  RT_OBJECT(IN_VectorLerp)
  // The spherical methods turn x, y and z, and give a w of 0.
  enum class Method { Lerp, LerpUnclamped, Slerp, SlerpUnclamped };
  RT_NESTED_ENUM(Method, Lerp, LerpUnclamped, Slerp, SlerpUnclamped)
  Method method = Method::Lerp;
  rt::Ref<Vector4Ref> from, to;
  rt::Ref<FloatRef> percent;
  rt::Ref<Vector4Ref> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Clamps the components whose flags are set; the others pass unchanged.
class IN_VectorMinMaxOperation : public CompositeInstruction {
  RT_OBJECT(IN_VectorMinMaxOperation)
  enum class Method { Clamp };
  RT_NESTED_ENUM(Method, Clamp)
  Method method = Method::Clamp;
  rt::Ref<Vector4Ref> origin, min, max, result;
  rt::Ref<BoolRef> isOperateX = VRef::Basic::Bool(true), isOperateY = VRef::Basic::Bool(true),
                   isOperateZ = VRef::Basic::Bool(true), isOperateW = VRef::Basic::Bool(true);

 protected:
  void StartComposition() override;
  void BeforeEvaluate() override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  std::array<rt::Ref<IN_NumberMinMaxOperation>, 4> _operations;
};

class IN_VectorSetValue : public BasicInstruction {
  RT_OBJECT(IN_VectorSetValue)
  rt::Ref<VariableReferenceBase> val, target;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Replaces the components that are given.
class IN_VectorSetXYZW : public BasicInstruction {
  RT_OBJECT(IN_VectorSetXYZW)
  rt::Ref<FloatRef> x, y, z, w;
  rt::Ref<VariableReferenceBase> target;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_Quaternion1Operation : public BasicInstruction {
  RT_OBJECT(IN_Quaternion1Operation)
  enum class Method { Set, Normalize, Inverse };
  RT_NESTED_ENUM(Method, Set, Normalize, Inverse)
  rt::Ref<QuaternionRef> quat;
  Method method = Method::Set;
  rt::Ref<QuaternionRef> result;  // Without it, `quat` is changed in place.

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_Quaternion2Operation : public BasicInstruction {
  RT_OBJECT(IN_Quaternion2Operation)
  // RotateTowards turns `a` by at most `maxDeg` and writes `resultQuat`; the others write `result`.
  enum class Method { Angle, Dot, RotateTowards };
  RT_NESTED_ENUM(Method, Angle, Dot, RotateTowards)
  Method method = Method::Angle;
  rt::Ref<QuaternionRef> a, b;
  rt::Ref<FloatRef> maxDeg, result;
  rt::Ref<QuaternionRef> resultQuat;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_Quaternion2Vec3Operation : public BasicInstruction {
  RT_OBJECT(IN_Quaternion2Vec3Operation)
  // FromRotation turns `a` into `b`. LookRotation looks along `a`, with `b` as up.
  enum class Method { FromRotation, LookRotation };
  RT_NESTED_ENUM(Method, FromRotation, LookRotation)
  rt::Ref<Vector3Ref> a, b;
  Method method = Method::FromRotation;
  rt::Ref<QuaternionRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_QuaternionFromEuler : public BasicInstruction {
  RT_OBJECT(IN_QuaternionFromEuler)
  rt::Ref<Vector3Ref> eulerAngle;
  rt::Ref<QuaternionRef> target;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_QuaternionLerp : public BasicInstruction {
  RT_OBJECT(IN_QuaternionLerp)
  enum class Method { Lerp, LerpUnclamped, Slerp, SlerpUnclamped };
  RT_NESTED_ENUM(Method, Lerp, LerpUnclamped, Slerp, SlerpUnclamped)
  Method method = Method::Lerp;
  rt::Ref<QuaternionRef> from, to;
  rt::Ref<FloatRef> percent;
  rt::Ref<QuaternionRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Turns the vector `right` by `left`, in three dimensions.
class IN_QuaternionVecOperation : public BasicInstruction {
  RT_OBJECT(IN_QuaternionVecOperation)
  rt::Ref<QuaternionRef> left;
  rt::Ref<VariableReferenceBase> right, result;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
