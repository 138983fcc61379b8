/*
 * Gives the state machine yes-or-no conditions of three kinds: comparisons of referenced values,
 * the result of an instruction, and the firing of a trigger. Initialize has to come before the
 * first GetResult, since it prepares the instruction and attaches the listener to the trigger. The
 * comparisons keep nothing between calls, whereas the trigger condition holds a flag that its
 * listener sets and GetResult clears.
 */
#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/lib/logics/CrudeStateMachine.h"
#include "scripting/quilox/variables/VRef.h"

// What a transition of the state machine can wait for. Each is asked in every tick in which its transition may fire.
namespace Quillfox::Lib::CSM {

namespace {

// Reached only when an operator field holds a value outside its enum, as the switches return for
// each named one. Being noreturn, it lets those methods end without a return.
template <class Operator>
[[noreturn]] void Refuse(Operator unknown) {
  throw rt::NotSupportedException("不支持的操作符：" + rt::EnumName(unknown));
}

}  // namespace

// Leaves GetResult to the subclasses, which read the value anew on each call.
template <class T>
class ValueCheckCondition : public FieldInitializer, public ICondition {
 public:
  rt::Ref<T> value;
  RT_TEMPLATE_OBJECT(ValueCheckCondition, RT_BASES(FieldInitializer, ICondition), RT_FIELD(value))
};

class BoolCheckCondition : public ValueCheckCondition<BoolRef> {
  RT_OBJECT(BoolCheckCondition)
  bool reverseResult = false;
  // The inequality inverts the value when reverseResult is set: true against true gives false,
  // false against true gives true.
  bool GetResult() override { return value->GetValue() != reverseResult; }
};
RT_CLASS(BoolCheckCondition, RT_BASES(ValueCheckCondition<BoolRef>), RT_FIELD(reverseResult));

class FloatCheckCondition : public ValueCheckCondition<FloatRef> {
  RT_OBJECT(FloatCheckCondition)
  enum class Operator { LessThan, GreaterThan };
  RT_NESTED_ENUM(Operator, LessThan, GreaterThan)
  Operator operator_ = Operator::LessThan;
  rt::Ref<FloatRef> other;
  // Equal operands satisfy neither operator: 2.0 against 2.0 is false both ways, and so is a
  // comparison with NaN.
  bool GetResult() override {
    float left = value->GetValue(), right = other->GetValue();
    switch (operator_) {
      case Operator::LessThan:
        return left < right;
      case Operator::GreaterThan:
        return left > right;
    }
    Refuse(operator_);
  }
};
// The member has a trailing underscore because operator is a C++ keyword; the field is named
// without it.
RT_CLASS(FloatCheckCondition, RT_BASES(ValueCheckCondition<FloatRef>), RT_FIELD(operator_).As("operator"),
         RT_FIELD(other));

class IntCheckCondition : public ValueCheckCondition<IntRef> {
  RT_OBJECT(IntCheckCondition)
  enum class Operator { Equal, NotEqual, LessThan, LessThanOrEqual, GreaterThan, GreaterThanOrEqual };
  RT_NESTED_ENUM(Operator, Equal, NotEqual, LessThan, LessThanOrEqual, GreaterThan, GreaterThanOrEqual)
  Operator operator_ = Operator::Equal;
  rt::Ref<IntRef> other;
  // With 3 on both sides, Equal, LessThanOrEqual and GreaterThanOrEqual hold and the other three
  // do not.
  bool GetResult() override {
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
};
RT_CLASS(IntCheckCondition, RT_BASES(ValueCheckCondition<IntRef>), RT_FIELD(operator_).As("operator"), RT_FIELD(other));

// Is true when one evaluation of its instruction gives Success, and never after an error. A time-based instruction is
// refused.
class RunInstrCondition : public rt::Object, public ICondition {
  RT_OBJECT(RunInstrCondition)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {
    auto container = rt::Cast<ILogicUnitContainer>(ctx.EngineObject);
    if (!container) throw rt::NotSupportedException();
    // Checked before TryInitialize, so that a refused instruction is not initialized first.
    if (rt::Is<ITimebasedInstruction>(_instruction)) throw rt::NotSupportedException("不支持非瞬时指令");
    InstructionExtensions::TryInitialize(_instruction, container->GetLogicUnit(), ctx, onlyEssentials);
  }
  // The instruction runs again on each call, so its effects repeat. A Running result counts as
  // false, like Failed.
  bool GetResult() override { return _instruction->CanEvaluate() && _instruction->Evaluate({}) == EvalResult::Success; }

 private:
  rt::Ref<Instruction> _instruction;
};
RT_CLASS(RunInstrCondition, RT_BASES(ICondition), RT_FIELD(_instruction).Hidden().With(rt::ByReference));

// Is true once after each firing of its trigger.
class TriggerCheckCondition : public rt::Object, public ICondition {
  RT_OBJECT(TriggerCheckCondition)
  rt::Ref<ITrigger> trigger;
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {
    trigger->Initialize(ctx, onlyEssentials);
    // The listener refers to this condition weakly, so the subscription does not keep it alive.
    trigger->GetOnTriggered()->AddListener(EngineDestroyableExtensions::GetDestroyable(ctx.EngineObject),
                                           {rt::WeakRef(this), &TriggerCheckCondition::OnTriggered});
  }
  // Reading clears the flag. Two firings before one call give a single true, and a firing stays
  // pending until the next call.
  bool GetResult() override { return std::exchange(_isTriggered, false); }

 private:
  void OnTriggered() { _isTriggered = true; }
  bool _isTriggered = false;
};
RT_CLASS(TriggerCheckCondition, RT_BASES(ICondition), RT_FIELD(trigger).With(rt::ByReference));

}  // namespace Quillfox::Lib::CSM
