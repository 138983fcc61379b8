#include "games-2d/events/MonoEvents.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventStart, RT_BASES(rt::Behaviour));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventFixedUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventLateUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventOnEnableDisable, RT_BASES(rt::Behaviour));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventOnDestroy, RT_BASES(rt::Behaviour));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventOnPause, RT_BASES(rt::Behaviour));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventPhysicsCollision,
         RT_BASES(rt::Behaviour, rt::CollisionReceiver));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventPhysicsCollision2D,
         RT_BASES(rt::Behaviour, rt::CollisionReceiver2D));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventPhysicsTrigger, RT_BASES(rt::Behaviour, rt::TriggerReceiver));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventPhysicsTrigger2D,
         RT_BASES(rt::Behaviour, rt::TriggerReceiver2D));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventOnDrawGizmos, RT_BASES(rt::Behaviour, rt::IEditorHooks));
RT_CLASS(Kestrum::Framework::Events::MonoEvents::MonoEventOnMouse, RT_BASES(rt::MouseListener));
