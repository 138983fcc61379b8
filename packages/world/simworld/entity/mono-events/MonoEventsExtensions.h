#pragma once
#include "engine/core/Delegate.h"
#include "engine/scene/SceneObject.h"

namespace rt {
class Collider;
class Collider2D;
class Collision;
class Collision2D;
}  // namespace rt

namespace Kestrum::Nimbo::SimWorld {

// Lets objects that are no components hear the engine's calls to a scene object, until they or it are gone:
//
//   MonoEventsExtensions::HandleUpdateEvent(root, {rt::WeakRef(this), &Clock::Tick});
//   MonoEventsExtensions::UnHandleUpdateEvent(root, {rt::WeakRef(this), &Clock::Tick});
//
// For missing and destroyed objects nothing happens. Listeners of contacts may take an rt::Box too.
class MonoEventsExtensions {
  using Object = rt::Ref<rt::SceneObject>;
#define SW_LISTEN(Event, ...)                                                           \
  static void Handle##Event(const Object& sceneObject, rt::Action<__VA_ARGS__> action); \
  static void UnHandle##Event(const Object& sceneObject, const rt::Action<__VA_ARGS__>& action);

 public:
  SW_LISTEN(UpdateEvent)
  SW_LISTEN(FixedUpdateEvent)
  SW_LISTEN(LateUpdateEvent)
  SW_LISTEN(OnEnableEvent)
  SW_LISTEN(OnDisableEvent)
  // Gets true when the app is paused, false when it goes on.
  SW_LISTEN(ApplicationPauseEvent, bool)
  SW_LISTEN(OnCollisionEnterEvent, rt::Ref<rt::Collision>)
  SW_LISTEN(OnCollisionStayEvent, rt::Ref<rt::Collision>)
  SW_LISTEN(OnCollisionExitEvent, rt::Ref<rt::Collision>)
  SW_LISTEN(OnTriggerEnterEvent, rt::Ref<rt::Collider>)
  SW_LISTEN(OnTriggerStayEvent, rt::Ref<rt::Collider>)
  SW_LISTEN(OnTriggerExitEvent, rt::Ref<rt::Collider>)
  SW_LISTEN(OnCollisionEnter2D, rt::Ref<rt::Collision2D>)
  SW_LISTEN(OnCollisionStay2D, rt::Ref<rt::Collision2D>)
  SW_LISTEN(OnCollisionExit2D, rt::Ref<rt::Collision2D>)
  SW_LISTEN(OnTriggerEnter2D, rt::Ref<rt::Collider2D>)
  SW_LISTEN(OnTriggerStay2D, rt::Ref<rt::Collider2D>)
  SW_LISTEN(OnTriggerExit2D, rt::Ref<rt::Collider2D>)
#undef SW_LISTEN

  static void UnHandleAllMonoEvents(const Object& sceneObject);
};

}  // namespace Kestrum::Nimbo::SimWorld
