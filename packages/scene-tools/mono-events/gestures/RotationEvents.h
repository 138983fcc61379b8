/*
 * Turns three rotation gestures into lists of listeners. Each class passes itself to its base from
 * gesture-core, which recognises the gesture and calls the Raise overrides, and each override
 * invokes the matching list.
 */
#pragma once
#include "scene-tools/gesture-core/Rotations.h"
#include "scene-tools/mono-events/EventOwner.h"

// A dial, a knob on an arc, and a model that spins freely.
namespace Tovu::E3D::Events::Gestures {

class TurnEvent : public EventOwner<::GestureCore::TurnOf<TurnEvent>> {
  RT_OBJECT(TurnEvent)
  MONO_EVENT_CALLED(OnDownEvent, "OnDownAction", MonoEvent0)
  // Its listeners get the angle of each step, also those of a glide.
  MONO_EVENT(OnUpdateEvent, MonoEvent1<float>)
  MONO_EVENT(OnDragEndEvent, MonoEvent0)

  void OnDown(const rt::Action<>& action) { Listen(GetOnDownEvent(), action); }
  // The listener gets steps and no total, so one that needs the total has to add them up: steps of
  // 10, 10 and -5 make 15.
  void OnUpdate(const rt::Action<float>& action) { Listen(GetOnUpdateEvent(), action); }
  void OnDragEnd(const rt::Action<>& action) { Listen(GetOnDragEndEvent(), action); }

 protected:
  // The Raise methods use the field and not the getter, since asking the getter could make a list
  // that nobody listens to.
  void RaiseDown() override { m_OnDownEvent.Invoke(); }
  void RaiseUpdate(float stepAngle) override { m_OnUpdateEvent.Invoke(stepAngle); }
  void RaiseDragEnd() override { m_OnDragEndEvent.Invoke(); }
};

class ArcEvent : public EventOwner<::GestureCore::ArcOf<ArcEvent>> {
  RT_OBJECT(ArcEvent)
  using Pointer = ::GestureCore::Pointer;
  // This class has no On methods, so listeners are added through the lists' getters.
  MONO_EVENT(OnDownEvent, MonoEvent1<Pointer>)
  MONO_EVENT(OnBeginDragEvent, MonoEvent1<Pointer>)
  MONO_EVENT(OnDragEvent, MonoEvent1<Pointer>)
  MONO_EVENT(OnDragEndEvent, MonoEvent1<Pointer>)
  MONO_EVENT(OnAngleUpdateEvent, MonoEvent1<float>)
  MONO_EVENT(OnProgressUpdateEvent, MonoEvent1<float>)

 protected:
  void RaiseDown(const Pointer& pointer) override { m_OnDownEvent.Invoke(pointer); }
  void RaiseBeginDrag(const Pointer& pointer) override { m_OnBeginDragEvent.Invoke(pointer); }
  void RaiseDrag(const Pointer& pointer) override { m_OnDragEvent.Invoke(pointer); }
  void RaiseDragEnd(const Pointer& pointer) override { m_OnDragEndEvent.Invoke(pointer); }
  void RaiseAngle(float angle) override { m_OnAngleUpdateEvent.Invoke(angle); }
  void RaiseProgress(float progress) override { m_OnProgressUpdateEvent.Invoke(progress); }
};

class Rotate360 : public EventOwner<::GestureCore::SpinOf<Rotate360>> {
  RT_OBJECT(Rotate360)
  MONO_EVENT(OnUpdateAction, MonoEvent1<rt::Vector3>)
  rt::Ref<Rotate360> OnUpdate(const rt::Action<rt::Vector3>& action) {
    Listen(GetOnUpdateAction(), action);
    // Returning the component lets a caller go on with it in the same expression.
    return this;
  }

 protected:
  // The angles are passed by value, so a listener cannot change the rotation by writing to its
  // parameter.
  void RaiseUpdate(rt::Vector3 eulerAngles) override { m_OnUpdateAction.Invoke(eulerAngles); }
};

}  // namespace Tovu::E3D::Events::Gestures
