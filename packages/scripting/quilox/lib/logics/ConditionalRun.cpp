#include "scripting/quilox/lib/logics/ConditionalRun.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"
#include "scripting/quilox/variables/LogicUnitRef.h"

namespace Quillfox::Lib {

RT_CLASS(ConditionalRunLogicUnit::ICondition, RT_BASES(IRequireInitialize));
RT_CLASS(ConditionalRunLogicUnit::IAction, RT_BASES(IRequireInitialize));
RT_CLASS(ConditionalRunLogicUnit, RT_BASES(LogicUnitBase), RT_FIELD(condition).With(rt::ByReference),
         RT_FIELD(cancelOther), RT_FIELD(inverseResult), RT_FIELD(actionAfterCheck).With(rt::ByReference),
         RT_FIELD(actionOnSuccess).With(rt::ByReference), RT_FIELD(actionOnFailure).With(rt::ByReference));

void ConditionalRunLogicUnit::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  auto initialize = [&](rt::Ref<IRequireInitialize> field, const char* name) {
    if (field) field->Initialize(ctx.WithName(name), onlyEssentials);
  };
  initialize(inverseResult, "inverseResult");
  initialize(cancelOther, "cancelOther");
  initialize(condition, "condition");
  if (!actionOnSuccess) throw rt::NullReferenceException("actionOnSuccess");
  initialize(actionOnSuccess, "actionOnSuccess");
  initialize(actionOnFailure, "actionOnFailure");
  initialize(actionAfterCheck, "actionAfterCheck");
}

void ConditionalRunLogicUnit::OnRun() {
  uint32_t run = GetRunCount();
  // A check goes on during a pause, and may be over by now.
  if (!IsResuming()) rt::Ref(condition)->BeginCheck();
  if (run == GetRunCount() && !GetDestroyed()) OnTick({});
}

void ConditionalRunLogicUnit::OnTick(const TimeSession&) {
  if (!rt::Ref(condition)->IsChecking()) RunActions();
}

void ConditionalRunLogicUnit::RunActions() {
  bool succeeded = condition->GetResult() != inverseResult->GetValue();
  if (rt::Ref<IAction> action = actionAfterCheck) action->Execute();
  rt::Ref<IAction> chosen = succeeded ? actionOnSuccess : actionOnFailure;
  rt::Ref<IAction> other = succeeded ? actionOnFailure : actionOnSuccess;
  if (cancelOther->GetValue() && other) other->Cancel();
  if (chosen || succeeded) chosen->Execute();
  Stop();
}

void ConditionalRunLogicUnit::OnDispose() {
  if (condition) condition->Dispose();
  for (const rt::Ref<IAction>& action : {actionAfterCheck, actionOnSuccess, actionOnFailure}) {
    if (action) action->Dispose();
  }
}

class ConditionalRunLogicContainer : public BaseLogicContainer {
  RT_OBJECT(ConditionalRunLogicContainer)
  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return _logicUnit; }

 private:
  rt::Ref<ConditionalRunLogicUnit> _logicUnit = rt::New<ConditionalRunLogicUnit>();
};
RT_CLASS(ConditionalRunLogicContainer, RT_BASES(BaseLogicContainer),
         RT_FIELD(_logicUnit).Hidden().With(rt::Serialized));

// Is true for a true flag, a number above 0, and a text that is not blank. Other variables are an error.
class VarRefCondition : public rt::Object, public ConditionalRunLogicUnit::ICondition {
  RT_OBJECT(VarRefCondition)
  rt::Ref<VariableReferenceBase> variable;

  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {
    if (variable) variable->Initialize(ctx, onlyEssentials);
  }
  bool GetResult() const override { return _result; }
  void BeginCheck() override { _result = Read(); }
  bool IsChecking() override { return false; }
  void Dispose() override {}

 private:
  bool Read() const {
    if (!variable->GetIsValid()) {
      if (rt::Ref<Error> error = variable->GetError()) error->Throw();
      throw VariableInvalidException("The condition's variable is not valid.");
    }
    if (auto flag = rt::Cast<BoolRef>(variable)) return flag->GetValue();
    if (auto number = rt::Cast<IntRef>(variable)) return number->GetValue() > 0;
    if (auto number = rt::Cast<FloatRef>(variable)) return number->GetValue() > 0;
    if (auto text = rt::Cast<StringRef>(variable)) return !rt::IsBlank(text->GetValue().value_or(""));
    throw rt::NotSupportedException("不支持的变量类型：" + std::string(variable->GetType().GetFullName()));
  }

  bool _result = false;
};
RT_CLASS(VarRefCondition, RT_BASES(ConditionalRunLogicUnit::ICondition), RT_FIELD(variable).With(rt::ByReference));

// An instruction in a unit of its own, which the central runner ticks whatever becomes of the conditional unit.
class InstructionInOwnUnit : public rt::Object, public virtual IRequireInitialize {
  RT_OBJECT(InstructionInOwnUnit)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {
    if (!_logicUnit) {
      _logicUnit = rt::New<OneLineInstrLogicUnit>();
      _logicUnit->instruction = _instruction;
    }
    _logicUnit->Initialize(ctx, onlyEssentials);
    if (!onlyEssentials) LogicUnitMaster::Register(_logicUnit, ctx, false);
  }

 protected:
  InstructionInOwnUnit() = default;
  rt::Ref<Instruction> _instruction;
  rt::Ref<OneLineInstrLogicUnit> _logicUnit;
};
RT_CLASS(InstructionInOwnUnit, RT_BASES(IRequireInitialize), RT_FIELD(_instruction).Hidden().With(rt::ByReference));

// Runs an instruction to its end, and is true when its result is Success.
class RunInstrCondition : public InstructionInOwnUnit, public ConditionalRunLogicUnit::ICondition {
  RT_OBJECT(RunInstrCondition)
  bool GetResult() const override { return _result; }
  void BeginCheck() override {
    // The last check may have been given up while the instruction ran.
    _logicUnit->Stop();
    _logicUnit->Run();
    if (!_logicUnit->GetDestroyed()) IsChecking();
  }
  // Throws InvalidOperationException when somebody has paused or stopped the instruction's unit.
  bool IsChecking() override {
    if (_logicUnit->GetState() == LogicUnitState::Running) return true;
    if (_instruction->GetEvalResult() == EvalResult::Running)
      throw rt::InvalidOperationException("目标指令还在运行：" + std::string(_instruction->GetType().GetFullName()));
    _result = _instruction->GetEvalResult() == EvalResult::Success;
    return false;
  }
  void Dispose() override { LogicUnitMaster::Unregister(_logicUnit, true); }

 private:
  bool _result = false;
};
RT_CLASS(RunInstrCondition, RT_BASES(InstructionInOwnUnit, ConditionalRunLogicUnit::ICondition));

class RunInstrAction : public InstructionInOwnUnit, public ConditionalRunLogicUnit::IAction {
  RT_OBJECT(RunInstrAction)
  void Execute() override { _logicUnit->Run(); }
  void Cancel() override { _logicUnit->Stop(); }
  void Dispose() override {
    if (_logicUnit) DLog::Log("disposing: " + _logicUnit->GetId());
    LogicUnitMaster::Unregister(_logicUnit, true);
  }
};
RT_CLASS(RunInstrAction, RT_BASES(InstructionInOwnUnit, ConditionalRunLogicUnit::IAction));

// Runs and stops another unit.
class RunLogicUnitAction : public rt::Object, public ConditionalRunLogicUnit::IAction {
  RT_OBJECT(RunLogicUnitAction)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {
    if (_logicUnit) _logicUnit->Initialize(ctx, onlyEssentials);
  }
  void Execute() override {
    rt::Ref<IBasicLogicUnit> unit = _logicUnit->GetValue();
    if (!unit) throw rt::NullReferenceException("无法找到可运行的逻辑单元");
    unit->Run();
  }
  void Cancel() override {
    if (rt::Ref<IBasicLogicUnit> unit = _logicUnit->GetValue()) unit->Stop();
  }
  void Dispose() override {}

 private:
  rt::Ref<LogicUnitRef> _logicUnit;
};
RT_CLASS(RunLogicUnitAction, RT_BASES(ConditionalRunLogicUnit::IAction),
         RT_FIELD(_logicUnit).Hidden().With(rt::Serialized));

}  // namespace Quillfox::Lib
