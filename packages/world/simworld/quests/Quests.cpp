/*
 * Ties quests to their graphs and configurations, and has automation triggers complete them.
 * SetParentGraph links the configuration back to its quest, Handle then links each trigger to the
 * configuration and registers it, and a run ends in QuestMan::TryComplete. UnHandle takes the
 * triggers off again.
 */
#include "world/simworld/quests/Quests.h"

#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/quests/CentralQuestProcessor.h"
#include "world/simworld/quests/QuestTriggerProcessor.h"

namespace Kestrum::Nimbo::SimWorld::Quests {

RT_CLASS(IQuestConf);
RT_CLASS(IQuest);
RT_CLASS(IQuestGraph);
RT_CLASS(IQuestConfHandler);
RT_CLASS(SimpleQuest, RT_BASES(IQuest), RT_MARK(rt::Serializable), RT_FIELD(id), RT_FIELD(title), RT_FIELD(desc),
         RT_FIELD(conf).With(rt::ByReference));
RT_CLASS(SimpleQuestGraph, RT_BASES(IQuestGraph), RT_MARK(rt::Serializable), RT_FIELD(id), RT_FIELD(quests));
RT_CLASS(SimpleQuestGraphAsset, RT_BASES(rt::DataAsset, IQuestGraph), RT_FIELD(graph));
RT_CLASS(SimpleQuestGraphRef, RT_BASES(IQuestGraph), RT_FIELD(asset));
RT_CLASS(EntityQuestConf, RT_BASES(Automations::AutomationBase<SWEntity>, IQuestConf),
         RT_FIELD(triggers).With(rt::ByReference), RT_FIELD(condition).With(rt::ByReference));
RT_CLASS(AutomationQuestConf, RT_BASES(IQuestConfHandler));

using Automations::IAutomation;

void SimpleQuest::SetParentGraph(rt::Ref<IQuestGraph> parent) {
  if (parent.IsNull()) throw rt::ArgumentNullException("parent");
  // This link is weak, like the one from a configuration to its quest. The graph holds the quest
  // and the quest its configuration, so strong links back would close a cycle.
  _parentGraph = parent;
  if (conf) conf->SetQuest(this);
}

std::vector<rt::Ref<IQuest>> SimpleQuestGraphRef::GetQuests() const {
  if (!asset) return {};
  return asset->GetQuests();
}

void EntityQuestConf::SetQuest(rt::Ref<IQuest> quest) {
  if (quest.IsNull()) throw rt::ArgumentNullException("quest");
  _quest = quest;
}

// The entity is not used: whichever one the automation ran for, the same quest is completed.
void EntityQuestConf::DoRun(rt::Ref<SWEntity>) { QuestMan::TryComplete(GetQuest()); }

void AutomationQuestConf::Handle(rt::Ref<IQuestConf> conf) {
  rt::Ref<IAutomation> automation = rt::Cast<IAutomation>(conf);
  if (!automation) throw rt::NotSupportedException("conf");
  for (const auto& trigger : automation->GetTriggers()) {
    // Set before registering, since the unit reads the automation when an event comes. A missing
    // trigger is still passed on, so that Register logs it.
    if (trigger) trigger->SetAutomation(automation);
    QuestTriggerProcessor::GetInstance()->Register(trigger);
  }
}

void AutomationQuestConf::UnHandle(rt::Ref<IQuestConf> conf) {
  rt::Ref<IAutomation> automation = rt::Cast<IAutomation>(conf);
  // Tested before the processor, so a wrong configuration throws even when the listening has
  // ended.
  if (!automation) throw rt::NotSupportedException("conf");
  // At the end of the world the listening may have ended already.
  rt::Ref<QuestTriggerProcessor> processor = QuestTriggerProcessor::GetInstanceMaybe();
  if (!processor) return;
  for (const auto& trigger : automation->GetTriggers()) processor->UnRegister(trigger);
}

}  // namespace Kestrum::Nimbo::SimWorld::Quests
