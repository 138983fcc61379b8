/*
 * Turns entity events heard on the signal bus, and messages sent directly, into runs of the
 * reactions of the entity concerned. For a bus event the topic is taken apart once into an
 * EntityEvent, and its Matches is the test that RunReactions is given for the triggers. Messages
 * need no topic and are tested against their own kind of trigger through the same walk. Bus
 * subscriptions last from the constructor to OnDispose.
 */
#include "world/simworld/automations/EntityEventProcessor.h"

#include "engine/core/text/Text.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/internal/ReactionWalk.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySignals.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityEventProcessor, RT_BASES(Plainkit::Destroyable, IProcessor));
RT_CLASS(EntityMessageProcessor, RT_BASES(SingletonProcessor<EntityMessageProcessor>));

namespace {

using namespace EntityReactions;  // the triggers
using rt::EqualsIgnoringCase;

// Use it only within the handler that builds it: name is a view of text held elsewhere, and
// transition points into the payload of the signal.
struct EntityEvent {
  bool isCommon, isCustom;
  std::string_view name;
  std::string argument;
  const EntityStateTransitionSignal* transition;  // null where the event is none

  // The first trigger type that fits decides, and an unknown type never matches. An
  // EntityEventTrigger compares the name alone, so it also fires for an event that carries an
  // argument.
  bool Matches(const IEntityTrigger& anyTrigger) const {
    rt::Object* trigger = &const_cast<IEntityTrigger&>(anyTrigger).AsObject();
    if (auto event = rt::Cast<EntityEventTrigger>(trigger)) return isCommon && IsNamed(event->eventName);
    if (auto event = rt::Cast<EntityEventTriggerWithArg>(trigger)) return isCommon && MatchesWithArg(*event);
    // Also the state that it has at its start: looks follow states.
    if (auto change = rt::Cast<EntityStateChangeTrigger>(trigger))
      return transition && transition->InStateName == change->entityState;
    // Here the payload decides, not the event's name or type: without a transition in it, neither
    // state trigger can match.
    if (auto change = rt::Cast<EntityStateTransitionTrigger>(trigger))
      return transition && change->CheckSignalMatches(*transition);
    if (auto event = rt::Cast<EntityCustomEventTrigger>(trigger))
      return isCustom && IsNamed(event->eventName) &&
             EntitySignalHelper::IsArgument(argument, OrEmpty(event->argument));
    if (auto event = rt::Cast<EntityCustomEventTriggerWithArg>(trigger)) return isCustom && MatchesWithArg(*event);
    return false;
  }

 private:
  // A trigger without an event name matches nothing, rather than everything.
  bool IsNamed(const RecordText& eventName) const { return eventName && EqualsIgnoringCase(name, *eventName); }
  bool MatchesWithArg(const ArgMatchingTrigger& trigger) const {
    return IsNamed(trigger.eventName) && ArgMatchingTrigger::ArgMatches(trigger, argument);
  }
};

// Every entity's events, without and with an argument.
const std::string_view kTopics[] = {"SimWorld/EntityEvent/+/+/+", "SimWorld/EntityEvent/+/+/+/+"};

}  // namespace

EntityEventProcessor::EntityEventProcessor()
    : _logger(Plainkit::LoggerMan::GetOrCreateLogger("EntityEventProcessor", Plainkit::LogLevel::Error)) {
  // The weak reference keeps the subscription from holding the processor alive. Both topics are
  // registered with this object as owner, so OnDispose can drop them in one call.
  for (std::string_view topic : kTopics)
    Quillfox::SignalBus::Probe(topic, this, {rt::WeakRef(this), &EntityEventProcessor::OnEntityEvent});
}

void EntityEventProcessor::OnDispose() { Quillfox::SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this)); }

void EntityEventProcessor::OnEntityEvent(const Quillfox::SignalTopicInfo& topic, const rt::Box& payload) {
  _logger->Debug("Entity Event: {0}", topic.GetSpan());
  rt::Ref<EntityRegistry> registry = SimWorldMan::GetEntityRegistry();
  if (!registry) return;
  std::string_view type = EntitySignalHelper::GetEventTypeSpan(topic);
  // A type that is neither common nor custom leaves both flags false, and then only the state
  // triggers can still match.
  EntityEvent event{EqualsIgnoringCase(type, EntitySignalHelper::EVENT_TYPE_COMMON),
                    EqualsIgnoringCase(type, EntitySignalHelper::EVENT_TYPE_CUSTOM),
                    EntitySignalHelper::GetEventNameSpan(topic), EntitySignalHelper::GetEventArgument(topic),
                    payload.TryGet<EntityStateTransitionSignal>()};
  RunReactions<IEntityTrigger>(registry->GetEntity(EntitySignalHelper::GetInstanceId(topic)),
                               [&](const IEntityTrigger& trigger) { return event.Matches(trigger); });
}

void EntityMessageProcessor::SendMessage(rt::Ref<SWEntity> entity, RecordText name, RecordText arg) {
  // Must come before the walk, since the test below dereferences name.
  if (OrEmpty(name).empty()) throw rt::ArgumentNullException("name");
  // A missing argument equals an empty one on either side, but a trigger without an argument does
  // not match a message that has one.
  RunReactions<EntityMessageTrigger>(entity, [&](const EntityMessageTrigger& trigger) {
    return EqualsIgnoringCase(*name, OrEmpty(trigger.name)) && EqualsIgnoringCase(OrEmpty(arg), OrEmpty(trigger.arg));
  });
}

}  // namespace Kestrum::Nimbo::SimWorld
