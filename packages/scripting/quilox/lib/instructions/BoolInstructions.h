#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"
#include "scripting/quilox/variables/VRef.h"

// Logic on flags. Each is a condition: it writes its answer, and fails when that is false.
namespace Quillfox::Lib {

class IN_Bool1Operation : public ConditionBehavior {
  RT_OBJECT(IN_Bool1Operation)
  enum class Method { Set, Flip };
  RT_NESTED_ENUM(Method, Set, Flip)
  Method method = Method::Set;
  rt::Ref<BoolRef> boolVal;
  rt::Ref<BoolRef> result;  // Without it, `boolVal` is changed in place.
  rt::Ref<BoolRef> alwaysSuccess;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Reads `b` only when `a` leaves the answer open.
class IN_Bool2Operation : public ConditionBehavior {
  RT_OBJECT(IN_Bool2Operation)
  enum class Method { AND, NAND, OR, NOR, XOR, XNOR, Equals, NotEquals };
  RT_NESTED_ENUM(Method, AND, NAND, OR, NOR, XOR, XNOR, Equals, NotEquals)
  Method method = Method::AND;
  rt::Ref<BoolRef> a, b;
  rt::Ref<BoolRef> resultRef;  // Without it, `a` is overwritten.
  rt::Ref<BoolRef> alwaysSuccess;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  std::optional<bool> Compute();
};

class IN_BoolComparison : public ConditionBehavior {
  RT_OBJECT(IN_BoolComparison)
  enum class Method { Equals, NotEquals };
  RT_NESTED_ENUM(Method, Equals, NotEquals)
  Method method = Method::Equals;
  rt::Ref<BoolRef> a, b, result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Tells whether all items of a list are true, or any. A number is true unless it is 0.
class IN_MultiBoolComparison : public ConditionBehavior {
  RT_OBJECT(IN_MultiBoolComparison)
  enum class Method { And, Or };
  RT_NESTED_ENUM(Method, And, Or)
  rt::Ref<VariableReferenceBase> bools;  // A list of flags, integers or floats.
  Method method = Method::And;
  rt::Ref<BoolRef> result;
  rt::Ref<IValueRandomizer> randomizer;  // It is initialised, but neither method draws from it.

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
