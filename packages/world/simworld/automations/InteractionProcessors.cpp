/*
 * Finds the interactors that a selector asks for, and tells whether an entity currently shows its
 * interactions. Entities with an interactor store are sorted into players and non-players, and
 * selectors are tested against those stores. For displays, the type of the setting picks the unit
 * that answers. The range unit puts a watcher on the entity's clock, which searches with the
 * selector on every update and runs the on or off actions when the answer changes. CheckVisibility
 * only reads what the watcher stored last, so a range display stays hidden until its entity is
 * registered and updated.
 */
#include "world/simworld/automations/InteractionProcessors.h"

#include "engine/scene/Transform.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(InteractorsProcessor, RT_BASES(IProcessor));
RT_CLASS(IInteractorSelectProcessorUnit);
RT_CLASS(InteractorSelectProcessor, RT_BASES(IProcessor));
RT_CLASS(IInteractionDisplayProcessUnit, RT_BASES(rt::IDisposable));
RT_CLASS(InteractionsDisplayProcessor, RT_BASES(IProcessor));

namespace {

rt::Ref<InteractorStore> StoreOf(const rt::Ref<SWEntity>& entity) {
  return entity && entity->entityConf ? entity->entityConf->GetSection<InteractorStore>() : nullptr;
}

// Sorts an entity for the registry's group set. One without an interactor store belongs to neither
// group, so no selector finds it.
std::optional<InteractorsProcessor::Group> GroupOf(const rt::Ref<SWEntity>& entity) {
  rt::Ref<InteractorStore> store = StoreOf(entity);
  if (!store) return std::nullopt;
  return store->isPlayer ? InteractorsProcessor::Group::Player : InteractorsProcessor::Group::NonPlayer;
}

// Returns a copy, so callers can run actions that add or remove interactors while they go through
// it. Players come before non-players, which decides who is found first. Without a processor the
// list is empty.
std::vector<rt::Ref<SWEntity>> AllInteractors() {
  rt::Ref<InteractorsProcessor> processor = InteractorsProcessor::GetInstanceMaybe();
  if (!processor) return {};
  std::vector<rt::Ref<SWEntity>> all = processor->GetPlayers()->Copy(), others = processor->GetNonPlayers()->Copy();
  all.insert(all.end(), others.begin(), others.end());
  return all;
}

}  // namespace

InteractorsProcessor::InteractorsProcessor()
    : _groups(SimWorldMan::GetEntityRegistry()->CreateGroupSet<Group>("Interactors", &GroupOf)) {}

void InteractorsProcessor::OnDispose() {
  _groups->Dispose();
  SingletonProcessor::OnDispose();
}

rt::Ref<SWEntity> InteractorsProcessor::GetEntity(uint32_t id) const {
  rt::Ref<SWEntity> player = GetEntity(id, true);
  return player ? player : GetEntity(id, false);
}

rt::Ref<SWEntity> InteractorsProcessor::GetEntity(uint32_t id, bool isPlayer) const {
  return (isPlayer ? GetPlayers() : GetNonPlayers())->Find(id);
}

// Compares the id in the interactor's store, whereas GetEntity asks the groups. The first match
// wins, so a player goes before a non-player with the same id.
rt::Ref<SWEntity> InteractorsProcessor::GetById(int32_t specifyId) const {
  for (const rt::Ref<SWEntity>& entity : AllInteractors())
    if (auto store = StoreOf(entity); store && store->GetId() == specifyId) return entity;
  return nullptr;
}

namespace {

// The selectors differ in nothing but what they ask of an interactor's store.
template <class TSelector>
class SelectorPU : public rt::Object, public virtual IInteractorSelectProcessorUnit {
 public:
  RT_LOCAL_OBJECT(SelectorPU, IInteractorSelectProcessorUnit)
  using Matches = bool (*)(const TSelector& selector, InteractorStore& store);
  explicit SelectorPU(Matches matches) : _matches(matches) {}

  rt::Ref<SWEntity> FindFirst(const Selector& selector) override { return Find(selector, nullptr); }
  void FindAll(const Selector& selector, std::vector<rt::Ref<SWEntity>>& results) override {
    Foreach(selector, [&](rt::Ref<SWEntity> entity) { results.push_back(entity); });
  }
  rt::Ref<SWEntity> Find(const Selector& selector, const rt::Delegate<bool(rt::Ref<SWEntity>)>& predicate) override {
    rt::Ref<TSelector> typed = rt::Cast<TSelector>(selector);
    if (!typed) throw rt::NotSupportedException("selector");
    for (const rt::Ref<SWEntity>& entity : AllInteractors()) {
      rt::Ref<InteractorStore> store = StoreOf(entity);
      if (store && _matches(*typed, *store) && (!predicate || predicate(entity))) return entity;
    }
    return nullptr;
  }
  void Foreach(const Selector& selector, const rt::Action<rt::Ref<SWEntity>>& action) override {
    // The predicate refuses each interactor after running the action on it, so the search goes on
    // to the end and its null result is dropped.
    Find(selector, [&](rt::Ref<SWEntity> entity) {
      action(entity);
      return false;
    });
  }

 private:
  const Matches _matches;
};

bool MatchesPlayer(const PlayerSelector& selector, InteractorStore& store) {
  return store.isPlayer && (selector.anyPlayer || store.GetIsMain());
}

bool MatchesAdvanced(const AdvanceInteractorSelector& selector, InteractorStore& store) {
  using Mode = AdvanceInteractorSelector::SelectMode;
  // Comes before the mode and so narrows all of them: with playerOnly and specifyId 7, a
  // non-player whose id is 7 is refused.
  if (selector.playerOnly && !store.isPlayer) return false;
  switch (selector.selectMode) {
    case Mode::SpecifyId:
      return store.GetId() == selector.specifyId;
    case Mode::Any:
      return true;
    case Mode::AnyNonDynamic:
      return !store.GetUsesDynamicId();
    case Mode::AnyDynamic:
      return store.GetUsesDynamicId();
  }
  // A mode with an unknown value matches nobody and does not throw.
  return false;
}

}  // namespace

InteractorSelectProcessor::InteractorSelectProcessor() {
  InstallUnit<PlayerSelector>(rt::New<SelectorPU<PlayerSelector>>(&MatchesPlayer));
  InstallUnit<AdvanceInteractorSelector>(rt::New<SelectorPU<AdvanceInteractorSelector>>(&MatchesAdvanced));
}

// A null selector gives null without a log entry, and a type without a unit gives null with one.
// The callers below turn that null into no result or no action.
rt::Ref<IInteractorSelectProcessorUnit> InteractorSelectProcessor::FindUnitOrLog(const Selector& selector) const {
  if (!selector) return nullptr;
  const rt::Type& type = selector.GetObject()->GetType();
  rt::Ref<IInteractorSelectProcessorUnit> unit = FindUnit(type);
  if (!unit) GetWorldLogger()->Error("No processor unit for selector {0}", std::string(type.GetFullName()));
  return unit;
}

rt::Ref<SWEntity> InteractorSelectProcessor::FindFirst(const Selector& selector) const {
  auto unit = FindUnitOrLog(selector);
  return unit ? unit->FindFirst(selector) : nullptr;
}
void InteractorSelectProcessor::FindAll(const Selector& selector, std::vector<rt::Ref<SWEntity>>& results) const {
  if (auto unit = FindUnitOrLog(selector)) unit->FindAll(selector, results);
}
rt::Ref<SWEntity> InteractorSelectProcessor::Find(const Selector& selector,
                                                  const rt::Delegate<bool(rt::Ref<SWEntity>)>& predicate) const {
  auto unit = FindUnitOrLog(selector);
  return unit ? unit->Find(selector, predicate) : nullptr;
}
void InteractorSelectProcessor::Foreach(const Selector& selector, const rt::Action<rt::Ref<SWEntity>>& action) const {
  if (auto unit = FindUnitOrLog(selector)) unit->Foreach(selector, action);
}

namespace {

class AlwaysOnInteractionDisplayPU : public rt::Object, public virtual IInteractionDisplayProcessUnit {
 public:
  RT_LOCAL_OBJECT(AlwaysOnInteractionDisplayPU, IInteractionDisplayProcessUnit)
  void Register(rt::Ref<SWEntity>, rt::Ref<InteractionDisplayBase>) override {}
  void Unregister(const rt::Ref<SWEntity>&) override {}
  bool CheckVisibility(const rt::Ref<SWEntity>&) override { return true; }
  void Dispose() override {}
};

class RangeInteractionDisplayPU : public rt::Object, public virtual IInteractionDisplayProcessUnit {
 public:
  RT_LOCAL_OBJECT(RangeInteractionDisplayPU, IInteractionDisplayProcessUnit)

  void Register(rt::Ref<SWEntity> entity, rt::Ref<InteractionDisplayBase> display) override {
    auto range = rt::Cast<RangeInteractionDisplay>(display);
    if (!range) throw rt::NotSupportedException("displayConf");
    // Stops an earlier watcher of this entity. Without that, the map would forget it while its
    // listener stayed on the clock, and two watchers would run the actions. The type check comes
    // before, so a display of the wrong type leaves the earlier registration as it was.
    Unregister(entity);
    auto watcher = rt::New<EntityPU>(entity, range);
    entity->GetTimeZone()->GetOnUpdate()->AddListener(entity, {watcher, &EntityPU::OnUpdate});
    _registry[entity.GetObject()] = watcher;
  }
  void Unregister(const rt::Ref<SWEntity>& entity) override {
    auto watcher = _registry.extract(entity.GetObject());
    if (watcher) watcher.mapped()->Stop();
  }
  bool CheckVisibility(const rt::Ref<SWEntity>& entity) override {
    auto found = _registry.find(entity.GetObject());
    return found != _registry.end() && found->second->GetVisibility();
  }
  void Dispose() override {
    // Swaps in an empty map first, so the loop goes over entries that Register and Unregister can
    // no longer touch.
    for (const auto& [entity, watcher] : std::exchange(_registry, {})) watcher->Stop();
  }

 private:
  // Looks after one entity, every frame of its clock.
  class EntityPU : public rt::Object {
   public:
    RT_LOCAL_OBJECT(EntityPU)
    EntityPU(const rt::Ref<SWEntity>& entity, rt::Ref<RangeInteractionDisplay> display)
        : _entity(entity), _display(std::move(display)) {}
    bool GetVisibility() const { return _visibility; }
    void Stop() {
      // Clears the weak reference first, so an update that still arrives finds no entity and
      // returns. If the entity or its clock is already gone, nothing is removed.
      rt::Ref<SWEntity> entity = std::exchange(_entity, nullptr).Lock();
      rt::Ref<TimeZoneMember> clock = entity.IsNull() ? nullptr : entity->GetTimeZone();
      if (clock) clock->GetOnUpdate()->RemoveListener({this, &EntityPU::OnUpdate});
    }
    void OnUpdate(::Quillfox::TimeSession) {
      rt::Ref<SWEntity> entity = _entity.Lock();
      if (!entity) return;
      const bool isVisible = IsAnybodyNear(entity);
      // Actions run only on a change. The state starts as false, so an entity that has nobody near
      // at first runs no off actions.
      if (isVisible == _visibility) return;
      struct Store {
        bool& visibility;
        bool now;
        // Also when an action fails: it would be run again each frame.
        ~Store() { visibility = now; }
      } store{_visibility, isVisible};
      // The stored state changes only when this call ends, so CheckVisibility gives the old answer
      // until then.
      EntityActionProcessor::GetInstance()->Process(entity, isVisible ? _display->onActions : _display->offActions);
    }

   private:
    bool IsAnybodyNear(const rt::Ref<SWEntity>& entity) const {
      rt::Ref<InteractorSelectProcessor> selecting = InteractorSelectProcessor::GetInstanceMaybe();
      if (!selecting) return false;
      const rt::Vector3 here = entity->GetTransform()->GetPosition();
      // Compares squares, which needs no root. With radius 3 the limit is 9: an offset of (2, 0,
      // 2) gives 8 and is near, (3, 0, 1) gives 10 and is not. Exactly 3 away still counts.
      const float limit = _display->radius * _display->radius;
      return bool(selecting->Find(_display->selector, [&](rt::Ref<SWEntity> interactor) {
        // An entity that is itself an interactor does not make its own interactions visible.
        return interactor != entity && (interactor->GetTransform()->GetPosition() - here).SqrMagnitude() <= limit;
      }));
    }

    rt::WeakRef<SWEntity> _entity;
    const rt::Ref<RangeInteractionDisplay> _display;
    bool _visibility = false;
  };
  std::unordered_map<rt::Object*, rt::Ref<EntityPU>> _registry;  // by entity
};

}  // namespace

InteractionsDisplayProcessor::InteractionsDisplayProcessor() {
  InstallUnit<AlwaysOnInteractionDisplay>(rt::New<AlwaysOnInteractionDisplayPU>());
  InstallUnit<RangeInteractionDisplay>(rt::New<RangeInteractionDisplayPU>());
}

void InteractionsDisplayProcessor::OnDispose() {
  // The units go before the base part does; for the range unit this takes its listeners off the
  // clocks.
  for (const auto& [type, unit] : std::exchange(_unitDict, {})) unit->Dispose();
  BaseCentralProcessor::OnDispose();
}

InteractionsDisplayProcessor::PUIndex InteractionsDisplayProcessor::GetPUIndex(
    const rt::Ref<InteractionDisplayBase>& display) const {
  // The index is the address of the display's type, or null for no display. Callers can keep it
  // for CheckVisibilityFast.
  return display ? &display->GetType() : nullptr;
}

void InteractionsDisplayProcessor::Register(const rt::Ref<SWEntity>& entity,
                                            const rt::Ref<InteractionDisplayBase>& display) {
  if (!display) throw rt::ArgumentNullException("displayConf");
  if (auto unit = FindUnit(display->GetType())) return unit->Register(entity, display);
  GetWorldLogger()->Error("不支持的IInteractionDisplay: {0}", std::string(display->GetType().GetFullName()));
}

void InteractionsDisplayProcessor::Unregister(const rt::Ref<SWEntity>& entity,
                                              const rt::Ref<InteractionDisplayBase>& display) {
  auto unit = display ? FindUnit(display->GetType()) : nullptr;
  if (unit) unit->Unregister(entity);
}

bool InteractionsDisplayProcessor::CheckVisibility(const rt::Ref<SWEntity>& entity) const {
  auto log = GetWorldLogger();
  if (!entity) return log->Error("无效的 entity"), false;
  auto group = entity->entityConf ? entity->entityConf->GetSection<PossibleInteractionsGroupConf>() : nullptr;
  if (group) {
    // A group without a display has no condition to meet and counts as visible, while an entity
    // without a group does not.
    if (!group->display) return true;
    if (auto unit = FindUnit(group->display->GetType())) return unit->CheckVisibility(entity);
    log->Error("无效的 IInteractionDisplay: {0}", std::string(group->display->GetType().GetFullName()));
  }
  // Also reached after the error above, so a display of unknown type logs twice and counts as
  // hidden.
  log->Info("无法找到对应的IInteractionDisplayProcessUnit, entity: {0}", entity);
  return false;
}

// Spares the lookup of the group in the entity's configuration. The index has to come from the
// entity's own display: with that of another type the wrong unit answers, and the range unit says
// false for an entity it does not know.
bool InteractionsDisplayProcessor::CheckVisibilityFast(PUIndex puIndex, const rt::Ref<SWEntity>& entity) const {
  if (!entity) return GetWorldLogger()->Error("无效的 entity"), false;
  if (!puIndex) return true;
  if (auto unit = FindUnit(*puIndex)) return unit->CheckVisibility(entity);
  GetWorldLogger()->Error("无效的 puIndex: {0}", std::string(puIndex->GetFullName()));
  return false;
}

}  // namespace Kestrum::Nimbo::SimWorld
