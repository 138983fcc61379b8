/*
 * Describes the relay components to the runtime, each with its bases. Classes written out by hand
 * are named one by one, while the rest come from the same lists that define them in the header, so
 * a new row there is registered here as well.
 */
#include "sub-apps/frwk/events/MonoEvents.h"

#include "engine/core/Describe.h"

namespace Ferrowick::MonoEvents {

RT_CLASS(MonoEventHandler, RT_BASES(rt::Behaviour));
RT_CLASS(MonoEventOnEnableDisable, RT_BASES(MonoEventHandler));
RT_CLASS(MonoEventOnPause, RT_BASES(MonoEventHandler));
// These methods are named because they are called as messages and not through a virtual function.
RT_CLASS(MonoEventOnDrawGizmos, RT_BASES(MonoEventHandler), RT_METHOD(OnDrawGizmos), RT_METHOD(OnDrawGizmosSelected));
RT_CLASS(MonoEventOnBecameVisibleInvisible, RT_BASES(MonoEventHandler, rt::IRendererListener));
RT_CLASS(MonoEventOnWillRenderObject, RT_BASES(MonoEventHandler, rt::IRendererListener));
RT_CLASS(MonoEventOnPreCull, RT_BASES(MonoEventHandler, rt::ICameraListener));
RT_CLASS(MonoEventOnPreRender, RT_BASES(MonoEventHandler, rt::ICameraListener));
RT_CLASS(MonoEventDrag, RT_BASES(MonoEventHandler, rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler));
RT_CLASS(MonoEventPhysicsCollision, RT_BASES(MonoEventHandler, rt::CollisionReceiver));
RT_CLASS(MonoEventPhysicsTrigger, RT_BASES(MonoEventHandler, rt::TriggerReceiver));
RT_CLASS(MonoEventPhysicsCollision2D, RT_BASES(MonoEventHandler, rt::CollisionReceiver2D));
RT_CLASS(MonoEventPhysicsTrigger2D, RT_BASES(MonoEventHandler, rt::TriggerReceiver2D));

// The rows also carry event and call names, which the variadic part takes up unused.
#define FRWK_CLASS(Class, ...) RT_CLASS(Class, RT_BASES(MonoEventHandler));
FRWK_MONO_EVENTS(FRWK_CLASS)
#define FRWK_CONTACT_CLASS(Class, Receiver, ...) RT_CLASS(Class, RT_BASES(MonoEventHandler, rt::Receiver));
FRWK_CONTACT_EVENTS(FRWK_CONTACT_CLASS)

}  // namespace Ferrowick::MonoEvents
