#include "world/simworld/quests/Quests.h"

#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/quests/CentralQuestProcessor.h"
#include "world/simworld/quests/QuestTriggerProcessor.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::IQuestConf);
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::IQuest);
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::IQuestGraph);
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::IQuestConfHandler);
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::SimpleQuest, RT_BASES(Kestrum::Nimbo::SimWorld::Quests::IQuest),
         RT_MARK(rt::Serializable), RT_FIELD(id), RT_FIELD(title), RT_FIELD(desc),
         RT_FIELD(conf).With(rt::ByReference));
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::SimpleQuestGraph, RT_BASES(Kestrum::Nimbo::SimWorld::Quests::IQuestGraph),
         RT_MARK(rt::Serializable), RT_FIELD(id), RT_FIELD(quests));
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::SimpleQuestGraphAsset,
         RT_BASES(rt::DataAsset, Kestrum::Nimbo::SimWorld::Quests::IQuestGraph), RT_FIELD(graph));
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::SimpleQuestGraphRef, RT_BASES(Kestrum::Nimbo::SimWorld::Quests::IQuestGraph),
         RT_FIELD(asset));
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::EntityQuestConf,
         RT_BASES(Kestrum::Nimbo::SimWorld::Automations::AutomationBase<Kestrum::Nimbo::SimWorld::SWEntity>,
                  Kestrum::Nimbo::SimWorld::Quests::IQuestConf),
         RT_FIELD(triggers).With(rt::ByReference), RT_FIELD(condition).With(rt::ByReference));
RT_CLASS(Kestrum::Nimbo::SimWorld::Quests::AutomationQuestConf,
         RT_BASES(Kestrum::Nimbo::SimWorld::Quests::IQuestConfHandler));

namespace Kestrum::Nimbo::SimWorld::Quests {

using Automations::IAutomation;

void SimpleQuest::SetParentGraph(rt::Ref<IQuestGraph> parent) {
  if (parent.IsNull()) throw rt::ArgumentNullException("parent");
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

void EntityQuestConf::DoRun(rt::Ref<SWEntity>) { QuestMan::TryComplete(GetQuest()); }

void AutomationQuestConf::Handle(rt::Ref<IQuestConf> conf) {
  rt::Ref<IAutomation> automation = rt::Cast<IAutomation>(conf);
  if (!automation) throw rt::NotSupportedException("conf");
  for (const auto& trigger : automation->GetTriggers()) {
    if (trigger) trigger->SetAutomation(automation);
    QuestTriggerProcessor::GetInstance()->Register(trigger);
  }
}

void AutomationQuestConf::UnHandle(rt::Ref<IQuestConf> conf) {
  rt::Ref<IAutomation> automation = rt::Cast<IAutomation>(conf);
  if (!automation) throw rt::NotSupportedException("conf");
  // At the end of the world the listening may have ended already.
  rt::Ref<QuestTriggerProcessor> processor = QuestTriggerProcessor::GetInstanceMaybe();
  if (!processor) return;
  for (const auto& trigger : automation->GetTriggers()) processor->UnRegister(trigger);
}

}  // namespace Kestrum::Nimbo::SimWorld::Quests
