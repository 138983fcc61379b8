#pragma once
#include "world/simworld/automations/Automation.h"
#include "world/simworld/automations/TriggerControllers.h"
#include "world/simworld/entity/SWEntity.h"

// An entity's rules: "when this happens to me, and that holds, do these".
namespace Kestrum::Nimbo::SimWorld {
namespace EntityReactions {

// Runs once for each of its triggers that matches what happened, also from within its own actions.
class EntityReactionConf : public Automations::AutomationBase<SWEntity> {
  RT_OBJECT(EntityReactionConf)
  RecordText name;
  RecordList<rt::Ref<IEntityTrigger>> triggers = std::vector<rt::Ref<IEntityTrigger>>();
  rt::Ref<IEntityCondition> condition;
  RecordList<rt::Ref<IEntityActionConf>> actions = std::vector<rt::Ref<IEntityActionConf>>();

  std::vector<rt::Ref<Automations::ITriggerOf<SWEntity>>> GetTypedTriggers() const override;
  rt::Ref<Automations::IConditionOf<SWEntity>> GetTypedCondition() const override { return condition; }

 protected:
  void DoRun(rt::Ref<SWEntity> source) override;
};

class EntityTrigger : public Automations::TriggerBase<SWEntity>, public virtual IEntityTrigger {
  RT_OBJECT(EntityTrigger)
};

// Answers a common event of the entity, with any argument. Letter case does not count in names of events and messages
// and in their arguments; it does in names of states.
class EntityEventTrigger : public EntityTrigger {
  RT_OBJECT(EntityEventTrigger)
  RecordText eventName;
};

// Answers an event that content defines, if it has just this argument, or none.
class EntityCustomEventTrigger : public EntityTrigger {
  RT_OBJECT(EntityCustomEventTrigger)
  RecordText eventName;
  RecordText argument;
};

class EntityMessageTrigger : public EntityTrigger {
  RT_OBJECT(EntityMessageTrigger)
  RecordText name;
  RecordText arg;
};

// Answers the entity's entering a state.
class EntityStateChangeTrigger : public EntityTrigger {
  RT_OBJECT(EntityStateChangeTrigger)
  RecordText entityState;
};

class EntityStateTransitionTrigger : public EntityTrigger {
  RT_OBJECT(EntityStateTransitionTrigger)
  enum class Phase : int32_t { In = 0, Out = 1, Not = 2 };
  RT_NESTED_ENUM(Phase, In, Out, Not)

  Phase phase = Phase::In;
  RecordText eventName;  // the name of a state

  // Tells whether the state is the one entered, the one left, or neither of them. NotSupportedException for an unknown
  // phase.
  bool CheckSignalMatches(const EntityStateTransitionSignal& signal) const;
};

// Answers while the entity is dragged and rests over another one.
class EntityDragHoverTrigger : public EntityTrigger,
                               public ICreateEntityControllerSimpleOf<EntityDragHoverTriggerController> {
  RT_OBJECT(EntityDragHoverTrigger)
};

// Answers texts on a radio channel.
class RadioTrigger : public EntityTrigger, public ICreateEntityControllerSimpleOf<EntityRadioReceiverController> {
  RT_OBJECT(RadioTrigger)
  RecordText channel;
  RecordText argument;
  rt::Ref<rt::Transform> receiverTrans;  // in place of the entity's own
  bool isRangedReceiver = false;         // heeds the range of what is sent with one
  bool isRangedByCanvas = false;
};

// Never fires: nothing reads the key.
class DebugKeyDownTrigger : public EntityTrigger,
                            public ICreateEntityControllerSimpleOf<DebugKeyDownTriggerController> {
  RT_OBJECT(DebugKeyDownTrigger)
  rt::KeyCode keyCode = rt::KeyCode();
};

}  // namespace EntityReactions

// Answers an event if its argument fits a pattern.
class ArgMatchingTrigger : public EntityReactions::EntityTrigger {
  RT_OBJECT(ArgMatchingTrigger)
  enum class MatchMode : int32_t { Equal = 0, Contains = 1, StartsWith = 2, EndsWith = 3, Regex = 4 };
  RT_NESTED_ENUM(MatchMode, Equal, Contains, StartsWith, EndsWith, Regex)

  RecordText eventName;
  RecordText arg;
  MatchMode matchMode = MatchMode::Equal;
  bool invertMatchResult = false;

  // Letter case counts only in regular expressions, which may match anywhere in the argument. NotSupportedException for
  // an unknown mode, ArgumentException for a malformed expression.
  static bool ArgMatches(const ArgMatchingTrigger& trigger, std::string_view argument);
};

namespace EntityReactions {
class EntityEventTriggerWithArg : public ArgMatchingTrigger {
  RT_OBJECT(EntityEventTriggerWithArg)
};
}  // namespace EntityReactions

class EntityCustomEventTriggerWithArg : public ArgMatchingTrigger {
  RT_OBJECT(EntityCustomEventTriggerWithArg)
};

// Runs reactions by name.
class EntityReactionHelper {
 public:
  // Runs all of the entity's reactions of that name, in any letter case, whose conditions hold.
  static void Run(rt::Ref<SWEntity> entity, const RecordText& reactionName);
  static void TriggerReaction(rt::Ref<SWEntity> entity, const RecordText& reactionName) {
    Run(std::move(entity), reactionName);
  }
};

}  // namespace Kestrum::Nimbo::SimWorld
