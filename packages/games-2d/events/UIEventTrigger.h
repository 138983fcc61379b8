#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Component.h"
#include "engine/ui/events/Handlers.h"
#include "engine/ui/events/SendEvent.h"

namespace Kestrum::Framework::Events {

// Who else gets an event that a trigger has taken.
enum class PassEventType : int32_t {
  None,
  Point,          // the foremost other object under the pointer that has no trigger of this type, also one in front
  Hierarchy,      // the nearest object above that handles it
  PointOneByOne,  // the next trigger behind this one under the pointer
};
RT_ENUM(PassEventType, None, Point, Hierarchy, PointOneByOne)

// Lets scripts listen to all that the event system sends to one object, and passes it on.
//
//   auto trigger = UIEventTrigger::Get(card);
//   trigger->onClick.Add({this, &Table::OnCard});  trigger->SetPassType(PassEventType::Point);
class UIEventTrigger : public rt::Component,
                       public rt::IPointerEnterHandler,
                       public rt::IPointerExitHandler,
                       public rt::IPointerDownHandler,
                       public rt::IPointerUpHandler,
                       public rt::IPointerClickHandler,
                       public rt::IInitializePotentialDragHandler,
                       public rt::IBeginDragHandler,
                       public rt::IDragHandler,
                       public rt::IEndDragHandler,
                       public rt::IDropHandler,
                       public rt::IScrollHandler,
                       public rt::IUpdateSelectedHandler,
                       public rt::ISelectHandler,
                       public rt::IDeselectHandler,
                       public rt::IMoveHandler,
                       public rt::ISubmitHandler,
                       public rt::ICancelHandler {
  RT_OBJECT(UIEventTrigger)
  using Pointer = rt::Ref<rt::PointerEventData>;
  using Base = rt::Ref<rt::BaseEventData>;
  using Axis = rt::Ref<rt::AxisEventData>;
  // Subscribers get the trigger's object and what the event system says.
  template <class Data>
  using EventOf = rt::Event<const rt::Ref<rt::SceneObject>& /*go*/, const Data& /*data*/>;
  using PointerDelegate = rt::Action<const rt::Ref<rt::SceneObject>&, const Pointer&>;
  using BaseDelegate = rt::Action<const rt::Ref<rt::SceneObject>&, const Base&>;
  using AxisDelegate = rt::Action<const rt::Ref<rt::SceneObject>&, const Axis&>;

  // Returns the object's trigger, which is added where it is missing. None for a destroyed object.
  static rt::Ref<UIEventTrigger> Get(const rt::Ref<rt::SceneObject>& go);

  PassEventType GetPassType() const { return m_passEventType; }
  void SetPassType(PassEventType value) { m_passEventType = value; }
  bool touchLock = false;  // A pointer is down on the object.

  EventOf<Pointer> onEnter, onExit, onDown, onUp, onClick, onInitializePotentialDrag, onBeginDrag, onDrag, onEndDrag,
      onDrop, onScroll;
  EventOf<Base> onUpdateSelected, onSelect, onDeselect, onSubmit, onCancel;
  EventOf<Axis> onMove;

  // The event system calls these; scripts may too.
  void OnPointerEnter(const Pointer& data) override;
  void OnPointerExit(const Pointer& data) override;
  void OnPointerDown(const Pointer& data) override;
  void OnPointerUp(const Pointer& data) override;
  void OnPointerClick(const Pointer& data) override;
  void OnInitializePotentialDrag(const Pointer& data) override;
  void OnBeginDrag(const Pointer& data) override;
  void OnDrag(const Pointer& data) override;
  void OnEndDrag(const Pointer& data) override;
  void OnDrop(const Pointer& data) override;
  void OnScroll(const Pointer& data) override;
  void OnUpdateSelected(const Base& data) override;
  void OnSelect(const Base& data) override;
  void OnDeselect(const Base& data) override;
  void OnMove(const Axis& data) override;
  void OnSubmit(const Base& data) override;
  void OnCancel(const Base& data) override;

 protected:
  bool isOnTouch = false;  // A second press during the first is ignored.
  void OnDestroyed() override;

  // These send the event on as the pass type says, or in one of its ways. The kind is the function that handles it.
  template <class H, class D>
  void PassEvent(const rt::Ref<D>& data, void (H::*kind)(const rt::Ref<D>&)) {
    // Two triggers of different types may pass an event to each other.
    if (std::exchange(_isPassing, true)) return;
    if (m_passEventType == PassEventType::Point) PassEventAtPoint(data, kind);
    if (m_passEventType == PassEventType::Hierarchy) PassEventHierarchy(data, kind);
    if (m_passEventType == PassEventType::PointOneByOne) PassEventAtPointOneByOne(data, kind);
    _isPassing = false;
  }
  template <class H, class D>
  void PassEventAtPoint(const rt::Ref<D>& data, void (H::*kind)(const rt::Ref<D>&)) {
    rt::SendEvent(FindAtPoint(data), kind, data);
  }
  template <class H, class D>
  void PassEventHierarchy(const rt::Ref<D>& data, void (H::*kind)(const rt::Ref<D>&)) {
    if (const rt::Ref<rt::Transform> parent = GetTransform()->GetParent())
      rt::SendEventUp(parent->GetSceneObject(), kind, data);
  }
  template <class H, class D>
  void PassEventAtPointOneByOne(const rt::Ref<D>& data, void (H::*kind)(const rt::Ref<D>&)) {
    rt::SendEvent(FindBehind(data), kind, data);
  }

 private:
  template <class H, class D>
  void Handle(EventOf<rt::Ref<D>>& event, const rt::Ref<D>& data, void (H::*kind)(const rt::Ref<D>&)) {
    const rt::Ref<UIEventTrigger> self(this);  // a subscriber may destroy the object
    event.Raise(GetSceneObject(), data);
    PassEvent(data, kind);
  }
  rt::Ref<rt::SceneObject> FindAtPoint(const Base& data) const;
  rt::Ref<rt::SceneObject> FindBehind(const Base& data) const;

  PassEventType m_passEventType = PassEventType::None;
  bool _isPassing = false;
};

// The same as UIEventTrigger::Get, for objects that are alive.
class EventTrigger2dExtensions {
 public:
  static rt::Ref<UIEventTrigger> OnEventTrigger2d(const rt::Ref<rt::SceneObject>& obj) {
    return obj->GetOrAddComponent<UIEventTrigger>();
  }
  static rt::Ref<UIEventTrigger> OnUIEventTrigger(const rt::Ref<rt::Transform>& tf) {
    return OnEventTrigger2d(tf->GetSceneObject());
  }
};

}  // namespace Kestrum::Framework::Events
