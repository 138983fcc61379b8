/*
 * Describes the components of Gestures.h to the engine, naming a base for each. The helper
 * templates in between, such as DragEventBase and EventOwner, do not appear: DragEvent2D stands
 * directly under CanvasDrag.
 */
#include "scene-tools/mono-events/Gestures_Extensions.h"

#include "engine/core/Describe.h"

namespace Tovu::E3D::Events {

RT_CLASS(Gestures::EventTriggerListener, RT_BASES(rt::EventTrigger));
RT_CLASS(Gestures::DragEvent2D, RT_BASES(GestureCore::CanvasDrag));
RT_CLASS(Gestures::DragEvent3D, RT_BASES(GestureCore::PlaneDrag));
RT_CLASS(Gestures::SlideEvent, RT_BASES(GestureCore::Slide));
RT_CLASS(Gestures::EightDirectionEvent, RT_BASES(GestureCore::EightDirection));
RT_CLASS(Gestures::TurnEvent, RT_BASES(GestureCore::Turn));
RT_CLASS(Gestures::ArcEvent, RT_BASES(GestureCore::Arc));
RT_CLASS(Gestures::Rotate360, RT_BASES(GestureCore::Spin));
RT_CLASS(Gestures::VBaseEvent, RT_BASES(GestureCore::TextureTouch));
RT_CLASS(Gestures::VDownEvent, RT_BASES(Gestures::VBaseEvent));
RT_CLASS(Gestures::VClickEvent, RT_BASES(Gestures::VBaseEvent));
// TextureDragOf is left out in the same way, so VDragEvent counts as a VBaseEvent like its two
// siblings.
RT_CLASS(Gestures::VDragEvent, RT_BASES(Gestures::VBaseEvent));

}  // namespace Tovu::E3D::Events
