#pragma once
#include "engine/core/Box.h"
#include "engine/scene/SceneManager.h"

// Reaches components that only their own files declare, by the names that contents use.
namespace test {

inline rt::Ref<rt::Component> Find(std::string_view type) {
  return rt::SceneManager::FindComponent(*rt::Type::Find(type), true);
}

inline rt::Ref<rt::Component> Add(const rt::Ref<rt::SceneObject>& object, std::string_view type) {
  return object->AddComponent(*rt::Type::Find(type));
}

// Returns a field's value.
template <class T>
T Read(const rt::Ref<rt::Component>& component, std::string_view field) {
  const rt::Type::Found found = component->GetType().FindField(field);
  return found->Get(rt::Type::Cast(component.Get(), *found.owner)).template Get<T>();
}

inline void Write(const rt::Ref<rt::Component>& component, std::string_view field, const rt::Box& value) {
  const rt::Type::Found found = component->GetType().FindField(field);
  found->Set(rt::Type::Cast(component.Get(), *found.owner), value);
}

}  // namespace test
