/*
 * Lists each relay component of the header for the engine's class macros, next to its engine base
 * types. Most derive from rt::Relay but are listed under rt::Behaviour, followed by the receiver
 * or hook interface where they have one.
 */
#include "games-2d/events/MonoEvents.h"

#include "engine/core/Describe.h"

namespace Kestrum::Framework::Events::MonoEvents {

RT_CLASS(MonoEventStart, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventFixedUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventLateUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventOnEnableDisable, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventOnDestroy, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventOnPause, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventPhysicsCollision, RT_BASES(rt::Behaviour, rt::CollisionReceiver));
RT_CLASS(MonoEventPhysicsCollision2D, RT_BASES(rt::Behaviour, rt::CollisionReceiver2D));
RT_CLASS(MonoEventPhysicsTrigger, RT_BASES(rt::Behaviour, rt::TriggerReceiver));
RT_CLASS(MonoEventPhysicsTrigger2D, RT_BASES(rt::Behaviour, rt::TriggerReceiver2D));
RT_CLASS(MonoEventOnDrawGizmos, RT_BASES(rt::Behaviour, rt::IEditorHooks));
// This relay is built on rt::MouseListener through rt::RelayOf, so that is its one listed base.
RT_CLASS(MonoEventOnMouse, RT_BASES(rt::MouseListener));

}  // namespace Kestrum::Framework::Events::MonoEvents
