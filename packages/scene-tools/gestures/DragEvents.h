/*
 * Gives the drag components for canvas elements and for scene objects one callback per moment of a
 * drag. The setters store each callback in an array under the number of its moment and return the
 * component for chaining. When the drag base raises a moment, Raise looks up that slot and passes
 * it the component.
 */
#pragma once
#include "scene-tools/gesture-core/Drags.h"
#include "scene-tools/gestures/Slots.h"

// Objects that follow a finger.
//
//   GesturesExtension::OnDrag3D(box, camera, onDown, onDrag, onDragEnd)->SetLimitShaft(LimitShaft::Y);
namespace Kestrum::Nimbo::Gestures {

using ::GestureCore::LimitShaft;
using ::GestureCore::LimitType;

// The callbacks of the drag component T, one for each DragMoment.
template <class T, class Drag = ::GestureCore::PointerDrag>
class DragEventBase : public WithSlots<T, ::GestureCore::DragOf<T, Drag>, std::array<ActionOf<T>, 6>> {
  using Moment = ::GestureCore::DragMoment;

 public:
  using Drag::OnBeginDrag;
  using Drag::OnDrag;
  rt::Ref<T> OnOffset(ActionOf<T> action) { return Set(Moment::Offset, std::move(action)); }
  rt::Ref<T> OnDown(ActionOf<T> action) { return Set(Moment::Down, std::move(action)); }
  // This setter and OnDrag share their names with the event handlers, which they would hide
  // without the using declarations above.
  rt::Ref<T> OnBeginDrag(ActionOf<T> action) { return Set(Moment::BeginDrag, std::move(action)); }
  rt::Ref<T> OnDrag(ActionOf<T> action) { return Set(Moment::Drag, std::move(action)); }
  rt::Ref<T> OnClick(ActionOf<T> action) { return Set(Moment::Click, std::move(action)); }
  rt::Ref<T> OnDragEnd(ActionOf<T> action) { return Set(Moment::DragEnd, std::move(action)); }

 protected:
  void Raise(Moment moment) override { this->Call(this->_on[size_t(moment)], this->AsT()); }
  // Read from the slot at each call, so a click callback set later also counts.
  bool IsClickWanted() const override { return !this->_on[size_t(Moment::Click)].IsSilent(); }

 private:
  rt::Ref<T> Set(Moment moment, ActionOf<T> action) { return this->Fill(this->_on[size_t(moment)], std::move(action)); }
};

class DragEvent2D : public DragEventBase<DragEvent2D, ::GestureCore::CanvasDrag> {
  RT_OBJECT(DragEvent2D)
  rt::Ref<DragEvent2D> SetCanvas(const rt::Ref<rt::Canvas>& canvas) {
    // The base must be named, because the plain name would call this setter again without end.
    CanvasDrag::SetCanvas(canvas);
    return this;
  }
};

class DragEvent3D : public DragEventBase<DragEvent3D, ::GestureCore::PlaneDragOf<DragEvent3D>> {
  RT_OBJECT(DragEvent3D)
};

}  // namespace Kestrum::Nimbo::Gestures
