#include "sub-apps/frwk/events/MonoEvents.h"

#include "engine/core/Describe.h"

#define FRWK_HANDLER(Name, ...) \
  RT_CLASS(Ferrowick::MonoEvents::Name, RT_BASES(Ferrowick::MonoEvents::MonoEventHandler __VA_OPT__(, ) __VA_ARGS__))

RT_CLASS(Ferrowick::MonoEvents::MonoEventHandler, RT_BASES(rt::Behaviour));
FRWK_HANDLER(MonoEventStart);
FRWK_HANDLER(MonoEventUpdate);
FRWK_HANDLER(MonoEventFixedUpdate);
FRWK_HANDLER(MonoEventLateUpdate);
FRWK_HANDLER(MonoEventOnDestroy);
FRWK_HANDLER(MonoEventOnEnableDisable);
FRWK_HANDLER(MonoEventOnPause);
FRWK_HANDLER(MonoEventOnGUI);
RT_CLASS(Ferrowick::MonoEvents::MonoEventOnDrawGizmos, RT_BASES(Ferrowick::MonoEvents::MonoEventHandler),
         RT_METHOD(OnDrawGizmos), RT_METHOD(OnDrawGizmosSelected));
FRWK_HANDLER(MonoEventOnBecameVisibleInvisible, rt::IRendererListener);
FRWK_HANDLER(MonoEventOnWillRenderObject, rt::IRendererListener);
FRWK_HANDLER(MonoEventOnPreCull, rt::ICameraListener);
FRWK_HANDLER(MonoEventOnPreRender, rt::ICameraListener);
FRWK_HANDLER(MonoEventDrag, rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler);
FRWK_HANDLER(MonoEventParticleCollisionEvent, rt::IParticleListener);
FRWK_HANDLER(MonoEventPhysicsCollisionEnter, rt::CollisionReceiver);
FRWK_HANDLER(MonoEventPhysicsCollisionStay, rt::CollisionReceiver);
FRWK_HANDLER(MonoEventPhysicsCollisionExit, rt::CollisionReceiver);
FRWK_HANDLER(MonoEventPhysicsCollision, rt::CollisionReceiver);
FRWK_HANDLER(MonoEventPhysicsTriggerEnter, rt::TriggerReceiver);
FRWK_HANDLER(MonoEventPhysicsTriggerStay, rt::TriggerReceiver);
FRWK_HANDLER(MonoEventPhysicsTriggerExit, rt::TriggerReceiver);
FRWK_HANDLER(MonoEventPhysicsTrigger, rt::TriggerReceiver);
FRWK_HANDLER(MonoEventPhysicsCollisionEnter2D, rt::CollisionReceiver2D);
FRWK_HANDLER(MonoEventPhysicsCollisionStay2D, rt::CollisionReceiver2D);
FRWK_HANDLER(MonoEventPhysicsCollisionExit2D, rt::CollisionReceiver2D);
FRWK_HANDLER(MonoEventPhysicsCollision2D, rt::CollisionReceiver2D);
FRWK_HANDLER(MonoEventPhysicsTriggerEnter2D, rt::TriggerReceiver2D);
FRWK_HANDLER(MonoEventPhysicsTriggerStay2D, rt::TriggerReceiver2D);
FRWK_HANDLER(MonoEventPhysicsTriggerExit2D, rt::TriggerReceiver2D);
FRWK_HANDLER(MonoEventPhysicsTrigger2D, rt::TriggerReceiver2D);
