#include "scripting/quilox/lib/logics/CrudeStateMachineConditions.h"

#include "engine/scene/content/Authored.h"

namespace Quillfox::Lib::CSM {

RT_CLASS(BoolCheckCondition, RT_BASES(ValueCheckCondition<BoolRef>), RT_FIELD(reverseResult));
RT_CLASS(FloatCheckCondition, RT_BASES(ValueCheckCondition<FloatRef>), RT_FIELD(operator_).As("operator"),
         RT_FIELD(other));
RT_CLASS(IntCheckCondition, RT_BASES(ValueCheckCondition<IntRef>), RT_FIELD(operator_).As("operator"), RT_FIELD(other));
RT_CLASS(RunInstrCondition, RT_BASES(ICondition), RT_FIELD(_instruction).Hidden().With(rt::ByReference));
RT_CLASS(TriggerCheckCondition, RT_BASES(ICondition), RT_FIELD(trigger).With(rt::ByReference));

namespace {

template <class Operator>
[[noreturn]] void Refuse(Operator unknown) {
  throw rt::NotSupportedException("不支持的操作符：" + rt::EnumName(unknown));
}

}  // namespace

bool FloatCheckCondition::GetResult() {
  float left = value->GetValue(), right = other->GetValue();
  switch (operator_) {
    case Operator::LessThan:
      return left < right;
    case Operator::GreaterThan:
      return left > right;
  }
  Refuse(operator_);
}

bool IntCheckCondition::GetResult() {
  int left = value->GetValue(), right = other->GetValue();
  switch (operator_) {
    case Operator::Equal:
      return left == right;
    case Operator::NotEqual:
      return left != right;
    case Operator::LessThan:
      return left < right;
    case Operator::LessThanOrEqual:
      return left <= right;
    case Operator::GreaterThan:
      return left > right;
    case Operator::GreaterThanOrEqual:
      return left >= right;
  }
  Refuse(operator_);
}

void RunInstrCondition::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  auto container = rt::Cast<ILogicUnitContainer>(ctx.EngineObject);
  if (!container) throw rt::NotSupportedException();
  if (rt::Is<ITimebasedInstruction>(_instruction)) throw rt::NotSupportedException("不支持非瞬时指令");
  InstructionExtensions::TryInitialize(_instruction, container->GetLogicUnit(), ctx, onlyEssentials);
}

void TriggerCheckCondition::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  trigger->Initialize(ctx, onlyEssentials);
  trigger->GetOnTriggered()->AddListener(EngineDestroyableExtensions::GetDestroyable(ctx.EngineObject),
                                         {rt::WeakRef(this), &TriggerCheckCondition::OnTriggered});
}

}  // namespace Quillfox::Lib::CSM
