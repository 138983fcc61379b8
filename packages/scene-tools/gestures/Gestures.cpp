#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "scene-tools/gestures/GesturesExtension.h"

RT_CLASS(Kestrum::Nimbo::Gestures::DownEvent, RT_BASES(rt::Behaviour, rt::IPointerDownHandler));
RT_CLASS(Kestrum::Nimbo::Gestures::UpEvent, RT_BASES(rt::Behaviour, rt::IPointerUpHandler));
RT_CLASS(Kestrum::Nimbo::Gestures::ClickEvent, RT_BASES(rt::Behaviour, rt::IPointerClickHandler));
RT_CLASS(Kestrum::Nimbo::Gestures::EventTriggerListener, RT_BASES(rt::EventTrigger));
RT_CLASS(Kestrum::Nimbo::Gestures::DragEvent2D, RT_BASES(GestureCore::CanvasDrag));
RT_CLASS(Kestrum::Nimbo::Gestures::DragEvent3D, RT_BASES(GestureCore::PlaneDrag));
RT_CLASS(Kestrum::Nimbo::Gestures::SlideEvent, RT_BASES(GestureCore::Slide));
RT_CLASS(Kestrum::Nimbo::Gestures::EightDirectionEvent, RT_BASES(GestureCore::EightDirection));
RT_CLASS(Kestrum::Nimbo::Gestures::TurnEvent, RT_BASES(GestureCore::Turn));
RT_CLASS(Kestrum::Nimbo::Gestures::ArcEvent, RT_BASES(GestureCore::Arc));
RT_CLASS(Kestrum::Nimbo::Gestures::Rotate360, RT_BASES(GestureCore::Spin));
RT_CLASS(Kestrum::Nimbo::Gestures::VBaseEvent, RT_BASES(GestureCore::TextureTouch));
RT_CLASS(Kestrum::Nimbo::Gestures::VDownEvent, RT_BASES(Kestrum::Nimbo::Gestures::VBaseEvent));
RT_CLASS(Kestrum::Nimbo::Gestures::VClickEvent, RT_BASES(Kestrum::Nimbo::Gestures::VBaseEvent));
RT_CLASS(Kestrum::Nimbo::Gestures::VDragEvent, RT_BASES(Kestrum::Nimbo::Gestures::VBaseEvent));

namespace Kestrum::Nimbo::Gestures {
namespace {

// It goes with its scene, so the app's exit has nothing to clear.
rt::WeakRef<EightDirectionEvent> sharedEightDirection;
const rt::StateReset reset([] { sharedEightDirection = nullptr; });

}  // namespace

SlideEvent::SlideEvent() {
  _disX = std::trunc(_disX);
  _disY = std::trunc(_disY);
}

rt::Ref<EightDirectionEvent> EightDirectionEvent::GetIns() {
  rt::Ref<EightDirectionEvent> shared = sharedEightDirection.Lock();
  if (!shared) shared = rt::New<rt::SceneObject>("[EightDirectionEvent]")->AddComponent<EightDirectionEvent>();
  sharedEightDirection = shared;
  return shared;
}

void EightDirectionEvent::OnDestroyed() { sharedEightDirection = nullptr; }

}  // namespace Kestrum::Nimbo::Gestures
