#pragma once
#include "scene-tools/gesture-core/TextureTouch.h"
#include "scene-tools/gestures/Slots.h"

// Touches on objects that are only seen through a render texture.
namespace Kestrum::Nimbo::Gestures {

class VBaseEvent : public ::GestureCore::TextureTouch {
  RT_OBJECT(VBaseEvent)
};

class VDownEvent : public OneMoment<VDownEvent, VBaseEvent> {
  RT_OBJECT(VDownEvent)
  void OnVDown(rt::Action<> action) { _on.plain = std::move(action); }
  void OnVDown(ActionOf<VDownEvent> action) { _on.withGesture = std::move(action); }

 protected:
  void Began(rt::Vector2) override { Report(); }
};

// A click is a touch that begins and ends on the object, wherever it goes in between.
class VClickEvent : public OneMoment<VClickEvent, VBaseEvent> {
  RT_OBJECT(VClickEvent)
  void OnVClick(rt::Action<> action) { _on.plain = std::move(action); }
  void OnVClick(ActionOf<VClickEvent> action) { _on.withGesture = std::move(action); }

 protected:
  void Ended(rt::Vector2 position) override {
    if (IsHit(position)) Report();
  }
};

class VDragEvent;
struct VDragSlots {
  ActionOf<VDragEvent> offset, down, drag, dragEnd;
};

class VDragEvent : public WithSlots<VDragEvent, ::GestureCore::TextureDragOf<VDragEvent, VBaseEvent>, VDragSlots> {
  RT_OBJECT(VDragEvent)
  rt::Ref<VDragEvent> OnOffset(ActionOf<VDragEvent> action) { return Fill(_on.offset, std::move(action)); }
  rt::Ref<VDragEvent> OnDown(ActionOf<VDragEvent> action) { return Fill(_on.down, std::move(action)); }
  rt::Ref<VDragEvent> OnDrag(ActionOf<VDragEvent> action) { return Fill(_on.drag, std::move(action)); }
  rt::Ref<VDragEvent> OnDragEnd(ActionOf<VDragEvent> action) { return Fill(_on.dragEnd, std::move(action)); }

 protected:
  void RaiseOffset() override { Call(_on.offset, this); }
  void RaiseDown() override { Call(_on.down, this); }
  void RaiseDrag() override { Call(_on.drag, this); }
  void RaiseDragEnd() override { Call(_on.dragEnd, this); }
};

}  // namespace Kestrum::Nimbo::Gestures
