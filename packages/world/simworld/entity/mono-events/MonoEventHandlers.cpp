/*
 * Registers the relay components with the runtime and sets the flags that they share.
 */
#include "world/simworld/entity/mono-events/MonoEventHandlers.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::SimWorld::MonoEvents {

RT_CLASS(MonoEventHandler, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventUpdate, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventFixedUpdate, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventLateUpdate, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventOnEnableDisable, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventOnPause, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventPhysicsCollision, RT_BASES(MonoEventHandler, rt::CollisionReceiver));
RT_CLASS(MonoEventPhysicsCollision2D, RT_BASES(MonoEventHandler, rt::CollisionReceiver2D));
RT_CLASS(MonoEventPhysicsTrigger, RT_BASES(MonoEventHandler, rt::TriggerReceiver));
RT_CLASS(MonoEventPhysicsTrigger2D, RT_BASES(MonoEventHandler, rt::TriggerReceiver2D));

void MonoEventHandler::OnCreated() {
  using enum rt::HideFlags;
  // Relays are added at run time for listeners that a saved scene could not bring back, so they
  // stay out of it. A subclass with an OnCreated of its own must call this one to keep the flags.
  SetHideFlags(Hidden | NotEditable | NotSaved | NotUnloaded);
}

}  // namespace Kestrum::Nimbo::SimWorld::MonoEvents
