#pragma once
#include "scripting/quilox/logics/LogicContainers.h"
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

}  // namespace Quillfox::Lib
