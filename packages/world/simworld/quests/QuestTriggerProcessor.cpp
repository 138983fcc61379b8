/*
 * Routes the triggers of running quests to one listening unit for each trigger class, and runs
 * their automations when a matching signal comes. The processor picks the unit by the trigger's
 * exact class, and the unit files the trigger under its event name. A signal then leads from its
 * event name to the triggers, and their automations run on the entity it names.
 */
#include "world/simworld/quests/QuestTriggerProcessor.h"

#include "engine/core/text/Text.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/quests/Quests.h"

namespace Kestrum::Nimbo::SimWorld::Quests {

RT_CLASS(IQuestTriggerProcessUnit, RT_BASES(Plainkit::IDestroyable));
RT_CLASS(QuestEntityEventPU, RT_BASES(IQuestTriggerProcessUnit));
RT_CLASS(QuestEntityCustomEventPU, RT_BASES(IQuestTriggerProcessUnit));
RT_CLASS(QuestTriggerProcessor, RT_BASES(IProcessor));

using Automations::ITrigger;
using EntityReactions::EntityCustomEventTrigger;
using EntityReactions::EntityEventTrigger;
using ::Quillfox::SignalBus;

// The members of this template are defined here and not in the header, so the constructors of
// units built on it belong in this file too, where the definitions can be seen.
template <class T>
QuestEventPUBase<T>::QuestEventPUBase(std::string_view topic) {
  SignalBus::ProbeFast(topic, rt::Ref(this), {rt::WeakRef(this), &QuestEventPUBase::OnEntityEvent});
}

template <class T>
void QuestEventPUBase<T>::OnDispose() {
  SignalBus::UnProbe({rt::WeakRef(this), &QuestEventPUBase::OnEntityEvent});
}

template <class T>
void QuestEventPUBase<T>::Register(rt::Ref<T> trigger) {
  const std::string& name = OrEmpty(trigger->eventName);
  if (!name.empty()) return _triggerDict[name].push_back(trigger);
  // Only for the message: the quest is found through the trigger's automation, which
  // AutomationQuestConf::Handle sets before it registers.
  auto conf = rt::Cast<IQuestConf>(trigger->GetAutomation());
  rt::Ref<IQuest> quest = conf ? conf->GetQuest() : nullptr;
  GetWorldLogger()->Error("quest:{0} trigger.eventName is empty", quest ? quest->GetId() : "null");
}

// The event name must still be the one the trigger was registered with, or the trigger is not
// found and stays. Each call takes out one entry: of a trigger registered twice, one is left after
// the first call, and the second call also drops the empty list.
template <class T>
void QuestEventPUBase<T>::UnRegister(rt::Ref<T> trigger) {
  auto found = _triggerDict.find(OrEmpty(trigger->eventName));
  if (found == _triggerDict.end()) return;
  auto& triggers = found->second;
  if (auto first = std::ranges::find(triggers, trigger); first != triggers.end()) triggers.erase(first);
  if (triggers.empty()) _triggerDict.erase(found);
}

template <class T>
void QuestEventPUBase<T>::OnEntityEvent(const ::Quillfox::SignalTopicInfo& topic) {
  auto found = _triggerDict.find(EntitySignalHelper::GetEventName(topic));
  if (found == _triggerDict.end()) return;
  rt::Ref<EntityRegistry> registry = SimWorldMan::GetEntityRegistry();
  rt::Ref<SWEntity> entity = registry ? registry->GetEntity(EntitySignalHelper::GetInstanceId(topic)) : nullptr;
  // A copy, since an automation may start and stop quests. One may also end the entity, or the world.
  for (const rt::Ref<T>& trigger : std::vector(found->second)) {
    // Tested again before each trigger, as the automation before may have changed either. For the
    // same reason found must not be used in this loop: its entry may be gone by now.
    if (!entity || this->GetDestroyed()) return;
    auto automation = trigger->GetTypedAutomation();
    if (automation && Matches(*trigger, EntitySignalHelper::GetEventArgument(topic))) automation->Run(entity);
  }
}

QuestEntityEventPU::QuestEntityEventPU()
    : QuestEventPUBase(EntitySignalHelper::BuildTopic(std::string_view(), std::string_view())) {}

QuestEntityCustomEventPU::QuestEntityCustomEventPU()
    : QuestEventPUBase(EntitySignalHelper::BuildCustomTopic(std::string_view(), std::string_view())) {}

bool QuestEntityCustomEventPU::Matches(const EntityCustomEventTrigger& trigger, std::string_view argument) const {
  return EntitySignalHelper::IsArgument(argument, OrEmpty(trigger.argument));
}

QuestTriggerProcessor::QuestTriggerProcessor() {
  InstallUnit<EntityEventTrigger>(rt::New<QuestEntityEventPU>());
  InstallUnit<EntityCustomEventTrigger>(rt::New<QuestEntityCustomEventPU>());
}

void QuestTriggerProcessor::OnDispose() {
  // The exchange leaves _unitDict empty before the first unit is disposed, so no change to it can
  // disturb the loop.
  for (const auto& [type, unit] : std::exchange(_unitDict, {})) unit->Dispose();
  BaseCentralProcessor::OnDispose();
}

rt::Ref<IQuestTriggerProcessUnit> QuestTriggerProcessor::FindUnitOrLog(const rt::Ref<ITrigger>& trigger) const {
  rt::Ref<IQuestTriggerProcessUnit> unit = FindUnit(trigger.GetObject()->GetType());
  if (!unit) GetWorldLogger()->Error("无法通过trigger: {0}找到找到对应的processor", trigger);
  return unit;
}

// A missing trigger is logged here but passed over by UnRegister, so a gap in a configuration is
// reported when the quest starts and not again when it stops.
void QuestTriggerProcessor::Register(const rt::Ref<ITrigger>& trigger) {
  if (!trigger) return GetWorldLogger()->Error("trigger is null");
  if (auto unit = FindUnitOrLog(trigger)) unit->Register(trigger);
}

void QuestTriggerProcessor::UnRegister(const rt::Ref<ITrigger>& trigger) {
  if (!trigger) return;
  if (auto unit = FindUnitOrLog(trigger)) unit->UnRegister(trigger);
}

}  // namespace Kestrum::Nimbo::SimWorld::Quests
