#include <array>

#include "engine/math/Random.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"
#include "scripting/quilox/variables/VRef.h"

// Arithmetic. A field of any kind takes an IntRef or a FloatRef here. Operands that are all integers are calculated as
// integers, which wrap around; any others as floats. An integer result gets a float truncated.
namespace Quillfox::Lib {

namespace {

using Variable = rt::Ref<VariableReferenceBase>;

bool IsInt(const Variable& variable) { return &variable->GetType() == &IntRef::StaticType(); }
bool IsNumber(const Variable& variable) { return IsInt(variable) || &variable->GetType() == &FloatRef::StaticType(); }

void CheckNumber(const Variable& variable, std::string_view field) {
  if (IsNumber(variable)) return;
  throw rt::NotSupportedException(
      fmt::format("{}: ${}, is neither InfRef nor FloatRef", field, variable->GetType().GetName()));
}

// These take a variable that is known to be a number, and an integer for ReadInt.
int ReadInt(const Variable& variable, const char* field) { return static_cast<IntRef&>(*variable).RequireValue(field); }
float ReadFloat(const Variable& variable, const char* field) {
  return IsInt(variable) ? float(ReadInt(variable, field)) : static_cast<FloatRef&>(*variable).RequireValue(field);
}
template <class T>
void Write(const Variable& variable, T value) {
  if (IsInt(variable))
    static_cast<IntRef&>(*variable).SetValue(detail::Convert<int>(value));
  else
    static_cast<FloatRef&>(*variable).SetValue(float(value));
}

// Integers are calculated in 64 bits, where nothing overflows, and wrap around when they are narrowed again.
template <class T>
using Wide = std::conditional_t<std::is_integral_v<T>, int64_t, T>;

int64_t Quotient(int64_t a, int64_t b) { return b == 0 ? 0 : a / b; }
float Quotient(float a, float b) { return a / b; }
int64_t Remainder(int64_t a, int64_t b) { return b == 0 ? a : a % b; }
float Remainder(float a, float b) { return std::fmod(a, b); }

float LerpAngle(float from, float to, float t) {
  float turn = rt::Repeat(to - from, 360);
  return from + (turn > 180 ? turn - 360 : turn) * rt::Clamp01(t);
}

float SmoothStep(float from, float to, float t) {
  t = rt::Clamp01(t);
  float share = t * t * (3 - 2 * t);
  return to * share + from * (1 - share);
}

template <class T>
T Pick(const rt::Ref<List<T>>& numbers, const rt::Ref<IValueRandomizer>& randomizer) {
  if (!randomizer) return numbers->Get(rt::Random::Range(0, numbers->GetCount()));
  auto picker = rt::Cast<ItemFromListRandomizerOf<T>>(randomizer);
  if (auto own = picker ? rt::Cast<BasicRefType<rt::Ref<List<T>>>>(picker->GetSource()->GetRefType()) : nullptr) {
    if (!own->val || own->val->GetCount() == 0) own->SetValue(numbers);
  }
  return Fields::Draw(randomizer).template Get<T>();
}

}  // namespace

class IN_Number1Operation : public BasicInstruction {
  RT_OBJECT(IN_Number1Operation)
  enum class Method { Set, Abs, Flip, Clamp01 };
  RT_NESTED_ENUM(Method, Set, Abs, Flip, Clamp01)
  Method method = Method::Set;
  rt::Ref<VariableReferenceBase> number, result;

  void OnInitialize(const InitializeContext&, bool) override {
    if (!number || !IsNumber(number)) throw rt::NotSupportedException("当前变量只支持：int和float类型");
    if (result && !IsNumber(result)) throw rt::InvalidOperationException("result变量类型只支持int或float");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    CheckNumber(number, "number");
    CheckNumber(result, "result");
    auto write = [&](auto answer) {
      if (answer) Write(result, *answer);
      return Fields::SuccessIf(answer.has_value());
    };
    return IsInt(number) ? write(Calculate(ReadInt(number, "number"))) : write(Calculate(ReadFloat(number, "number")));
  }

 private:
  template <class T>
  std::optional<T> Calculate(T value) const {
    using enum Method;
    switch (method) {
      case Set:
        return value;
      case Abs:
        return T(std::abs(Wide<T>(value)));
      case Flip:
        return T(0 - Wide<T>(value));
      case Clamp01:
        return Fields::Clamp<T>(value, 0, 1);
    }
    return std::nullopt;
  }
};
RT_CLASS(IN_Number1Operation, RT_BASES(BasicInstruction), RT_FIELD(method), BY_REFERENCE(number), BY_REFERENCE(result));

// An integer divided by 0 gives 0, with itself as the remainder. A float gets 0.001 added before it is truncated.
class IN_Number2Operation : public BasicInstruction {
  RT_OBJECT(IN_Number2Operation)
  enum class Method { Add, Subtract, Multiply, Divide, Mod, Min, Max };
  RT_NESTED_ENUM(Method, Add, Subtract, Multiply, Divide, Mod, Min, Max)
  Method method = Method::Add;
  rt::Ref<VariableReferenceBase> a, b, result;
  rt::Ref<BoolRef> minMaxEnabled = VRef::Basic::Bool(false);  // Keeps the answer between `min` and `max`.
  rt::Ref<FloatRef> min, max;

  void OnInitialize(const InitializeContext&, bool) override {
    CheckReferences();
    GetLimits();
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    if (_checked[0] != a || _checked[1] != b || _checked[2] != result) CheckReferences();
    auto limits = GetLimits();
    if (IsInt(a) && IsInt(b)) {
      int answer = Calculate<int>(ReadInt(a, "a"), ReadInt(b, "b"));
      // In doubles, so that a limit beyond the integers limits nothing.
      Write(result, limits ? rt::ToInt(Fields::Clamp<double>(answer, limits->first, limits->second)) : answer);
    } else {
      float answer = Calculate<float>(ReadFloat(a, "a"), ReadFloat(b, "b"));
      if (limits) answer = Fields::Clamp(answer, limits->first, limits->second);
      Write(result, IsInt(result) ? answer + 0.001f : answer);
    }
    return EvalResult::Success;
  }

 private:
  template <class T>
  T Calculate(Wide<T> a, Wide<T> b) const {
    using enum Method;
    switch (method) {
      case Add:
        return T(a + b);
      case Subtract:
        return T(a - b);
      case Multiply:
        return T(a * b);
      case Divide:
        return T(Quotient(a, b));
      case Mod:
        return T(Remainder(a, b));
      case Min:
        return T(a < b ? a : b);
      case Max:
        return T(a > b ? a : b);
    }
    throw rt::InvalidOperationException();
  }
  void CheckReferences() {
    CheckNumber(a, "a");
    CheckNumber(b, "b");
    CheckNumber(result, "result");
    if (result->GetIsReadOnly()) throw rt::NotSupportedException("result is readonly");
    _checked = {a, b, result};
  }
  std::optional<std::pair<float, float>> GetLimits() {
    if (!minMaxEnabled->GetValue()) return std::nullopt;
    float low = Require(min, "min"), high = Require(max, "max");
    if (!std::isfinite(low)) throw rt::ArgumentException("min is infinity or nan");
    if (!std::isfinite(high)) throw rt::ArgumentException("max is infinity or nan");
    if (low > high) throw rt::ArgumentOutOfRangeException("min");
    return std::pair(low, high);
  }

  std::array<rt::Ref<VariableReferenceBase>, 3> _checked;
};
RT_CLASS(IN_Number2Operation, RT_BASES(BasicInstruction), RT_FIELD(method), BY_REFERENCE(a), BY_REFERENCE(b),
         BY_REFERENCE(result), RT_FIELD(minMaxEnabled), RT_FIELD(min), RT_FIELD(max));

class IN_NumberComparison : public ConditionBehavior {
  RT_OBJECT(IN_NumberComparison)
  enum class Method { Equal, NotEqual, GreaterThan, LessThan, GreaterEqualThan, LessEqualThan };
  RT_NESTED_ENUM(Method, Equal, NotEqual, GreaterThan, LessThan, GreaterEqualThan, LessEqualThan)
  Method method = Method::Equal;
  rt::Ref<VariableReferenceBase> a, b;
  rt::Ref<BoolRef> result;
  rt::Ref<FloatRef> tolerance = VRef::Basic::Float(0);  // Floats that differ by no more than this are equal.

  EvalResult OnEvaluate(const TimeSession&) override { return Fields::Answer(result, Compare()); }
  virtual bool Compare() {
    CheckNumber(a, "a");
    CheckNumber(b, "b");
    return IsInt(a) && IsInt(b) ? IntCompare(ReadInt(a, "a"), ReadInt(b, "b"))
                                : FloatCompare(ReadFloat(a, "a"), ReadFloat(b, "b"));
  }
  virtual bool IntCompare(int a, int b) { return Holds(a, b); }
  virtual bool FloatCompare(float a, float b) {
    if (method == Method::Equal) return std::abs(a - b) <= tolerance->GetValue();
    if (method == Method::NotEqual) return std::abs(a - b) > tolerance->GetValue();
    return Holds(a, b);
  }

 private:
  template <class T>
  bool Holds(T a, T b) const {
    using enum Method;
    switch (method) {
      case Equal:
        return a == b;
      case NotEqual:
        return a != b;
      case GreaterThan:
        return a > b;
      case LessThan:
        return a < b;
      case GreaterEqualThan:
        return a >= b;
      case LessEqualThan:
        return a <= b;
    }
    throw rt::InvalidOperationException();
  }
};
RT_CLASS(IN_NumberComparison, RT_BASES(ConditionBehavior), RT_FIELD(method), BY_REFERENCE(a), BY_REFERENCE(b),
         RT_FIELD(result), RT_FIELD(tolerance));

class IN_NumberLerp : public BasicInstruction {
  RT_OBJECT(IN_NumberLerp)
  // InverseLerp reads `result` and writes `percent`.
  enum class Method { Lerp, LerpUnclamped, LerpAngle, SmoothStep, InverseLerp };
  RT_NESTED_ENUM(Method, Lerp, LerpUnclamped, LerpAngle, SmoothStep, InverseLerp)
  Method method = Method::Lerp;
  rt::Ref<FloatRef> from, to, percent, result;

  EvalResult OnEvaluate(const TimeSession&) override {
    float start = Require(from, "from"), end = Require(to, "to");
    switch (method) {
      case Method::Lerp:
        result->SetValue(rt::Lerp(start, end, Require(percent, "percent")));
        break;
      case Method::LerpUnclamped:
        result->SetValue(rt::LerpUnclamped(start, end, Require(percent, "percent")));
        break;
      case Method::LerpAngle:
        result->SetValue(LerpAngle(start, end, Require(percent, "percent")));
        break;
      case Method::SmoothStep:
        result->SetValue(SmoothStep(start, end, Require(percent, "percent")));
        break;
      case Method::InverseLerp:
        percent->SetValue(start == end ? 0 : rt::Clamp01((Require(result, "result") - start) / (end - start)));
    }
    return EvalResult::Success;
  }
};
RT_CLASS(IN_NumberLerp, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(from), RT_FIELD(to), OUTPUT(percent),
         OUTPUT(result));

class IN_NumberMinMaxOperation : public BasicInstruction {
  RT_OBJECT(IN_NumberMinMaxOperation)
  enum class Method { Clamp };
  RT_NESTED_ENUM(Method, Clamp)
  bool updateInitValueEverytime = false;  // Makes no difference: every run reads its operands.
  Method method = Method::Clamp;
  rt::Ref<VariableReferenceBase> origin, min, max, result;

  void OnBegin() override {
    for (const Variable& operand : {origin, min, max, result}) {
      if (!operand || operand->GetRawValue().IsEmpty())
        throw rt::NullReferenceException(GetName() + "指令异常，变量为空！");
      if (!IsNumber(operand)) throw rt::InvalidCastException(GetName() + "指令异常，类型不合法！");
    }
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    if (method != Method::Clamp) return EvalResult::Success;
    if (IsInt(origin) && IsInt(min) && IsInt(max))
      Write(result, Fields::Clamp(ReadInt(origin, "origin"), ReadInt(min, "min"), ReadInt(max, "max")));
    else
      Write(result, Fields::Clamp(ReadFloat(origin, "origin"), ReadFloat(min, "min"), ReadFloat(max, "max")));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_NumberMinMaxOperation, RT_BASES(BasicInstruction), RT_FIELD(updateInitValueEverytime), RT_FIELD(method),
         BY_REFERENCE(origin), BY_REFERENCE(min), BY_REFERENCE(max), OUTPUT_BY_REFERENCE(result));

// Makes one number of a list, and 0 of an empty one. The average of integers is truncated.
class IN_MultiNumberOperation : public BasicInstruction {
  RT_OBJECT(IN_MultiNumberOperation)
  enum class Method { Sum, Average, Min, Max, Random };
  RT_NESTED_ENUM(Method, Sum, Average, Min, Max, Random)
  rt::Ref<VariableReferenceBase> numbers;  // A list of integers or floats.
  Method method = Method::Sum;
  rt::Ref<FloatRef> result;
  // Draws for the method Random. A list randomizer without items of its own is given `numbers`.
  rt::Ref<IValueRandomizer> randomizer;

  void OnInitialize(const InitializeContext&, bool) override {
    if (!rt::Is<IntListRef>(numbers) && !rt::Is<FloatListRef>(numbers))
      throw rt::InvalidCastException("不支持的变量类型");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    if (auto integers = rt::Cast<IntListRef>(numbers))
      result->SetValue(float(Aggregate(Require(integers, "numbers"))));
    else
      result->SetValue(Aggregate(Require(rt::Cast<FloatListRef>(numbers), "numbers")));
    return EvalResult::Success;
  }

 private:
  template <class T>
  T Aggregate(const rt::Ref<List<T>>& numbers) const {
    if (numbers->GetCount() == 0) return 0;
    T sum = 0, least = std::numeric_limits<T>::max(), greatest = std::numeric_limits<T>::lowest();
    for (T number : *numbers) {
      sum = T(Wide<T>(sum) + number);
      least = std::min(least, number);
      greatest = std::max(greatest, number);
    }
    using enum Method;
    switch (method) {
      case Sum:
        return sum;
      case Average:
        return sum / T(numbers->GetCount());
      case Min:
        return least;
      case Max:
        return greatest;
      case Random:
        return Pick(numbers, randomizer);
    }
    return 0;
  }
};
RT_CLASS(IN_MultiNumberOperation, RT_BASES(BasicInstruction), BY_REFERENCE(numbers), RT_FIELD(method), OUTPUT(result),
         BY_REFERENCE(randomizer).With(RandomizerFilterAttribute, "BaseTypes=Quillfox.Lib.ItemFromListRandomizer<>"));

}  // namespace Quillfox::Lib
