/*
 * Holds what events carry to their handlers and registers their fields by name. The selection and
 * the current module are not stored here but asked of the event system each time, so they follow
 * its present state. Pointer data does keep state of its own, above all the pressed object and the
 * one before it.
 */
#include "engine/ui/events/EventData.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/PointerInputModule.h"

namespace rt {

Ref<PointerInputModule> BaseEventData::GetCurrentInputModule() const {
  Ref<EventSystem> system = GetEventSystem();
  return system ? system->GetCurrentInputModule() : nullptr;
}
// Without an event system there is no selection, and setting one does nothing.
Ref<SceneObject> BaseEventData::GetSelectedObject() const {
  Ref<EventSystem> system = GetEventSystem();
  return system ? system->GetSelectedObject() : nullptr;
}
void BaseEventData::SetSelectedObject(const Ref<SceneObject>& object) {
  // Passes itself along as the event data of the change.
  if (Ref<EventSystem> system = GetEventSystem()) system->SetSelectedObject(object, this);
}

void PointerEventData::SetPointerPress(const Ref<SceneObject>& object) {
  // Setting the same object again must not push it into the last press. Going from A to none makes
  // A the last press; pressing B then makes it none.
  if (_pointerPress == object) return;
  _lastPress = std::exchange(_pointerPress, object);
}
void PointerEventData::ContinueClicks(const PointerEventData& last) {
  // Written directly, since SetPointerPress would move the current press into it. The current
  // press itself is not taken over.
  _lastPress = last._lastPress;
  clickCount = last.clickCount;
  clickTime = last.clickTime;
}
// The camera is that of the raycaster hit at the press, not of the one now under the pointer.
Ref<Camera> PointerEventData::GetPressEventCamera() const {
  return pointerPressRaycast.module ? pointerPressRaycast.module->GetEventCamera() : nullptr;
}
std::string PointerEventData::ToString() const {
  // Any of these objects may be missing, so the name is asked for only when there is one.
  auto name = [](const Ref<SceneObject>& object) { return object ? object->GetName() : std::string("none"); };
  return fmt::format("at ({}, {}), over {}, press {}, {} {}", position.x, position.y, name(pointerEnter),
                     name(_pointerPress), dragging ? "dragging" : "could drag", name(pointerDrag));
}

RT_CLASS(RaycastResult, RT_FIELD(object), RT_FIELD(module), RT_FIELD(distance), RT_FIELD(index), RT_FIELD(depth),
         RT_FIELD(sortingLayer), RT_FIELD(sortingOrder), RT_FIELD(worldPosition), RT_FIELD(worldNormal),
         RT_FIELD(screenPosition), RT_FIELD(displayIndex));
RT_CLASS(BaseEventData, RT_PROPERTY(SelectedObject).As("selectedObject"), RT_GETTER(Used).As("used"), RT_METHOD(Use));
RT_CLASS(PointerEventData, RT_BASES(BaseEventData), RT_FIELD(pointerId), RT_FIELD(button), RT_FIELD(position),
         RT_FIELD(delta), RT_FIELD(pressPosition), RT_FIELD(scrollDelta), RT_FIELD(pointerCurrentRaycast),
         RT_FIELD(pointerPressRaycast), RT_FIELD(pointerEnter), RT_FIELD(hovered), RT_FIELD(rawPointerPress),
         RT_FIELD(pointerClick), RT_FIELD(pointerDrag), RT_PROPERTY(PointerPress).As("pointerPress"),
         RT_GETTER(LastPress).As("lastPress"), RT_FIELD(eligibleForClick), RT_FIELD(clickCount), RT_FIELD(clickTime),
         RT_FIELD(useDragThreshold), RT_FIELD(dragging));
RT_CLASS(AxisEventData, RT_BASES(BaseEventData), RT_FIELD(moveVector), RT_FIELD(moveDir));

}  // namespace rt
