/*
 * Registers the gesture components with their bases and keeps the shared EightDirectionEvent,
 * which is made on first request and held only weakly.
 */
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "scene-tools/gestures/GesturesExtension.h"

namespace Kestrum::Nimbo::Gestures {

RT_CLASS(DownEvent, RT_BASES(rt::Behaviour, rt::IPointerDownHandler));
RT_CLASS(UpEvent, RT_BASES(rt::Behaviour, rt::IPointerUpHandler));
RT_CLASS(ClickEvent, RT_BASES(rt::Behaviour, rt::IPointerClickHandler));
RT_CLASS(EventTriggerListener, RT_BASES(rt::EventTrigger));
RT_CLASS(DragEvent2D, RT_BASES(GestureCore::CanvasDrag));
RT_CLASS(DragEvent3D, RT_BASES(GestureCore::PlaneDrag));
// The templates between a component and its gesture, such as WithSlots and SlideOf, are left out
// of the bases.
RT_CLASS(SlideEvent, RT_BASES(GestureCore::Slide));
RT_CLASS(EightDirectionEvent, RT_BASES(GestureCore::EightDirection));
RT_CLASS(TurnEvent, RT_BASES(GestureCore::Turn));
RT_CLASS(ArcEvent, RT_BASES(GestureCore::Arc));
RT_CLASS(Rotate360, RT_BASES(GestureCore::Spin));
RT_CLASS(VBaseEvent, RT_BASES(GestureCore::TextureTouch));
RT_CLASS(VDownEvent, RT_BASES(VBaseEvent));
RT_CLASS(VClickEvent, RT_BASES(VBaseEvent));
RT_CLASS(VDragEvent, RT_BASES(VBaseEvent));

namespace {

// It goes with its scene, so the app's exit has nothing to clear.
rt::WeakRef<EightDirectionEvent> sharedEightDirection;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { sharedEightDirection = nullptr; });

}  // namespace

SlideEvent::SlideEvent() {
  // On a screen 1015 pixels wide, 50.75 becomes 50 and _disY goes from 101.5 to 101.
  _disX = std::trunc(_disX);
  _disY = std::trunc(_disY);
}

rt::Ref<EightDirectionEvent> EightDirectionEvent::GetIns() {
  // Lock yields nothing once the component is gone, and a new one is then made.
  rt::Ref<EightDirectionEvent> shared = sharedEightDirection.Lock();
  if (!shared) shared = rt::New<rt::SceneObject>("[EightDirectionEvent]")->AddComponent<EightDirectionEvent>();
  sharedEightDirection = shared;
  return shared;
}

// Runs for each instance, not just the shared one, and the next GetIns then makes a new component.
void EightDirectionEvent::OnDestroyed() { sharedEightDirection = nullptr; }

}  // namespace Kestrum::Nimbo::Gestures
