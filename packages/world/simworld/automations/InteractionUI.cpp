/*
 * Keeps a set of scene buttons in step with what the bound entity offers interactor 0. SetEntity
 * hooks OnTick to the entity's clock and OnEntityEnded to its end, and takes both off again when
 * the binding changes. On a tick the possible interactions are compared with _buttons by name:
 * stale buttons are destroyed, and AddButton copies templates for new names. A click carries only
 * the name back to the entity's PossibleInteractionsController, which runs the actions.
 */
#include "world/simworld/automations/InteractionUI.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Button.h"
#include "world/simworld/automations/InteractionProcessors.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(InteractionUI::Config, RT_FIELD(matchName), RT_FIELD(targetName), RT_FIELD(matchMetadata),
         RT_FIELD(targetMetadata), RT_FIELD(selfName), RT_FIELD(button));
RT_CLASS(InteractionUI, RT_BASES(rt::Behaviour), RT_FIELD(_configs).Hidden().With(rt::Serialized));

namespace {

// Null where no InteractorsProcessor exists; OnTick then shows nothing and OnClick does nothing.
rt::Ref<SWEntity> GetMainInteractor() {
  rt::Ref<InteractorsProcessor> interactors = InteractorsProcessor::GetInstanceMaybe();
  return interactors ? interactors->GetById(0) : nullptr;
}

}  // namespace

// Either test is enough when both flags are set. With neither set the config fits nothing. An
// empty targetName with matchName set fits an interaction without a name.
bool InteractionUI::Config::Fits(const PossibleInteraction& interaction) const {
  if (matchName && OrEmpty(interaction.name) == targetName) return true;
  for (const auto& metadata : OrEmpty(interaction.metadata))
    if (matchMetadata && metadata && metadata->Get(targetMetadata)) return true;
  return false;
}

void InteractionUI::SetEntity(rt::Ref<SWEntity> entity) {
  rt::Ref<SWEntity> old = _ent.Lock();
  if (old == entity) return;
  const rt::Action<::Quillfox::TimeSession> onTick(rt::WeakRef(this), &InteractionUI::OnTick);
  const rt::Action<> onEnd(rt::WeakRef(this), &InteractionUI::OnEntityEnded);
  if (rt::Ref<TimeZoneMember> clock = old ? old->GetTimeZone() : nullptr) clock->GetOnUpdate()->RemoveListener(onTick);
  if (auto end = old ? old->GetOnDestroy() : nullptr) end->RemoveListener(onEnd);
  _ent = entity;
  for (const auto& [name, button] : std::exchange(_buttons, {}))
    if (button) rt::Destroy(button);
  if (rt::Ref<TimeZoneMember> clock = entity ? entity->GetTimeZone() : nullptr)
    clock->GetOnUpdate()->AddListener(onTick);
  if (auto end = entity ? entity->GetOnDestroy() : nullptr) end->AddListener(onEnd);
}

void InteractionUI::OnStarted() {
  // An entity that stands further down in the scene had no clock yet when it was bound.
  const rt::Ref<SWEntity> entity = _ent.Lock();
  // Unbinding first is needed, since SetEntity returns early when it is given the entity it
  // already has.
  SetEntity(nullptr);
  SetEntity(entity);
}

void InteractionUI::OnTick(::Quillfox::TimeSession) {
  rt::Ref<SWEntity> entity = _ent.Lock(), interactor = GetMainInteractor();
  auto controller = entity ? entity->GetController<PossibleInteractionsController>() : nullptr;
  std::vector<rt::Ref<PossibleInteraction>> possible;
  if (controller && interactor && controller->CheckVisibility())
    possible = controller->GetPossibleInteractions(interactor);

  // With buttons for Open and Take and possible interactions Take and Sit, Open is destroyed, Take
  // keeps its object, and the loop below adds Sit. A hidden display leaves the list empty, so all
  // buttons go.
  std::erase_if(_buttons, [&](const auto& entry) {
    bool isPossible = std::ranges::any_of(
        possible, [&](const auto& interaction) { return OrEmpty(interaction->name) == entry.first; });
    if (!isPossible && entry.second) rt::Destroy(entry.second);
    return !isPossible;
  });
  for (const auto& interaction : possible)
    if (!_buttons.contains(OrEmpty(interaction->name))) AddButton(*interaction);
}

void InteractionUI::AddButton(const PossibleInteraction& interaction) {
  auto config = std::ranges::find_if(_configs, [&](const Config& each) { return each.Fits(interaction); });
  // The first config that fits decides, even if it has no template and a later one has. Nothing is
  // entered in _buttons then, so the next tick tries again.
  if (config == _configs.end() || !config->button) return;
  rt::Ref<rt::SceneObject> object = rt::Copy(config->button, GetTransform());
  object->SetActive(true);  // a template that lies in the scene is hidden
  if (!config->selfName.empty()) object->SetName(config->selfName);
  const std::string name = OrEmpty(interaction.name);
  // The listener holds this component weakly and its own copy of the name, so it neither keeps the
  // component alive nor depends on the interaction object.
  if (auto button = object->GetComponentInChildren<rt::Button>(true))
    button->onClick->AddListener([self = rt::WeakRef(this), name] {
      if (rt::Ref<InteractionUI> ui = self.Lock()) ui->OnClick(name);
    });
  _buttons[name] = object;
}

void InteractionUI::OnClick(const std::string& interaction) {
  rt::Ref<SWEntity> entity = _ent.Lock(), interactor = GetMainInteractor();
  auto controller = entity ? entity->GetController<PossibleInteractionsController>() : nullptr;
  if (controller && interactor) controller->ActivateAction(interactor, interaction);
}

}  // namespace Kestrum::Nimbo::SimWorld
