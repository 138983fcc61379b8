#pragma once
#include <span>

#include "engine/core/Enum.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/entity/ControllerConf.h"
#include "world/simworld/entity/EntityConf.h"

// What entities offer each other: an entity has named interactions, and a display that says when they are shown. Others
// are interactors, some of them players. A game that uses interactions registers the InteractorsProcessor, the
// InteractorSelectProcessor and the InteractionsDisplayProcessor when its world is set up.
namespace Kestrum::Nimbo::SimWorld {

using EntityActions = RecordList<rt::Ref<IEntityActionConf>>;

// Makes an entity an interactor and gives it a number. Games fix the numbers up to kMaxFixedId; others are drawn while
// the world runs. Number 0 is the main one: the player at the screen.
class InteractorStore : public rt::Object, public virtual IEntityConfSection {
  RT_OBJECT(InteractorStore)
  static constexpr int32_t kMaxFixedId = 255;

  bool isPlayer = false;
  // The first call draws the number where it is a dynamic one.
  int32_t GetId();
  bool GetUsesDynamicId() const { return _useDynamicId; }
  bool GetIsMain() const { return !_useDynamicId && _id == 0; }
  // NotSupportedException for a fixed number, ArgumentException for one that only games may give.
  void SetDynamicId(int32_t id);
  static bool IsDynamicId(int32_t id) { return id > kMaxFixedId; }

 private:
  static int32_t GenerateDynamicId();
  bool _useDynamicId = false;
  int32_t _id = 0;
};

// Says which interactors a display looks at. A union, to which games can add selectors of their own.
class IInteractorSelector : public virtual rt::Interface {
  RT_INTERFACE(IInteractorSelector)
};

// The main player, or all.
class PlayerSelector : public rt::Object, public virtual IInteractorSelector {
  RT_OBJECT(PlayerSelector)
  bool anyPlayer = false;
};

class AdvanceInteractorSelector : public rt::Object, public virtual IInteractorSelector {
  RT_OBJECT(AdvanceInteractorSelector)
  enum class SelectMode : int32_t { SpecifyId = 0, Any = 1, AnyNonDynamic = 2, AnyDynamic = 3 };
  RT_NESTED_ENUM(SelectMode, SpecifyId, Any, AnyNonDynamic, AnyDynamic)
  bool playerOnly = false;
  SelectMode selectMode = SelectMode::SpecifyId;
  int32_t specifyId = 0;
};

// When the interactions of an entity are shown. The actions are the offering entity's. A union, open to games.
class InteractionDisplayBase : public rt::Object {
  RT_OBJECT(InteractionDisplayBase)
  ~InteractionDisplayBase() override = 0;
  EntityActions onActions = EntityActions::value_type();
  EntityActions offActions = EntityActions::value_type();
};

class AlwaysOnInteractionDisplay : public InteractionDisplayBase {
  RT_OBJECT(AlwaysOnInteractionDisplay)
};

// Shows them while one of the selected interactors is near.
class RangeInteractionDisplay : public InteractionDisplayBase {
  RT_OBJECT(RangeInteractionDisplay)
  rt::Ref<IInteractorSelector> selector;
  float radius = 1;
};

class PossibleInteraction : public rt::Object {
  RT_OBJECT(PossibleInteraction)
  RecordText name;
  RecordList<rt::Ref<EntityMetadata>> metadata;  // for content; the world does not read it
  rt::Ref<IEntityCondition> selfCondition;
  rt::Ref<IEntityCondition> interactorCondition;
  EntityActions actions = EntityActions::value_type();

  bool IsPossible(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& interactor) const;
};

class PossibleInteractionsController : public EntityControllerBase {
  RT_OBJECT(PossibleInteractionsController)
  // NullReferenceException for an entity without PossibleInteractionsGroupConf.
  explicit PossibleInteractionsController(rt::Ref<SWEntity> entity);

  // Runs the actions of the first interaction of that name on the entity, if both conditions hold.
  void ActivateAction(rt::Ref<SWEntity> interactor, const std::string& name);
  // Writes the names of what the interactor could do now, and returns their number. IndexOutOfRangeException where they
  // do not fit.
  int GetPossibleInteractions(const rt::Ref<SWEntity>& interactor, std::span<std::string> names) const;
  std::vector<rt::Ref<PossibleInteraction>> GetPossibleInteractions(const rt::Ref<SWEntity>& interactor) const;
  // Tells whether the interactions are to be shown.
  bool CheckVisibility() const;

 protected:
  void OnDispose() override;

 private:
  rt::Ref<class PossibleInteractionsGroupConf> _piGrpConf;
};

class PossibleInteractionsGroupConf : public CreateEntityControllerBase<PossibleInteractionsController>,
                                      public virtual IEntityConfSection {
  RT_OBJECT(PossibleInteractionsGroupConf)
  RecordList<rt::Ref<PossibleInteraction>> interactions;
  rt::Ref<InteractionDisplayBase> display;  // they are always shown where there is none
};

}  // namespace Kestrum::Nimbo::SimWorld
