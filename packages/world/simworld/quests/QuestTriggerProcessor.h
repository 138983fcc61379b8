#pragma once
#include "foundation/plainkit/Destroyable.h"
#include "scripting/quilox/signal-system/SignalTopic.h"
#include "world/simworld/Processors.h"
#include "world/simworld/automations/EntityReactions.h"

// Running quests hear the events of all entities. One unit for each class of triggers listens for all quests.
namespace Kestrum::Nimbo::SimWorld::Quests {

class IQuestTriggerProcessUnit : public virtual Plainkit::IDestroyable {
  RT_INTERFACE(IQuestTriggerProcessUnit)
  // NotSupportedException for a trigger of another class. One that is registered twice runs twice.
  virtual void Register(rt::Ref<Automations::ITrigger> trigger) = 0;
  virtual void UnRegister(rt::Ref<Automations::ITrigger> trigger) = 0;
};

template <class T>
class QuestTriggerProcessUnitBase : public Plainkit::Destroyable, public virtual IQuestTriggerProcessUnit {
 public:
  RT_LOCAL_OBJECT(QuestTriggerProcessUnitBase, Plainkit::Destroyable, IQuestTriggerProcessUnit)
  virtual void Register(rt::Ref<T> trigger) = 0;
  virtual void UnRegister(rt::Ref<T> trigger) = 0;
  void Register(rt::Ref<Automations::ITrigger> trigger) final { Register(Typed(trigger)); }
  void UnRegister(rt::Ref<Automations::ITrigger> trigger) final { UnRegister(Typed(trigger)); }

 protected:
  void OnDispose() override {}

 private:
  static rt::Ref<T> Typed(const rt::Ref<Automations::ITrigger>& trigger) {
    rt::Ref<T> typed = rt::Cast<T>(trigger);
    if (typed.IsNull()) throw rt::NotSupportedException("trigger");
    return typed;
  }
};

// Listens to all events of one type, and runs the automations of the triggers that are registered for an event's name.
template <class T>
class QuestEventPUBase : public QuestTriggerProcessUnitBase<T> {
 public:
  RT_LOCAL_OBJECT(QuestEventPUBase, QuestTriggerProcessUnitBase<T>)
  using QuestTriggerProcessUnitBase<T>::Register;
  using QuestTriggerProcessUnitBase<T>::UnRegister;
  void Register(rt::Ref<T> trigger) override;
  void UnRegister(rt::Ref<T> trigger) override;

 protected:
  explicit QuestEventPUBase(std::string_view topic);
  void OnDispose() override;
  virtual bool Matches(const T& trigger, std::string_view argument) const = 0;

 private:
  void OnEntityEvent(const ::Quillfox::SignalTopicInfo& topic);
  std::unordered_map<std::string, std::vector<rt::Ref<T>>> _triggerDict;  // by event name, whose letter case counts
};

class QuestEntityEventPU : public QuestEventPUBase<EntityReactions::EntityEventTrigger> {
  RT_OBJECT(QuestEntityEventPU)
  QuestEntityEventPU();

 protected:
  bool Matches(const EntityReactions::EntityEventTrigger&, std::string_view) const override { return true; }
};

// The letter case of arguments does not count. A trigger without one answers only events without one.
class QuestEntityCustomEventPU : public QuestEventPUBase<EntityReactions::EntityCustomEventTrigger> {
  RT_OBJECT(QuestEntityCustomEventPU)
  QuestEntityCustomEventPU();

 protected:
  bool Matches(const EntityReactions::EntityCustomEventTrigger& trigger, std::string_view argument) const override;
};

// A game registers it, with CentralQuestProcessor, before it uses quests.
class QuestTriggerProcessor : public BaseCentralProcessor<QuestTriggerProcessor, IQuestTriggerProcessUnit> {
  RT_OBJECT(QuestTriggerProcessor)
  QuestTriggerProcessor();
  // A trigger without a unit for its exact class is logged.
  void Register(const rt::Ref<Automations::ITrigger>& trigger);
  void UnRegister(const rt::Ref<Automations::ITrigger>& trigger);

 protected:
  void OnDispose() override;

 private:
  rt::Ref<IQuestTriggerProcessUnit> FindUnitOrLog(const rt::Ref<Automations::ITrigger>& trigger) const;
};

}  // namespace Kestrum::Nimbo::SimWorld::Quests
