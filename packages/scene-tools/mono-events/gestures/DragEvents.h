#pragma once
#include "scene-tools/gesture-core/Drags.h"
#include "scene-tools/mono-events/EventOwner.h"

// Gestures that tell of their moments through lists. A call such as OnDown(action) adds a listener for good; the
// functions of Gestures_Extensions take a token. How each gesture is recognised, and its settings, stand with its base
// in scene-tools/gesture-core.
namespace Tovu::E3D::Events::Gestures {

using ::GestureCore::LimitShaft;
using ::GestureCore::LimitType;
using ::GestureCore::ScreenAdapterType;

// The lists of the drag component T, one for each DragMoment.
template <class T, class Drag = ::GestureCore::PointerDrag>
class DragEventBase : public EventOwner<::GestureCore::DragOf<T, Drag>> {
  using List = MonoEvent1<rt::Ref<T>>;

 public:
  using Action = rt::Action<const rt::Ref<T>&>;
  MONO_EVENT(OnOffsetEvent, List)
  MONO_EVENT(OnDownEvent, List)
  MONO_EVENT(OnBeginDragEvent, List)
  MONO_EVENT(OnDragEvent, List)
  // While somebody listens to it, a release without a drag is a click and no longer the end of a drag.
  MONO_EVENT(OnClickEvent, List)
  MONO_EVENT(OnDragEndEvent, List)

  using Drag::OnBeginDrag;
  using Drag::OnDrag;
  rt::Ref<T> OnOffset(const Action& action) { return Chain(GetOnOffsetEvent(), action); }
  rt::Ref<T> OnDown(const Action& action) { return Chain(GetOnDownEvent(), action); }
  rt::Ref<T> OnBeginDrag(const Action& action) { return Chain(GetOnBeginDragEvent(), action); }
  rt::Ref<T> OnDrag(const Action& action) { return Chain(GetOnDragEvent(), action); }
  rt::Ref<T> OnClick(const Action& action) { return Chain(GetOnClickEvent(), action); }
  rt::Ref<T> OnDragEnd(const Action& action) { return Chain(GetOnDragEndEvent(), action); }

 protected:
  void Raise(::GestureCore::DragMoment moment) override {
    const EventField<List>* byMoment[] = {&m_OnOffsetEvent, &m_OnDownEvent,  &m_OnBeginDragEvent,
                                          &m_OnDragEvent,   &m_OnClickEvent, &m_OnDragEndEvent};
    byMoment[size_t(moment)]->Invoke(rt::Ref(this->AsT()));
  }
  bool IsClickWanted() const override {
    const List* list = m_OnClickEvent.Get();
    return list && list->HasListeners();
  }

 private:
  rt::Ref<T> Chain(const rt::Ref<List>& list, const Action& action) {
    Listen(list, action);
    return this->AsT();
  }
};

class DragEvent2D : public DragEventBase<DragEvent2D, ::GestureCore::CanvasDrag> {
  RT_OBJECT(DragEvent2D)
};

class DragEvent3D : public DragEventBase<DragEvent3D, ::GestureCore::PlaneDragOf<DragEvent3D>> {
  RT_OBJECT(DragEvent3D)
};

}  // namespace Tovu::E3D::Events::Gestures
