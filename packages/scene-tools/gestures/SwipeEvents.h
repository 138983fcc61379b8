#pragma once
#include "scene-tools/gesture-core/Swipes.h"
#include "scene-tools/gestures/Slots.h"

// Straight movements of a finger: on an object, and anywhere on the screen.
namespace Kestrum::Nimbo::Gestures {

using ::GestureCore::EightDirectionType;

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

}  // namespace Kestrum::Nimbo::Gestures
