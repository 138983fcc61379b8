#include "sub-apps/frwk/events/MonoEvents.h"

#include "engine/core/Describe.h"

namespace Ferrowick::MonoEvents {

RT_CLASS(MonoEventHandler, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventStart, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventUpdate, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventFixedUpdate, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventLateUpdate, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventOnDestroy, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventOnEnableDisable, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventOnPause, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventOnGUI, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventOnDrawGizmos, RT_BASES(MonoEventHandler), RT_METHOD(OnDrawGizmos), RT_METHOD(OnDrawGizmosSelected));
RT_CLASS(MonoEventOnBecameVisibleInvisible, RT_BASES(MonoEventHandler, rt::IRendererListener));
RT_CLASS(MonoEventOnWillRenderObject, RT_BASES(MonoEventHandler, rt::IRendererListener));
RT_CLASS(MonoEventOnPreCull, RT_BASES(MonoEventHandler, rt::ICameraListener));
RT_CLASS(MonoEventOnPreRender, RT_BASES(MonoEventHandler, rt::ICameraListener));
RT_CLASS(MonoEventDrag, RT_BASES(MonoEventHandler, rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler));
RT_CLASS(MonoEventParticleCollisionEvent, RT_BASES(MonoEventHandler, rt::IParticleListener));
RT_CLASS(MonoEventPhysicsCollisionEnter, RT_BASES(MonoEventHandler, rt::CollisionReceiver));
RT_CLASS(MonoEventPhysicsCollisionStay, RT_BASES(MonoEventHandler, rt::CollisionReceiver));
RT_CLASS(MonoEventPhysicsCollisionExit, RT_BASES(MonoEventHandler, rt::CollisionReceiver));
RT_CLASS(MonoEventPhysicsCollision, RT_BASES(MonoEventHandler, rt::CollisionReceiver));
RT_CLASS(MonoEventPhysicsTriggerEnter, RT_BASES(MonoEventHandler, rt::TriggerReceiver));
RT_CLASS(MonoEventPhysicsTriggerStay, RT_BASES(MonoEventHandler, rt::TriggerReceiver));
RT_CLASS(MonoEventPhysicsTriggerExit, RT_BASES(MonoEventHandler, rt::TriggerReceiver));
RT_CLASS(MonoEventPhysicsTrigger, RT_BASES(MonoEventHandler, rt::TriggerReceiver));
RT_CLASS(MonoEventPhysicsCollisionEnter2D, RT_BASES(MonoEventHandler, rt::CollisionReceiver2D));
RT_CLASS(MonoEventPhysicsCollisionStay2D, RT_BASES(MonoEventHandler, rt::CollisionReceiver2D));
RT_CLASS(MonoEventPhysicsCollisionExit2D, RT_BASES(MonoEventHandler, rt::CollisionReceiver2D));
RT_CLASS(MonoEventPhysicsCollision2D, RT_BASES(MonoEventHandler, rt::CollisionReceiver2D));
RT_CLASS(MonoEventPhysicsTriggerEnter2D, RT_BASES(MonoEventHandler, rt::TriggerReceiver2D));
RT_CLASS(MonoEventPhysicsTriggerStay2D, RT_BASES(MonoEventHandler, rt::TriggerReceiver2D));
RT_CLASS(MonoEventPhysicsTriggerExit2D, RT_BASES(MonoEventHandler, rt::TriggerReceiver2D));
RT_CLASS(MonoEventPhysicsTrigger2D, RT_BASES(MonoEventHandler, rt::TriggerReceiver2D));

}  // namespace Ferrowick::MonoEvents
