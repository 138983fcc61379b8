#include "scripting/quilox/lib/instructions/VectorInstructions.h"

#include "engine/math/Unclamped.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/variables/Channels.h"

namespace Quillfox::Lib {

RT_CLASS(IN_Vector1Operation, RT_BASES(BasicInstruction), RT_FIELD(method), BY_REFERENCE(vec), RT_FIELD(resultFloat),
         BY_REFERENCE(resultVec));
RT_CLASS(IN_Vector2FloatOperation, RT_BASES(BasicInstruction), BY_REFERENCE(a), BY_REFERENCE(b), RT_FIELD(method),
         OUTPUT(resultFloat));
RT_CLASS(IN_Vector2Operation, RT_BASES(BasicInstruction), BY_REFERENCE(a), BY_REFERENCE(b), RT_FIELD(method),
         OUTPUT_BY_REFERENCE(resultVec));
RT_CLASS(IN_VectorLerp, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(from), RT_FIELD(to), RT_FIELD(percent),
         OUTPUT(result));
RT_CLASS(IN_VectorMinMaxOperation, RT_BASES(CompositeInstruction), RT_FIELD(method), RT_FIELD(origin), RT_FIELD(min),
         RT_FIELD(max), OUTPUT(result), RT_FIELD(isOperateX), RT_FIELD(isOperateY), RT_FIELD(isOperateZ),
         RT_FIELD(isOperateW));
RT_CLASS(IN_VectorSetValue, RT_BASES(BasicInstruction), BY_REFERENCE(val), OUTPUT_BY_REFERENCE(target));
RT_CLASS(IN_VectorSetXYZW, RT_BASES(BasicInstruction), BY_REFERENCE(x), BY_REFERENCE(y), BY_REFERENCE(z),
         BY_REFERENCE(w), OUTPUT_BY_REFERENCE(target));
RT_CLASS(IN_Quaternion1Operation, RT_BASES(BasicInstruction), RT_FIELD(quat), RT_FIELD(method),
         OUTPUT_BY_REFERENCE(result));
RT_CLASS(IN_Quaternion2Operation, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(a), RT_FIELD(b),
         RT_FIELD(maxDeg), RT_FIELD(result), RT_FIELD(resultQuat));
RT_CLASS(IN_Quaternion2Vec3Operation, RT_BASES(BasicInstruction), RT_FIELD(a), RT_FIELD(b), RT_FIELD(method),
         OUTPUT(result));
RT_CLASS(IN_QuaternionFromEuler, RT_BASES(BasicInstruction), RT_FIELD(eulerAngle), OUTPUT(target));
RT_CLASS(IN_QuaternionLerp, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(from), RT_FIELD(to),
         RT_FIELD(percent), OUTPUT(result));
RT_CLASS(IN_QuaternionVecOperation, RT_BASES(BasicInstruction), RT_FIELD(left), BY_REFERENCE(right),
         OUTPUT_BY_REFERENCE(result));

namespace {

using rt::Quaternion;
using rt::Vector4;
using Variable = rt::Ref<VariableReferenceBase>;

// Vectors of all sizes are calculated as ones of four components whose surplus is zero.
constexpr float Vector4::*kAxes[] = {&Vector4::x, &Vector4::y, &Vector4::z, &Vector4::w};
constexpr float kTiny = std::numeric_limits<float>::min();

void CheckVector(const Variable& variable, const char* message) {
  if (VectorSizeOf(variable) == 0) throw rt::InvalidOperationException(message);
}

Vector4 Read(const Variable& variable, const char* field, int size = 4) {
  Channels value = ReadVector(variable, field);
  std::fill(value.begin() + size, value.end(), 0);
  return std::bit_cast<Vector4>(value);
}

void Write(const Variable& variable, Vector4 value) { WriteChannels(variable, std::bit_cast<Channels>(value)); }

Vector4 Widen(rt::Vector3 v) { return {v.x, v.y, v.z, 0}; }

Vector4 Calculate(IN_Vector2Operation::Method method, Vector4 a, Vector4 b, int size) {
  auto each = [&](auto combine) {
    Vector4 answer;
    for (int i = 0; i < size; ++i) answer.*kAxes[i] = combine(a.*kAxes[i], b.*kAxes[i]);
    return answer;
  };
  auto projection = [&] { return size == 3 && Dot(b, b) < kTiny ? Vector4() : b * (Dot(a, b) / Dot(b, b)); };
  using enum IN_Vector2Operation::Method;
  if (method == Add) return a + b;
  if (method == Minus) return a - b;
  if (method == Multiply) return each(std::multiplies());
  if (method == Divide && size == 2) return each(std::divides());
  if (method == Divide) return each([](float x, float y) { return y == 0 ? 0 : x * (1 / y); });
  if (method == Cross && size == 3) return Widen(rt::Cross(a.XYZ(), b.XYZ()));
  if (method == Max) return each([](float x, float y) { return x > y ? x : y; });
  if (method == Min) return each([](float x, float y) { return x < y ? x : y; });
  if (method == Project && size > 2) return projection();
  if (method == ProjectOnPlane && size == 3) return a - projection();
  if (method == Reflect && size < 4) return a - b * (2 * Dot(a, b));
  throw rt::NotSupportedException();
}

float Calculate(IN_Vector2FloatOperation::Method method, Vector4 a, Vector4 b, int size) {
  using enum IN_Vector2FloatOperation::Method;
  if (method == Angle && size < 4) return rt::Angle(a.XYZ(), b.XYZ());
  if (method == Distance) return std::sqrt((a - b).SqrMagnitude());
  if (method == Dot) return rt::Dot(a, b);
  throw rt::NotSupportedException();
}

// Unlike Quaternion::Normalized, it keeps the direction of a very short one.
Quaternion Normalize(Quaternion q) {
  float length = std::sqrt(Dot(q, q));
  return length < kTiny ? Quaternion::Identity() : Quaternion{q.x / length, q.y / length, q.z / length, q.w / length};
}

Quaternion RotateTowards(Quaternion from, Quaternion to, float maxDegrees) {
  float angle = rt::Angle(from, to);
  return angle == 0 ? to : rt::SlerpUnclamped(from, to, std::min(1.0f, maxDegrees / angle));
}

// Those of a vector turn x, y and z, and give a w of 0.
Vector4 Slerp(Vector4 from, Vector4 to, float t) { return Widen(rt::Slerp(from.XYZ(), to.XYZ(), t)); }
Vector4 SlerpUnclamped(Vector4 from, Vector4 to, float t) { return Widen(rt::SlerpUnclamped(from.XYZ(), to.XYZ(), t)); }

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

void IN_Vector1Operation::OnInitialize(const InitializeContext&, bool) {
  CheckVector(vec, "vec只支持Vector2/3/4");
  VariableReferenceExtensions::CheckWritable(method == Method::Normalized ? resultVec : Variable(resultFloat));
}

EvalResult IN_Vector1Operation::OnEvaluate(const TimeSession&) {
  Vector4 v = Read(vec, "vec");
  float length = std::sqrt(v.SqrMagnitude());
  switch (method) {
    case Method::Normalized:
      if (VectorSizeOf(resultVec) != VectorSizeOf(vec))
        throw rt::InvalidOperationException("resultVec must have the size of vec");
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

void IN_Vector2FloatOperation::OnInitialize(const InitializeContext&, bool) {
  CheckVector(a, "a仅支持Vector2/3/4");
  CheckVector(b, "b仅支持Vector2/3/4");
}

EvalResult IN_Vector2FloatOperation::OnEvaluate(const TimeSession&) {
  int size = VectorSizeOf(a);
  resultFloat->SetValue(Calculate(method, Read(a, "a"), Read(b, "b", size), size));
  return EvalResult::Success;
}

void IN_Vector2Operation::OnInitialize(const InitializeContext&, bool) {
  CheckVector(a, "a仅支持Vector2/3/4");
  CheckVector(b, "b仅支持Vector2/3/4");
  CheckVector(resultVec, "resultVec仅支持Vector2/3/4");
}

EvalResult IN_Vector2Operation::OnEvaluate(const TimeSession&) {
  int size = VectorSizeOf(a);
  Write(resultVec, Calculate(method, Read(a, "a"), Read(b, "b", size), size));
  return EvalResult::Success;
}

EvalResult IN_VectorLerp::OnEvaluate(const TimeSession&) { return Interpolate(*this); }

void IN_VectorMinMaxOperation::StartComposition() {
  for (auto& operation : _operations) {
    operation = rt::New<IN_NumberMinMaxOperation>();
    for (Variable* field : {&operation->origin, &operation->min, &operation->max, &operation->result})
      *field = VRef::Basic::Float(0);
    AddInstruction(operation, StageFlag::All, StageFlag::None);
  }
}

void IN_VectorMinMaxOperation::BeforeEvaluate() {
  Vector4 value = Require(origin, "origin"), low = Require(min, "min"), high = Require(max, "max");
  for (int i = 0; i < 4; ++i) {
    _operations[i]->method = IN_NumberMinMaxOperation::Method(method);
    _operations[i]->origin->SetRawValue(value.*kAxes[i]);
    _operations[i]->min->SetRawValue(low.*kAxes[i]);
    _operations[i]->max->SetRawValue(high.*kAxes[i]);
  }
}

EvalResult IN_VectorMinMaxOperation::OnEvaluate(const TimeSession&) {
  Vector4 value = Require(origin, "origin");
  const rt::Ref<BoolRef> flags[] = {isOperateX, isOperateY, isOperateZ, isOperateW};
  for (int i = 0; i < 4; ++i) {
    if (flags[i]->GetValue()) value.*kAxes[i] = _operations[i]->result->GetRawValue().Get<float>();
  }
  result->SetValue(value);
  return EvalResult::Success;
}

EvalResult IN_VectorSetValue::OnEvaluate(const TimeSession&) {
  Write(target, Read(val, "val"));
  return EvalResult::Success;
}

void IN_VectorSetXYZW::OnInitialize(const InitializeContext&, bool) {
  CheckVector(target, "target变量只支持Vector2/3/4");
}

EvalResult IN_VectorSetXYZW::OnEvaluate(const TimeSession&) {
  Vector4 value = Read(target, "target");
  const rt::Ref<FloatRef> given[] = {x, y, z, w};
  for (int i = 0, size = VectorSizeOf(target); i < size; ++i) {
    if (Fields::IsBound(given[i])) value.*kAxes[i] = Require(given[i], "x, y, z or w");
  }
  Write(target, value);
  return EvalResult::Success;
}

void IN_Quaternion1Operation::OnInitialize(const InitializeContext&, bool) {
  if (!result) result = quat;
}

EvalResult IN_Quaternion1Operation::OnEvaluate(const TimeSession&) {
  const Quaternion value = Require(quat, "quat");
  if (method == Method::Set) result->SetValue(value);
  if (method == Method::Normalize) result->SetValue(Normalize(value));
  if (method == Method::Inverse) result->SetValue(value.Inverse());
  return EvalResult::Success;
}

void IN_Quaternion2Operation::OnInitialize(const InitializeContext&, bool) {
  VariableReferenceExtensions::CheckWritable(method == Method::RotateTowards ? Variable(resultQuat) : Variable(result));
}

EvalResult IN_Quaternion2Operation::OnEvaluate(const TimeSession&) {
  Quaternion first = Require(a, "a"), second = Require(b, "b");
  switch (method) {
    case Method::Angle:
      result->SetValue(rt::Angle(first, second));
      break;
    case Method::Dot:
      result->SetValue(rt::Dot(first, second));
      break;
    case Method::RotateTowards:
      resultQuat->SetValue(RotateTowards(first, second, Require(maxDeg, "maxDeg")));
  }
  return EvalResult::Success;
}

EvalResult IN_Quaternion2Vec3Operation::OnEvaluate(const TimeSession&) {
  rt::Vector3 first = Require(a, "a"), second = Require(b, "b");
  if (method == Method::FromRotation) result->SetValue(Quaternion::FromTo(first, second));
  if (method == Method::LookRotation) result->SetValue(Quaternion::LookRotation(first, second));
  return EvalResult::Success;
}

EvalResult IN_QuaternionFromEuler::OnEvaluate(const TimeSession&) {
  target->SetValue(Quaternion::Euler(Require(eulerAngle, "eulerAngle")));
  return EvalResult::Success;
}

EvalResult IN_QuaternionLerp::OnEvaluate(const TimeSession&) { return Interpolate(*this); }

void IN_QuaternionVecOperation::OnInitialize(const InitializeContext&, bool) {
  if (VectorSizeOf(right) == 0 || VectorSizeOf(result) == 0)
    throw rt::NotSupportedException("right变量只支持Vector2/3/4");
}

EvalResult IN_QuaternionVecOperation::OnEvaluate(const TimeSession&) {
  Quaternion turn = left ? Require(left, "left") : Quaternion::Identity();
  Write(result, Widen(turn * Read(right, "right").XYZ()));
  return EvalResult::Success;
}

}  // namespace Quillfox::Lib
