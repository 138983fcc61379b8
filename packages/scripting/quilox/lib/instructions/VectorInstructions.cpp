/*
 * Calculates with vectors and quaternions held in script variables and writes the answer to
 * another variable. Vector operands of unknown size go through Read into a Vector4, are calculated
 * there, and leave through Write, which fits them to the size of the result. Where OnInitialize is
 * present it checks types or outputs or fills in a default, and OnEvaluate relies on that.
 * Operands are copied before the result is written, so a result may be the same variable as an
 * operand. Interpolate serves both the vector and the quaternion blend.
 */
#include "engine/math/Unclamped.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/variables/Channels.h"

// Vectors and rotations; angles are in degrees. A field of any kind takes a Vector2Ref, Vector3Ref or Vector4Ref here.
// An operation has the size of its first operand. What is too short for its place gains zeros, what is too long loses
// its last components.
namespace Quillfox::Lib {

namespace {

using rt::Quaternion;
using rt::Vector4;
using Variable = rt::Ref<VariableReferenceBase>;

// Vectors of all sizes are calculated as ones of four components whose surplus is zero.
constexpr float Vector4::*kAxes[] = {&Vector4::x, &Vector4::y, &Vector4::z, &Vector4::w};
// The smallest positive normal float, about 1.2e-38, and not the most negative one. Lengths or
// squared lengths below it are treated as zero before a division.
constexpr float kTiny = std::numeric_limits<float>::min();

// A size of 0 marks a variable that is not a vector. Finding it during initialization keeps sizes
// of 0 out of the later calculations.
void CheckVector(const Variable& variable, const char* message) {
  if (VectorSizeOf(variable) == 0) throw rt::InvalidOperationException(message);
}

// Components from `size` on are set to zero; the default of 4 keeps all of them. With a Vector2 as
// first operand, a second one of (1, 2, 3) is read with size 2 as (1, 2, 0, 0), so the 3 cannot
// leak into a dot product or a distance. `size` must lie between 0 and 4.
Vector4 Read(const Variable& variable, const char* field, int size = 4) {
  Channels value = ReadVector(variable, field);
  std::fill(value.begin() + size, value.end(), 0);
  return std::bit_cast<Vector4>(value);
}

// The counterpart of Read. The bit cast needs Channels to be four floats in the order x, y, z, w.
void Write(const Variable& variable, Vector4 value) { WriteChannels(variable, std::bit_cast<Channels>(value)); }

Vector4 Widen(rt::Vector3 v) { return {v.x, v.y, v.z, 0}; }

// Unlike Quaternion::Normalized, it keeps the direction of a very short one.
Quaternion Normalize(Quaternion q) {
  // A length under kTiny gives the identity instead of a division by zero: (0, 0, 0, 0.001)
  // becomes (0, 0, 0, 1), but components near 1e-30 do not survive squaring and also end as the
  // identity.
  float length = std::sqrt(Dot(q, q));
  return length < kTiny ? Quaternion::Identity() : Quaternion{q.x / length, q.y / length, q.z / length, q.w / length};
}

// Goes the share maxDegrees / angle of the way, at most all of it. With 90 degrees between the
// two, a limit of 30 goes a third of the way and one of 120 arrives at `to`. A negative limit
// gives a negative share, which turns away from `to`. Equal rotations are answered first, since
// their angle of 0 cannot be divided by.
Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegrees) {
  float angle = rt::Angle(from, to);
  return angle == 0 ? to : rt::SlerpUnclamped(from, to, std::min(1.0f, maxDegrees / angle));
}

// Those of a vector turn x, y and z, and give a w of 0.
Vector4 Slerp(Vector4 from, Vector4 to, float t) { return Widen(rt::Slerp(from.XYZ(), to.XYZ(), t)); }
// Has the same name and shape as the quaternion function in rt, so that Interpolate can make one
// call for both kinds. The w of both operands is ignored.
Vector4 SlerpUnclamped(Vector4 from, Vector4 to, float t) { return Widen(rt::SlerpUnclamped(from.XYZ(), to.XYZ(), t)); }

// Works for any instruction with `from`, `to`, `percent`, `result` and a Method of these four
// names. The unqualified calls are resolved by operand type: quaternions reach the functions in
// rt, Vector4 the spherical ones above.
template <class T>
EvalResult Interpolate(T& instruction) {
  auto from = Require(instruction.from, "from"), to = Require(instruction.to, "to");
  float t = Require(instruction.percent, "percent");
  switch (instruction.method) {
    case T::Method::Lerp:
      instruction.result->SetValue(Lerp(from, to, t));
      break;
    case T::Method::LerpUnclamped:
      instruction.result->SetValue(LerpUnclamped(from, to, t));
      break;
    case T::Method::Slerp:
      instruction.result->SetValue(Slerp(from, to, t));
      break;
    case T::Method::SlerpUnclamped:
      instruction.result->SetValue(SlerpUnclamped(from, to, t));
  }
  return EvalResult::Success;
}

}  // namespace

// One vector in, and either a vector or a number out. For (3, 4) the magnitude is 5, its square 25
// and the normalized vector (0.6, 0.8).
class IN_Vector1Operation : public BasicInstruction {
  RT_OBJECT(IN_Vector1Operation)
  enum class Method { Normalized, Magnitude, SqrMagnitude };
  RT_NESTED_ENUM(Method, Normalized, Magnitude, SqrMagnitude)
  Method method = Method::Normalized;
  rt::Ref<VariableReferenceBase> vec;
  rt::Ref<FloatRef> resultFloat;
  rt::Ref<VariableReferenceBase> resultVec;  // Receives the normalized vector, and must have its size.

  void OnInitialize(const InitializeContext&, bool) override {
    CheckVector(vec, "vec只支持Vector2/3/4");
    // Only the output that the chosen method writes has to be writable; the other one may be left
    // out.
    VariableReferenceExtensions::CheckWritable(method == Method::Normalized ? resultVec : Variable(resultFloat));
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    Vector4 v = Read(vec, "vec");
    float length = std::sqrt(v.SqrMagnitude());
    switch (method) {
      case Method::Normalized:
        // Compared on each run, before anything is written. As `vec` has passed CheckVector, a
        // `resultVec` that is not a vector fails here too, its size being 0.
        if (VectorSizeOf(resultVec) != VectorSizeOf(vec))
          throw rt::InvalidOperationException("resultVec must have the size of vec");
        // Vectors of length 1e-5 or less become zero, because their direction is mostly noise:
        // (3e-6, 4e-6) has length 5e-6 and gives (0, 0). A length that is not a number fails the
        // comparison and gives zero as well.
        Write(resultVec, length > 1e-5f ? Vector4{v.x / length, v.y / length, v.z / length, v.w / length} : Vector4());
        break;
      case Method::Magnitude:
        resultFloat->SetValue(length);
        break;
      case Method::SqrMagnitude:
        resultFloat->SetValue(v.SqrMagnitude());
        break;
      default:
        throw rt::NotSupportedException();
    }
    return EvalResult::Success;
  }
};
RT_CLASS(IN_Vector1Operation, RT_BASES(BasicInstruction), RT_FIELD(method), BY_REFERENCE(vec), RT_FIELD(resultFloat),
         BY_REFERENCE(resultVec));

// Two vectors in, one number out. `a` sets the number of dimensions: with a = (1, 2) and b = (3,
// 4, 5) the 5 is dropped, and Dot gives 3 + 8 = 11.
class IN_Vector2FloatOperation : public BasicInstruction {
  RT_OBJECT(IN_Vector2FloatOperation)
  // There is no angle in four dimensions.
  enum class Method { Angle, Distance, Dot };
  RT_NESTED_ENUM(Method, Angle, Distance, Dot)
  rt::Ref<VariableReferenceBase> a, b;
  Method method = Method::Angle;
  rt::Ref<FloatRef> resultFloat;

  void OnInitialize(const InitializeContext&, bool) override {
    CheckVector(a, "a仅支持Vector2/3/4");
    CheckVector(b, "b仅支持Vector2/3/4");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    int size = VectorSizeOf(a);
    resultFloat->SetValue(Calculate(Read(a, "a"), Read(b, "b", size), size));
    return EvalResult::Success;
  }

 private:
  float Calculate(Vector4 a, Vector4 b, int size) const {
    using enum Method;
    // A vector of two components has a z of 0 here, so its angle is the one in the plane. Angle
    // with size 4 matches none of these lines and ends at the throw.
    if (method == Angle && size < 4) return rt::Angle(a.XYZ(), b.XYZ());
    if (method == Distance) return std::sqrt((a - b).SqrMagnitude());
    if (method == Dot) return rt::Dot(a, b);
    throw rt::NotSupportedException();
  }
};
RT_CLASS(IN_Vector2FloatOperation, RT_BASES(BasicInstruction), BY_REFERENCE(a), BY_REFERENCE(b), RT_FIELD(method),
         OUTPUT(resultFloat));

class IN_Vector2Operation : public BasicInstruction {
  RT_OBJECT(IN_Vector2Operation)
  // Cross and ProjectOnPlane need three dimensions, Project three or four, Reflect two or three; `b` is the normal.
  // Dividing by a component of 0 gives 0, except in two dimensions.
  enum class Method { Add, Minus, Multiply, Divide, Cross, Max, Min, Project, ProjectOnPlane, Reflect };
  RT_NESTED_ENUM(Method, Add, Minus, Multiply, Divide, Cross, Max, Min, Project, ProjectOnPlane, Reflect)
  rt::Ref<VariableReferenceBase> a, b;
  Method method = Method::Add;
  rt::Ref<VariableReferenceBase> resultVec;

  // Only the types are checked here. Whether the method suits the size of `a` comes out in
  // Calculate, on the first run.
  void OnInitialize(const InitializeContext&, bool) override {
    CheckVector(a, "a仅支持Vector2/3/4");
    CheckVector(b, "b仅支持Vector2/3/4");
    CheckVector(resultVec, "resultVec仅支持Vector2/3/4");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    int size = VectorSizeOf(a);
    // The answer is worked out in the dimensions of `a` and only then fitted to `resultVec`, so a
    // Vector3 sum written to a Vector2 loses its z.
    Write(resultVec, Calculate(Read(a, "a"), Read(b, "b", size), size));
    return EvalResult::Success;
  }

 private:
  Vector4 Calculate(Vector4 a, Vector4 b, int size) const {
    // Stops at `size` and leaves the surplus components at their initial zero. Running on over
    // them would make a division calculate 0 / 0 there.
    auto each = [&](auto combine) {
      Vector4 answer;
      for (int i = 0; i < size; ++i) answer.*kAxes[i] = combine(a.*kAxes[i], b.*kAxes[i]);
      return answer;
    };
    // The part of `a` that lies along `b`, which need not have length 1: for a = (2, 3, 0) and b =
    // (0, 2, 0) the factor is 6 / 4 = 1.5 and the answer (0, 3, 0). In three dimensions a `b` of
    // almost no length gives zero instead of a division by nothing; the guard does not extend to
    // four.
    auto projection = [&] { return size == 3 && Dot(b, b) < kTiny ? Vector4() : b * (Dot(a, b) / Dot(b, b)); };
    using enum Method;
    if (method == Add) return a + b;
    if (method == Minus) return a - b;
    if (method == Multiply) return each(std::multiplies());
    // Has to stand before the general Divide below, which would otherwise take this case too. Here
    // the plain float division applies, so 1 / 0 is infinity.
    if (method == Divide && size == 2) return each(std::divides());
    if (method == Divide) return each([](float x, float y) { return y == 0 ? 0 : x * (1 / y); });
    if (method == Cross && size == 3) return Widen(rt::Cross(a.XYZ(), b.XYZ()));
    // When the comparison is false the component of `b` is taken, which also covers the case where
    // either one is not a number. Min does the same.
    if (method == Max) return each([](float x, float y) { return x > y ? x : y; });
    if (method == Min) return each([](float x, float y) { return x < y ? x : y; });
    if (method == Project && size > 2) return projection();
    // What is left of `a` without its part along the normal: (2, 3, 0) with the normal (0, 2, 0)
    // gives (2, 0, 0). With a normal of almost no length, `a` comes back unchanged.
    if (method == ProjectOnPlane && size == 3) return a - projection();
    // Needs a normal of length 1, as none is calculated here. (1, -1) with the normal (0, 1) gives
    // (1, 1), but with (0, 2) it gives (1, 7).
    if (method == Reflect && size < 4) return a - b * (2 * Dot(a, b));
    throw rt::NotSupportedException();
  }
};
RT_CLASS(IN_Vector2Operation, RT_BASES(BasicInstruction), BY_REFERENCE(a), BY_REFERENCE(b), RT_FIELD(method),
         OUTPUT_BY_REFERENCE(resultVec));

// `percent` is a share and not a number out of a hundred: Lerp from (0, 0, 0, 0) to (4, 8, 0, 0)
// at 0.25 gives (1, 2, 0, 0).
class IN_VectorLerp : public BasicInstruction {
  RT_OBJECT(IN_VectorLerp)
  // The spherical methods turn x, y and z, and give a w of 0.
  enum class Method { Lerp, LerpUnclamped, Slerp, SlerpUnclamped };
  RT_NESTED_ENUM(Method, Lerp, LerpUnclamped, Slerp, SlerpUnclamped)
  Method method = Method::Lerp;
  rt::Ref<Vector4Ref> from, to;
  rt::Ref<FloatRef> percent;
  rt::Ref<Vector4Ref> result;

  EvalResult OnEvaluate(const TimeSession&) override { return Interpolate(*this); }
};
RT_CLASS(IN_VectorLerp, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(from), RT_FIELD(to), RT_FIELD(percent),
         OUTPUT(result));

// Clamps the components whose flags are set; the others pass unchanged.
class IN_VectorMinMaxOperation : public BasicInstruction {
  RT_OBJECT(IN_VectorMinMaxOperation)
  enum class Method { Clamp };
  RT_NESTED_ENUM(Method, Clamp)
  Method method = Method::Clamp;
  rt::Ref<Vector4Ref> origin, min, max, result;
  rt::Ref<BoolRef> isOperateX = VRef::Basic::Bool(true), isOperateY = VRef::Basic::Bool(true),
                   isOperateZ = VRef::Basic::Bool(true), isOperateW = VRef::Basic::Bool(true);

  EvalResult OnEvaluate(const TimeSession&) override {
    // `value` is a copy of `origin`, so the components whose flags are off keep its numbers
    // without further work, and `origin` stays as it is unless `result` is the same variable.
    Vector4 value = Require(origin, "origin"), low = Require(min, "min"), high = Require(max, "max");
    const rt::Ref<BoolRef> flags[] = {isOperateX, isOperateY, isOperateZ, isOperateW};
    for (int i = 0; i < 4; ++i) {
      float& axis = value.*kAxes[i];
      // With limits of 0 and 3 on both axes and only the x flag set, (5, -2) becomes (3, -2).
      if (flags[i]->GetValue()) axis = Fields::Clamp(axis, low.*kAxes[i], high.*kAxes[i]);
    }
    result->SetValue(value);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_VectorMinMaxOperation, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(origin), RT_FIELD(min),
         RT_FIELD(max), OUTPUT(result), RT_FIELD(isOperateX), RT_FIELD(isOperateY), RT_FIELD(isOperateZ),
         RT_FIELD(isOperateW));

// Also converts between sizes: (1, 2) written to a Vector4 gives (1, 2, 0, 0), and (1, 2, 3, 4)
// written to a Vector2 gives (1, 2).
class IN_VectorSetValue : public BasicInstruction {
  RT_OBJECT(IN_VectorSetValue)
  rt::Ref<VariableReferenceBase> val, target;

  EvalResult OnEvaluate(const TimeSession&) override {
    Write(target, Read(val, "val"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_VectorSetValue, RT_BASES(BasicInstruction), BY_REFERENCE(val), OUTPUT_BY_REFERENCE(target));

// Replaces the components that are given.
class IN_VectorSetXYZW : public BasicInstruction {
  RT_OBJECT(IN_VectorSetXYZW)
  rt::Ref<FloatRef> x, y, z, w;
  rt::Ref<VariableReferenceBase> target;

  void OnInitialize(const InitializeContext&, bool) override { CheckVector(target, "target变量只支持Vector2/3/4"); }
  EvalResult OnEvaluate(const TimeSession&) override {
    // The present value is read first because Write replaces the whole vector; without it the
    // components that are not given would be lost.
    Vector4 value = Read(target, "target");
    const rt::Ref<FloatRef> given[] = {x, y, z, w};
    for (int i = 0, size = VectorSizeOf(target); i < size; ++i) {
      // With a target of (1, 2, 3) and only `y` bound to 9 the result is (1, 9, 3). The loop ends
      // at the target's size, so a `z` or `w` given for a Vector2 is not even read.
      if (Fields::IsBound(given[i])) value.*kAxes[i] = Require(given[i], "x, y, z or w");
    }
    Write(target, value);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_VectorSetXYZW, RT_BASES(BasicInstruction), BY_REFERENCE(x), BY_REFERENCE(y), BY_REFERENCE(z),
         BY_REFERENCE(w), OUTPUT_BY_REFERENCE(target));

class IN_Quaternion1Operation : public BasicInstruction {
  RT_OBJECT(IN_Quaternion1Operation)
  enum class Method { Set, Normalize, Inverse };
  RT_NESTED_ENUM(Method, Set, Normalize, Inverse)
  rt::Ref<QuaternionRef> quat;
  Method method = Method::Set;
  rt::Ref<QuaternionRef> result;  // Without it, `quat` is changed in place.

  void OnInitialize(const InitializeContext&, bool) override {
    // Both fields then refer to one variable, so OnEvaluate needs no separate path for the change
    // in place.
    if (!result) result = quat;
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    // Copied before any write, since `result` may be `quat` itself.
    const Quaternion value = Require(quat, "quat");
    if (method == Method::Set) result->SetValue(value);
    if (method == Method::Normalize) result->SetValue(Normalize(value));
    if (method == Method::Inverse) result->SetValue(value.Inverse());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_Quaternion1Operation, RT_BASES(BasicInstruction), RT_FIELD(quat), RT_FIELD(method),
         OUTPUT_BY_REFERENCE(result));

class IN_Quaternion2Operation : public BasicInstruction {
  RT_OBJECT(IN_Quaternion2Operation)
  // RotateTowards turns `a` by at most `maxDeg` and writes `resultQuat`; the others write `result`.
  enum class Method { Angle, Dot, RotateTowards };
  RT_NESTED_ENUM(Method, Angle, Dot, RotateTowards)
  Method method = Method::Angle;
  rt::Ref<QuaternionRef> a, b;
  rt::Ref<FloatRef> maxDeg, result;
  rt::Ref<QuaternionRef> resultQuat;

  void OnInitialize(const InitializeContext&, bool) override {
    // Looks at the one output the method will write, so the unused one may stay empty. Both sides
    // are converted to Variable because the two references have different types.
    VariableReferenceExtensions::CheckWritable(method == Method::RotateTowards ? Variable(resultQuat)
                                                                               : Variable(result));
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    Quaternion first = Require(a, "a"), second = Require(b, "b");
    switch (method) {
      case Method::Angle:
        result->SetValue(rt::Angle(first, second));
        break;
      case Method::Dot:
        result->SetValue(rt::Dot(first, second));
        break;
      case Method::RotateTowards:
        // `maxDeg` is read in this case only, so Angle and Dot work without it.
        resultQuat->SetValue(RotateTowards(first, second, Require(maxDeg, "maxDeg")));
    }
    return EvalResult::Success;
  }
};
RT_CLASS(IN_Quaternion2Operation, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(a), RT_FIELD(b),
         RT_FIELD(maxDeg), RT_FIELD(result), RT_FIELD(resultQuat));

class IN_Quaternion2Vec3Operation : public BasicInstruction {
  RT_OBJECT(IN_Quaternion2Vec3Operation)
  // FromRotation turns `a` into `b`. LookRotation looks along `a`, with `b` as up, or the world's up where it is zero.
  enum class Method { FromRotation, LookRotation };
  RT_NESTED_ENUM(Method, FromRotation, LookRotation)
  rt::Ref<Vector3Ref> a, b;
  Method method = Method::FromRotation;
  rt::Ref<QuaternionRef> result;

  // Both vectors are read whichever method is chosen. For LookRotation, the world's up is asked
  // for by a `b` of zero.
  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Vector3 first = Require(a, "a"), second = Require(b, "b");
    if (method == Method::FromRotation) result->SetValue(Quaternion::FromTo(first, second));
    if (method == Method::LookRotation)
      result->SetValue(Quaternion::LookRotation(first, second == rt::Vector3() ? rt::Vector3::Up() : second));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_Quaternion2Vec3Operation, RT_BASES(BasicInstruction), RT_FIELD(a), RT_FIELD(b), RT_FIELD(method),
         OUTPUT(result));

class IN_QuaternionFromEuler : public BasicInstruction {
  RT_OBJECT(IN_QuaternionFromEuler)
  rt::Ref<Vector3Ref> eulerAngle;
  rt::Ref<QuaternionRef> target;

  EvalResult OnEvaluate(const TimeSession&) override {
    target->SetValue(Quaternion::Euler(Require(eulerAngle, "eulerAngle")));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_QuaternionFromEuler, RT_BASES(BasicInstruction), RT_FIELD(eulerAngle), OUTPUT(target));

// Shares Interpolate with IN_VectorLerp, but here the spherical methods come from rt and blend
// whole rotations, w included.
class IN_QuaternionLerp : public BasicInstruction {
  RT_OBJECT(IN_QuaternionLerp)
  enum class Method { Lerp, LerpUnclamped, Slerp, SlerpUnclamped };
  RT_NESTED_ENUM(Method, Lerp, LerpUnclamped, Slerp, SlerpUnclamped)
  Method method = Method::Lerp;
  rt::Ref<QuaternionRef> from, to;
  rt::Ref<FloatRef> percent;
  rt::Ref<QuaternionRef> result;

  EvalResult OnEvaluate(const TimeSession&) override { return Interpolate(*this); }
};
RT_CLASS(IN_QuaternionLerp, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(from), RT_FIELD(to),
         RT_FIELD(percent), OUTPUT(result));

// Turns the vector `right` by `left`, in three dimensions.
class IN_QuaternionVecOperation : public BasicInstruction {
  RT_OBJECT(IN_QuaternionVecOperation)
  rt::Ref<QuaternionRef> left;
  rt::Ref<VariableReferenceBase> right, result;

  // A `right` or a `result` that is not a vector is refused with the same message.
  void OnInitialize(const InitializeContext&, bool) override {
    if (VectorSizeOf(right) == 0 || VectorSizeOf(result) == 0)
      throw rt::NotSupportedException("right变量只支持Vector2/3/4");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    // Without `left` nothing is turned, and the vector goes to `result` with its w set to 0.
    Quaternion turn = left ? Require(left, "left") : Quaternion::Identity();
    // The turn is made in three dimensions even for a Vector2, whose z counts as 0. (1, 0) turned
    // by 90 degrees about y lands on (0, 0, -1), of which a Vector2 result keeps (0, 0).
    Write(result, Widen(turn * Read(right, "right").XYZ()));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_QuaternionVecOperation, RT_BASES(BasicInstruction), RT_FIELD(left), BY_REFERENCE(right),
         OUTPUT_BY_REFERENCE(result));

}  // namespace Quillfox::Lib
