#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/events/Handlers.h"

namespace Hotfix_stars {

// Turns slowly, and follows the finger. Its object needs a collider, and the camera a PhysicsRaycaster.
class Draggable : public rt::Behaviour, public rt::IDragHandler, public rt::IEndDragHandler {
  RT_OBJECT(Draggable)
  float turnSpeed = 0;  // degrees a second
  rt::Event<> onDropped;

  void OnDrag(const rt::Ref<rt::PointerEventData>& finger) override;
  void OnEndDrag(const rt::Ref<rt::PointerEventData>&) override { onDropped.Raise(); }

 protected:
  void OnFrame() override;

 private:
  void MoveTo(rt::Vector2 place);  // on the screen
};

}  // namespace Hotfix_stars
