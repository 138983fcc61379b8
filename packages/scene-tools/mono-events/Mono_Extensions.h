#pragma once
#include "scene-tools/mono-events/Operations.h"

namespace rt {
class Collider;
class Collider2D;
class Collision;
class Collision2D;
class Playable;
class PlayableNotification;
}  // namespace rt

namespace Tovu::E3D::Events {

// clang-format off
#define MONO_ENGINE_OPERATIONS(ROW) \
  ROW(ON2, OnStartDestroy, Mono_StartDestroy, rt::Action<>, StartEvent, OnDestroyEvent) \
  ROW(ON, AddStartEvent, Mono_StartDestroy, rt::Action<>, StartEvent) \
  ROW(ON, AddDestroyEvent, Mono_StartDestroy, rt::Action<>, OnDestroyEvent) \
  ROW(REMOVE, RemoveStartEvent, Mono_StartDestroy, rt::Action<>, StartEvent) \
  ROW(REMOVE, RemoveDestroyEvent, Mono_StartDestroy, rt::Action<>, OnDestroyEvent) \
  ROW(CANCEL, CancelStartDestroy, Mono_StartDestroy) \
  ROW(ON, OnUpdate, Mono_OnUpdate, rt::Action<>, OnUpdateEvent) \
  ROW(CANCEL, CancelUpdate, Mono_OnUpdate) \
  ROW(ON, OnFixedUpdate, Mono_FixedUpdate, rt::Action<>, FixedUpdateEvent) \
  ROW(CANCEL, CancelFixedUpdate, Mono_FixedUpdate) \
  ROW(ON, OnLateUpdate, Mono_LateUpdate, rt::Action<>, LateUpdateEvent) \
  ROW(CANCEL, CancelLateUpdate, Mono_LateUpdate) \
  ROW(ON2, OnEnableDisable, Mono_OnEnableDisable, rt::Action<>, EnableEvent, DisableEvent) \
  ROW(ON, AddEnableEvent, Mono_OnEnableDisable, rt::Action<>, EnableEvent) \
  ROW(ON, AddDisableEvent, Mono_OnEnableDisable, rt::Action<>, DisableEvent) \
  ROW(REMOVE, RemoveEnableEvent, Mono_OnEnableDisable, rt::Action<>, EnableEvent) \
  ROW(REMOVE, RemoveDisableEvent, Mono_OnEnableDisable, rt::Action<>, DisableEvent) \
  ROW(CANCEL, CancelEnableDisable, Mono_OnEnableDisable) \
  ROW(ON, OnApplicationPause, Mono_OnAppPause, rt::Action<bool>, AppPauseEvent) \
  ROW(CANCEL, CancelApplicationPause, Mono_OnAppPause) \
  ROW(ON, OnGUI, Mono_OnGUI, rt::Action<>, OnGUIEvent) \
  ROW(CANCEL, CancelOnGUI, Mono_OnGUI) \
  ROW(ON, OnPreCull, Mono_OnPreCull, rt::Action<>, OnPreCullEvent) \
  ROW(CANCEL, CancelPreCull, Mono_OnPreCull) \
  ROW(ON, OnPreRender, Mono_OnPreRender, rt::Action<>, OnPreRenderEvent) \
  ROW(CANCEL, CancelPreRender, Mono_OnPreRender) \
  ROW(ON, OnWillRenderObject, Mono_OnWillRenderObject, rt::Action<>, OnWillRenderObjectEvent) \
  ROW(CANCEL, CancelWillRenderObject, Mono_OnWillRenderObject) \
  ROW(ON, OnRendererVisible, Mono_OnRendererVisible, rt::Action<bool>, OnVisibleEvent) \
  ROW(CANCEL, CancelRendererVisible, Mono_OnRendererVisible) \
  ROW(ON, OnParticleCollision, Mono_ParticleCollision, ObjectAction, OnParticleCollisionEvent) \
  ROW(CANCEL, CancelParticleCollision, Mono_ParticleCollision) \
  ROW(ON, OnPlayableNotifier, Mono_PlayableNotifier, NotifyAction, PlayablesNotifyEvent) \
  ROW(CANCEL, CancelPlayableNotifier, Mono_PlayableNotifier) \
  ROW(ON3, OnDragHandlers, Mono_DragHandler, PointerAction, BeginDragEvent, DragEvent, EndDragEvent) \
  ROW(ON, AddBeginDragEvent, Mono_DragHandler, PointerAction, BeginDragEvent) \
  ROW(ON, AddDragEvent, Mono_DragHandler, PointerAction, DragEvent) \
  ROW(ON, AddEndDragEvent, Mono_DragHandler, PointerAction, EndDragEvent) \
  ROW(REMOVE, RemoveBeginDragEvent, Mono_DragHandler, PointerAction, BeginDragEvent) \
  ROW(REMOVE, RemoveDragEvent, Mono_DragHandler, PointerAction, DragEvent) \
  ROW(REMOVE, RemoveEndDragEvent, Mono_DragHandler, PointerAction, EndDragEvent) \
  ROW(CANCEL, CancelDragHandlers, Mono_DragHandler)
// clang-format on

// clang-format off
#define MONO_CONTACT_OPERATIONS(ROW) \
  ROW(ON3, OnCollision, Mono_PhysicsCollision, CollisionAction, CollisionEnterEvent, CollisionStayEvent, CollisionExitEvent) \
  ROW(ON3, OnCollisionAll, Mono_PhysicsCollision, CollisionAction, CollisionEnterEvent, CollisionStayEvent, CollisionExitEvent) \
  ROW(ON, AddCollisionEnterEvent, Mono_PhysicsCollision, CollisionAction, CollisionEnterEvent) \
  ROW(ON, AddCollisionStayEvent, Mono_PhysicsCollision, CollisionAction, CollisionStayEvent) \
  ROW(ON, AddCollisionExitEvent, Mono_PhysicsCollision, CollisionAction, CollisionExitEvent) \
  ROW(REMOVE, RemoveCollisionEnterEvent, Mono_PhysicsCollision, CollisionAction, CollisionEnterEvent) \
  ROW(REMOVE, RemoveCollisionStayEvent, Mono_PhysicsCollision, CollisionAction, CollisionStayEvent) \
  ROW(REMOVE, RemoveCollisionExitEvent, Mono_PhysicsCollision, CollisionAction, CollisionExitEvent) \
  ROW(CANCEL, CancelCollision, Mono_PhysicsCollision) \
  ROW(CANCEL, CancelCollisionAll, Mono_PhysicsCollision) \
  ROW(ON2, OnCollisionEnterExit, Mono_PhysicsCollisionEnterExit, CollisionAction, CollisionEnterEvent, CollisionExitEvent) \
  ROW(CANCEL, CancelCollisionEnterExit, Mono_PhysicsCollisionEnterExit) \
  ROW(ON, OnCollisionStay, Mono_PhysicsCollisionStay, CollisionAction, CollisionStayEvent) \
  ROW(CANCEL, CancelCollisionStay, Mono_PhysicsCollisionStay) \
  ROW(ON3, OnCollision2D, Mono_PhysicsCollision2D, Collision2DAction, Collision2DEnterEvent, Collision2DStayEvent, Collision2DExitEvent) \
  ROW(ON, AddCollision2DEnterEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DEnterEvent) \
  ROW(ON, AddCollision2DStayEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DStayEvent) \
  ROW(ON, AddCollision2DExitEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DExitEvent) \
  ROW(REMOVE, RemoveCollision2DEnterEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DEnterEvent) \
  ROW(REMOVE, RemoveCollision2DStayEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DStayEvent) \
  ROW(REMOVE, RemoveCollision2DExitEvent, Mono_PhysicsCollision2D, Collision2DAction, Collision2DExitEvent) \
  ROW(CANCEL, CancelCollision2D, Mono_PhysicsCollision2D) \
  ROW(ON2, OnCollisionEnterExit2D, Mono_PhysicsCollisionEnterExit2D, Collision2DAction, Collision2DEnterEvent, Collision2DExitEvent) \
  ROW(CANCEL, CancelCollisionEnterExit2D, Mono_PhysicsCollisionEnterExit2D) \
  ROW(ON, OnCollisionStay2D, Mono_PhysicsCollisionStay2D, Collision2DAction, Collision2DStayEvent) \
  ROW(CANCEL, CancelCollisionStay2D, Mono_PhysicsCollisionStay2D) \
  ROW(ON3, OnTriggerAll, Mono_PhysicsTrigger, ColliderAction, ColliderEnterEvent, ColliderStayEvent, ColliderExitEvent) \
  ROW(CANCEL, CancelTriggerAll, Mono_PhysicsTrigger) \
  ROW(ON2, OnTriggerEnterExit, Mono_PhysicsTriggerEnterExit, ColliderAction, ColliderEnterEvent, ColliderExitEvent) \
  ROW(CANCEL, CancelTriggerEnterExit, Mono_PhysicsTriggerEnterExit) \
  ROW(ON, OnTriggerStay, Mono_PhysicsTriggerStay, ColliderAction, ColliderStayEvent) \
  ROW(CANCEL, CancelTriggerStay, Mono_PhysicsTriggerStay) \
  ROW(ON3, OnTrigger2D, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DEnterEvent, Collider2DStayEvent, Collider2DExitEvent) \
  ROW(ON, AddTrigger2DEnterEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DEnterEvent) \
  ROW(ON, AddTrigger2DStayEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DStayEvent) \
  ROW(ON, AddTrigger2DExitEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DExitEvent) \
  ROW(REMOVE, RemoveTrigger2DEnterEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DEnterEvent) \
  ROW(REMOVE, RemoveTrigger2DStayEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DStayEvent) \
  ROW(REMOVE, RemoveTrigger2DExitEvent, Mono_PhysicsTrigger2D, Collider2DAction, Collider2DExitEvent) \
  ROW(CANCEL, CancelTrigger2D, Mono_PhysicsTrigger2D) \
  ROW(ON2, OnTriggerEnterExit2D, Mono_PhysicsTriggerEnterExit2D, Collider2DAction, Collider2DEnterEvent, Collider2DExitEvent) \
  ROW(CANCEL, CancelTriggerEnterExit2D, Mono_PhysicsTriggerEnterExit2D) \
  ROW(ON, OnTriggerStay2D, Mono_PhysicsTriggerStay2D, Collider2DAction, Collider2DStayEvent) \
  ROW(CANCEL, CancelTriggerStay2D, Mono_PhysicsTriggerStay2D)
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

  MONO_ENGINE_OPERATIONS(MONO_DECLARE)
  MONO_CONTACT_OPERATIONS(MONO_DECLARE)

  // Can also switch the relay's sampler on; no call switches it off again.
  static void OnUpdate(const rt::Ref<rt::SceneObject>& self, const rt::Action<>& action, const rt::CancelToken& token,
                       bool enableSampler);
};

}  // namespace Tovu::E3D::Events
