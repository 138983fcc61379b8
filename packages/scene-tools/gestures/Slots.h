#pragma once
#include "scene-tools/gesture-core/Pointers.h"

// Components that tell of touches on their object. Each moment has one callback: setting it replaces the earlier one,
// and an empty one is skipped. What a callback throws ends the work on that event. How each gesture is recognised, and
// its settings, stand with its base in scene-tools/gesture-core.
namespace Kestrum::Nimbo::Gestures {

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

}  // namespace Kestrum::Nimbo::Gestures
