#pragma once
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/variables/LogicUnitRef.h"
#include "scripting/quilox/variables/VRef.h"

namespace Quillfox::Lib {

// Each run makes one check, which may take several ticks, starts the action that the result chooses, and stops. It does
// not wait for the action.
class ConditionalRunLogicUnit : public LogicUnitBase {
  RT_OBJECT(ConditionalRunLogicUnit)
  class ICondition : public virtual IRequireInitialize {
    RT_INTERFACE(ICondition)
    // Returns the result of the last check that is over.
    virtual bool GetResult() const = 0;
    virtual void BeginCheck() = 0;
    virtual bool IsChecking() = 0;
    virtual void Dispose() = 0;
  };
  class IAction : public virtual IRequireInitialize {
    RT_INTERFACE(IAction)
    virtual void Execute() = 0;
    virtual void Cancel() = 0;
    virtual void Dispose() = 0;
  };

  rt::Ref<ICondition> condition;
  // Cancels the action that was not chosen, which an earlier run may have started.
  rt::Ref<BoolRef> cancelOther = VRef::Basic::Bool(false);
  rt::Ref<BoolRef> inverseResult = VRef::Basic::Bool(false);
  // Is started after every check, before the chosen action. Like actionOnFailure it may be absent.
  rt::Ref<IAction> actionAfterCheck;
  rt::Ref<IAction> actionOnSuccess;
  rt::Ref<IAction> actionOnFailure;

  void OnValidate() override {}

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnRun() override;
  void OnTick(const TimeSession&) override;
  void OnDispose() override;
  // A check whose instruction meets an error has failed, and is followed by what is to come then.
  bool StopsOnError() const override { return false; }

 private:
  void RunActions();
};

class ConditionalRunLogicContainer : public BaseLogicContainer {
  RT_OBJECT(ConditionalRunLogicContainer)
  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return _logicUnit; }

 private:
  rt::Ref<ConditionalRunLogicUnit> _logicUnit = rt::New<ConditionalRunLogicUnit>();
};

// Is true for a true flag, a number above 0, and a text that is not blank. Other variables are an error.
class VarRefCondition : public rt::Object, public ConditionalRunLogicUnit::ICondition {
  RT_OBJECT(VarRefCondition)
  rt::Ref<VariableReferenceBase> variable;

  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  bool GetResult() const override { return _result; }
  void BeginCheck() override { _result = Read(); }
  bool IsChecking() override { return false; }
  void Dispose() override {}

 private:
  bool Read() const;
  bool _result = false;
};

// An instruction in a unit of its own, which the central runner ticks whatever becomes of the conditional unit.
class InstructionInOwnUnit : public rt::Object, public virtual IRequireInitialize {
  RT_OBJECT(InstructionInOwnUnit)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;

 protected:
  InstructionInOwnUnit() = default;
  rt::Ref<Instruction> _instruction;
  rt::Ref<OneLineInstrLogicUnit> _logicUnit;
};

// Runs an instruction to its end, and is true when its result is Success.
class RunInstrCondition : public InstructionInOwnUnit, public ConditionalRunLogicUnit::ICondition {
  RT_OBJECT(RunInstrCondition)
  bool GetResult() const override { return _result; }
  void BeginCheck() override;
  // Throws InvalidOperationException when somebody has paused or stopped the instruction's unit.
  bool IsChecking() override;
  void Dispose() override;

 private:
  bool _result = false;
};

class RunInstrAction : public InstructionInOwnUnit, public ConditionalRunLogicUnit::IAction {
  RT_OBJECT(RunInstrAction)
  void Execute() override { _logicUnit->Run(); }
  void Cancel() override { _logicUnit->Stop(); }
  void Dispose() override;
};

// Runs and stops another unit.
class RunLogicUnitAction : public rt::Object, public ConditionalRunLogicUnit::IAction {
  RT_OBJECT(RunLogicUnitAction)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void Execute() override;
  void Cancel() override;
  void Dispose() override {}

 private:
  rt::Ref<LogicUnitRef> _logicUnit;
};

}  // namespace Quillfox::Lib
