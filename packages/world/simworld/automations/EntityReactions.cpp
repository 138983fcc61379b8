/*
 * Matches triggers against what happened to an entity and runs the actions of its reactions. A
 * reaction gives its triggers to the automation base as a typed list and, when it runs, passes its
 * actions to the action processor. The tests for states and arguments only compare a signal with
 * the trigger's settings and change nothing. Running by name does not ask the triggers: it goes
 * through the reactions in the entity's configuration in their order.
 */
#include "world/simworld/automations/EntityReactions.h"

#include "engine/core/text/Text.h"
#include "engine/text/Regex.h"
#include "foundation/plainkit/Logger.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/Utilities.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityReactions::EntityReactionConf, RT_BASES(Automations::AutomationBase<SWEntity>), STOWBIN_RECORD,
         STOWBIN_FIELD(0, name), STOWBIN_FIELD(1, triggers).With(Stowbin::Array), STOWBIN_FIELD(2, condition),
         STOWBIN_FIELD(3, actions).With(Stowbin::Array));
RT_CLASS(EntityReactions::EntityTrigger, RT_BASES(Automations::TriggerBase<SWEntity>, IEntityTrigger));
RT_CLASS(ArgMatchingTrigger, RT_BASES(EntityReactions::EntityTrigger), STOWBIN_FIELD(0, eventName),
         STOWBIN_FIELD(1, arg), STOWBIN_FIELD(2, matchMode), STOWBIN_FIELD(3, invertMatchResult));

// The trigger union with its tags.
#define TRIGGER(Name, tag, ...) RT_CLASS(Name, STOWBIN_RECORD, STOWBIN_TAG(IEntityTrigger, tag), __VA_ARGS__)
#define PLAIN RT_BASES(EntityReactions::EntityTrigger)
#define WITH_CONTROLLER RT_BASES(EntityReactions::EntityTrigger, ICreateEntityControllerSimple)
#define WITH_ARGUMENT RT_BASES(ArgMatchingTrigger)
TRIGGER(EntityReactions::DebugKeyDownTrigger, 0, WITH_CONTROLLER, STOWBIN_FIELD(0, keyCode));
TRIGGER(EntityReactions::EntityCustomEventTrigger, 1, PLAIN, STOWBIN_FIELD(0, eventName), STOWBIN_FIELD(1, argument));
TRIGGER(EntityReactions::EntityDragHoverTrigger, 2, WITH_CONTROLLER);
TRIGGER(EntityReactions::EntityEventTrigger, 3, PLAIN, STOWBIN_FIELD(0, eventName));
TRIGGER(EntityReactions::EntityMessageTrigger, 4, PLAIN, STOWBIN_FIELD(0, name), STOWBIN_FIELD(1, arg));
TRIGGER(EntityReactions::EntityStateChangeTrigger, 5, PLAIN, STOWBIN_FIELD(0, entityState));
TRIGGER(EntityReactions::EntityStateTransitionTrigger, 6, PLAIN, STOWBIN_FIELD(0, phase), STOWBIN_FIELD(1, eventName));
TRIGGER(EntityReactions::RadioTrigger, 7, WITH_CONTROLLER, STOWBIN_FIELD(0, channel), STOWBIN_FIELD(1, argument),
        STOWBIN_FIELD(2, receiverTrans), STOWBIN_FIELD(3, isRangedReceiver), STOWBIN_FIELD(4, isRangedByCanvas));
TRIGGER(EntityReactions::EntityEventTriggerWithArg, 8, WITH_ARGUMENT);
TRIGGER(EntityCustomEventTriggerWithArg, 9, WITH_ARGUMENT);

namespace EntityReactions {

// Builds a new list of the base type, since a vector of one reference type does not convert to a
// vector of another. A null list gives an empty one.
std::vector<rt::Ref<Automations::ITriggerOf<SWEntity>>> EntityReactionConf::GetTypedTriggers() const {
  return {OrEmpty(triggers).begin(), OrEmpty(triggers).end()};
}

void EntityReactionConf::DoRun(rt::Ref<SWEntity> source) {
  // The reaction before may have ended the world.
  if (auto processor = EntityActionProcessor::GetInstanceMaybe()) processor->Process(source, actions);
}

bool EntityStateTransitionTrigger::CheckSignalMatches(const EntityStateTransitionSignal& signal) const {
  switch (phase) {
    case Phase::In:
      return signal.InStateName == eventName;
    case Phase::Out:
      return signal.OutStateName == eventName;
    // With "Idle" as the name, going from Idle to Walk fails because Idle is the state left, while
    // going from Walk to Run holds.
    case Phase::Not:
      return signal.InStateName != eventName && signal.OutStateName != eventName;
  }
  throw rt::NotSupportedException(rt::EnumName(phase));
}

}  // namespace EntityReactions

bool ArgMatchingTrigger::ArgMatches(const ArgMatchingTrigger& trigger, std::string_view argument) {
  // A null pattern counts as empty text, which Contains then finds in every argument, at position
  // 0.
  const std::string& arg = OrEmpty(trigger.arg);
  auto matches = [&] {
    switch (trigger.matchMode) {
      case MatchMode::Equal:
        return EntitySignalHelper::IsArgument(argument, arg);
      case MatchMode::Contains:
        // Both sides are raised to upper case first: "oo" is found in "Door" because "DOOR" has
        // "OO" at position 1.
        return rt::ToUpper(argument).find(rt::ToUpper(arg)) != std::string::npos;
      case MatchMode::StartsWith:
        return rt::StartsWithIgnoringCase(argument, arg);
      case MatchMode::EndsWith:
        return rt::EndsWithIgnoringCase(argument, arg);
      case MatchMode::Regex:
        return rt::Regex(arg).IsMatch(argument);
    }
    throw rt::NotSupportedException();
  };
  // The inversion flips only an answer. An exception for an unknown mode or a malformed expression
  // passes through whether or not it is set.
  return matches() != trigger.invertMatchResult;
}

void EntityReactionHelper::Run(rt::Ref<SWEntity> entity, const RecordText& reactionName) {
  rt::Ref<EntityConf> conf = entity ? entity->entityConf : nullptr;
  if (!conf) return;
  RecordText name = reactionName;  // the action that asks for it may go with what it runs
  // Works by index and asks for the entity and the size again on each pass, because the actions of
  // one reaction run before the next is looked up and may change the list. An iterator might not
  // survive that.
  for (size_t i = 0; entity && i < OrEmpty(conf->reactions).size(); ++i) {
    // This reference keeps the reaction alive while it runs, even if its actions take it out of
    // the list.
    rt::Ref<EntityReactionConf> reaction = (*conf->reactions)[i];
    if (!reaction || !SameIgnoringCase(reaction->name, name)) continue;
    SimWorldMan::GetLogger()->Debug(entity, "开始执行reaction:{0}", OrEmpty(name));
    reaction->Run(entity);
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
