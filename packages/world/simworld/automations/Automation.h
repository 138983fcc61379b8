#pragma once
#include <vector>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/Fwd.h"

// The world's rules have one shape: when a trigger of an automation fires, and the automation's condition holds for the
// source, the automation runs on the source. Each interface has a plain form, for a source of unknown class, and one
// for sources of class T; in the world that is SWEntity. Entities' rules are EntityReactionConf, quests bring their
// own.
namespace Kestrum::Nimbo::SimWorld {

namespace Automations {

class ITrigger;
class ICondition;
template <class T>
class ITriggerOf;
template <class T>
class IConditionOf;

class IAutomation : public virtual rt::Interface {
  RT_INTERFACE(IAutomation)
  virtual std::vector<rt::Ref<ITrigger>> GetTriggers() const = 0;
  virtual rt::Ref<ICondition> GetCondition() const = 0;
  // NotSupportedException for a source of another class. Errors of the run itself are logged.
  virtual void RunAny(rt::Ref<rt::Object> source) = 0;
};

template <class T>
class IAutomationOf : public virtual IAutomation {
 public:
  virtual std::vector<rt::Ref<ITriggerOf<T>>> GetTypedTriggers() const = 0;
  virtual rt::Ref<IConditionOf<T>> GetTypedCondition() const = 0;
  // Errors reach the caller.
  virtual void Run(rt::Ref<T> source) = 0;
  RT_TEMPLATE_RECORD(IAutomationOf, RT_BASES(IAutomation))
};

// Belongs to the automation that it fires, once it is bound to one.
class ITrigger : public virtual rt::Interface {
  RT_INTERFACE(ITrigger)
  virtual rt::Ref<IAutomation> GetAutomation() const = 0;
  // ArgumentNullException for none, NotSupportedException for one of other sources.
  virtual void SetAutomation(rt::Ref<IAutomation> automation) = 0;
};

template <class T>
class ITriggerOf : public virtual ITrigger {
 public:
  virtual rt::Ref<IAutomationOf<T>> GetTypedAutomation() const = 0;
  RT_TEMPLATE_RECORD(ITriggerOf, RT_BASES(ITrigger))
};

class ICondition : public virtual rt::Interface {
  RT_INTERFACE(ICondition)
  // NotSupportedException for a source of another class.
  virtual bool CheckAny(rt::Ref<rt::Object> source) const = 0;
};

template <class T>
class IConditionOf : public virtual ICondition {
 public:
  virtual bool Check(rt::Ref<T> source) const = 0;
  RT_TEMPLATE_RECORD(IConditionOf, RT_BASES(ICondition))
};

// For code outside the platform that offers jobs of its own.
class IJobRunner : public virtual rt::Interface {
  RT_INTERFACE(IJobRunner)
  virtual void RunAny(rt::Ref<rt::Object> source) = 0;
};
template <class T>
class IJobRunnerOf : public virtual IJobRunner {
 public:
  virtual void Run(rt::Ref<T> source) = 0;
};

// Writes the exception that is being handled to the world's log.
void LogRunFailure(const rt::Ref<rt::Object>& source);
// Writes to the world's log that a combined condition lacks a part.
void LogMissingCondition(const rt::Ref<rt::Object>& source);

template <class T>
class AutomationBase : public rt::Object, public virtual IAutomationOf<T> {
 public:
  void Run(rt::Ref<T> source) final {
    rt::Ref<IConditionOf<T>> condition = this->GetTypedCondition();
    if (condition.IsNull() || condition->Check(source)) DoRun(source);
  }
  void RunAny(rt::Ref<rt::Object> source) final {
    rt::Ref<T> typed = rt::Cast<T>(source);
    if (typed.IsNull()) throw rt::NotSupportedException();
    try {
      Run(typed);
    } catch (...) {
      LogRunFailure(source);
    }
  }
  std::vector<rt::Ref<ITrigger>> GetTriggers() const final {
    std::vector<rt::Ref<ITriggerOf<T>>> triggers = this->GetTypedTriggers();
    return {triggers.begin(), triggers.end()};
  }
  rt::Ref<ICondition> GetCondition() const final { return this->GetTypedCondition(); }
  RT_TEMPLATE_OBJECT(AutomationBase, RT_BASES(IAutomationOf<T>))

 protected:
  virtual void DoRun(rt::Ref<T> source) = 0;
};

template <class T>
class TriggerBase : public rt::Object, public virtual ITriggerOf<T> {
 public:
  rt::Ref<IAutomationOf<T>> GetTypedAutomation() const final { return _automation.Lock(); }
  rt::Ref<IAutomation> GetAutomation() const final { return _automation.Lock(); }
  void SetAutomation(rt::Ref<IAutomation> automation) final {
    if (automation.IsNull()) throw rt::ArgumentNullException("automation");
    auto typed = rt::Cast<IAutomationOf<T>>(automation);
    if (typed.IsNull()) throw rt::NotSupportedException("automation");
    _automation = typed;
  }
  RT_TEMPLATE_OBJECT(TriggerBase, RT_BASES(ITriggerOf<T>))

 private:
  rt::WeakRef<IAutomationOf<T>> _automation;
};

template <class T>
class ConditionBase : public rt::Object, public virtual IConditionOf<T> {
 public:
  bool CheckAny(rt::Ref<rt::Object> source) const final {
    rt::Ref<T> typed = rt::Cast<T>(source);
    if (typed.IsNull()) throw rt::NotSupportedException("source");
    return this->Check(typed);
  }
  RT_TEMPLATE_OBJECT(ConditionBase, RT_BASES(IConditionOf<T>))
};

// The combined conditions. TCondition is the union whose records they combine. A missing part is logged and makes the
// whole condition fail, save that Or still holds when another part does.
template <class T, class TCondition>
class AndBase : public ConditionBase<T> {
 public:
  RecordList<rt::Ref<TCondition>> conditions;

  bool Check(rt::Ref<T> source) const override {
    for (const rt::Ref<TCondition>& condition : OrEmpty(conditions)) {
      if (condition.IsNull()) return LogMissingCondition(source), false;
      if (!condition->Check(source)) return false;
    }
    return true;
  }
  RT_TEMPLATE_OBJECT(AndBase, RT_BASES(ConditionBase<T>), STOWBIN_FIELD(0, conditions).With(Stowbin::Array))
};

template <class T, class TCondition>
class OrBase : public ConditionBase<T> {
 public:
  RecordList<rt::Ref<TCondition>> conditions;

  bool Check(rt::Ref<T> source) const override {
    for (const rt::Ref<TCondition>& condition : OrEmpty(conditions)) {
      if (condition.IsNull())
        LogMissingCondition(source);
      else if (condition->Check(source))
        return true;
    }
    return false;
  }
  RT_TEMPLATE_OBJECT(OrBase, RT_BASES(ConditionBase<T>), STOWBIN_FIELD(0, conditions).With(Stowbin::Array))
};

template <class T, class TCondition>
class NotBase : public ConditionBase<T> {
 public:
  rt::Ref<TCondition> condition;

  bool Check(rt::Ref<T> source) const override {
    if (condition.IsNull()) return LogMissingCondition(source), false;
    return !condition->Check(source);
  }
  RT_TEMPLATE_OBJECT(NotBase, RT_BASES(ConditionBase<T>), STOWBIN_FIELD(0, condition))
};

}  // namespace Automations

// The unions of an entity's configuration, to which games can add records of their own.

// One step that the world performs on an entity. EntityActionProcessor knows how.
class IEntityActionConf : public virtual rt::Interface {
  RT_INTERFACE(IEntityActionConf)
};

namespace EntityReactions {
class IEntityTrigger : public virtual Automations::ITriggerOf<SWEntity> {
  RT_INTERFACE(IEntityTrigger)
};
}  // namespace EntityReactions

namespace EntityConditions {
class IEntityCondition : public virtual Automations::IConditionOf<SWEntity> {
  RT_INTERFACE(IEntityCondition)
};
}  // namespace EntityConditions

}  // namespace Kestrum::Nimbo::SimWorld
