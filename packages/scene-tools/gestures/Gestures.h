#pragma once
#include "engine/ui/events/EventTrigger.h"
#include "scene-tools/gesture-core/Drags.h"
#include "scene-tools/gesture-core/Rotations.h"
#include "scene-tools/gesture-core/Swipes.h"
#include "scene-tools/gesture-core/TextureTouch.h"

// Components that tell of touches on their object. Each moment has one callback: setting it replaces the earlier one,
// and an empty one is skipped. What a callback throws ends the work on that event. How each gesture is recognised, and
// its settings, stand with its base in scene-tools/gesture-core.
namespace Kestrum::Nimbo::Gestures {

using ::GestureCore::EightDirectionType;
using ::GestureCore::LimitShaft;
using ::GestureCore::LimitType;
using ::GestureCore::Pointer;
using ::GestureCore::PointerAction;

// A callback that gets the gesture itself.
template <class T>
using ActionOf = rt::Action<const rt::Ref<T>&>;

// Gives the component T, which derives from Base through this class, a record of callbacks. They go when it is
// destroyed, because they often hold it.
template <class T, class Base, class Slots>
class WithSlots : public Base {
 protected:
  // Returns the component, so that calls can be chained.
  template <class Action>
  rt::Ref<T> Fill(Action& slot, Action action) {
    const rt::Ref<T> self = static_cast<T*>(this);
    slot = std::move(action);
    return self;
  }
  template <class... A>
  static void Call(const rt::Action<A...>& slot, std::type_identity_t<A>... arguments) {
    if (slot) slot(arguments...);
  }
  void Rest(bool forGood) override {
    Base::Rest(forGood);
    if (forGood) std::exchange(_on, {});
  }

  Slots _on;
};

template <class T>
struct TwoSlots {
  rt::Action<> plain;
  ActionOf<T> withGesture;
};

// A gesture of one moment. It has a callback without arguments and one that gets the gesture, called in this order.
template <class T, class Base>
class OneMoment : public WithSlots<T, Base, TwoSlots<T>> {
 protected:
  void Report() {
    const rt::Ref<T> self = static_cast<T*>(this);
    this->Call(this->_on.plain);
    this->Call(this->_on.withGesture, self);
  }
};

// Presses, releases and clicks of any pointer, as the event system reports them.
template <class T>
class PressEvent : public OneMoment<T, rt::Behaviour> {
 public:
  // Returns the record of the latest report; there is none before the first.
  const Pointer& GetPointerEventData() const { return _pointer; }
  void SetPointerEventData(const Pointer& pointer) { _pointer = pointer; }

 protected:
  void Receive(const Pointer& pointer) {
    _pointer = pointer;
    this->Report();
  }

 private:
  Pointer _pointer;
};

class DownEvent : public PressEvent<DownEvent>, public rt::IPointerDownHandler {
  RT_OBJECT(DownEvent)
  void OnDown(rt::Action<> action) { _on.plain = std::move(action); }
  void OnDown(ActionOf<DownEvent> action) { _on.withGesture = std::move(action); }
  void OnPointerDown(const Pointer& pointer) override { Receive(pointer); }
};

class UpEvent : public PressEvent<UpEvent>, public rt::IPointerUpHandler {
  RT_OBJECT(UpEvent)
  void OnUp(rt::Action<> action) { _on.plain = std::move(action); }
  void OnUp(ActionOf<UpEvent> action) { _on.withGesture = std::move(action); }
  void OnPointerUp(const Pointer& pointer) override { Receive(pointer); }
};

class ClickEvent : public PressEvent<ClickEvent>, public rt::IPointerClickHandler {
  RT_OBJECT(ClickEvent)
  void OnClick(rt::Action<> action) { _on.plain = std::move(action); }
  void OnClick(ActionOf<ClickEvent> action) { _on.withGesture = std::move(action); }
  void OnPointerClick(const Pointer& pointer) override { Receive(pointer); }
};

struct TriggerSlots {
  PointerAction onPointerClick, onPointerDown, onPointerEnter, onPointerExit, onPointerUp;
  PointerAction onBeginDrag, onDrag, onEndDrag;
  rt::Action<const rt::Ref<rt::AxisEventData>&> onMove;
};

// An event trigger with callbacks in place of the authored entries for nine kinds of events. The setter and the handler
// of a kind have the same name.
class EventTriggerListener : public WithSlots<EventTriggerListener, rt::EventTrigger, TriggerSlots> {
  RT_OBJECT(EventTriggerListener)
#define GESTURE_SLOT(Kind, Data)                                                    \
  rt::Ref<EventTriggerListener> On##Kind(rt::Action<const rt::Ref<Data>&> action) { \
    return Fill(_on.on##Kind, std::move(action));                                   \
  }                                                                                 \
  void On##Kind(const rt::Ref<Data>& data) override { Call(_on.on##Kind, data); }
  GESTURE_SLOT(PointerClick, rt::PointerEventData)
  GESTURE_SLOT(PointerDown, rt::PointerEventData)
  GESTURE_SLOT(PointerEnter, rt::PointerEventData)
  GESTURE_SLOT(PointerExit, rt::PointerEventData)
  GESTURE_SLOT(PointerUp, rt::PointerEventData)
  GESTURE_SLOT(BeginDrag, rt::PointerEventData)
  GESTURE_SLOT(Drag, rt::PointerEventData)
  GESTURE_SLOT(EndDrag, rt::PointerEventData)
  GESTURE_SLOT(Move, rt::AxisEventData)
#undef GESTURE_SLOT

  // Hands an event on to all other objects under the pointer: PassEvent(data, &IPointerClickHandler::OnPointerClick).
  template <class T>
  static void PassEvent(const Pointer& data, void (T::*function)(const Pointer&)) {
    ::GestureCore::PassEvent(data, function);
  }
};

// The callbacks of the drag component T, one for each DragMoment.
//
//   GesturesExtension::OnDrag3D(box, camera, onDown, onDrag, onDragEnd)->SetLimitShaft(LimitShaft::Y);
template <class T, class Drag = ::GestureCore::PointerDrag>
class DragEventBase : public WithSlots<T, ::GestureCore::DragOf<T, Drag>, std::array<ActionOf<T>, 6>> {
  using Moment = ::GestureCore::DragMoment;

 public:
  using Drag::OnBeginDrag;
  using Drag::OnDrag;
  rt::Ref<T> OnOffset(ActionOf<T> action) { return Set(Moment::Offset, std::move(action)); }
  rt::Ref<T> OnDown(ActionOf<T> action) { return Set(Moment::Down, std::move(action)); }
  rt::Ref<T> OnBeginDrag(ActionOf<T> action) { return Set(Moment::BeginDrag, std::move(action)); }
  rt::Ref<T> OnDrag(ActionOf<T> action) { return Set(Moment::Drag, std::move(action)); }
  rt::Ref<T> OnClick(ActionOf<T> action) { return Set(Moment::Click, std::move(action)); }
  rt::Ref<T> OnDragEnd(ActionOf<T> action) { return Set(Moment::DragEnd, std::move(action)); }

 protected:
  void Raise(Moment moment) override { this->Call(this->_on[size_t(moment)], this->AsT()); }
  bool IsClickWanted() const override { return !this->_on[size_t(Moment::Click)].IsSilent(); }

 private:
  rt::Ref<T> Set(Moment moment, ActionOf<T> action) { return this->Fill(this->_on[size_t(moment)], std::move(action)); }
};

class DragEvent2D : public DragEventBase<DragEvent2D, ::GestureCore::CanvasDrag> {
  RT_OBJECT(DragEvent2D)
  rt::Ref<DragEvent2D> SetCanvas(const rt::Ref<rt::Canvas>& canvas) {
    CanvasDrag::SetCanvas(canvas);
    return this;
  }
};

class DragEvent3D : public DragEventBase<DragEvent3D, ::GestureCore::PlaneDragOf<DragEvent3D>> {
  RT_OBJECT(DragEvent3D)
};

struct SlideSlots {
  rt::Action<> down, drag, complete;
  rt::Action<::GestureCore::Slide::Direction, const Pointer&> update;
};

class SlideEvent : public WithSlots<SlideEvent, ::GestureCore::SlideOf<SlideEvent>, SlideSlots> {
  RT_OBJECT(SlideEvent)
  // The thresholds start as whole pixels.
  SlideEvent();

  using Slide::OnDrag;
  rt::Ref<SlideEvent> OnDown(rt::Action<> action) { return Fill(_on.down, std::move(action)); }
  rt::Ref<SlideEvent> OnDrag(rt::Action<> action) { return Fill(_on.drag, std::move(action)); }
  rt::Ref<SlideEvent> OnComplete(rt::Action<> action) { return Fill(_on.complete, std::move(action)); }
  rt::Ref<SlideEvent> OnUpdate(rt::Action<Direction, const Pointer&> action) {
    return Fill(_on.update, std::move(action));
  }

 protected:
  void RaiseDown() override { Call(_on.down); }
  void RaiseDrag() override { Call(_on.drag); }
  void RaiseUpdate(Direction direction, const Pointer& pointer) override { Call(_on.update, direction, pointer); }
  void RaiseComplete() override { Call(_on.complete); }
};

class EightDirectionEvent : public WithSlots<EightDirectionEvent, ::GestureCore::EightDirectionOf<EightDirectionEvent>,
                                             rt::Action<EightDirectionType>> {
  RT_OBJECT(EightDirectionEvent)
  // Returns the shared one, which is made on an object of its own. It is forgotten when any of them is destroyed.
  static rt::Ref<EightDirectionEvent> GetIns();
  rt::Ref<EightDirectionEvent> OnUpdate(rt::Action<EightDirectionType> action) { return Fill(_on, std::move(action)); }

 protected:
  void RaiseUpdate(EightDirectionType direction) override { Call(_on, direction); }
  void OnDestroyed() override;
};

struct TurnSlots {
  rt::Action<> down, dragEnd;
  rt::Action<float> update;
};

class TurnEvent : public WithSlots<TurnEvent, ::GestureCore::TurnOf<TurnEvent>, TurnSlots> {
  RT_OBJECT(TurnEvent)
  rt::Ref<TurnEvent> OnDown(rt::Action<> action) { return Fill(_on.down, std::move(action)); }
  // The callback gets the angle of each step, also those of a glide.
  rt::Ref<TurnEvent> OnUpdate(rt::Action<float> action) { return Fill(_on.update, std::move(action)); }
  rt::Ref<TurnEvent> OnDragEnd(rt::Action<> action) { return Fill(_on.dragEnd, std::move(action)); }

 protected:
  void RaiseDown() override { Call(_on.down); }
  void RaiseUpdate(float stepAngle) override { Call(_on.update, stepAngle); }
  void RaiseDragEnd() override { Call(_on.dragEnd); }
};

struct ArcSlots {
  PointerAction down, beginDrag, drag, dragEnd;
  rt::Action<float> angle, progress;
};

class ArcEvent : public WithSlots<ArcEvent, ::GestureCore::ArcOf<ArcEvent>, ArcSlots> {
  RT_OBJECT(ArcEvent)
  using Arc::OnBeginDrag;
  using Arc::OnDrag;
  rt::Ref<ArcEvent> OnDown(PointerAction action) { return Fill(_on.down, std::move(action)); }
  rt::Ref<ArcEvent> OnBeginDrag(PointerAction action) { return Fill(_on.beginDrag, std::move(action)); }
  rt::Ref<ArcEvent> OnDrag(PointerAction action) { return Fill(_on.drag, std::move(action)); }
  rt::Ref<ArcEvent> OnDragEnd(PointerAction action) { return Fill(_on.dragEnd, std::move(action)); }
  rt::Ref<ArcEvent> OnAngleUpdate(rt::Action<float> action) { return Fill(_on.angle, std::move(action)); }
  rt::Ref<ArcEvent> OnProgressUpdate(rt::Action<float> action) { return Fill(_on.progress, std::move(action)); }

 protected:
  void RaiseDown(const Pointer& pointer) override { Call(_on.down, pointer); }
  void RaiseBeginDrag(const Pointer& pointer) override { Call(_on.beginDrag, pointer); }
  void RaiseDrag(const Pointer& pointer) override { Call(_on.drag, pointer); }
  void RaiseDragEnd(const Pointer& pointer) override { Call(_on.dragEnd, pointer); }
  void RaiseAngle(float angle) override { Call(_on.angle, angle); }
  void RaiseProgress(float progress) override { Call(_on.progress, progress); }
};

class Rotate360 : public WithSlots<Rotate360, ::GestureCore::SpinOf<Rotate360>, rt::Action<rt::Vector3>> {
  RT_OBJECT(Rotate360)
  rt::Ref<Rotate360> OnUpdate(rt::Action<rt::Vector3> action) { return Fill(_on, std::move(action)); }

 protected:
  void RaiseUpdate(rt::Vector3 eulerAngles) override { Call(_on, eulerAngles); }
};

// A touch on an object that is only seen through a render texture.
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
