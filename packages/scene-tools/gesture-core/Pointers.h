#pragma once
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/SendEvent.h"

// How gestures are recognised and what they do to their objects. Games use one of two fronts, which differ in how they
// tell of a gesture: scene-tools/gestures has one callback for each moment, scene-tools/mono-events a list. In both a
// callback may destroy the object; the gesture then stops where it is.
namespace GestureCore {

using Pointer = rt::Ref<rt::PointerEventData>;
using PointerAction = rt::Action<const Pointer&>;

// The id that stands for no pointer.
constexpr int kNoPointer = 100;

// Tells whether the finger touches the screen, or the mouse button is held. Its release is not heard by an object that
// is hidden just then.
bool IsDown(int pointerId);

// For a press: follows the pointer unless another one is followed that is still down, and tells whether it is the
// followed one.
inline bool Follow(int& followedId, const Pointer& pointer) {
  if (!IsDown(followedId)) followedId = pointer->pointerId;
  return followedId == pointer->pointerId;
}

// For a release: lets the pointer go, if it is the followed one.
inline void Unfollow(int& followedId, const Pointer& pointer) {
  if (followedId == pointer->pointerId) followedId = kNoPointer;
}

// Sends the event to everything under the pointer but the object that it hits first.
template <class Handler>
void PassEvent(const Pointer& pointer, void (Handler::*event)(const Pointer&)) {
  const rt::Ref<rt::EventSystem> system = rt::EventSystem::GetCurrent();
  if (!system) return;
  std::vector<rt::RaycastResult> hits;
  system->RaycastAll(pointer, hits);
  const rt::Ref<rt::SceneObject> receiver = pointer->pointerCurrentRaycast.object;
  for (const rt::RaycastResult& hit : hits) {
    if (hit.object != receiver) rt::SendEvent(hit.object, event, pointer);
  }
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
