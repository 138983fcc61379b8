/*
 * Builds the slash-separated topics under which entity and quest events travel on SignalBus, emits
 * them, and takes received topics apart again. Subscribers and emitters share the builders: an
 * empty part of an entity topic becomes a wildcard, while the entity emitters first refuse a zero
 * id and empty texts. The simple entity builders choose the event type and lead to
 * BuildTopicComplex or BuildTopicComplexWithArg, which fix the order of the segments. The getters
 * read by position, so both sides have to change together.
 */
#include "world/simworld/entity/EntitySignals.h"

#include "engine/core/text/Text.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityParentChangeSignal, RT_FIELD(From), RT_FIELD(To));
RT_CLASS(EntityStageChangeSignal, RT_FIELD(From), RT_FIELD(To));
RT_CLASS(EntityStateTransitionSignal, RT_FIELD(InStateName), RT_FIELD(OutStateName));

using Quillfox::SignalBus;
using Quillfox::SignalHelper;
using Quillfox::SignalTopicInfo;
using Quillfox::ZeroAllocTopicString;

namespace {

// Stand for one segment, and for all that are left.
constexpr std::string_view kAny = "+", kRest = "#";

// With the default wildcard an empty segment matches one value in its position; kRest fits only
// where nothing follows it.
std::string_view OrWildcard(std::string_view segment, std::string_view wildcard = kAny) {
  return segment.empty() ? wildcard : segment;
}

// Authors write any text, but a wildcard alone stays one.
std::string_view TextSegment(std::string_view text, std::string& room) {
  // The result may be a view into `room`, so the caller's string has to live until the topic is
  // built. A text such as "a+" is not a lone wildcard and goes through AsSegment.
  return text == kAny || text == kRest ? text : SignalHelper::AsSegment(text, room);
}

std::string_view SegmentOrEmpty(const SignalTopicInfo& topic, int index) {
  return index < topic.GetSegmentCount() ? topic.GetSegment(index) : std::string_view();
}

void CheckText(std::string_view text, const char* name) {
  if (text.empty()) throw rt::ArgumentNullException(name);
}

}  // namespace

using Helper = EntitySignalHelper;

ZeroAllocTopicString Helper::BuildTopic(const EntityIdText& instanceId, std::string_view eventName) {
  // An empty id becomes "#" here, so "OnSpawn" gives "SimWorld/EntityEvent/Common/OnSpawn/#",
  // which takes in events with an argument too. BuildTopicComplex alone would write "+", which
  // stands for the id only.
  return BuildTopicComplex(OrWildcard(instanceId, kRest), EVENT_TYPE_COMMON, eventName);
}

ZeroAllocTopicString Helper::BuildTopicWithArg(const EntityIdText& instanceId, std::string_view eventName,
                                               std::string_view arg) {
  // An empty id is passed on as it is and becomes "+", because the argument's segment still
  // follows it.
  return BuildTopicComplexWithArg(instanceId, EVENT_TYPE_COMMON, eventName, arg);
}

ZeroAllocTopicString Helper::BuildCustomTopic(const EntityIdText& instanceId, std::string_view eventName) {
  return BuildTopicComplex(OrWildcard(instanceId, kRest), EVENT_TYPE_CUSTOM, eventName);
}

ZeroAllocTopicString Helper::BuildCustomTopicWithArg(const EntityIdText& instanceId, std::string_view eventName,
                                                     std::string_view arg) {
  return BuildTopicComplexWithArg(instanceId, EVENT_TYPE_CUSTOM, eventName, arg);
}

ZeroAllocTopicString Helper::BuildTopicComplex(const EntityIdText& instanceId, std::string_view eventType,
                                               std::string_view eventName) {
  return SignalHelper::BuildTopic0Alloc(SimWorldUtil::SIGNAL_PREFIX, EVENT_CATEGORY, OrWildcard(eventType),
                                        OrWildcard(eventName), OrWildcard(instanceId));
}

ZeroAllocTopicString Helper::BuildTopicComplexWithArg(const EntityIdText& instanceId, std::string_view eventType,
                                                      std::string_view eventName, std::string_view arg) {
  std::string room;
  return SignalHelper::BuildTopic0Alloc(SimWorldUtil::SIGNAL_PREFIX, EVENT_CATEGORY, OrWildcard(eventType),
                                        OrWildcard(eventName), OrWildcard(instanceId),
                                        TextSegment(OrWildcard(arg), room));
}

// Positions count from 0: the prefix, "EntityEvent", the type, the name, the id and, at 5, the
// argument if there is one.
std::string_view Helper::GetEventTypeSpan(const SignalTopicInfo& topic) { return topic.GetSegment(2); }
std::string_view Helper::GetEventNameSpan(const SignalTopicInfo& topic) { return topic.GetSegment(3); }
uint32_t Helper::GetInstanceId(const SignalTopicInfo& topic) {
  return SimWorldUtil::SpanToInstanceId(topic.GetSegment(4));
}
std::string_view Helper::GetEventArgumentSpan(const SignalTopicInfo& topic) { return SegmentOrEmpty(topic, 5); }

bool Helper::IsArgument(std::string_view argument, std::string_view text) {
  // Both sides are trimmed, so " Red" matches "red ".
  return rt::EqualsIgnoringCase(rt::Trim(argument), rt::Trim(text));
}

uint32_t Helper::GetIdOf(const rt::Ref<SWEntity>& ent) {
  if (!ent) throw rt::ArgumentNullException("ent");
  return ent->GetInstanceId();
}

void Helper::CheckArguments(uint32_t instanceId, std::string_view eventName) {
  // Id 0 stands for no entity, and an empty name would become "+" in the builder, so both are
  // stopped before a topic is built.
  if (instanceId == 0) throw rt::ArgumentNullException("instanceId");
  CheckText(eventName, "eventName");
}

void Helper::Emit(const rt::Ref<SWEntity>& ent, std::string_view eventName) { Emit(GetIdOf(ent), eventName); }

void Helper::Emit(uint32_t instanceId, std::string_view eventName) {
  CheckArguments(instanceId, eventName);
  SignalBus::Emit(BuildTopic(instanceId, eventName));
}

void Helper::EmitWithArg(uint32_t instanceId, std::string_view eventName, std::string_view arg) {
  CheckArguments(instanceId, eventName);
  CheckText(arg, "arg");
  std::string room;  // "+" is a text here, as from the key of a calculator
  // AsSegment has to run before the builder, where TextSegment would let a lone "+" or "#" pass as
  // a wildcard.
  SignalBus::Emit(BuildTopicWithArg(instanceId, eventName, SignalHelper::AsSegment(arg, room)));
}

void Helper::EmitCustom(uint32_t instanceId, std::string_view eventName) {
  CheckArguments(instanceId, eventName);
  SignalBus::Emit(BuildCustomTopic(instanceId, eventName));
}

void Helper::EmitCustom(uint32_t instanceId, std::string_view eventName, std::string_view arg) {
  CheckArguments(instanceId, eventName);
  CheckText(arg, "arg");
  std::string room;
  SignalBus::Emit(BuildCustomTopicWithArg(instanceId, eventName, SignalHelper::AsSegment(arg, room)));
}

constexpr std::string_view kQuests = "Quests";

ZeroAllocTopicString QuestSignalHelper::BuildTopic(std::string_view eventName) {
  return SignalHelper::BuildTopic0Alloc(SimWorldUtil::SIGNAL_PREFIX, kQuests, eventName, kRest);
}

ZeroAllocTopicString QuestSignalHelper::BuildTopic(std::string_view eventName, std::string_view graphId,
                                                   std::string_view questId) {
  // Two separate strings, since both views are in use at once when the topic is built.
  std::string graphRoom, questRoom;
  const std::string_view segments[] = {SimWorldUtil::SIGNAL_PREFIX, kQuests, eventName, TextSegment(graphId, graphRoom),
                                       TextSegment(questId, questRoom)};
  // The count cuts the topic off: graph "g1" without a quest takes 4 segments,
  // "SimWorld/Quests/Complete/g1". Without a graph it takes 3, and a quest id is dropped even if
  // there is one.
  return SignalHelper::BuildTopic0Alloc(std::span(segments, graphId.empty() ? 3 : questId.empty() ? 4 : 5));
}

// Quest topics have no event type, so the name is at 2 here but at 3 in an entity topic.
std::string_view QuestSignalHelper::GetEventNameSpan(const SignalTopicInfo& topic) { return topic.GetSegment(2); }
std::string_view QuestSignalHelper::GetGraphIdSpan(const SignalTopicInfo& topic) { return SegmentOrEmpty(topic, 3); }
std::string_view QuestSignalHelper::GetQuestIdSpan(const SignalTopicInfo& topic) { return SegmentOrEmpty(topic, 4); }

void QuestSignalHelper::Emit(std::string_view eventName, std::string_view graphId, std::string_view questId) {
  SignalBus::Emit(BuildTopic(eventName, graphId, questId));
}

}  // namespace Kestrum::Nimbo::SimWorld
