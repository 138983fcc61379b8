#pragma once
#include "world/simworld/Processors.h"
#include "world/simworld/automations/Interactions.h"
#include "world/simworld/entity/EntityRegistry.h"

namespace Kestrum::Nimbo::SimWorld {

// The world's interactors: the entities with an InteractorStore.
class InteractorsProcessor : public SingletonProcessor<InteractorsProcessor> {
  RT_OBJECT(InteractorsProcessor)
  enum class Group : int32_t { Player = 0, NonPlayer = 1 };
  RT_NESTED_ENUM(Group, Player, NonPlayer)
  InteractorsProcessor();

  // By instance id.
  rt::Ref<EntityGroup> GetPlayers() const { return _groups->GetGroup(Group::Player); }
  rt::Ref<EntityGroup> GetNonPlayers() const { return _groups->GetGroup(Group::NonPlayer); }
  rt::Ref<SWEntity> GetEntity(uint32_t id) const;
  rt::Ref<SWEntity> GetEntity(uint32_t id, bool isPlayer) const;
  // Takes the number that the InteractorStore gives.
  rt::Ref<SWEntity> GetById(int32_t specifyId) const;

 protected:
  void OnDispose() override;

 private:
  rt::Ref<EntityRegistry::GroupSet<Group>> _groups;
};

class IInteractorSelectProcessorUnit : public virtual rt::Interface {
  RT_INTERFACE(IInteractorSelectProcessorUnit)
  using Selector = rt::Ref<IInteractorSelector>;
  virtual rt::Ref<SWEntity> FindFirst(const Selector& selector) = 0;
  virtual void FindAll(const Selector& selector, std::vector<rt::Ref<SWEntity>>& results) = 0;
  virtual rt::Ref<SWEntity> Find(const Selector& selector, const rt::Delegate<bool(rt::Ref<SWEntity>)>& predicate) = 0;
  virtual void Foreach(const Selector& selector, const rt::Action<rt::Ref<SWEntity>>& action) = 0;
};

// Finds the interactors that a selector means. A missing selector means none, as does one without a unit, which is
// logged.
class InteractorSelectProcessor
    : public BaseCentralProcessor<InteractorSelectProcessor, IInteractorSelectProcessorUnit> {
  RT_OBJECT(InteractorSelectProcessor)
  using Selector = IInteractorSelectProcessorUnit::Selector;
  InteractorSelectProcessor();
  rt::Ref<SWEntity> FindFirst(const Selector& selector) const;
  void FindAll(const Selector& selector, std::vector<rt::Ref<SWEntity>>& results) const;
  rt::Ref<SWEntity> Find(const Selector& selector, const rt::Delegate<bool(rt::Ref<SWEntity>)>& predicate) const;
  void Foreach(const Selector& selector, const rt::Action<rt::Ref<SWEntity>>& action) const;

 private:
  rt::Ref<IInteractorSelectProcessorUnit> FindUnitOrLog(const Selector& selector) const;
};

// Knows when the displays of one class show their interactions.
class IInteractionDisplayProcessUnit : public virtual rt::IDisposable {
  RT_INTERFACE(IInteractionDisplayProcessUnit)
  virtual void Register(rt::Ref<SWEntity> entity, rt::Ref<InteractionDisplayBase> display) = 0;
  virtual void Unregister(const rt::Ref<SWEntity>& entity) = 0;
  virtual bool CheckVisibility(const rt::Ref<SWEntity>& entity) = 0;
};

class InteractionsDisplayProcessor
    : public BaseCentralProcessor<InteractionsDisplayProcessor, IInteractionDisplayProcessUnit> {
  RT_OBJECT(InteractionsDisplayProcessor)
  using PUIndex = const rt::Type*;
  InteractionsDisplayProcessor();

  // ArgumentNullException for a missing display. One without a unit is logged.
  void Register(const rt::Ref<SWEntity>& entity, const rt::Ref<InteractionDisplayBase>& display);
  void Unregister(const rt::Ref<SWEntity>& entity, const rt::Ref<InteractionDisplayBase>& display);
  bool CheckVisibility(const rt::Ref<SWEntity>& entity) const;
  // For those who ask often: they keep the index of the entity's display, which is null for none.
  PUIndex GetPUIndex(const rt::Ref<InteractionDisplayBase>& display) const;
  bool CheckVisibilityFast(PUIndex puIndex, const rt::Ref<SWEntity>& entity) const;

 protected:
  void OnDispose() override;
};

}  // namespace Kestrum::Nimbo::SimWorld
