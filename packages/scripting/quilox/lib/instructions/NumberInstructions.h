#pragma once
#include <array>

#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"
#include "scripting/quilox/variables/VRef.h"

// Arithmetic. A field of any kind takes an IntRef or a FloatRef here. Operands that are all integers are calculated as
// integers, which wrap around; any others as floats. An integer result gets a float truncated.
namespace Quillfox::Lib {

class IN_Number1Operation : public BasicInstruction {
  RT_OBJECT(IN_Number1Operation)
  enum class Method { Set, Abs, Flip, Clamp01 };
  RT_NESTED_ENUM(Method, Set, Abs, Flip, Clamp01)
  Method method = Method::Set;
  rt::Ref<VariableReferenceBase> number, result;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

// An integer divided by 0 gives 0, with itself as the remainder. A float gets 0.001 added before it is truncated.
class IN_Number2Operation : public BasicInstruction {
  RT_OBJECT(IN_Number2Operation)
  enum class Method { Add, Subtract, Multiply, Divide, Mod, Min, Max };
  RT_NESTED_ENUM(Method, Add, Subtract, Multiply, Divide, Mod, Min, Max)
  Method method = Method::Add;
  rt::Ref<VariableReferenceBase> a, b, result;
  rt::Ref<BoolRef> minMaxEnabled = VRef::Basic::Bool(false);  // Keeps the answer between `min` and `max`.
  rt::Ref<FloatRef> min, max;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  void CheckReferences();
  std::optional<std::pair<float, float>> GetLimits();

  std::array<rt::Ref<VariableReferenceBase>, 3> _checked;
};

class IN_NumberComparison : public ConditionBehavior {
  RT_OBJECT(IN_NumberComparison)
  enum class Method { Equal, NotEqual, GreaterThan, LessThan, GreaterEqualThan, LessEqualThan };
  RT_NESTED_ENUM(Method, Equal, NotEqual, GreaterThan, LessThan, GreaterEqualThan, LessEqualThan)
  Method method = Method::Equal;
  rt::Ref<VariableReferenceBase> a, b;
  rt::Ref<BoolRef> result;
  rt::Ref<FloatRef> tolerance = VRef::Basic::Float(0);  // Floats that differ by no more than this are equal.

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
  virtual bool Compare();
  virtual bool IntCompare(int a, int b);
  virtual bool FloatCompare(float a, float b);
};

class IN_NumberLerp : public BasicInstruction {
  RT_OBJECT(IN_NumberLerp)
  // InverseLerp reads `result` and writes `percent`.
  enum class Method { Lerp, LerpUnclamped, LerpAngle, SmoothStep, InverseLerp };
  RT_NESTED_ENUM(Method, Lerp, LerpUnclamped, LerpAngle, SmoothStep, InverseLerp)
  Method method = Method::Lerp;
  rt::Ref<FloatRef> from, to, percent, result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_NumberMinMaxOperation : public BasicInstruction {
  RT_OBJECT(IN_NumberMinMaxOperation)
  enum class Method { Clamp };
  RT_NESTED_ENUM(Method, Clamp)
  bool updateInitValueEverytime = false;  // Makes no difference: every run reads its operands.
  Method method = Method::Clamp;
  rt::Ref<VariableReferenceBase> origin, min, max, result;

 protected:
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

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

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
