/*
 * Connects an entity's reactions to radio messages, drag hovering and debug keys. The radio
 * controller sets up a RadioInfo for each radio trigger once the entity is initialized and tears
 * them down on disposal; a message whose text matches the trigger's argument runs the reaction.
 * The hover controller listens to one topic built from the entity's instance id and runs the
 * reactions with a hover trigger. The key controller only gathers reactions in its constructor.
 */
#include "world/simworld/automations/TriggerControllers.h"

#include "engine/core/text/Text.h"
#include "foundation/plainkit/Logger.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/internal/ReactionWalk.h"
#include "world/simworld/drag/EntityHoverSignalHelper.h"

namespace Kestrum::Nimbo::SimWorld::EntityReactions {

RT_CLASS(EntityRadioReceiverController, RT_BASES(EntityControllerBase));
RT_CLASS(EntityDragHoverTriggerController, RT_BASES(EntityControllerBase));
RT_CLASS(DebugKeyDownTriggerController, RT_BASES(EntityControllerBase));

void EntityRadioReceiverController::OnSelfInitialized() {
  rt::Ref<SWEntity> entity = GetOwnerEntity();
  ForEachTrigger<RadioTrigger>(entity, [&](const auto& reaction, const auto& trigger) {
    auto info = rt::New<RadioInfo>(trigger, reaction, entity);
    // Setup comes before the entry in the list, so OnDispose tears down only receivers whose setup
    // went through.
    info->Setup();
    _infoList.push_back(info);
  });
}

void EntityRadioReceiverController::OnDispose() {
  for (const rt::Ref<RadioInfo>& info : std::exchange(_infoList, {})) info->TearDown();
  EntityControllerBase::OnDispose();
}

void EntityRadioReceiverController::RadioInfo::Setup() {
  if (OrEmpty(_trigger->channel).empty()) throw rt::ArgumentNullException("channel");
  rt::Ref<SWEntity> ent = _ent.Lock();
  rt::Ref<rt::Transform> place;
  rt::Ref<rt::Canvas> canvas;
  if (_trigger->isRangedReceiver) {
    // The trigger's own transform takes precedence over the entity's. Place and canvas stay null
    // for a receiver that is not ranged.
    place = _trigger->receiverTrans ? _trigger->receiverTrans : ent->GetTransform();
    if (_trigger->isRangedByCanvas) {
      canvas = place->GetComponentInParent<rt::Canvas>(true);
      // A missing canvas is only logged; setup goes on with a null canvas.
      if (!canvas) SimWorldMan::GetLogger()->Error(ent, "当前entity: {0}, 不是Canvas中的子物体", ent);
    }
  }
  _receiver->hearsRanged = _trigger->isRangedReceiver;
  _receiver->SetUp(*_trigger->channel, ent, place, canvas,
                   rt::Action<std::string>(rt::WeakRef(this), &RadioInfo::OnDataReceived));
}

void EntityRadioReceiverController::RadioInfo::OnDataReceived(std::string data) {
  // Case does not matter: the argument "Open" answers to "open". A trigger without an argument
  // answers only to empty data.
  if (rt::Ref<SWEntity> ent = _ent.Lock(); ent && rt::EqualsIgnoringCase(OrEmpty(_trigger->argument), data))
    rt::Ref(_reaction)->Run(ent);
}

void EntityDragHoverTriggerController::OnSelfInitialized() {
  Quillfox::SignalBus::Probe(EntityHoverSignalHelper::BuildHoverStayTopic(GetOwnerEntity()->GetInstanceId()), this,
                             {rt::WeakRef(this), &EntityDragHoverTriggerController::OnHoverStay});
}

void EntityDragHoverTriggerController::OnDispose() {
  // Matches the Probe in OnSelfInitialized, which named this controller as the owner.
  Quillfox::SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
  EntityControllerBase::OnDispose();
}

void EntityDragHoverTriggerController::OnHoverStay() {
  RunReactions<EntityDragHoverTrigger>(GetOwnerEntity(), [](const EntityDragHoverTrigger&) { return true; });
}

DebugKeyDownTriggerController::DebugKeyDownTriggerController(rt::Ref<SWEntity> entity) : EntityControllerBase(entity) {
  ForEachTrigger<DebugKeyDownTrigger>(entity, [this](const auto& reaction, const auto&) {
    // Compares with the last entry only, which relies on the triggers of one reaction coming in
    // succession: visits to A, A, B give A, B.
    if (_reactions.empty() || !(_reactions.back() == reaction)) _reactions.push_back(reaction);
  });
}

}  // namespace Kestrum::Nimbo::SimWorld::EntityReactions
