#pragma once
#include "scene-tools/gesture-core/Rotations.h"
#include "scene-tools/gestures/Slots.h"

// A dial, a knob on an arc, and a model that spins freely.
namespace Kestrum::Nimbo::Gestures {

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

}  // namespace Kestrum::Nimbo::Gestures
