/*
 * Names the engine bases of the relays and holds those of their methods that do more than a macro
 * can write. Most of these methods pass a call on to a list, and what matters is the order around
 * the invoke: state is stored before it, and lists are ended after it. The drag relay and the
 * raycast filter reach for the list itself and must therefore allow for there being none.
 */
#include "engine/core/Describe.h"
#include "scene-tools/mono-events/internal/Collision2DRelays.h"
#include "scene-tools/mono-events/relays/EngineRelays.h"
#include "scene-tools/mono-events/relays/PointerRelays.h"

namespace Tovu::E3D::Events {

// The bases named in these lines repeat the engine types from the class declarations. EventOwner
// is left out; the rt::Behaviour that it wraps stands in its place.
RT_CLASS(Mono::Mono_StartDestroy, RT_BASES(rt::Behaviour));
RT_CLASS(Mono::Mono_OnUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(Mono::Mono_FixedUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(Mono::Mono_LateUpdate, RT_BASES(rt::Behaviour));
RT_CLASS(Mono::Mono_OnEnableDisable, RT_BASES(rt::Behaviour));
RT_CLASS(Mono::Mono_OnAppPause, RT_BASES(rt::Behaviour));
RT_CLASS(Mono::Mono_OnGUI, RT_BASES(rt::Behaviour));
RT_CLASS(Mono::Mono_OnPreCull, RT_BASES(rt::Behaviour, rt::ICameraListener));
RT_CLASS(Mono::Mono_OnPreRender, RT_BASES(rt::Behaviour, rt::ICameraListener));
RT_CLASS(Mono::Mono_OnWillRenderObject, RT_BASES(rt::Behaviour, rt::IRendererListener));
RT_CLASS(Mono::Mono_OnRendererVisible, RT_BASES(rt::Behaviour, rt::IRendererListener));
RT_CLASS(Mono::Mono_ParticleCollision, RT_BASES(rt::Behaviour, rt::IParticleListener));
RT_CLASS(Mono::Mono_PlayableNotifier, RT_BASES(rt::Behaviour, rt::NotificationReceiver));

// The classes that MONO_CONTACT_RELAYS declares need their lines written out here: three for each
// use of the macro, so four uses give these twelve.
RT_CLASS(Mono::Mono_PhysicsCollision, RT_BASES(rt::Behaviour, rt::CollisionReceiver));
RT_CLASS(Mono::Mono_PhysicsCollisionEnterExit, RT_BASES(rt::Behaviour, rt::CollisionReceiver));
RT_CLASS(Mono::Mono_PhysicsCollisionStay, RT_BASES(rt::Behaviour, rt::CollisionReceiver));
RT_CLASS(Mono::Mono_PhysicsCollision2D, RT_BASES(rt::Behaviour, rt::CollisionReceiver2D));
RT_CLASS(Mono::Mono_PhysicsCollisionEnterExit2D, RT_BASES(rt::Behaviour, rt::CollisionReceiver2D));
RT_CLASS(Mono::Mono_PhysicsCollisionStay2D, RT_BASES(rt::Behaviour, rt::CollisionReceiver2D));
RT_CLASS(Mono::Mono_PhysicsTrigger, RT_BASES(rt::Behaviour, rt::TriggerReceiver));
RT_CLASS(Mono::Mono_PhysicsTriggerEnterExit, RT_BASES(rt::Behaviour, rt::TriggerReceiver));
RT_CLASS(Mono::Mono_PhysicsTriggerStay, RT_BASES(rt::Behaviour, rt::TriggerReceiver));
RT_CLASS(Mono::Mono_PhysicsTrigger2D, RT_BASES(rt::Behaviour, rt::TriggerReceiver2D));
RT_CLASS(Mono::Mono_PhysicsTriggerEnterExit2D, RT_BASES(rt::Behaviour, rt::TriggerReceiver2D));
RT_CLASS(Mono::Mono_PhysicsTriggerStay2D, RT_BASES(rt::Behaviour, rt::TriggerReceiver2D));

RT_CLASS(UI::UI_PointerHandler, RT_BASES(rt::Behaviour, rt::IPointerEnterHandler, rt::IPointerExitHandler,
                                         rt::IPointerDownHandler, rt::IPointerUpHandler));
RT_CLASS(UI::UI_PointerClickHandler, RT_BASES(rt::Behaviour, rt::IPointerClickHandler));
RT_CLASS(UI::UI_DragHandler, RT_BASES(rt::Behaviour, rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler));
RT_CLASS(UI::UI_InitializePotentialDrag, RT_BASES(rt::Behaviour, rt::IInitializePotentialDragHandler));
RT_CLASS(UI::UI_DropHandler, RT_BASES(rt::Behaviour, rt::IDropHandler));
RT_CLASS(UI::UI_ScrollHandler, RT_BASES(rt::Behaviour, rt::IScrollHandler));
RT_CLASS(UI::UI_SelectHandler,
         RT_BASES(rt::Behaviour, rt::IUpdateSelectedHandler, rt::ISelectHandler, rt::IDeselectHandler));
RT_CLASS(UI::UI_MoveHandler, RT_BASES(rt::Behaviour, rt::IMoveHandler));
RT_CLASS(UI::UI_SubmitHandler, RT_BASES(rt::Behaviour, rt::ISubmitHandler));
RT_CLASS(UI::UI_CancelHandler, RT_BASES(rt::Behaviour, rt::ICancelHandler));
RT_CLASS(UI::UI_CanvasRaycastFilter, RT_BASES(rt::Behaviour, rt::ICanvasRaycastFilter));
RT_CLASS(Mono::Mono_DragHandler, RT_BASES(rt::Behaviour, rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler));

void Mono::Mono_StartDestroy::OnDestroyed() {
  // Listeners must be called before EndEvents, because after it the relay refuses its lists.
  // During this invoke a listener can still get the start list, for instance.
  m_OnDestroyEvent.Invoke();
  EndEvents();
}

void Mono::Mono_OnRendererVisible::OnVisible(bool visible) {
  // Stored before the invoke, so that a listener that calls GetIsVisible finds the same value as
  // its argument.
  _isVisible = visible;
  m_OnVisibleEvent.Invoke(visible);
}

void Mono::Mono_PlayableNotifier::OnNotify(const rt::Ref<rt::Playable>& origin,
                                           const rt::Ref<rt::PlayableNotification>& notification,
                                           const rt::Box& context) {
  // All three go on as they came, without a check; a listener may get a null notification along
  // with a filled context.
  m_PlayablesNotifyEvent.Invoke(origin, notification, context);
}

// Clears the lists in place and does not replace them. A list that somebody took earlier therefore
// stays the relay's own, and what is added to it after the clearing is heard at the next drag.
void Mono::Mono_DragHandler::ClearEvents() {
  for (auto* list : {m_BeginDragEvent.Get(), m_DragEvent.Get(), m_EndDragEvent.Get()}) {
    // A list may be null here, and then there is nothing to clear.
    if (list) list->Clear();
  }
}

std::string Mono::Mono_DragHandler::DescribeRefusal(std::string_view eventName) const {
  // The text says that Mono_DragHandler is destroyed and the named event cannot be had. For the
  // list BeginDragEvent the name put in is OnBeginDragEvent. RelayTest compares the whole message.
  return fmt::format("Mono_DragHandler 已销毁，无法获取 {} 事件", eventName);
}

bool UI::UI_CanvasRaycastFilter::IsRaycastLocationValid(rt::Vector2 screenPoint,
                                                        const rt::Ref<rt::Camera>& eventCamera) {
  auto* list = m_OnIsRaycastLocationValid.Get();
  // Without a list the point is valid, and so it is with an empty one, since true is the answer
  // given when nobody answers. The last argument accepts an answer only if it is true, so the
  // first false ends the round and becomes the result: of true, false, true the third is not asked
  // for.
  return !list || list->Invoke(screenPoint, eventCamera, true, [](bool isValid) { return isValid; });
}

}  // namespace Tovu::E3D::Events
