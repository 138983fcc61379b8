#pragma once
#include <array>

#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/entity/data/EntityLinks.h"

namespace Kestrum::Nimbo::SimWorld {

// The names of events of the type "Common": those of an entity's life, and others that the world emits.
struct EntityLifeCycleEventNames {
  static constexpr std::string_view Assembled = "Assembled", SelfInitialized = "SelfInitialized",
                                    CompletelyInitialized = "CompletelyInitialized", OnDestroy = "OnDestroy",
                                    OnSpawn = "OnSpawn";
};
struct CommonEventNames {
  static constexpr std::string_view StateTransition = "StateTransition", TimerTriggered = "TimerTriggered",
                                    OnTimeZoneChange = "OnTimeZoneChange", OnLogicRegionChange = "OnLogicRegionChange",
                                    OnStageChange = "OnStageChange", OnParentChange = "OnParentChange",
                                    OnAttach = "OnAttach", OnDettach = "OnDettach", OnChildAttach = "OnChildAttach",
                                    OnChildDettach = "OnChildDettach";
};

// The payloads of three events.
struct EntityParentChangeSignal {
  RT_RECORD(EntityParentChangeSignal)
  EntityParentRefInfo From;
  EntityParentRefInfo To;
};
struct EntityStageChangeSignal {
  RT_RECORD(EntityStageChangeSignal)
  EntityStageRefInfo From;
  EntityStageRefInfo To;
};
struct EntityStateTransitionSignal {
  RT_RECORD(EntityStateTransitionSignal)
  RecordText InStateName;   // the state that was entered
  RecordText OutStateName;  // the state that was left
  bool IsInState(std::string_view name) const { return InStateName == name; }
  bool IsOutState(std::string_view name) const { return OutStateName == name; }
  bool IsNotState(std::string_view name) const { return !IsInState(name) && !IsOutState(name); }
};

// An entity's id for a topic, for the duration of a call: the number, or its hexadecimal text. An empty one matches
// all.
class EntityIdText {
 public:
  EntityIdText(uint32_t id) : _text(SimWorldUtil::InstanceIdToSpan(id, _buffer)) {}
  template <std::convertible_to<std::string_view> T>
  EntityIdText(const T& text) : _text(text) {}
  EntityIdText(const EntityIdText&) = delete;
  operator std::string_view() const { return _text; }

 private:
  std::array<char, 8> _buffer;
  std::string_view _text;
};

// The topics of entities' events, "SimWorld/EntityEvent/<type>/<name>/<instance id>[/<argument>]", and their emission.
// A builder that gets an empty part writes a wildcard, so that the topic can be subscribed to but not emitted.
class EntitySignalHelper {
 public:
  static constexpr std::string_view EVENT_CATEGORY = "EntityEvent";
  static constexpr std::string_view EVENT_TYPE_COMMON = "Common";  // events of the world and its controllers
  static constexpr std::string_view EVENT_TYPE_CUSTOM = "Custom";  // events that content defines

  using Topic = Quillfox::ZeroAllocTopicString;
  static Topic BuildTopic(const EntityIdText& instanceId, std::string_view eventName);
  static Topic BuildTopicWithArg(const EntityIdText& instanceId, std::string_view eventName, std::string_view arg);
  static Topic BuildCustomTopic(const EntityIdText& instanceId, std::string_view eventName);
  static Topic BuildCustomTopicWithArg(const EntityIdText& instanceId, std::string_view eventName,
                                       std::string_view arg);
  // These take any type of event.
  static Topic BuildTopicComplex(const EntityIdText& instanceId, std::string_view eventType,
                                 std::string_view eventName);
  static Topic BuildTopicComplexWithArg(const EntityIdText& instanceId, std::string_view eventType,
                                        std::string_view eventName, std::string_view arg);

  // The parts of a received topic. An event without argument gives an empty one.
  static std::string_view GetEventTypeSpan(const Quillfox::SignalTopicInfo& topic);
  static std::string_view GetEventNameSpan(const Quillfox::SignalTopicInfo& topic);
  static uint32_t GetInstanceId(const Quillfox::SignalTopicInfo& topic);
  static std::string_view GetEventArgumentSpan(const Quillfox::SignalTopicInfo& topic);
  // The same as texts that can be kept when the event is over. The argument is as it was emitted.
  static std::string GetEventType(const Quillfox::SignalTopicInfo& topic) {
    return std::string(GetEventTypeSpan(topic));
  }
  static std::string GetEventName(const Quillfox::SignalTopicInfo& topic) {
    return std::string(GetEventNameSpan(topic));
  }
  static std::string GetEventArgument(const Quillfox::SignalTopicInfo& topic) {
    return Quillfox::SignalHelper::AsText(GetEventArgumentSpan(topic));
  }
  // Tells whether an argument is this text, in any letter case.
  static bool IsArgument(std::string_view argument, std::string_view text);

  // ArgumentNullException for a missing or destroyed entity, an id of 0 or an empty text.
  static void Emit(const rt::Ref<SWEntity>& ent, std::string_view eventName);
  static void Emit(uint32_t instanceId, std::string_view eventName);
  template <class T>
  static void Emit(const rt::Ref<SWEntity>& ent, std::string_view eventName, T data) {
    Emit(GetIdOf(ent), eventName, std::move(data));
  }
  template <class T>
  static void Emit(uint32_t instanceId, std::string_view eventName, T data) {
    CheckArguments(instanceId, eventName);
    Quillfox::SignalBus::Emit(BuildTopic(instanceId, eventName), std::move(data));
  }
  static void EmitWithArg(uint32_t instanceId, std::string_view eventName, std::string_view arg);
  static void EmitCustom(uint32_t instanceId, std::string_view eventName);
  static void EmitCustom(uint32_t instanceId, std::string_view eventName, std::string_view arg);

 private:
  static uint32_t GetIdOf(const rt::Ref<SWEntity>& ent);
  static void CheckArguments(uint32_t instanceId, std::string_view eventName);
};

// The topics of quests' events, "SimWorld/Quests/<name>[/<graph id>[/<quest id>]]", and their emission.
class QuestSignalHelper {
 public:
  static constexpr std::string_view EVENT_COMPLETE = "Complete";

  // Matches the event for every quest.
  static Quillfox::ZeroAllocTopicString BuildTopic(std::string_view eventName);
  // Ends before the first missing id.
  static Quillfox::ZeroAllocTopicString BuildTopic(std::string_view eventName, std::string_view graphId,
                                                   std::string_view questId);

  // The parts of a received topic; ids that it does not have are empty.
  static std::string_view GetEventNameSpan(const Quillfox::SignalTopicInfo& topic);
  static std::string_view GetGraphIdSpan(const Quillfox::SignalTopicInfo& topic);
  static std::string_view GetQuestIdSpan(const Quillfox::SignalTopicInfo& topic);
  // The same as texts that can be kept when the event is over.
  static std::string GetEventName(const Quillfox::SignalTopicInfo& topic) {
    return std::string(GetEventNameSpan(topic));
  }
  static std::string GetGraphId(const Quillfox::SignalTopicInfo& topic) {
    return Quillfox::SignalHelper::AsText(GetGraphIdSpan(topic));
  }
  static std::string GetQuestId(const Quillfox::SignalTopicInfo& topic) {
    return Quillfox::SignalHelper::AsText(GetQuestIdSpan(topic));
  }

  static void Emit(std::string_view eventName, std::string_view graphId, std::string_view questId);
};

}  // namespace Kestrum::Nimbo::SimWorld
