#pragma once
#include "engine/core/Exception.h"
#include "engine/core/LogSubject.h"
#include "engine/ui/events/Handlers.h"

// Sends events to objects. The kind of event is the function that handles it:
//
//   SendEvent(door, &IPointerClickHandler::OnPointerClick, eventData);        to its own components
//   SendEventUp(picture, &IPointerDownHandler::OnPointerDown, eventData);     to the nearest upwards that handles it
//
// Disabled components get none, and hidden objects only hear the end of what has begun: they may be shown again. An
// error of one handler is logged and stops no other.
namespace rt {

template <class H>
constexpr bool kIsEnd = std::same_as<H, IPointerExitHandler> || std::same_as<H, IPointerUpHandler> ||
                        std::same_as<H, IEndDragHandler> || std::same_as<H, IDeselectHandler>;

// False for an EventTrigger that leaves events of that kind to an object above.
bool IsTaken(const Component& component, const Type& handler);

// The components on that very object that would get it.
template <class H>
std::vector<Ref<H>> GetEventHandlers(const Ref<SceneObject>& object) {
  if (!object || !(kIsEnd<H> || object->GetActiveInHierarchy())) return {};
  std::vector<Ref<H>> handlers = object->GetComponents<H>();
  std::erase_if(handlers, [](const Ref<H>& handler) {
    const Ref<Component> component = Cast<Component>(handler);
    return !component->GetEnabled() || !IsTaken(*component, H::StaticType());
  });
  return handlers;
}

// False when nothing there handles it.
template <class H, class D>
bool SendEvent(const Ref<SceneObject>& object, void (H::*event)(const Ref<D>&),
               const std::type_identity_t<Ref<D>>& data) {
  std::vector<Ref<H>> handlers = GetEventHandlers<H>(object);
  for (const Ref<H>& handler : handlers) {
    if (!handler) continue;  // an earlier one has destroyed it
    LogSubject subject(handler.GetObject());
    Guarded([&] { (handler.Get()->*event)(data); }, handler.GetObject());
  }
  return !handlers.empty();
}

// The object itself or the nearest above it; none when there is none.
template <class H>
Ref<SceneObject> FindEventHandler(const Ref<SceneObject>& object) {
  for (Ref<Transform> up = object ? object->GetTransform() : nullptr; up; up = up->GetParent()) {
    if (!GetEventHandlers<H>(up->GetSceneObject()).empty()) return up->GetSceneObject();
  }
  return nullptr;
}

// Gives the object that handled it.
template <class H, class D>
Ref<SceneObject> SendEventUp(const Ref<SceneObject>& object, void (H::*event)(const Ref<D>&),
                             const std::type_identity_t<Ref<D>>& data) {
  Ref<SceneObject> handler = FindEventHandler<H>(object);
  if (handler) SendEvent(handler, event, data);
  return handler;
}

}  // namespace rt
