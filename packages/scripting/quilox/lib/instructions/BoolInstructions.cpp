#include "scripting/quilox/lib/instructions/BoolInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(IN_Bool1Operation, RT_BASES(ConditionBehavior), RT_FIELD(method), RT_FIELD(boolVal), BY_REFERENCE(result),
         RT_FIELD(alwaysSuccess));
RT_CLASS(IN_Bool2Operation, RT_BASES(ConditionBehavior), RT_FIELD(method), RT_FIELD(a), RT_FIELD(b),
         BY_REFERENCE(resultRef), RT_FIELD(alwaysSuccess));
RT_CLASS(IN_BoolComparison, RT_BASES(ConditionBehavior), RT_FIELD(a), RT_FIELD(method), RT_FIELD(b), OUTPUT(result));
RT_CLASS(IN_MultiBoolComparison, RT_BASES(ConditionBehavior), BY_REFERENCE(bools), RT_FIELD(method), OUTPUT(result),
         BY_REFERENCE(randomizer).With(RandomizerFilterAttribute, "BaseTypes=Quillfox.Lib.ItemFromListRandomizer<>"));

void IN_Bool1Operation::OnInitialize(const InitializeContext&, bool) {
  if (!result) result = boolVal;
}

EvalResult IN_Bool1Operation::OnEvaluate(const TimeSession&) {
  if (method == Method::Set) result->SetValue(boolVal->GetValue());
  if (method == Method::Flip) result->SetValue(!boolVal->GetValue());
  return Fields::SuccessIf(alwaysSuccess->GetValue() || result->GetValue());
}

void IN_Bool2Operation::OnInitialize(const InitializeContext&, bool) {
  if (!resultRef) resultRef = a;
}

std::optional<bool> IN_Bool2Operation::Compute() {
  bool first = a->GetValue();
  switch (method) {
    case Method::AND:
      return first && b->GetValue();
    case Method::NAND:
      return !(first && b->GetValue());
    case Method::OR:
      return first || b->GetValue();
    case Method::NOR:
      return !(first || b->GetValue());
    case Method::XOR:
    case Method::NotEquals:
      return first != b->GetValue();
    case Method::XNOR:
    case Method::Equals:
      return first == b->GetValue();
  }
  return std::nullopt;
}

EvalResult IN_Bool2Operation::OnEvaluate(const TimeSession&) {
  if (std::optional<bool> answer = Compute()) resultRef->SetValue(*answer);
  return Fields::SuccessIf(alwaysSuccess->GetValue() || resultRef->GetValue());
}

EvalResult IN_BoolComparison::OnEvaluate(const TimeSession&) {
  bool first = a->GetValue(), second = b->GetValue();
  return Fields::Answer(result, method == Method::NotEquals ? first != second : first == second);
}

void IN_MultiBoolComparison::OnInitialize(const InitializeContext&, bool) {
  if (!rt::Is<IntListRef>(bools) && !rt::Is<FloatListRef>(bools) && !rt::Is<BoolListRef>(bools))
    throw rt::InvalidCastException("不支持的变量类型");
}

EvalResult IN_MultiBoolComparison::OnEvaluate(const TimeSession&) {
  ItemsView items = Fields::ListIn(bools, "bools")->GetView();
  int trueOnes = 0;
  for (int i = 0; i < items.GetCount(); ++i) {
    rt::Box item = items[i];
    trueOnes += item.GetOr(false) || item.GetOr(0) != 0 || item.GetOr(0.0f) != 0;
  }
  return Fields::Answer(result, method == Method::Or ? trueOnes > 0 : trueOnes == items.GetCount());
}

}  // namespace Quillfox::Lib
