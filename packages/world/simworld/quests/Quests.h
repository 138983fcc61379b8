#pragma once
#include "engine/core/Enum.h"
#include "engine/scene/content/DataAsset.h"
#include "world/simworld/automations/EntityReactions.h"

// A quest is a named goal in a graph of quests. A game loads graphs; each quest that is not completed yet then waits
// for what its configuration names. See QuestMan.
namespace Kestrum::Nimbo::SimWorld::Quests {

// Whether a quest's configuration is listening. That the quest was completed is known by the store alone.
enum class Status : int32_t { Ready = 0, Running = 1 };
RT_ENUM(Status, Ready, Running)

class IQuest;
class IQuestGraph;

class IQuestConf : public virtual rt::Interface {
  RT_INTERFACE(IQuestConf)
  virtual rt::Ref<IQuest> GetQuest() const = 0;
  // ArgumentNullException for none.
  virtual void SetQuest(rt::Ref<IQuest> quest) = 0;
};

class IQuest : public virtual rt::Interface {
  RT_INTERFACE(IQuest)
  virtual const std::string& GetId() const = 0;
  // Returns none until the quest's graph is loaded for the first time.
  virtual rt::Ref<IQuestGraph> GetParentGraph() const = 0;
  virtual rt::Ref<IQuestConf> GetConf() const = 0;
  virtual Status GetStatus() const = 0;
  virtual void SetStatus(Status status) = 0;
  // ArgumentNullException for none.
  virtual void SetParentGraph(rt::Ref<IQuestGraph> parent) = 0;
};

class IQuestGraph : public virtual rt::Interface {
  RT_INTERFACE(IQuestGraph)
  virtual std::string GetId() const = 0;
  virtual std::vector<rt::Ref<IQuest>> GetQuests() const = 0;
};

// Starts and stops the configurations of one class.
class IQuestConfHandler : public virtual rt::Interface {
  RT_INTERFACE(IQuestConfHandler)
  virtual void Handle(rt::Ref<IQuestConf> conf) = 0;
  virtual void UnHandle(rt::Ref<IQuestConf> conf) = 0;
};

class SimpleQuest : public rt::Object, public virtual IQuest {
  RT_OBJECT(SimpleQuest)
  const std::string& GetId() const override { return id; }
  rt::Ref<IQuestGraph> GetParentGraph() const override { return _parentGraph.Lock(); }
  rt::Ref<IQuestConf> GetConf() const override { return conf; }
  Status GetStatus() const override { return _status; }
  void SetStatus(Status status) override { _status = status; }
  void SetParentGraph(rt::Ref<IQuestGraph> parent) override;

  std::string id;
  std::string title, desc;  // for display
  rt::Ref<IQuestConf> conf;

 private:
  rt::WeakRef<IQuestGraph> _parentGraph;
  Status _status = Status::Ready;
};

class SimpleQuestGraph : public rt::Object, public virtual IQuestGraph {
  RT_OBJECT(SimpleQuestGraph)
  std::string GetId() const override { return id; }
  std::vector<rt::Ref<IQuest>> GetQuests() const override { return {quests.begin(), quests.end()}; }

  std::string id;
  std::vector<rt::Ref<SimpleQuest>> quests;
};

// A graph as a file of its own:
//
//   Kestrum.Nimbo.SimWorld.Quests.SimpleQuestGraphAsset kitchen
//     graph:
//       id: kitchen
//       quests:
//         -
//           id: first-cup
//           conf: !Kestrum.Nimbo.SimWorld.Quests.EntityQuestConf
//             triggers:
//               - !Kestrum.Nimbo.SimWorld.EntityReactions.EntityEventTrigger
//                 eventName: OnFilled
class SimpleQuestGraphAsset : public rt::DataAsset, public virtual IQuestGraph {
  RT_OBJECT(SimpleQuestGraphAsset)
  std::string GetId() const override { return graph->GetId(); }
  std::vector<rt::Ref<IQuest>> GetQuests() const override { return graph->GetQuests(); }
  rt::Ref<SimpleQuestGraph> graph = rt::New<SimpleQuestGraph>();
};

// Stands for the graph of an asset. Each one is a graph of its own, so that only one of them can be loaded at a time.
class SimpleQuestGraphRef : public rt::Object, public virtual IQuestGraph {
  RT_OBJECT(SimpleQuestGraphRef)
  std::string GetId() const override { return asset ? asset->GetId() : ""; }
  std::vector<rt::Ref<IQuest>> GetQuests() const override;
  rt::Ref<SimpleQuestGraphAsset> asset;
};

// A quest that is completed when one of the triggers fires on any entity for which the condition holds.
class EntityQuestConf : public Automations::AutomationBase<SWEntity>, public virtual IQuestConf {
  RT_OBJECT(EntityQuestConf)
  rt::Ref<IQuest> GetQuest() const override { return _quest.Lock(); }
  void SetQuest(rt::Ref<IQuest> quest) override;
  std::vector<rt::Ref<Automations::ITriggerOf<SWEntity>>> GetTypedTriggers() const override {
    return {triggers.begin(), triggers.end()};
  }
  rt::Ref<Automations::IConditionOf<SWEntity>> GetTypedCondition() const override { return condition; }

  std::vector<rt::Ref<IEntityTrigger>> triggers;
  rt::Ref<IEntityCondition> condition;

 protected:
  void DoRun(rt::Ref<SWEntity> source) override;

 private:
  rt::WeakRef<IQuest> _quest;
};

// Has the triggers of automations listen.
class AutomationQuestConf : public rt::Object, public virtual IQuestConfHandler {
  RT_OBJECT(AutomationQuestConf)
  // NotSupportedException for a configuration that is no automation.
  void Handle(rt::Ref<IQuestConf> conf) override;
  void UnHandle(rt::Ref<IQuestConf> conf) override;
};

}  // namespace Kestrum::Nimbo::SimWorld::Quests
