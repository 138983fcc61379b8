/*
 * Moves an entity from state to state and mends state names that were stored wrongly. GotoState
 * refuses unknown names, writes the new state into the entity's data and then emits a signal with
 * the new and the former one. InitializeByData chooses the first state and goes through GotoState
 * too, as does the extension for callers that hold just the entity.
 */
#include "world/simworld/entity/EntityStates.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityStateController, RT_BASES(EntityControllerBase));

const rt::Tag DefineCustomEntityStatesAttribute{"DefineCustomEntityStates"};
const rt::Tag EntityStateAttribute{"EntityState"};

// With the default names in their order, "2" gives Drag, while "9", "-1" and "abc" give the
// default value. A known name comes first, even if it consists of digits.
std::string EntityStates::FixErrorState(const std::string& stateValue, const std::string& defaultValue) {
  if (IsKnown(stateValue)) return stateValue;
  const std::optional<int> position = rt::TryParse<int>(stateValue);
  const std::vector<std::string>& names = GetAvailableStates();
  return position && *position >= 0 && size_t(*position) < names.size() ? names[*position] : defaultValue;
}

EntityStateController::EntityStateController(const rt::Ref<SWEntity>& entity)
    : EntityControllerBase(entity), _entData(entity->GetEntityData()) {}

void EntityStateController::GotoState(const std::string& state) {
  if (!EntityStates::IsKnown(state))
    throw rt::NotSupportedException("不支持的EntityStateName: " + state + " (" + GetOwnerEntity()->GetEntityId() + ")");
  // Compares with what this controller set last, not with the data. The first call therefore
  // writes and announces even a state that the data already holds.
  if (_lastState == state) return;
  // The listeners may change the state again, so that it is remembered first.
  const EntityStateTransitionSignal signal{state, std::exchange(_lastState, state)};
  // Written before the signal: if a listener goes to another state, that one stays in the data
  // instead of being overwritten here.
  _entData->SetCurrentState(state);
  EntitySignalHelper::Emit(GetOwnerEntity(), CommonEventNames::StateTransition, signal);
}

void EntityStateController::InitializeByData(const rt::Ref<EntityData>& data) {
  std::string state = OrEmpty(data->GetCurrentState());
  // Replaced before the blank test, so that a dragged entity settles even where initState names
  // something else.
  if (state == EntityStates::Drag) state = EntityStates::Settle;
  if (rt::IsBlank(state)) state = OrEmpty(GetOwnerEntity()->entityConf->initState);
  GotoState(rt::IsBlank(state) ? EntityStates::Settle : state);
}

void EntityStateController::OnDispose() {
  // GotoState writes through this reference, so no change of state may follow.
  _entData = nullptr;
  EntityControllerBase::OnDispose();
}

void EntityStateExtensions::GotoState(const rt::Ref<SWEntity>& ent, const std::string& state) {
  if (!ent) throw rt::ArgumentNullException("ent");
  if (auto controller = ent->GetController<EntityStateController>()) controller->GotoState(state);
}

}  // namespace Kestrum::Nimbo::SimWorld
