/*
 * Conditions that read flag variables, work out one flag, store it and turn it into success or
 * failure. The one- and two-operand operations choose their output variable in OnInitialize, so
 * that must run before OnEvaluate, and their `alwaysSuccess` flag can override a false answer. The
 * comparison and the list test hand their answer and output variable to Fields::Answer instead.
 */
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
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
  // Changes only the outcome: the flag written to `result` stays the same.
  rt::Ref<BoolRef> alwaysSuccess;

  void OnInitialize(const InitializeContext&, bool) override {
    // From here on both fields refer to one variable. Flip then toggles it at each evaluation:
    // true becomes false and the step fails, and the next time false becomes true and it succeeds.
    if (!result) result = boolVal;
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    if (method == Method::Set) result->SetValue(boolVal->GetValue());
    if (method == Method::Flip) result->SetValue(!boolVal->GetValue());
    return Fields::SuccessIf(alwaysSuccess->GetValue() || result->GetValue());
  }
};
RT_CLASS(IN_Bool1Operation, RT_BASES(ConditionBehavior), RT_FIELD(method), RT_FIELD(boolVal), BY_REFERENCE(result),
         RT_FIELD(alwaysSuccess));

// Reads `b` only when `a` leaves the answer open.
class IN_Bool2Operation : public ConditionBehavior {
  RT_OBJECT(IN_Bool2Operation)
  enum class Method { AND, NAND, OR, NOR, XOR, XNOR, Equals, NotEquals };
  RT_NESTED_ENUM(Method, AND, NAND, OR, NOR, XOR, XNOR, Equals, NotEquals)
  Method method = Method::AND;
  rt::Ref<BoolRef> a, b;
  rt::Ref<BoolRef> resultRef;  // Without it, `a` is overwritten.
  rt::Ref<BoolRef> alwaysSuccess;

  void OnInitialize(const InitializeContext&, bool) override {
    // Sharing the variable makes the answer the next evaluation's `a`. With AND, once `b` has been
    // false `a` is false too, and stays so until something else sets it.
    if (!resultRef) resultRef = a;
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    // Without an answer the variable is not written, and the outcome below follows the value it
    // already had.
    if (std::optional<bool> answer = Compute()) resultRef->SetValue(*answer);
    return Fields::SuccessIf(alwaysSuccess->GetValue() || resultRef->GetValue());
  }

 private:
  std::optional<bool> Compute() {
    bool first = a->GetValue();
    switch (method) {
      case Method::AND:
        // The && and || operators do the skipping: with `a` false, AND gives false and NAND gives
        // true without touching `b`. The four equality methods further down need both flags.
        return first && b->GetValue();
      case Method::NAND:
        return !(first && b->GetValue());
      case Method::OR:
        return first || b->GetValue();
      case Method::NOR:
        return !(first || b->GetValue());
      // On two flags, exclusive or is the same as being different, and its negation the same as
      // being equal, so the names share cases.
      case Method::XOR:
      case Method::NotEquals:
        return first != b->GetValue();
      case Method::XNOR:
      case Method::Equals:
        return first == b->GetValue();
    }
    // Reached only if `method` holds a value outside the enumeration.
    return std::nullopt;
  }
};
RT_CLASS(IN_Bool2Operation, RT_BASES(ConditionBehavior), RT_FIELD(method), RT_FIELD(a), RT_FIELD(b),
         BY_REFERENCE(resultRef), RT_FIELD(alwaysSuccess));

class IN_BoolComparison : public ConditionBehavior {
  RT_OBJECT(IN_BoolComparison)
  enum class Method { Equals, NotEquals };
  RT_NESTED_ENUM(Method, Equals, NotEquals)
  Method method = Method::Equals;
  rt::Ref<BoolRef> a, b, result;

  EvalResult OnEvaluate(const TimeSession&) override {
    bool first = a->GetValue(), second = b->GetValue();
    // Equality is the fallback: every method value other than NotEquals is treated as Equals.
    return Fields::Answer(result, method == Method::NotEquals ? first != second : first == second);
  }
};
RT_CLASS(IN_BoolComparison, RT_BASES(ConditionBehavior), RT_FIELD(a), RT_FIELD(method), RT_FIELD(b), OUTPUT(result));

// Tells whether all items of a list are true, or any. A number is true unless it is 0.
class IN_MultiBoolComparison : public ConditionBehavior {
  RT_OBJECT(IN_MultiBoolComparison)
  enum class Method { And, Or };
  RT_NESTED_ENUM(Method, And, Or)
  rt::Ref<VariableReferenceBase> bools;  // A list of flags, integers or floats.
  Method method = Method::And;
  rt::Ref<BoolRef> result;
  rt::Ref<IValueRandomizer> randomizer;  // It is initialised, but neither method draws from it.

  void OnInitialize(const InitializeContext&, bool) override {
    // Checked at initialisation, so that a variable of the wrong type is reported before the first
    // evaluation.
    if (!rt::Is<IntListRef>(bools) && !rt::Is<FloatListRef>(bools) && !rt::Is<BoolListRef>(bools))
      throw rt::InvalidCastException("不支持的变量类型");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    ItemsView items = Fields::Given(Fields::ListIn(bools, "bools"), "bools")->GetView();
    int trueOnes = 0;
    for (int i = 0; i < items.GetCount(); ++i) {
      rt::Box item = items[i];
      // Each GetOr falls back to a false or zero value when the item has another type, so only the
      // matching test can count it. The sum grows by 0 or 1 per item, whatever the number: -2
      // counts once, and so does NaN, as it differs from 0.
      trueOnes += item.GetOr(false) || item.GetOr(0) != 0 || item.GetOr(0.0f) != 0;
    }
    // For the integers 1, 0, 3 the count is 2 of 3, so Or is true and And is false. An empty list
    // gives 0 of 0, which makes And true and Or false.
    return Fields::Answer(result, method == Method::Or ? trueOnes > 0 : trueOnes == items.GetCount());
  }
};
RT_CLASS(IN_MultiBoolComparison, RT_BASES(ConditionBehavior), BY_REFERENCE(bools), RT_FIELD(method), OUTPUT(result),
         BY_REFERENCE(randomizer).With(RandomizerFilterAttribute, "BaseTypes=Quillfox.Lib.ItemFromListRandomizer<>"));

}  // namespace Quillfox::Lib
