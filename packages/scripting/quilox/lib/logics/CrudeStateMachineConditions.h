#pragma once
#include "engine/core/Describe.h"
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/lib/logics/CrudeStateMachine.h"
#include "scripting/quilox/variables/VRef.h"

// What a transition of the state machine can wait for. Each is asked in every tick in which its transition may fire.
namespace Quillfox::Lib::CSM {

template <class T>
class ValueCheckCondition : public FieldInitializer, public ICondition {
 public:
  rt::Ref<T> value;
  RT_TEMPLATE_OBJECT(ValueCheckCondition, RT_BASES(FieldInitializer, ICondition), RT_FIELD(value))
};

class BoolCheckCondition : public ValueCheckCondition<BoolRef> {
  RT_OBJECT(BoolCheckCondition)
  bool reverseResult = false;
  bool GetResult() override { return value->GetValue() != reverseResult; }
};

class FloatCheckCondition : public ValueCheckCondition<FloatRef> {
  RT_OBJECT(FloatCheckCondition)
  enum class Operator { LessThan, GreaterThan };
  RT_NESTED_ENUM(Operator, LessThan, GreaterThan)
  Operator operator_ = Operator::LessThan;
  rt::Ref<FloatRef> other;
  bool GetResult() override;
};

class IntCheckCondition : public ValueCheckCondition<IntRef> {
  RT_OBJECT(IntCheckCondition)
  enum class Operator { Equal, NotEqual, LessThan, LessThanOrEqual, GreaterThan, GreaterThanOrEqual };
  RT_NESTED_ENUM(Operator, Equal, NotEqual, LessThan, LessThanOrEqual, GreaterThan, GreaterThanOrEqual)
  Operator operator_ = Operator::Equal;
  rt::Ref<IntRef> other;
  bool GetResult() override;
};

// Is true when one evaluation of its instruction gives Success, and never after an error. A time-based instruction is
// refused.
class RunInstrCondition : public rt::Object, public ICondition {
  RT_OBJECT(RunInstrCondition)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  bool GetResult() override { return _instruction->CanEvaluate() && _instruction->Evaluate({}) == EvalResult::Success; }

 private:
  rt::Ref<Instruction> _instruction;
};

// Is true once after each firing of its trigger.
class TriggerCheckCondition : public rt::Object, public ICondition {
  RT_OBJECT(TriggerCheckCondition)
  rt::Ref<ITrigger> trigger;
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  bool GetResult() override { return std::exchange(_isTriggered, false); }

 private:
  void OnTriggered() { _isTriggered = true; }
  bool _isTriggered = false;
};

}  // namespace Quillfox::Lib::CSM
