#pragma once
#include "world/simworld/Processors.h"
#include "world/simworld/automations/Automation.h"

namespace Kestrum::Nimbo::SimWorld {

// Knows how to carry out the action records of one class.
class IEntityActionProcessUnit : public virtual Plainkit::IDestroyable {
  RT_INTERFACE(IEntityActionProcessUnit)
  // InvalidCastException for a record of another class.
  virtual void ProcessAny(rt::Ref<SWEntity> entity, rt::Ref<IEntityActionConf> actionData) = 0;
  // Absent records are passed over.
  virtual void ProcessAll(rt::Ref<SWEntity> entity, std::vector<rt::Ref<IEntityActionConf>> actionDataRefs) = 0;
};

// What a unit derives from. It gets its records typed, and an entity that an earlier action may have destroyed.
//
//   class JuggleActionPU : public EntityActionProcessUnitBase<JuggleActionConf> {
//     RT_OBJECT(JuggleActionPU)
//     void Process(rt::Ref<SWEntity> entity, rt::Ref<JuggleActionConf> data) override { ... }
//   };
//   EntityActionProcessor::GetInstance()->AddUnit(JuggleActionConf::StaticType(), rt::New<JuggleActionPU>());
template <class TData>
class EntityActionProcessUnitBase : public Plainkit::Destroyable, public virtual IEntityActionProcessUnit {
 public:
  RT_LOCAL_OBJECT(EntityActionProcessUnitBase, Plainkit::Destroyable, IEntityActionProcessUnit)
  virtual void Process(rt::Ref<SWEntity> entity, rt::Ref<TData> actionData) = 0;

  void ProcessAny(rt::Ref<SWEntity> entity, rt::Ref<IEntityActionConf> actionData) final {
    rt::Ref<TData> typed = rt::Cast<TData>(actionData);
    if (typed.IsNull()) throw rt::InvalidCastException();
    Process(std::move(entity), typed);
  }
  void ProcessAll(rt::Ref<SWEntity> entity, std::vector<rt::Ref<IEntityActionConf>> actionDataRefs) final {
    if (entity.IsNull()) throw rt::ArgumentNullException("entity");
    for (const rt::Ref<IEntityActionConf>& actionData : actionDataRefs)
      if (!actionData.IsNull()) ProcessAny(entity, actionData);
  }

 protected:
  void OnDispose() override {}
};

// Carries out lists of actions, each by the unit for the record's exact class. A record without a unit is logged and
// passed over. What a unit throws ends the list and reaches the caller.
class EntityActionProcessor : public BaseCentralProcessorModdable<EntityActionProcessor, IEntityActionProcessUnit> {
  RT_OBJECT(EntityActionProcessor)
  // How deep lists can nest, each run from an action of the last. One more is a mistake of the content, such as a
  // reaction that raises its own trigger, or an entity that spawns its like as soon as it is ready: it ends all of
  // them, with an error in the log.
  static constexpr int kMaxNestedLists = 100;

  EntityActionProcessor();

  // ArgumentNullException for a missing or destroyed entity. Absent records are passed over. An entity that one of its
  // actions destroys still gets the others.
  void Process(rt::Ref<SWEntity> entity, rt::Ref<IEntityActionConf> actionData);
  void Process(rt::Ref<SWEntity> entity, RecordList<rt::Ref<IEntityActionConf>> actionDataRefs);

 protected:
  void OnDispose() override;

 private:
  void ProcessInternal(const rt::Ref<SWEntity>& entity, const rt::Ref<IEntityActionConf>& actionData);
};

// Has the processor do them, unless the entity is gone.
void RunActions(const rt::Ref<SWEntity>& entity, const RecordList<rt::Ref<IEntityActionConf>>& actions);

}  // namespace Kestrum::Nimbo::SimWorld
