#pragma once
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/ui/events/Handlers.h"

namespace rt {

// The kinds of events, as authors choose them.
enum class EventTriggerType {
  PointerEnter,
  PointerExit,
  PointerDown,
  PointerUp,
  PointerClick,
  InitializePotentialDrag,
  BeginDrag,
  Drag,
  EndDrag,
  Drop,
  Scroll,
  UpdateSelected,
  Select,
  Deselect,
  Move,
  Submit,
  Cancel,
};
RT_ENUM(EventTriggerType, PointerEnter, PointerExit, PointerDown, PointerUp, PointerClick, InitializePotentialDrag,
        BeginDrag, Drag, EndDrag, Drop, Scroll, UpdateSelected, Select, Deselect, Move, Submit, Cancel)

// Takes events of every kind on its object and does what an author has put on them. Drags, drops and the wheel go to an
// object above where it has no entry for them: a list can be scrolled by cards that have triggers. What works while it
// is held, such as a water tap, has an entry for drags, too, or the list takes the press. Without any entry it is a
// shield, and takes all. So does a derived class, which can replace one receiver or another; the entries for those
// kinds then do nothing.
class EventTrigger : public Component,
                     public IPointerEnterHandler,
                     public IPointerExitHandler,
                     public IPointerDownHandler,
                     public IPointerUpHandler,
                     public IPointerClickHandler,
                     public IInitializePotentialDragHandler,
                     public IBeginDragHandler,
                     public IDragHandler,
                     public IEndDragHandler,
                     public IDropHandler,
                     public IScrollHandler,
                     public IUpdateSelectedHandler,
                     public ISelectHandler,
                     public IDeselectHandler,
                     public IMoveHandler,
                     public ISubmitHandler,
                     public ICancelHandler {
  RT_OBJECT(EventTrigger)
 public:
  struct Entry {
    RT_RECORD(Entry)
    EventTriggerType eventID = EventTriggerType::PointerClick;
    Ref<AuthoredEvent<Ref<BaseEventData>>> callback = New<AuthoredEvent<Ref<BaseEventData>>>();
  };
  std::vector<Entry> triggers;

  void OnPointerEnter(const Ref<PointerEventData>& eventData) override {
    Execute(EventTriggerType::PointerEnter, eventData);
  }
  void OnPointerExit(const Ref<PointerEventData>& eventData) override {
    Execute(EventTriggerType::PointerExit, eventData);
  }
  void OnPointerDown(const Ref<PointerEventData>& eventData) override {
    Execute(EventTriggerType::PointerDown, eventData);
  }
  void OnPointerUp(const Ref<PointerEventData>& eventData) override { Execute(EventTriggerType::PointerUp, eventData); }
  void OnPointerClick(const Ref<PointerEventData>& eventData) override {
    Execute(EventTriggerType::PointerClick, eventData);
  }
  void OnInitializePotentialDrag(const Ref<PointerEventData>& eventData) override {
    Execute(EventTriggerType::InitializePotentialDrag, eventData);
  }
  void OnBeginDrag(const Ref<PointerEventData>& eventData) override { Execute(EventTriggerType::BeginDrag, eventData); }
  void OnDrag(const Ref<PointerEventData>& eventData) override { Execute(EventTriggerType::Drag, eventData); }
  void OnEndDrag(const Ref<PointerEventData>& eventData) override { Execute(EventTriggerType::EndDrag, eventData); }
  void OnDrop(const Ref<PointerEventData>& eventData) override { Execute(EventTriggerType::Drop, eventData); }
  void OnScroll(const Ref<PointerEventData>& eventData) override { Execute(EventTriggerType::Scroll, eventData); }
  void OnUpdateSelected(const Ref<BaseEventData>& eventData) override {
    Execute(EventTriggerType::UpdateSelected, eventData);
  }
  void OnSelect(const Ref<BaseEventData>& eventData) override { Execute(EventTriggerType::Select, eventData); }
  void OnDeselect(const Ref<BaseEventData>& eventData) override { Execute(EventTriggerType::Deselect, eventData); }
  void OnMove(const Ref<AxisEventData>& eventData) override { Execute(EventTriggerType::Move, eventData); }
  void OnSubmit(const Ref<BaseEventData>& eventData) override { Execute(EventTriggerType::Submit, eventData); }
  void OnCancel(const Ref<BaseEventData>& eventData) override { Execute(EventTriggerType::Cancel, eventData); }

 private:
  void Execute(EventTriggerType kind, const Ref<BaseEventData>& eventData);
};

}  // namespace rt
