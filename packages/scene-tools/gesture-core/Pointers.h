#pragma once
#include <functional>

#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/SendEvent.h"

// How gestures are recognised and what they do to their objects. Games use one of two fronts, which differ in how they
// tell of a gesture: scene-tools/gestures has one callback for each moment, scene-tools/mono-events a list. In both a
// callback may destroy the object; the gesture then stops where it is.
namespace GestureCore {

using Pointer = rt::Ref<rt::PointerEventData>;
using PointerAction = rt::Action<const Pointer&>;

// The finger or mouse button that a gesture follows, from its press to its release.
class FollowedPointer {
 public:
  explicit operator bool() const { return bool(_press); }
  bool Is(const Pointer& pointer) const { return _press && _press->pointerId == pointer->pointerId; }
  // Takes a press, unless another one is followed that goes on. Returns whether the pointer is the followed one.
  bool Take(const Pointer& press);
  // Tells that the followed press is over, though the gesture may not have heard of the release: one that is
  // switched off just then does not. The finger itself may have come down anew since.
  bool IsLost() const;
  void LetGo() { _press = nullptr; }
  // Returns its move in this frame, in pixels.
  rt::Vector2 GetMotion() const { return _press ? _press->delta : rt::Vector2(); }

 private:
  Pointer _press;
};

// Calls `send` with every object under the pointer but the one that it hits first. Within such a call it does nothing:
// of several objects that pass on what they get, the first reaches all.
void SendToOthers(const Pointer& pointer, const std::function<void(const rt::Ref<rt::SceneObject>&)>& send);

// Sends the event to everything under the pointer but the object that it hits first, and the one that took it there.
template <class Handler>
void PassEvent(const Pointer& pointer, void (Handler::*event)(const Pointer&)) {
  const auto taker = rt::FindEventHandler<Handler>(pointer->pointerCurrentRaycast.object);
  SendToOthers(pointer, [&](const rt::Ref<rt::SceneObject>& object) {
    if (object != taker) rt::SendEvent(object, event, pointer);
  });
}

// Changes a setting of a gesture. Like all setters of gestures it returns the component, a T, so that calls can be
// chained.
template <class T, class V>
rt::Ref<T> Change(auto* gesture, V& setting, const std::type_identity_t<V>& value) {
  setting = value;
  return static_cast<T*>(gesture);
}

// An argument that names a scene object, by itself or by its transform.
struct ObjectOrTransform {
  ObjectOrTransform(std::nullptr_t) {}
  ObjectOrTransform(rt::Ref<rt::SceneObject> sceneObject) : object(std::move(sceneObject)) {}
  template <std::derived_from<rt::Transform> T>
  ObjectOrTransform(const rt::Ref<T>& transform) : object(transform ? transform->GetSceneObject() : nullptr) {}

  rt::Ref<rt::SceneObject> object;
};

}  // namespace GestureCore
