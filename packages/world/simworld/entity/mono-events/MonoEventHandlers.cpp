#include "world/simworld/entity/mono-events/MonoEventHandlers.h"

#include "engine/core/Describe.h"

#define SW_HANDLER(Name, ...)                          \
  RT_CLASS(Kestrum::Nimbo::SimWorld::MonoEvents::Name, \
           RT_BASES(Kestrum::Nimbo::SimWorld::MonoEvents::MonoEventHandler __VA_OPT__(, ) __VA_ARGS__))

RT_CLASS(Kestrum::Nimbo::SimWorld::MonoEvents::MonoEventHandler, RT_BASES(rt::Behaviour));
SW_HANDLER(MonoEventUpdate);
SW_HANDLER(MonoEventFixedUpdate);
SW_HANDLER(MonoEventLateUpdate);
SW_HANDLER(MonoEventOnEnableDisable);
SW_HANDLER(MonoEventOnPause);
SW_HANDLER(MonoEventPhysicsCollision, rt::CollisionReceiver);
SW_HANDLER(MonoEventPhysicsCollision2D, rt::CollisionReceiver2D);
SW_HANDLER(MonoEventPhysicsTrigger, rt::TriggerReceiver);
SW_HANDLER(MonoEventPhysicsTrigger2D, rt::TriggerReceiver2D);

namespace Kestrum::Nimbo::SimWorld::MonoEvents {

void MonoEventHandler::OnCreated() {
  using enum rt::HideFlags;
  SetHideFlags(Hidden | NotEditable | NotSaved | NotUnloaded);
}

}  // namespace Kestrum::Nimbo::SimWorld::MonoEvents
