/*
 * Declares the static calls that hang listeners on a scene object's relay components, one relay
 * type for each kind of engine message. The two tables are the single source for them: here
 * MONO_DECLARE and MONO_DECLARE_LIST turn the rows into declarations, and Operations.cpp expands
 * the same rows into bodies, so a changed row changes both. A call finds or adds the relay that
 * its row names and puts the listener in one of that relay's lists. Rows that name the same relay
 * therefore share its lists, and a Cancel from one of them also drops what the others have added.
 */
#pragma once
#include "scene-tools/mono-events/Operations.h"

namespace rt {
// The listener types below name these classes only inside rt::Ref, so their names are enough here
// and whoever includes this header is spared their definitions. A listener that looks into the
// object it gets has to include the definition itself.
class Collider;
class Collider2D;
// Collision operations hand over one of these contact objects, while trigger operations hand over
// a bare collider. A listener written for OnCollisionStay therefore has another parameter type
// than one for OnTriggerStay, and the 2D operations have their own pair of types again.
class Collision;
class Collision2D;
// Both are needed for NotifyAction. That type has an alias because its argument list holds commas:
// written out in a table row, it would be split into several macro arguments and shift all that
// follow it. A new listener type with more than one parameter needs an alias for the same reason.
class Playable;
class PlayableNotification;
}  // namespace rt

namespace Tovu::E3D::Events {

// clang-format off
#define MONO_ENGINE_OPERATIONS(ROW, LIST) \
  ROW(ON2, OnStartDestroy, CancelStartDestroy, Mono_StartDestroy, rt::Action<>, StartEvent, OnDestroyEvent) \
  LIST(AddStartEvent, RemoveStartEvent, Mono_StartDestroy, rt::Action<>, StartEvent) \
  LIST(AddDestroyEvent, RemoveDestroyEvent, Mono_StartDestroy, rt::Action<>, OnDestroyEvent) \
  ROW(ON, OnUpdate, CancelUpdate, Mono_OnUpdate, rt::Action<>, OnUpdateEvent) \
  ROW(ON, OnFixedUpdate, CancelFixedUpdate, Mono_FixedUpdate, rt::Action<>, FixedUpdateEvent) \
  ROW(ON, OnLateUpdate, CancelLateUpdate, Mono_LateUpdate, rt::Action<>, LateUpdateEvent) \
  ROW(ON2, OnEnableDisable, CancelEnableDisable, Mono_OnEnableDisable, rt::Action<>, EnableEvent, DisableEvent) \
  LIST(AddEnableEvent, RemoveEnableEvent, Mono_OnEnableDisable, rt::Action<>, EnableEvent) \
  LIST(AddDisableEvent, RemoveDisableEvent, Mono_OnEnableDisable, rt::Action<>, DisableEvent) \
  ROW(ON, OnApplicationPause, CancelApplicationPause, Mono_OnAppPause, rt::Action<bool>, AppPauseEvent) \
  ROW(ON, OnGUI, CancelOnGUI, Mono_OnGUI, rt::Action<>, OnGUIEvent) \
  ROW(ON, OnPreCull, CancelPreCull, Mono_OnPreCull, rt::Action<>, OnPreCullEvent) \
  ROW(ON, OnPreRender, CancelPreRender, Mono_OnPreRender, rt::Action<>, OnPreRenderEvent) \
  ROW(ON, OnWillRenderObject, CancelWillRenderObject, Mono_OnWillRenderObject, rt::Action<>, OnWillRenderObjectEvent) \
  ROW(ON, OnRendererVisible, CancelRendererVisible, Mono_OnRendererVisible, rt::Action<bool>, OnVisibleEvent) \
  ROW(ON, OnParticleCollision, CancelParticleCollision, Mono_ParticleCollision, ObjectAction, OnParticleCollisionEvent) \
  ROW(ON, OnPlayableNotifier, CancelPlayableNotifier, Mono_PlayableNotifier, NotifyAction, PlayablesNotifyEvent) \
  ROW(ON3, OnDragHandlers, CancelDragHandlers, Mono_DragHandler, PointerAction, BeginDragEvent, DragEvent, EndDragEvent) \
  LIST(AddBeginDragEvent, RemoveBeginDragEvent, Mono_DragHandler, PointerAction, BeginDragEvent) \
  LIST(AddDragEvent, RemoveDragEvent, Mono_DragHandler, PointerAction, DragEvent) \
  LIST(AddEndDragEvent, RemoveEndDragEvent, Mono_DragHandler, PointerAction, EndDragEvent)
// clang-format on

// clang-format off
#define MONO_CONTACT_OPERATIONS(ROW, LIST) \
  ROW(ON3, OnCollision, CancelCollision, Mono_PhysicsCollision, CollisionAction, CollisionEnterEvent, CollisionStayEvent, CollisionExitEvent) \
  ROW(ON3, OnCollisionAll, CancelCollisionAll, Mono_PhysicsCollision, CollisionAction, CollisionEnterEvent, CollisionStayEvent, CollisionExitEvent) \
  LIST(AddCollisionEnterEvent, RemoveCollisionEnterEvent, Mono_PhysicsCollision, CollisionAction, CollisionEnterEvent) \
  LIST(AddCollisionStayEvent, RemoveCollisionStayEvent, Mono_PhysicsCollision, CollisionAction, CollisionStayEvent) \
  LIST(AddCollisionExitEvent, RemoveCollisionExitEvent, Mono_PhysicsCollision, CollisionAction, CollisionExitEvent) \
  ROW(ON2, OnCollisionEnterExit, CancelCollisionEnterExit, Mono_PhysicsCollisionEnterExit, CollisionAction, CollisionEnterEvent, CollisionExitEvent) \
  ROW(ON, OnCollisionStay, CancelCollisionStay, Mono_PhysicsCollisionStay, CollisionAction, CollisionStayEvent) \
  ROW(ON3, OnCollision2D, CancelCollision2D, Mono_PhysicsCollision2D, Collision2DAction, Collision2DEnterEvent, Collision2DStayEvent, Collision2DExitEvent) \
  LIST(AddCollision2DEnterEvent, RemoveCollision2DEnterEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DEnterEvent) \
  LIST(AddCollision2DStayEvent, RemoveCollision2DStayEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DStayEvent) \
  LIST(AddCollision2DExitEvent, RemoveCollision2DExitEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DExitEvent) \
  ROW(ON2, OnCollisionEnterExit2D, CancelCollisionEnterExit2D, Mono_PhysicsCollisionEnterExit2D, Collision2DAction, Collision2DEnterEvent, Collision2DExitEvent) \
  ROW(ON, OnCollisionStay2D, CancelCollisionStay2D, Mono_PhysicsCollisionStay2D, Collision2DAction, Collision2DStayEvent) \
  ROW(ON3, OnTriggerAll, CancelTriggerAll, Mono_PhysicsTrigger, ColliderAction, ColliderEnterEvent, ColliderStayEvent, ColliderExitEvent) \
  ROW(ON2, OnTriggerEnterExit, CancelTriggerEnterExit, Mono_PhysicsTriggerEnterExit, ColliderAction, ColliderEnterEvent, ColliderExitEvent) \
  ROW(ON, OnTriggerStay, CancelTriggerStay, Mono_PhysicsTriggerStay, ColliderAction, ColliderStayEvent) \
  ROW(ON3, OnTrigger2D, CancelTrigger2D, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DEnterEvent, Collider2DStayEvent, Collider2DExitEvent) \
  LIST(AddTrigger2DEnterEvent, RemoveTrigger2DEnterEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DEnterEvent) \
  LIST(AddTrigger2DStayEvent, RemoveTrigger2DStayEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DStayEvent) \
  LIST(AddTrigger2DExitEvent, RemoveTrigger2DExitEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DExitEvent) \
  ROW(ON2, OnTriggerEnterExit2D, CancelTriggerEnterExit2D, Mono_PhysicsTriggerEnterExit2D, Collider2DAction, Collider2DEnterEvent, Collider2DExitEvent) \
  ROW(ON, OnTriggerStay2D, CancelTriggerStay2D, Mono_PhysicsTriggerStay2D, Collider2DAction, Collider2DStayEvent)
// clang-format on

// Lets code hear what the engine tells a scene object, without a component class of its own. The operations are the
// rows of the tables above; Operations.h says how to read them.
//
//   Mono_Extensions::OnUpdate(mill, {rt::WeakRef(this), &View::Spin}, source->GetToken());
//   Mono_Extensions::OnTriggerEnterExit(pond, onEnter, nullptr);
class Mono_Extensions {
 public:
  using ObjectAction = rt::Action<const rt::Ref<rt::SceneObject>&>;
  using NotifyAction =
      rt::Action<const rt::Ref<rt::Playable>&, const rt::Ref<rt::PlayableNotification>&, const rt::Box&>;
  using CollisionAction = rt::Action<const rt::Ref<rt::Collision>&>;
  using Collision2DAction = rt::Action<const rt::Ref<rt::Collision2D>&>;
  // These two get the other collider of a trigger contact.
  using ColliderAction = rt::Action<const rt::Ref<rt::Collider>&>;
  using Collider2DAction = rt::Action<const rt::Ref<rt::Collider2D>&>;

  // The aliases have to stand above this line, since the expanded signatures use them. The ON2 row
  // of OnEnableDisable, for example, becomes OnEnableDisable(self, EnableEvent, DisableEvent,
  // token = {}) and CancelEnableDisable(self). Only the token has a default, so a caller who wants
  // just the second listener passes nullptr for the first. The order of the lists in a row is the
  // order of the parameters, and swapping two of them would still compile, as they share one type.
  // The relay's name is dropped here, which is why no relay header is included.
  MONO_ENGINE_OPERATIONS(MONO_DECLARE, MONO_DECLARE_LIST)
  MONO_CONTACT_OPERATIONS(MONO_DECLARE, MONO_DECLARE_LIST)

  // Can also switch the relay's sampler on; no call switches it off again.
  static void OnUpdate(const rt::Ref<rt::SceneObject>& self, const rt::Action<>& action, const rt::CancelToken& token,
                       bool enableSampler);
};

}  // namespace Tovu::E3D::Events
