/*
 * Turns two straight finger gestures into lists of listeners. The bases from gesture-core follow
 * the finger and call the Raise overrides, which invoke the lists that the On methods fill.
 */
#pragma once
#include "scene-tools/gesture-core/Swipes.h"
#include "scene-tools/mono-events/EventOwner.h"

// Straight movements of a finger: on an object, and anywhere on the screen.
namespace Tovu::E3D::Events::Gestures {

using ::GestureCore::EightDirectionType;

class SlideEvent : public EventOwner<::GestureCore::SlideOf<SlideEvent>> {
  RT_OBJECT(SlideEvent)
  using Pointer = ::GestureCore::Pointer;
  MONO_EVENT_CALLED(OnDownEvent, "OnDownAction", MonoEvent0)
  MONO_EVENT_CALLED(OnDragEvent, "OnDragAction", MonoEvent0)
  MONO_EVENT_CALLED(OnCompleteEvent, "OnCompleteAction", MonoEvent0)
  MONO_EVENT_CALLED(OnUpdateEvent, "OnUpdateAction", MonoEvent2<Direction, Pointer>)

  using Slide::OnDrag;
  void OnDown(const rt::Action<>& action) { Listen(GetOnDownEvent(), action); }
  // This overload would hide the base's OnDrag if the using declaration above did not bring that
  // one in beside it.
  void OnDrag(const rt::Action<>& action) { Listen(GetOnDragEvent(), action); }
  void OnComplete(const rt::Action<>& action) { Listen(GetOnCompleteEvent(), action); }
  // Unlike the other three, this listener gets arguments. The list is declared with Pointer, but
  // its listeners take it by const reference.
  void OnUpdate(const rt::Action<Direction, const Pointer&>& action) { Listen(GetOnUpdateEvent(), action); }

 protected:
  void RaiseDown() override { m_OnDownEvent.Invoke(); }
  void RaiseDrag() override { m_OnDragEvent.Invoke(); }
  void RaiseUpdate(Direction direction, const Pointer& pointer) override { m_OnUpdateEvent.Invoke(direction, pointer); }
  void RaiseComplete() override { m_OnCompleteEvent.Invoke(); }
};

class EightDirectionEvent : public EventOwner<::GestureCore::EightDirectionOf<EightDirectionEvent>> {
  RT_OBJECT(EightDirectionEvent)
  MONO_EVENT(OnUpdateAction, MonoEvent1<EightDirectionType>)
  void OnUpdate(const rt::Action<EightDirectionType>& action) { Listen(GetOnUpdateAction(), action); }

 protected:
  // The list's name ends in Action here and not in Event, so its getter is GetOnUpdateAction.
  void RaiseUpdate(EightDirectionType direction) override { m_OnUpdateAction.Invoke(direction); }
};

}  // namespace Tovu::E3D::Events::Gestures
